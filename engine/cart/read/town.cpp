// The town that grows from a cart's world plan.
#include "engine/arch/town.h"
#include "engine/cart/read/blocks.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace cart {

namespace {

// The town leaves out mountains on which the player would start.
bool still_stands(const std::vector<CartProp>& props, const Mountain& mountain) {
    return std::ranges::any_of(props, [&](const CartProp& prop) {
        return prop.kind == PropKind::mountain && prop.x == mountain.x && prop.y == mountain.y;
    });
}

// The voxel world shapes its ground from the terrain alone.
void raise_hills(const WorldPlan& plan, const std::vector<CartProp>& props, CartTerrain& terrain) {
    for (const Hill& hill : plan.hills) {
        terrain.hills.push_back({hill.x, hill.y, std::fmax(hill.w / 2, 2.0F), std::fmax(hill.d / 2, 2.0F),
                                 num::clamp(hill.h, 0.4F, 2.2F), false, false});
    }
    for (const Mountain& mountain : plan.mountains) {
        if (!still_stands(props, mountain)) continue;
        terrain.hills.push_back({mountain.x, mountain.y, std::fmax(mountain.w / 2, 3.0F),
                                 std::fmax(mountain.d / 2, 3.0F), num::clamp(mountain.h, 1.8F, 5.2F), true,
                                 mountain.snow});
    }
}

// Makes room for the cart's own interiors, which come first.
void renumber_doors(std::vector<CartProp>& props, size_t own_interiors) {
    for (CartProp& prop : props) {
        if (prop.kind == PropKind::doorway) prop.room += static_cast<uint32_t>(own_interiors);
    }
}

template <class Item>
void append(std::vector<Item>& list, std::vector<Item>&& more) {
    list.insert(list.end(), std::move_iterator(more.begin()), std::move_iterator(more.end()));
}

// In a voxel world their slopes say where one can walk; only the town kept off their whole boxes.
void open_mountains(CartRecord& record) {
    if (record.engine != RenderEngine::voxel) return;
    for (CartProp& prop : record.props) {
        if (prop.kind == PropKind::mountain) prop.solid = false;
    }
}

} // namespace

void add_town(CartRecord& record, TownResult town) {
    renumber_doors(town.props, record.interiors.size());
    for (CartRecord& interior : town.interiors) renumber_doors(interior.props, record.interiors.size());
    append(record.props, std::move(town.props));
    append(record.interiors, std::move(town.interiors));
    record.paths = std::move(town.paths);
    record.slabs = std::move(town.slabs);
    record.waters = std::move(town.waters);
}

bool has_water(const CartRecord& record) {
    return !record.waters.empty() ||
           std::ranges::find(record.props, PropKind::pond, &CartProp::kind) != record.props.end();
}

void grow_town(CartReader& reader) {
    CartRecord& record = reader.record;
    if (!record.world) return open_mountains(record);
    TownResult town = arch::build_town(*record.world, record);
    const auto start = town.start;
    add_town(record, std::move(town));
    if (record.mode != CartMode::boat || !has_water(record)) { // who rows starts afloat, near the author's place
        record.player.x = start.x;
        record.player.y = start.y;
    }
    if (record.engine == RenderEngine::voxel) raise_hills(*record.world, record.props, record.terrain);
    if (json::get(reader.json, "decor").is_null()) record.decor_count = 0;
    open_mountains(record);
}

} // namespace cart

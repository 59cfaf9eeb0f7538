#include "engine/cart/read/street.h"

#include <algorithm>

namespace cart {

// --- Heights ---

namespace {

constexpr float STOREY = 3.3F;

struct Footprint {
    Vec2 at;
    Vec2 half;
    float top = 0;
};

void lift(const std::vector<Footprint>& footprints, float x, float y, float& z) {
    if (z <= 0.5F) return;
    const bool is_on_building = std::ranges::any_of(footprints, [&](const Footprint& foot) {
        return std::fabs(x - foot.at.x) <= foot.half.x && std::fabs(y - foot.at.y) <= foot.half.y && z <= foot.top;
    });
    if (is_on_building) z *= 11.0F / 9.0F;
}

} // namespace

void lift_onto_roofs(CartRecord& record) {
    std::vector<Footprint> footprints;
    for (const CartProp& prop : record.props) {
        if (!is_building(prop)) continue;
        footprints.push_back({{prop.x, prop.y},
                              {prop.w * 0.5F + 0.8F, prop.d * 0.5F + 0.8F},
                              prop.z + static_cast<float>(prop.floors) * 2.7F + 2});
    }
    for (CartProp& prop : record.props) {
        if (!is_building(prop)) lift(footprints, prop.x, prop.y, prop.z);
    }
    for (CartEntity& entity : record.entities) {
        for (Vec3& place : entity.positions) lift(footprints, place.x, place.y, place.z);
    }
}

// --- The row ---

namespace {

using Row = std::vector<CartProp*>;

Row ground_buildings(std::vector<CartProp>& props) {
    Row row;
    for (CartProp& prop : props) {
        if (is_building(prop) && prop.z == 0) row.push_back(&prop);
    }
    return row;
}

bool hides_arena(const CartProp& building, const CartArena& arena) {
    return building.y > -0.25F * arena.half_h && building.x > -0.55F * arena.half_w && !building.facing;
}

bool overlap(const CartProp& a, const CartProp& b) {
    return std::fabs(a.x - b.x) < (a.w + b.w) / 2 && std::fabs(a.y - b.y) < (a.d + b.d) / 2;
}

bool needs_repair(const Row& row, const CartArena& arena) {
    for (size_t i = 0; i < row.size(); ++i) {
        if (hides_arena(*row[i], arena)) return true;
        for (size_t k = 0; k < i; ++k) {
            if (overlap(*row[i], *row[k])) return true;
        }
    }
    return false;
}

void line_up(const Row& row, const CartArena& arena, float depth) {
    const float spacing = (2 * arena.half_w - 0.6F) / static_cast<float>(row.size());
    for (size_t i = 0; i < row.size(); ++i) {
        CartProp& building = *row[i];
        building.x = 0.3F - arena.half_w + (static_cast<float>(i) + 0.5F) * spacing;
        building.y = depth / 2 - arena.half_h + 0.2F;
        // Dozens of buildings leave each other no width at all.
        building.w = std::max(0.2F, std::min(std::clamp(building.w, 2.4F, 4.4F), spacing - 0.1F));
        building.d = building.kind == PropKind::house ? depth : std::min(building.w, depth);
    }
}

// --- What was in the row's place ---

void clear_props(CartRecord& record, float front) {
    const CartArena& arena = record.arena;
    for (CartProp& prop : record.props) {
        const bool stays = is_building(prop) || prop.kind == PropKind::bunting || prop.kind == PropKind::laundry;
        if (stays || prop.z != 0 || prop.y >= front + 0.9F) continue;
        prop.y = front + 0.9F + 1.2F * std::fabs(std::sin(3.1F * prop.x));
        if (prop.kind != PropKind::tree) continue;
        const float edge = arena.half_w - 1 - std::fabs(std::sin(1.7F * prop.x));
        prop.x = prop.x < 0 ? -edge : edge;
        prop.y += 2 * std::fabs(std::cos(2.3F * prop.x));
    }
}

// Onto a balcony when the building goes on above it, else onto the roof.
void put_on_building(CartProp& building, Vec3& place) {
    const auto storeys = static_cast<uint8_t>(std::clamp(num::round_to_i32(place.z / STOREY), 1, 4));
    const float height = static_cast<float>(storeys) * STOREY;
    if (building.floors > storeys) {
        building.balcony = true;
        place = {building.x, building.y + building.d / 2 + 0.34F, height + 0.05F};
    } else {
        building.floors = storeys;
        building.roof = RoofShape::flat;
        place = {building.x - 0.2F * building.w, building.y, height + 0.02F};
    }
}

void clear_entities(CartRecord& record, const Row& row, float front) {
    size_t raised = 0;
    for (CartEntity& entity : record.entities) {
        for (Vec3& place : entity.positions) {
            if (place.z > 1.5F) {
                put_on_building(*row[raised++ % row.size()], place);
            } else {
                place.y = std::max(place.y, front + 0.9F);
            }
        }
    }
}

} // namespace

void repair_street(CartRecord& record) {
    const CartArena& arena = record.arena;
    const Row row = ground_buildings(record.props);
    if (!needs_repair(row, arena)) return;
    const float depth = std::min(2.8F, 0.7F * arena.half_h);
    const float front = depth - arena.half_h + 0.2F;
    line_up(row, arena, depth);
    clear_props(record, front);
    CartPlayer& player = record.player;
    if (player.y < front + 1.4F) player.y = std::min(front + 1.9F, arena.half_h - 1);
    if (!record.tactics) clear_entities(record, row, front); // on a board their places are cells
}

} // namespace cart

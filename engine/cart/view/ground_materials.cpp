#include "engine/cart/view/ground_materials.h"

#include "engine/base/table.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/view/ground_tools.h"
#include "engine/render/ground_trace.h"
#include "engine/render/ramps.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace cart_render {

namespace {

using math::hash2;
using math::value_noise;

// --- The arena's surface ---

using Surface = uint32_t (*)(const GroundPoint& p, const Ramp& ground, const Ramp& accent);

uint32_t grass(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    const float shade = tone((p.random - 0.5F) * 0.4F + 1.1F * value_noise(0.9F * p.x, 0.9F * p.y));
    const bool bare = value_noise(0.35F * p.x + 7.0F, 0.35F * p.y) > 0.78F;
    return shade_at(bare ? accent : ground, shade + dither(p, 0.6F));
}

uint32_t paving(const BlockPattern& pattern, const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    const Block block = block_at(pattern, p.x, p.y);
    if (block.joint) return accent[1];
    const float cloud = (value_noise(p.x, p.y) - 0.5F) * 0.3F;
    return shade_at(ground, tone((block.random() - 0.5F) * 0.5F + 0.5F + cloud) + dither(p, 0.6F));
}
uint32_t flagstones(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    return paving({1.4F, 1.4F, 0.5F, 0.06F, 0.06F}, p, ground, accent);
}
uint32_t tiles(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    return paving({1, 1, 0, 0.06F, 0.06F}, p, ground, accent);
}

uint32_t drifts(const GroundPoint& p, const Ramp& ground, const Ramp&) {
    const float wave = std::sin(0.8F * p.x + 3.0F * value_noise(0.4F * p.x, 0.4F * p.y)) * 0.5F + 0.5F;
    const float cloud = (value_noise(0.8F * p.x, 0.8F * p.y) - 0.5F) * 0.35F;
    return shade_at(ground, tone(wave * 0.25F + 0.45F + cloud + (p.random - 0.5F) * 0.15F) + dither(p, 0.6F));
}
uint32_t dirt(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    return p.random > 0.985F ? accent[1] : drifts(p, ground, accent);
}

uint32_t planks(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    const float b = p.y / 0.9F;
    const float row = num::floor(b);
    if (b - row < 0.07F) return accent[0];
    const float grain = (value_noise(2.5F * p.x, row) - 0.5F) * 0.2F;
    return shade_at(ground, tone((board_random(row, p.x, 3) - 0.5F) * 0.4F + 0.5F + grain) + dither(p, 0.6F));
}

uint32_t chequer(const GroundPoint& p, const Ramp& ground, const Ramp& accent) {
    const bool odd = is_odd(num::floor(p.x / 1.5F) + num::floor(p.y / 1.5F));
    const float shade = tone((value_noise(p.x, p.y) - 0.5F) * 0.2F + 0.55F);
    return shade_at(odd ? accent : ground, shade + dither(p, 0.6F));
}

struct GroundStyle {
    uint8_t material = 0;
    Surface surface = nullptr;
};
constexpr auto GROUND_STYLES = table_by_kind<GroundKind::tile, GroundStyle>({
    {GroundKind::grass, {MATERIAL_GRASS, grass}},
    {GroundKind::stone, {MATERIAL_PAVED, flagstones}},
    {GroundKind::sand, {MATERIAL_LOOSE, drifts}},
    {GroundKind::snow, {MATERIAL_LOOSE, drifts}},
    {GroundKind::wood, {MATERIAL_PAVED, planks}},
    {GroundKind::dirt, {MATERIAL_LOOSE, dirt}},
    {GroundKind::checker, {MATERIAL_PAVED, chequer}},
    {GroundKind::tile, {MATERIAL_PAVED, tiles}},
});

// 1 at the arena's edge. Well inside, where most pixels lie, 0 will do, and well outside 2.
float edge_measure(const CartArena& arena, const GroundPoint& p) {
    const float u = p.x / (arena.half_w + 0.8F);
    const float v = p.y / (arena.half_h + 0.8F);
    const float uu = u * u;
    const float vv = v * v;
    if (arena.round) return std::sqrt(uu + vv);
    const float sum = uu * uu * uu + vv * vv * vv;
    if (sum < 0.5F) return 0;
    return sum > 1.6F ? 2.0F : std::pow(sum, 1.0F / 6.0F);
}

// --- Ponds and canals ---

bool is_canal(Vec2 half) {
    const float x = std::fmax(half.x, 0.1F);
    const float y = std::fmax(half.y, 0.1F);
    return std::fmax(x / y, y / x) >= 2.4F;
}

Vec2 half_extents(const CartProp& prop) {
    const auto [x, y] = cart::object_half_extents(prop);
    return {x, y};
}

// Whether a canal flows here or would, if it were long enough.
bool in_line_with_canal(const CartRecord& record, const GroundPoint& p) {
    return std::ranges::any_of(record.props, [&](const CartProp& prop) {
        if (prop.kind != PropKind::pond) return false;
        const Vec2 half = half_extents(prop);
        if (!is_canal(half)) return false;
        return half.x >= half.y ? std::fabs(p.y - prop.y) <= half.y : std::fabs(p.x - prop.x) <= half.x;
    });
}

// --- A meadow that nothing was laid on ---

uint32_t natural_colour(const CartRecord& record, const GroundPoint& p, uint32_t colour) {
    const float phase = 1.7F * static_cast<float>(record.title.size()); // so that carts differ
    const float grain = dither(p, 0.12F);
    const auto accent = [&](size_t shade) { return cached_shade_ramp(colour::rgb(record.arena.accent))[shade]; };
    if (!record.tactics) {
        const float depth = record.arena.half_h;
        const float track = 0.32F * depth * std::sin(0.32F * p.x + phase) + 0.28F * depth;
        const float wobble = 0.5F * (value_noise(0.8F * p.x, phase) - 0.5F);
        if (std::fabs(p.y - track) + 3.0F * grain < 0.85F + wobble) return accent(p.random > 0.7F ? 3 : 2);
    }
    const float cloud = value_noise(0.34F * p.x + phase, 0.34F * p.y);
    if (cloud + grain > 0.66F) return accent(cloud > 0.74F ? 2 : 3);
    if (cloud + grain < 0.3F) {
        const bool lighter = hash2(static_cast<float>(p.row), static_cast<float>(p.column)) > 0.5F;
        return cached_shade_ramp(colour::rgb(record.arena.base))[lighter ? 2 : 1];
    }
    return colour;
}

// --- What is near a tile ---

struct GroundBox {
    Vec2 low{ENDLESS, ENDLESS};
    Vec2 high{-ENDLESS, -ENDLESS};

    void include(Vec2 point) {
        low = {std::fmin(low.x, point.x), std::fmin(low.y, point.y)};
        high = {std::fmax(high.x, point.x), std::fmax(high.y, point.y)};
    }
    GroundBox widened(Vec2 by) const { return {low - by, high + by}; }
    bool overlaps(const GroundBox& other) const {
        return low.x <= other.high.x && high.x >= other.low.x && low.y <= other.high.y && high.y >= other.low.y;
    }
};

GroundBox ground_box(const Camera& camera, int left, int top, int right, int bottom) {
    GroundBox box;
    for (const int row : {top, bottom}) {
        const GroundRow ground(camera, row);
        for (const int column : {left, right}) box.include(ground.at(column));
    }
    return box.widened({1, 1});
}

// Far legs are left out: they can't be the nearest where the ribbon is seen.
template <class Ribbon>
GroundRibbon near_ribbon(const Ribbon& ribbon, const GroundBox& tile) {
    GroundRibbon near{{}, ribbon.half_width, colour::rgb(ribbon.color)};
    const float reach = ribbon.half_width + 0.85F; // with the banks of a waterway at their widest
    for (size_t i = 0; i < ribbon.points.size(); ++i) { // the first leg is a mere point: a ribbon may have no other
        const GroundRibbon::Leg leg = {ribbon.points[i > 0 ? i - 1 : 0], ribbon.points[i]};
        GroundBox box;
        box.include(leg.from);
        box.include(leg.to);
        if (box.widened({reach, reach}).overlaps(tile)) near.legs.push_back(leg);
    }
    return near;
}

GroundProp ground_prop(const CartProp& prop, const CartArena& arena) {
    const Vec2 half = half_extents(prop);
    const Vec2 centre = {prop.x, prop.y};
    GroundProp ground{.centre = centre, .half = half, .low = centre - half, .high = centre + half,
                      .colour = colour::rgb(prop.color)};
    if (prop.kind == PropKind::flower) return ground;
    ground.shape = is_canal(half) ? GroundProp::Shape::Canal : GroundProp::Shape::Pond;
    if (ground.shape == GroundProp::Shape::Pond) return ground;

    ground.along_x = half.x >= half.y;
    const auto run_on = [](float& low, float& high, float arena_half) {
        if (low <= 1.2F - arena_half) low = -ENDLESS;
        if (high >= arena_half - 1.2F) high = ENDLESS;
    };
    if (ground.along_x) {
        run_on(ground.low.x, ground.high.x, arena.half_w);
    } else {
        run_on(ground.low.y, ground.high.y, arena.half_h);
    }
    return ground;
}

} // namespace

TileObjects tile_object_list(const CartRecord& record, const Camera& camera, int left, int top, int right, int bottom) {
    const GroundBox tile = ground_box(camera, left, top, right, bottom);
    TileObjects objects;
    for (const PavedSlab& slab : record.slabs) {
        const GroundBox box{{slab.x - slab.half_x, slab.y - slab.half_y}, {slab.x + slab.half_x, slab.y + slab.half_y}};
        if (box.overlaps(tile)) objects.slabs.push_back(slab);
    }
    for (const PathRibbon& path : record.paths) {
        GroundRibbon near = near_ribbon(path, tile);
        near.surface = path.surface;
        near.border = path.paved;
        if (!near.legs.empty()) objects.paths.push_back(std::move(near));
    }
    for (const WaterRibbon& water : record.waters) {
        GroundRibbon near = near_ribbon(water, tile);
        if (!near.legs.empty()) objects.waters.push_back(std::move(near));
    }
    for (const CartProp& prop : record.props) {
        if (prop.kind != PropKind::pond && prop.kind != PropKind::flower) continue;
        const GroundProp ground = ground_prop(prop, record.arena);
        if (GroundBox{ground.low, ground.high}.widened(ground.half * 0.1F).overlaps(tile)) {
            objects.props.push_back(ground);
        }
    }
    return objects;
}

namespace {

bool is_inside_ragged_edge(const CartRecord& record, const GroundPoint& point) {
    constexpr float RAGGED = 0.08F;
    constexpr float CRUMBLING = 0.95F, END = 1.03F;
    constexpr float SURELY = 0.01F + RAGGED / 2; // beyond this, no noise decides, and noise is dear
    const float measure = edge_measure(record.arena, point);
    if (!(measure <= END + SURELY)) return false;
    if (measure < CRUMBLING - SURELY) return true;
    const float edge = measure + (value_noise(1.3F * point.x, 1.3F * point.y) - 0.5F) * RAGGED;
    if (!(edge <= END)) return false;
    const bool crumbled = edge > CRUMBLING && point.random < (edge - CRUMBLING) / 0.08F;
    // Canals flow on through the edge of a boat's world.
    return !crumbled || (record.mode == CartMode::boat && in_line_with_canal(record, point));
}

} // namespace

uint32_t ground_colour(const CartRecord& record, const GroundPoint& point, uint8_t& material) {
    const GroundStyle& style = GROUND_STYLES[static_cast<size_t>(record.arena.ground)];
    if (record.mode == CartMode::cricket) { // has its field here: most of its ground is no lawn, which is dear
        if (record.is_championship()) {
            if (const uint32_t street = cricket_street(point, material)) return street;
        }
        material = style.material;
        if (const uint32_t field = cricket_field(record.arena, point, material)) return field;
    } else {
        if (!is_inside_ragged_edge(record, point)) return 0;
    }
    material = style.material;
    return style.surface(point, cached_shade_ramp(colour::rgb(record.arena.base)),
                         cached_shade_ramp(colour::rgb(record.arena.accent)));
}

uint32_t shade_ground(const CartRecord& record, const TileObjects& objects, const GroundPoint& point, uint32_t colour,
                      uint8_t& material) {
    if (record.mode == CartMode::boat || record.mode == CartMode::cricket) return colour;

    const GroundKind ground = record.arena.ground;
    const bool paved = ground == GroundKind::stone || ground == GroundKind::tile;
    if (ground == GroundKind::wood || (paved && record.wave_mode == WaveMode::survivor)) return colour;
    if (record.slabs.empty() && record.paths.empty()) return natural_colour(record, point, colour);
    const uint32_t laid = laid_colour(objects, point);
    if (laid == 0) return colour;
    material = MATERIAL_PAVED;
    return laid;
}

} // namespace cart_render

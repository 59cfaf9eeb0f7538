// The ground of a lit 2-D cart: stones under a strip of grass, and water between stone banks.
#include "engine/base/table.h"
#include "engine/cart/core/backdrop.h"
#include "engine/cart/core/tint.h"
#include "engine/cart/scales.h"
#include "engine/pixel_core/layer_props.h"
#include "engine/record/record.h"

#include <algorithm>
#include <array>

namespace {

using colour::scaled;
using core_cart::GROUND_ROW;
using pixel_core::LEAFY, pixel_core::SHINY, pixel_core::WATERY;

constexpr int32_t WATER_ROW = 220;
constexpr int32_t TOP_ROW = 215; // of the grass and the banks
constexpr auto WATER_COLOURS = table_by_kind<TimeOfDay::day, uint32_t>(
    {{TimeOfDay::night, 0x102836}, {TimeOfDay::sunset, 0x263A4E}, {TimeOfDay::day, 0x245668}});

struct Ground {
    CoreLayer& layer;
    uint32_t base = 0;
    uint32_t edge = 0;
    uint32_t water = 0;
    uint8_t surface = 0; // the material of what rain makes wet
};

// Mostly `colour`, with something of the other.
uint32_t stone_mix(uint32_t colour, RGB other) {
    const auto part = [](uint8_t value) { return static_cast<float>(value) * 0.45F; };
    return core_cart::lifted(colour, 0.55F, part(other.r), part(other.g), part(other.b));
}

void lay_stones(const Ground& ground, const core_cart::BackdropFacts& facts) {
    constexpr std::array<int32_t, 5> COURSES = {9, 7, 11, 8, 10};
    const std::array<uint32_t, 4> stones = {
        scaled(ground.base, 0.72F), scaled(ground.base, 0.9F), ground.base,
        stone_mix(ground.base, facts.record.arena.accent)};
    ground.layer.fill_masonry(0, GROUND_ROW, static_cast<int32_t>(ground.layer.width), FRAME_HEIGHT - GROUND_ROW,
                              COURSES, 16, 4, stones, core_cart::mortar_colour(facts), 128, 1, 101);
}

void lay_strips(const Ground& ground) {
    const auto strip = [&](int32_t y, int32_t height, uint32_t colour, BevelProfile profile, uint8_t depth,
                           uint8_t material) {
        ground.layer.fill_rect(0, y, static_cast<int32_t>(ground.layer.width), height, colour, profile, 1, depth, 0,
                               material, 1);
    };
    const uint32_t light = core_cart::lifted(ground.edge, 0.78F, 44, 46.64F, 44);
    strip(TOP_ROW, 2, light, BevelProfile::Framed, 125, ground.surface);
    strip(217, 3, ground.edge, BevelProfile::Framed, 126, ground.surface);
    strip(220, 2, scaled(ground.base, 0.52F), BevelProfile::Flat, 127, 0);
}

void grow_grass(const Ground& ground) {
    for (int32_t x = 2; x < static_cast<int32_t>(ground.layer.width) - 2; x += 5) {
        const uint32_t h = pixel_core::hash32(static_cast<uint32_t>(x) ^ 0x4711);
        if (h % 4 != 0) continue;
        const uint32_t blade = (h & 4) != 0 ? scaled(ground.base, 0.68F) : scaled(ground.edge, 1.18F);
        GPixel pixel{.albedo = colour::OPAQUE | blade, .layer = 124, .normal_y = -90, .material = ground.surface};
        ground.layer.plot(x, TOP_ROW, pixel);
        if ((h & 8) != 0) continue;
        pixel.normal_x = -20;
        pixel.material = LEAFY;
        ground.layer.plot(x + 1, TOP_ROW - 1, pixel);
    }
}

std::vector<WaterSpan> find_water(const core_cart::BackdropFacts& facts) {
    std::vector<WaterSpan> spans;
    const auto add = [&](float x, float size, int32_t least, int32_t most) {
        const int32_t centre = core_cart::world_column(facts.record, facts.world_width, x);
        const int32_t half = std::clamp(num::to_i32(size * cart::CORE_SCALE), least, most) / 2;
        spans.push_back({std::max(centre - half, 4),
                         std::min(centre + half, static_cast<int32_t>(facts.world_width) - 4), WATER_ROW});
    };
    for (const WaterRibbon& water : facts.record.waters) {
        for (const Vec2 point : water.points) add(point.x, 2.0F * water.half_width, 64, 180);
    }
    for (const CartProp& prop : facts.record.props) {
        if (prop.kind == PropKind::pond || prop.kind == PropKind::bath_pool) add(prop.x, prop.w, 52, 168);
    }
    return spans;
}

void build_bank(const Ground& ground, int32_t left) {
    constexpr std::array<int8_t, 5> SLOPES = {-90, 0, 0, 0, 90};
    const uint32_t stone = colour::OPAQUE | scaled(ground.edge, 0.85F);
    for (int32_t y = TOP_ROW; y < FRAME_HEIGHT; ++y) {
        for (int32_t i = 0; i < 5; ++i) {
            ground.layer.plot(left + i, y,
                              {.albedo = stone,
                               .layer = 124,
                               .normal_x = SLOPES[static_cast<size_t>(i)],
                               .normal_y = static_cast<int8_t>(y == TOP_ROW ? -95 : 0),
                               .material = ground.surface,
                               .occluder = 1});
        }
    }
}

void flood(const Ground& ground, const WaterSpan& span) {
    for (int32_t y = TOP_ROW - 1; y < WATER_ROW; ++y) {
        for (int32_t x = span.x0; x < span.x1; ++x) ground.layer.plot_over(x, y, {});
    }
    const int32_t width = std::max(span.x1 - span.x0, 8);
    const auto fill = [&](int32_t height, uint32_t colour, uint8_t depth) {
        ground.layer.fill_rect(span.x0, WATER_ROW, width, height, colour, BevelProfile::Flat, 1, depth, 0, WATERY, 0);
    };
    fill(FRAME_HEIGHT - WATER_ROW, ground.water, 126);
    fill(1, core_cart::lifted(ground.water, 0.75F, 35, 50, 51), 125);
    build_bank(ground, span.x0 - 5);
    build_bank(ground, span.x1);
}

} // namespace

uint32_t core_cart::mortar_colour(const BackdropFacts& facts) {
    return scaled(packed(facts.record.arena.base), 0.32F);
}

CoreLayer core_cart::paint_ground_layer(const BackdropFacts& facts, CoreCart& cart) {
    CoreLayer layer(facts.world_width, 128, 1, 1);
    const WeatherKind weather = facts.record.weather;
    const Ground ground{.layer = layer,
                        .base = packed(facts.record.arena.base),
                        .edge = packed(facts.record.arena.accent),
                        .water = WATER_COLOURS[static_cast<size_t>(facts.style)],
                        .surface = weather == WeatherKind::rain || weather == WeatherKind::storm ? SHINY : uint8_t{0}};
    lay_stones(ground, facts);
    lay_strips(ground);
    grow_grass(ground);
    cart.water_spans = find_water(facts);
    for (const WaterSpan& span : cart.water_spans) flood(ground, span);
    return layer;
}

// The picture of the island: rock and soil in square columns, grass on top, and what hangs from the rim.
#include "engine/cart/sky_orchard/props.h"
#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/render_settings.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace sky_orchard {

namespace {

constexpr uint32_t DEEP_ROCK = colour::rgb(110, 52, 84);
constexpr uint32_t MID_ROCK = colour::rgb(150, 72, 100);
constexpr uint32_t WATER_BED = colour::rgb(168, 118, 124);
constexpr uint32_t PINK_SOIL = colour::rgb(226, 136, 138);
constexpr uint32_t DUSKY_SOIL = colour::rgb(194, 100, 116);
constexpr uint32_t TILLED_SOIL = colour::rgb(162, 116, 68);
constexpr uint32_t YELLOW_GRASS = colour::rgb(156, 192, 66);
constexpr uint32_t LIGHT_GRASS = colour::rgb(178, 210, 76);
constexpr uint32_t MOSS = colour::rgb(86, 152, 56);

constexpr float REACH = 22;
constexpr float SPACING = 0.8F;
constexpr float HALF = 0.448F; // neighbouring columns overlap a little
constexpr float OUTERMOST = 1.02F;

enum class Region { Lake, Stream, Meadow, Plateau, Hill };

// One column of the island.
struct Plot {
    float x = 0;
    float y = 0;
    float rim = 0;   // as rim_distance
    float shore = 0; // as lake_depth
    Region region = Region::Meadow;
    float top = 0;
    float bottom = 0;
    float random = 0; // of the plot, of its surroundings, of the plot again
    float random_wide = 0;
    float random_fine = 0;
    bool outfall = false;
    bool buried = false;

    bool is_water() const { return region == Region::Lake || region == Region::Stream; }
};

Region region_at(float x, float y) {
    if (lake_depth(x, y) > 0) return Region::Lake;
    if (!on_plateau(x, y)) return Region::Meadow;
    if (in_stream(x, y)) return Region::Stream;
    const bool below_hill_stairs = x > -1.75F && x < 2.75F && y > -13.1F && y < -9.2F;
    return !below_hill_stairs && on_hill(x, y) ? Region::Hill : Region::Plateau;
}

float top_of(Region region) {
    switch (region) {
    case Region::Lake: return -1.15F;
    case Region::Stream: return 2.32F;
    case Region::Meadow: return 0;
    case Region::Plateau: return 3.2F;
    case Region::Hill: return 5.15F;
    }
    return 0;
}

// Thickest in the middle, with ripples.
float underside(float x, float y) {
    const float out = std::min(std::sqrt(x * x + y * y) / 21.5F, 1.0F);
    const float thickness = std::pow(1 - out * out, 0.88F);
    const float ripple = 1.55F * std::sin(0.34F * x) * std::cos(0.34F * y) + 0.85F * std::sin(0.45F * (x - y));
    return -1.9F - 6.8F * thickness + (0.6F * thickness + 0.4F) * ripple;
}

// The lake spills out below it.
bool is_outfall(float x, float y, Region region) {
    return y > 16.2F && x > -8.6F && x < -5 && region != Region::Lake;
}

Plot survey(float x, float y, float rim) {
    Plot plot{.x = x, .y = y, .rim = rim, .shore = lake_depth(x, y), .region = region_at(x, y)};
    plot.top = top_of(plot.region);
    plot.bottom = std::min(underside(x, y), plot.top - 1.5F);
    plot.random = math::hash2(num::floor(1.4F * x), num::floor(1.4F * y));
    plot.random_wide = math::hash2(num::floor(0.7F * x + 11), num::floor(0.7F * y - 7));
    plot.random_fine = math::hash2(num::floor(2.5F * x), num::floor(2.5F * y));
    plot.outfall = is_outfall(x, y, plot.region);
    return plot;
}

void paint_slab(RenderContext& context, uint32_t colour, const Plot& plot, float half, float z0, float z1,
                float seed, BoxFaces faces) {
    context.draw_box(colour, plot.x - half, plot.y - half, z0, plot.x + half, plot.y + half, z1, seed, faces);
}

uint32_t soil_colour(const Plot& plot) {
    if (plot.is_water()) return WATER_BED;
    if (plot.region == Region::Hill) return plot.random > 0.5F ? PINK_SOIL : TAN;
    const bool bright = plot.region == Region::Plateau || (plot.rim > 0.88F && plot.random > 0.5F);
    return bright ? PINK_SOIL : DUSKY_SOIL;
}

// Whether the columns toward the viewer hide all but the top, as they do for most of the island.
bool is_buried(const Plot& plot) {
    constexpr Vec2 TOWARD_VIEWER[] = {{SPACING, 0}, {0, SPACING}, {SPACING, SPACING}};
    return !plot.outfall && std::ranges::all_of(TOWARD_VIEWER, [&](Vec2 way) {
        const float x = plot.x + way.x;
        const float y = plot.y + way.y;
        const Region region = region_at(x, y);
        const bool painted = x <= REACH && y <= REACH && rim_distance(x, y) <= OUTERMOST;
        return painted && top_of(region) >= plot.top && !is_outfall(x, y, region);
    });
}

// Deep rock, rock and soil, each in the next one's foot. At the outfall a gap between the last two is the mouth of a
// tunnel.
void paint_column(RenderContext& context, const Plot& plot) {
    constexpr float OVERLAP = 0.14F;
    constexpr float TUNNEL_FLOOR = -2.75F;
    constexpr float TUNNEL_ROOF = -0.25F;
    const InkScope ink(context, kit::own_or_tinted_tag(context, MID_ROCK, 0x81));
    const float deep_top = plot.top - 5.05F + 0.45F * std::cos(0.25F * plot.y);
    const float rock_top = plot.top - 2.35F + 0.35F * std::sin(0.25F * plot.x);
    if (plot.buried && !plot.is_water()) return; // the grass covers the top
    if (!plot.buried && plot.bottom < deep_top) {
        paint_slab(context, DEEP_ROCK, plot, 0.88F * HALF, plot.bottom, deep_top + OVERLAP, 9 * plot.random + 1,
                   BoxFaces::Sides);
    }
    const float rock_bottom = std::max(plot.bottom, deep_top);
    const float rock_end = plot.outfall ? std::min(rock_top, TUNNEL_FLOOR) : rock_top;
    if (!plot.buried && rock_bottom < rock_end) {
        paint_slab(context, MID_ROCK, plot, 0.94F * HALF, rock_bottom, plot.outfall ? rock_end : rock_end + OVERLAP,
                   9 * plot.random_wide + 10, plot.outfall ? BoxFaces::All : BoxFaces::Sides);
    }
    const float soil_bottom = plot.outfall ? TUNNEL_ROOF : std::max(plot.bottom, rock_top);
    if (soil_bottom < plot.top) {
        paint_slab(context, soil_colour(plot), plot, HALF, soil_bottom, plot.top, 9 * plot.random_fine + 20,
                   plot.is_water() ? BoxFaces::All : BoxFaces::Sides);
    }
}

void paint_grass(RenderContext& context, const Plot& plot) {
    const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
    const bool wheat_field = plot.region == Region::Hill && plot.x > 3.6F && plot.x < 11.4F && plot.y > -17.6F &&
                             plot.y < -12.8F;
    const uint32_t grass = plot.random_wide > 0.64F ? YELLOW_GRASS : LIGHT_GRASS;
    paint_slab(context, wheat_field ? TILLED_SOIL : grass, plot, 1.02F * HALF, plot.top - 0.08F, plot.top + 0.16F,
               40 + 5 * plot.random, plot.buried ? BoxFaces::Top : BoxFaces::All);
}

void paint_rim_boulder(RenderContext& context, const Plot& plot) {
    const InkScope ink(context, kit::own_or_tinted_tag(context, MID_ROCK, 0x8B));
    const float x = 1.03F * plot.x;
    const float y = 1.03F * plot.y;
    const float top = plot.top - 0.8F - 1.6F * plot.random_fine;
    context.draw_box(DUSKY_SOIL, x - 0.5F, y - 0.5F, top - 1.1F, x + 0.5F, y + 0.5F, top, plot.x + 55);
}

void paint_moss(RenderContext& context, float x, float y, float z, float spacing, std::span<const float> radii) {
    const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
    for (const float radius : radii) {
        context.draw_ball(MOSS, BallFinish::Matte, x, y, z, radius);
        z -= spacing;
    }
}

void paint_edges(RenderContext& context, const Plot& plot) {
    static constexpr float RIM_MOSS[] = {0.32F, 0.28F, 0.24F, 0.2F, 0.16F};
    static constexpr float SHORE_MOSS[] = {0.28F, 0.24F, 0.2F};
    if (!plot.outfall && plot.rim > 0.92F && plot.random > 0.78F) paint_rim_boulder(context, plot);
    if (!plot.outfall && plot.rim > 0.9F && plot.random_wide > 0.78F) {
        paint_moss(context, 1.02F * plot.x, 1.02F * plot.y, plot.top - 0.15F, 0.44F, RIM_MOSS);
    }
    const bool at_bridge = plot.y >= 0.9F && plot.y <= 5.8F;
    if (plot.shore > -0.75F && plot.shore < 0 && plot.random > 0.78F && !at_bridge) {
        paint_moss(context, plot.x, plot.y, plot.top - 0.15F, 0.42F, SHORE_MOSS);
    }
}

void paint_terrain(RenderContext& context) {
    for (float x = -REACH; x <= REACH; x += SPACING) {
        for (float y = -REACH; y <= REACH; y += SPACING) {
            if (is_outside_tile(context, {x, y}, -13, 6, 24)) continue;
            const float rim = rim_distance(x, y);
            if (rim > OUTERMOST) continue;
            Plot plot = survey(x, y, rim);
            plot.buried = is_buried(plot);
            paint_column(context, plot);
            if (!plot.is_water()) paint_grass(context, plot);
            paint_edges(context, plot);
        }
    }
}

void bake(RenderContext& context) {
    context.apply_ambient_occlusion();
    context.keep_baked_world(INK_SWEEPS);
    context.shadow_mask.fill(0); // the trees' own would fall far below them
    // All of it takes the shadows of who walks there.
    for (size_t i = 0; i < FRAME_PIXELS; ++i) context.receiver_mask[i] = context.frame_depth[i] > EMPTY_BELOW;
}

} // namespace

void paint_world(RenderContext& context) {
    context.set_clear_colour(colour::pixel(240, 244, 252));
    paint_terrain(context);
    paint_props(context);
    bake(context);
}

} // namespace sky_orchard

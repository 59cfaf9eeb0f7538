// What moves on the sky orchard, drawn anew every frame over the painted island. Ground points are (x, y) here and
// heights come third.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/render_context.h"

#include <cmath>
#include <cstdint>
#include <vector>

namespace sky_orchard {

struct Area {
    float x0 = 0;
    float x1 = 0;
    float y0 = 0;
    float y1 = 0;
};

struct WheatTuft {
    float x = 0;
    float y = 0;
    float height = 0;
};

struct WaterPoint {
    Vec2 cell; // corner of its cell, whose points look alike
    float x = 0;
    float y = 0;
    float depth = 0; // distance from the shore
    float shade = 0; // from 0 at the shore to 1
    float from_splash = 0; // distance from where the waterfall comes down
};

// Where a box is seen, in pixels; all or part of it may lie outside the frame.
struct SeenBox {
    float left = INFINITY;
    float right = -INFINITY;
    float top = INFINITY;
    float bottom = -INFINITY;
};
SeenBox seen_box(const Camera& camera, const Area& area, float z0, float z1);
// Whether the box may be seen; the margin is in pixels.
bool box_on_screen(const Camera& camera, const Area& area, float z0, float z1, float margin);

// --- Tables, built at their first use and kept ---

inline constexpr Area STREAM = {-9.4F, -3, -13.5F, -1.1F};
inline constexpr Area LAKE = {-11.8F, -0.4F, -2.05F, 10.8F};
inline constexpr Vec2 SPLASH = {-6.2F, -0.45F}; // where the waterfall meets the lake

const std::vector<WheatTuft>& wheat_tufts();
const std::vector<WaterPoint>& water_surface_points(); // the stream
const std::vector<WaterPoint>& waterfall_points();     // the lake

// --- Painters ---

void draw_wheat_tufts(RenderContext& context, const std::vector<WheatTuft>& tufts, float time, float base);
void draw_water_points(RenderContext& context, const std::vector<WaterPoint>& points, bool splash, const Area& area,
                       float level, float time);
// Small along the borders between the cells of a drifting net.
float water_cell_noise(float x, float y);
void draw_arc_droplets(RenderContext& context, float time, float spin); // mist at the foot of the waterfall
void draw_rising_puffs(RenderContext& context, float time, float spin); // mist where the lake spills over the rim
void draw_arch_bridge(RenderContext& context, float sideways, float bob, uint32_t deck_colour);

} // namespace sky_orchard

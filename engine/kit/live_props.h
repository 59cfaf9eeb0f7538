// Things of a world that never stand still. They are not baked with the rest of it but drawn anew in every frame.
// Times are in seconds, colours are 24-bit with red lowest.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/ramps.h"

#include <cstdint>

struct RenderContext;

// A long boat of any heading. Heights are above the water.
struct GondolaHull {
    float length = 0;
    Vec2 centre{};
    Vec2 forward{}; // unit vectors
    Vec2 side{};
    float bob = 0;
    float roll = 0; // height gained per unit toward `side`
    Ramp bench_ramp{};
    Ramp hull_ramp{};
    Ramp floor_ramp{};
};

// Blades that turn in an upright plane: x-z or y-z.
struct TurningBlades {
    Vec3 hub{};
    bool along_x = true;
    int count = 4;
    float length = 1;
    float angle = 0; // of the first blade, in radians
    float cloth_width = 0; // 0: bare spars
    uint32_t spar_colour = 0;
    uint32_t cloth_colour = 0;
};

namespace kit {

void draw_smoke_plume(RenderContext& context, Vec3 base, float wind, float time);
void draw_turning_blades(RenderContext& context, const TurningBlades& blades);
// `at` is the point of the ground below the axle.
void draw_waterwheel(RenderContext& context, bool along_x, uint32_t colour, Vec2 at, float radius, float time);
void draw_fountain_spray(RenderContext& context, Vec3 spout, float time);
// Swings from its pivot.
void draw_hanging_lantern(RenderContext& context, uint32_t colour, Vec3 pivot, float wind, float time);
// Lies along x.
void draw_bobbing_boat(RenderContext& context, uint32_t colour, Vec2 centre, float length, float time);
void draw_gondola_hull(RenderContext& context, const GondolaHull& hull);

} // namespace kit

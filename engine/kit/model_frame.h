// Models that turn: their parts are placed forward, to the right and up from their foot, in lengths of their own.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/ball_chain.h"
#include "engine/render/render_context.h"

#include <cmath>
#include <cstdint>

namespace kit {

struct ModelFrame {
    Vec3 at;
    float size = 1;
    float cosine = 1; // of the facing
    float sine = 0;

    ModelFrame(Vec3 foot, float facing, float scale)
        : at(foot), size(scale), cosine(std::cos(facing)), sine(std::sin(facing)) {}

    // Where a part is in the world.
    Vec3 operator()(Vec3 part) const {
        return {at.x + size * (part.x * cosine - part.y * sine), at.y + size * (part.x * sine + part.y * cosine),
                at.z + size * part.z};
    }
};

// A chain that has another colour where its balls are lower than `edge`.
inline void draw_banded_chain(RenderContext& context, uint32_t colour, uint32_t low_colour, float edge, Vec3 start,
                              Vec3 end, float start_radius, float end_radius) {
    for_each_ball(start, end, start_radius, end_radius, [&](Vec3 centre, float radius) {
        const uint32_t here = centre.z < edge ? low_colour : colour;
        context.draw_ball(here, BallFinish::Matte, centre.x, centre.y, centre.z, radius);
    });
}

} // namespace kit

// Rows of balls whose radius runs evenly from one end to the other: limbs, trunks, ropes and handles.
#pragma once

#include "engine/base/number.h"
#include "engine/base/vec.h"
#include "engine/render/render_context.h"

#include <cmath>
#include <concepts>
#include <cstdint>

// A chain of a stretched-out pose or a wild script number would otherwise draw balls for minutes.
inline constexpr int MAX_BALL_INTERVALS = 4096;

struct ChainEnd {
    Vec3 at;
    float radius = 0;
};

// Close enough for the balls to read as one solid.
inline float ball_spacing(float start_radius, float end_radius) {
    return std::fmax(0.45F * std::fmin(start_radius, end_radius), 0.0001F);
}

// How many intervals of at most `spacing` cover the length: 1 to MAX_BALL_INTERVALS, NaN gives 1.
inline int ball_intervals(float length, float spacing) {
    float intervals = std::fmax(std::ceil(length / spacing), 1.0F);
    return num::to_i32(std::fmin(intervals, static_cast<float>(MAX_BALL_INTERVALS)));
}

// Calls draw(centre, radius) for every ball, both ends included; or draw(centre, radius, t), with the way that lies
// behind it from 0 to 1.
template <class Draw>
void for_each_ball(Vec3 start, Vec3 end, float start_radius, float end_radius, float spacing, Draw draw) {
    int intervals = ball_intervals(length(end - start), spacing);
    for (int i = 0; i <= intervals; ++i) {
        float t = static_cast<float>(i) / static_cast<float>(intervals);
        const Vec3 centre = mix(start, end, t);
        const float radius = mix(start_radius, end_radius, t);
        if constexpr (std::invocable<Draw, Vec3, float, float>) draw(centre, radius, t);
        else draw(centre, radius);
    }
}

template <class Draw>
void for_each_ball(Vec3 start, Vec3 end, float start_radius, float end_radius, Draw draw) {
    for_each_ball(start, end, start_radius, end_radius, ball_spacing(start_radius, end_radius), draw);
}

inline void draw_ball_chain(RenderContext& context, uint32_t colour, BallFinish finish, Vec3 start, Vec3 end,
                            float start_radius, float end_radius) {
    for_each_ball(start, end, start_radius, end_radius, [&](Vec3 centre, float radius) {
        context.draw_ball(colour, finish, centre.x, centre.y, centre.z, radius);
    });
}

// A limb, a piece of clothing, a weapon: a chain that casts a shadow. `colour_at` gives the colour of a ball from the
// height of its centre.
template <class ColourAt>
void draw_shadowed_chain(RenderContext& context, ColourAt colour_at, Vec3 start, Vec3 end, float start_radius,
                         float end_radius) {
    for_each_ball(start, end, start_radius, end_radius, [&](Vec3 centre, float radius) {
        context.draw_ball(colour_at(centre.z), BallFinish::Solid, centre.x, centre.y, centre.z, radius);
    });
    context.capsule_shadows.push_back({start, start_radius, end, end_radius, context.ground_height});
}

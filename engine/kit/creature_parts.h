// What creatures are built with, and their painters, for the files that draw them.
#pragma once

#include "engine/kit/creatures.h"
#include "engine/kit/model_frame.h"
#include "engine/render/colour.h"

namespace creature {

inline constexpr uint32_t EYES = colour::rgb(28, 26, 30);

// Paired parts are drawn left side first.
inline constexpr float SIDES[] = {-1, 1};

// The end of a limb.
struct Joint {
    Vec3 at;
    float radius = 0;
};

// One creature while it is drawn. All its parts are placed in its own frame.
struct Creature {
    RenderContext& context;
    kit::ModelFrame frame;
    uint32_t colour = 0;
    uint32_t dark = 0;
    float phase = 0;
    float gait = 0; // from -1 to 1 while it walks, 0 when it stands
    bool moving = false;

    void limb(uint32_t limb_colour, Joint start, Joint end) const {
        draw_shadowed_chain(context, [=](float) { return limb_colour; }, frame(start.at), frame(end.at),
                            start.radius * frame.size, end.radius * frame.size);
    }
    void ball(uint32_t ball_colour, BallFinish finish, Vec3 part, float radius) const {
        const Vec3 at = frame(part);
        context.draw_ball(ball_colour, finish, at.x, at.y, at.z, radius * frame.size);
    }
    void point(uint32_t point_colour, Vec3 part) const {
        const Vec3 at = frame(part);
        context.plot_point(point_colour | colour::OPAQUE, at.x, at.y, at.z);
    }
    // `height` is above the ground.
    void shadow(float height, float radius) const {
        context.cast_shadow_blob(1, frame.at.x, frame.at.y, height, radius * frame.size, 0.5F);
    }
};

using Painter = void(const Creature& c);

// Hovering and crawling creatures (creatures_air.cpp)
Painter bird, bat, snake, ghost;

} // namespace creature

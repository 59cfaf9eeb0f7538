// Shorthand of the model painters.
#pragma once

#include "engine/render/colour.h"
#include "engine/stack_engine/model.h"

#include <algorithm>
#include <utility>

namespace stack_cart {

struct Voxel {
    uint32_t x = 0;
    uint32_t y = 0;
    uint32_t z = 0;
};

// Boxes reach from a voxel up to, but without, another.
inline void paint_box(StackModel& model, uint32_t colour, Voxel from, Voxel to) {
    model.fill_box(from.x, from.y, from.z, to.x, to.y, to.z, colour, 0);
}

inline void paint_light(StackModel& model, uint32_t colour, Voxel from, Voxel to) {
    model.fill_box(from.x, from.y, from.z, to.x, to.y, to.z, colour, 1);
}

// A glowing pane in a frame one voxel wide, in a wall that runs across the model.
inline void paint_window(StackModel& model, uint32_t frame, uint32_t glass, Voxel from, Voxel to) {
    paint_box(model, frame, from, to);
    paint_light(model, glass, {from.x + 1, from.y, from.z + 1}, {to.x - 1, to.y, to.z - 1});
}

// Adds to the channels, within 0 and 255.
inline uint32_t shifted(uint32_t colour, int32_t red, int32_t green, int32_t blue) {
    const auto channel = [](uint32_t value, int32_t change) {
        return static_cast<uint32_t>(std::clamp(static_cast<int32_t>(value) + change, 0, 255));
    };
    return colour::pixel(channel(colour::red(colour), red), channel(colour::green(colour), green),
                         channel(colour::blue(colour), blue));
}

// Leaves in three shades of a colour.
inline void paint_foliage(StackModel& model, uint32_t colour, Vec3 centre, Vec3 radii, uint32_t seed) {
    model.fill_foliage(shifted(colour, -26, -22, -14), colour | colour::OPAQUE, shifted(colour, 28, 30, 16), centre.x,
                       centre.y, centre.z, radii.x, radii.y, radii.z, seed);
}

// --- The last step of every painter ---

inline StackModel finished(StackModel model) {
    model.finalize();
    return model;
}

inline StackModel rounded(StackModel model) {
    model.round_corners(1);
    return finished(std::move(model));
}

inline StackModel weathered(StackModel model, float strength) {
    model.finalize();
    model.weather(true, strength);
    return model;
}

} // namespace stack_cart

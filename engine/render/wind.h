// How grass blades and leaves move in the wind: one rule for those of the frame itself and for those seen through a
// window onto a larger world. `strength` 1 is a calm day.
#pragma once

#include "engine/render/render_context.h"

#include <vector>

namespace wind {

// Grass of a picture: where it grows, and where the ground is in shadow, by the blades' pixel indices.
struct Grass {
    const std::vector<Glint>& blades;
    const uint8_t* shaded;
    const Ramp& lit_ramp;
    const Ramp& shaded_ramp;
};
// Draws the blades where bare ground shows; (left, top) is the corner of the frame in the picture.
void draw_grass(RenderContext& context, const Grass& grass, int left, int top, float time, float strength);

// Leaves of a picture, and how they are drawn.
struct Leaves {
    const std::vector<AnimatedSprite>& sprites;
    float strength = 1;
    bool tagged = false; // they are never outlined; else the ink tags stay as they are
    int shading = 1;     // one sprite in so many casts a shadow
    float softness = 0;  // of the shadows
};
// Draws the leaves where nothing nearer stands, and their shadows, on both cores; (left, top) is the corner of the
// frame in the picture.
void draw_leaves(RenderContext& context, const Leaves& leaves, int left, int top, float time);

} // namespace wind

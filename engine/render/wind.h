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

struct Sway {
    float lean = 0; // along x, in world units; shadows follow it
    int dx = 0;     // pixels
    int dy = 0;
};
Sway sway_of(const AnimatedSprite& sprite, float time, float strength);

// Draws the fragments moved by (dx, dy), where nothing nearer stands. With `tagged` they are never outlined;
// else the ink tags stay as they are.
void draw_fragments(RenderContext& context, const AnimatedSprite& sprite, int dx, int dy, bool tagged);

} // namespace wind

// How grass blades and leaves move in the wind: one rule for those of the frame itself and for those seen through a
// window onto a larger world. `strength` 1 is a calm day.
#pragma once

#include "engine/render/render_context.h"

namespace wind {

// Draws the blade where bare ground shows. (x, y) is its root on the screen, which may lie outside the frame.
void draw_blade(RenderContext& context, const Glint& blade, int x, int y, const Ramp& ramp, float time,
                float strength);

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

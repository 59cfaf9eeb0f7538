// The features of a portrait: eyes, brows and a mouth, set pixel by pixel onto the finished head.
#pragma once

#include "engine/portrait/portrait.h"

namespace portrait {

inline constexpr uint32_t INK = colour::pixel(28, 27, 25);

// Each channel times its factor.
uint32_t scaled(RGB colour, float red, float green, float blue);

// `head_y` is the row of the head's middle, which moves.
void draw_face(PortraitPlanes& planes, const DialogueView& view, bool speaking, float head_y);

} // namespace portrait

// A small picture of what a render engine makes of one prop or one entity: a tiny cart is drawn with it and without it,
// and the picture shows the place where the two differ.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>
#include <string_view>
#include <vector>

namespace studio {

// `engine` is a place in ENGINE_CHOICES; the texts are JSON elements and may be empty. Slow: make it once and keep it.
// A blank picture when there is nothing to see.
std::vector<uint32_t> render_style_sample(uint32_t engine, std::string_view props, std::string_view entities, int width,
                                          int height);
// The mean colour of a box of a frame.
uint32_t average(const Canvas& frame, int left, int top, int right, int bottom);

} // namespace studio

// A small world to paint in tiles: ground with a pattern, towers whose tops carry leaves, and grass. The camera is
// such that a world point falls on the same pixel of every picture, so that pictures can be compared exactly.
#pragma once

#include "engine/render/render_context.h"

#include <array>
#include <string>

namespace painted_world {

RenderContext camera();
// Paints and bakes the world around the context's centre.
void paint(RenderContext& context);

// The part of a world of that size that a window shows, painted at once.
RenderContext painted_directly(int width, int height, std::array<int, 2> window);

// Where the layers that a window copies differ, in words; "" when nowhere. The outermost pixels are not
// compared: the ink pass leaves them alone.
std::string difference(const RenderContext& a, const RenderContext& b, int margin = 1);

} // namespace painted_world

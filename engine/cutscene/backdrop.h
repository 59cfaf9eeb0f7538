// The painted landscapes behind the fighters of a cut-in.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>

namespace cutscene {

// The rows of the picture that a backdrop fills.
inline constexpr int BACKDROP_TOP = 34;
inline constexpr int BACKDROP_END = 256;

// Fills the columns from `left` to before `right`. `shake` jolts the land by a few pixels; the hills pass with `time`.
void paint_backdrop(Canvas& canvas, int left, int right, uint8_t scene, int shake, float time);

} // namespace cutscene

// Single pixels of a sprite-stack frame, cut to the canvas.
#pragma once

#include "engine/base/number.h"
#include "engine/base/vec.h"
#include "engine/render/canvas.h"
#include "engine/render/colour.h"
#include "engine/stack_engine/span.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace stack_engine {

struct ScreenPoint {
    int32_t x = 0;
    int32_t y = 0;
};

// What lies far outside the frame stays near enough to reckon with.
inline ScreenPoint within_reach(int32_t x, int32_t y) {
    constexpr int32_t FAR = 1 << 20;
    return {num::clamp(x, -FAR, FAR), num::clamp(y, -FAR, FAR)};
}
inline ScreenPoint rounded(Vec2 at) { return within_reach(num::round_to_i32(at.x), num::round_to_i32(at.y)); }
inline ScreenPoint truncated(Vec2 at) { return within_reach(num::to_i32(at.x), num::to_i32(at.y)); }

inline void set_pixel(Canvas& canvas, int32_t x, int32_t y, uint32_t colour) {
    if (inside_frame(x, y)) canvas.at(x, y) = colour;
}
inline void blend_pixel(Canvas& canvas, int32_t x, int32_t y, uint32_t toward, uint32_t part) {
    if (inside_frame(x, y)) canvas.at(x, y) = colour::blend(canvas.at(x, y), toward, part);
}

// What of centre - reach .. centre + reach lies in 0 .. size - 1.
inline Span visible(int32_t centre, int32_t reach, int size) {
    return {static_cast<int32_t>(std::max<int64_t>(int64_t{centre} - reach, 0)),
            static_cast<int32_t>(std::min<int64_t>(int64_t{centre} + reach, size - 1))};
}
// The same of from .. to.
inline Span visible(float from, float to, int size) {
    return {std::max(num::to_i32(std::floor(from)), 0), std::min(num::to_i32(std::ceil(to)), size - 1)};
}

} // namespace stack_engine

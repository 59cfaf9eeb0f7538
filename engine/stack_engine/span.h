// Runs of pixels in a row or column of a picture.
#pragma once

#include "engine/base/number.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

// Both ends are included; empty when `last` lies before `first`.
struct Span {
    int32_t first = 0;
    int32_t last = 0;
};

// A part of a picture.
struct PixelBox {
    Span columns{INT32_MAX, -1};
    Span rows{INT32_MAX, -1};

    // Grows until it holds the other one, too.
    void add(const PixelBox& other) {
        if (other.columns.first > other.columns.last || other.rows.first > other.rows.last) return;
        columns = {std::min(columns.first, other.columns.first), std::max(columns.last, other.columns.last)};
        rows = {std::min(rows.first, other.rows.first), std::max(rows.last, other.rows.last)};
    }
};

// Leaves out the pixels x for which slope * x lies outside low .. high, but for one or two at each end: loops over
// slanting shapes then test few pixels in vain.
inline Span narrowed(Span span, float slope, float low, float high) {
    if (std::fabs(slope) < 0.001F) return span;
    const float a = low / slope;
    const float b = high / slope;
    return {std::max(span.first, num::to_i32(num::floor(slope > 0.0F ? a : b) - 1.0F)),
            std::min(span.last, num::to_i32(num::floor(slope > 0.0F ? b : a) + 2.0F))};
}

// Draws the slices of a voxel model as they look from above and turned.
#pragma once

#include "engine/base/number.h"
#include "engine/base/vec.h"
#include "engine/stack_engine/bake.h"
#include "engine/stack_engine/model.h"
#include "engine/stack_engine/span.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace stack_engine {

struct TurnedModel {
    const StackModel& model;
    float cos;
    float sin;
    float pitch; // the vertical scale of a slice
    float cx;    // the model's centre
    float cy;

    TurnedModel(const StackModel& turned, float yaw, float vertical_scale)
        : model(turned), cos(std::cos(yaw)), sin(std::sin(yaw)), pitch(vertical_scale),
          cx((static_cast<float>(turned.width) - 1.0F) / 2.0F), cy((static_cast<float>(turned.depth) - 1.0F) / 2.0F) {}
};

// The part of the target that a slice can cover.
inline PixelBox box_of(const TurnedModel& view, const SliceBounds& bounds, Vec2 origin, const BakeTarget& target) {
    Vec2 least{INFINITY, INFINITY};
    Vec2 most{-INFINITY, -INFINITY};
    for (const int32_t x : {bounds.x_min, bounds.x_max + 1}) {
        for (const int32_t y : {bounds.y_min, bounds.y_max + 1}) {
            const float dx = static_cast<float>(x) - view.cx;
            const float dy = static_cast<float>(y) - view.cy;
            const Vec2 at{view.cos * dx - view.sin * dy, view.pitch * (view.sin * dx + view.cos * dy)};
            least = {std::fmin(least.x, at.x), std::fmin(least.y, at.y)};
            most = {std::fmax(most.x, at.x), std::fmax(most.y, at.y)};
        }
    }
    const auto cut = [](float first, float last, uint32_t size) {
        return Span{std::max(num::to_i32(std::floor(first) - 1.0F), 0),
                    std::min(num::to_i32(std::ceil(last) + 1.0F), static_cast<int32_t>(size) - 1)};
    };
    return {cut(origin.x + least.x, origin.x + most.x, target.width),
            cut(origin.y + least.y, origin.y + most.y, target.height)};
}

// Whether `mask` marks all pixels of a machine word from here on.
inline bool marks_whole_word(const uint8_t* mask) {
    size_t word = 0;
    std::memcpy(&word, mask, sizeof word);
    return word == ~size_t{0} / 255;
}

// Calls draw(pixel, voxel) for every pixel that `done` doesn't mark with 1 and that shows a solid voxel of the slice.
// The centre of the slice lies at `origin`.
template <class Draw>
void for_each_solid_pixel(const TurnedModel& view, uint32_t z, Vec2 origin, BakeTarget& target,
                          const std::vector<uint8_t>& done, Draw draw) {
    const StackModel& model = view.model;
    const SliceBounds& bounds = model.slices[z];
    if (bounds.empty) return;
    const PixelBox box = box_of(view, bounds, origin, target);
    target.drawn.add(box);
    const uint8_t* solid = model.solid.data();
    const size_t slice = size_t{z} * model.layer_stride;
    const float squash = std::fmax(view.pitch, 0.1F);
    // The slice's edges in the terms of the two sums below.
    const float left = static_cast<float>(bounds.x_min) - 0.5F - view.cx + view.cos * origin.x;
    const float right = static_cast<float>(bounds.x_max) + 0.5F - view.cx + view.cos * origin.x;
    const float front = static_cast<float>(bounds.y_min) - 0.5F - view.sin * origin.x;
    const float back = static_cast<float>(bounds.y_max) + 0.5F - view.sin * origin.x;
    constexpr int32_t WORD = sizeof(size_t);
    for (int32_t py = box.rows.first; py <= box.rows.last; ++py) {
        const float a = (static_cast<float>(py) - origin.y) / squash;
        const float across = view.sin * a;
        const float along = view.cy + view.cos * a;
        const size_t row = static_cast<size_t>(py) * target.width;
        const uint8_t* const done_row = done.data() + row;
        const Span beside = narrowed(box.columns, view.cos, left - across, right - across);
        const Span columns = narrowed(beside, -view.sin, front - along, back - along);
        for (int32_t px = columns.first; px <= columns.last; ++px) {
            if (done_row[px]) { // most pixels of the lower slices are
                while (px + WORD < columns.last && marks_whole_word(done_row + px + 1)) px += WORD;
                continue;
            }
            const float u = static_cast<float>(px) - origin.x;
            const auto x = static_cast<uint32_t>(num::round_to_i32(view.cx + view.cos * u + across));
            const auto y = static_cast<uint32_t>(num::round_to_i32(along - view.sin * u));
            if (x >= model.width || y >= model.depth) continue;
            const size_t voxel = slice + size_t{y} * model.width + x;
            if (solid[voxel]) draw(row + static_cast<size_t>(px), voxel);
        }
    }
}

} // namespace stack_engine

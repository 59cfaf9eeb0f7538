// Who is near whom, for everyone who looks for something along the world's line.
#pragma once

#include <cmath>
#include <cstdint>
#include <functional>
#include <limits>
#include <optional>

namespace grellmoor::sim {

inline constexpr float ANY_DISTANCE = std::numeric_limits<float>::infinity();

// 1 to the right, -1 to the left.
constexpr float direction(float from, float to) { return to < from ? -1.0F : 1.0F; }

// The index of the nearest entry that fits; of two that are equally near, the first.
template <class List, class Fits>
std::optional<uint32_t> nearest_within(const List& list, float x, float reach, Fits fits) {
    std::optional<uint32_t> nearest;
    float shortest = reach;
    for (uint32_t i = 0; i < list.size(); ++i) {
        const float distance = std::abs(list[i].x - x);
        const bool nearer = nearest ? distance < shortest : distance <= shortest;
        if (!nearer || !std::invoke(fits, list[i])) continue;
        nearest = i;
        shortest = distance;
    }
    return nearest;
}

} // namespace grellmoor::sim

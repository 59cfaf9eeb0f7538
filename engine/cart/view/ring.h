// Marks on the ground that stand in a circle.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/math.h"

#include <cmath>

namespace cart_render {

// Calls draw(k, direction) for `count` unit directions spread evenly around, the first at the angle `turn`.
template <class Draw>
void for_each_around(int count, float turn, Draw draw) {
    for (int k = 0; k < count; ++k) {
        const float angle = turn + 2 * math::PI * static_cast<float>(k) / static_cast<float>(count);
        draw(k, Vec2{std::cos(angle), std::sin(angle)});
    }
}

} // namespace cart_render

// Marks on the ground that stand in a circle.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"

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

// Points in a circle on the ground.
struct PointRing {
    int points = 0;
    float radius = 0;
    float turn = 0; // of the first point, in radians
    uint32_t pixel = 0;
    uint32_t other_pixel = pixel; // of every second point
};
inline void plot_ring(RenderContext& context, Vec3 middle, const PointRing& ring) {
    for_each_around(ring.points, ring.turn, [&](int k, Vec2 direction) {
        context.plot_point(k % 2 == 0 ? ring.pixel : ring.other_pixel, middle.x + ring.radius * direction.x,
                           middle.y + ring.radius * direction.y, middle.z);
    });
}

} // namespace cart_render

// The visible half of an upright turned body, for the drums, tanks and finials of buildings.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace cart_render {

// `radius` is asked at a height above the foot. `shade` makes a pixel of (light, angle, rise): the light is the ramp
// index of a smooth body, from 0 to 4.
template <class Radius, class Shade>
void paint_turned_body(RenderContext& context, Vec3 foot, float height, Radius radius, Shade shade) {
    constexpr float ARC_START = -1, ARC_END = 2.556F; // not quite where the renderer's lathes end: other samples
    const float step = sample_step(context, 0.08F);
    for (float rise = 0; rise <= height; rise += step) {
        const float r = radius(rise);
        const float turn = std::fmin(step / r, 0.5F);
        for (float angle = ARC_START; angle < ARC_END; angle += turn) {
            const float cos = std::cos(angle);
            const float sin = std::sin(angle);
            splat(context, context.project(foot.x + r * cos, foot.y + r * sin, foot.z + rise), [&] {
                return shade(std::clamp(num::round_to_i32(2 + sin - 0.6F * cos), 0, 4), angle, rise);
            });
        }
    }
}

} // namespace cart_render

// What the ground rules of the scenes share.
#pragma once

#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/theme/pellago/sky.h"

#include <cstdint>

namespace theme_pellago {

constexpr float square(float value) { return value * value; }

// Goes from one colour to the other in soft patches.
inline uint32_t patchy_colour(RGB from, RGB to, float u, float v) {
    return colour::rgb(panorama::mixed(from, to, num::clamp(math::value_noise(u, v), 0.0F, 1.0F)));
}

} // namespace theme_pellago

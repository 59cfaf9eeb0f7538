// Arithmetic on whole canvas pixels in 1/256 steps. Every result is opaque.
#pragma once

#include "engine/render/colour.h"

#include <algorithm>
#include <cstdint>

namespace tint {

// Each channel times part/256, for parts up to 256.
constexpr uint32_t dimmed(uint32_t pixel, uint32_t part) { return colour::blend(pixel, 0, 256 - part); }

// Each channel times its own factor in 1/256, up to white.
constexpr uint32_t multiplied(uint32_t pixel, uint32_t red, uint32_t green, uint32_t blue) {
    return colour::pixel(std::min(colour::red(pixel) * red >> 8, 255U),
                         std::min(colour::green(pixel) * green >> 8, 255U),
                         std::min(colour::blue(pixel) * blue >> 8, 255U));
}

// Adds the channels, up to white.
constexpr uint32_t added(uint32_t pixel, uint32_t amounts) {
    uint32_t red_blue = (pixel & 0xFF00FF) + (amounts & 0xFF00FF);
    uint32_t green = (pixel & 0xFF00) + (amounts & 0xFF00);
    // A channel that ran over left a bit above itself; that bit less itself 8 places down fills the channel.
    const uint32_t over = red_blue & 0x1000100;
    const uint32_t green_over = green & 0x10000;
    red_blue |= over - (over >> 8);
    green |= green_over - (green_over >> 8);
    return (red_blue & 0xFF00FF) | (green & 0xFF00) | colour::OPAQUE;
}

} // namespace tint

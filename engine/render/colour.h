// Packed colours. The canvas and the painters hold red in the lowest byte (0xAABBGGRR); the lit 2-D engine and
// script overlays hold it in the third (0xRRGGBB). Convert at the border between them, with swap_red_blue.
#pragma once

#include "engine/base/number.h"

#include <cstdint>

// Red, green and blue as carts give them.
struct RGB {
    uint8_t r = 0;
    uint8_t g = 0;
    uint8_t b = 0;

    bool operator==(const RGB&) const = default;
};

namespace colour {

inline constexpr uint32_t OPAQUE = 0xFF000000;

constexpr uint32_t rgb(uint32_t red, uint32_t green, uint32_t blue) { return red | green << 8 | blue << 16; }
constexpr uint32_t pixel(uint32_t red, uint32_t green, uint32_t blue) { return rgb(red, green, blue) | OPAQUE; }

constexpr uint32_t rgb(RGB c) { return rgb(c.r, c.g, c.b); }
constexpr uint32_t pixel(RGB c) { return pixel(c.r, c.g, c.b); }

constexpr uint32_t red(uint32_t packed) { return packed & 0xFF; }
constexpr uint32_t green(uint32_t packed) { return packed >> 8 & 0xFF; }
constexpr uint32_t blue(uint32_t packed) { return packed >> 16 & 0xFF; }

constexpr RGB unpacked(uint32_t packed) {
    return {static_cast<uint8_t>(red(packed)), static_cast<uint8_t>(green(packed)), static_cast<uint8_t>(blue(packed))};
}

// Each channel times the factor, without alpha.
constexpr uint32_t scaled(uint32_t packed, float factor) {
    const auto channel = [factor](uint32_t value) { return num::to_u8(static_cast<float>(value) * factor); };
    return rgb(channel(red(packed)), channel(green(packed)), channel(blue(packed)));
}

// Exchanges red and blue; alpha stays.
constexpr uint32_t swap_red_blue(uint32_t packed) {
    return (packed & 0xFF00FF00) | (packed & 0xFF) << 16 | (packed >> 16 & 0xFF);
}

// Goes the given part of 256 toward another colour; opaque.
constexpr uint32_t blend(uint32_t pixel, uint32_t toward, uint32_t part) {
    const uint32_t kept = 256 - part;
    const uint32_t red_blue = ((pixel & 0xFF00FF) * kept + (toward & 0xFF00FF) * part) >> 8 & 0xFF00FF;
    const uint32_t green = ((pixel & 0xFF00) * kept + (toward & 0xFF00) * part) >> 8 & 0xFF00;
    return red_blue | green | OPAQUE;
}

} // namespace colour

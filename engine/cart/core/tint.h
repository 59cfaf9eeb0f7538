// Colours made of others, all 0xRRGGBB. colour::scaled works on them, too.
#pragma once

#include "engine/render/colour.h"

namespace core_cart {

constexpr uint32_t packed(RGB c) { return uint32_t{c.r} << 16 | uint32_t{c.g} << 8 | c.b; }

// Each channel times the factor, and then brighter by so much.
constexpr uint32_t lifted(uint32_t colour, float factor, float red, float green, float blue) {
    const auto channel = [&](int shift, float lift) {
        return uint32_t{num::to_u8(static_cast<float>(colour >> shift & 0xFF) * factor + lift)} << shift;
    };
    return channel(16, red) | channel(8, green) | channel(0, blue);
}

} // namespace core_cart

// Street furniture painted into a layer. It stands on the ground, whose top is row 218.
#pragma once

#include "engine/pixel_core/layer.h"

namespace core_cart {

inline constexpr int32_t GROUND_ROW = 218;

// Each channel times the factor, with some light added; 0xRRGGBB.
constexpr uint32_t lightened(uint32_t colour, float factor, float red, float green, float blue) {
    const auto channel = [factor](uint32_t byte, float light) {
        return uint32_t{num::to_u8(static_cast<float>(byte & 0xFF) * factor + light)};
    };
    return channel(colour >> 16, red) << 16 | channel(colour >> 8, green) << 8 | channel(colour, blue);
}

// Returns the column of the lamp's head, where its light belongs.
int32_t paint_lamp_post(CoreLayer& layer, int32_t x, int32_t height, uint32_t seed);
// A crate. The sizes are factors.
void paint_generic_prop(CoreLayer& layer, int32_t x, uint32_t colour, float size_x, float size_y);
void paint_grass_tuft(CoreLayer& layer, int32_t x, uint32_t seed);

} // namespace core_cart

// Street furniture painted into a layer. It stands on the ground, whose top is row 218.
#pragma once

#include "engine/pixel_core/layer.h"

namespace core_cart {

inline constexpr int32_t GROUND_ROW = 218;

// Returns the column of the lamp's head, where its light belongs.
int32_t paint_lamp_post(CoreLayer& layer, int32_t x, int32_t height, uint32_t seed);
// A crate. The sizes are factors.
void paint_generic_prop(CoreLayer& layer, int32_t x, uint32_t colour, float size_x, float size_y);
void paint_grass_tuft(CoreLayer& layer, int32_t x, uint32_t seed);

} // namespace core_cart

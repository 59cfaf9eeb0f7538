// The painted layers of a lit 2-D cart, from the hills to the leaves in front; props come onto the ground layer later.
#pragma once

#include "engine/cart/core/core_cart.h"

namespace core_cart {

// What decides how the layers look.
struct BackdropFacts {
    const CartRecord& record;
    TimeOfDay style = TimeOfDay::day;
    uint32_t world_width = FRAME_WIDTH;
    bool mountains = false; // props of these kinds
    bool hills = false;
    bool buildings = false;
};

CoreLayer paint_far_layer(const BackdropFacts& facts);
CoreLayer paint_mid_layer(const BackdropFacts& facts);
// The ground, its water and banks (ground_layer.cpp); leaves the stretches of water in `cart.water_spans`.
CoreLayer paint_ground_layer(const BackdropFacts& facts, CoreCart& cart);
CoreLayer paint_canopy_layer(const BackdropFacts& facts);
// Between the stones of the ground and of buildings.
uint32_t mortar_colour(const BackdropFacts& facts);

} // namespace core_cart

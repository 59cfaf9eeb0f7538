// Weather and water of a lit 2-D cart's frame. Nothing is remembered: the clock says where each drop is.
#pragma once

#include "engine/cart/core/core_cart.h"

namespace core_cart {

// The wind at a column of the world, by the weather of the cart and the clock.
float gust(const CartRecord& record, float time, float x);
void draw_weather(CoreCart& cart, const CartRecord& record, float time);
void draw_water_ripples(CoreCart& cart, uint32_t colour, uint32_t count, float time);

} // namespace core_cart

// Weather and water of a lit 2-D cart's frame. Nothing is remembered: the clock says where each drop is.
#pragma once

#include "engine/cart/core/frame.h"

namespace core_cart {

void draw_weather(const CoreFrame& frame);
void draw_water_ripples(const CoreFrame& frame, uint32_t colour, uint32_t count);

} // namespace core_cart

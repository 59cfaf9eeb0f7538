// A balcony of an upper floor, in the form that the building's style gives it.
#pragma once

#include "engine/cart/houses/building.h"

namespace cart_render {

// `centre` lies along the facade; `floor` is the height on which one stands.
void draw_balcony(RenderContext& context, const FacadeFrame& frame, const BuildingSpec& spec, float centre,
                  float floor);

} // namespace cart_render

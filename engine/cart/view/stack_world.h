// The world of a sprite-stack cart, with its painted ground and every sprite baked.
#pragma once

#include "engine/cart/stack/stack_cart.h"

#include <memory>

struct CartRecord;

namespace cart_render {

std::unique_ptr<StackCart> build_stack_world(const CartRecord& record);
// Takes back what playing did to the world; false when its light changed, and all its sprites.
bool show_beginning(StackCart& cart, const CartRecord& record);

// The cart's ground with its paths, waters and soft shadows under the props.
GroundMap paint_stack_ground(const CartRecord& record);
// Whether the cart's texts tell of driving, sailing or flying: then the player is a vehicle.
bool is_vehicle_cart(const CartRecord& record);

} // namespace cart_render

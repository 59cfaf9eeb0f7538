// The props of a lit 2-D cart, painted into its ground layer, and the spots among them that frames bring to life.
#pragma once

#include "engine/cart/core/backdrop.h"

namespace core_cart {

// Street lamps come too when the cart has no lamp of its own.
void paint_props(const BackdropFacts& facts, CoreLayer& layer, CoreCart& cart);

} // namespace core_cart

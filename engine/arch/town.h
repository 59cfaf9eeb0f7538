// Builds the town of a cart's world plan: the same plan and cart always give the same town.
#pragma once

#include "engine/cart/record.h"

// What the cart reader adds to the cart.
struct TownResult {
    std::vector<CartProp> props;
    std::vector<PathRibbon> paths;
    std::vector<PavedSlab> slabs;
    std::vector<WaterRibbon> waters;
    std::vector<CartRecord> interiors; // a doorway's `room` counts these from 0
};

namespace arch {

// The cart has been read but for its town. Its props, entities and the player's start are places to keep clear, and
// the record is the pattern of the interiors.
TownResult build_town(const WorldPlan& plan, const CartRecord& cart);

} // namespace arch

// Puts the buildings that a cart placed by guesswork into order, and what stands on them.
#pragma once

#include "engine/record/record.h"

namespace cart {

inline bool is_building(const CartProp& prop) { return prop.kind == PropKind::house || prop.kind == PropKind::tower; }

// Carts reckon with lower storeys than buildings have: raises what stands on one.
void lift_onto_roofs(CartRecord& record);

// When buildings overlap or hide the arena, all that stand on the ground become one row along the back edge. Whoever
// was up high gets a balcony or a roof there, and the rest makes way.
void repair_street(CartRecord& record);

} // namespace cart

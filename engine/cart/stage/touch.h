// When the player touches somebody or something.
#pragma once

#include "engine/record/record.h"

namespace cart {

// Along the ground, from the middle of one to that of the other.
inline float touch_radius(const CartEntity& entity, bool big) { return entity.size * (big ? 1.55F : 0.8F) + 0.45F; }
// Further up or down they pass each other.
inline constexpr float TOUCH_HEIGHT = 1.65F;
// What lies on a table, an altar or a box, which keep the player off, is taken from beside them.
inline constexpr float REACH_ONTO_THINGS = 1.15F;
// From where on a door takes the player in.
inline constexpr float DOOR_REACH = 1.35F;
// How far a swing hits foes.
inline constexpr float SWING_REACH = 2.1F;

} // namespace cart

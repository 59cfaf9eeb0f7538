// Going through doors: what interiors and heist halls share.
#pragma once

#include "engine/cart/cart_game.h"
#include "engine/render/canvas.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace modes {

float distance_to_door(const CartGame& game, const CartProp& door);
// The doorway that the player stands in, if any.
const CartProp* door_at_player(const CartGame& game);
// The room that a door leads to; none where it leads out of one, or nowhere.
std::optional<uint32_t> room_behind(const CartGame& game, const CartProp& door);

// Each replaces the record and the actors, moves the player and asks for a new bake. `step` is how far south of the
// door the player comes out again (beside it where something stands in the way), `silence` how long doors do nothing.
void enter_from_outside(CartGame& game, uint32_t room, float step, float silence);
void enter_from_room(CartGame& game, uint32_t room, float silence);
void leave_room(CartGame& game, float silence);

// What an element of a script's overlay covers. Such displays stay in a room.
UiRect box_of(const UiEntry& entry);
bool overlap(const UiRect& a, const UiRect& b);

} // namespace modes

// A game's world stands still for a moment after a blow. Its steps take no buttons then; they keep what they saw, and
// clear it with the first step that goes on.
#pragma once

#include "engine/game/buttons.h"

#include <optional>

// What is pressed or let go while the world stands still counts when it goes on. Unless a menu took the frames in
// between: the press that closed it is none for the game.
Buttons through_freeze(const std::optional<Buttons>& frozen, const Buttons& buttons);

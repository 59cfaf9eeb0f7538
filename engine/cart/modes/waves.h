// The parts of the wave modes' frame.
#pragma once

#include "engine/cart/cart_game.h"

namespace modes {

// What a survivor run has on the field beside its waves: kegs, buffs, fires, coins, crates and bosses
// (wave_field.cpp). May restart.
void update_run_field(CartGame& game, Synth& synth, float dt);
// Brings in the next foe of the wave when it is time (wave_spawn.cpp).
void update_spawns(CartGame& game, Synth& synth, float dt);
// Also those that are still on their way in.
uint32_t count_foes(const CartGame& game);

} // namespace modes

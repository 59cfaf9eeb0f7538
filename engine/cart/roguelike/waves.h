// The parts of the wave modes' frame.
#pragma once

#include "engine/cart/cart_game.h"

#include <limits>

namespace modes {

// A radius for what concerns every foe.
inline constexpr float ANYWHERE = std::numeric_limits<float>::infinity();

// Not the plain waves, but the run with its heroes and cards.
inline bool in_run(const CartGame& game) { return game.record.wave_mode == WaveMode::survivor; }

// What a survivor run has on the field beside its waves: kegs, buffs, fires, coins, crates and bosses
// (wave_field.cpp). May restart.
void update_run_field(CartGame& game, Synth& synth, float dt);
// Brings in the next foe of the wave when it is time (wave_spawn.cpp).
void update_spawns(CartGame& game, Synth& synth, float dt);
// Also those that are still on their way in.
uint32_t count_foes(const CartGame& game);

} // namespace modes

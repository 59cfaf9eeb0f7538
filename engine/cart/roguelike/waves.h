// Waves of foes: the plain ones, with upgrades between them, and those of a survivor run.
#pragma once

#include "engine/cart/stage/stage.h"
#include "engine/render/canvas.h"

#include <limits>

namespace modes {

// A radius for what concerns every foe.
inline constexpr float ANYWHERE = std::numeric_limits<float>::infinity();

// Not the plain waves, but the run with its heroes and cards.
inline bool in_run(const CartGame& game) { return game.record.wave_mode == WaveMode::survivor; }

// --- Their frame (waves.cpp) ---
StageState update_wave_mode(CartGame& game, Synth& synth, float dt);
// What everybody shoots except in a survivor run, whose heroes have attacks of their own.
void fire_survivor_volley(CartGame& game, Synth& synth, float angle);  // heroes.cpp
StageState damage_enemy(CartGame& game, uint32_t actor, Synth& synth); // hits.cpp
void draw_wave_upgrade_choice(const CartGame& game, Canvas& canvas);   // choosers.cpp

// --- Its parts ---
// What a survivor run has on the field beside its waves: kegs, buffs, fires, coins, crates and bosses
// (wave_field.cpp).
StageState update_run_field(CartGame& game, Synth& synth, float dt);
// Brings in the next foe of the wave when it is time (wave_spawn.cpp).
void update_spawns(CartGame& game, Synth& synth, float dt);
// In the wave modes the waves bring the foes: those that the stage places stay away.
void dismiss_foes(CartGame& game);
// Also those that are still on their way in.
uint32_t count_foes(const CartGame& game);

} // namespace modes

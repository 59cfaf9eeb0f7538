// How a cart is played, frame by frame. CartGame::update runs the script, the mode, the rules, the player, the actors
// and the goal, in this order; everything below works on the game that it is given.
#pragma once

#include "engine/cart/stage/stage.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

struct Buttons;
class ScriptHost;

namespace cart {

// --- Starting a stage (cart_game.cpp, restart.cpp, mode_setup.cpp) ---

// Starts from the beginning. The picture is baked anew when the player was elsewhere.
void return_to_first_stage(CartGame& game);
// What was scored until now belongs to the stages before. Where it would win this one as it begins, the stage asks for
// its points once more.
void count_score_from_here(CartGame& game);
// Prepares the mode that the stage asks for: board, waves, run, rooms, courier, cricket.
void set_up_modes(CartGame& game, bool keep_lives);

// --- Player and bolts (player.cpp, projectiles.cpp) ---

StageState update_player(CartGame& game, const RenderContext& context, const Buttons& buttons, Synth& synth, float dt);
StageState update_projectiles(CartGame& game, Synth& synth, float dt);

// --- Actors (actors.cpp) ---

// Or on a balcony. Plateaus and bridges are ground.
inline bool is_on_roof(const CartGame& game, const Actor& actor) {
    return actor.height - ground_height(game, actor.at) >= 1.5F;
}
StageState update_actors(CartGame& game, Synth& synth, float dt);

// --- Script (script_api.cpp, creative.cpp) ---

// Runs the script's `update`.
StageState run_script_update(CartGame& game, const Buttons& buttons, Synth& synth, float dt);
std::optional<uint32_t> find_entity(const CartRecord& record, std::string_view name);

// --- Menus of a survivor run (run_menus.cpp) ---

void restart_run(CartGame& game);

} // namespace cart

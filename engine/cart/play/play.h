// How a cart is played, frame by frame. CartGame::update runs the script, the mode, the rules, the player, the actors
// and the goal, in this order; everything below works on the game that it is given.
//
// What is marked "may restart" can end the stage: afterwards compare `game.restarts` before touching any list.
#pragma once

#include "engine/cart/cart_game.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

struct Buttons;
class ScriptHost;

namespace cart {

// Notices that a call ended the stage, whose lists may then be new ones.
struct StageWatch {
    const CartGame& game;
    uint32_t restarts = game.restarts;

    bool restarted() const { return game.restarts != restarts; }
    bool over() const { return restarted() || game.phase != CartPhase::Play; }
};

// --- Starting a stage (restart.cpp, mode_setup.cpp) ---

// What the player has to do, as a sentence.
std::string goal_text(const CartRecord& record);
Actor make_actor(CartGame& game, uint32_t entity, float x, float z, float height);
// At the start position of the record, at rest.
void place_player(CartGame& game);
// The actors of every entity definition, behind those that are there.
void place_actors(CartGame& game);
// Prepares the mode that the stage asks for: board, waves, run, rooms, courier, cricket.
void set_up_modes(CartGame& game, bool keep_lives);
// In the wave modes the waves bring the foes: those that the stage places stay away.
void dismiss_foes(CartGame& game);
// Forgets what happened in the rooms.
void set_up_rooms(CartGame& game);
// Compiles the record's script and runs its start in place of the script before it.
void start_script(CartGame& game);
// A spawned or revived actor of a tactics cart becomes a unit with hit points on a free cell, or is switched off.
void place_tactics_unit(CartGame& game, uint32_t actor);

// --- Ground and collision (collision.cpp) ---

struct Moved {
    float x = 0;
    float z = 0;
    bool blocked = false;
};

float ground_height(const CartGame& game, float x, float z);
float ground_height(const CartRecord& record, float x, float z);
// Of a bridge, this far from its middle; beyond its ends the deck lies on the ground.
float deck_height(const CartProp& bridge, float along);
bool in_arena(const CartRecord& record, float x, float z, float margin);
bool is_blocked(const CartRecord& record, float x, float z, float radius);
bool is_on_bridge(const CartRecord& record, float x, float z);
Moved move_with_collision(const CartGame& game, float x, float z, float dx, float dz, float radius);

// --- What the player sees and feels (feedback.cpp) ---

void push_popup(CartGame& game, std::string text, uint32_t colour, float x, float z, float height);
void spawn_particles(CartGame& game, uint32_t colour, uint32_t count, float x, float z, float height);
// Of an entity's colour; popups and particles of actors take the lightest.
Ramp entity_shades(RGB colour);
void shake_screen(CartGame& game, float seconds, float pixels);
// One more catch or defeat in a row; returns what it multiplies the points by.
uint32_t raise_combo(CartGame& game);
void hurt_player(CartGame& game, uint32_t amount, Synth& synth, float source_x, float source_z);
// One life more, up to those that the stage gives; never fewer than before.
void gain_life(CartGame& game);
void record_high_score(CartGame& game);
// May restart: enters the next stage, or wins the game.
void advance_stage(CartGame& game, Synth& synth);

// --- Camera (update.cpp) ---

// Where the view of a large world comes to rest: the window's upper left pixel in a picture of this size.
std::array<float, 2> window_target(const CartGame& game, const RenderContext& context, int width, int height);
// The same for any point.
std::array<float, 2> window_at(const RenderContext& context, int width, int height, Vec3 focus);

// --- Fights and goals (combat.cpp) ---

void swing_hits(CartGame& game, const Buttons& buttons, Synth& synth);                // may restart
void step_ball(CartGame& game, uint32_t actor, Synth& synth, float dt);               // may restart
void defeat_actor(CartGame& game, uint32_t actor, Synth& synth);                      // may restart
// Whose goal and best score count: in a room they are those of the stage outside.
const CartRecord& goal_record(const CartGame& game);
void check_goal(CartGame& game, Synth& synth);                                        // may restart
void endless_next_wave(CartGame& game, Synth& synth);

// --- Events and rules (rules.cpp) ---

// May restart; runs every matching rule all the same.
void fire_event(CartGame& game, std::string_view event, std::string_view target, Synth& synth);
void run_rule_action(CartGame& game, const CartRule& rule, Synth& synth); // may restart
// The rules that watch the clock and the score. May restart.
void run_rule_triggers(CartGame& game, Synth& synth, float dt);
// At least `minimum_distance` from the player.
std::array<float, 2> random_free_spot(CartGame& game, float minimum_distance);

// --- Player and bolts (player.cpp, projectiles.cpp) ---

// The world direction of the d-pad under the camera; length 1, or 0 at rest.
std::array<float, 2> input_direction(const HeldButtons& held, float camera_cos, float camera_sin);
void update_player(CartGame& game, const RenderContext& context, const Buttons& buttons, Synth& synth, float dt);
void update_projectiles(CartGame& game, Synth& synth, float dt); // may restart
// Opens the speech box with what an entity says.
void talk_to(CartGame& game, const CartEntity& entity);

// --- Actors (actors.cpp) ---

void update_actors(CartGame& game, const Buttons& buttons, Synth& synth, float dt); // may restart
// The walk cycle of an actor that moves at a velocity; a full stride at the reference speed.
void step_walk(Actor& actor, float dt, Vec2 velocity, float reference);

// --- Script (script_api.cpp, creative.cpp) ---

// Runs the script's `update`; may restart.
void run_script_update(CartGame& game, const Buttons& buttons, Synth& synth, float dt);
std::optional<uint32_t> find_entity(const CartRecord& record, std::string_view name);

// --- Menus of a survivor run (run_menus.cpp) ---

void restart_run(CartGame& game);
void retry_run(CartGame& game);
void build_menu_input(CartGame& game, const Buttons& buttons, Synth& synth);

// --- Without a player (ambient.cpp) ---

void draw_script_error_banner(Canvas& canvas, std::string_view message);

} // namespace cart

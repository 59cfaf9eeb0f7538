// What happens on a stage whatever its mode: where bodies may go, hits and rewards, the rules of a cart, and what the
// player sees of them.
#pragma once

#include "engine/base/number.h"
#include "engine/cart/cart_game.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <string_view>

// What a call has left of the stage. Who gets anything but GoesOn ends what it does on the stage.
enum class [[nodiscard]] StageState : uint8_t {
    GoesOn,
    Over,     // won, lost or waiting for a choice; the lists are still there
    Replaced, // the lists are new ones: nothing that pointed into them holds
};

namespace cart {

// Works out what has become of the stage since the watch began.
struct StageWatch {
    const CartGame& game;
    uint32_t restarts = game.restarts;

    StageState state() const {
        if (game.restarts != restarts) return StageState::Replaced;
        return game.phase == CartPhase::Play ? StageState::GoesOn : StageState::Over;
    }
};

// --- Who stands where (placing.cpp) ---

Actor make_actor(CartGame& game, uint32_t entity, Vec2 at, float height);
// Whether it is on the stage, or will be again by itself.
bool is_there(const CartGame& game, const Actor& actor);
size_t count_there(const CartGame& game);
// How many of an entity the player has left in a room of the stage.
uint32_t left_in_room(const CartGame& game, uint32_t room, uint32_t entity);
// Puts an actor down on the ground; it is at home there from now on.
void settle(const CartGame& game, Actor& actor, Vec2 at);
// At the start position of the record, at rest.
void place_player(CartGame& game);
// Whether the player can get there from the start; what chance puts somewhere else is lost.
bool a_way_leads_to(const CartGame& game, Vec2 at);
// Whether somebody who goes straight from one place to the other touches what lies there.
bool gets_hold_of(const CartRecord& record, Vec2 from, Vec2 thing);
// At least `minimum_distance` from the player.
Vec2 random_free_spot(CartGame& game, float minimum_distance);
// The actors of every entity definition, behind those that are there. What the player has to get, but couldn't in the
// house or water where its author put it, waits beside.
void place_actors(CartGame& game);
// Brings one of an entity to some free spot: one who is gone, or another while there is room.
void spawn_one(CartGame& game, uint32_t entity);
// Whoever bounces off the heads of foes lands before another one comes, or would never land at all. Waves come from the
// edges.
bool waits_for_landing(const CartGame& game, const Actor& newcomer);
// Whether an actor is in the picture.
bool is_shown(const CartGame& game, const Actor& actor);
// Lets an actor wait for the player at the nearest free place that a way leads to; where one sees it if there is such a
// place, and not at a door, which takes whoever comes.
void wait_beside(const CartGame& game, Actor& actor, bool (*is_free)(const CartRecord&, Vec2));

// --- Ground and collision (collision.cpp) ---

struct Moved {
    Vec2 at{};
    bool blocked = false;
};

float ground_height(const CartGame& game, Vec2 at);
float ground_height(const CartRecord& record, Vec2 at);
bool in_arena(const CartRecord& record, Vec2 at, float margin);
bool is_blocked(const CartRecord& record, Vec2 at, float radius);
inline constexpr float PLAYER_RADIUS = 0.45F;
// Whether there is room for a walking player.
bool can_stand(const CartRecord& record, Vec2 at);
bool is_on_bridge(const CartRecord& record, Vec2 at);
Moved move_with_collision(const CartGame& game, Vec2 at, Vec2 way, float radius);
// The nearest place that `is_free`, at most `reach` away.
template <class IsFree>
std::optional<Vec2> find_place(Vec2 wanted, float reach, IsFree is_free) {
    constexpr float STEP = 0.2F;
    if (is_free(wanted)) return wanted;
    for (int ring = 1; STEP * static_cast<float>(ring - 1) < reach; ++ring) {
        const float radius = std::fmin(STEP * static_cast<float>(ring), reach);
        const int places = std::max(16, num::to_i32(math::TURN * radius));
        for (int i = 0; i < places; ++i) {
            const float angle = static_cast<float>(i) * math::PI / (static_cast<float>(places) / 2);
            const Vec2 place = wanted + Vec2{std::cos(angle), std::sin(angle)} * radius;
            if (is_free(place)) return place;
        }
    }
    return std::nullopt;
}
// The same; `wanted` itself where there is none.
template <class IsFree>
Vec2 nearest_place(Vec2 wanted, float reach, IsFree is_free) {
    return find_place(wanted, reach, is_free).value_or(wanted);
}
// Whether the water of a planned town's river is less than `reach` away. Straight canals are ponds, and those are props.
bool is_near_river(const CartRecord& record, Vec2 at, float reach);
// Half the footprint of a prop along x and along its depth.
Vec2 object_half_extents(const CartProp& prop);

// --- Walking (walking.cpp) ---

// The world direction of the d-pad under the camera; length 1, or 0 at rest.
Vec2 input_direction(const HeldButtons& held, float camera_cos, float camera_sin);
// The walk cycle of a body that moves at a velocity; a full stride at the reference speed.
void walk_step(WalkAnim& walk, float dt, float vx, float vz, float reference_speed);
void walk_step(Actor& actor, float dt, Vec2 velocity, float reference);
// The walk cycle of an actor that only a script moves; false while it stands.
bool walk_as_led(Actor& actor, float dt, float reference);

// --- What the player sees and feels (feedback.cpp) ---

void push_popup(CartGame& game, std::string text, uint32_t colour, Vec2 at, float height);
void spawn_particles(CartGame& game, uint32_t colour, uint32_t count, Vec2 at, float height);
// A foe takes shape for a moment, in a cloud of dust.
inline constexpr float APPEAR_SECONDS = 0.75F;
inline constexpr uint32_t DUST = colour::pixel(236, 224, 198);
inline constexpr uint32_t GOLD = colour::pixel(255, 214, 10);
inline void raise_dust(CartGame& game, Vec2 at) {
    spawn_particles(game, DUST, 8, at, ground_height(game, at) + 0.25F);
}
// Of an entity's colour; popups and particles of actors take the lightest.
Ramp entity_shades(RGB colour);
void shake_screen(CartGame& game, float seconds, float pixels);
// Opens the speech box with what an entity says.
void talk_to(CartGame& game, const CartEntity& entity);

// --- Fights (combat.cpp) ---

// How far an actor's body reaches from its middle.
inline float body_radius(const CartGame& game, const Actor& actor) {
    return (actor.big ? 1.95F : 1.0F) * game.record.entities[actor.entity].size;
}
StageState swing_hits(CartGame& game, const Buttons& buttons, Synth& synth);
StageState step_ball(CartGame& game, uint32_t actor, Synth& synth, float dt);
StageState defeat_actor(CartGame& game, uint32_t actor, Synth& synth);
inline constexpr float COMBO_SECONDS = 3.2F;
// One more catch or defeat in a row; returns what it multiplies the points by.
uint32_t raise_combo(CartGame& game);
StageState hurt_player(CartGame& game, uint32_t amount, Synth& synth, Vec2 source);
// One life more, up to those that the stage gives; never fewer than before.
void gain_life(CartGame& game);

// --- Goals (goals.cpp, goal_text.cpp) ---

// Whose goal and best score count: in a room they are those of the stage outside.
const CartRecord& goal_record(const CartGame& game);
// Whether the cart's goal and time limit decide. Waves, battles, deliveries, matches and gates have ends of their own.
bool goal_ends_stage(const CartRecord& record);
StageState check_goal(CartGame& game, Synth& synth);
// The score stops at its highest number, which hours of an endless game reach.
inline void add_points(CartGame& game, uint64_t points) {
    game.score = static_cast<uint32_t>(std::min<uint64_t>(game.score + points, UINT32_MAX));
}
// The points of this stage alone; a heist's haul.
inline uint32_t stage_points(const CartGame& game) { return game.score - std::min(game.score, game.score_before); }
// What the player has to do, as a sentence.
std::string goal_text(const CartRecord& record);

// --- The end of a stage (goals.cpp) ---

// In memory; the end of a stage, a wave or the game writes it, for a file takes too long in the middle of a fight.
void record_high_score(CartGame& game);
// The only way into CartPhase::Won or Lost.
void end_game(CartGame& game, CartPhase how);
StageState lose_last_life(CartGame& game, Synth& synth);
// Lost, though the player still stands: by the clock, the score or the script.
StageState lose_on_points(CartGame& game, Synth& synth);
// Enters the next stage, or wins the game.
StageState advance_stage(CartGame& game, Synth& synth);

// --- Events and rules (rules.cpp) ---

// Runs every matching rule, also after one that ended the stage.
StageState fire_event(CartGame& game, std::string_view event, std::string_view target, Synth& synth);
StageState run_rule_action(CartGame& game, const CartRule& rule, Synth& synth);
// The rules that watch the clock and the score.
StageState run_rule_triggers(CartGame& game, Synth& synth, float dt);
// Whether it gives points, brings what counts for the goal or ends the stage.
bool can_decide(const CartRecord& record, const CartRule& rule);

} // namespace cart

#include "engine/cart/play/play.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/read/entities.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/roguelike/waves.h"
#include "engine/cart/stage/touch.h"
#include "engine/record/side_view.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cart {

namespace {

// Of a blink only walks.
constexpr auto ABILITY_SPEEDS = table_by_kind<HeroAbility::KegHop, float>({
    {HeroAbility::Roll, 10.6F}, {HeroAbility::Charge, 13.2F}, {HeroAbility::Blink, 0}, {HeroAbility::KegHop, 8.4F},
});

bool in_run(const CartGame& game) { return game.record.wave_mode == WaveMode::survivor; }

// What walking and jumping feel like: seconds, units a second, and how quickly a speed is taken on
constexpr float DASH_SECONDS = 0.22F;
constexpr float DASH_REST = 0.7F;
constexpr float DASH_PACE = 2.6F; // times the walking speed
constexpr float GRIP = 26;
constexpr float DASH_GRIP = 60;
constexpr float TURN_GRIP = 14;
constexpr float GROUND_GRIP = 18;     // of the height, on slopes and steps
constexpr float LONGEST_STEP = 0.18F; // shorter than the thinnest wall, so that nobody dashes through one
constexpr float JUMP_SPEED = 8.5F;
constexpr float GRAVITY = 22;
constexpr float EARSHOT = 1.7888544F; // its square is 3.2

// --- Walking ---

float walking_speed(const CartGame& game) {
    const RogueRun& run = game.survivor_run;
    if (!in_run(game)) {
        return game.record.player.speed * (1 + 0.15F * static_cast<float>(game.wave_state.swift_level));
    }
    const float stride = 0.14F * static_cast<float>(run.card_stacks[STRIDE]) * level_factor(run, STRIDE);
    return game.record.player.speed * (1 + stride) * (run.buff == Buff::Haste ? 1.48F : 1.0F);
}

// Where the player wants to go, in units a second.
Vec2 wanted_velocity(CartGame& game, Vec2 input, float dt) {
    const float speed = walking_speed(game);
    const bool moving = input.x != 0 || input.y != 0;
    const RogueRun& run = game.survivor_run;
    if (in_run(game) && run.ability_time > 0) {
        const HeroAbility ability = hero_row(run.hero).ability;
        if (ability == HeroAbility::Blink) return input * speed;
        return run.ability_dir * ABILITY_SPEEDS[static_cast<size_t>(ability)];
    }
    if (game.player.dash_timer > 0) {
        game.player.dash_timer -= dt;
        return game.move_dir * (speed * DASH_PACE);
    }
    if (moving) game.move_dir = input;
    return input * speed;
}

// Turns toward the ball that is on its way.
void face_ball(CartGame& game, float dt) {
    const auto ball = std::ranges::find_if(game.actors, [&](const Actor& actor) {
        return actor.alive && !actor.flight.struck && actor.flight.progress >= 0 &&
               game.record.entities[actor.entity].role == EntityRole::ball;
    });
    if (ball == game.actors.end()) return;
    float& heading = game.player.walk.heading;
    const float wanted = std::atan2(ball->at.y - game.player.at.y, ball->at.x - game.player.at.x);
    heading += wrap_angle(wanted - heading) * eased(TURN_GRIP, dt);
}

void walk(CartGame& game, const RenderContext& context, HeldButtons held, float dt) {
    if (is_side_view(game.record)) held.up = held.down = false;
    const auto [input_x, input_y] = input_direction(held, context.yaw_cos, context.yaw_sin);
    const Vec2 wanted = wanted_velocity(game, {input_x, input_y}, dt);
    const float grip = eased(game.player.dash_timer > 0 ? DASH_GRIP : GRIP, dt);
    game.player.velocity = mix(game.player.velocity, wanted, grip);

    const Vec2 before = game.player.at;
    const float way = length(game.player.velocity) * dt;
    const int steps = num::to_i32(num::clamp(std::ceil(way / LONGEST_STEP), 1.0F, 8.0F));
    const float part = dt / static_cast<float>(steps);
    for (int i = 0; i < steps; ++i) {
        game.player.at = move_with_collision(game, game.player.at, game.player.velocity * part, PLAYER_RADIUS).at;
    }

    const Vec2 shift = game.player.at - before;
    const float per_second = 1 / std::fmax(dt, 0.0001F);
    walk_step(game.player.walk, dt, shift.x * per_second, shift.y * per_second, game.record.player.speed);
    const bool moving = wanted.x != 0 || wanted.y != 0;
    if (moving && shift.x == 0 && shift.y == 0) game.player.walk.heading = std::atan2(wanted.y, wanted.x);
    if (!moving && game.record.player.action == PlayerAction::swing) face_ball(game, dt);

    const float ground = ground_height(game, game.player.at);
    game.player.height += (ground - game.player.height) * eased(GROUND_GRIP, dt);
}

void fall(CartGame& game, float dt) {
    if (!(game.player.jump_height > 0) && !(game.player.jump_speed > 0)) return;
    game.player.jump_speed -= GRAVITY * dt;
    game.player.jump_height = std::fmax(game.player.jump_height + game.player.jump_speed * dt, 0.0F);
    if (game.player.jump_height > 0) return;
    game.player.jump_speed = 0;
    game.stomp_chain = 0;
}

// --- Acting: a press that can't be used yet stays in the buffer ---

StageState dash(CartGame& game, const Buttons&, Synth& synth) {
    if (game.player.dash_cooldown > 0) return StageState::GoesOn;
    game.player.action_buffer = 0;
    game.player.dash_cooldown = DASH_REST;
    game.player.dash_timer = DASH_SECONDS;
    synth.push_noise_burst(NoiseFilter::HighPass, 1800, 0.7F, 0.16F, 0.18F);
    return StageState::GoesOn;
}

StageState shoot(CartGame& game, const Buttons&, Synth& synth) {
    if (!in_run(game) && game.player.attack_cooldown > 0) return StageState::GoesOn;
    game.player.action_buffer = 0;
    const float angle = std::atan2(game.move_dir.y, game.move_dir.x);
    if (in_run(game)) {
        if (roguelike::is_ability_ready(game.survivor_run)) return roguelike::use_hero_ability(game, synth);
        return game.player.attack_cooldown > 0 ? StageState::GoesOn : roguelike::hero_attack(game, synth, angle);
    }
    modes::fire_survivor_volley(game, synth, angle);
    return StageState::GoesOn;
}

void leave_ground(CartGame& game, Synth& synth) {
    game.player.jump_height = 0.01F;
    game.player.jump_speed = JUMP_SPEED;
    synth.push_tone(ToneWave::Square, 330, 660, 0.12F, 0.08F);
}

StageState jump(CartGame& game, const Buttons&, Synth& synth) {
    if (game.player.jump_height > 0) return StageState::GoesOn;
    game.player.action_buffer = 0;
    leave_ground(game, synth);
    return StageState::GoesOn;
}

StageState swing(CartGame& game, const Buttons& buttons, Synth& synth) {
    if (game.player.swing_timer > 0) return StageState::GoesOn;
    game.player.action_buffer = 0;
    game.player.swing_timer = 0.28F;
    synth.push_noise_burst(NoiseFilter::HighPass, 2200, 0.8F, 0.09F, 0.1F);
    return swing_hits(game, buttons, synth);
}

using Act = StageState (*)(CartGame&, const Buttons&, Synth&);
constexpr auto ACTIONS = table_by_kind<PlayerAction::swing, Act>({
    {PlayerAction::none, nullptr},
    {PlayerAction::dash, dash},
    {PlayerAction::shoot, shoot},
    {PlayerAction::jump, jump},
    {PlayerAction::swing, swing},
});

// Whether A is for a foe that the player could get at, or for a ball on its way to them. Who follows the player is always
// there to talk to, and has to wait until nothing is about, nor anything to jump for: a spike, or a coin that hangs in the
// air.
bool has_to_act(const CartGame& game, const CartEntity& neighbour) {
    const bool follows = neighbour.move == MoveKind::chase;
    const bool jumps = follows && game.record.player.action == PlayerAction::jump;
    return std::ranges::any_of(game.actors, [&](const Actor& actor) {
        const CartEntity& entity = game.record.entities[actor.entity];
        const Vec2 place = entity.role == EntityRole::ball ? actor.flight.landing : actor.at;
        if (!actor.alive || length(place - game.player.at) >= (follows ? 7 : 3.5F)) return false;
        switch (entity.role) {
        case EntityRole::ball: return !actor.flight.struck;
        case EntityRole::hazard: return jumps;
        case EntityRole::pickup: return jumps && actor.height - game.player.height > TOUCH_HEIGHT;
        case EntityRole::foe:
            return gives_points(game.record, entity) && !is_on_roof(game, actor) &&
                   gets_hold_of(game.record, game.player.at, actor.at);
        default: return false;
        }
    });
}

// Who follows the player lets all others speak.
const CartEntity* somebody_near(const CartGame& game) {
    const CartEntity* companion = nullptr;
    for (const Actor& actor : game.actors) {
        const CartEntity& entity = game.record.entities[actor.entity];
        const bool in_earshot = actor.alive && length(actor.at - game.player.at) < EARSHOT;
        if (entity.role != EntityRole::npc || !in_earshot || is_on_roof(game, actor)) continue;
        if (entity.move != MoveKind::chase) return &entity;
        companion = &entity;
    }
    return companion;
}

StageState act(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    if (buttons.pressed(&HeldButtons::a)) {
        const CartEntity* entity = somebody_near(game);
        if (entity != nullptr && !has_to_act(game, *entity)) {
            talk_to(game, *entity);
            synth.push_tone(ToneWave::Triangle, 560, 700, 0.05F, 0.07F);
        } else {
            game.player.action_buffer = 0.12F;
        }
    }
    num::count_down(game.player.action_buffer, dt);
    const Act action = ACTIONS[static_cast<size_t>(game.record.player.action)];
    return game.player.action_buffer > 0 && action != nullptr ? action(game, buttons, synth) : StageState::GoesOn;
}

} // namespace

StageState update_player(CartGame& game, const RenderContext& context, const Buttons& buttons, Synth& synth, float dt) {
    num::count_down(game.player.attack_cooldown, dt);
    num::count_down(game.player.dash_cooldown, dt);
    walk(game, context, buttons.held, dt);
    fall(game, dt);
    // Nobody can walk around a spike or a rat in a side view, so Up jumps there, whatever A does.
    const bool jumps = is_side_view(game.record) && buttons.pressed(&HeldButtons::up);
    if (jumps && game.player.jump_height == 0) leave_ground(game, synth);
    return act(game, buttons, synth, dt);
}

} // namespace cart

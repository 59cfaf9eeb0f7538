#include "engine/cart/play/play.h"

#include "engine/base/number.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/roguelike/waves.h"
#include "engine/record/side_view.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cart {

namespace {

constexpr float PLAYER_RADIUS = 0.45F;
constexpr std::array<float, 4> ABILITY_SPEEDS = {10.6F, 13.2F, 0, 8.4F}; // by ability; a blink only walks

bool in_run(const CartGame& game) { return game.record.wave_mode == WaveMode::survivor; }

void count_down(float& timer, float dt) { timer = std::fmax(timer - dt, 0.0F); }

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
        return Vec2{run.ability_dir[0], run.ability_dir[1]} * ABILITY_SPEEDS[static_cast<size_t>(ability)];
    }
    if (game.dash_timer > 0) {
        game.dash_timer -= dt;
        return Vec2{game.move_dir[0], game.move_dir[1]} * (speed * 2.6F);
    }
    if (moving) game.move_dir = {input.x, input.y};
    return input * speed;
}

// Turns toward the ball that is on its way.
void face_ball(CartGame& game, float dt) {
    const auto ball = std::ranges::find_if(game.actors, [&](const Actor& actor) {
        return actor.alive && !actor.struck && actor.ball_progress >= 0 &&
               game.record.entities[actor.entity].role == EntityRole::ball;
    });
    if (ball == game.actors.end()) return;
    float& heading = game.player_walk.heading;
    const float wanted = std::atan2(ball->z - game.player_z, ball->x - game.player_x);
    heading += wrap_angle(wanted - heading) * std::fmin(14 * dt, 1.0F);
}

void walk(CartGame& game, const RenderContext& context, HeldButtons held, float dt) {
    if (is_side_view(game.record)) held.up = held.down = false;
    const auto [input_x, input_z] = input_direction(held, context.yaw_cos, context.yaw_sin);
    const Vec2 wanted = wanted_velocity(game, {input_x, input_z}, dt);
    const float grip = std::fmin((game.dash_timer > 0 ? 60.0F : 26.0F) * dt, 1.0F);
    game.player_vx += (wanted.x - game.player_vx) * grip;
    game.player_vz += (wanted.y - game.player_vz) * grip;

    const Vec2 before{game.player_x, game.player_z};
    const float way = length(Vec2{game.player_vx, game.player_vz}) * dt;
    const int steps = num::to_i32(num::clamp(std::ceil(way / 0.18F), 1.0F, 8.0F));
    const float part = dt / static_cast<float>(steps);
    for (int i = 0; i < steps; ++i) {
        const Moved moved = move_with_collision(game, game.player_x, game.player_z, game.player_vx * part,
                                                game.player_vz * part, PLAYER_RADIUS);
        game.player_x = moved.x;
        game.player_z = moved.z;
    }

    const Vec2 shift = Vec2{game.player_x, game.player_z} - before;
    const float per_second = 1 / std::fmax(dt, 0.0001F);
    walk_step(game.player_walk, dt, shift.x * per_second, shift.y * per_second, game.record.player.speed);
    const bool moving = wanted.x != 0 || wanted.y != 0;
    if (moving && shift.x == 0 && shift.y == 0) game.player_walk.heading = std::atan2(wanted.y, wanted.x);
    if (!moving && game.record.player.action == PlayerAction::swing) face_ball(game, dt);

    const float ground = ground_height(game, game.player_x, game.player_z);
    game.player_y += (ground - game.player_y) * std::fmin(18 * dt, 1.0F);
}

void fall(CartGame& game, float dt) {
    if (!(game.jump_height > 0) && !(game.jump_speed > 0)) return;
    game.jump_speed -= 22 * dt;
    game.jump_height = std::fmax(game.jump_height + game.jump_speed * dt, 0.0F);
    if (game.jump_height > 0) return;
    game.jump_speed = 0;
    game.stomp_chain = 0;
}

// --- Acting: a press that can't be used yet stays in the buffer ---

StageState dash(CartGame& game, const Buttons&, Synth& synth) {
    if (game.dash_cooldown > 0) return StageState::GoesOn;
    game.action_buffer = 0;
    game.dash_cooldown = 0.7F;
    game.dash_timer = 0.22F;
    synth.push_noise_burst(NoiseFilter::HighPass, 1800, 0.7F, 0.16F, 0.18F);
    return StageState::GoesOn;
}

StageState shoot(CartGame& game, const Buttons&, Synth& synth) {
    if (!in_run(game) && game.attack_cooldown > 0) return StageState::GoesOn;
    game.action_buffer = 0;
    const float angle = std::atan2(game.move_dir[1], game.move_dir[0]);
    if (in_run(game)) {
        if (roguelike::is_ability_ready(game.survivor_run)) return roguelike::use_hero_ability(game, synth);
        return game.attack_cooldown > 0 ? StageState::GoesOn : roguelike::hero_attack(game, synth, angle);
    }
    modes::fire_survivor_volley(game, synth, angle);
    return StageState::GoesOn;
}

StageState jump(CartGame& game, const Buttons&, Synth& synth) {
    if (game.jump_height > 0) return StageState::GoesOn;
    game.action_buffer = 0;
    game.jump_height = 0.01F;
    game.jump_speed = 8.5F;
    synth.push_tone(ToneWave::Square, 330, 660, 0.12F, 0.08F);
    return StageState::GoesOn;
}

StageState swing(CartGame& game, const Buttons& buttons, Synth& synth) {
    if (game.swing_timer > 0) return StageState::GoesOn;
    game.action_buffer = 0;
    game.swing_timer = 0.28F;
    synth.push_noise_burst(NoiseFilter::HighPass, 2200, 0.8F, 0.09F, 0.1F);
    return swing_hits(game, buttons, synth);
}

using Act = StageState (*)(CartGame&, const Buttons&, Synth&);
constexpr std::array<Act, 5> ACTIONS = {nullptr, dash, shoot, jump, swing}; // by PlayerAction

// The first neighbour who has something to say.
const CartEntity* somebody_near(const CartGame& game) {
    for (const Actor& actor : game.actors) {
        const CartEntity& entity = game.record.entities[actor.entity];
        const float dx = actor.x - game.player_x;
        const float dz = actor.z - game.player_z;
        if (actor.alive && entity.role == EntityRole::npc && actor.y < 1.5F && dx * dx + dz * dz < 3.2F) return &entity;
    }
    return nullptr;
}

StageState act(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    if (buttons.pressed(&HeldButtons::a)) {
        if (const CartEntity* entity = somebody_near(game)) {
            talk_to(game, *entity);
            synth.push_tone(ToneWave::Triangle, 560, 700, 0.05F, 0.07F);
        } else {
            game.action_buffer = 0.12F;
        }
    }
    count_down(game.action_buffer, dt);
    const Act action = ACTIONS[static_cast<size_t>(game.record.player.action)];
    return game.action_buffer > 0 && action != nullptr ? action(game, buttons, synth) : StageState::GoesOn;
}

} // namespace

StageState update_player(CartGame& game, const RenderContext& context, const Buttons& buttons, Synth& synth, float dt) {
    count_down(game.hurt_timer, dt);
    count_down(game.attack_cooldown, dt);
    count_down(game.dash_cooldown, dt);
    walk(game, context, buttons.held, dt);
    fall(game, dt);
    return act(game, buttons, synth, dt);
}

} // namespace cart

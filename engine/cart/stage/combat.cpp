// Strokes, hits and balls: who is defeated, who is hurt.
#include "engine/cart/stage/stage.h"

#include "engine/cart/stage/touch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

namespace cart {

namespace {

constexpr uint32_t HURT_COLOUR = colour::pixel(244, 86, 76);
constexpr uint32_t PERFECT_COLOUR = colour::pixel(255, 224, 72);
constexpr uint32_t GRADE_COLOUR = colour::pixel(244, 240, 214);
constexpr uint32_t DEFEAT_COLOUR = colour::pixel(255, 224, 96);

constexpr std::array<std::string_view, 4> GRADES = {"", "Edged", "Good", "Perfect"};

void knock_back(CartGame& game, Vec2 source) {
    const Vec2 away = game.player.at - source;
    const Vec2 push = away * (1 / std::fmax(length(away), 0.01F)) * 1.2F;
    const Moved moved = move_with_collision(game, game.player.at, push, 0.5F);
    game.player.at = moved.at;
}

void hit_stop(CartGame& game) {
    game.freeze_timer = std::fmax(game.freeze_timer, 0.04F);
    shake_screen(game, 0.1F, 1.2F);
}

// --- Balls ---

void rest_ball(CartGame& game, Actor& ball, float pause) {
    ball.flight.pause = pause + 0.6F * game.rng.unit();
    ball.flight.progress = -1;
    ball.alive = false;
    ball.flight.struck = false;
}

void release_ball(CartGame& game, Actor& ball, const CartEntity& entity, Synth& synth) {
    ball.flight.landing = game.player.at;
    const float distance = length(ball.flight.landing - ball.home);
    ball.flight.duration = std::fmax(distance, 2.0F) / (1.2F * entity.speed);
    ball.at = ball.home;
    ball.height = 1.5F;
    ball.flight.progress = 0;
    ball.alive = true;
    synth.push_tone(ToneWave::Triangle, 300, 500, 0.05F, 0.05F);
}

// One throw, one bounce.
float flight_height(float flight, float progress) {
    const float bounce = 0.66F * flight;
    const float launch = (9 * bounce * bounce - 1.5F) / bounce;
    const float t = flight * progress;
    if (t < bounce) return std::fmax(1.5F + launch * t - 9 * t * t, 0.12F);
    const float rebound = 0.62F * (18 * bounce - launch);
    const float since = t - bounce;
    return std::fmax(rebound * since - 9 * since * since, 0.12F);
}

StageState fly_ball(CartGame& game, uint32_t index, const CartEntity& entity, Synth& synth, float dt) {
    Actor& ball = game.actors[index];
    const float flight = ball.flight.duration;
    const float before = ball.flight.progress;
    ball.flight.progress = before + dt / flight;
    ball.height = flight_height(flight, ball.flight.progress);
    ball.at.x = mix(ball.home.x, ball.flight.landing.x, ball.flight.progress);
    ball.at.y = mix(ball.home.y, ball.flight.landing.y, ball.flight.progress);

    const float off = length(game.player.at - ball.flight.landing);
    const bool arrives = before < 1 && ball.flight.progress >= 1;
    if (ball.flight.progress > 1.3F) rest_ball(game, ball, 0.7F);
    if (!arrives || !(off < 0.9F)) return StageState::GoesOn;
    std::ignore = hurt_player(game, entity.damage, synth, ball.at); // the miss counts in any case
    game.message = text::format("Missed the {}!", entity.name);
    return fire_event(game, "miss", entity.name, synth);
}

void roll_ball(CartGame& game, Actor& ball, float dt) {
    ball.flight.fall_speed -= 18 * dt;
    ball.at = ball.at + ball.flight.velocity * dt;
    ball.height += ball.flight.fall_speed * dt;
    if (ball.height < 0.12F) {
        ball.height = 0.12F;
        ball.flight.velocity.x *= 0.78F;
        ball.flight.velocity.y *= 0.78F;
        ball.flight.fall_speed *= -0.55F;
    }
    ball.flight.since_struck += dt;
    if (ball.flight.since_struck > 1.1F || !in_arena(game.record, ball.at, -2)) rest_ball(game, ball, 0.8F);
}

// 3 perfect to 1 edged; 0 is no stroke.
uint32_t grade_of(float error) {
    const float off = std::fabs(error);
    return off < 0.08F ? 3 : off < 0.17F ? 2 : off <= 0.3F ? 1 : 0;
}

void send_ball(const CartGame& game, Actor& ball, const HeldButtons& held, float error, uint32_t grade) {
    const float steer_x = held.right ? 0.7F : held.left ? -0.7F : 0;
    const float steer_y = held.down ? 0.7F : held.up ? -0.7F : 0;
    const float angle = std::atan2(ball.home.y - ball.at.y, ball.home.x - ball.at.x) + 3 * error;
    const float facing = game.player.walk.heading;
    const Vec2 aim{std::cos(angle) + steer_x * std::fmax(std::fabs(std::sin(facing)), 0.4F),
                   std::sin(angle) + steer_y * std::fmax(std::fabs(std::cos(facing)), 0.4F)};
    const float speed = (8 + 3 * static_cast<float>(grade)) / std::fmax(length(aim), 0.01F);
    ball.flight.velocity.x = aim.x * speed;
    ball.flight.velocity.y = aim.y * speed;
    ball.flight.fall_speed = 2.5F + 2.2F * static_cast<float>(grade);
    ball.flight.since_struck = 0;
    ball.flight.struck = true;
}

StageState strike_ball(CartGame& game, uint32_t index, const CartEntity& entity, const HeldButtons& held,
                       Synth& synth) {
    Actor& ball = game.actors[index];
    const float error = ball.flight.duration * (ball.flight.progress - 1);
    const uint32_t grade = grade_of(error);
    if (grade == 0) return StageState::GoesOn;
    send_ball(game, ball, held, error, grade);

    const uint32_t points = grade * entity.points;
    add_points(game, points);
    game.collected += 1;
    game.flash = 1;
    game.message = text::format("{}! +{}", GRADES[grade], points);
    spawn_particles(game, GOLD, 6 + 3 * grade, ball.at, ball.height + 0.3F);
    push_popup(game, game.message, grade == 3 ? PERFECT_COLOUR : GRADE_COLOUR, ball.at, ball.height + 1.2F);
    if (grade == 3) hit_stop(game);
    synth.push_tone(ToneWave::Square, 520 + 180 * static_cast<float>(grade), 900, 0.08F, 0.13F);
    return fire_event(game, "hit", entity.name, synth);
}

} // namespace

StageState swing_hits(CartGame& game, const Buttons& buttons, Synth& synth) {
    const StageWatch stage{game};
    const size_t count = game.actors.size();
    for (uint32_t i = 0; i < count; ++i) {
        const Actor& actor = game.actors[i];
        if (!actor.alive) continue;
        const float distance = length(actor.at - game.player.at);
        const CartEntity entity = game.record.entities[actor.entity];
        StageState state = StageState::GoesOn;
        if (entity.role == EntityRole::foe && distance < SWING_REACH) {
            state = defeat_actor(game, i, synth);
        } else if (entity.role == EntityRole::ball && distance < 2 && actor.flight.progress > 0.3F &&
                   !actor.flight.struck) {
            state = strike_ball(game, i, entity, buttons.held, synth);
        }
        if (state == StageState::Replaced) return state; // one stroke hits all, also those after the winning one
    }
    return stage.state();
}

StageState step_ball(CartGame& game, uint32_t index, Synth& synth, float dt) {
    Actor& ball = game.actors[index];
    const CartEntity entity = game.record.entities[ball.entity];
    if (ball.flight.struck) {
        roll_ball(game, ball, dt);
    } else if (ball.flight.progress >= 0) {
        return fly_ball(game, index, entity, synth, dt);
    } else {
        ball.flight.pause -= dt;
        if (!(ball.flight.pause > 0)) release_ball(game, ball, entity, synth);
    }
    return StageState::GoesOn;
}

uint32_t raise_combo(CartGame& game) {
    game.combo = game.combo_timer > 0 ? std::min(game.combo + 1, 9U) : 1;
    game.combo_timer = COMBO_SECONDS;
    return game.combo < 3 ? 1 : game.combo < 6 ? 2 : 3;
}

StageState defeat_actor(CartGame& game, uint32_t index, Synth& synth) {
    const Actor actor = game.actors[index];
    const CartEntity entity = game.record.entities[actor.entity];
    const bool waves = game.record.wave_mode != WaveMode::none;
    const uint32_t percent = waves ? std::max(game.wave_state.wave_points, 100U) : 100;

    const StageState state = fire_event(game, "defeat", entity.name, synth);
    const bool restarted = state == StageState::Replaced;
    if (!restarted) {
        game.actors[index].alive = false;
        game.actors[index].respawn_timer = entity.respawn && !waves ? 3.0F : -1.0F;
    }
    const uint32_t multiplier = restarted ? 1 : raise_combo(game);
    const uint32_t points = multiplier * entity.points * percent / 100;
    add_points(game, points);
    if (restarted) return state;

    record_high_score(game);
    ++game.defeated;
    hit_stop(game);
    push_popup(game, multiplier > 1 ? text::format("+{} x{}!", points, multiplier) : text::format("+{}", points),
               DEFEAT_COLOUR, actor.at, actor.height + 1.4F);
    spawn_particles(game, entity_shades(entity.color)[4], 12, actor.at, actor.height + 0.6F);
    synth.push_noise_burst(NoiseFilter::BandPass, 900, 0.8F, 0.18F, 0.2F);
    synth.push_tone(ToneWave::Square, 520 + static_cast<float>(std::min(45 * game.combo, 360U)), 1040, 0.12F, 0.1F);
    return state;
}

StageState hurt_player(CartGame& game, uint32_t amount, Synth& synth, Vec2 source) {
    const bool safe = game.player.hurt_timer > 0 || game.player.dash_timer > 0 || game.survivor_run.buff == Buff::Aegis;
    if (amount == 0 || safe) return StageState::GoesOn;
    game.player.hurt_timer = 1.4F;
    game.stomp_chain = 0;
    game.combo = 0;
    game.combo_timer = 0;
    game.freeze_timer = std::fmax(game.freeze_timer, 0.06F);
    shake_screen(game, 0.2F, 2);

    game.lives -= std::min(amount, game.lives);
    push_popup(game, text::format("-{}", amount), HURT_COLOUR, game.player.at, game.player.height + 2.2F);
    synth.sfx_hurt();
    knock_back(game, source);
    return game.lives > 0 ? StageState::GoesOn : lose_last_life(game, synth);
}

void gain_life(CartGame& game) {
    if (game.lives < goal_record(game).player.lives) ++game.lives;
}

} // namespace cart

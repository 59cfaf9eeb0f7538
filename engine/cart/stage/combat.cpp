#include "engine/cart/stage/stage.h"

#include "engine/base/number.h"
#include "engine/cart/read/entities.h"
#include "engine/cart/stage/touch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

namespace cart {

namespace {

constexpr uint32_t PERFECT_COLOUR = colour::pixel(255, 224, 72);
constexpr uint32_t GRADE_COLOUR = colour::pixel(244, 240, 214);
constexpr uint32_t DEFEAT_COLOUR = colour::pixel(255, 224, 96);
constexpr uint32_t WAVE_COLOUR = colour::pixel(255, 224, 88);

constexpr std::array<std::string_view, 4> GRADES = {"", "Edged", "Good", "Perfect"};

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

// --- Goals ---

// What counts toward the goal's target.
uint32_t reached(const CartGame& game, GoalKind goal) {
    return goal == GoalKind::collect ? game.collected : goal == GoalKind::defeat ? game.defeated : game.score;
}

bool goal_met(const CartGame& game, const CartRecord& record) {
    switch (record.goal_kind) {
    case GoalKind::collect:
    case GoalKind::defeat:
    case GoalKind::score: return reached(game, record.goal_kind) >= std::max(record.goal_target, 1U);
    case GoalKind::survive: return record.time_limit > 0 && game.play_time >= record.time_limit;
    case GoalKind::reach:
    case GoalKind::script: break;
    }
    return false;
}

// Whether all is gone that the goal asks for, and neither a rule nor the script has brought more since the last catch.
bool is_nothing_left(const CartGame& game) {
    constexpr float PAUSE = 0.5F;
    const CartRecord& record = game.record;
    if (COMBO_SECONDS - game.combo_timer < PAUSE || game.interior_state.inside_room) return false;
    bool had_any = false;
    for (const Actor& actor : game.actors) {
        const CartEntity& entity = record.entities[actor.entity];
        if (!counts_for(record.goal_kind, record, entity)) continue;
        if (actor.alive || keeps_coming(entity)) return false;
        had_any |= std::isfinite(actor.respawn_timer); // else the script took it
    }
    return had_any;
}

// An endless game goes on with its next round. Points may be meant for many catches in a row, which few players manage;
// but a script, the clock or a room may have some left.
bool ends_when_nothing_is_left(const CartGame& game) {
    const CartRecord& record = game.record;
    if (record.endless) return true;
    const auto is_to_come = [&](const CartRule& rule) {
        return rule.event == "every" || (rule.event == "time" && rule.trigger > game.play_time);
    };
    const auto is_empty = [](const CartRecord& room, const std::vector<uint32_t>& removed) {
        return removed.size() >= count_targets(room, GoalKind::collect);
    };
    return record.goal_kind == GoalKind::score && record.time_limit == 0 && !game.script &&
           std::ranges::none_of(record.rules, is_to_come) &&
           std::ranges::equal(record.interiors, game.interior_state.room_removed_lists, is_empty);
}

// The next round counts on from what was reached: the bonus or the last stroke may be worth more than a round.
void raise_goal(CartGame& game, uint32_t wave) {
    CartRecord& record = game.record;
    const bool is_score = record.goal_kind == GoalKind::score;
    const uint32_t more = is_score ? 100 + 25 * (wave + 1) : std::clamp(record.goal_target / wave, 3U, 10U);
    const uint64_t target = uint64_t{reached(game, record.goal_kind)} + more;
    record.goal_target = static_cast<uint32_t>(std::min<uint64_t>(target, UINT32_MAX));
    if (record.time_limit > 0) record.time_limit += 15;
}

// What was taken lies again where it lay, unless the player stands there and would have it at once.
bool lies_again(CartGame& game, uint32_t entity) {
    constexpr float ASIDE = 2;
    const auto taken = std::ranges::find_if(game.actors, [&](const Actor& actor) {
        return actor.entity == entity && !actor.alive && length(actor.at - game.player.at) > ASIDE;
    });
    if (taken == game.actors.end()) return false;
    taken->alive = true;
    taken->respawn_timer = 0;
    return true;
}

// A round begins with as many of each kind as the cart has put there, and one foe more than the last. Who is missing comes
// as if a rule brought them.
void bring_back(CartGame& game) {
    for (uint32_t i = 0; i < game.record.entities.size(); ++i) {
        CartEntity& entity = game.record.entities[i];
        const bool is_foe = entity.role == EntityRole::foe;
        if (is_foe || entity.role == EntityRole::ball) entity.speed = num::clamp(entity.speed * 1.1F, 0.5F, 10.5F);
        if (!is_foe && entity.role != EntityRole::pickup) continue;
        const auto is_there = [i](const Actor& actor) { return actor.entity == i && actor.alive; };
        const uint32_t wanted = entity.count + (is_foe ? game.wave - 1 : 0);
        for (auto there = std::ranges::count_if(game.actors, is_there); there < wanted; ++there) {
            if (is_foe || !lies_again(game, i)) spawn_one(game, i);
        }
    }
    for (std::vector<uint32_t>& removed : game.interior_state.room_removed_lists) removed.clear();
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

const CartRecord& goal_record(const CartGame& game) {
    return game.interior_state.inside_room ? *game.interior_state.outside_record : game.record;
}

bool goal_ends_stage(const CartRecord& record) {
    if (record.wave_mode != WaveMode::none || record.tactics) return false;
    const bool gate = std::ranges::find(record.entities, EntityRole::goal, &CartEntity::role) != record.entities.end();
    return record.mode == CartMode::plain || (record.mode == CartMode::heist && !gate);
}

namespace {

void endless_next_wave(CartGame& game, Synth& synth) {
    const uint32_t wave = game.wave++;
    const uint32_t bonus = 100 * wave;
    add_points(game, bonus);
    record_high_score(game);
    game.write_records();
    game.flash = 1;
    shake_screen(game, 0.12F, 1.4F);
    raise_goal(game, wave);
    bring_back(game);
    push_popup(game, text::format("WAVE {}! +{}", game.wave, bonus), WAVE_COLOUR, game.player.at,
               game.player.height + 2.5F);
    game.message = text::format("WAVE {}! +{} bonus · Speed rising!", game.wave, bonus);
    synth.push_tone(ToneWave::Square, 523, 523 * 1.05F, 0.12F, 0.1F);
    synth.push_tone_at(ToneWave::Square, 659, 659 * 1.05F, 0.12F, 0.1F, 0.08F);
    synth.push_tone_at(ToneWave::Square, 784, 784 * 1.05F, 0.12F, 0.1F, 0.16F);
}

} // namespace

bool gives_points(const CartRecord& record, const CartEntity& entity) {
    return entity.role == EntityRole::pickup || entity.role == EntityRole::ball ||
           (record.player.action != PlayerAction::none && can_fall(record, entity));
}

bool counts_for(GoalKind goal, const CartRecord& place, const CartEntity& entity) {
    if (!gives_points(place, entity)) return false;
    const bool is_foe = entity.role == EntityRole::foe;
    return (goal == GoalKind::score && entity.points > 0) || (goal == GoalKind::defeat && is_foe) ||
           (goal == GoalKind::collect && !is_foe && !entity.is_gift);
}

StageState check_goal(CartGame& game, Synth& synth) {
    const CartRecord& record = goal_record(game);
    const StageState state = StageWatch{game}.state();
    if (state != StageState::GoesOn || !goal_ends_stage(record)) return state;
    if (goal_met(game, record) || (is_nothing_left(game) && ends_when_nothing_is_left(game))) {
        if (!record.endless) {
            return advance_stage(game, synth);
        } else if (!game.interior_state.inside_room) { // the next wave waits for the player outside
            endless_next_wave(game, synth);
        }
    } else if (record.time_limit > 0 && game.play_time >= record.time_limit) {
        return lose_on_points(game, synth);
    }
    return StageState::GoesOn;
}

} // namespace cart

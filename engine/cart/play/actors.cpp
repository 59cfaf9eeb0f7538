// Every actor's frame: coming back, appearing, choosing a direction, moving, touching the player.
#include "engine/cart/play/play.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/read/entities.h"
#include "engine/cart/sky_orchard/steering.h"
#include "engine/cart/stage/touch.h"
#include "engine/record/side_view.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cart {

namespace {

constexpr uint32_t AIR_COLOUR = colour::pixel(136, 242, 168);

// What an actor's step works with: copies, because the lists can change under it.
struct Step {
    CartGame& game;
    Synth& synth;
    float dt;
    Actor actor;
    const CartEntity entity;

    Vec2 to_player{};
    float distance = 0;
    Steering toward{}; // the way to the player
    float speed = 0;

    bool in_waves() const { return game.record.wave_mode != WaveMode::none; }
    Vec2 stored() const {
        if (is_side_view(game.record)) return {std::copysign(1.0F, actor.dir.x), 0};
        return actor.dir;
    }
    void store(Vec2 direction) { actor.dir = direction; }
};

// --- Where each movement kind wants to go; a zero direction is standing ---

Vec2 stand(Step&) { return {}; }

Vec2 wander(Step& step) {
    step.actor.wander_timer -= step.dt;
    if (!(step.actor.wander_timer > 0)) {
        const float angle = 6.283F * step.game.rng.unit();
        step.actor.wander_timer = 0.8F + 1.4F * step.game.rng.unit();
        step.store({std::cos(angle), std::sin(angle)});
    }
    return step.stored();
}

Vec2 chase(Step& step) {
    if (step.distance < 12 || step.in_waves()) return step.toward.direction;
    return step.stored() * 0.4F;
}

Vec2 flee(Step& step) {
    return step.distance < 5 ? step.to_player * (-1 / step.distance) : Vec2{};
}

Vec2 patrol(Step& step) {
    const Actor& actor = step.actor;
    const float swing = std::sin(actor.phase_angle + step.game.clock * step.entity.speed * 0.35F);
    const float side = actor.dir.x < 0 ? -3.2F : 3.2F;
    return {num::clamp(actor.home.x + side * swing - actor.at.x, -1.0F, 1.0F),
            num::clamp(actor.home.y - actor.at.y, -1.0F, 1.0F)};
}

Vec2 orbit(Step& step) {
    const Actor& actor = step.actor;
    const float angle = actor.phase_angle + step.game.clock * step.entity.speed * 0.4F;
    const Vec2 target{actor.home.x + 2.5F * std::cos(angle), actor.home.y + 2.5F * std::sin(angle)};
    return (target - actor.at) * (2 / std::fmax(step.entity.speed, 0.5F));
}

Vec2 bounce(Step& step) { return step.stored(); }

// Cuts the player off.
Vec2 flank(Step& step) {
    if (!step.toward.direct) return chase(step);
    const Vec2 here = step.actor.at;
    const Vec2 lead = step.to_player + step.game.player.velocity * 0.65F;
    const Vec2 direction = lead * (1 / std::fmax(length(lead), 0.01F));
    const bool safe = !step.game.record.is_sky_orchard() ||
                      nav_step_ok(here, here + direction * 0.55F, 0.6F * step.entity.size);
    return safe ? direction : step.toward.direction;
}

// Comes near, takes aim, dashes.
Vec2 charge(Step& step) {
    Actor& actor = step.actor;
    if (!step.toward.direct) {
        actor.kind_timer = std::fmax(actor.kind_timer, 0.85F);
        return chase(step);
    }
    actor.kind_timer -= step.dt;
    if (actor.kind_timer > 0.75F) return step.toward.direction * 0.65F;
    if (actor.kind_timer > 0.35F) {
        step.store(step.toward.direction);
        actor.telegraph_timer = 0.18F;
        actor.look_angle = std::atan2(step.to_player.y, step.to_player.x);
        return {};
    }
    if (actor.kind_timer > 0) return step.stored() * 2.35F;
    actor.kind_timer = 1.9F + 0.7F * step.game.rng.unit();
    return {};
}

Vec2 hop(Step& step) {
    Actor& actor = step.actor;
    const bool direct = step.toward.direct;
    actor.kind_timer -= step.dt;
    if (!direct) step.store(step.toward.direction);
    if (!(actor.kind_timer > 0)) {
        step.store(step.toward.direction);
        actor.kind_timer = 1.15F + 0.5F * step.game.rng.unit();
    }
    if (actor.kind_timer >= 0.65F) {
        actor.hop_height = 0;
        return direct ? Vec2{} : step.stored() * 1.12F;
    }
    actor.hop_height = 1.35F * std::sin(math::PI * num::clamp(actor.kind_timer / 0.65F, 0.0F, 1.0F));
    return step.stored() * (direct ? 1.45F : 1.12F);
}

void fire_at_player(Step& step) {
    const Vec2 aim = step.to_player * (1 / step.distance);
    step.game.projectiles.push_back(
        {.at = step.actor.at + aim * 0.5F, .velocity = aim * 6.4F, .life = 1.8F, .damage = 1, .hostile = true});
    step.synth.push_tone(ToneWave::Triangle, 420, 260, 0.07F, 0.06F);
}

Vec2 shoot(Step& step) {
    Actor& actor = step.actor;
    actor.kind_timer -= step.dt;
    if (actor.kind_timer > 0 && actor.kind_timer < 0.45F) actor.telegraph_timer = 0.18F;
    if (!(actor.kind_timer > 0)) {
        actor.kind_timer = 2.2F + 0.8F * step.game.rng.unit();
        if (step.distance < 11) fire_at_player(step);
    }
    if (!(step.distance < 6.5F) || !step.toward.direct) return step.toward.direction * 0.9F;
    return step.distance < 3.6F ? step.toward.direction * -0.65F : Vec2{};
}

using Movement = Vec2 (*)(Step&);
constexpr auto MOVEMENTS = table_by_kind<MoveKind::shoot, Movement>({
    {MoveKind::still, stand},
    {MoveKind::wander, wander},
    {MoveKind::chase, chase},
    {MoveKind::flee, flee},
    {MoveKind::patrol, patrol},
    {MoveKind::orbit, orbit},
    {MoveKind::bounce, bounce},
    {MoveKind::flank, flank},
    {MoveKind::charge, charge},
    {MoveKind::hop, hop},
    {MoveKind::shoot, shoot},
});

// A guard who sees the thief runs straight at him.
bool sees_thief(const Step& step) {
    const bool lit = step.game.interior_state.in_torchlight;
    return step.game.record.mode == CartMode::heist && step.entity.role == EntityRole::foe &&
           step.distance < (lit ? 5.8F : 2.1F);
}

Vec2 choose_direction(Step& step) {
    if (sees_thief(step)) {
        step.actor.telegraph_timer = 0.15F;
        return step.to_player * (1.18F / step.distance);
    }
    const Vec2 here = step.actor.at;
    step.toward = {step.to_player * (1 / step.distance), true};
    if (step.game.record.is_sky_orchard() && step.entity.role == EntityRole::foe) {
        step.toward = nav_direction(here, here + step.to_player, 0.6F * step.entity.size, step.game.nav_grids.get());
    }
    return MOVEMENTS[static_cast<size_t>(step.entity.move)](step);
}

// --- Moving ---

// A foe that is stuck on the orchard's edges tries to slip past them.
Moved slip_past(const Step& step, Vec2 way, float radius, Moved moved) {
    const auto distance = [&](const Moved& m) { return length(m.at - step.actor.at); };
    const float size = length(way);
    if (!moved.blocked || !(size > 0.001F) || distance(moved) >= 0.45F * size) return moved;
    const float heading = std::atan2(way.y, way.x);
    for (const float turn : {0.55F, -0.55F, 1.05F, -1.05F, 1.55F, -1.55F}) {
        const Moved other = move_with_collision(
            step.game, step.actor.at, {size * std::cos(heading + turn), size * std::sin(heading + turn)}, radius);
        if (distance(other) > distance(moved)) moved = other;
    }
    return moved;
}

// What flees keeps to gaps that the player easily gets into, or it would hide behind a barrel for good. Nobody has to
// catch villagers.
float walking_radius(const CartEntity& entity) {
    const float radius = 0.6F * entity.size;
    const bool is_sought = entity.move == MoveKind::flee && entity.role != EntityRole::npc;
    return is_sought ? std::fmax(radius, PLAYER_RADIUS + 0.1F) : radius;
}

// How much room there is where an actor was put down: close to a lamp, a wall or an edge it draws in its elbows, or it
// would never get away from there.
float room_around(const CartRecord& record, Vec2 at, float radius) {
    for (float room = radius; room > 0; room -= 0.1F) {
        if (in_arena(record, at, room) && !is_blocked(record, at, room)) return room;
    }
    return radius;
}

void move(Step& step, Vec2 direction) {
    Actor& actor = step.actor;
    const bool is_villager = step.entity.role == EntityRole::npc;
    const bool keeps_height = is_villager && is_on_roof(step.game, actor);
    const Vec2 way = direction * (step.speed * step.dt);
    float radius = walking_radius(step.entity);
    Moved moved = move_with_collision(step.game, actor.at, way, radius);
    const bool is_stuck = moved.blocked && length(moved.at - actor.at) == 0;
    if (is_stuck && !is_villager) { // who may stand at a counter
        radius = room_around(step.game.record, actor.at, radius);
        moved = move_with_collision(step.game, actor.at, way, radius);
    }
    const bool bounces = step.entity.move == MoveKind::bounce;
    if (step.game.record.is_sky_orchard() && step.entity.role == EntityRole::foe && !bounces) {
        moved = slip_past(step, way, radius, moved);
    } else if (moved.blocked && (bounces || step.entity.move == MoveKind::wander)) {
        if (moved.at.x == actor.at.x) actor.dir.x = -actor.dir.x;
        if (moved.at.y == actor.at.y) actor.dir.y = -actor.dir.y;
    }
    const Vec2 velocity = (moved.at - actor.at) * (1 / std::fmax(step.dt, 0.0001F));
    actor.at = moved.at;
    walk_step(actor, step.dt, velocity, std::fmax(step.speed, 1.0F));
    actor.facing = std::atan2(direction.y, direction.x);
    if (keeps_height) return;
    actor.height += (ground_height(step.game, actor.at) - actor.height) * eased(16, step.dt);
}

void stand_still(Step& step) {
    const bool walks = walk_as_led(step.actor, step.dt, std::fmax(step.speed, 1.0F));
    if (walks || step.entity.role != EntityRole::npc) return;
    step.actor.facing = std::atan2(step.to_player.y, step.to_player.x);
    step.actor.look_angle += wrap_angle(step.actor.facing - step.actor.look_angle) * eased(5, step.dt);
}

// --- Coming back and appearing ---

void come_back(Step& step) {
    Actor& actor = step.actor;
    if (!(actor.respawn_timer > 0)) return;
    actor.respawn_timer -= step.dt;
    if (actor.respawn_timer > 0) return;
    const auto [x, y] = random_free_spot(step.game, 4);
    actor.alive = true;
    settle(step.game, actor, {x, y});
    if (step.entity.role != EntityRole::foe) return;
    actor.appear_timer = APPEAR_SECONDS;
    raise_dust(step.game, {x, y});
}

void appear(Step& step) {
    Actor& actor = step.actor;
    if (waits_for_landing(step.game, actor)) return;
    num::count_down(actor.appear_timer, step.dt);
    if (actor.appear_timer > 0) return;
    if (step.in_waves()) settle(step.game, actor, actor.target);
    step.synth.sfx_hit(false);
}

// --- Touching the player ---

StageState collect(Step& step, uint32_t index) {
    CartGame& game = step.game;
    const Actor& actor = step.actor;
    game.actors[index].alive = false;
    game.actors[index].respawn_timer = step.entity.respawn ? 2.5F : -1.0F;
    const uint32_t multiplier = raise_combo(game);
    const uint32_t points = multiplier * step.entity.points;
    add_points(game, points);
    if (!step.entity.is_gift || game.record.mode == CartMode::heist) ++game.collected;

    const StageState state = fire_event(game, "collect", step.entity.name, step.synth);
    if (state == StageState::Replaced) return state;
    const uint32_t colour = entity_shades(step.entity.color)[4];
    push_popup(game, multiplier > 1 ? text::format("+{} x{}", points, multiplier) : text::format("+{}", points), colour,
               actor.at, actor.height + 1.3F);
    spawn_particles(game, colour, 8, actor.at, actor.height + 0.8F);
    const uint32_t rise = std::min(55 * game.combo, 380U);
    step.synth.push_tone(ToneWave::Square, static_cast<float>(988 + rise), 1319, 0.09F, 0.1F);
    return state;
}

// The player bounces off the foe's head; several in a row are worth more.
void stomp(Step& step) {
    CartGame& game = step.game;
    game.player.jump_speed = 6.6F;
    ++game.stomp_chain;
    const uint32_t chain = std::min(game.stomp_chain, 4U);
    if (game.stomp_chain >= 2) {
        const uint32_t bonus = step.entity.points * (chain - 1);
        add_points(game, bonus);
        if (game.stomp_chain >= 4) gain_life(game);
        game.message = game.stomp_chain >= 4 ? text::format("{}x AIR! +1 LIFE!", game.stomp_chain)
                                             : text::format("{}x AIR STOMP! +{}", game.stomp_chain, bonus);
        push_popup(game, game.message, AIR_COLOUR, step.actor.at, step.actor.height + 2.1F);
    }
    step.synth.push_tone(ToneWave::Square, 580 + 140 * static_cast<float>(chain), 1280, 0.12F, 0.12F);
}

// Nobody can walk around a spike or a rat in a side view, so that even slow players have to get over it in a jump.
StageState hurt(Step& step) {
    constexpr float HALF_A_JUMP = 0.2F; // seconds; a jump clears the ground for three times as long
    const CartGame& game = step.game;
    const float distance = length(step.actor.at - game.player.at);
    if (is_side_view(game.record) && distance > HALF_A_JUMP * game.record.player.speed) return StageState::GoesOn;
    return hurt_player(step.game, step.entity.damage, step.synth, step.actor.at);
}

StageState touch_foe(Step& step, uint32_t index) {
    CartGame& game = step.game;
    const bool stomped = game.player.jump_height > 0 && game.player.jump_speed < 0 &&
                         can_be_jumped_on(game.record, step.entity);
    if (stomped || game.player.dash_timer > 0) {
        const StageState state = defeat_actor(game, index, step.synth);
        if (stomped && state != StageState::Replaced) stomp(step);
        return state;
    }
    if (game.player.jump_height >= 0.6F) return StageState::GoesOn;
    return hurt(step);
}

StageState reach_goal(Step& step) {
    CartGame& game = step.game;
    const bool heist = goal_record(game).mode == CartMode::heist;
    if (goal_record(game).goal_kind != GoalKind::reach && !heist) return StageState::GoesOn;
    if (heist && game.collected == 0) {
        game.message = modes::NOTHING_STOLEN;
        return StageState::GoesOn;
    }
    add_points(game, step.entity.points);
    return advance_stage(game, step.synth);
}

bool is_touched(const Step& step) {
    const Actor& actor = step.actor;
    const PlayerState& player = step.game.player;
    const bool is_sought = step.entity.role == EntityRole::pickup || step.entity.role == EntityRole::goal;
    const float jump = is_sought ? player.jump_height : 0; // coins hang in the air to be jumped for
    const float above = actor.height - player.height;
    if (above > TOUCH_HEIGHT + jump || above < -TOUCH_HEIGHT) return false;
    const float distance = length(actor.at - player.at);
    if (distance <= touch_radius(step.entity, actor.big)) return true;
    return is_sought && distance <= REACH_ONTO_THINGS && is_blocked(step.game.record, actor.at, 0);
}

StageState touch_player(Step& step, uint32_t index) {
    const CartGame& game = step.game;
    if (!is_touched(step)) return StageState::GoesOn;
    const bool high = game.player.jump_height > 1.2F;
    switch (step.entity.role) {
    case EntityRole::pickup: return collect(step, index);
    case EntityRole::foe:
        if (!high || game.player.jump_speed < 0) return touch_foe(step, index);
        break;
    case EntityRole::hazard:
        if (game.player.jump_height < 0.5F) return hurt(step);
        break;
    case EntityRole::goal:
        if (!high) return reach_goal(step);
        break;
    default: break;
    }
    return StageState::GoesOn;
}

StageState live(Step& step, uint32_t index) {
    Actor& actor = step.actor;
    step.to_player = {step.game.player.at.x - actor.at.x, step.game.player.at.y - actor.at.y};
    step.distance = std::fmax(length(step.to_player), 0.01F);
    num::count_down(actor.telegraph_timer, step.dt);
    num::count_down(actor.countdown, step.dt);
    step.speed = step.entity.speed * (actor.slow_timer > 0 ? 0.58F : 1.0F);
    if (step.in_waves() && step.entity.role == EntityRole::foe) step.speed *= step.game.wave_state.enemy_speed_scale;

    const Vec2 direction = choose_direction(step);
    if (direction.x != 0 || direction.y != 0) {
        move(step, direction);
    } else {
        stand_still(step);
    }
    step.game.actors[index] = actor;
    return touch_player(step, index);
}

} // namespace

StageState update_actors(CartGame& game, Synth& synth, float dt) {
    const size_t count = game.actors.size();
    for (uint32_t i = 0; i < count; ++i) {
        Step step{game, synth, dt, game.actors[i], game.record.entities[game.actors[i].entity]};
        StageState state = StageState::GoesOn;
        if (step.entity.role == EntityRole::ball && is_there(game, step.actor)) {
            state = step_ball(game, i, synth, dt);
        } else if (!step.actor.alive) {
            come_back(step);
            game.actors[i] = step.actor;
        } else if (step.actor.appear_timer > 0) {
            appear(step);
            game.actors[i] = step.actor;
        } else {
            state = live(step, i);
        }
        if (state != StageState::GoesOn) return state;
    }
    return StageState::GoesOn;
}

} // namespace cart

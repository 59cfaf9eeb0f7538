// A cart that nobody plays: its actors stroll and its view wanders, so that every loop ends as it began.
#include "engine/cart/play/play.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/cart/core/core_cart.h"
#include "engine/cart/scales.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/cart/view/view.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/render/tile_cache.h"
#include "engine/render/world_canvas.h"
#include "engine/scene/scene.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float QUARTER = 0.7853982F; // the view from the corner

// --- Actors ---

// Rounds per second: a whole number of them in every loop.
float round_rate(const CartRecord& record, float speed) {
    const float loop = std::fmax(record.loop_secs, 1.0F);
    const float rounds = std::fmax(std::round(loop * speed / 6), 1.0F);
    return rounds * math::TURN / loop;
}

Vec2 stroll_direction(CartGame& game, Actor& actor, const CartEntity& entity, float speed, float dt) {
    const float angle = actor.phase_angle + round_rate(game.record, speed) * game.clock;
    switch (entity.move) {
    case MoveKind::still: return {};
    case MoveKind::patrol: return actor.dir * std::cos(angle);
    case MoveKind::orbit: {
        const float radius = std::fmin(0.35F * game.record.arena.half_w, 2.4F);
        const Vec2 way{actor.home.x + radius * std::cos(angle) - actor.at.x,
                       actor.home.y + radius * std::sin(angle) - actor.at.y};
        return way * (1 / std::fmax(length(way), 0.01F));
    }
    case MoveKind::bounce: return actor.dir;
    default: break;
    }
    actor.wander_timer -= dt;
    if (actor.wander_timer <= 0) {
        const float heading = math::TURN * game.rng.unit();
        actor.wander_timer = 1.2F + 1.6F * game.rng.unit();
        actor.dir.x = std::cos(heading);
        actor.dir.y = std::sin(heading);
    }
    return actor.dir * 0.65F;
}

void stroll(CartGame& game, Actor& actor, float dt) {
    const CartEntity& entity = game.record.entities[actor.entity];
    const float speed = num::clamp(entity.speed, 0.4F, 3.0F);
    const Vec2 direction = stroll_direction(game, actor, entity, speed, dt);
    const float size = length(direction);
    if (!(size > 0.01F)) return cart::walk_step(actor, dt, {}, speed);

    const Vec2 step = direction * (speed * dt / size);
    const cart::Moved moved = cart::move_with_collision(game, actor.at, step, 0.5F * entity.size);
    if (moved.blocked && (entity.move == MoveKind::wander || entity.move == MoveKind::bounce)) {
        actor.dir.x = -actor.dir.x;
        actor.dir.y = -actor.dir.y;
    }
    const Vec2 velocity = (moved.at - actor.at) * (1 / std::fmax(dt, 0.0001F));
    actor.at = moved.at;
    if (actor.height < 1.2F) actor.height = cart::ground_height(game, actor.at); // not from a roof
    const float turn = wrap_angle(std::atan2(direction.y, direction.x) - actor.facing);
    actor.facing += turn * eased(8, dt);
    cart::walk_step(actor, dt, velocity, speed);
}

// --- The view ---

CameraMotion view_motion(const CartRecord& record) {
    if (record.camera_motion != CameraMotion::automatic) return record.camera_motion;
    switch (record.engine) {
    case RenderEngine::stack: return CameraMotion::orbit;
    case RenderEngine::core: return CameraMotion::pan;
    case RenderEngine::voxel: return CameraMotion::sway;
    default: return record.arena.scrollable ? CameraMotion::pan : CameraMotion::still;
    }
}

// How far a pan goes along each axis, and a sway, which draws a figure of eight.
struct Reach {
    Vec2 pan;
    Vec2 sway;
};

Vec2 view_offset(CameraMotion motion, float angle, const Reach& reach) {
    switch (motion) {
    case CameraMotion::orbit:
    case CameraMotion::pan: return {std::cos(angle) * reach.pan.x, std::sin(angle) * reach.pan.y};
    case CameraMotion::sway: return {std::sin(angle) * reach.sway.x, std::sin(2 * angle) * reach.sway.y};
    default: return {};
    }
}

void move_stack_view(StackCart& cart, const CartRecord& record, CameraMotion motion, float angle, float dt) {
    if (cart.is_building()) cart.run_build_steps(record, 64);
    const Vec2 half = Vec2{record.arena.half_w, record.arena.half_h} * cart::STACK_SCALE;
    const Reach reach = {{std::fmin(0.28F * half.x, 80.0F), std::fmin(0.2F * half.y, 56.0F)},
                         {0.08F * half.x, 0.05F * half.y}};
    const Vec2 offset = motion == CameraMotion::orbit ? Vec2{} : view_offset(motion, angle, reach);
    float yaw = QUARTER;
    if (motion == CameraMotion::orbit) yaw += angle;
    if (motion == CameraMotion::pan) yaw += 0.18F * std::sin(angle);
    if (motion == CameraMotion::sway) yaw += 0.42F * std::sin(angle);
    cart.camera.x = offset.x;
    cart.camera.z = offset.y;
    cart.camera.yaw = std::fmod(yaw + math::TURN, math::TURN);
    stack_engine::age_particles(cart.particles, dt);
    stack_engine::age_effects(cart.effects, dt);
}

float core_view(CameraMotion motion, float angle) {
    if (motion == CameraMotion::still) return 0.5F;
    return motion == CameraMotion::sway ? 0.5F + 0.34F * std::sin(angle) : 0.5F - 0.5F * std::cos(angle);
}

void move_plain_view(CartGame& game, RenderContext& context, CameraMotion motion, float angle) {
    const CartArena& arena = game.record.arena;
    const Reach reach = {{std::fmin(0.32F * arena.half_w, 6.5F), std::fmin(0.24F * arena.half_h, 4.2F)},
                         {std::fmin(0.18F * arena.half_w, 3.5F), std::fmin(0.1F * arena.half_h, 2.0F)}};
    const Vec2 at = view_offset(motion, angle, reach);
    const Vec3 focus{at.x, at.y, cart::ground_height(game, at)};
    if (game.world_canvas) {
        game.world_canvas->refresh_style(context.clear_colour);
        game.scroll = cart_render::window_at(context, game.world_canvas->width, game.world_canvas->height, focus);
    }
    if (game.tile_cache) {
        game.scroll = cart_render::window_at(context, game.tile_cache->width, game.tile_cache->height, focus);
        game.tile_cache->prepare_view(context, num::round_to_i32(game.scroll.x), num::round_to_i32(game.scroll.y));
    }
}

} // namespace

void CartGame::advance_and_render(RenderContext& context, float dt) {
    if (rebake) cart_render::bake(*this, context);
    clock += dt;
    phase = CartPhase::Play;
    if (scene) {
        const float loop = std::fmax(record.loop_secs, 2.5F);
        clock = std::fmod(clock, loop);
        if (clock < 0) clock += loop;
        return;
    }
    for (Actor& actor : actors) {
        if (actor.alive) stroll(*this, actor, dt);
    }
    const CameraMotion motion = view_motion(record);
    const float angle = math::TURN * std::fmod(clock / std::fmax(record.loop_secs, 1.0F), 1.0F);
    if (stack_cart) return move_stack_view(*stack_cart, record, motion, angle, dt);
    if (core_cart) return core_cart->look_at(core_view(motion, angle));
    if (voxel_world) {
        const Vec2 half{voxel_world->half_w, voxel_world->half_d};
        const Reach reach = {{0.35F * half.x, 0.25F * half.y}, {0.22F * half.x, 0.12F * half.y}};
        voxel_world->bake_step();
        return voxel_cart::look_at(*voxel_world, view_offset(motion, angle, reach));
    }
    move_plain_view(*this, context, motion, angle);
}

// The frame of a voxel cart: the moving models and the lights.
#include "engine/cart/voxel/voxel_cart.h"

#include "engine/base/bounded_list.h"
#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/cart/scales.h"
#include "engine/cart/stage/stage.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace voxel_cart {

namespace {

constexpr float QUARTER = math::PI / 2;

uint8_t quarter_turns(float angle) { return static_cast<uint8_t>(num::round_to_i32(angle / QUARTER) & 3); }

// --- Models ---

constexpr size_t HUB_LIMIT = 4;
constexpr int ARM_PIECES = 21;
constexpr int HALF_MODEL = 8; // voxels

using Objects = BoundedList<VoxelObject, HUB_LIMIT * 4 * ARM_PIECES + 1 + MAX_ACTORS>;

// The middle of the model stands on the turned column.
VoxelObject object_at(Vec2 column, int height, uint16_t model, int rotation) {
    return {
        .x = num::round_to_i32(column.x) - HALF_MODEL,
        .y = height,
        .z = num::round_to_i32(column.y) - HALF_MODEL,
        .chunk = model,
        .rotation = static_cast<uint8_t>(rotation & 3),
    };
}

int voxel_height(float height) { return num::to_i32(height * cart::VOXEL_SCALE) + 16; }

void add_sail(const VoxelWorld& world, const VoxelPoint& hub, float angle, Objects& objects) {
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    for (int j = 1; j <= ARM_PIECES; ++j) {
        const auto reach = static_cast<float>(j);
        const Vec2 column{static_cast<float>(hub.x) + reach * cosine, static_cast<float>(hub.z)};
        const int height = hub.y - HALF_MODEL + num::round_to_i32(reach * sine);
        objects.push(object_at(turned(world, column), height, *world.sail_model, world.rotation));
    }
}

void add_windmills(const CartGame& game, const VoxelWorld& world, Objects& objects) {
    if (!world.sail_model) return;
    const float angle = 2 * math::PI * game.clock / std::fmax(game.record.loop_secs, 1.0F);
    for (size_t i = 0; i < std::min(world.windmill_hubs.size(), HUB_LIMIT); ++i) {
        for (int arm = 0; arm < 4; ++arm) {
            add_sail(world, world.windmill_hubs[i], angle + static_cast<float>(arm) * QUARTER, objects);
        }
    }
}

// --- Lights ---

constexpr size_t GLOW_LIMIT = 46; // actors, behind which no pickup glows: such large lights take long
constexpr size_t LAMP_LIMIT = 24;
constexpr size_t CUE_LIGHT_LIMIT = 31; // with all the others

constexpr std::array<float, 3> FAINT_LIGHT = {0.7F, 0.7F, 0.75F}; // shows people and foes in their own colours

using Lights = BoundedList<VoxelLight, 1 + MAX_ACTORS + LAMP_LIMIT>;

// `height` counts from the model's foot.
void add_glow(const VoxelObject& model, int height, std::array<float, 3> colour, float radius, Lights& lights) {
    lights.push({
        .x = static_cast<float>(model.x + HALF_MODEL),
        .height = static_cast<float>(model.y + height),
        .z = static_cast<float>(model.z + HALF_MODEL),
        .colour = colour,
        .radius = radius,
    });
}

// --- People and things ---

void add_player(const CartGame& game, const VoxelWorld& world, Objects& objects, Lights& lights) {
    if (game.record.loop) return;
    const int step = num::to_i32(world.walk_phase);
    const bool walks = length(game.player.velocity) > 0.2F;
    const bool strides = walks && step > 0 && step % 2 == 1;
    const VoxelObject model = object_at(turned(world, column_at(world, game.player.at.x, game.player.at.y)),
                                        voxel_height(game.player.height + game.player.jump_height),
                                        strides ? world.player_stride_model : world.player_model,
                                        world.rotation + quarter_turns(game.player.walk.heading));
    // Above the head: what it lights most is the player, not the ground.
    if (world.time_of_day == TimeOfDay::night) add_glow(model, 20, {0.8F, 0.68F, 0.5F}, 44, lights);
    if (game.player.hurt_timer > 0 && num::to_i32(20 * game.clock) % 2 == 0) return; // blinks
    objects.push(model);
}

void add_actors(const CartGame& game, const VoxelWorld& world, Objects& objects, Lights& lights) {
    size_t count = 0;
    for (const Actor& actor : game.actors) {
        if (!cart::is_shown(game, actor)) continue;
        if (count++ == MAX_ACTORS) return;
        if (actor.entity >= world.entity_models.size()) continue;
        const CartEntity& entity = game.record.entities.at(actor.entity);
        const bool hovers = entity.role == EntityRole::pickup || entity.role == EntityRole::goal;
        const float lift = hovers ? std::fmax(0.15F + 0.12F * std::sin(actor.phase_angle + 3 * game.clock), 0.0F) : 0;
        const float angle = hovers ? actor.phase_angle + 1.5F * game.clock : actor.facing;
        const VoxelObject object = object_at(turned(world, column_at(world, actor.at.x, actor.at.y)),
                                             voxel_height(actor.height + actor.hop_height + lift),
                                             world.entity_models[actor.entity], world.rotation + quarter_turns(angle));
        objects.push(object);
        if (hovers && count <= GLOW_LIMIT && world.time_of_day != TimeOfDay::day) {
            const auto channel = [](uint8_t value) { return static_cast<float>(value) / 400; };
            const std::array<float, 3> colour = {channel(entity.color.r), channel(entity.color.g),
                                                 channel(entity.color.b)};
            add_glow(object, HALF_MODEL, colour, 22, lights);
        } else if (!hovers && world.time_of_day == TimeOfDay::night) {
            add_glow(object, HALF_MODEL, FAINT_LIGHT, 12, lights);
        }
    }
}

void add_lamps(const VoxelWorld& world, Lights& lights) {
    if (world.time_of_day == TimeOfDay::day) return;
    for (size_t i = 0; i < std::min(world.effect_points.size(), LAMP_LIMIT); ++i) {
        const Vec3& point = world.effect_points[i];
        const Vec2 at = turned(world, {point.x, point.z});
        lights.push({.x = at.x, .height = point.y, .z = at.y, .colour = {1, 0.72F, 0.42F}, .radius = 46});
    }
}

void add_flame_light(const VoxelWorld& world, float x, float y, float radius, Lights& lights) {
    if (lights.size() >= CUE_LIGHT_LIMIT) return;
    const Vec2 at = turned(world, column_at(world, x, y));
    lights.push({.x = at.x, .height = 29, .z = at.y, .colour = {1, 0.52F, 0.13F}, .radius = radius});
}

void add_flames(const CartGame& game, const VoxelWorld& world, Lights& lights) {
    constexpr float HEARTH = 49;
    constexpr float BOLT = 19;
    for (const VoxelCue& cue : game.voxel_cues) {
        if (cue.kind == "hearth") add_flame_light(world, cue.x, cue.y, HEARTH, lights);
        if (cue.kind == "bolt") add_flame_light(world, cue.x, cue.y, BOLT, lights);
    }
    for (const Bolt& bolt : game.projectiles) add_flame_light(world, bolt.at.x, bolt.at.y, BOLT, lights);
}

// A script may let the evening come, for this frame.
VoxelStyle style_of(const CartGame& game, const VoxelWorld& world) {
    VoxelStyle style = world.style;
    for (const VoxelCue& cue : game.voxel_cues) {
        if (cue.kind != "dusk") continue;
        const float v = num::clamp(cue.z, 0.0F, 1.0F);
        style.sun = {0.84F - 0.53F * v, 0.73F - 0.4F * v, 0.62F - 0.09F * v};
        style.ambient = {0.46F - 0.13F * v, 0.48F - 0.11F * v, 0.53F - 0.04F * v};
    }
    return style;
}

// --- The picture ---

void turn_camera(const VoxelWorld& world, RenderContext& context) {
    const float yaw = static_cast<float>(world.rotation) * QUARTER + math::PI / 4;
    context.yaw_cos = std::cos(yaw);
    context.yaw_sin = std::sin(yaw);
    context.elev_cos = std::cos(std::asin(context.elev_sin));
}

// Until the first update the camera has no place; the player is shown without taking the choice from that update.
ScreenPoint scroll_of(const CartGame& game, VoxelWorld& world) {
    const bool placed = !std::isnan(world.camera_x);
    if (!placed) look_at(world, game.player.at);
    const ScreenPoint scroll{num::round_to_i32(world.camera_x), num::round_to_i32(world.camera_y)};
    if (!placed) world.forget_camera();
    return scroll;
}

void draw_world(const CartGame& game, VoxelWorld& world, ScreenPoint scroll, Canvas& canvas) {
    Objects objects;
    Lights lights;
    add_windmills(game, world, objects);
    add_player(game, world, objects, lights);
    add_actors(game, world, objects, lights);
    add_lamps(world, lights);
    add_flames(game, world, lights);
    VoxelRenderStats stats;
    voxel::render_frame(stats, world.frame, world.volume, world.views.at(world.rotation), game.clock, scroll.x,
                        scroll.y, {objects.begin(), objects.end()}, {lights.begin(), lights.end()},
                        style_of(game, world), world.palette ? &*world.palette : nullptr, canvas);
}

} // namespace

void draw_frame(CartGame& game, RenderContext& context) {
    VoxelWorld& world = *game.voxel_world;
    if (!world.views.at(world.rotation).cache) stop_program("current view cache");
    turn_camera(world, context);
    const ScreenPoint scroll = scroll_of(game, world);
    draw_world(game, world, scroll, context.frame_colour);
    draw_overlay(game, world, scroll, context.frame_colour);
}

} // namespace voxel_cart

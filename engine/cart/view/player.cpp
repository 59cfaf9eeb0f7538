// The player: a figure whose pose follows what it does, a gondola, or the hero of a survivor run.
#include "engine/cart/view/actors.h"
#include "engine/cart/view/frame.h"

#include "engine/cart/stage/marks.h"
#include "engine/figure/pose.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float ARROW_SECONDS = 3; // an arrow shows who the player is

constexpr std::array<RGB, 3> BATTER_SHIRTS = {{{42, 116, 186}, {105, 72, 168}, {30, 141, 132}}};
constexpr RGB BATTER_STRIPE{245, 235, 192};

// Flickers after a hit, but not while a hero's ability protects it.
bool blinks_out(const CartGame& game) {
    return cart::blinks_out(game) && !(game.survivor_run.ability_time > 0);
}

// --- Pose ---

struct Motion {
    PoseKind kind = PoseKind::Idle;
    float t = 0;
};

float swing_progress(const CartGame& game) {
    return (1 - std::fmin(1.0F, game.player.swing_timer / 0.28F)) * 0.56F + 0.26F;
}

// With the blade held ready.
Motion stance(const CartGame& game) {
    return {PoseKind::Swing, std::fabs(std::sin(3.2F * game.clock)) * 0.09F + 0.04F};
}

Motion player_motion(const CartGame& game) {
    const float walk = game.player.walk.phase / math::TURN;
    const float blend = game.player.walk.blend;
    if (game.record.player.action == PlayerAction::swing) {
        if (game.player.swing_timer > 0) return {PoseKind::Swing, swing_progress(game)};
        if (!(blend > 0.12F)) return stance(game);
    }
    if (game.player.dash_timer > 0)
        return {PoseKind::Roll, (1 - std::fmin(1.0F, game.player.dash_timer / 0.22F)) * 0.85F};
    if (game.player.jump_height > 0.04F) return {PoseKind::Jump, game.player.jump_speed > 0 ? 0.38F : 0.56F};
    if (game.record.mode == CartMode::heist) return {PoseKind::Sneak, blend > 0.1F ? walk : 0};
    if (blend > 0.65F) return {PoseKind::Run, walk};
    if (blend > 0.12F) return {PoseKind::Walk, walk};
    return {PoseKind::Idle, 0.55F * game.clock};
}

void take_arms(FigurePose& pose, const FigurePose& from) {
    using enum FigurePose::Channel;
    for (const size_t channel : {ARM_SWING_R, ARM_SWING_L, ARM_RAISE_R, ARM_RAISE_L, ELBOW_R, ELBOW_L, FOREARM_IN_R,
                                 FOREARM_IN_L}) {
        pose.values[channel] = from.values[channel];
    }
}

FigurePose player_pose(const CartGame& game, float scale) {
    const Motion motion = player_motion(game);
    FigurePose pose = figure::compute_pose(motion.kind, motion.t, scale);
    const bool armed = game.record.player.action == PlayerAction::swing;
    if (armed && motion.kind != PoseKind::Swing) {
        const auto [kind, t] = stance(game);
        take_arms(pose, figure::compute_pose(kind, t, scale));
    }
    pose.values[FigurePose::BASE_Z] = game.player.height + game.player.jump_height;
    const bool lurks = motion.kind == PoseKind::Sneak && !(game.player.walk.blend > 0.1F);
    if (lurks) pose.values[FigurePose::HEAD_YAW] = 0.35F * std::sin(1.4F * game.clock); // looks around
    return pose;
}

FigureColours player_colours(const CartGame& game) {
    FigurePalette palette = game.record.player.palette;
    if (game.record.mode == CartMode::cricket && game.cricket.batting) {
        palette.shirt = BATTER_SHIRTS[std::min<size_t>(game.cricket.batter, 2)];
        palette.stripe = BATTER_STRIPE;
    }
    return figure::colours_of(palette);
}

// --- Blade ---

// Where the blade points: raised behind the player, over the top, low in front.
Vec3 blade_direction(float swing, float facing) {
    float forward = 0, side = 0, up = 0;
    if (swing < 0.3F) {
        const float u = swing / 0.3F;
        forward = -(0.45F + 0.35F * u), side = 0.45F, up = 0.35F + 0.45F * u;
    } else if (swing < 0.6F) {
        const float u = (swing - 0.3F) / 0.3F;
        forward = 1.45F * u - 0.65F, side = 0.35F - 0.35F * u, up = 0.65F - 1.35F * u;
    } else {
        const float u = std::fmin(1.0F, 4 * (swing - 0.6F));
        forward = 0.65F - 0.9F * u, side = -(0.1F + 0.55F * u), up = 1.45F * u - 0.6F;
    }
    const float cos = std::cos(facing), sin = std::sin(facing);
    const Vec3 way{forward * cos - side * sin, forward * sin + side * cos, up};
    return way * (1 / std::fmax(length(way), 0.01F));
}

void draw_blade(const CartGame& game, RenderContext& context, const FigureJoints& joints, float s) {
    const float ready = std::fabs(std::sin(3.2F * game.clock)) * 0.08F + 0.08F;
    const Vec3 way = blade_direction(game.player.swing_timer > 0 ? swing_progress(game) : ready,
                                     game.player.walk.heading);
    const Vec3 hands = mix(joints[joint::RIGHT_HAND], joints[joint::LEFT_HAND], 0.5F);
    const Vec3 guard = hands + way * (0.36F * s);
    cart_render::draw_weapon_grip(context, hands, guard, 0.05F * s, 0.055F * s);
    cart_render::draw_weapon_blade(context, guard, hands + way * (1.28F * s), 0.105F * s, 0.115F * s);
}

float player_scale(const CartGame& game) { return num::clamp(game.record.player.scale * 1.03F, 0.94F, 1.24F); }

void draw_player_figure(const CartGame& game, RenderContext& context) {
    const CartPlayer& player = game.record.player;
    const float s = player_scale(game);
    const float x = game.player.at.x, y = game.player.at.y;
    const FigurePose pose = player_pose(game, s);
    const FigureColours colours = player_colours(game);
    if (auto skin = game.record.skin_at(player.skin)) {
        context.bind_skin(std::move(skin), colours[0], {x, y, pose.values[FigurePose::BASE_Z] + 1.45F * s}, 0.62F * s);
    }
    const FigureJoints joints = figure::draw_figure(context, pose, colours, player.outfit, x, y,
                                                    game.player.walk.heading, game.clock);
    context.unbind_skin();
    if (player.action == PlayerAction::swing) draw_blade(game, context, joints, s);
}

} // namespace

void cart_render::draw_player(const CartGame& game, RenderContext& context) {
    if (!has_player(game) || blinks_out(game)) return;
    if (game.record.mode == CartMode::boat) return modes::draw_gondola(game, context);
    const GroundScope ground(context, game.player.height);
    if (game.record.wave_mode == WaveMode::survivor) {
        roguelike::draw_hero(game, context);
    } else {
        draw_player_figure(game, context);
    }
}

std::optional<Projected> cart_render::player_arrow(const CartGame& game, const RenderContext& context) {
    const bool stands_out = game.record.mode == CartMode::boat || game.record.wave_mode == WaveMode::survivor;
    if (stands_out || !has_player(game) || game.phase != CartPhase::Play || !(game.play_time < ARROW_SECONDS)) {
        return std::nullopt;
    }
    const float height = game.player.height + game.player.jump_height + 1.4F + 2.4F * player_scale(game);
    return context.project(game.player.at.x, game.player.at.y, height);
}

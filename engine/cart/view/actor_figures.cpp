// People among the actors: what they do decides how they stand, and who they are what they wear.
#include "engine/cart/view/actors.h"

#include "engine/base/text.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/figure/held_item.h"
#include "engine/figure/phase.h"
#include "engine/figure/pose.h"
#include "engine/render/figure_body.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float STAND_HEIGHT = 1.5F; // whoever stands higher sits in the championship's stand
constexpr RGB PLAIN_SHIRT{150, 112, 168}; // of a foe whose cart names none

constexpr std::array<RGB, 6> CROWD_SHIRTS = {{
    {214, 108, 78}, {82, 148, 178}, {224, 174, 72}, {142, 108, 176}, {88, 162, 114}, {198, 92, 128},
}};
constexpr std::array<RGB, 6> CLUB_COLOURS = {{
    {245, 77, 102}, {34, 168, 142}, {244, 159, 45}, {167, 74, 188}, {32, 132, 192}, {225, 53, 122},
}};

// --- Clothes ---

RGB crowd_stripe(RGB shirt) {
    const auto lighter = [](uint8_t channel, int more) {
        return static_cast<uint8_t>(std::min<int>(channel, 206) + more);
    };
    return {lighter(shirt.r, 42), lighter(shirt.g, 38), lighter(shirt.b, 32)};
}

FigurePalette clothes(const ActorView& view) {
    const CartEntity& entity = view.entity;
    FigurePalette palette = entity.palette;
    if (view.game.record.skin_at(entity.skin)) {
        palette.stripe = palette.shirt;
    } else if (entity.role == EntityRole::npc && entity.count > 1) {
        palette.shirt = CROWD_SHIRTS[view.index % CROWD_SHIRTS.size()];
        palette.stripe = crowd_stripe(palette.shirt);
    } else if (entity.role == EntityRole::foe && palette.shirt == PLAIN_SHIRT) {
        palette.shirt = entity.color;
        palette.stripe = entity.color;
    }
    return palette;
}

// --- Poses ---

struct Motion {
    PoseKind kind = PoseKind::Idle;
    float t = 0;
};

// From 0 to 1 while a timer of that many seconds runs out.
float elapsed(float timer, float seconds) { return num::clamp(1 - timer / seconds, 0.0F, 1.0F); }

Motion idle(const ActorView& view) {
    return {PoseKind::Idle, 0.48F * view.time + 0.16F * view.actor.phase_angle};
}

Motion unit_motion(const ActorView& view) {
    const Actor& actor = view.actor;
    const float t = view.time;
    if (view.entity.role == EntityRole::unit && view.game.phase == CartPhase::Won) {
        return {PoseKind::Cheer, 0.9F * t + actor.phase_angle};
    }
    if (actor.countdown > 0) {
        return {view.entity.range >= 2 ? PoseKind::DrawBow : PoseKind::Slash,
                0.12F + 0.72F * elapsed(actor.countdown, 0.48F)};
    }
    if (actor.walk_blend > 0.15F) return {PoseKind::Run, actor.walk_phase / math::TURN};
    if (tactics::on_overwatch(view.game, view.index)) {
        return {PoseKind::Charge, 0.25F + 0.12F * std::fabs(std::sin(0.5F * t))};
    }
    return idle(view);
}

bool bowls(const ActorView& view) {
    return view.game.record.mode == CartMode::cricket && view.actor.countdown > 0 &&
           (view.entity.role == EntityRole::foe || text::equal_ignoring_case(view.entity.name, "bowler"));
}

Motion townsfolk_motion(const ActorView& view) {
    const Actor& actor = view.actor;
    if (bowls(view)) return {PoseKind::Bowl, elapsed(actor.countdown, 0.65F)};
    if (view.entity.role == EntityRole::npc && view.game.flash > 0) {
        return {PoseKind::Cheer, 1.1F * view.time + actor.phase_angle};
    }
    if (actor.walk_blend > 0.65F) return {PoseKind::Run, actor.walk_phase / math::TURN};
    if (actor.walk_blend > 0.12F) return {PoseKind::Walk, actor.walk_phase / math::TURN};
    return idle(view);
}

// Now and then a bystander waves, one with the left hand, the next with the right one.
void wave(const ActorView& view, FigurePose& pose) {
    const float pace = 0.35F * static_cast<float>(view.index % 4) + 1.8F;
    const float raised = std::fmax(0.0F, std::sin(pace * view.time + view.actor.phase_angle));
    pose.values[view.index % 2 == 1 ? FigurePose::ARM_SWING_R : FigurePose::ARM_SWING_L] += 0.52F * raised;
}

FigurePose actor_pose(const ActorView& view, float scale) {
    const Motion motion = view.game.tactics ? unit_motion(view) : townsfolk_motion(view);
    FigurePose pose = figure::compute_pose(motion.kind, motion.t, scale);
    if (!view.game.tactics && motion.kind == PoseKind::Idle && view.entity.role == EntityRole::npc) wave(view, pose);
    return pose;
}

// --- Weapons of a battle ---

void draw_weapon(const ActorView& view, const FigureJoints& joints, float scale) {
    const float timer = view.actor.countdown;
    Motion held{PoseKind::Slash, timer > 0 ? 0.15F + 0.65F * elapsed(timer, 0.48F) : 0};
    if (view.entity.range >= 2) {
        held = {PoseKind::DrawBow, timer > 0 ? 0.12F + 0.72F * elapsed(timer, 0.48F) : 0.08F};
    } else if (tactics::on_overwatch(view.game, view.index)) {
        held = {PoseKind::Charge, 0.28F};
    }
    figure::draw_held_item(view.context, held.kind, joints, held.t, view.x, view.y, view.actor.look_angle, scale);
}

// How high the hips of a leg stand that is set a little aside.
float leg_reach(float hip, float knee) {
    constexpr float THIGH_SPREAD = 0.98723F; // cosines
    constexpr float SHIN_SPREAD = 0.99337F;
    return THIGH * std::cos(hip) * THIGH_SPREAD + SHIN * std::cos(hip - std::fmax(knee, 0.0F)) * SHIN_SPREAD;
}

// A person who sits in the stand and cheers; the caller sets the height. Changes the outfit to the club's colours.
FigurePose spectator_pose(uint32_t index, Outfit& outfit, float time, float cheer, float scale) {
    const uint32_t group = index % 6;
    const auto k = static_cast<float>(group);

    // A wave runs along the stand; after a good shot they rise one after another.
    const float u = time + 1.71F * k;
    const float period = 4.1F + 0.41F * k;
    const float since = u - period * std::floor(u / period);
    const float rising = std::sin(std::fmin(2.4F * since, math::PI));
    const float pulse = std::fmax(0.0F, 1 - std::fabs(cheer - (0.36F + 0.107F * k)) / 0.35F);
    const float raised = std::fmax(pulse * (0.72F + 0.28F * std::sin(9 * u)), std::fmax(rising, 0.0F));
    const float cycle = figure::phase_of(0.618F * static_cast<float>(index) + (0.27F + 0.037F * k) * time);
    const float sway = std::sin(math::TURN * cycle);
    const float swell = std::sin(math::PI * cycle);

    FigurePose pose;
    auto& v = pose.values;
    const size_t up = group % 2 == 1 ? 0 : 1; // which arm of each pair
    const size_t down = 1 - up;
    v[FigurePose::ARM_SWING_R + up] = 0.24F + 1.5F * raised;
    v[FigurePose::ARM_RAISE_R + up] = 0.18F + 0.53F * raised;
    v[FigurePose::ELBOW_R + up] = 0.55F + (0.8F + 0.32F * std::sin(10 * u)) * raised;
    v[FigurePose::ARM_SWING_R + down] = 0.12F - 0.07F * sway;
    v[FigurePose::ARM_RAISE_R + down] = 0.18F + 0.07F * sway;
    v[FigurePose::ELBOW_R + down] = 0.48F + 0.44F * (1 + std::cos(1.2F * u));
    v[FigurePose::FOREARM_IN_R] = 0.14F;
    v[FigurePose::FOREARM_IN_L] = 0.14F;

    v[FigurePose::SCALE] = scale;
    v[FigurePose::TORSO_PITCH] = 0.09F + 0.055F * std::sin(1.6F * u);
    v[FigurePose::SIDE_LEAN] = 0.07F * std::sin(2.2F * u);
    v[FigurePose::STRIDE] = 0.2F;
    v[FigurePose::TORSO_YAW] = -0.12F * swell;
    v[FigurePose::PELVIS_YAW] = 0.08F * swell;
    v[FigurePose::HIP_SIDE] = 0.1F * swell;
    v[FigurePose::HEAD_YAW] = 0.28F * std::sin(1.32F * u);
    v[FigurePose::HEAD_PITCH] = -0.07F * sway;

    v[FigurePose::HIP_R] = 0.16F - 0.06F * swell;
    v[FigurePose::HIP_L] = 0.06F * swell - 0.1F;
    v[FigurePose::KNEE_R] = 0.2F + 0.08F * std::fmax(sway, 0.0F);
    v[FigurePose::KNEE_L] = 0.18F + 0.08F * std::fmax(-sway, 0.0F);
    v[FigurePose::SPREAD_R] = 0.16F;
    v[FigurePose::SPREAD_L] = 0.16F;
    const float reach = std::fmax(leg_reach(v[FigurePose::HIP_R], v[FigurePose::KNEE_R]),
                                  leg_reach(v[FigurePose::HIP_L], v[FigurePose::KNEE_L]));
    v[FigurePose::HIP_LIFT] = std::fmax(0.32F, reach) + 0.1F - STANDING_HIP;
    pose.leg_angles = true;

    outfit.accent = CLUB_COLOURS[group];
    if (group % 3 == 0) outfit.hat = HatKind::turban;
    return pose;
}

} // namespace

namespace cart_render {

void draw_actor_figure(const ActorView& view) {
    const Actor& actor = view.actor;
    const bool battle = view.game.tactics.has_value();
    const float scale = battle ? std::fmax(1.04F * view.scale, 0.95F) : std::fmax(view.scale, 0.86F);
    const bool in_the_stand = view.game.record.is_championship() && view.entity.role == EntityRole::npc &&
                              actor.height > STAND_HEIGHT;

    Outfit outfit = view.entity.outfit;
    FigurePose pose = in_the_stand ? spectator_pose(view.index, outfit, view.time, view.game.flash, scale)
                                   : actor_pose(view, scale);
    const float facing = in_the_stand ? std::atan2(-view.y, -view.x) : actor.look_angle;
    pose.values[FigurePose::BASE_Z] = view.base;
    if (view.entity.style == AnimStyle::sway) {
        pose.values[FigurePose::TORSO_PITCH] += 0.14F * std::sin(2.4F * view.time + actor.phase_angle);
    }
    const FigureJoints joints = figure::draw_figure(view.context, pose, figure::colours_of(clothes(view)), outfit,
                                                    view.x, view.y, facing, view.time);
    if (battle) draw_weapon(view, joints, scale);
}

} // namespace cart_render

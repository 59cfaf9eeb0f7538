// The player of a survivor run as the chosen hero. Each has its own way to stand, move, attack and use its ability; most
// are a common motion with the arms held for the hero's weapon.
#include "engine/base/number.h"
#include "engine/cart/roguelike/props.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/view/ring.h"
#include "engine/cart/view/view.h"
#include "engine/figure/outfit.h"
#include "engine/figure/pose.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"

#include <cmath>
#include <utility>

namespace {

using enum FigurePose::Channel;

struct Stance {
    FigurePose pose;
    float facing = 0;
};

// How much of an action is over, from 0 to 1.
float action_progress(float time_left, float duration) {
    return num::clamp(1 - time_left / std::fmax(duration, 0.05F), 0.0F, 1.0F);
}

// --- Abilities ---

FigurePose ability_pose(HeroAbility ability, float passed, float size) {
    switch (ability) {
    case HeroAbility::Roll: return figure::compute_pose(PoseKind::Roll, passed, size);
    case HeroAbility::Charge: {
        FigurePose pose = figure::compute_pose(PoseKind::Charge, 0.35F + 0.35F * passed, size);
        pose.values[TORSO_PITCH] = 0.42F;
        return pose;
    }
    case HeroAbility::Blink: {
        FigurePose pose = figure::compute_pose(PoseKind::Cheer, 0.25F + 0.45F * passed, size);
        pose.values[HIP_LIFT] += 0.24F;
        return pose;
    }
    case HeroAbility::KegHop: break;
    }
    return figure::compute_pose(PoseKind::Jump, 0.24F + 0.56F * passed, size);
}

Stance use_ability(const RogueRun& run, const RogueHero& hero) {
    // The keg's blast throws its owner backward.
    const float ahead = hero.ability == HeroAbility::KegHop ? -1 : 1;
    const auto [x, y] = run.ability_dir;
    return {ability_pose(hero.ability, action_progress(run.ability_time, run.ability_duration), hero.size),
            std::atan2(ahead * y, ahead * x)};
}

// --- Attacks ---

// The other arm strikes.
void mirror_strike(FigurePose& pose) {
    auto& v = pose.values;
    std::swap(v[ARM_SWING_R], v[ARM_SWING_L]);
    std::swap(v[ELBOW_R], v[ELBOW_L]);
    v[SIDE_LEAN] = -v[SIDE_LEAN];
    v[TORSO_YAW] = -v[TORSO_YAW];
}

FigurePose slash(const RogueRun& run, float passed, float size) {
    FigurePose pose = figure::compute_pose(PoseKind::Slash, 0.14F + 0.68F * passed, size);
    if (run.card_stacks[DUAL] != 0 && run.swing_side) mirror_strike(pose);
    return pose;
}

FigurePose cast_spell(float passed, float size) {
    FigurePose pose = figure::compute_pose(PoseKind::Cheer, 0.22F + 0.4F * passed, size);
    const float effort = std::sin(math::PI * passed);
    auto& v = pose.values;
    v[TORSO_PITCH] = -0.14F * effort;
    v[HIP_LIFT] = 0.22F + 0.18F * effort;
    v[HIP_R] = -0.22F;
    v[HIP_L] = -0.34F;
    v[KNEE_R] = 0.34F;
    v[KNEE_L] = 0.46F;
    return pose;
}

FigurePose throw_keg(float passed, float size, float clock) {
    FigurePose pose = figure::compute_pose(PoseKind::Carry, 0.8F * clock, size);
    const float effort = std::sin(math::PI * passed);
    auto& v = pose.values;
    v[TORSO_PITCH] = -0.24F * effort;
    v[ARM_SWING_R] = v[ARM_SWING_L] = 0.72F + 0.38F * effort;
    v[KNEE_R] = v[KNEE_L] = 0.46F + 0.48F * effort;
    return pose;
}

Stance attack(const RogueRun& run, const RogueHero& hero, float clock) {
    const float passed = action_progress(run.swing_time, run.swing_duration);
    const auto pose = [&] {
        switch (hero.ability) {
        case HeroAbility::Roll: return figure::compute_pose(PoseKind::DrawBow, 0.22F + 0.62F * passed, hero.size);
        case HeroAbility::Charge: return slash(run, passed, hero.size);
        case HeroAbility::Blink: return cast_spell(passed, hero.size);
        case HeroAbility::KegHop: break;
        }
        return throw_keg(passed, hero.size, clock);
    };
    return {pose(), run.attack_angle};
}

// --- Moving and standing ---

struct Gait {
    float stride = 0; // cycles of the walk
    float speed = 0;  // 0 standing, 1 full stride
    float clock = 0;
    float size = 1;

    FigurePose moving(PoseKind kind) const { return figure::compute_pose(kind, stride, size); }
    FigurePose standing() const { return figure::compute_pose(PoseKind::Idle, 0.55F * clock, size); }
};

// The bow stays in the left hand.
FigurePose archer(const Gait& gait) {
    const bool running = gait.speed > 0.14F;
    FigurePose pose = running ? gait.moving(PoseKind::Run) : gait.standing();
    auto& v = pose.values;
    v[ARM_SWING_L] = running ? 1.12F : 1.08F;
    v[ARM_RAISE_L] = running ? 0.36F : 0.34F;
    v[ELBOW_L] = running ? 0.34F : 0.38F;
    if (running) return pose;
    v[ARM_SWING_R] = 0.56F;
    v[ELBOW_R] = 1.22F;
    v[FOREARM_IN_R] = 0.32F;
    return pose;
}

// The blade is held up in the right hand, and he leans into his walk.
FigurePose swordsman(const Gait& gait) {
    const bool walking = gait.speed > 0.14F;
    FigurePose pose = walking ? gait.moving(PoseKind::Walk) : gait.standing();
    if (walking) pose.values[TORSO_PITCH] += 0.12F;
    pose.values[ARM_SWING_R] = walking ? 0.78F : 0.68F;
    pose.values[ELBOW_R] = walking ? 1.05F : 0.98F;
    return pose;
}

// She never touches the ground; the faster she is, the more she leans into it.
FigurePose hovering_mage(const Gait& gait) {
    FigurePose pose = gait.standing();
    auto& v = pose.values;
    v[TORSO_PITCH] = 0.18F * gait.speed;
    v[ARM_SWING_R] = 0.85F;
    v[ARM_SWING_L] = 0.55F + 0.18F * std::sin(2.8F * gait.clock);
    v[HIP_LIFT] = 0.24F + 0.08F * std::sin(3.4F * gait.clock);
    v[ARM_RAISE_L] = 0.36F;
    v[ELBOW_R] = 1.15F;
    v[HIP_R] = -0.2F - 0.18F * gait.speed;
    v[HIP_L] = -0.34F - 0.14F * gait.speed;
    v[KNEE_R] = 0.32F + 0.18F * gait.speed;
    v[KNEE_L] = 0.46F + 0.14F * gait.speed;
    return pose;
}

FigurePose keg_carrier(const Gait& gait) {
    if (gait.speed > 0.12F) return gait.moving(PoseKind::Carry);
    FigurePose pose = figure::compute_pose(PoseKind::Carry, 0, gait.size);
    pose.values[SIDE_LEAN] = 0.04F * std::sin(2.2F * gait.clock);
    return pose;
}

Stance move_or_stand(const CartGame& game, const RogueHero& hero) {
    const WalkAnim& walk = game.player.walk;
    const Gait gait = {walk.phase / (2 * math::PI), walk.blend, game.clock, hero.size};
    const auto pose = [&] {
        switch (hero.ability) {
        case HeroAbility::Roll: return archer(gait);
        case HeroAbility::Charge: return swordsman(gait);
        case HeroAbility::Blink: return hovering_mage(gait);
        case HeroAbility::KegHop: break;
        }
        return keg_carrier(gait);
    };
    return {pose(), walk.heading};
}

Stance stance_of(const CartGame& game, const RogueHero& hero) {
    const RogueRun& run = game.survivor_run;
    if (run.ability_time > 0) return use_ability(run, hero);
    if (run.swing_time > 0) return attack(run, hero, game.clock);
    return move_or_stand(game, hero);
}

// --- Effects ---

void draw_dust_trail(const CartGame& game, RenderContext& context) {
    constexpr float RADII[] = {0.14F, 0.11F, 0.08F};
    const auto [dx, dy] = game.survivor_run.ability_dir;
    float behind = 0;
    for (const float radius : RADII) {
        behind += 0.38F;
        context.draw_ball(colour::rgb(228, 220, 202), BallFinish::Solid, game.player.at.x - behind * dx,
                          game.player.at.y - behind * dy, game.player.height + 0.18F, radius);
    }
}

void draw_aura(const CartGame& game, RenderContext& context) {
    const float radius = 0.62F + 0.08F * std::sin(4 * game.clock);
    cart_render::plot_ring(context, {game.player.at.x, game.player.at.y, game.player.height + 0.07F},
                           {12, radius, 2.4F * game.clock, colour::pixel(118, 232, 255)});
}

} // namespace

void roguelike::draw_hero(const CartGame& game, RenderContext& context) {
    const RogueRun& run = game.survivor_run;
    const RogueHero& hero = hero_row(run.hero);
    auto [pose, facing] = stance_of(game, hero);
    pose.values[BASE_Z] = game.player.height + game.player.jump_height;
    const CartPlayer& player = game.record.player;
    const FigureJoints joints = figure::draw_figure(context, pose, figure::colours_of(player.palette), player.outfit,
                                                    game.player.at.x, game.player.at.y, facing, game.clock);

    // Nobody can hold a bow in the middle of a roll.
    const bool tumbling = hero.ability == HeroAbility::Roll && run.ability_time > 0.08F && run.ability_time < 0.34F;
    const bool twin = hero.ability == HeroAbility::Charge && run.card_stacks[DUAL] != 0;
    if (!tumbling) draw_ability_fx(context, hero.ability, twin, joints, facing, hero.size, game.clock, 1);
    if (hero.ability == HeroAbility::Roll && run.ability_time > 0) draw_dust_trail(game, context);
    if (hero.ability == HeroAbility::Blink) draw_aura(game, context);
}

// Steady motions are sums of sines; the others pass through key poses.
#include "engine/figure/pose.h"

#include "engine/base/number.h"
#include "engine/base/vec.h"
#include "engine/figure/phase.h"
#include "engine/figure/pose_keys.h"
#include "engine/render/figure_body.h"
#include "engine/render/math.h"

#include <algorithm>
#include <cmath>

namespace {

using enum FigurePose::Channel;

float positive(float value) { return std::fmax(value, 0.0F); }

FigurePose jointed_pose(float scale) {
    FigurePose pose;
    pose.values[SCALE] = scale;
    pose.values[STRIDE] = 0.2F;
    pose.leg_angles = true;
    return pose;
}

// The height of the hips, against standing upright, at which the longer leg just reaches the ground.
float grounded_lift(const FigurePose& pose) {
    constexpr float SHORTEST_REACH = 0.32F, FOOT = 0.1F;
    const auto& v = pose.values;
    float reach = SHORTEST_REACH;
    for (size_t i = 0; i < 2; ++i) {
        const float hip = v[HIP_R + i], shin = hip - positive(v[KNEE_R + i]), spread = v[SPREAD_R + i];
        reach = std::fmax(reach, THIGH * std::cos(spread) * std::cos(hip) +
                                     SHIN * std::cos(0.72F * spread) * std::cos(shin));
    }
    return reach + FOOT - STANDING_HIP;
}

// --- Motions by formula ---

struct Limbs {
    float arm_swing = 0;
    float arm_raise = 0;
    float elbow = 0;
    float forearm_in = 0;
    float hip = 0;
    float knee = 0;
    float spread = 0;
};

void set_limbs(FigurePose& pose, size_t side, const Limbs& limbs) {
    auto& v = pose.values;
    v[ARM_SWING_R + side] = limbs.arm_swing;
    v[ARM_RAISE_R + side] = limbs.arm_raise;
    v[ELBOW_R + side] = limbs.elbow;
    v[FOREARM_IN_R + side] = limbs.forearm_in;
    v[HIP_R + side] = limbs.hip;
    v[KNEE_R + side] = limbs.knee;
    v[SPREAD_R + side] = limbs.spread;
}

// In every gait the left limbs do half a cycle later what the right ones do: limbs(sine, cosine) of the phase.
template <class LimbsAt>
void set_striding_limbs(FigurePose& pose, float sine, float cosine, LimbsAt limbs) {
    set_limbs(pose, 0, limbs(sine, cosine));
    set_limbs(pose, 1, limbs(-sine, -cosine));
}

// `angle` is the phase as a part of a full turn.
void idle(FigurePose& pose, float angle) {
    auto& v = pose.values;
    const float s = std::sin(angle), h = std::sin(0.5F * angle);
    v[TORSO_PITCH] = 0.05F + 0.055F * s;
    v[SIDE_LEAN] = 0.085F * h;
    v[TORSO_YAW] = -0.12F * h;
    v[PELVIS_YAW] = 0.08F * h;
    v[HIP_SIDE] = 0.1F * h;
    v[HEAD_YAW] = 0.34F * std::sin(angle + 0.6F);
    v[HEAD_PITCH] = -0.07F * s;
    set_limbs(pose, 0, {0.08F + 0.09F * s, 0.18F + 0.07F * s, 0.48F + 0.1F * s, 0.14F,
                        0.16F - 0.06F * h, 0.2F + 0.08F * positive(s), 0.16F});
    set_limbs(pose, 1, {0.12F - 0.07F * s, 0.18F + 0.07F * s, 0.52F - 0.08F * s, 0.14F,
                        -0.1F + 0.06F * h, 0.18F + 0.08F * positive(-s), 0.16F});
    v[HIP_LIFT] = grounded_lift(pose);
}

void walk(FigurePose& pose, float angle) {
    auto& v = pose.values;
    const float s = std::sin(angle);
    v[TORSO_PITCH] = 0.07F + 0.02F * std::cos(2 * angle);
    v[SIDE_LEAN] = 0.045F * s;
    v[TORSO_YAW] = 0.16F * s;
    v[PELVIS_YAW] = -0.11F * s;
    v[HEAD_YAW] = -0.05F * s;
    set_striding_limbs(pose, s, std::cos(angle), [](float sine, float cosine) -> Limbs {
        return {-0.56F * sine, 0.08F, 0.55F + 0.35F * positive(-sine), 0.1F + 0.12F * positive(-sine),
                0.54F * sine, 0.08F + 0.14F * positive(sine) + 1.02F * positive(-cosine), 0.05F};
    });
    v[HIP_LIFT] = grounded_lift(pose);
}

void run(FigurePose& pose, float angle) {
    auto& v = pose.values;
    const float s = std::sin(angle);
    v[TORSO_PITCH] = 0.36F + 0.05F * std::cos(2 * angle);
    v[SIDE_LEAN] = 0.08F * s;
    v[TORSO_YAW] = 0.38F * s;
    v[PELVIS_YAW] = -0.26F * s;
    v[HEAD_PITCH] = -0.22F;
    set_striding_limbs(pose, s, std::cos(angle), [](float sine, float cosine) -> Limbs {
        return {0.15F - 1.05F * sine, 0.14F, 1.48F + 0.32F * positive(-sine), 0.28F + 0.22F * positive(-sine),
                0.16F + 1.02F * sine, 0.22F + 0.2F * positive(-sine) + 1.92F * positive(-cosine), 0.06F};
    });
    const float bounce = std::pow(positive(std::sin(2 * angle - 0.5F)), 1.4F);
    v[HIP_LIFT] = grounded_lift(pose) + 0.24F * bounce;
}

void sneak(FigurePose& pose, float angle) {
    auto& v = pose.values;
    const float s = std::sin(angle);
    v[TORSO_PITCH] = 0.48F + 0.03F * std::sin(2 * angle);
    v[SIDE_LEAN] = -0.09F * s;
    v[TORSO_YAW] = 0.24F * s;
    v[PELVIS_YAW] = -0.18F * s;
    v[HEAD_YAW] = 0.24F * s;
    v[HEAD_PITCH] = -0.34F;
    set_striding_limbs(pose, s, std::cos(angle), [](float sine, float cosine) -> Limbs {
        return {0.45F - 0.32F * sine, 0.3F, 1.35F, 0.28F,
                0.72F + 0.42F * sine, 1.32F + 0.55F * positive(-cosine), 0.2F};
    });
    v[HIP_LIFT] = grounded_lift(pose);
}

void sit(FigurePose& pose, float angle) {
    auto& v = pose.values;
    const float s = std::sin(angle), fidget = std::sin(2 * angle);
    v[TORSO_PITCH] = 0.24F + 0.04F * s;
    v[SIDE_LEAN] = 0.06F * s;
    v[TORSO_YAW] = 0.09F * s;
    v[HEAD_YAW] = 0.26F * std::sin(angle + 0.4F);
    v[HEAD_PITCH] = 0.06F - 0.05F * s;
    set_limbs(pose, 0, {0.76F + 0.08F * fidget, 0.18F, 1.08F + 0.1F * fidget, 0.56F, 1.38F, 1.46F, 0.26F});
    set_limbs(pose, 1, {0.76F - 0.08F * fidget, 0.18F, 1.08F - 0.1F * fidget, 0.56F, 1.28F, 1.28F, 0.22F});
    v[HIP_LIFT] = -0.58F;
}

void carry(FigurePose& pose, float angle) {
    auto& v = pose.values;
    const float s = std::sin(angle), arm_swing = 0.62F + 0.03F * std::sin(2 * angle);
    v[TORSO_PITCH] = -0.06F + 0.03F * std::cos(2 * angle);
    v[SIDE_LEAN] = -0.14F * s;
    v[TORSO_YAW] = -0.05F * s;
    v[PELVIS_YAW] = -0.08F * s;
    v[HIP_SIDE] = -0.07F * s;
    v[HEAD_PITCH] = 0.08F;
    set_striding_limbs(pose, s, std::cos(angle), [=](float sine, float cosine) -> Limbs {
        return {arm_swing, 0.26F, 1.38F, 0.34F,
                0.16F + 0.34F * sine, 0.36F + 0.64F * positive(-cosine), 0.22F};
    });
    v[HIP_LIFT] = grounded_lift(pose);
}

using Motion = void(FigurePose& pose, float angle);

Motion& motion_of(PoseKind kind) {
    switch (kind) {
    case PoseKind::Walk: return walk;
    case PoseKind::Run: return run;
    case PoseKind::Sneak: return sneak;
    case PoseKind::Sit: return sit;
    case PoseKind::Carry: return carry;
    default: return idle;
    }
}

// --- Motions by keys ---

float eased(PoseEase ease, float u) {
    if (ease == PoseEase::Out) return 1 - (1 - u) * (1 - u) * (1 - u);
    if (ease == PoseEase::In) return u * u * u;
    return smoothstep(u);
}

// The roll begins and ends on its feet; between, its keys give the height.
FigurePose roll(float t, float scale) {
    FigurePose pose = figure::sample_pose_keys(figure::pose_keys(PoseKind::Roll), t, scale, false);
    const float phase = figure::phase_of(t);
    const float tumbling = num::clamp((phase - 0.12F) / 0.12F, 0.0F, 1.0F) *
                           num::clamp((0.88F - phase) / 0.12F, 0.0F, 1.0F);
    float& lift = pose.values[HIP_LIFT];
    lift = mix(grounded_lift(pose), lift, tumbling);
    return pose;
}

} // namespace

FigurePose figure::sample_pose_keys(std::span<const PoseKey> keys, float t, float scale, bool grounded) {
    const float phase = phase_of(t);
    const auto next = std::find_if(keys.begin() + 1, keys.end() - 1, [=](const PoseKey& key) {
        return phase <= key.time;
    });
    const PoseKey& from = next[-1];
    const PoseKey& to = *next;
    const float passed = (phase - from.time) / std::fmax(to.time - from.time, 0.0001F);
    const float weight = eased(from.ease, num::clamp(passed, 0.0F, 1.0F));

    FigurePose pose = jointed_pose(scale);
    for (size_t i = 0; i < POSE_KEY_CHANNELS.size(); ++i) {
        pose.values[POSE_KEY_CHANNELS[i]] = mix(from.values[i], to.values[i], weight);
    }
    if (grounded) pose.values[HIP_LIFT] += grounded_lift(pose);
    return pose;
}

FigurePose figure::compute_pose(PoseKind kind, float t, float scale) {
    if (kind == PoseKind::Roll) return roll(t, scale);
    if (const auto keys = pose_keys(kind); !keys.empty()) return sample_pose_keys(keys, t, scale, true);
    FigurePose pose = jointed_pose(scale);
    motion_of(kind)(pose, 2 * math::PI * phase_of(t));
    return pose;
}

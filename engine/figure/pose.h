// How people move: a kind of motion and a moment of it give the pose that the body, its outfit and what it holds are
// drawn in.
#pragma once

#include "engine/render/figure_pose.h"

#include <array>
#include <cstdint>
#include <span>

// The values 7 to 10 stand for nothing.
enum class PoseKind : uint8_t {
    Idle, Walk, Run, Sneak, Jump, Swing, Bowl, // Swing takes both hands
    Slash = 11, DrawBow, Charge, Roll, Sit, Carry, Cheer,
};

// How a motion gathers speed on the way from one key to the next.
enum class PoseEase : uint8_t { Smooth, Out, In };

// One moment of a motion.
struct PoseKey {
    float time = 0; // 0 to 1
    PoseEase ease = PoseEase::Smooth;
    std::array<float, 21> values{}; // of the channels in POSE_KEY_CHANNELS
};

inline constexpr std::array<FigurePose::Channel, 21> POSE_KEY_CHANNELS = {
    FigurePose::TORSO_PITCH, FigurePose::SIDE_LEAN, FigurePose::TORSO_YAW, FigurePose::PELVIS_YAW,
    FigurePose::HEAD_YAW, FigurePose::HEAD_PITCH, FigurePose::ARM_SWING_R, FigurePose::ARM_SWING_L,
    FigurePose::ARM_RAISE_R, FigurePose::ARM_RAISE_L, FigurePose::ELBOW_R, FigurePose::ELBOW_L,
    FigurePose::FOREARM_IN_R, FigurePose::FOREARM_IN_L, FigurePose::HIP_R, FigurePose::HIP_L,
    FigurePose::KNEE_R, FigurePose::KNEE_L, FigurePose::SPREAD_R, FigurePose::SPREAD_L,
    FigurePose::HIP_LIFT,
};

namespace figure {

// One cycle of a motion takes 1 of `t`; only its fraction counts. The pose stands at height 0: the caller sets BASE_Z.
FigurePose compute_pose(PoseKind kind, float t, float scale);

// The same from a table of keys in the order of their times, the first at 0 and the last at 1. Grounded, the longer leg
// reaches the ground and a key's HIP_LIFT is a height above that.
FigurePose sample_pose_keys(std::span<const PoseKey> keys, float t, float scale, bool grounded);

} // namespace figure

// Poses that several set pieces share.
#pragma once

#include "engine/figure/pose.h"

namespace cart_render {

// Standing with bent knees, ready to run. One breath takes 1 of `t`.
inline FigurePose ready_pose(float t, float scale) {
    FigurePose pose = figure::compute_pose(PoseKind::Idle, t, scale);
    pose.values[FigurePose::TORSO_PITCH] += 0.16F;
    pose.values[FigurePose::KNEE_R] += 0.24F;
    pose.values[FigurePose::KNEE_L] += 0.24F;
    return pose;
}

} // namespace cart_render

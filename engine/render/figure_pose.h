// The figure that the render context draws, as values: how it stands, what colours it has, where its joints are.
#pragma once

#include "engine/base/vec.h"

#include <array>
#include <cstddef>
#include <cstdint>

// How a figure stands: lengths in figure units, angles in radians. Left (_L) and right (_R) are the figure's own; the
// left channel of a pair follows the right one.
struct FigurePose {
    enum Channel : size_t {
        BASE_Z, // world height of the feet
        SCALE,  // 0 counts as 1
        CROUCH,
        TORSO_PITCH,
        STRIDE,
        ARM_SWING_R,
        ARM_SWING_L,
        WALK_PHASE,
        WALK_AMOUNT, // 0 to 1
        TORSO_YAW,
        PELVIS_YAW,
        SIDE_LEAN,
        HIP_FORWARD,
        HIP_SIDE,
        HIP_LIFT,
        HEAD_YAW,
        HEAD_PITCH,
        ARM_RAISE_R,
        ARM_RAISE_L,
        ELBOW_R,
        ELBOW_L,
        FOREARM_IN_R,
        FOREARM_IN_L,
        HIP_R,
        HIP_L,
        KNEE_R,
        KNEE_L,
        SPREAD_R,
        SPREAD_L,
        CHANNELS,
    };
    std::array<float, CHANNELS> values{};
    bool leg_angles = false; // the legs follow HIP_R to SPREAD_L instead of the stance or stride
};

// Two stripe colours of the clothes, legs, hair, skin (24 bits each).
using FigureColours = std::array<uint32_t, 5>;

// The joints of a figure that was drawn, in the world.
using FigureJoints = std::array<Vec3, 12>;
namespace joint {
enum : size_t {
    HIP, // between the legs
    RIGHT_SHOULDER, LEFT_SHOULDER,
    HEAD,
    RIGHT_ELBOW, LEFT_ELBOW,
    RIGHT_HAND, LEFT_HAND,
    RIGHT_KNEE, LEFT_KNEE,
    RIGHT_FOOT, LEFT_FOOT,
};
}

// How a figure is built: from its pose to the points of its torso, and from a shoulder or hip and the joint angles to
// points in the world.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/render_context.h"

inline constexpr float STANDING_HIP = 1.28F; // height of the hips of an upright figure
inline constexpr float THIGH = 0.62F;
inline constexpr float SHIN = 0.59F;

// A point in the figure's own directions, before scaling.
struct BodyPoint {
    float forward = 0;
    float side = 0; // to its right
    float up = 0;
};

// Where the figure stands and which way it faces.
struct BodyFrame {
    Vec3 origin;
    float cos = 1; // of the yaw
    float sin = 0;
    float scale = 1;

    Vec3 world(BodyPoint point) const {
        return {
            origin.x + scale * (cos * point.forward - sin * point.side),
            origin.y + scale * (sin * point.forward + cos * point.side),
            origin.z + scale * point.up,
        };
    }
};

BodyFrame figure_frame(const FigurePose& pose, float x, float y, float yaw);

struct BodyTorso {
    BodyPoint hip;
    BodyPoint chest;
    BodyPoint neck;
    BodyPoint head;
};

// `bob` raises all of it.
BodyTorso figure_torso(const FigurePose& pose, float bob);

// How far the hips of a walker rise; 0 for a pose with leg angles or without a walk amount.
float figure_walking_bob(const FigurePose& pose);

struct LegAngles {
    float swing = 0; // forward
    float knee = 0;  // negative counts as 0
    float spread = 0;
};

struct LegJoints {
    Vec3 knee;
    Vec3 foot;
    Vec3 toe;
};

struct ArmAngles {
    float swing = 0; // forward
    float raise = 0; // sideways
    float elbow = 0;
    float twist = 0; // turns the forearm inward
};

struct ArmJoints {
    Vec3 elbow;
    Vec3 hand;
};

// `side` is +1 for the right limb and -1 for the left one.
LegJoints figure_leg_pose(float side, const LegAngles& leg, BodyPoint hip, const BodyFrame& body);
ArmJoints figure_arm_pose(float side, const ArmAngles& arm, BodyPoint shoulder, const BodyFrame& body,
                          float shoulder_turn, float side_bend);

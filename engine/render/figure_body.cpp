// A small person made of chains of balls. The pose gives the hips, the torso stands on them, the legs reach from the
// hips to the ground and the arms hang from the shoulders.
#include "engine/render/figure_body.h"

#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

#include <cmath>

namespace {

using enum FigurePose::Channel;

enum ColourEntry : size_t { STRIPE_ODD, STRIPE_EVEN, LEGS, HAIR, SKIN };

constexpr uint32_t SHOES = colour::rgb(226, 222, 212);

// Right and left, in the order in which every pair is stored.
constexpr float SIDES[] = {1, -1};

constexpr float ANKLE_BELOW_FOOT = 0.03F;
constexpr float SHOE_LENGTH = 0.15F;

// --- Gait ---

struct Gait {
    float walk = 0;  // 0 standing to 1 walking
    float shift = 0; // length of a step that answers the arms; positive puts the right foot forward
    float bob = 0;   // of the hips
};

Gait gait_of(const FigurePose& pose) {
    if (pose.leg_angles) return {};
    const auto& v = pose.values;
    Gait gait;
    gait.walk = num::clamp(v[WALK_AMOUNT], 0.0F, 1.0F);
    float swing = v[ARM_SWING_L] - v[ARM_SWING_R];
    if (std::fabs(swing) > 0.09F && std::fabs(v[ARM_SWING_L] + v[ARM_SWING_R]) < 1.2F)
        gait.shift = num::clamp(0.55F * swing, -0.48F, 0.48F);
    gait.bob = gait.walk > 0 ? figure_walking_bob(pose) : 0.08F * std::fabs(gait.shift);
    return gait;
}

struct Leg {
    Vec3 knee;
    Vec3 foot;
    Vec3 ankle;
    Vec3 toe;
};

Leg planted_leg(const BodyFrame& body, BodyPoint knee, BodyPoint foot, float lift) {
    constexpr float SOLE = 0.06F;
    BodyPoint ankle = {foot.forward, foot.side, foot.up - ANKLE_BELOW_FOOT};
    BodyPoint toe = {foot.forward + SHOE_LENGTH, foot.side, SOLE + lift};
    return {body.world(knee), body.world(foot), body.world(ankle), body.world(toe)};
}

// A leg of a figure on the move.
Leg striding_leg(const FigurePose& pose, float side, float forward, float lift, float knee_forward,
                 const BodyFrame& body) {
    BodyPoint knee = {knee_forward, side * 0.21F, 0.68F - 0.1F * pose.values[CROUCH] + 0.5F * lift};
    return planted_leg(body, knee, {forward, side * 0.2F, 0.11F + lift}, lift);
}

Leg walking_leg(const FigurePose& pose, const Gait& gait, float side, const BodyFrame& body) {
    const auto& v = pose.values;
    float standing = (1 - gait.walk) * (side > 0 ? 2.0F : -1.2F) * v[STRIDE];
    float forward = standing + side * 0.5F * gait.walk * std::sin(v[WALK_PHASE]);
    float lift = 0.26F * gait.walk * std::fmax(side * std::cos(v[WALK_PHASE]), 0.0F);
    return striding_leg(pose, side, forward, lift, 0.5F * forward + 0.1F + 0.55F * lift, body);
}

Leg stepping_leg(const FigurePose& pose, const Gait& gait, float side, const BodyFrame& body) {
    float forward = 1.15F * side * gait.shift;
    float lift = 0.28F * std::fmax(side * gait.shift, 0.0F);
    return striding_leg(pose, side, forward, lift, 0.55F * forward + 0.14F + 0.35F * lift, body);
}

Leg standing_leg(const FigurePose& pose, float side, const BodyFrame& body) {
    float crouch = pose.values[CROUCH], stride = pose.values[STRIDE];
    if (side > 0) {
        return planted_leg(body, {0.34F * crouch + 1.2F * stride, 0.22F, 0.68F - 0.1F * crouch},
                           {2 * stride, 0.2F, 0.12F}, 0);
    }
    return planted_leg(body, {0.12F * crouch - 0.4F * stride, -0.22F, 0.72F - 0.08F * crouch},
                       {-1.2F * stride, -0.2F, 0.12F}, 0);
}

Leg leg_of(const FigurePose& pose, const Gait& gait, size_t i, BodyPoint hip, const BodyFrame& body) {
    float side = SIDES[i];
    if (pose.leg_angles) {
        const auto& v = pose.values;
        LegJoints leg = figure_leg_pose(side, {v[HIP_R + i], v[KNEE_R + i], v[SPREAD_R + i]}, hip, body);
        return {leg.knee, leg.foot, leg.foot, leg.toe};
    }
    if (gait.walk > 0) return walking_leg(pose, gait, side, body);
    if (gait.shift != 0) return stepping_leg(pose, gait, side, body);
    return standing_leg(pose, side, body);
}

// --- Torso ---

// A point `reach` to one side of the centre, on a line turned about the vertical.
BodyPoint beside(BodyPoint centre, float reach, float turn) {
    return {centre.forward - reach * std::sin(turn), centre.side + reach * std::cos(turn), centre.up};
}

// --- Painting ---

struct BodyPainter {
    RenderContext& context;
    const FigureColours& colours;
    float scale;

    template <class ColourAt>
    void segment(ColourAt colour_at, Vec3 start, Vec3 end, float start_radius, float end_radius) {
        draw_shadowed_chain(context, colour_at, start, end, scale * start_radius, scale * end_radius);
    }

    void plain(uint32_t colour, Vec3 start, Vec3 end, float start_radius, float end_radius) {
        segment([=](float) { return colour; }, start, end, start_radius, end_radius);
    }

    void striped(Vec3 start, Vec3 end, float start_radius, float end_radius) {
        auto stripe = [&](float height) {
            bool odd = (num::to_i64(std::floor(3.2F * height)) & 1) != 0;
            return colours[odd ? STRIPE_ODD : STRIPE_EVEN];
        };
        segment(stripe, start, end, start_radius, end_radius);
    }

    void ball(uint32_t colour, Vec3 centre, float radius) {
        context.draw_ball(colour, BallFinish::Solid, centre.x, centre.y, centre.z, scale * radius);
    }
};

void paint_leg(BodyPainter& painter, Vec3 hip, const Leg& leg) {
    painter.plain(painter.colours[LEGS], hip, leg.knee, 0.17F, 0.13F);
    painter.plain(painter.colours[LEGS], leg.knee, leg.ankle, 0.13F, 0.1F);
    painter.plain(SHOES, leg.ankle, leg.toe, 0.1F, 0.09F);
}

void paint_head(BodyPainter& painter, Vec3 neck, Vec3 head, float facing) {
    painter.plain(painter.colours[SKIN], neck, head, 0.11F, 0.12F);
    painter.ball(painter.colours[SKIN], head, 0.24F);
    float k = painter.scale;
    Vec3 hair = head + Vec3{-0.06F * std::cos(facing), -0.06F * std::sin(facing), 0.08F} * k;
    painter.ball(painter.colours[HAIR], hair, 0.205F);
}

void paint_arm(BodyPainter& painter, Vec3 shoulder, const ArmJoints& arm) {
    painter.striped(shoulder, arm.elbow, 0.12F, 0.1F);
    painter.plain(painter.colours[SKIN], arm.elbow, arm.hand, 0.09F, 0.08F);
}

// --- Arms ---

constexpr float UPPER_ARM = 0.46F;

bool is_zero(float angle) { return std::fabs(angle) < 0.0001F; }

// An arm at rest, close to the body and slightly bent.
ArmJoints hanging_arm(float side, float swing, BodyPoint shoulder, const BodyFrame& body) {
    struct Hang { float elbow_side, hand_side, reach, bend; };
    constexpr Hang RIGHT = {0.4F, 0.42F, 0.95F, 0.18F};
    constexpr Hang LEFT = {-0.42F, -0.43F, 0.9F, 0.2F};
    const Hang& hang = side > 0 ? RIGHT : LEFT;
    float chest = shoulder.side - 0.36F * side;
    BodyPoint elbow = {shoulder.forward + UPPER_ARM * std::sin(swing), chest + hang.elbow_side,
                       shoulder.up - UPPER_ARM * std::cos(swing)};
    BodyPoint hand = {shoulder.forward + hang.reach * std::sin(swing + hang.bend), chest + hang.hand_side,
                      shoulder.up - hang.reach * std::cos(swing + hang.bend)};
    return {body.world(elbow), body.world(hand)};
}

} // namespace

BodyFrame figure_frame(const FigurePose& pose, float x, float y, float yaw) {
    const auto& v = pose.values;
    return {{x, y, v[BASE_Z]}, std::cos(yaw), std::sin(yaw), v[SCALE] == 0 ? 1 : v[SCALE]};
}

BodyTorso figure_torso(const FigurePose& pose, float bob) {
    const auto& v = pose.values;
    float lean = v[TORSO_PITCH], bend = v[SIDE_LEAN], nod = v[TORSO_PITCH] + v[HEAD_PITCH];
    BodyTorso torso;
    torso.hip = {v[HIP_FORWARD] - 0.15F * v[CROUCH], v[HIP_SIDE], STANDING_HIP - 0.4F * v[CROUCH] + bob + v[HIP_LIFT]};
    torso.chest = {
        torso.hip.forward + 0.95F * std::sin(lean),
        torso.hip.side + 0.95F * std::sin(bend),
        torso.hip.up + 0.95F * std::cos(lean) * std::cos(bend),
    };
    torso.neck = torso.chest;
    torso.neck.up += 0.08F * std::cos(lean);
    torso.head = {
        torso.chest.forward + 0.32F * std::sin(nod),
        torso.chest.side + 0.24F * std::sin(bend),
        torso.neck.up + 0.28F * std::cos(nod),
    };
    return torso;
}

float figure_walking_bob(const FigurePose& pose) {
    const float walk = num::clamp(pose.values[WALK_AMOUNT], 0.0F, 1.0F);
    if (pose.leg_angles || !(walk > 0)) return 0;
    return walk * (0.03F - 0.07F * std::fabs(std::sin(pose.values[WALK_PHASE])));
}

LegJoints figure_leg_pose(float side, const LegAngles& leg, BodyPoint hip, const BodyFrame& body) {
    constexpr float LOWEST_FOOT = 0.07F;
    float shin_swing = leg.swing - std::fmax(leg.knee, 0.0F);
    float shin_spread = 0.72F * leg.spread;
    BodyPoint knee = {
        hip.forward + THIGH * std::cos(leg.spread) * std::sin(leg.swing),
        hip.side + side * THIGH * std::sin(leg.spread),
        hip.up - THIGH * std::cos(leg.spread) * std::cos(leg.swing),
    };
    BodyPoint foot = {
        knee.forward + SHIN * std::cos(shin_spread) * std::sin(shin_swing),
        knee.side + side * SHIN * std::sin(shin_spread),
        std::fmax(knee.up - SHIN * std::cos(shin_spread) * std::cos(shin_swing), LOWEST_FOOT),
    };
    // A foot off the ground follows the shin a little.
    float pitch = foot.up > 0.16F ? num::clamp(0.45F * shin_swing, -0.65F, 0.75F) : 0;
    BodyPoint toe = {foot.forward + SHOE_LENGTH * std::cos(pitch), foot.side, foot.up + SHOE_LENGTH * std::sin(pitch)};
    return {body.world(knee), body.world(foot), body.world(toe)};
}

ArmJoints figure_arm_pose(float side, const ArmAngles& arm, BodyPoint shoulder, const BodyFrame& body,
                          float shoulder_turn, float side_bend) {
    constexpr float FOREARM = 0.48F;
    if (is_zero(arm.raise) && is_zero(arm.elbow) && is_zero(arm.twist) && is_zero(shoulder_turn) &&
        is_zero(side_bend)) {
        return hanging_arm(side, arm.swing, shoulder, body);
    }
    float turn_cos = std::cos(shoulder_turn), turn_sin = std::sin(shoulder_turn);
    auto reach = [&](BodyPoint from, float length, float swing, float raise) -> BodyPoint {
        float forward = std::sin(swing) * std::cos(raise);
        float sideways = side * std::sin(raise);
        return {from.forward + length * (forward * turn_cos - sideways * turn_sin),
                from.side + length * (sideways * turn_cos + forward * turn_sin),
                from.up - length * std::cos(raise) * std::cos(swing)};
    };
    float elbow_bend = arm.elbow == 0 ? 0.18F : arm.elbow;
    BodyPoint elbow = reach(shoulder, UPPER_ARM, arm.swing, arm.raise + 0.08F);
    BodyPoint hand = reach(elbow, FOREARM, arm.swing + elbow_bend, 0.45F * arm.raise - arm.twist);
    return {body.world(elbow), body.world(hand)};
}

FigureJoints RenderContext::draw_figure(const FigurePose& pose, const FigureColours& colours, float x, float y,
                                        float yaw) {
    const auto& v = pose.values;
    BodyFrame body = figure_frame(pose, x, y, yaw);
    BodyPainter painter = {*this, colours, body.scale};
    Gait gait = gait_of(pose);
    BodyTorso torso = figure_torso(pose, gait.bob);
    FigureJoints joints;
    joints[0] = body.world(torso.hip);
    joints[3] = body.world(torso.head);

    for (size_t i = 0; i < 2; ++i) {
        BodyPoint hip = beside(torso.hip, SIDES[i] * 0.15F, v[PELVIS_YAW]);
        Leg leg = leg_of(pose, gait, i, hip, body);
        paint_leg(painter, body.world(hip), leg);
        joints[8 + i] = leg.knee;
        joints[10 + i] = leg.foot;
    }

    Vec3 neck = body.world(torso.neck);
    painter.striped(joints[0], neck, 0.3F, 0.32F);
    paint_head(painter, neck, joints[3], yaw + v[HEAD_YAW]);

    BodyPoint shoulders[2];
    for (size_t i = 0; i < 2; ++i) {
        shoulders[i] = beside(torso.chest, SIDES[i] * 0.36F, v[TORSO_YAW]);
        shoulders[i].up += -0.03F - SIDES[i] * 0.198F * std::sin(v[SIDE_LEAN]);
        joints[1 + i] = body.world(shoulders[i]);
    }
    if (std::fabs(v[TORSO_YAW]) > 0.05F || std::fabs(v[SIDE_LEAN]) > 0.05F)
        painter.striped(joints[1], joints[2], 0.14F, 0.14F);
    for (size_t i = 0; i < 2; ++i) {
        ArmJoints arm = figure_arm_pose(SIDES[i],
                                        {v[ARM_SWING_R + i], v[ARM_RAISE_R + i], v[ELBOW_R + i], v[FOREARM_IN_R + i]},
                                        shoulders[i], body, v[TORSO_YAW], v[SIDE_LEAN]);
        paint_arm(painter, joints[1 + i], arm);
        joints[4 + i] = arm.elbow;
        joints[6 + i] = arm.hand;
    }
    return joints;
}

/*
 * Checks poses both as channel values and as joints. Values come from compute_pose for the ready
 * kinds, or from sample_pose_keys for short lists of keys made here, which show easing and hip
 * height apart from a real motion. Where the body matters, joints_of draws the pose, so channels
 * and skeleton are tested together.
 */
#include "engine/figure/pose.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using enum FigurePose::Channel;

constexpr PoseKind KINDS[] = {PoseKind::Idle,    PoseKind::Walk,   PoseKind::Run,  PoseKind::Sneak, PoseKind::Jump,
                              PoseKind::Swing,   PoseKind::Bowl,   PoseKind::Slash, PoseKind::DrawBow,
                              PoseKind::Charge,  PoseKind::Roll,   PoseKind::Sit,  PoseKind::Carry, PoseKind::Cheer};

FigureJoints joints_of(const FigurePose& pose) {
    static RenderContext context(60, 0, 0);
    return context.draw_figure(pose, {}, 0, 0, 0);
}

float lower_foot(const FigurePose& pose) {
    const FigureJoints joints = joints_of(pose);
    return std::fmin(joints[joint::RIGHT_FOOT].z, joints[joint::LEFT_FOOT].z);
}

PoseKey key(float time, PoseEase ease, std::initializer_list<std::pair<FigurePose::Channel, float>> values) {
    PoseKey key = {time, ease, {}};
    for (auto [channel, value] : values) {
        // A key holds its values in the order of POSE_KEY_CHANNELS, not by channel number, so the
        // channel must be in that list. Channels that aren't named stay 0.
        key.values[std::ranges::find(POSE_KEY_CHANNELS, channel) - POSE_KEY_CHANNELS.begin()] = value;
    }
    return key;
}

} // namespace

TEST(FigurePose, GivesTheChannelsOfItsMoment) {
    struct Case { PoseKind kind; float t; FigurePose::Channel channel; float value; };
    constexpr Case CASES[] = {
        {PoseKind::Idle, 0, TORSO_PITCH, 0.05F},     {PoseKind::Idle, 0, HIP_L, -0.1F},
        {PoseKind::Idle, 0, HIP_LIFT, 0.0099F},      {PoseKind::Walk, 0.25F, HIP_R, 0.54F},
        {PoseKind::Walk, 0.25F, HIP_L, -0.54F},      {PoseKind::Walk, 0.25F, KNEE_R, 0.22F},
        {PoseKind::Walk, 0.25F, KNEE_L, 0.08F},      {PoseKind::Walk, 0.25F, ARM_SWING_L, 0.56F},
        {PoseKind::Walk, 0.25F, ELBOW_L, 0.9F},      {PoseKind::Walk, 0.25F, HIP_LIFT, -0.0892F},
        {PoseKind::Run, 0.5F, KNEE_R, 2.14F},        {PoseKind::Carry, 0.75F, HIP_SIDE, 0.07F},
        {PoseKind::Sneak, 0.25F, HIP_L, 0.3F},       {PoseKind::Sit, 0.3F, HIP_LIFT, -0.58F},
        {PoseKind::Slash, 0.28F, ARM_SWING_R, 2.48F}, {PoseKind::DrawBow, 0.56F, ELBOW_R, 2.34F},
        {PoseKind::Roll, 0.46F, HIP_LIFT, -0.14F},   {PoseKind::Cheer, 0.74F, SPREAD_L, 0.2F},
    };
    for (const Case& c : CASES) {
        EXPECT_NEAR(figure::compute_pose(c.kind, c.t, 1).values[c.channel], c.value, 0.0001F)
            << "kind " << int(c.kind) << ", channel " << c.channel;
    }
    EXPECT_EQ(figure::compute_pose(PoseKind::Run, 0, 0).values[SCALE], 0);
    EXPECT_TRUE(figure::compute_pose(PoseKind::Run, 0, 0).leg_angles);
}

TEST(FigurePose, RepeatsWithoutAJump) {
    for (PoseKind kind : KINDS) {
        const auto at = [&](float t) { return figure::compute_pose(kind, t, 1).values; };
        EXPECT_EQ(at(3.25F), at(0.25F));
        EXPECT_EQ(at(-0.75F), at(0.25F));
        // -1e-9 less its floor is 1 - 1e-9, which rounds to 1 in a float and must still count as
        // 0. NaN and infinity have no fraction and give the start too.
        for (float start : {1.0F, -1e-9F, NAN, INFINITY}) EXPECT_EQ(at(start), at(0)) << start;
        const FigureJoints first = joints_of(figure::compute_pose(kind, 0, 1));
        const FigureJoints last = joints_of(figure::compute_pose(kind, 0.9999F, 1));
        for (size_t i = 0; i < first.size(); ++i) {
            EXPECT_LT(length(last[i] - first[i]), 0.01F) << "kind " << int(kind) << ", joint " << i;
        }
    }
}

TEST(FigurePose, KeepsAFootOnTheGround) {
    for (PoseKind kind : {PoseKind::Idle, PoseKind::Walk, PoseKind::Sneak, PoseKind::Carry, PoseKind::Swing,
                          PoseKind::Slash, PoseKind::DrawBow, PoseKind::Charge}) {
        for (float t = 0; t < 1; t += 0.05F) {
            const float height = lower_foot(figure::compute_pose(kind, t, 1));
            // The joint of a standing foot is 0.1 above the ground, not on it.
            EXPECT_NEAR(height, 0.1F, 0.001F) << "kind " << int(kind) << " at " << t;
        }
    }
    EXPECT_GT(lower_foot(figure::compute_pose(PoseKind::Jump, 0.5F, 1)), 1);
    EXPECT_NEAR(lower_foot(figure::compute_pose(PoseKind::Roll, 0.05F, 1)), 0.1F, 0.001F);
}

TEST(FigurePose, EasesFromKeyToKey) {
    const PoseKey keys[] = {
        key(0, PoseEase::Smooth, {{HEAD_YAW, 0}}), key(0.2F, PoseEase::Out, {{HEAD_YAW, 1}}),
        key(0.4F, PoseEase::In, {{HEAD_YAW, 2}}), key(1, PoseEase::Smooth, {{HEAD_YAW, 3}}),
    };
    // The key where a stretch begins sets its easing. 0.05 is a quarter of the way to 0.2, and
    // Smooth gives 3 * 0.25^2 - 2 * 0.25^3 = 0.15625. 0.3 is halfway, where Out gives 1 - 0.5^3 =
    // 0.875 on top of 1. 0.7 is halfway too, where In gives 0.5^3 = 0.125 on top of 2.
    const std::pair<float, float> cases[] = {{0.05F, 0.15625F}, {0.2F, 1}, {0.3F, 1.875F}, {0.7F, 2.125F}};
    for (auto [t, yaw] : cases) {
        EXPECT_NEAR(figure::sample_pose_keys(keys, t, 1, false).values[HEAD_YAW], yaw, 0.0001F) << t;
    }
}

TEST(FigurePose, StandsOnTheLongerLeg) {
    // Two equal keys at 0 and 1 hold the pose still, so the easing plays no part in the height.
    const auto lift = [](PoseKey pose) {
        PoseKey end = pose;
        end.time = 1;
        return figure::sample_pose_keys(std::array{pose, end}, 0.5F, 1, true).values[HIP_LIFT];
    };
    // A straight leg reaches 0.62 + 0.59 + 0.1 = 1.31, which puts the hips 0.03 above 1.28.
    const float straight = 0.62F + 0.59F + 0.1F - 1.28F;
    EXPECT_NEAR(lift(key(0, PoseEase::Smooth, {{HIP_R, 1.5F}})), straight, 0.0001F);
    EXPECT_NEAR(lift(key(0, PoseEase::Smooth, {{HIP_R, 1.5F}, {KNEE_L, -1}})), straight, 0.0001F) << "straight";
    EXPECT_NEAR(lift(key(0, PoseEase::Smooth, {{HIP_LIFT, 0.5F}})), straight + 0.5F, 0.0001F);
    // Legs at an angle of 2 would give 1.21 * cos(2) + 0.1 - 1.28, about -1.68, so the limit of
    // -0.86 takes over.
    EXPECT_NEAR(lift(key(0, PoseEase::Smooth, {{HIP_R, 2}, {HIP_L, 2}})), -0.86F, 0.0001F) << "no lower than this";
}

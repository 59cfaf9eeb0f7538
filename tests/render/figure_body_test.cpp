#include "engine/render/figure_body.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr FigureColours COLOURS = {0x3E48BC, 0xC2DAE8, 0x5C4A44, 0x222A38, 0x9ABAE8};
constexpr float QUARTER_TURN = 1.5707964F;

using Values = std::initializer_list<std::pair<FigurePose::Channel, float>>;

FigurePose pose_of(Values values) {
    FigurePose pose;
    for (auto [channel, value] : values) pose.values[channel] = value;
    return pose;
}

struct Drawn {
    RenderContext context{60, 0, 0};
    FigureJoints joints;
};

Drawn draw(const FigurePose& pose, float yaw = 0) {
    Drawn drawn;
    drawn.joints = drawn.context.draw_figure(pose, COLOURS, 0, 0, yaw);
    return drawn;
}

void expect_near(Vec3 point, Vec3 expected, const char* what) {
    EXPECT_LT(length(point - expected), 0.002F) << what << ": " << point.x << ", " << point.y << ", " << point.z;
}

} // namespace

TEST(Figure, StandsUprightWithHangingArms) {
    FigureJoints joints = draw(pose_of({{FigurePose::STRIDE, 0.1F}})).joints;
    expect_near(joints[0], {0, 0, 1.28F}, "hip");
    expect_near(joints[1], {0, 0.36F, 2.2F}, "left shoulder");
    expect_near(joints[3], {0, 0, 2.59F}, "head");
    expect_near(joints[4], {0, 0.4F, 1.74F}, "left elbow");
    expect_near(joints[7], {0.1788F, -0.43F, 1.3179F}, "right hand");
    expect_near(joints[8], {0.12F, 0.22F, 0.68F}, "left knee");
    expect_near(joints[10], {0.2F, 0.2F, 0.12F}, "right foot");
    expect_near(joints[11], {-0.12F, -0.2F, 0.12F}, "left foot");
}

TEST(Figure, FacesItsYawAtItsScaleAndHeight) {
    FigurePose pose = pose_of({{FigurePose::BASE_Z, 1}, {FigurePose::SCALE, 0.5F}, {FigurePose::STRIDE, 0.1F}});
    FigureJoints joints = draw(pose, QUARTER_TURN).joints;
    expect_near(joints[10], {-0.1F, 0.1F, 1.06F}, "right foot");
    expect_near(joints[3], {0, 0, 2.295F}, "head");
}

TEST(Figure, WalksOnlyWithAWalkAmount) {
    RenderContext context(60, 0, 0);
    auto right_foot = [&](float amount, float phase) {
        FigurePose pose = pose_of({{FigurePose::WALK_AMOUNT, amount}, {FigurePose::WALK_PHASE, phase}});
        return context.draw_figure(pose, COLOURS, 0, 0, 0)[10];
    };
    expect_near(right_foot(0, 1), right_foot(0, 0), "standing");
    expect_near(right_foot(-3, 1), right_foot(0, 0), "standing, whatever is below 0");
    expect_near(right_foot(1, 1), {0.4207F, 0.2F, 0.2505F}, "walking");
    expect_near(right_foot(5, 1), right_foot(1, 1), "walking, whatever is above 1");
    FigurePose pose = pose_of({{FigurePose::WALK_AMOUNT, 1}, {FigurePose::WALK_PHASE, 0}});
    expect_near(draw(pose).joints[10], {0, 0.2F, 0.37F}, "lifted right foot");
    expect_near(draw(pose).joints[11], {0, -0.2F, 0.11F}, "planted left foot");
}

TEST(Figure, StepsWithItsArms) {
    FigurePose pose = pose_of({{FigurePose::ARM_SWING_R, -0.3F}, {FigurePose::ARM_SWING_L, 0.3F}});
    FigureJoints joints = draw(pose).joints; // a shift of 0.33
    expect_near(joints[10], {0.3795F, 0.2F, 0.2024F}, "right foot");
    expect_near(joints[11], {-0.3795F, -0.2F, 0.11F}, "left foot");
    pose.leg_angles = true;
    expect_near(draw(pose).joints[10], {0, 0.15F, 0.07F}, "foot of a straight leg");
}

TEST(Figure, BendsItsLegsByTheirAngles) {
    LegJoints leg = figure_leg_pose(1, {QUARTER_TURN, QUARTER_TURN, 0}, {0, 0.15F, 1.28F}, {});
    expect_near(leg.knee, {0.62F, 0.15F, 1.28F}, "knee");
    expect_near(leg.foot, {0.62F, 0.15F, 0.69F}, "foot");
    expect_near(leg.toe, {0.77F, 0.15F, 0.69F}, "toe");
    leg = figure_leg_pose(-1, {0, -1, 0.5F}, {0, -0.15F, 1.5F}, {});
    expect_near(leg.foot, {0, -0.6552F, 0.4048F}, "foot of a spread leg; knees don't bend forward");
}

TEST(Figure, ArmsHangUntilAnyJointIsBent) {
    BodyPoint shoulder = {0, 0.36F, 2.2F};
    expect_near(figure_arm_pose(1, {}, shoulder, {}, 0, 0).elbow, {0, 0.4F, 1.74F}, "hanging");
    expect_near(figure_arm_pose(1, {.raise = 0.0002F}, shoulder, {}, 0, 0).elbow, {0, 0.3969F, 1.7415F}, "jointed");
    ArmJoints arm = figure_arm_pose(-1, {.swing = QUARTER_TURN, .raise = -0.08F}, {0, -0.36F, 2.2F}, {}, 0, 0);
    expect_near(arm.elbow, {0.46F, -0.36F, 2.2F}, "stretched forward");
    expect_near(arm.hand, {0.9320F, -0.3427F, 2.2859F}, "a straight elbow still bends a little");
}

TEST(Figure, EveryLimbCastsOneShadow) {
    EXPECT_EQ(draw({}).context.capsule_shadows.size(), 12U);
    Drawn turned = draw(pose_of({{FigurePose::TORSO_YAW, 0.2F}})); // its shoulders are drawn too
    EXPECT_EQ(turned.context.capsule_shadows.size(), 13U);
    turned.context.draw_figure({}, COLOURS, 0, 0, 0);
    EXPECT_EQ(turned.context.capsule_shadows.size(), 25U);
}

TEST(Figure, WildPosesEnd) {
    for (float wild : {1e9F, INFINITY, NAN}) draw(pose_of({{FigurePose::CROUCH, wild}, {FigurePose::STRIDE, wild}}));
}

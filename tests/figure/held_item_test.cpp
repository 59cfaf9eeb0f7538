/*
 * Draws held items into small pictures and checks when effects appear, how far an arrow flies and
 * how a weapon grows. The joints of reaching() are fixed numbers, so the expected distances don't
 * depend on any pose. Colours are searched for in the pixels, sizes are read from the capsule
 * shadows that the same drawing leaves.
 */
#include "engine/figure/held_item.h"

#include "engine/render/colour.h"
#include "engine/render/ramps.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t ARC = colour::rgb(196, 224, 250);
constexpr uint32_t FLYING_ARROW = colour::rgb(244, 226, 174);
constexpr uint32_t FLASH = colour::rgb(255, 232, 118);

// Stretched out to the front, hands at a height of 2.
FigureJoints reaching() {
    FigureJoints joints;
    joints[joint::RIGHT_ELBOW] = {0, 0.4F, 2};
    joints[joint::RIGHT_HAND] = {0.5F, 0.4F, 2};
    joints[joint::LEFT_HAND] = {0.5F, -0.4F, 2};
    return joints;
}

RenderContext drawn(PoseKind kind, float t, float scale = 1) {
    RenderContext context(60, 0, 0);
    context.zoom = 30;
    figure::draw_held_item(context, kind, reaching(), t, 0, 0, 0, scale);
    return context;
}

// How far to the front the colour begins; nothing when it isn't there.
std::optional<float> nearest(const RenderContext& context, uint32_t colour) {
    const Ramp ramp = shade_ramp(colour);
    std::optional<float> x;
    for (const DrawnPixel& pixel : drawn_pixels(context)) {
        // 100 stands for nothing found yet, farther than anything drawn here.
        if (std::ranges::count(ramp, pixel.colour)) x = std::min(x.value_or(100), pixel.world.x);
    }
    return x;
}

} // namespace

TEST(HeldItem, ShowsItsEffectAtItsMoment) {
    struct Case { PoseKind kind; uint32_t colour; float t; bool shown; };
    // 1.45 is the moment 0.45 of the next round, so time has to wrap.
    constexpr Case CASES[] = {
        {PoseKind::Slash, ARC, 0.33F, false},          {PoseKind::Slash, ARC, 0.34F, true},
        {PoseKind::Slash, ARC, 0.56F, true},           {PoseKind::Slash, ARC, 0.57F, false},
        {PoseKind::DrawBow, FLYING_ARROW, 0.59F, false}, {PoseKind::DrawBow, FLYING_ARROW, 0.6F, true},
        {PoseKind::Charge, FLASH, 0.36F, false},       {PoseKind::Charge, FLASH, 0.45F, true},
        {PoseKind::Charge, FLASH, 1.45F, true},        {PoseKind::Charge, FLASH, 0.54F, false},
    };
    for (const Case& c : CASES) EXPECT_EQ(nearest(drawn(c.kind, c.t), c.colour).has_value(), c.shown) << &c - CASES;
}

TEST(HeldItem, OnlyTheWeaponCastsShadows) {
    const std::pair<PoseKind, size_t> cases[] = {
        {PoseKind::Slash, 3}, {PoseKind::DrawBow, 4}, {PoseKind::Charge, 6}, {PoseKind::Walk, 6},
    };
    // At 0.45 the arc and the flash both show, so a shadow from either would raise its count.
    for (auto [kind, shadows] : cases) EXPECT_EQ(drawn(kind, 0.45F).capsule_shadows.size(), shadows);
}

TEST(HeldItem, ArrowsFlyAhead) {
    // 0.5 is the hands' x and 1.525 how far ahead of them the arrow's rear end is.
    EXPECT_NEAR(nearest(drawn(PoseKind::DrawBow, 0.7F), FLYING_ARROW).value(), 0.5F + 1.525F, 0.06F);
}

TEST(HeldItem, GrowsFromTheHandsOfTheFigure) {
    const Vec3 hand = reaching()[joint::RIGHT_HAND];
    // A scale of 0 counts as 1: the blade ends 1.38 from the hand, and 2 * 1.38 = 2.76 at scale 2.
    // The hand itself doesn't move.
    const CapsuleShadow one = drawn(PoseKind::Slash, 0, 0).capsule_shadows[2];
    const CapsuleShadow two = drawn(PoseKind::Slash, 0, 2).capsule_shadows[2];
    EXPECT_NEAR(length(one.end - hand), 1.38F, 0.0001F);
    EXPECT_NEAR(length(two.end - hand), 2.76F, 0.0001F);
    EXPECT_GT(one.end.z, hand.z + 0.3F) << "the blade points up from the arm";
    EXPECT_FLOAT_EQ(two.start_radius, 2 * one.start_radius);
}

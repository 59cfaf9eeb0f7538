#include "engine/cart/view/view.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(Weapons, AreSeenAndCastAShadowEvenWithoutLength) {
    RenderContext context(0, 1.05F, -0.32F);
    cart_render::draw_weapon_grip(context, {0, 0, 1}, {0, 0, 1}, 0.2F, 0.1F);
    EXPECT_GT(std::ranges::max(context.frame_depth), EMPTY_BELOW);
    cart_render::draw_weapon_blade(context, {1, 0, 1}, {2, 0, 1}, 0.1F, 0.2F);
    ASSERT_EQ(context.capsule_shadows.size(), 2U);
    EXPECT_EQ(context.capsule_shadows[1].end.x, 2);
    EXPECT_EQ(context.capsule_shadows[1].end_radius, 0.2F);
}

TEST(Weapons, MarksOutsideTheFrameAreSkipped) {
    Canvas canvas(0);
    cart_render::plot_marks(canvas, {{{360, 5}, {3, -1}, {359, 279}, {0, 280}, {0, 0}}});
    EXPECT_EQ(std::ranges::count(canvas, 0xFFE0FCFF), 2);
    EXPECT_EQ(canvas.at(0, 0), 0xFFE0FCFF);
    EXPECT_EQ(canvas.at(359, 279), 0xFFE0FCFF);
}

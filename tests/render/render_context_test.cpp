/*
 * Checks what a RenderContext keeps and what it drops when its clear colour changes or it is
 * cleared, and where it projects world points. The tests set single pixels or fields by hand and
 * look at the same ones afterwards.
 */
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(RenderContext, ChangesTheClearColourWhereNothingWasBaked) {
    RenderContext context(0, 0, 0);
    // Pixel 1 has a depth but no colour of its own, so it still follows the clear colour; pixel 2
    // has both and keeps its colour.
    context.static_depth[1] = 5; // baked, and white by chance
    context.static_depth[2] = 5;
    context.static_colour[2] = context.uninked_colour[2] = 0xFF112233;
    context.set_clear_colour(0xFFFFFFFF);
    EXPECT_EQ(context.static_colour[0], 0xFFFFFFFF);
    context.set_clear_colour(0xFF000000);
    for (const Canvas* layer : {&context.static_colour, &context.uninked_colour}) {
        EXPECT_EQ((*layer)[0], 0xFF000000);
        EXPECT_EQ((*layer)[1], 0xFF000000);
        EXPECT_EQ((*layer)[2], 0xFF112233);
    }
    // The change reaches the static layers, while the frame on show does not take the black.
    EXPECT_EQ(context.frame_colour[0], 0xFFFFFFFF);
}

TEST(RenderContext, KeepsItsCameraAndSkinWhenCleared) {
    RenderContext context(12, 1.05F, -0.32F);
    context.zoom = 17;
    context.clear_colour = 0xFF010203;
    // The zoom has to be set before this call: the inverse scale becomes 1 / (17 * 2).
    context.bind_skin(std::make_shared<SkinTexture>(), 0xFF445566, {0, 0, 0}, 2);
    context.capture.emplace();
    context.glints.emplace_back();
    context.sprites.emplace_back();
    context.capsule_shadows.emplace_back();
    context.ink_tag = 77;
    context.frame_depth[9] = 1;
    context.clear();
    EXPECT_EQ(context.zoom, 17);
    ASSERT_TRUE(context.skin);
    EXPECT_EQ(context.skin->key_colour, 0x445566U);
    EXPECT_EQ(context.skin->inverse_scale, 1.0F / 34);
    EXPECT_EQ(context.skin->y, 152);
    EXPECT_FALSE(context.capture);
    EXPECT_TRUE(context.glints.empty() && context.sprites.empty() && context.capsule_shadows.empty());
    EXPECT_EQ(context.ink_tag, 0U);
    EXPECT_EQ(context.frame_depth[9], EMPTY_DEPTH);
    EXPECT_EQ(context.frame_colour[9], 0xFF010203);
    // Neither a missing texture nor a scale that is no number may spoil the skin; the scale falls
    // back to 1.
    context.bind_skin(nullptr, 0, {0, 0, 0}, NAN);
    EXPECT_EQ(context.skin->inverse_scale, 1);
}

TEST(RenderContext, ProjectsWithAndWithoutPerspective) {
    RenderContext context(0, 0, 0);
    const Projected flat = context.project(1, 2, 3);
    // Across is (1 - 2) * 0.7071 and along is (1 + 2) * 0.7071 = 2.1213, both times a zoom of 10.
    EXPECT_FLOAT_EQ(flat.x, 180 - 7.0710677F);
    EXPECT_FLOAT_EQ(flat.y, 140 + (0.5F * 2.1213203F - 0.8660254F * 3) * 10);
    EXPECT_FLOAT_EQ(flat.depth, 0.8660254F * 2.1213203F + 1.5F);
    context.perspective = 10;
    EXPECT_FLOAT_EQ(context.project(1, 2, 3).x, 180 - 7.0710677F * 10 / (10 - flat.depth));
    EXPECT_EQ(context.perspective_factor(7), 2.5F);
    // 10 / (10 - 7) would be 3.3 and is held at 2.5. A point behind the eye, where the quotient
    // turns negative, gets the same limit.
    EXPECT_EQ(context.perspective_factor(1000), 2.5F);
}

#include "engine/cart/view/view.h"
#include "engine/render/colour.h"
#include "engine/render/world_canvas.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

namespace {

// The middle of the island.
WorldCanvas painted() {
    RenderContext context(0, 0, 0);
    context.clear_colour = colour::pixel(240, 244, 252);
    WorldCanvas canvas(FRAME_WIDTH, FRAME_HEIGHT);
    cart_render::render_bands(canvas, context);
    return canvas;
}

} // namespace

TEST(SkyOrchardTerrain, TakesShadowsAndLeavesTheRimToWhatMoves) {
    const WorldCanvas canvas = painted();
    for (size_t i = 0; i < canvas.depth.size(); ++i) {
        ASSERT_EQ(canvas.receiver_mask[i] != 0, canvas.depth[i] > EMPTY_BELOW) << i;
    }
    const ScopedSetting rim(RENDER_SETTINGS.classic_rim, 1);
    EXPECT_EQ(painted().colour, canvas.colour);
}

TEST(SkyOrchardTerrain, FollowsTheInkSettingsAsIfPaintedAnew) {
    WorldCanvas canvas = painted();
    const ScopedSetting ink(RENDER_SETTINGS.ink_pct, 30);
    canvas.refresh_style(canvas.clear_colour);
    const WorldCanvas anew = painted();
    int different = 0;
    for (int y = 1; y < FRAME_HEIGHT - 1; ++y) { // a canvas has no neighbourhood to ink its outermost pixels after
        for (int x = 1; x < FRAME_WIDTH - 1; ++x) {
            const auto i = static_cast<size_t>(y * FRAME_WIDTH + x);
            different += canvas.colour[i] != anew.colour[i];
        }
    }
    EXPECT_EQ(different, 0);
}

#include "engine/cart/read/load.h"
#include "engine/cart/view/view.h"
#include "engine/render/colour.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t DAY = colour::pixel(100, 100, 100);
constexpr uint32_t NIGHT = colour::pixel(65, 68, 79);

struct Yard {
    CartGame game{cart::load_cart(R"({"mode": "heist", "auto_scene": false, "props": [
        {"kind": "lamp", "x": -6, "y": 0, "h": 2}, {"kind": "doorway", "x": 6, "y": 0}]})").value()};
    RenderContext context{0, 1.05F, -0.32F};

    Yard() {
        context.frame_colour.fill(DAY);
        context.frame_depth.fill(-50); // behind every flame
        context.ground_depth.fill(-50);
        context.receiver_mask.fill(1);
    }
    uint32_t colour_at(float x, float y, float z) const {
        const Projected at = context.project(x, y, z);
        return context.frame_colour.at(static_cast<int>(at.x), static_cast<int>(at.y));
    }
};

} // namespace

TEST(LanternLights, OnlyTheGroundGrowsDark) {
    Yard yard;
    yard.context.frame_depth[5] += 0.3F; // something stands there
    yard.context.receiver_mask[6] = 0;
    modes::draw_lantern_lights(yard.game, yard.context);
    EXPECT_EQ(yard.context.frame_colour[4], NIGHT);
    EXPECT_EQ(yard.context.frame_colour[5], DAY);
    EXPECT_EQ(yard.context.frame_colour[6], DAY);
}

TEST(LanternLights, SnuffedLampsGoOutAndDoorwaysNever) {
    for (const bool snuffed : {false, true}) {
        Yard yard;
        if (snuffed) yard.game.interior_state.courtyard_snuffed = {0};
        modes::draw_lantern_lights(yard.game, yard.context);
        EXPECT_EQ(yard.colour_at(-6, 0, 0) == NIGHT, snuffed);
        EXPECT_EQ(yard.colour_at(-6, 0, 2) == NIGHT, snuffed);
        EXPECT_NE(yard.colour_at(6, 0, 0), NIGHT);
    }
}

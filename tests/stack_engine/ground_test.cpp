/*
 * Renders ground maps through a camera and reads back the canvas. A map is a square of cells with
 * the world's origin in the middle. Painting and shadows go into paint, while render shows
 * display, so a change to paint is not seen until it is copied over. The kinds decide which cells
 * move like water and which take shadows; tint, fog and clouds come from the light given to
 * render.
 */
#include "engine/stack_engine/ground.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t GREY = 0xFF646464;
constexpr StackCamera ABOVE{.screen_x = 180, .screen_y = 140};

// The lowest byte, red. The ground here is grey, so one channel can stand for the others.
uint32_t channel(uint32_t pixel) { return pixel & 0xFF; }

} // namespace

TEST(GroundMap, ShowsACellForEachUnit) {
    GroundMap map(64, GREY, 1);
    map.display[32 * 64 + 32] = 0xFF0000FF;
    map.display[32 * 64 + 33] = 0xFF00FF00;
    map.display[33 * 64 + 32] = 0xFFFF0000;
    // Canvas point (0, 60) lies 180 left of and 80 above the middle, at cell (-148, -48). Clamping
    // leads to cell 0; wrapping round would not.
    map.display[0] = 0xFF123456;
    Canvas canvas;
    map.render(canvas, ABOVE, 0, {});
    EXPECT_EQ(canvas.at(180, 140), 0xFF0000FF);
    EXPECT_EQ(canvas.at(181, 140), 0xFF00FF00);
    EXPECT_EQ(canvas.at(180, 141), 0xFFFF0000);
    EXPECT_EQ(canvas.at(0, 60), 0xFF123456); // the map's corner goes on beyond its edge

    // A quarter turn brings the cell on the right below the centre, where the camera's projection has it, too.
    StackCamera turned = ABOVE;
    turned.yaw = 1.5707963F;
    // Half a unit puts the camera in the middle of a cell, where a rounding error in the turn
    // cannot tip a lookup into the neighbour.
    turned.x = turned.z = 0.5F;
    map.render(canvas, turned, 0, {});
    EXPECT_EQ(canvas.at(180, 141), 0xFF00FF00);
    const Vec2 at = turned.project(1.5F, 0.5F, 3);
    EXPECT_NEAR(at.x, 180, 0.001);
    EXPECT_NEAR(at.y, 141 - 3, 0.001);
}

TEST(GroundMap, FadesIntoFogAndTakesTheTint) {
    const GroundMap map(64, GREY, 1);
    StackLight light;
    light.fog = 0xFFFFFFFF;
    light.tint_r = 1024;
    light.tint_g = 128;
    Canvas canvas;
    map.render(canvas, ABOVE, 0, light);
    // Factors are out of 256. Red is 100 * 4 and stops at 255, green is halved to 50, and blue
    // keeps its 100.
    EXPECT_EQ(canvas.at(5, 40), 0xFF6432FFu);
    // The top row takes 56 parts of 256 from the fog, and row 40 above took none.
    EXPECT_EQ(canvas.at(5, 0) >> 16 & 0xFF, (100U * 200 + 255 * 56) / 256);
}

TEST(GroundMap, MovesWaterAndClouds) {
    struct Case {
        uint8_t kind;
        float time;
        uint32_t red;
    };
    // Of the cell in the middle.
    constexpr Case CASES[] = {{0, 0, 100}, {1, 0, 116}, {1, 1, (100 * 78 + 228 * 178) / 256}, {2, 0, 100},
                              {3, 0, 100 * 218 / 256}, {7, 0, 100 * 218 / 256}, {3, 2, 112}};
    for (const Case& c : CASES) {
        GroundMap map(64, GREY, 1);
        map.kinds.assign(map.kinds.size(), c.kind);
        // Kind 7 is expected to look like 3, so higher values fall in with the last kind.
        Canvas canvas;
        map.render(canvas, ABOVE, c.time, {});
        EXPECT_EQ(channel(canvas.at(180, 140)), c.red) << int{c.kind} << " at " << c.time;
    }
    const GroundMap map(256, GREY, 1);
    StackLight cloudy;
    cloudy.cloud_shadows = true;
    Canvas canvas;
    map.render(canvas, ABOVE, 0, cloudy);
    // The top 50 rows are skipped because fog mixes in there. Clouds darken 100 to 91 at the most
    // and leave some ground bare.
    EXPECT_EQ(*std::min_element(canvas.begin() + 50 * FRAME_WIDTH, canvas.end()), 0xFF5B5B5Bu);
    EXPECT_EQ(*std::max_element(canvas.begin() + 50 * FRAME_WIDTH, canvas.end()), GREY);
}

TEST(GroundMap, StaysWholeFarOffTheMap) {
    // Tiny cells make the far positions larger still, beyond any integer.
    const GroundMap map(16, GREY, 0.001F);
    Canvas canvas;
    for (const float far : {3e4F, -1e30F, INFINITY, NAN}) {
        map.render(canvas, {.x = far, .z = far, .yaw = 1, .squash = NAN}, far, {});
        EXPECT_EQ(canvas.at(200, 200), GREY);
    }
}

TEST(GroundMap, StampsShadowsOnPlainGround) {
    GroundMap map(64, 0xFFFFFFFF, 2);
    map.kinds[32 * 64 + 33] = 2;
    // A cell is 2 units wide, so (1, 1) is the centre of cell (32, 32). The strength of 5 is
    // capped, which leaves 120 parts of 256.
    map.stamp_shadow(1, 1, 8, 8, 5);
    EXPECT_EQ(channel(map.paint[32 * 64 + 32]), 255U * 120 / 256);
    EXPECT_EQ(channel(map.paint[32 * 64 + 33]), 255U);
    EXPECT_LT(channel(map.paint[32 * 64 + 31]), 255U);
    EXPECT_EQ(channel(map.paint[32 * 64 + 36]), 255U);
    EXPECT_EQ(channel(map.display[32 * 64 + 32]), 255U);

    const std::vector<uint32_t> before = map.paint;
    map.stamp_shadow(20, 20, 0.5F, 8, 1);
    map.stamp_shadow(20, 20, 8, 8, 0.01F);
    map.stamp_shadow(1e30F, -1e30F, 8, 8, 1);
    EXPECT_EQ(map.paint, before);
}

TEST(GroundMapDeathTest, NeedsAPowerOfTwo) {
    if (KEPLOW_EMULATED) GTEST_SKIP();
    // The text is a regular expression, hence the escaped brackets, and rewording the assertion
    // breaks the test.
    EXPECT_DEATH(GroundMap(48, 0, 1), "assertion failed: size.is_power_of_two\\(\\)");
}

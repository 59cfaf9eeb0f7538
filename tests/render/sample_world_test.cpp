/*
 * Draws the sample world as a whole and checks that its picture is repeatable, both within one
 * context and between two processes.
 */
#include "tests/render/sample_world.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <string>

namespace {

std::string code_of_picture() {
    RenderContext world(12, 1.05F, -0.32F);
    bake_sample_world(world);
    draw_sample_frame(world, 0.7F);
    uint64_t code = 0;
    // Order counts, and the product wraps at 64 bits. As the factor is odd, a single differing
    // pixel always changes the code.
    for (const uint32_t pixel : world.frame_colour) code = (code ^ pixel) * 0x100000001B3;
    return std::to_string(code);
}

} // namespace

TEST(SampleWorld, StaysAsBakedUnderWhatMoves) {
    RenderContext world(12, 1.05F, -0.32F);
    bake_sample_world(world);
    const Canvas baked = world.static_colour;
    draw_sample_frame(world, 0.7F);
    const Canvas first = world.frame_colour;
    draw_sample_frame(world, 1.9F);
    EXPECT_NE(world.frame_colour, first);
    // Going back to an earlier time must give the earlier picture, so nothing may linger from the
    // frame between.
    draw_sample_frame(world, 0.7F);
    EXPECT_EQ(world.frame_colour, first);
    EXPECT_EQ(world.static_colour, baked);
}

TEST(SampleWorld, LooksTheSameOnOneCore) {
    if (KEPLOW_EMULATED) GTEST_SKIP();
    // This style starts the test program anew for the child, which thus begins with the
    // environment set below.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const char* before = std::getenv("KP_SINGLE_CORE");
    setenv("KP_SINGLE_CORE", before ? "0" : "1", 1);
    const auto draw_and_exit = [] {
        // EXPECT_EXIT matches what the child writes to stderr; the code is all digits, so it also
        // works as a pattern.
        std::fputs(code_of_picture().c_str(), stderr);
        std::exit(0);
    };
    EXPECT_EXIT(draw_and_exit(), testing::ExitedWithCode(0), code_of_picture());
    if (before) setenv("KP_SINGLE_CORE", before, 1);
    else unsetenv("KP_SINGLE_CORE");
}

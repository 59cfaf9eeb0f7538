#include "engine/cart/view/landforms.h"

#include "engine/render/colour.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using namespace cart_render;

TEST(Landforms, ShapesEndAtTheirFrayedRim) {
    const Landform form = {.half_width = 3, .half_depth = 2, .height = 4};
    EXPECT_FLOAT_EQ(hill_shape(form, 0, 0, 0.5F), 4);
    EXPECT_FLOAT_EQ(hill_shape(form, 0.6F, 0, 0.5F), 4 * std::pow(0.64F, 0.55F));
    EXPECT_EQ(hill_shape(form, 0.95F, 0, 1), 0);
    EXPECT_GT(hill_shape(form, 0.95F, 0, 0), 0);

    EXPECT_FLOAT_EQ(mountain_shape(form, 0, 0, 0.5F, 0), 0.85F * 4);
    EXPECT_FLOAT_EQ(mountain_shape(form, 0, 0, 0.5F, 1), 1.2F * 4);
    EXPECT_EQ(mountain_shape(form, 0.7F, 0.7F, 1, 1), 0);
    // The second peak carries the slope toward -x.
    EXPECT_GT(mountain_shape(form, -0.75F, 0.14F, 0.8F, 0), mountain_shape(form, 0.75F, 0.14F, 0.8F, 0));
}

TEST(Landforms, GrassCoversTheGentleSlopesAndRockTheSides) {
    constexpr uint32_t ROCK = colour::rgb(136, 132, 122);
    constexpr uint32_t GRASS = colour::rgb(92, 164, 72);
    const Ramp grass = shade_ramp(GRASS);
    RenderContext context(0, 0, 0);
    draw_mound(context, {.half_width = 4, .half_depth = 4, .height = 2}, ROCK, GRASS);

    long top_grass = 0, top_rock = 0, side_grass = 0, side_rock = 0;
    for (const DrawnPixel& pixel : drawn_pixels(context)) {
        const float from_middle = std::hypot(pixel.world.x, pixel.world.y);
        EXPECT_LT(from_middle, 4.4F); // the corners of the footprint stay bare
        const bool is_grass = std::ranges::find(grass, pixel.colour) != grass.end();
        if (from_middle < 2) ++(is_grass ? top_grass : top_rock);
        if (pixel.world.z < 0.7F) ++(is_grass ? side_grass : side_rock);
    }
    EXPECT_GT(top_grass, 2 * top_rock);
    EXPECT_GT(side_rock, 2 * side_grass);
}

// A mountain of the usual size, and a small steep one: on the street and on a tactics board.
TEST(Landforms, NothingShowsThrough) {
    for (const Vec3 size : {Vec3{10, 7, 6.2F}, Vec3{4, 4, 8}}) {
        for (const bool board : {false, true}) {
            RenderContext context(60, 0, 0);
            if (board) {
                context.yaw_cos = 1;
                context.yaw_sin = 0;
                context.elev_sin = 0.75128F;
                context.elev_cos = 0.65998F;
            }
            draw_mound(context, {LandformKind::Mountain, 0, 0, size.x / 2, size.y / 2, size.z, 8}, 0, 0);
            int holes = 0;
            for (int y = 0; y < FRAME_HEIGHT; ++y) {
                for (int x = 1; x < FRAME_WIDTH - 1; ++x) {
                    const auto drawn = [&](int at) { return context.frame_depth.at(at, y) > EMPTY_DEPTH; };
                    holes += drawn(x - 1) && !drawn(x) && drawn(x + 1);
                }
            }
            EXPECT_LT(holes, 8) << size.x << " " << board; // those few are notches of the frayed rim
        }
    }
}

#include "engine/cart/view/object_parts.h"

#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using namespace cart_render;

TEST(ObjectParts, OutlinesGiveWayToThoseOfTheProp) {
    constexpr uint32_t ROCK = colour::rgb(130, 124, 120);
    constexpr uint32_t OWN = 0xFF102030;
    const auto draw_mountain = [](RenderContext& context) {
        draw_mountain_body(context, {.kind = LandformKind::Mountain, .half_width = 2, .half_depth = 2, .height = 2},
                           ROCK, {});
    };
    const auto draw_bush = [](RenderContext& context) {
        draw_leafy_bush(context, {.leaf = colour::rgb(84, 130, 70), .accent = {}, .seed = 3});
    };
    const auto expect_tags = [](auto draw, uint32_t in_force, uint32_t expected) {
        RenderContext context(0, 0, 0);
        context.ink_tag = in_force;
        draw(context);
        const std::vector<DrawnPixel> pixels = drawn_pixels(context);
        EXPECT_FALSE(pixels.empty());
        EXPECT_TRUE(std::ranges::all_of(pixels, [&](const DrawnPixel& pixel) { return pixel.tag == expected; }));
        EXPECT_EQ(context.ink_tag, in_force);
    };
    expect_tags(draw_mountain, INK_FROM_PIXEL, kit::tinted_ink_tag(ROCK, 0x8D));
    expect_tags(draw_mountain, OWN, OWN);
    expect_tags(draw_bush, INK_FROM_PIXEL, INK_NEVER);
    expect_tags(draw_bush, OWN, OWN);
}

TEST(ObjectParts, CablesLeaveBothPolesAwayFromTheLine) {
    CartProp line;
    line.x = -3;
    line.x2 = 3;
    RenderContext context(0, 0, 0);
    draw_outgoing_cables(context, line, {1, 0}, 4);
    const std::vector<DrawnPixel> pixels = drawn_pixels(context);
    for (const float side : {-1.0F, 1.0F}) {
        for (const float offset : {-0.36F, 0.36F}) {
            EXPECT_TRUE(std::ranges::any_of(pixels, [&](const DrawnPixel& pixel) {
                return std::abs(pixel.world.x - 3.2F * side) < 0.15F && std::abs(pixel.world.y - offset) < 0.15F;
            }));
        }
    }
    EXPECT_TRUE(std::ranges::none_of(pixels, [](const DrawnPixel& pixel) { return std::abs(pixel.world.x) < 2.8F; }));
}

#include "engine/render/colour.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using enum TreeKind;

RenderContext drawn_tree(const TreeRecord& tree, uint32_t ink_tag = INK_FROM_PIXEL, float zoom = 10) {
    RenderContext context(60, 1, 0);
    context.zoom = zoom;
    context.ink_tag = ink_tag;
    context.draw_tree(tree, 3, 0, 0, 0, 1);
    return context;
}

bool is_white(uint32_t pixel) {
    return std::min({colour::red(pixel), colour::green(pixel), colour::blue(pixel)}) > 225;
}

bool has_snow(const RenderContext& context) {
    return std::ranges::any_of(drawn_pixels(context), [](const DrawnPixel& p) { return is_white(p.colour); });
}

} // namespace

TEST(Tree, EveryKindStandsOnTheGroundAndCastsAShadow) {
    struct { TreeKind kind; float height; } cases[] = {{oak, 4.3F},  {willow, 4.2F}, {bare, 4},
                                                      {pine, 4.5F}, {banyan, 5.4F}, {palm, 5.3F}};
    for (auto [kind, height] : cases) {
        RenderContext context = drawn_tree({.kind = kind, .b2 = 126});
        std::vector<DrawnPixel> pixels = drawn_pixels(context);
        auto [lowest, highest] = std::ranges::minmax(pixels, {}, [](const DrawnPixel& p) { return p.world.z; });
        EXPECT_NEAR(lowest.world.z, 0, 0.35F) << static_cast<int>(kind);
        EXPECT_NEAR(highest.world.z, height, 0.5F) << static_cast<int>(kind);
        EXPECT_TRUE(std::ranges::count(context.shadow_mask, 1) > 100) << static_cast<int>(kind);
    }
    EXPECT_TRUE(drawn_pixels(drawn_tree({.kind = TreeKind{6}})).empty());
}

TEST(Tree, OnlyOaksWearTheRecordsColour) {
    for (TreeKind kind : {oak, willow, pine, banyan, palm}) {
        TreeRecord plain = {.kind = kind, .b1 = 90, .b2 = 120, .b3 = 70};
        TreeRecord other = {.kind = kind, .b1 = 91, .b2 = 20, .b3 = 200};
        Canvas picture = drawn_tree(plain).frame_colour;
        EXPECT_EQ(picture == drawn_tree(other).frame_colour, kind != oak) << static_cast<int>(kind);
        EXPECT_TRUE(picture == drawn_tree(plain).frame_colour) << static_cast<int>(kind);
    }
}

TEST(Tree, InkTagsBelongToTheCallerWhenItHasOne) {
    struct { TreeRecord tree; uint32_t active, drawn; } cases[] = {
        {{.kind = oak}, 0, INK_NEVER},
        {{.kind = bare}, 0, 0x5B261822},
        {{.kind = bare, .b1 = 1}, 0, 0x5B693C3A},
        {{.kind = bare}, 0x40102030, 0x40102030},
    };
    for (const auto& [tree, active, drawn] : cases) {
        RenderContext context = drawn_tree(tree, active);
        EXPECT_EQ(context.ink_tag, active);
        for (const DrawnPixel& pixel : drawn_pixels(context)) ASSERT_EQ(pixel.tag, drawn);
    }
}

TEST(Tree, SnowLiesOnlyWhereTheRecordSaysSo) {
    for (TreeKind kind : {bare, pine}) {
        EXPECT_FALSE(has_snow(drawn_tree({.kind = kind}))) << static_cast<int>(kind);
        EXPECT_TRUE(has_snow(drawn_tree({.kind = kind, .b1 = 1}))) << static_cast<int>(kind);
    }
    RenderContext snowy = drawn_tree({.kind = pine, .b1 = 1}, 0, 40);
    Projected top = snowy.project(0, 0, 4.56F);
    EXPECT_TRUE(is_white(snowy.frame_colour.at(static_cast<int>(top.x), static_cast<int>(top.y))));
}

TEST(Tree, WillowStrandsStayOffTheGround) {
    RenderContext context(120, 0, 0);
    context.zoom = 60;
    context.draw_tree({.kind = willow}, 3, 0, 0, 0, 0.3F); // low enough for its strands to reach down
    float lowest = 1;
    for (const DrawnPixel& pixel : drawn_pixels(context)) {
        bool leaf = colour::green(pixel.colour) > colour::red(pixel.colour);
        if (leaf) lowest = std::min(lowest, pixel.world.z);
    }
    EXPECT_NEAR(lowest, 0.095F, 0.03F); // the lower of a strand's two points
}

TEST(Tree, SnowAndBallsFollowABentLimb) {
    RenderContext context(0, 0, 0);
    context.zoom = 30;
    context.draw_limb({0, 0, 0}, {2, 0, 0}, {0, 0, 1}, 0.1F, 0.1F, colour::rgb(90, 60, 40), true);
    float highest_wood = 0, highest_snow = 0;
    for (const DrawnPixel& pixel : drawn_pixels(context)) {
        float& highest = is_white(pixel.colour) ? highest_snow : highest_wood;
        highest = std::max(highest, pixel.world.z);
    }
    EXPECT_NEAR(highest_wood, 1.08F, 0.05F); // 1 - 1/49 above the ground in the middle segment, and a radius
    EXPECT_NEAR(highest_snow, 1.08F, 0.05F);
}

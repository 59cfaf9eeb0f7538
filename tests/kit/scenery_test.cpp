#include "engine/kit/caption.h"
#include "engine/kit/greenery.h"
#include "tests/kit/drawn.h"

#include <gtest/gtest.h>

namespace {

struct Caption : Drawn {
    kit::CaptionLayout layout;
};

Caption caption(std::string_view text, float from = -3, float to = 3, std::optional<uint32_t> shadow = {}) {
    Caption drawn;
    drawn.layout = kit::draw_caption_3d(*drawn.context, drawn.samples, {false, 0, from, to, 0, 2}, text, 0x4080C0,
                                        shadow);
    return drawn;
}

TEST(KitCaption, StandsInCapitalsAndCountsItsSamples) {
    const Caption word = caption("KEY");
    EXPECT_TRUE(caption("key").looks_like(word));
    EXPECT_GT(word.layout.cells.size(), 20U);
    EXPECT_EQ(word.samples.plotted, 25 * word.layout.cells.size());
    EXPECT_EQ(caption("KEY", -3, 3, 0x102030).samples.plotted, 50 * word.layout.cells.size());
    EXPECT_TRUE(word.has_tag(INK_NEVER));
    EXPECT_NEAR(word.layout.glyph_height, 2 * 8.660254F, 0.01F); // two units at zoom 10

    const Caption nothing = caption("");
    EXPECT_TRUE(nothing.empty());
    EXPECT_EQ(nothing.layout.glyph_width, 0);
}

TEST(KitCaption, RunsTowardItsEndAndHasALeastWidth) {
    const auto forward = caption("L").layout.cells, backward = caption("L", 3, -3).layout.cells;
    ASSERT_EQ(forward.size(), backward.size());
    for (size_t i = 0; i < forward.size(); ++i) EXPECT_NEAR(forward[i].x, -backward[i].x, 1e-5F);
    EXPECT_NEAR(caption("L", 1, 1).layout.glyph_width, caption("L", 1, 1.2F).layout.glyph_width, 1e-3F);
}

// So far away every leaf costs one sample.
constexpr float FAR = 0.01F;

TEST(KitGreenery, FoliageHasMoreLeavesWhenItIsLarger) {
    const struct {
        float size;
        uint64_t leaves;
    } cases[] = {{0.5F, 8}, {1.2F, 10}, {3, 22}, {1e30F, 22}, {-1, 8}};
    for (const auto& [size, leaves] : cases) {
        Drawn drawn;
        drawn.context->zoom = FAR;
        kit::draw_foliage(*drawn.context, drawn.samples, {.size = size});
        EXPECT_EQ(drawn.samples.charged, leaves) << size;
    }
}

TEST(KitGreenery, FlowersStandOutOfTheLeaves) {
    constexpr uint32_t FLOWER = 0x2020F0, LEAF = 0x40A060;
    Drawn bush;
    bush.context->zoom = 24;
    kit::draw_foliage(*bush.context, bush.samples,
                      {.size = 2, .height = 1, .leaf = LEAF, .flower = FLOWER, .seed = 11});
    const Ramp flower = shade_ramp(FLOWER);
    const auto petals = std::ranges::count_if(
        bush.context->frame_colour, [&](uint32_t pixel) { return std::ranges::find(flower, pixel) != flower.end(); });
    EXPECT_GT(petals, 10);
}

TEST(KitGreenery, VinesHaveAsManyStrandsAndLeavesAsFit) {
    const struct {
        float width, length;
        uint64_t fewest, most;
    } cases[] = {{0.1F, 0.1F, 9, 9}, {0.1F, 2, 15, 30}, {2, 0.1F, 24, 24}, {1e9F, 1e9F, 262144, 262144}};
    for (const auto& [width, length, fewest, most] : cases) {
        Drawn drawn;
        drawn.context->zoom = FAR;
        kit::draw_vines(*drawn.context, drawn.samples, {.to = width, .length = length});
        EXPECT_GE(drawn.samples.charged, fewest) << width << ' ' << length;
        EXPECT_LE(drawn.samples.charged, most) << width << ' ' << length;
    }
}

TEST(KitGreenery, TheSeedScattersTheLeaves) {
    const auto foliage = [](uint32_t seed, std::optional<uint32_t> flower) {
        Drawn drawn;
        kit::draw_foliage(*drawn.context, drawn.samples,
                          {.size = 0.5F, .height = 1, .leaf = 0x40A060, .flower = flower, .seed = seed});
        return drawn;
    };
    EXPECT_TRUE(foliage(11, {}).looks_like(foliage(11, {})));
    EXPECT_FALSE(foliage(11, {}).looks_like(foliage(12, {})));
    EXPECT_FALSE(foliage(11, {}).looks_like(foliage(11, 0x2020F0)));
}

} // namespace

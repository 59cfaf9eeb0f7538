#include "engine/kit/solids.h"

#include "engine/render/ink_tag.h"
#include "tests/kit/drawn.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

TEST(KitSolids, AProfileRunsStraightBetweenItsRadii) {
    const float radii[] = {1, 3, 2};
    const struct {
        size_t count;
        float t;
        float radius;
    } cases[] = {{1, 0.5F, 1}, {2, 0.25F, 1.5F}, {2, 2, 3}, {2, -1, 1}, {3, 0.75F, 2.5F}, {3, 1, 2}};
    for (const auto& [count, t, radius] : cases) {
        EXPECT_EQ(kit::profile_at(std::span(radii).first(count), t), radius) << count << ' ' << t;
    }
}

TEST(KitSolids, ALatheIsChargedByItsWidestRadiusAndInkedInItsStyle) {
    constexpr uint32_t COLOUR = colour::rgb(200, 80, 40), OUTER = 0x80010203;
    constexpr float NONE = std::numeric_limits<float>::quiet_NaN();
    const struct {
        float ink;
        uint32_t outer, tag;
    } cases[] = {{0, OUTER, INK_NEVER}, {0.005F, 0, INK_NEVER}, {0.5F, OUTER, OUTER},
                 {1, 0, kit::tinted_ink_tag(COLOUR, 255)}};
    for (const auto& [ink, outer, tag] : cases) {
        Drawn drawn;
        drawn.context->ink_tag = outer;
        const float radii[] = {0.25F, NONE, 0.5F};
        kit::draw_lathe(*drawn.context, drawn.samples, {COLOUR, {}, ink}, radii, {}, 2);
        EXPECT_TRUE(drawn.has_tag(tag)) << ink;
        EXPECT_EQ(drawn.context->ink_tag, outer);
        EXPECT_EQ(drawn.samples.charged, 320U);
    }
}

TEST(KitSolids, AGableRoofCountsItsSamplesAndAlwaysEnds) {
    const auto draw = [](float x, float size) {
        Drawn drawn;
        drawn.samples.budget = 160'000;
        kit::draw_gable_roof(*drawn.context, drawn.samples,
                             {x, 0, x + size, size, 0, 1, 1, colour::rgb(200, 0, 0), colour::rgb(0, 200, 0), 0});
        return drawn;
    };
    const Drawn roof = draw(0, 2);
    EXPECT_EQ(roof.samples.plotted, 56U * 56 + 56 * 28);
    EXPECT_GT(roof.pixels_of(colour::pixel(200, 0, 0)), 0);
    EXPECT_TRUE(roof.has_tag(INK_NEVER));
    EXPECT_TRUE(draw(2'000'000, 1).empty());
    EXPECT_TRUE(draw(0, 1e9F).samples.over_budget());
}

} // namespace

#include "engine/kit/hangings.h"

#include "tests/kit/drawn.h"

#include <gtest/gtest.h>

namespace {

using kit::HangingLine;

// Every colour of the list is another one; their ramps hold them as entry 3.
constexpr RGB COLOURS[] = {{200, 40, 40}, {40, 200, 40}, {40, 40, 200}, {200, 200, 40}, {200, 40, 200},
                           {40, 200, 200}, {120, 60, 20}, {90, 90, 90}};

int colours_in(const Drawn& drawn) {
    int seen = 0;
    for (const RGB colour : COLOURS) seen += drawn.pixels_of(cached_shade_ramp(colour::rgb(colour))[3]) > 0;
    return seen;
}

HangingLine line(float length) { return {{-length / 2, length / 2, 3}, {length / 2, -length / 2, 3}, 0.2F}; }

TEST(KitHangings, CablesAreDotsAlongAParabola) {
    Drawn upright, sagging, endless;
    kit::draw_cable(*upright.context, {{0, 0, 0}, {0, 0, 8}, 0}, 0x804020);
    EXPECT_GE(upright.pixels_of(0xFF804020), 69); // 8 units high: no gaps
    kit::draw_cable(*endless.context, {{0, 0, 0}, {1e30F, 0, 0}, 0}, 0);

    const HangingLine cable = {{0, 0, 4}, {2, 0, 4}, 1};
    kit::draw_cable(*sagging.context, cable, 0x804020);
    const Projected middle = sagging.context->project(1, 0, 3);
    EXPECT_EQ(sagging.context->frame_colour.at(static_cast<int>(middle.x), static_cast<int>(middle.y)), 0xFF804020);
}

TEST(KitHangings, PiecesFollowTheLengthOfTheirLine) {
    const struct {
        float length; // along x and along y
        int pennants, cloths;
    } cases[] = {{0.3F, 2, 1}, {1.2F, 3, 1}, {2, 5, 2}, {12, 8, 7}};
    for (const auto& [length, pennants, cloths] : cases) {
        Drawn bunting, laundry;
        kit::draw_bunting(*bunting.context, line(length), COLOURS, 0);
        kit::draw_laundry_line(*laundry.context, line(length), COLOURS, 0, 0.5F);
        EXPECT_EQ(colours_in(bunting), pennants) << length;
        EXPECT_EQ(colours_in(laundry), cloths) << length;
    }
}

TEST(KitHangings, FlagsDroopInCalmAirAndStayAtTheirPole) {
    const auto lowest_row = [](float wind, ClothShape shape) {
        Drawn drawn;
        kit::draw_hanging_cloth(*drawn.context,
                                {.z = 4, .width = 4, .height = 1, .wind = wind, .shape = shape, .along_x = true}, 0);
        int lowest = 0;
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                if (drawn.context->frame_depth.at(x, y) >= EMPTY_BELOW) lowest = y;
            }
        }
        return lowest;
    };
    EXPECT_GT(lowest_row(0, ClothShape::Flag), lowest_row(0, ClothShape::Rectangle));
}

TEST(KitHangings, ClothsOfAnySizeAndWindEnd) {
    constexpr float WILD = 1e30F;
    const struct {
        float width, height, wind;
        bool drawn;
    } cases[] = {{1, 1, -5.0F / 3, true}, {-1, 1, 0, false}, {1, -1, 0, false}, {WILD, 1, 0, true},
                 {1, 1, WILD, false}};
    for (const auto& [width, height, wind, seen] : cases) {
        Drawn drawn;
        kit::draw_hanging_cloth(*drawn.context, {.width = width, .height = height, .wind = wind, .along_x = true}, 1);
        EXPECT_EQ(!drawn.empty(), seen) << width << ' ' << height << ' ' << wind;
    }
    Drawn laundry;
    kit::draw_laundry_line(*laundry.context, line(2), COLOURS, std::numeric_limits<float>::infinity(), -5.0F / 3);
}

TEST(KitHangings, LightsChaseAroundTheMarquee) {
    const auto bulbs = [](int waves, float time) {
        Drawn drawn;
        drawn.context->ink_tag = 0x80010203;
        kit::draw_marquee_bulbs(*drawn.context, drawn.samples,
                                {.from = -3, .to = 3, .top = 3, .lit = 0x40C0F0, .dim = 0x204060}, waves, time);
        EXPECT_EQ(drawn.context->ink_tag, 0x80010203U);
        EXPECT_TRUE(drawn.has_tag(INK_NEVER));
        EXPECT_EQ(drawn.samples.charged, 32U * 50);
        return drawn;
    };
    const uint32_t dim = cached_shade_ramp(0x204060)[3];
    EXPECT_EQ(bulbs(0, 0.3F).pixels_of(dim), 0);
    EXPECT_GT(bulbs(4, 0).pixels_of(dim), 0);
    EXPECT_FALSE(bulbs(4, 0).looks_like(bulbs(4, 0.125F)));
    EXPECT_TRUE(bulbs(4, 0).looks_like(bulbs(4, 1)));
}

} // namespace

#include "engine/kit/live_props.h"

#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <memory>

namespace {

constexpr uint32_t SPAR = colour::pixel(116, 86, 62), CLOTH = colour::pixel(232, 222, 198);

std::unique_ptr<RenderContext> empty_frame() { return std::make_unique<RenderContext>(0.0F, 0.0F, 0.0F); }

std::vector<DrawnPixel> blades(float length, float cloth_width) {
    const auto context = empty_frame();
    kit::draw_turning_blades(*context, {.length = length, .angle = 0.4F, .cloth_width = cloth_width,
                                        .spar_colour = SPAR, .cloth_colour = CLOTH});
    return drawn_pixels(*context);
}

size_t count(const std::vector<DrawnPixel>& pixels, uint32_t colour) {
    return static_cast<size_t>(std::ranges::count(pixels, colour, &DrawnPixel::colour));
}

} // namespace

TEST(LiveProps, BladesCarryClothWhenItIsWideEnough) {
    EXPECT_EQ(count(blades(3, 0.05F), CLOTH), 0U);
    EXPECT_GT(count(blades(3, 0.05F), SPAR), 40U);
    EXPECT_GT(count(blades(3, 0.34F), CLOTH), 40U);
    EXPECT_TRUE(blades(-1, 0.34F).empty());
    EXPECT_TRUE(blades(std::numeric_limits<float>::quiet_NaN(), 0.34F).empty());
}

TEST(LiveProps, WheelsTurnInTheirPlane) {
    for (const bool along_x : {true, false}) {
        const auto context = empty_frame();
        kit::draw_waterwheel(*context, along_x, colour::rgb(142, 76, 52), {}, 1.5F, 2);
        for (const DrawnPixel& pixel : drawn_pixels(*context)) {
            EXPECT_NEAR(along_x ? pixel.world.y : pixel.world.x, 0, 0.2F);
            EXPECT_LT(std::fabs(along_x ? pixel.world.x : pixel.world.y), 1.7F);
        }
    }
}

TEST(LiveProps, SmokeRisesAndWindCarriesIt) {
    const auto highest = [](float wind) {
        const auto context = empty_frame();
        kit::draw_smoke_plume(*context, {}, wind, 0);
        const auto pixels = drawn_pixels(*context);
        EXPECT_LE(pixels.size(), 70U);
        return std::ranges::max(pixels, {}, [](const DrawnPixel& pixel) { return pixel.world.z; }).world;
    };
    EXPECT_GT(highest(0).z, 2.5F);
    EXPECT_GT(highest(2).x, highest(0).x + 1);
}

TEST(LiveProps, BoatsAreInkedInTheirColourOrTheCallers) {
    constexpr uint32_t OUTER = 0x80010203;
    for (const uint32_t outer : {INK_FROM_PIXEL, OUTER}) {
        const auto context = empty_frame();
        context->ink_tag = outer;
        kit::draw_bobbing_boat(*context, colour::rgb(142, 76, 52), {}, 3, 1);
        const auto pixels = drawn_pixels(*context);
        ASSERT_GT(pixels.size(), 100U);
        for (const DrawnPixel& pixel : pixels) {
            EXPECT_EQ(pixel.tag >> 24, outer == OUTER ? 0x80U : 0xC7U);
        }
        EXPECT_EQ(context->ink_tag, outer);
    }
}

TEST(LiveProps, HullsOfNegativeLengthAreNotDrawn) {
    const auto context = empty_frame();
    context->receiver_mask.fill(1);
    context->frame_depth.fill(-100);
    context->ground_depth.fill(-100);
    const Canvas before = context->frame_colour;
    kit::draw_bobbing_boat(*context, colour::rgb(142, 76, 52), {}, -1, 1);
    kit::draw_gondola_hull(*context, {.length = -1, .forward = {1, 0}, .side = {0, 1}});
    EXPECT_EQ(context->frame_colour, before);
}

// Pixels with something around them through which the water shines.
int holes(const RenderContext& context) {
    const auto is_drawn = [&](int x, int y) { return context.frame_depth.at(x, y) > EMPTY_BELOW; };
    int holes = 0;
    for (int y = 100; y < 180; ++y) {
        for (int x = 140; x < 220; ++x) {
            const auto goes_on = [&](int dx, int dy) { // within two pixels
                return is_drawn(x + dx, y + dy) || is_drawn(x + 2 * dx, y + 2 * dy);
            };
            holes += !is_drawn(x, y) && goes_on(-1, 0) && goes_on(1, 0) && goes_on(0, -1) && goes_on(0, 1);
        }
    }
    return holes;
}

TEST(LiveProps, GondolasHaveNoHolesInAnyHeading) {
    const Ramp wood = shade_ramp(colour::rgb(142, 76, 52));
    for (int heading = 0; heading < 36; ++heading) {
        const float cos = std::cos(static_cast<float>(heading) * math::PI / 18);
        const float sin = std::sin(static_cast<float>(heading) * math::PI / 18);
        const auto context = empty_frame();
        kit::draw_gondola_hull(*context, {.length = 2.35F, .forward = {cos, sin}, .side = {-sin, cos},
                                          .bench_ramp = wood, .hull_ramp = wood, .floor_ramp = wood});
        EXPECT_EQ(holes(*context), 0) << heading;
    }
}

TEST(LiveProps, NoWaterShowsBetweenABoatsDeckAndItsRim) {
    for (const float time : {0.0F, 1.0F, 2.5F}) {
        const auto context = empty_frame();
        kit::draw_bobbing_boat(*context, colour::rgb(142, 76, 52), {}, 3, time);
        EXPECT_EQ(holes(*context), 0) << time;
    }
}

TEST(LiveProps, GondolasLieAlongTheirHeading) {
    const Ramp wood = shade_ramp(colour::rgb(142, 76, 52));
    const auto context = empty_frame();
    kit::draw_gondola_hull(*context, {.length = 2.35F, .forward = {0, 1}, .side = {-1, 0}, .bench_ramp = wood,
                                      .hull_ramp = wood, .floor_ramp = wood});
    const auto pixels = drawn_pixels(*context);
    ASSERT_GT(pixels.size(), 100U);
    for (const DrawnPixel& pixel : pixels) {
        EXPECT_LT(std::fabs(pixel.world.x), 0.65F);
        EXPECT_LT(std::fabs(pixel.world.y), 1.35F);
    }
}

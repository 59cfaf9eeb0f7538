#include "engine/theme/pellago/sky.h"

#include "engine/render/render_context.h"
#include "engine/theme/pellago/panorama.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr RGB TOP = {0, 60, 240};
constexpr RGB BOTTOM = {240, 120, 0};
constexpr SkyDisc MOON = {true, 100, 80, 20, {250, 250, 250}};

Canvas painted_sky(bool stars, const SkyDisc& disc) {
    RenderContext context(0, 0, 0);
    theme_pellago::fill_sky_gradient(context, TOP, BOTTOM, stars, disc);
    return context.frame_colour;
}

size_t painted_pixels(const Canvas& canvas) {
    return FRAME_PIXELS - static_cast<size_t>(std::ranges::count(canvas, 0U));
}

} // namespace

TEST(ThemeSky, RunsFromTopToBottomInDitheredSteps) {
    const Canvas sky = painted_sky(false, {});
    for (int x = 0; x < FRAME_WIDTH; ++x) EXPECT_EQ(sky.at(x, 0), colour::pixel(TOP));
    // The dither row 15, 7, 13, 5: below about 0.52 the last step but one stays.
    const uint32_t before_last = colour::pixel(200, 110, 40);
    const uint32_t last = colour::pixel(BOTTOM);
    EXPECT_EQ(sky.at(0, 279), last);
    EXPECT_EQ(sky.at(1, 279), before_last);
    EXPECT_EQ(sky.at(2, 279), last);
    EXPECT_EQ(sky.at(3, 279), before_last);
}

TEST(ThemeSky, LeavesWhatStandsBeforeIt) {
    RenderContext context(0, 0, 0);
    context.frame_colour.fill(7);
    context.frame_depth.at(100, 80) = -12;
    context.frame_depth.at(101, 80) = std::numeric_limits<float>::quiet_NaN();
    theme_pellago::fill_sky_gradient(context, TOP, BOTTOM, true, MOON);
    EXPECT_EQ(context.frame_colour.at(100, 80), 7U);
    EXPECT_EQ(std::ranges::count(context.frame_colour, 7U), 1);
}

TEST(ThemeSky, DiscHasAHaloThatThinsOut) {
    const Canvas plain = painted_sky(false, {});
    const Canvas moonlit = painted_sky(false, MOON);
    int inner = 0;
    int outer = 0;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            const float distance = std::hypot(static_cast<float>(x) - MOON.x, static_cast<float>(y) - MOON.y);
            const bool changed = moonlit.at(x, y) != plain.at(x, y);
            if (distance < MOON.radius) {
                ASSERT_EQ(moonlit.at(x, y), colour::pixel(MOON.colour));
            } else if (distance < 1.4F * MOON.radius) {
                inner += changed;
            } else if (distance < 2.2F * MOON.radius) {
                outer += changed;
            } else {
                ASSERT_FALSE(changed);
            }
        }
    }
    EXPECT_GT(inner, outer);
    EXPECT_GT(outer, 0);
}

TEST(ThemeSky, StarsStandHigh) {
    const Canvas plain = painted_sky(false, MOON);
    const Canvas starry = painted_sky(true, MOON);
    int stars = 0;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (starry.at(x, y) == plain.at(x, y)) continue;
            ++stars;
            ASSERT_LE(y, 185);
            ASSERT_TRUE(starry.at(x, y) == colour::pixel(255, 246, 214) ||
                        starry.at(x, y) == colour::pixel(190, 206, 236));
        }
    }
    EXPECT_NEAR(stars, 186 * FRAME_WIDTH * 7 / 1000, 100);
}

TEST(PanoramaDisc, IsCutOffAtTheFrame) {
    struct Case {
        int x, y, radius;
        size_t pixels;
    };
    for (const Case& disc : {Case{50, 50, -1, 0}, Case{50, 50, 0, 1}, Case{50, 50, 2, 13}, Case{0, 0, 2, 6},
                             Case{-1, 50, 2, 4}, Case{359, 279, 2, 6}, Case{50, 283, 2, 0}}) {
        Canvas canvas;
        panorama::fill_disc(canvas, disc.x, disc.y, disc.radius, 0x123456);
        EXPECT_EQ(painted_pixels(canvas), disc.pixels) << disc.x << ' ' << disc.y << ' ' << disc.radius;
        EXPECT_EQ(std::ranges::count(canvas, 0xFF123456U), static_cast<int>(disc.pixels));
    }
}

TEST(Panorama, PaintsANightAndADay) {
    Canvas night;
    Canvas day;
    Canvas other;
    panorama::draw_panorama(night, 0);
    panorama::draw_panorama(day, 1);
    panorama::draw_panorama(other, 200);
    EXPECT_EQ(day, other);
    for (const Canvas* canvas : {&night, &day}) {
        EXPECT_TRUE(std::ranges::all_of(*canvas, [](uint32_t pixel) { return pixel >> 24 == 0xFF; }));
    }
    struct Case {
        const Canvas& canvas;
        int x, y;
        RGB colour;
    };
    const Case cases[] = {
        {night, 10, 0, {17, 19, 59}},
        {night, 219, 66, {255, 223, 148}}, // moon
        {night, 270, 71, {19, 24, 53}},    // roof of the lighthouse
        {night, 291, 71, {19, 24, 53}},
        {night, 275, 104, {211, 62, 57}},   // its stripes, lit
        {night, 285, 104, {124, 44, 55}},   // and shaded
        {night, 285, 95, {148, 135, 130}},
        {night, 297, 138, {178, 104, 88}},  // a cottage
        {night, 131, 184, {247, 189, 147}}, // a sail
        {day, 176, 80, {255, 234, 207}},    // snow in the sun
        {day, 177, 80, {215, 188, 194}},
        {day, 230, 148, {180, 57, 49}},   // the first car
        {day, 209, 150, {255, 244, 193}}, // its second window
        {day, 180, 279, {68, 44, 69}},
    };
    for (const Case& spot : cases) {
        EXPECT_EQ(spot.canvas.at(spot.x, spot.y), colour::pixel(spot.colour)) << spot.x << ' ' << spot.y;
    }
}

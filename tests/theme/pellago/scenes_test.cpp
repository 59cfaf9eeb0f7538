#include "engine/theme/pellago/scenes.h"

#include "engine/render/math.h"
#include "tests/kit/drawn.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <set>

using namespace theme_pellago;
using colour::rgb;

TEST(ThemeScenes, GroundsFollowTheirRules) {
    struct Place {
        GroundPaint (*ground)(float x, float y);
        float x;
        float y;
        uint32_t colour;
        uint8_t material = 0;
    };
    constexpr uint32_t PATH = rgb(164, 156, 140);
    constexpr uint32_t JOINT = rgb(123, 117, 105);
    constexpr uint32_t GARDEN_GRASS = rgb(70, 104, 58);
    constexpr uint32_t SHORE_WATER = rgb(30, 58, 86);
    constexpr uint32_t ASPHALT = rgb(70, 62, 66);
    constexpr uint32_t CENTRE_LINE = rgb(240, 200, 90);
    constexpr uint32_t LAKE_SAND = rgb(206, 196, 160);
    const Place places[] = {
        {shrine_garden_ground, -5.5F, 5, rgb(46, 92, 110)},
        {shrine_garden_ground, 6.5F, 0, JOINT}, // frac(9.1)
        {shrine_garden_ground, 6.6F, 0, PATH},
        {shrine_garden_ground, 6.6F, -9, GARDEN_GRASS, MATERIAL_GRASS}, // the path to the shrine ends at the gates
        {shrine_garden_ground, -9.9F, -8.7F, PATH},
        {snowy_shore_ground, 6.1F, -3.9F, SHORE_WATER},
        {snowy_shore_ground, 0, 0.6F, SHORE_WATER},
        {snowy_shore_ground, 0, 0, rgb(108, 112, 120)},
        {desert_road_ground, 1.15F, 1, ASPHALT}, // frac(0.8)
        {desert_road_ground, 1.3F, 2, ASPHALT},  // frac(1.6)
        {desert_road_ground, 1.45F, 3, CENTRE_LINE},
        {desert_road_ground, 0.94F, -0.4F, ASPHALT}, // frac(-0.32) is 0.68
        {desert_road_ground, 0.85F, -1, CENTRE_LINE},
        {desert_road_ground, 2.2F, 0, ASPHALT},
        {lake_island_ground, 1, -1.5F, rgb(88, 140, 70), MATERIAL_GRASS},
        {lake_island_ground, -9.1F, -1, LAKE_SAND}, // in the lake, but too far out
        {lake_island_ground, 11, 11, rgb(96, 150, 72), MATERIAL_GRASS},
        {harbour_hill_ground, 2, 3, rgb(196, 170, 140)},
        {harbour_hill_ground, 2, 2, rgb(76, 100, 70), MATERIAL_GRASS},
    };
    for (const Place& place : places) {
        const GroundPaint paint = place.ground(place.x, place.y);
        EXPECT_EQ(paint.colour, place.colour) << place.x << ' ' << place.y;
        EXPECT_EQ(paint.material, place.material) << place.x << ' ' << place.y;
    }
}

TEST(ThemeScenes, EveryThingStandsOnTheGround) {
    for (const SceneLook& look : SCENE_LOOKS) {
        Drawn drawn;
        look.draw_props(*drawn.context);
        EXPECT_GT(drawn.pixels(), 4000);
        for (const DrawnPixel& pixel : drawn_pixels(*drawn.context)) {
            // Mountains reach over the far edges.
            ASSERT_LT(std::max(pixel.world.x, pixel.world.y), 11.6F);
            ASSERT_GT(std::min(pixel.world.x, pixel.world.y), -12.8F);
        }
    }
}

TEST(ThemeScenes, TheAuroraStaysInTheOpenSky) {
    Drawn drawn;
    RenderContext& context = *drawn.context;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH / 2; ++x) context.frame_depth.at(x, y) = -5;
    }
    const Canvas before = context.frame_colour;
    draw_aurora(context);
    std::set<uint32_t> colours;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (context.frame_colour.at(x, y) == before.at(x, y)) continue;
            EXPECT_GE(x, FRAME_WIDTH / 2);
            EXPECT_LE(y, 56);
            colours.insert(context.frame_colour.at(x, y));
        }
    }
    EXPECT_EQ(colours.size(), 3U);
}

TEST(ThemeScenes, NeonShinesOnBrightOpenGround) {
    Drawn drawn;
    RenderContext& context = *drawn.context;
    constexpr uint32_t GROUNDS[] = {colour::pixel(49, 0, 81), colour::pixel(48, 0, 81), colour::pixel(49, 0, 80)};
    for (size_t pixel = 0; pixel < FRAME_PIXELS; ++pixel) {
        context.frame_colour[pixel] = GROUNDS[pixel % 3];
        context.receiver_mask[pixel] = pixel >= 10000;
        context.ground_depth[pixel] = -3;
        context.frame_depth[pixel] = pixel < 20000 ? -2.0F : -3.0F; // things cover the upper part
    }
    draw_neon_reflections(context);
    size_t lit = 0;
    for (size_t pixel = 0; pixel < FRAME_PIXELS; ++pixel) {
        if (context.frame_colour[pixel] == GROUNDS[pixel % 3]) continue;
        ++lit;
        EXPECT_GE(pixel, 20000U);
        EXPECT_EQ(pixel % 3, 0U);
        if (pixel / 37 % 6 == 1) { EXPECT_EQ(context.frame_colour[pixel], colour::pixel(40, 232, 240)); }
    }
    EXPECT_NEAR(static_cast<double>(lit), 80800 / 3 * 0.3, 400);
}

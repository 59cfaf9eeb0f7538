#include "engine/cart/houses/arch.h"

#include "engine/render/colour.h"
#include "tests/render/picture.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using namespace cart_render;

namespace {

// How many pixels show the arch within reach of a place along its span, between two heights.
long pixels_near(const Arch& arch, float along, float reach, float low, float high) {
    RenderContext context(0, 0, 0);
    draw_arch(context, arch);
    return std::ranges::count_if(drawn_pixels(context), [&](const DrawnPixel& pixel) {
        const float place = arch.along_x ? pixel.world.x : pixel.world.y;
        return std::abs(place - along) < reach && pixel.world.z > low && pixel.world.z < high;
    });
}

} // namespace

TEST(Arch, RuinLosesItsCrownAndPartOfAPier) {
    for (const bool along_x : {true, false}) {
        Arch arch = {.along_x = along_x, .half_span = 2, .height = 3, .colour = colour::rgb(180, 160, 130)};
        EXPECT_GT(pixels_near(arch, 0, 0.3F, 4, 9), 0);
        EXPECT_GT(pixels_near(arch, 2, 0.2F, 2.7F, 2.9F), 0);
        arch.condition = BuildingCondition::ruined;
        EXPECT_EQ(pixels_near(arch, 0, 0.3F, 4, 9), 0);
        EXPECT_GT(pixels_near(arch, -2, 0.2F, 2.7F, 2.9F), 0);
        EXPECT_EQ(pixels_near(arch, 2, 0.2F, 2.7F, 2.9F), 0);
    }
}

TEST(Arch, StonesWeatherOnlyWithTheSettingAndNeverInTheKeystone) {
    constexpr Ramp STONE = {10, 11, 12, 13, 14};
    constexpr Ramp WEATHERED = {20, 21, 22, 23, 24};
    const StoneRing ring = {.half_span = 2, .half_thickness = 0.3F, .keystone_rise = 0.09F, .stone = STONE,
                            .weathered = WEATHERED};
    for (const uint8_t weathering : {15, 16}) {
        const ScopedSetting setting(RENDER_SETTINGS.weathering_pct, weathering);
        RenderContext context(0, 0, 0);
        draw_stone_ring(context, ring);
        long weathered = 0;
        for (const DrawnPixel& pixel : drawn_pixels(context)) {
            if (pixel.colour < 20) continue;
            ++weathered;
            EXPECT_GT(std::abs(pixel.world.x), 0.1F);
        }
        EXPECT_EQ(weathered > 0, weathering == 16);
    }
}

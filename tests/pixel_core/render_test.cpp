#include "engine/pixel_core/pixel_core.h"

#include "engine/pixel_core/stages.h"
#include "engine/render/colour.h"
#include "engine/render/render_settings.h"
#include "tests/pixel_core/sample_scene.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <set>

namespace {

constexpr std::array<uint32_t, 2> GREYS = {0x202020, 0xE0E0E0};

TEST(PixelCoreFrame, StartsWithASkyThatLayersAndSunShareOut) {
    PixelCore core(GREYS);
    core.lights.push_back({});
    core.begin_frame(-0.5F, 3);
    EXPECT_EQ(core.scroll_x, -1);
    EXPECT_TRUE(core.lights.empty());
    EXPECT_EQ(core.gbuf.at(7, 0), (GPixel{.albedo = 0xFF000000 | core.sky_top}));
    EXPECT_EQ(core.gbuf.at(7, 279), (GPixel{.albedo = 0xFF000000 | core.sky_bottom}));

    const auto add_layer = [&](uint32_t colour, int32_t x, uint8_t depth, float parallax) {
        CoreLayer& layer = core.layers.emplace_back(400, depth, parallax, 0.0F);
        layer.fill_rect(x, 100, 10, 1, colour, BevelProfile::Flat, 1, depth, 0, 0, 0);
    };
    add_layer(0x111111, 50, 100, 1);
    add_layer(0x222222, 55, 100, 1);
    add_layer(0x333333, 62, 90, 0.5F);
    core.sun = Vec2{40, 101};
    core.sun_radius = 0;
    core.begin_frame(20, 0);
    const auto colours = [&](int first, int last) {
        std::vector<uint32_t> row;
        for (int x = first; x < last; ++x) row.push_back(core.gbuf.at(x, 100).albedo & 0xFFFFFF);
        return row;
    };
    // At the same depth the later layer wins; the slow one is nearer.
    EXPECT_EQ(colours(33, 37), (std::vector<uint32_t>{0x111111, 0x111111, 0x222222, 0x222222}));
    EXPECT_EQ(colours(51, 54), (std::vector<uint32_t>{core.gbuf.at(300, 100).albedo & 0xFFFFFF, 0x333333, 0x333333}));
    EXPECT_EQ(core.gbuf.at(35, 100).scroll_slot, 3);
    EXPECT_EQ(core.scroll_origins[4].x, 10);
    EXPECT_EQ(core.gbuf.at(40, 100).albedo, 0xFF222222); // not the sun
    EXPECT_EQ(core.gbuf.at(40, 101).albedo, 0xFF000000 | core.sun_color); // though its radius is 0
}

// The shadow of one pixel, step by step.
int sun_shadow(const PixelCore& core, int x, int y) {
    const GPixel& own = core.gbuf.at(x, y);
    if (own.layer == 255 || own.layer <= core.unlit_max_layer) return 255;
    const Vec2 sun = core.sun_dir * (1.0F / length(core.sun_dir));
    int hits = 0;
    float step = 1.5F;
    for (float t = 2; t <= static_cast<float>(core.sun_shadow_steps); t += step) {
        const auto at_x = static_cast<int>(std::lround(static_cast<float>(x) + sun.x * t));
        const auto at_y = static_cast<int>(std::lround(static_cast<float>(y) + sun.y * t));
        if (!inside_frame(at_x, at_y)) break;
        const GPixel& other = core.gbuf.at(at_x, at_y);
        const bool in_front = other.layer < own.layer - 3 && other.layer > core.unlit_max_layer &&
                              0.9F * static_cast<float>(own.layer - other.layer) >= t - 2.0F;
        const bool occluded = other.occluder && other.layer <= own.layer + 4 && t >= 3.0F;
        if ((in_front || occluded) && ++hits == 2) break;
        if (t > 8) step = 3;
    }
    return hits == 0 ? 255 : hits == 1 ? 163 : 71;
}

TEST(PixelCoreRender, CastsTheSunsShadows) {
    const auto core = make_sample_scene();
    draw_sample_scene(*core, 31, 0);
    pixel_core::cast_sun_shadows(*core);
    std::set<int> shades;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            ASSERT_EQ(core->sun_shadow.at(x, y), sun_shadow(*core, x, y)) << x << ' ' << y;
            shades.insert(core->sun_shadow.at(x, y));
        }
    }
    EXPECT_EQ(shades.size(), 3U);

    // They stay until the camera has moved by a pixel.
    core->begin_frame(31.9F, 0);
    pixel_core::cast_sun_shadows(*core);
    EXPECT_EQ(std::ranges::count(core->sun_shadow, 255) == static_cast<ptrdiff_t>(FRAME_PIXELS), false);
    core->layers.clear();
    core->begin_frame(32, 0);
    pixel_core::cast_sun_shadows(*core);
    EXPECT_EQ(std::ranges::count(core->sun_shadow, 255), static_cast<ptrdiff_t>(FRAME_PIXELS));
}

TEST(PixelCoreRender, ThrowsLightBackAndStopsItAtWalls) {
    PixelCore core(GREYS);
    core.sky_top = core.sky_mid = core.sky_bottom = 0;
    core.begin_frame(0, 0);
    core.fill_bevel_rect(100, 60, 4, 80, 0xFFFFFF, BevelProfile::Flat, 100, 255, 0);
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 120; x < 140; ++x) core.plot(x, y, {.layer = 100, .occluder = 1});
    }
    pixel_core::bounce_light(core);
    EXPECT_GT(core.bounce_r.at(102, 102), core.bounce_r.at(82, 102));
    EXPECT_GT(core.bounce_r.at(82, 102), 0.001F);
    EXPECT_GT(core.bounce_r.at(122, 102), 0.001F);    // into the wall
    EXPECT_EQ(core.bounce_r.at(160, 102), 0.0F);      // not through it
    EXPECT_GT(core.bounce_r.at(102 - 58, 102), 0.0F); // as far to the open side
    EXPECT_FLOAT_EQ(core.bounce_r.at(102, 102), core.bounce_g.at(102, 102));
}

TEST(PixelCoreRender, LightsWhatIsInReachAndInRange) {
    PixelCore core(GREYS);
    const auto light_at = [&](int x, const PointLight& light) {
        core.begin_frame(0, 0);
        core.fill_bevel_rect(0, 0, 300, 280, 0x808080, BevelProfile::Flat, 100, 0, 0);
        for (int x = 133; x < 137; ++x) core.plot(x, 100, {.layer = 100, .occluder = 1}); // met by one sample
        core.lights = {light};
        pixel_core::light_points(core, pixel_core::LightLevel::Full);
        return core.light_r.at(x, 100);
    };
    const PointLight small{.x = 100, .y = 100, .radius = 2};
    EXPECT_GT(light_at(103, small), 0.0F); // it has at least a radius of 4
    EXPECT_EQ(light_at(104, small), 0.0F);
    PointLight wide{.x = 100, .y = 100, .radius = 100};
    EXPECT_GT(light_at(110, wide), light_at(150, wide));
    const float open = light_at(150, wide);
    wide.shadows = 1;
    EXPECT_FLOAT_EQ(light_at(150, wide), open * 0.68F);
    wide.x = 280;
    EXPECT_EQ(light_at(310, wide), 0.0F); // the sky
    wide.max_layer = 99;
    EXPECT_EQ(light_at(270, wide), 0.0F);
    wide = {.x = -500, .y = 100, .radius = 100};
    EXPECT_EQ(light_at(0, wide), 0.0F);
}

TEST(PixelCoreRender, MirrorsWhatStandsAboveTheWater) {
    const ScopedSetting off(RENDER_SETTINGS.lighting, 3);
    PixelCore core(GREYS);
    Canvas canvas;
    const auto mirrored = [&](int32_t row) {
        core.begin_frame(0, 0);
        core.fill_bevel_rect(0, 140, 360, 140, 0, BevelProfile::Flat, 100, 0, 3);
        core.fill_bevel_rect(50, 130, 10, 5, 0xFF8000, BevelProfile::Flat, 90, 200, 0);
        core.reflection = WaterReflection{row, 0, {1, 1, 0.5F}};
        core.render(canvas);
        return canvas.at(55, 147);
    };
    EXPECT_EQ(mirrored(0), 0xFF000000);
    EXPECT_EQ(mirrored(280), 0xFF000000);
    // Row 147 shows row 132 at (1 - 7/96) * 0.72 of its light.
    EXPECT_EQ(mirrored(140), 0xFF0055AA);
    EXPECT_EQ(core.gbuf.at(55, 147).emission, 86);
    EXPECT_EQ(canvas.at(55, 132), 0xFF0080FF);
}

TEST(PixelCoreRender, ASparkHasNoHalo) {
    std::vector<uint32_t> greys;
    for (uint32_t grey = 0; grey < 256; grey += 8) greys.push_back(0x010101 * grey);
    for (const uint8_t level : {1, 2}) {
        const ScopedSetting lighting(RENDER_SETTINGS.lighting, level);
        for (const int size : {1, 8}) {
            PixelCore core(greys);
            core.begin_frame(0, 0);
            core.fill_bevel_rect(180, 140, size, size, 0xFFFFFF, BevelProfile::Flat, 100, 255, 0);
            const auto pictures_differ = [&] {
                Canvas glowing, plain;
                core.render(glowing);
                const ScopedSetting no_glow(RENDER_SETTINGS.glow, 0);
                core.render(plain);
                return glowing != plain;
            };
            EXPECT_EQ(pictures_differ(), size > 1) << int{level};
        }
    }
}

class PixelCoreLevels : public testing::TestWithParam<uint8_t> {};

TEST_P(PixelCoreLevels, ShowOnlyPaletteColoursAndUnlitOnes) {
    const ScopedSetting level(RENDER_SETTINGS.lighting, GetParam());
    const auto core = make_sample_scene();
    draw_sample_scene(*core, 0, 0);
    core->fill_bevel_rect(11, 11, 31, 31, 0x123457, BevelProfile::Flat, 30, 0, 4);
    Canvas canvas;
    core->render(canvas);
    const auto& palette = core->palette.canvas_colors;
    const std::set<uint32_t> colours(palette.begin(), palette.end());
    int foreign = 0;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (x >= 11 && x < 42 && y >= 11 && y < 42) ASSERT_EQ(canvas.at(x, y), 0xFF573412);
            else foreign += !colours.contains(canvas.at(x, y));
        }
    }
    EXPECT_EQ(foreign, 0);

    // What glows has a halo, unless glow is off.
    const auto brightness = [&] {
        uint64_t sum = 0;
        for (const uint32_t pixel : canvas) sum += colour::red(pixel) + colour::green(pixel) + colour::blue(pixel);
        return sum;
    };
    const uint64_t glowing = brightness();
    const ScopedSetting no_glow(RENDER_SETTINGS.glow, 0);
    core->render(canvas);
    EXPECT_GT(glowing, brightness() + 10000);
}
INSTANTIATE_TEST_SUITE_P(Lit, PixelCoreLevels, testing::Values(0, 1, 2));

uint32_t code_of_pictures() {
    uint32_t code = 17;
    const auto core = make_sample_scene();
    Canvas canvas;
    for (const uint8_t level : {0, 1, 2, 3}) {
        const ScopedSetting setting(RENDER_SETTINGS.lighting, level);
        draw_sample_scene(*core, 40.0F + level, 1);
        core->render(canvas);
        for (const uint32_t pixel : canvas) code = (code ^ pixel) * 16777619;
    }
    return code;
}

TEST(PixelCoreRender, IsTheSameOnOneCore) {
    if (KEPLOW_EMULATED) GTEST_SKIP();
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const char* before = std::getenv("KP_SINGLE_CORE");
    setenv("KP_SINGLE_CORE", before ? "0" : "1", 1);
    const auto draw_and_exit = [] {
        std::fprintf(stderr, "%u", code_of_pictures());
        std::exit(0);
    };
    EXPECT_EXIT(draw_and_exit(), testing::ExitedWithCode(0), std::to_string(code_of_pictures()));
    if (before) setenv("KP_SINGLE_CORE", before, 1);
    else unsetenv("KP_SINGLE_CORE");
}

} // namespace

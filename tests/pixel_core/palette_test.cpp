#include "engine/pixel_core/palette.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <thread>

#include <unistd.h>

namespace {

using pixel_core::OkLab;

uint32_t level(uint32_t step) { return (step * 255 + 15) / 31; }

const PaletteMatch& cell(const CorePalette& palette, uint32_t r, uint32_t g, uint32_t b) {
    return palette.nearest_table[r * 1024 + g * 32 + b];
}

TEST(CorePalette, KeepsAtMost256ColoursAndNeverNone) {
    const CorePalette fallback = CorePalette::build({});
    EXPECT_EQ(fallback.rgb_colors, (std::vector<uint32_t>{0x101218, 0xF4EEE4}));
    EXPECT_EQ(fallback.canvas_colors, (std::vector<uint32_t>{0xFF181210, 0xFFE4EEF4}));

    std::vector<uint32_t> many;
    for (uint32_t i = 0; i < 300; ++i) many.push_back(0xAB000000 + i * 701);
    const CorePalette full = CorePalette::build(many);
    EXPECT_EQ(full.rgb_colors.size(), 256U);
    EXPECT_EQ(full.rgb_colors[255], 255U * 701);
}

TEST(CorePalette, FindsTheNearestColourOfAll) {
    std::vector<uint32_t> colours;
    for (uint32_t i = 0; i < 60; ++i) colours.push_back(i * 2654435761U >> 8);
    colours.push_back(colours[7]); // the first of two equal ones wins
    const CorePalette palette = CorePalette::build(colours);
    for (uint32_t i = 0; i < 32768; i += 61) {
        const uint32_t colour = level(i >> 10) << 16 | level(i >> 5 & 31) << 8 | level(i & 31);
        const OkLab own = pixel_core::srgb_to_oklab(colour);
        const auto distance = [&](uint32_t other) {
            const OkLab lab = pixel_core::srgb_to_oklab(other);
            return std::hypot(own.lightness - lab.lightness, own.a - lab.a, own.b - lab.b);
        };
        float least = 9;
        for (const uint32_t other : colours) least = std::min(least, distance(other));
        const uint8_t nearest = palette.nearest_table[i].nearest;
        EXPECT_NEAR(distance(colours[nearest]), least, 1e-6F) << i;
        EXPECT_NE(nearest, 60);
    }
}

TEST(CorePalette, DithersOnlyBetweenNearColours) {
    const uint32_t dark = level(12) * 0x010101;
    const uint32_t light = level(16) * 0x010101;
    const CorePalette near = CorePalette::build(std::vector{dark, light});
    EXPECT_EQ(cell(near, 12, 12, 12), (PaletteMatch{0, 0, 0, 0}));
    EXPECT_EQ(cell(near, 16, 16, 16), (PaletteMatch{1, 1, 0, 0}));
    EXPECT_EQ(cell(near, 13, 13, 13).second, 1);
    EXPECT_GT(cell(near, 14, 14, 14).mix, 200);

    const CorePalette far = CorePalette::build(std::vector{0x000000U, 0xFFFFFFU});
    for (const PaletteMatch& match : far.nearest_table) ASSERT_EQ(match.mix, 0);
}

// As when the player switches off while a loop is being saved.
[[noreturn]] void exit_while_building() {
    alarm(20);
    std::atexit([] { std::this_thread::sleep_for(std::chrono::milliseconds(50)); }); // after static objects are gone
    static std::atomic<bool> built;
    std::thread([] {
        for (;;) built = !CorePalette::build({}).rgb_colors.empty();
    }).detach();
    while (!built) std::this_thread::yield();
    std::exit(0);
}

TEST(CorePalette, TheProgramEndsWhileOneIsBuilt) {
    if (KEPLOW_EMULATED) GTEST_SKIP();
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(exit_while_building(), testing::ExitedWithCode(0), "");
}

TEST(CorePalette, MakesRampsBlendsAndMerges) {
    using Colours = std::vector<uint32_t>;
    const Colours black_white = {0x000000, 0xFFFFFF};
    EXPECT_EQ(pixel_core::oklab_ramp(black_white, 3), (Colours{0x000000, 0x636363, 0xFFFFFF}));
    const Colours primaries = {0xFF0000, 0x00FF00, 0x0000FF};
    EXPECT_EQ(pixel_core::oklab_ramp(primaries, 3), primaries);

    EXPECT_EQ(pixel_core::blend_palettes(primaries, black_white, -1, 5),
              (Colours{0xFF0000, 0x00FF00, 0x00FF00, 0x0000FF, 0x0000FF}));
    EXPECT_EQ(pixel_core::blend_palettes(primaries, black_white, 2, 2), black_white);
    EXPECT_EQ(pixel_core::blend_palettes({}, primaries, 0.5F, 4), Colours{});

    const std::vector<Colours> lists = {{3, 1, 0xFF000003}, {1, 2}};
    EXPECT_EQ(pixel_core::merge_palette(lists, Colours{5, 2}), (Colours{3, 1, 2, 5}));
    EXPECT_EQ(pixel_core::merge_palette({}, {}), black_white);
}

} // namespace

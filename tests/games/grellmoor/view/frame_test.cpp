#include "games/grellmoor/view/view.h"

#include <gtest/gtest.h>

#include <utility>

namespace grellmoor::render {
namespace {

struct GrellmoorFrame : testing::Test {
    const ArtSet art = make_art();
    PixelCore core{frame_palette()};
    Canvas canvas;
    Kingdom kingdom;

    void draw() { draw_frame(kingdom, art, core, canvas); }

    // Columns and rows of the screen.
    std::vector<std::pair<int, int>> stars() const {
        std::vector<std::pair<int, int>> found;
        for (int y = 0; y < 120; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                const uint32_t albedo = core.gbuf.at(x, y).albedo & 0xFFFFFF;
                if (albedo == 0xE8EEF8 || albedo == 0x8A9AB8) found.emplace_back(x, y);
            }
        }
        return found;
    }
};

TEST_F(GrellmoorFrame, HasTheSkyOfTheHour) {
    struct Case {
        float clock;
        bool red_moon;
        uint32_t sky_top;
        Vec2 sun;
        uint32_t sun_color;
    };
    constexpr std::array<Case, 8> CASES = {{
        {14, false, 0x3A6A9C, {192.7273F, 28.9364F}, 0xFFF5DB},
        {5, true, 0x121C31, {40, 120}, 0xFFD08A}, // a red moon counts only by night
        {21, true, 0x111327, {311.5152F, 111.2548F}, 0xFFD391},
        {21.5F, false, 0x0B0D1A, {300, 110}, 0xDFE6F0},
        {21.5F, true, 0x2E0B15, {300, 110}, 0xE04838},
        {4.9F, true, 0x31121F, {63.2F, 107.0687F}, 0xE04838},
        {1.25F, false, 0x050811, {180, 40}, 0xDFE6F0},
        {24, false, 0x04060C, {220, 49.3782F}, 0xDFE6F0},
    }};
    for (const Case& c : CASES) {
        kingdom.clock = c.clock;
        kingdom.red_moon = c.red_moon;
        draw();
        EXPECT_EQ(core.sky_top, c.sky_top) << c.clock;
        EXPECT_NEAR(core.sun->x, c.sun.x, 0.001F) << c.clock;
        EXPECT_NEAR(core.sun->y, c.sun.y, 0.001F) << c.clock;
        EXPECT_EQ(core.sun_color, c.sun_color) << c.clock;
    }
}

TEST_F(GrellmoorFrame, StarsStayOnTheScreen) {
    kingdom.camera_x = 1000;
    kingdom.clock = 20.5F;
    draw();
    EXPECT_TRUE(stars().empty());
    kingdom.clock = 21;
    draw();
    const size_t first = stars().size();
    kingdom.clock = 22;
    draw();
    const auto all = stars();
    EXPECT_GT(first, 0U);
    EXPECT_GT(all.size(), first);
    EXPECT_LE(all.size(), 70U);
    kingdom.camera_x = 1037;
    draw();
    EXPECT_EQ(stars(), all);
}

TEST_F(GrellmoorFrame, AFlickeringTorchLeavesTheNightAroundItDark) {
    kingdom.clock = 23;
    kingdom.camera_x = 1000;
    kingdom.walls = {{.x = 1180, .side = -1, .level = 4, .hp = 36, .build = {}}};
    std::vector<uint32_t> before;
    size_t changed = 0;
    for (int flame = 0; flame < 24; ++flame) {
        kingdom.time = static_cast<float>(flame) / 12;
        draw();
        std::vector<uint32_t> around;
        for (int y = 100; y < 140; ++y) {
            for (int x = 160; x < 210; ++x) around.push_back(canvas.at(x, y));
        }
        for (size_t i = 0; i < before.size(); ++i) changed += before[i] != around[i];
        before = around;
    }
    EXPECT_LT(changed / 23, 100U); // most of them the flame itself
}

TEST_F(GrellmoorFrame, TheNearestLampsBurn) {
    kingdom.clock = 22;
    kingdom.camera_x = 1000.4F;
    for (float away = 100; away > 0; away -= 10) {
        kingdom.murk.push_back({.x = 1180 + away, .loot = {}});
        kingdom.murk.push_back({.x = 1180 - away, .loot = {}});
    }
    draw();
    ASSERT_EQ(core.lights.size(), 16U);
    for (size_t i = 0; i < 16; ++i) { // of two at the same distance, the first that was drawn
        const auto away = static_cast<float>(10 * (i / 2 + 1));
        EXPECT_EQ(core.lights[i].x, i % 2 == 0 ? 1180 + away : 1180 - away);
    }
    EXPECT_EQ(core.lights[0].max_layer, 158);
}

TEST_F(GrellmoorFrame, TheCameraShakesByWholePixels) {
    struct Case {
        float camera_x, shake;
        int32_t scroll;
    };
    kingdom.time = 0.025F; // the sine is near 1
    for (const Case c : {Case{100.5F, 0, 101}, {100.4F, 0, 100}, {100.4F, 3, 103}, {100.4F, -3, 100}}) {
        kingdom.camera_x = c.camera_x;
        kingdom.shake = c.shake;
        draw();
        EXPECT_EQ(core.scroll_x, c.scroll);
    }
    kingdom.camera_x = kingdom.shake = 3e38F; // of an edited save
    draw();
}

} // namespace
} // namespace grellmoor::render

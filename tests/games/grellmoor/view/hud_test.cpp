#include "engine/render/colour.h"
#include "engine/ui/font.h"
#include "games/grellmoor/view/view.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace grellmoor::render {
namespace {

const ArtSet& art() {
    static const ArtSet made = make_art();
    return made;
}

Canvas hud(const Kingdom& kingdom, uint32_t background = 0) {
    Canvas canvas(background);
    draw_hud(kingdom, art(), canvas);
    return canvas;
}

Kingdom with_banner(const char* text, float time) {
    Kingdom kingdom;
    kingdom.banner_text = text;
    kingdom.banner_time = time;
    return kingdom;
}

bool anything_in(const Canvas& canvas, int left, int top, int right, int bottom) {
    for (int y = top; y < bottom; ++y) {
        for (int x = left; x < right; ++x) {
            if (canvas.at(x, y) != 0) return true;
        }
    }
    return false;
}

TEST(GrellmoorHud, CountsCoins) {
    struct Case {
        uint32_t coins;
        bool last_coin; // the fortieth
        bool text;
    };
    for (const Case& c : {Case{0, false, false}, {39, false, false}, {40, true, false}, {41, true, true}}) {
        Kingdom kingdom;
        kingdom.purse_show = 1;
        kingdom.monarch.coins = c.coins;
        const Canvas canvas = hud(kingdom);
        EXPECT_EQ(anything_in(canvas, 237, 24, 240, 28), c.last_coin) << c.coins;
        EXPECT_EQ(anything_in(canvas, 243, 0, 360, 40), c.text) << c.coins;
        EXPECT_TRUE(anything_in(canvas, 192, 12, 220, 20)) << c.coins; // or EMPTY

        kingdom.purse_bounce = 0.1F;
        const Canvas higher = hud(kingdom);
        EXPECT_TRUE(std::equal(canvas.begin() + FRAME_WIDTH, canvas.end(), higher.begin())) << c.coins;
    }
    EXPECT_TRUE(hud({}) == Canvas{});
    Kingdom paying;
    paying.ring.phase = PayPhase::Pressed;
    EXPECT_FALSE(hud(paying) == Canvas{});
}

TEST(GrellmoorHud, TypesTheBannerInPlace) {
    struct Case {
        float banner_time;
        std::string_view shown;
    };
    for (const Case& c : {Case{3.99F, ""}, {4.0F - 0.07F, "Ü"}, {3.85F, "ÜB"}, {3.0F, "ÜBER"}}) {
        const Canvas canvas = hud(with_banner("ÜBER", c.banner_time));
        Canvas expected;
        font::draw_text(expected, 157, 44, c.shown, colour::pixel(0xF2, 0xE6, 0xC8), colour::pixel(0x14, 0x10, 0x18),
                        2);
        EXPECT_TRUE(canvas == expected) << c.shown;
    }
}

TEST(GrellmoorHud, AnnouncesRedMoons) {
    const auto announces = [](uint32_t day, const char* banner) {
        Kingdom kingdom = with_banner(banner, 1);
        kingdom.day = day;
        return anything_in(hud(kingdom), 0, 65, 360, 75);
    };
    EXPECT_TRUE(announces(10, "DAY X"));
    EXPECT_FALSE(announces(11, "DAY XI"));
    EXPECT_FALSE(announces(10, "THE CROWN IS LOST"));
}

TEST(GrellmoorHud, DarkensALostReign) {
    Kingdom kingdom = with_banner("LOST", 0);
    kingdom.game_over = true;
    kingdom.game_over_time = 4;
    const Canvas canvas = hud(kingdom, 0x00FF8007);
    EXPECT_EQ(canvas.at(0, 0), 0xFF3F2001);
    const auto row_has_text = [&canvas](int y) {
        return std::any_of(&canvas.at(0, y), &canvas.at(0, y + 1), [](uint32_t pixel) { return pixel != 0xFF3F2001; });
    };
    EXPECT_TRUE(row_has_text(112));
    EXPECT_FALSE(row_has_text(139));
    kingdom.banner_time = 1;
    EXPECT_TRUE(canvas == hud(kingdom, 0x00FF8007)); // the same words aren't at the top, too
    kingdom.game_over_time = 4.01F;
    EXPECT_FALSE(canvas == hud(kingdom, 0x00FF8007)); // the days ruled
}

TEST(GrellmoorHud, CutsSpritesAtTheEdge) {
    const CoreSprite sprite{{1, 0, 0, 2}, {}, {}, 2, 2};
    Canvas canvas;
    blit_to_canvas(canvas, sprite, -1, -1, 2);
    EXPECT_EQ(canvas.at(0, 0), 0xFF180D0A); // 0x0A0D18, red lowest
    EXPECT_EQ(canvas.at(1, 0), 0);
    EXPECT_EQ(canvas.at(1, 1), 0xFF2C1A12);
    EXPECT_EQ(canvas.at(2, 2), 0xFF2C1A12);
    EXPECT_EQ(std::ranges::count(canvas, 0U), FRAME_PIXELS - 5);
}

} // namespace
} // namespace grellmoor::render

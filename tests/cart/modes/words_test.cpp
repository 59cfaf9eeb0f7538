#include "engine/cart/modes/modes.h"
#include "engine/cart/read/load.h"
#include "engine/cart/stage/marks.h"
#include "engine/render/colour.h"
#include "engine/ui/colours.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

// The first row with this colour.
auto top_of(const Canvas& canvas, uint32_t colour) {
    return (std::ranges::find(canvas, colour) - canvas.begin()) / FRAME_WIDTH;
}

} // namespace

TEST(Words, EachIsWholeOrLeftOut) {
    for (const Vec2 at : {Vec2{180, 140}, {-1e30F, -1e30F}, {1e30F, 1e30F}, {NAN, NAN}}) {
        Canvas canvas;
        cart::WorldWords words(canvas, {});
        const auto colour = [](int i) { return colour::pixel(255, 240, static_cast<uint8_t>(i)); };
        for (int i = 0; i < 16; ++i) words.write({.text = "TURNIP!", .colour = colour(i)}, at);
        const auto whole = std::ranges::count(canvas, colour(0));
        EXPECT_GT(whole, 50) << at.x;
        EXPECT_EQ(std::ranges::count(canvas, colour(1)), whole) << at.x;
        for (int i = 2; i < 16; ++i) {
            const auto ink = std::ranges::count(canvas, colour(i));
            EXPECT_TRUE(ink == 0 || ink == whole) << i;
        }
    }
}

TEST(Words, ThatRiseSideBySideDontChangePlaces) {
    constexpr uint32_t FIRST = colour::pixel(255, 240, 0), SECOND = colour::pixel(255, 240, 1);
    for (float row = 160; row > 100; row -= 0.4F) {
        Canvas canvas;
        cart::WorldWords words(canvas, {});
        words.write({.text = "HIT", .colour = FIRST}, {180, row});
        words.write({.text = "HIT", .colour = SECOND}, {190, row - 0.3F});
        EXPECT_NEAR(top_of(canvas, FIRST) - top_of(canvas, SECOND), 10, 1) << row;
    }
}

TEST(Words, HaveTheSameOutlineInAllMenuThemes) {
    const auto written = [](uint32_t theme) {
        const ui::ThemeScope scope(theme);
        Canvas canvas;
        cart::WorldWords(canvas, {}).write({.text = "+10", .colour = colour::pixel(40, 30, 60)}, {180, 140});
        return canvas;
    };
    for (const uint32_t theme : {1U, 5U}) EXPECT_EQ(written(theme), written(0)) << theme;
}

TEST(Words, OfACourierDontChangePlaces) {
    CartGame game(
        cart::load_cart(R"({"mode": "courier", "auto_scene": false, "props": [{"kind": "pond", "w": 8, "d": 3}],
        "entities": [{"name": "Ines", "role": "npc", "at": [[1, 2.3]]}]})")
            .value());
    const auto distance = [&] {
        const std::vector<Popup> words = modes::words_over(game);
        return words.at(0).height - words.at(1).height; // TO: Ines, [B] ASHORE
    };
    game.clock = 0;
    const float before = distance();
    game.clock = 0.3F;
    EXPECT_NEAR(distance(), before, 0.001F);
}

TEST(Words, TellWhatCanBeDoneHere) {
    struct Case {
        std::string_view cart, word;
    };
    for (const auto& [cart, word] : {
             Case{R"({"props": [{"kind": "doorway", "x": 1, "y": 0}], "interiors": [{}])", "ENTER"},
             {R"({"mode": "heist", "props": [{"kind": "lamp", "x": 1, "y": 0}])", "[B] SNUFF"},
             {R"({"mode": "cricket")", "[A] RUN!"},
             {R"({"mode": "courier", "entities": [{"name": "Ines", "role": "npc", "at": [[6, 4]]}])", "TO: Ines"},
         }) {
        const std::string json = std::string(cart) + R"(, "auto_scene": false, "player": {"x": 0, "y": 0}})";
        CartGame game(cart::load_cart(json).value());
        game.phase = CartPhase::Play;
        game.cricket.state = CricketState::InPlay;
        game.popups.clear();
        const auto tells = [&] {
            const std::vector<Popup> words = modes::words_over(game);
            return std::ranges::find(words, word, &Popup::text) != words.end();
        };
        EXPECT_TRUE(tells()) << word;
        game.phase = CartPhase::Won;
        EXPECT_FALSE(tells()) << word;
    }
}

TEST(Words, NobodyIsAskedThroughADoorThatLeadsNowhere) {
    const CartGame game(cart::load_cart(R"({"auto_scene": false, "player": {"x": 0, "y": 0},
        "props": [{"kind": "doorway", "x": 1, "y": 0}]})")
                            .value());
    EXPECT_TRUE(modes::words_over(game).empty());
}

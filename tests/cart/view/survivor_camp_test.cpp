#include "engine/base/number.h"
#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/view/view.h"
#include "engine/render/colour.h"
#include "engine/ui/font.h"

#include <gtest/gtest.h>

namespace {

struct Camp {
    CartGame game;
    RogueRun& run = game.survivor_run;

    explicit Camp(std::string_view cart = R"({"auto_scene": false})") : game(cart::load_cart(cart).value()) {
        game.clock = 0.5F;
        game.message.clear();
    }
    Canvas scene() const {
        RenderContext context(12, 0, 0);
        roguelike::draw_camp_scene(game, context);
        return context.frame_colour;
    }
    Canvas shop() const {
        RenderContext context(12, 0, 0);
        roguelike::draw_camp_shop(game, context);
        return context.frame_colour;
    }
    // Writing a text again over itself changes nothing.
    bool shows(int x, int y, std::string_view text, uint32_t colour) const {
        const Canvas before = shop();
        Canvas after = before;
        font::draw_text(after, x, y, text, colour);
        return after == before;
    }
};

constexpr uint32_t AFFORDABLE = colour::pixel(255, 236, 114), DEAR = colour::pixel(172, 170, 188);

} // namespace

TEST(SurvivorCamp, OnlyTheHeroUnderTheCursorWaves) {
    Camp camp;
    camp.run.camp_cursor = 4; // the first again
    const Canvas first = camp.scene();
    camp.run.camp_cursor = 1;
    EXPECT_NE(camp.scene(), first);
    // In the armory the cursor stands on a card.
    camp.run.camp_screen = 1;
    const Canvas armory = camp.scene();
    camp.run.camp_cursor = 0;
    EXPECT_EQ(camp.scene(), armory);
}

TEST(SurvivorCamp, PricesHangOverTheHeroesWhereverTheCampIs) {
    constexpr uint32_t KEYHOLE = colour::pixel(28, 24, 36);
    constexpr std::string_view CARTS[] = {R"({"auto_scene": false})",
                                          R"({"auto_scene": false, "custom_biome": "sky_orchard"})"};
    for (const std::string_view cart : CARTS) {
        Camp camp(cart);
        const Vec2 seat = roguelike::camp_seat(camp.game, 3);
        RenderContext context(12, 0, 0);
        const Projected above = context.project(seat.x, seat.y, cart::ground_height(camp.game, seat) + 2.35F);
        const int x = num::round_to_i32(above.x) - 8, y = num::round_to_i32(above.y) + 1;
        EXPECT_EQ(camp.shop().at(x, y), KEYHOLE) << cart;
        camp.run.meta.heroes = 15;
        EXPECT_NE(camp.shop().at(x, y), KEYHOLE) << cart;
    }
}

TEST(SurvivorCamp, AHeroCanBeBoughtForExactlyThePrice) {
    Camp camp;
    camp.run.camp_cursor = 1;
    camp.run.meta.coins = HEROES[1].price;
    EXPECT_TRUE(camp.shows(262, 231, "[A] 75", colour::pixel(255, 228, 88)));
    --camp.run.meta.coins;
    EXPECT_TRUE(camp.shows(262, 231, "[A] 75", colour::pixel(214, 136, 130)));
    camp.run.meta.heroes = 2;
    EXPECT_TRUE(camp.shows(254, 231, "[A] PLAY", colour::pixel(136, 252, 178)));
}

TEST(SurvivorCamp, TheArmorySellsCardsAndThenTheirLevels) {
    Camp camp;
    RogueMeta& meta = camp.run.meta;
    camp.run.camp_screen = 1;
    meta.cards = 0xFFFF & ~(1U << COIL);
    meta.coins = 30;
    EXPECT_TRUE(camp.shows(266, 229, "[A] 30c", AFFORDABLE));
    EXPECT_TRUE(camp.shows(58, 246, "Shop exclusive · Buy to add to pool", colour::pixel(144, 244, 178)));

    meta.cards = 0xFFFF;
    meta.card_levels[COIL] = 1; // the second level costs 20 + 12
    EXPECT_TRUE(camp.shows(257, 229, "[A] UP 32c", DEAR));
    EXPECT_TRUE(camp.shows(58, 246, "+14% eff  (1/1)", colour::pixel(144, 244, 178)));
    meta.card_levels[COIL] = CARD_LEVEL_LIMIT;
    meta.coins = 9999;
    EXPECT_TRUE(camp.shows(272, 229, "MAXED", DEAR));

    const Canvas last = camp.shop();
    camp.run.camp_cursor = 99;
    EXPECT_EQ(camp.shop(), last);
    meta = {.cards = 0xFFFF}; // nothing to show
    EXPECT_NE(camp.shop(), last);
}

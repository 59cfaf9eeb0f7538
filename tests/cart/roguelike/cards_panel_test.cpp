#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/card_grid.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/ui/font.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

struct Panel {
    CartGame game{cart::load_cart(R"({"auto_scene": false})").value()};
    RogueRun& run = game.survivor_run;

    Canvas picture() const {
        Canvas canvas;
        roguelike::draw_cards_panel(game, canvas);
        return canvas;
    }
    // Writing a text again over itself changes nothing.
    bool shows(int x, int y, std::string_view text, uint32_t colour) const {
        const Canvas before = picture();
        Canvas after = before;
        font::draw_text(after, x, y, text, colour);
        return after == before;
    }
    bool shows_effect(std::string_view text) const { return shows(56, 203, text, colour::pixel(144, 244, 178)); }
    bool shows_synergy(std::string_view text) const { return shows(56, 215, text, colour::pixel(242, 206, 118)); }
};

std::vector<uint32_t> visible(uint32_t count, uint32_t selected) {
    std::vector<uint32_t> cards;
    const auto note = [&](uint32_t index, int32_t, int32_t) { cards.push_back(index); };
    roguelike::for_each_visible_card(count, selected, note);
    return cards;
}

} // namespace

TEST(CardsPanel, ScrollsByRowsOfFour) {
    using List = std::vector<uint32_t>;
    EXPECT_EQ(visible(1, 0), (List{0}));
    EXPECT_EQ(visible(9, 0), (List{0, 1, 2, 3, 4, 5, 6, 7}));
    EXPECT_EQ(visible(9, 8), (List{4, 5, 6, 7, 8}));
    EXPECT_EQ(visible(16, 8), (List{4, 5, 6, 7, 8, 9, 10, 11}));
    EXPECT_EQ(visible(16, 15), (List{8, 9, 10, 11, 12, 13, 14, 15}));
}

TEST(CardsPanel, AddsUpWhatACardDoes) {
    struct Case {
        Card card;
        uint8_t copies;
        uint8_t level;
        uint8_t synergies;
        std::string_view effect;
    };
    constexpr Case CASES[] = {
        {FAN, 2, 5, 0, "TOTAL: +4 shots/volley (170% eff)"},
        {HASTE, 1, 0, 0, "TOTAL: -17% attack cooldown (x1)"},
        {HASTE, 9, 5, 0, "TOTAL: -66% attack cooldown (x9)"},
        {STRIDE, 2, 1, 0, "TOTAL: +32% move speed (+2 HP)"},
        {EDGE, 2, 2, 0, "TOTAL: +3 Dmg & +28% knockback"},
        {PIERCE, 3, 0, 0, "TOTAL: +3 bolt pierce hits"},
        {REACH, 6, 0, 0, "TOTAL: +5.1u blade reach & +160deg arc"},
        {MAGNET, 2, 0, 0, "TOTAL: 5.5u pull · 24% coin luck"},
        {SHIELD, 2, 0, 0, "TOTAL: 2 guard blade(s) (1 dmg)"},
        {SHIELD, 2, 0, 4, "TOTAL: 2 guard blade(s) (2 dmg) STORM!"},
        {RIME, 1, 5, 0, "TOTAL: -42% chill slow for 4.4s"},
        {CINDER, 1, 1, 0, "TOTAL: 2 fire dmg/0.5s (3.9s)"},
        {COIL, 2, 0, 2, "TOTAL: 3 chain lightning jumps"},
        {KEG, 9, 0, 0, "TOTAL: 7 AoE dmg (6.7u blast)"},
        {CRIT, 9, 0, 8, "TOTAL: 75% chance for 3x (4x Elite) Crit"},
        {BLOOD, 1, 1, 0, "TOTAL: +1 Heart every 12 kills"},
        {BLOOD, 9, 5, 0, "TOTAL: +1 Heart every 6 kills"},
        {DUAL, 3, 1, 0, "TOTAL: Dual 360 sweep (+3 dmg)"},
        {PRISM, 1, 0, 0, "TOTAL: Hits split into 2 prism shards"},
    };
    for (const Case& c : CASES) {
        Panel panel;
        panel.run.card_stacks[c.card] = c.copies;
        panel.run.meta.card_levels[c.card] = c.level;
        panel.run.synergies = c.synergies;
        EXPECT_TRUE(panel.shows_effect(c.effect)) << c.effect;
    }
}

TEST(CardsPanel, TellsWhatASynergyNeeds) {
    struct Case {
        Card card;
        uint32_t hero;
        uint8_t synergies;
        std::string_view line;
    };
    constexpr Case CASES[] = {
        {PRISM, 0, 0, "Synergy: PRISM BARRAGE [Fan+Prism/Haste]"},
        {PRISM, 1, 0, "Synergy: BLADE TEMPEST [Reach+Haste/Dual]"},
        {PRISM, 5, 16, "Synergy: BLADE TEMPEST [ACTIVE!]"},
        {DUAL, 0, 0, "Synergy: BLADE TEMPEST [Reach+Dual/Haste]"},
        {RIME, 2, 30, "Synergy: SHATTERSTORM [Rime+Pierce/Keg]"},
        {CINDER, 1, 0, "Synergy: INFERNO BRAND [Cinder+Dual]"},
        {SHIELD, 0, 4, "Synergy: STORM BLADES [ACTIVE!]"},
        {BLOOD, 0, 0, "Synergy: REAPER EDGE [Crit+Blood/Edge]"},
        {MAGNET, 0, 31, "Utility · Active across all 3 Acts"},
    };
    for (const Case& c : CASES) {
        Panel panel;
        panel.run.hero = c.hero;
        panel.run.card_stacks[c.card] = 1;
        panel.run.synergies = c.synergies;
        EXPECT_TRUE(panel.shows_synergy(c.line)) << c.line;
    }
}

TEST(CardsPanel, WithoutCardsOffersOnlyTheWayOut) {
    Panel panel;
    panel.run.build_cursor = 7;
    EXPECT_TRUE(panel.shows(69, 124, "No active cards yet — clear Wave 1!", colour::pixel(164, 170, 194)));
    EXPECT_TRUE(panel.shows(240, 244, "[B] RESUME", colour::pixel(144, 246, 182)));
}

TEST(CardsPanel, ACursorBehindTheListStandsOnTheLastCard) {
    Panel panel;
    panel.run.card_stacks.fill(1);
    panel.run.build_cursor = 15;
    const Canvas last = panel.picture();
    panel.run.build_cursor = 0xFFFFFFFF;
    EXPECT_EQ(panel.picture(), last);
}

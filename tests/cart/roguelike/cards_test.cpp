#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"

#include <gtest/gtest.h>

#include <set>

namespace {

struct Draft {
    CartGame game{cart::load_cart(R"({"auto_scene": false})").value()};
    RogueRun& run = game.survivor_run;
    Synth synth;

    const std::vector<uint32_t>& offer() {
        roguelike::offer_cards(game);
        return run.card_offer;
    }
};

using Cards = std::vector<uint32_t>;

} // namespace

TEST(SurvivorCards, OffersAreDistinctAndFitTheHero) {
    Draft draft;
    draft.run.hero = 1;
    draft.run.meta.cards = 0xFFFF;
    for (int i = 0; i < 200; ++i) {
        const Cards offer = draft.offer();
        EXPECT_EQ(std::set<uint32_t>(offer.begin(), offer.end()).size(), 3U);
        for (const uint32_t card : offer) EXPECT_TRUE(CARDS[card].heroes & 2) << card;
    }
    EXPECT_EQ(draft.game.phase, CartPhase::Draft);
}

TEST(SurvivorCards, ASmallPoolOffersFewer) {
    Draft draft;
    draft.run.meta.cards = 1U << EDGE | 1U << REACH | 1U << CRIT; // Vira has no use for reach
    EXPECT_EQ(draft.offer().size(), 2U);
    draft.run.meta.cards = 1U << REACH;
    EXPECT_TRUE(draft.offer().empty());
    EXPECT_EQ(draft.game.phase, CartPhase::Draft);
}

TEST(SurvivorCards, LaterActsOfferMoreEpics) {
    Draft draft;
    draft.game.record.wave_mode = WaveMode::survivor;
    draft.game.stages.assign(6, draft.game.record);
    const auto epics = [&](uint32_t stage) {
        draft.game.stage = stage;
        int count = 0;
        for (int i = 0; i < 4000; ++i) count += CARDS[draft.offer().at(0)].rarity == Rarity::Epic;
        return count;
    };
    EXPECT_NEAR(epics(0), 560, 90);
    EXPECT_NEAR(epics(5), 960, 110);
}

TEST(SurvivorCards, SynergiesAreAnnouncedOnceInOrder) {
    Draft draft;
    draft.run.hero = 1;
    draft.run.card_stacks[REACH] = draft.run.card_stacks[RIME] = draft.run.card_stacks[HASTE] = 1;
    EXPECT_EQ(roguelike::announce_synergies(draft.game, draft.synth), "SYNERGY: BLADE TEMPEST!");
    ASSERT_EQ(draft.game.popups.size(), 2U);
    EXPECT_EQ(draft.game.popups[0].text, "SYNERGY: SHATTERSTORM!");
    draft.run.card_stacks[HASTE] = 2;
    EXPECT_EQ(roguelike::announce_synergies(draft.game, draft.synth), "");
    EXPECT_EQ(draft.game.popups.size(), 2U);
}

TEST(SurvivorCards, ListsFollowTheRunAndTheCamp) {
    RogueRun run;
    EXPECT_EQ(roguelike::owned_cards(run), Cards{});
    EXPECT_EQ(roguelike::armory_cards(run), (Cards{COIL, KEG, BLOOD, DUAL, PRISM}));
    run.card_stacks[EDGE] = 2;
    EXPECT_EQ(roguelike::owned_cards(run), Cards{EDGE});
    run.meta.cards |= 1U << COIL;
    EXPECT_EQ(roguelike::armory_cards(run), (Cards{KEG, BLOOD, DUAL, PRISM}));
    run.meta.seen_cards = 1U << COIL;
    run.meta.card_levels[FAN] = 1;
    EXPECT_EQ(roguelike::armory_cards(run), (Cards{FAN, COIL, KEG, BLOOD, DUAL, PRISM}));
}

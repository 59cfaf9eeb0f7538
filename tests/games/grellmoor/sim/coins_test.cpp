/*
 * Checks the ways of a coin: tossed, paid into a ring, handed back, dropped and picked up. run
 * repeats update_coins with A held or free, so a tap is a short held run followed by one free
 * step. Holding A at a site fills its ring coin by coin, from Idle through Paying and Completing
 * back to Idle; letting go too early or riding off drops the coins. Many checks sit just before
 * and after a delay or a reach, so changing one in the game shows up here.
 */
#include "engine/game/buttons.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"

#include <gtest/gtest.h>

#include <cmath>
#include <utility>

using namespace grellmoor;

namespace {

constexpr float DT = 0.01F;

// A ruler in an empty land: whatever can be bought is put there by the test.
class GrellmoorCoins : public ::testing::Test {
protected:
    GrellmoorCoins() {
        kingdom.monarch.x = 1000;
        kingdom.monarch.coins = 10;
    }

    void run(float seconds, bool hold = false) {
        // Rounded, since a quotient like 9.9999 would otherwise lose a step; 0.25 seconds are 25
        // steps.
        const int steps = static_cast<int>(std::lround(seconds / DT));
        for (int i = 0; i < steps; ++i) {
            // The second part is what was held in the last step, so a new press and a release both
            // show as a difference.
            buttons = {{.a = hold}, buttons.held};
            sim::update_coins(kingdom, buttons, synth, DT);
        }
    }

    void add_wall(float x, uint8_t level = 0) {
        kingdom.walls.push_back({.x = x, .level = level, .hp = 1, .build = {}});
    }

    Kingdom kingdom;
    Buttons buttons;
    Synth synth;
};

} // namespace

TEST_F(GrellmoorCoins, ATapTossesOneCoinUnlessThePurseIsEmpty) {
    run(0.1F, true);
    // A long press tosses nothing, so the toss can't be decided before this release.
    run(DT);
    ASSERT_EQ(kingdom.loose_coins.size(), 1U);
    EXPECT_TRUE(kingdom.loose_coins[0].tossed);
    EXPECT_EQ(kingdom.monarch.coins, 9U);

    kingdom.monarch.coins = 0;
    run(0.1F, true);
    run(DT);
    EXPECT_EQ(kingdom.loose_coins.size(), 1U);
    EXPECT_EQ(kingdom.ring.phase, PayPhase::Idle);
}

TEST_F(GrellmoorCoins, AHeldButtonThatDidSomethingElseTossesNothing) {
    buttons.held.a = true; // chose a row of a menu
    run(0.1F, true);
    run(DT);
    EXPECT_EQ(kingdom.monarch.coins, 10U);

    // The button is still down once the coin has bought the wall; letting go then must not toss a
    // second one.
    add_wall(1000); // costs 1
    while (!kingdom.walls[0].build) run(DT, true);
    run(0.1F, true);
    run(DT);
    EXPECT_EQ(kingdom.monarch.coins, 9U);
    EXPECT_TRUE(kingdom.loose_coins.empty());
}

TEST_F(GrellmoorCoins, ALongPressWithoutARingOnlyShowsThePurse) {
    run(0.5F, true);
    run(DT);
    EXPECT_EQ(kingdom.monarch.coins, 10U);
    EXPECT_EQ(kingdom.purse_show, 1.0F);
}

TEST_F(GrellmoorCoins, ARearingMountKeepsTheHandsBusy) {
    kingdom.monarch.gait = MountGait::Rear;
    run(0.1F, true);
    EXPECT_EQ(kingdom.ring.phase, PayPhase::Idle);
}

TEST_F(GrellmoorCoins, AnUnfinishedPaymentFallsBackToTheGround) {
    kingdom.keep_level = 2;
    add_wall(1000, 2); // costs 5
    kingdom.monarch.coins = 3;
    run(0.25F, true);
    EXPECT_EQ(kingdom.ring.ring_coins.size(), 1U);
    run(0.3F, true);
    EXPECT_EQ(kingdom.ring.ring_coins.size(), 2U);
    // Held for 2.05 seconds in all, but the purse had 3 of the 5 coins, so the ring stays at 3 and
    // waits.
    run(1.5F, true);
    EXPECT_EQ(kingdom.ring.ring_coins.size(), 3U);
    EXPECT_EQ(kingdom.ring.phase, PayPhase::Paying);

    // The coins stay in the ring for 0.65 seconds after the release and have fallen by 0.75.
    run(0.65F);
    EXPECT_TRUE(kingdom.loose_coins.empty());
    run(0.1F);
    EXPECT_EQ(kingdom.loose_coins.size(), 3U);
    EXPECT_TRUE(kingdom.ring.ring_coins.empty());
    EXPECT_EQ(kingdom.ring.phase, PayPhase::Idle);
}

TEST_F(GrellmoorCoins, RidingAwayRefundsAtOnce) {
    kingdom.keep_level = 2;
    add_wall(1000, 2);
    run(0.25F, true);
    kingdom.monarch.x = 1024; // the reach is 14, and 10 more
    run(DT, true);
    EXPECT_EQ(kingdom.ring.phase, PayPhase::Paying);
    kingdom.monarch.x = 1025;
    run(DT, true);
    EXPECT_EQ(kingdom.ring.phase, PayPhase::Idle);
    EXPECT_EQ(kingdom.loose_coins.size(), 1U);
}

TEST_F(GrellmoorCoins, AFullRingBuysWhatItStandsFor) {
    add_wall(1000, 1); // costs 3
    run(1.0F, true);
    EXPECT_EQ(kingdom.ring.phase, PayPhase::Completing);
    // A full ring doesn't buy at once: the wall is begun during the next 0.6 seconds, though A is
    // free by then.
    EXPECT_FALSE(kingdom.walls[0].build);
    run(0.6F);
    ASSERT_TRUE(kingdom.walls[0].build);
    EXPECT_EQ(kingdom.walls[0].build->target_level, 2);
    EXPECT_EQ(kingdom.monarch.coins, 7U);
    EXPECT_EQ(kingdom.ring.phase, PayPhase::Idle);
    EXPECT_FALSE(kingdom.ring.target);
    EXPECT_TRUE(kingdom.ring.ring_coins.empty());
}

TEST_F(GrellmoorCoins, TheNearestRingIsOfferedAndTheFirstOfEquals) {
    // Both are 10 from the ruler, and the wall wins. At 1001 the tower is nearer, 9 against 11; at
    // 1023 it is 13 away and out of reach.
    add_wall(990);
    kingdom.towers.push_back({.x = 1010, .build = {}});
    run(DT);
    ASSERT_TRUE(kingdom.ring.target);
    EXPECT_EQ(kingdom.ring.target->site, (PaySite{PaySite::Wall, 0}));
    kingdom.monarch.x = 1001;
    run(DT);
    EXPECT_EQ(kingdom.ring.target->site, (PaySite{PaySite::Tower, 0}));
    kingdom.monarch.x = 1023;
    run(DT);
    EXPECT_FALSE(kingdom.ring.target);
}

TEST_F(GrellmoorCoins, TheKeepLimitsTheWalls) {
    // A pair has a keep level and the wall level from which nothing is offered: at keep 0 a wall
    // of 1 can grow, one of 2 can't.
    for (const auto& [keep_level, highest] : {std::pair{0, 2}, {1, 3}, {2, 4}, {3, 4}}) {
        for (int level = 0; level <= 4; ++level) {
            kingdom.keep_level = static_cast<uint8_t>(keep_level);
            kingdom.walls.clear();
            add_wall(1000, static_cast<uint8_t>(level));
            run(DT);
            EXPECT_EQ(kingdom.ring.target.has_value(), level < highest) << keep_level << ' ' << level;
        }
    }
}

TEST_F(GrellmoorCoins, TreesAreMarkedFromTheTownOutward) {
    const auto add_tree = [this](float x) { kingdom.trees.push_back({.x = x, .fall = {}}); };
    add_tree(1000);
    add_tree(1064);
    add_tree(1070);
    run(DT);
    EXPECT_FALSE(kingdom.ring.target); // 70 pixels deep
    // A falling tree no longer counts, so the edge is now at 1064 and the first tree 64 deep,
    // which is near enough.
    kingdom.trees[2].fall = TreeFall{};
    run(DT);
    ASSERT_TRUE(kingdom.ring.target);
    EXPECT_EQ(kingdom.ring.target->site, (PaySite{PaySite::Tree, 0}));
    kingdom.trees[0].marked = true;
    run(DT);
    EXPECT_FALSE(kingdom.ring.target);

    add_wall(1000); // a tree in the way, until it is gone
    run(DT);
    EXPECT_FALSE(kingdom.ring.target);
    kingdom.trees[0].present = false;
    run(DT);
    EXPECT_TRUE(kingdom.ring.target);
}

TEST_F(GrellmoorCoins, MoreThanSixSlotsStandInTwoRows) {
    // Eight stand as four and four, 7 apart around 100: 100 - 1.5 * 7 = 89.5. The second row is 7
    // higher, as y grows downward. Nine split into five and four; six still make one row, up to
    // 100 + 2.5 * 7 = 117.5.
    const RingTarget eight{{}, 100, 26, 8, 14};
    EXPECT_EQ(sim::slot_position(eight, 0).x, 89.5F);
    EXPECT_EQ(sim::slot_position(eight, 3).x, 110.5F);
    EXPECT_EQ(sim::slot_position(eight, 3).y, 170);
    EXPECT_EQ(sim::slot_position(eight, 4).x, 89.5F);
    EXPECT_EQ(sim::slot_position(eight, 4).y, 163);
    const RingTarget nine{{}, 100, 26, 9, 14};
    EXPECT_EQ(sim::slot_position(nine, 4).y, 170);
    EXPECT_EQ(sim::slot_position(nine, 5).x, 89.5F);
    const RingTarget six{{}, 100, 26, 6, 14};
    EXPECT_EQ(sim::slot_position(six, 5).x, 117.5F);
    EXPECT_EQ(sim::slot_position(six, 5).y, 170);
}

TEST_F(GrellmoorCoins, CoinsBounceTwiceAtMostAndASlowOneNotAtAll) {
    sim::drop_coin(kingdom, {500, 20}, {50, 0});
    sim::drop_coin(kingdom, {600, 193.9F}, {50, 0});
    run(0.05F);
    // 3 marks a coin at rest, not a third bounce, so the loop below keeps the last count under 3.
    EXPECT_EQ(kingdom.loose_coins[1].bounces, 3);
    uint8_t bounces = 0;
    for (int i = 0; i < 300; ++i) {
        run(DT);
        if (kingdom.loose_coins[0].bounces < 3) bounces = kingdom.loose_coins[0].bounces;
    }
    EXPECT_EQ(bounces, 2);
    EXPECT_EQ(kingdom.loose_coins[0].bounces, 3);
    EXPECT_EQ(kingdom.loose_coins[0].vx, 0);
    EXPECT_EQ(kingdom.loose_coins[0].y, 194);
}

TEST_F(GrellmoorCoins, TheRulerPicksUpWhatLies) {
    const auto lay = [this](bool tossed, float age) {
        kingdom.loose_coins = {{.x = 1005, .y = 194, .age = age, .bounces = 3, .tossed = tossed}};
    };
    // A tossed coin can't be taken up at once: it still lies after 1.45 seconds and is gone by
    // 1.55.
    lay(true, 0);
    run(1.45F);
    EXPECT_EQ(kingdom.loose_coins.size(), 1U);
    run(0.1F);
    EXPECT_TRUE(kingdom.loose_coins.empty());
    EXPECT_EQ(kingdom.monarch.coins, 11U);

    // The purse is full at 60, so one of the two coins stays.
    kingdom.monarch.coins = 59;
    lay(false, 2);
    kingdom.loose_coins.push_back(kingdom.loose_coins[0]);
    run(DT);
    EXPECT_EQ(kingdom.monarch.coins, 60U);
    EXPECT_EQ(kingdom.loose_coins.size(), 1U);

    // The step takes its age past 120; the full purse has no room for it, so it is the age that
    // removes it.
    kingdom.loose_coins[0].age = 119.995F;
    run(DT);
    EXPECT_TRUE(kingdom.loose_coins.empty());
}

TEST_F(GrellmoorCoins, TheChestIsFoundOnce) {
    kingdom.monarch.x = kingdom.landmark_x + 9.5F;
    run(DT);
    EXPECT_EQ(kingdom.loose_coins.size(), 12U);
    // The ruler hasn't moved, so a second find would make 24.
    run(DT);
    EXPECT_EQ(kingdom.loose_coins.size(), 12U);
}

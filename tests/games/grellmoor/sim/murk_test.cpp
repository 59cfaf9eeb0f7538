#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"
#include "games/grellmoor/sim/structures.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace grellmoor;

namespace {

constexpr float DT = 0.02F;

// Midnight, and the ruler stands far from everything.
class GrellmoorMurk : public ::testing::Test {
protected:
    GrellmoorMurk() {
        kingdom.clock = 0;
        kingdom.monarch.x = 2000;
    }

    Murk& add_murk(float x, bool large = false) {
        kingdom.murk.push_back({.x = x, .hp = large ? 5 : 1, .large = large, .loot = {}});
        return kingdom.murk.back();
    }
    void run(float seconds) {
        const auto steps = std::lround(seconds / DT);
        for (int i = 0; i < steps; ++i) sim::update_murk(kingdom, synth, DT);
    }

    Kingdom kingdom;
    Synth synth;
};

} // namespace

TEST_F(GrellmoorMurk, LargeOnesComeFromTheFourthDay) {
    for (const uint32_t day : {3U, 4U}) {
        kingdom.day = day;
        kingdom.rift_pending = {6, 6};
        kingdom.murk.clear();
        kingdom.murk_spawn_timer = 0;
        for (float time = 0; time < 6 * 3.8F; time += DT) sim::release_raid(kingdom, synth, DT);
        ASSERT_EQ(kingdom.murk.size(), 12U);
        for (size_t i = 0; i < 12; ++i) {
            const Murk& murk = kingdom.murk[i];
            EXPECT_EQ(murk.large, day == 4 && i / 2 == 2);
            EXPECT_EQ(murk.hp, murk.large ? 5 : 1);
            EXPECT_EQ(murk.x, kingdom.rift_x[i % 2]);
            EXPECT_EQ(murk.side, i % 2 == 0 ? -1 : 1);
        }
    }
}

TEST_F(GrellmoorMurk, WallsHoldThemForAWhile) {
    for (const auto& [large, seconds] : {std::pair{false, 6.0F}, {true, 2.6F}}) {
        kingdom.walls = {{.x = 1440, .side = -1, .level = 1, .hp = WALL_MAX_HP[1], .build = {}}};
        kingdom.murk.clear();
        const Murk& murk = add_murk(1424, large);
        run(seconds - 0.1F);
        EXPECT_EQ(kingdom.walls[0].level, 1);
        EXPECT_EQ(murk.x, 1424);
        run(0.3F);
        EXPECT_EQ(kingdom.walls[0].level, 0);
        EXPECT_TRUE(kingdom.walls[0].fallen);
        run(1);
        EXPECT_GT(murk.x, 1440);
    }
}

TEST_F(GrellmoorMurk, OnlyWallsBeforeThemStopThem) {
    kingdom.walls = {{.x = 1440, .side = -1, .level = 1, .hp = 6, .build = {}},
                     {.x = 1760, .side = 1, .level = 1, .hp = 6, .build = {}}};
    const Murk& behind = add_murk(1430);
    run(1);
    EXPECT_GT(behind.x, 1455);
    kingdom.murk = {{.x = 1700, .loot = {}}};
    run(4);
    EXPECT_GT(kingdom.murk[0].x, 1800);
}

TEST_F(GrellmoorMurk, AFallenWallPaysBackWhatWasBeingPaid) {
    for (const auto& [phase, wall] : {std::pair{PayPhase::Completing, 0U}, {PayPhase::Paying, 0U},
                                      {PayPhase::Paying, 1U}}) {
        kingdom.walls.assign(2, {.x = 1440, .side = -1, .level = 3, .hp = 1, .build = {}});
        kingdom.walls[1].x = 1220;
        kingdom.ring.phase = phase;
        kingdom.ring.target = {.site = {PaySite::Wall, wall}, .x = 1440, .price = 8};
        kingdom.ring.ring_coins.assign(5, {.duration = 1});
        kingdom.loose_coins.clear();
        kingdom.murk.clear();
        add_murk(1424);
        run(1.1F);
        EXPECT_EQ(kingdom.walls[0].level, 0);
        EXPECT_EQ(kingdom.loose_coins.size(), wall == 0 ? 5U : 0U);
        EXPECT_EQ(kingdom.ring.phase, wall == 0 ? PayPhase::Idle : phase);
    }
}

TEST_F(GrellmoorMurk, SubjectsLoseWhatTheyHave) {
    kingdom.subjects = {make_subject(SubjectRole::Vagrant, 1, 1700, 0, 1),
                        make_subject(SubjectRole::Builder, 2, 1700, KEEP_X, 1)};
    Subject& builder = kingdom.subjects[1];
    builder.task = {.kind = SubjectTask::Build, .site = {}};
    builder.carried = 2;
    add_murk(1700);
    run(DT);
    EXPECT_EQ(builder.role, SubjectRole::Villager);
    EXPECT_EQ(builder.task.kind, SubjectTask::Idle);
    EXPECT_EQ(builder.carried, 0);
    ASSERT_EQ(kingdom.tool_drops.size(), 1U);
    EXPECT_EQ(kingdom.tool_drops[0].tool, ToolKind::Hammer);
    EXPECT_EQ(kingdom.murk[0].loot.kind, Loot::Tool);
    EXPECT_EQ(kingdom.murk[0].loot.tool, ToolKind::Hammer);
    EXPECT_EQ(kingdom.murk[0].state, MurkState::Flee);

    add_murk(1700);
    run(DT);
    EXPECT_EQ(builder.role, SubjectRole::Vagrant);
    EXPECT_EQ(builder.home_x, kingdom.camp_x[1]);
    EXPECT_EQ(kingdom.murk[1].loot.kind, Loot::Coin);
}

TEST_F(GrellmoorMurk, TheRulerLosesCoinsAndAtLastTheCrown) {
    struct Case {
        uint32_t coins;
        uint32_t left;
        size_t scattered;
    };
    for (const Case& c : {Case{9, 6, 2}, Case{4, 2, 1}, Case{1, 0, 0}}) {
        kingdom.monarch.coins = c.coins;
        kingdom.monarch.hurt_cooldown = 0;
        kingdom.loose_coins.clear();
        kingdom.murk.clear();
        add_murk(2000);
        add_murk(2000); // one blow at a time
        run(DT);
        EXPECT_EQ(kingdom.monarch.coins, c.left);
        EXPECT_EQ(kingdom.loose_coins.size(), c.scattered);
        EXPECT_EQ(kingdom.murk[0].loot.kind, Loot::Coin);
        EXPECT_EQ(kingdom.murk[1].state, MurkState::Advance);
        EXPECT_EQ(kingdom.freeze_time, 0.08F);
        EXPECT_FALSE(kingdom.game_over);
    }
    kingdom.monarch.hurt_cooldown = 0;
    run(DT);
    EXPECT_TRUE(kingdom.game_over);
    EXPECT_FALSE(kingdom.monarch.crown);
    EXPECT_EQ(kingdom.banner_text, "THE CROWN IS LOST");
    EXPECT_EQ(kingdom.murk[1].loot.kind, Loot::Crown);
}

TEST_F(GrellmoorMurk, TheyGoHomeWithTheirLootOrBurn) {
    add_murk(420).state = MurkState::Flee;
    run(0.5F);
    EXPECT_EQ(kingdom.murk.size(), 1U);
    run(0.5F);
    EXPECT_TRUE(kingdom.murk.empty());

    add_murk(1500);
    kingdom.clock = 5.6F;
    run(5);
    ASSERT_EQ(kingdom.murk.size(), 1U);
    EXPECT_LT(kingdom.murk[0].x, 1350);
    kingdom.clock = 6.1F;
    run(1.9F);
    EXPECT_EQ(kingdom.murk.size(), 1U);
    run(0.2F);
    EXPECT_TRUE(kingdom.murk.empty());
}

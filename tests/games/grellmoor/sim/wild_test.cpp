#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

using namespace grellmoor;

namespace {

constexpr float DT = 0.01F;

class GrellmoorWild : public ::testing::Test {
protected:
    GrellmoorWild() {
        kingdom.clock = 12;
        kingdom.monarch.x = 2900;
    }

    // Straight down on that x.
    void drop_arrow(float x) {
        kingdom.arrows.push_back({.x = x, .y = 190, .vx = -1, .vy = 100});
        sim::update_arrows(kingdom, synth, DT);
    }

    Kingdom kingdom;
    Synth synth;
};

} // namespace

TEST_F(GrellmoorWild, AnimalsFleeFromSubjectsAndTheRuler) {
    struct Case {
        bool deer;
        SubjectRole role;
        float distance;
        bool flees;
    };
    for (const Case& c : std::array<Case, 5>{{{false, SubjectRole::Builder, 30, true},
                                              {false, SubjectRole::Builder, 40, false},
                                              {false, SubjectRole::Vagrant, 10, false},
                                              {true, SubjectRole::Archer, 69, true},
                                              {true, SubjectRole::Archer, 71, false}}}) {
        kingdom.animals = {{.x = 1000, .deer = c.deer}};
        kingdom.subjects = {make_subject(c.role, 1, 1000 + c.distance, 0, 1)};
        sim::update_animals(kingdom, DT);
        EXPECT_EQ(kingdom.animals[0].vx == -70, c.flees) << c.deer << ' ' << c.distance;
    }
    kingdom.monarch.x = 980; // nearer than the subject
    kingdom.subjects[0].x = 1030;
    kingdom.animals[0].x = 1000;
    sim::update_animals(kingdom, DT);
    EXPECT_EQ(kingdom.animals[0].vx, 70);
}

TEST_F(GrellmoorWild, AnimalsTurnBackAtTheWorldsEnds) {
    kingdom.animals = {{.x = 290, .deer = true, .facing = -1}, {.x = 2950, .deer = true, .facing = 1}};
    for (int i = 0; i < 3; ++i) {
        sim::update_animals(kingdom, DT);
        EXPECT_EQ(kingdom.animals[0].facing, 1);
        EXPECT_EQ(kingdom.animals[1].facing, -1);
    }
}

TEST_F(GrellmoorWild, ACalmDeerTurnsRoundWithoutFlickering) {
    kingdom.animals = {{.x = 2097, .deer = true}}; // there it turns in its second half second
    int turns = 0;
    for (int i = 0; i < 120; ++i) {
        const float before = kingdom.animals[0].facing;
        sim::update_animals(kingdom, DT);
        if (kingdom.animals[0].facing != before) ++turns;
    }
    EXPECT_EQ(turns, 1);
}

TEST_F(GrellmoorWild, AnimalsComeByDayWhileThereIsRoom) {
    struct Case {
        float clock;
        size_t before;
        size_t after;
    };
    for (const Case& c : {Case{12, 6, 7}, Case{12, 7, 7}, Case{21.6F, 0, 0}, Case{21.4F, 0, 1}, Case{4.9F, 0, 0}}) {
        kingdom.clock = c.clock;
        kingdom.animal_clock = 9;
        kingdom.animals.assign(c.before, {.x = 1000});
        sim::update_animals(kingdom, DT);
        EXPECT_EQ(kingdom.animals.size(), c.after) << c.clock;
    }
}

// Deer stand where they fled to: behind the camps, seven of them would be the last game of the reign.
TEST_F(GrellmoorWild, GameThatNobodyCanReachMakesRoom) {
    struct Case {
        float x;
        float ruler_x;
        bool makes_room;
    };
    for (const Case& c : {Case{480, 1600, true}, Case{480, 700, false}, Case{1300, 2900, false}}) {
        kingdom.monarch.x = c.ruler_x;
        kingdom.animal_clock = 9;
        kingdom.animals.assign(7, {.x = c.x, .deer = true});
        sim::update_animals(kingdom, DT);
        EXPECT_EQ(kingdom.animals.size(), 7U);
        EXPECT_EQ(kingdom.animals.back().x != c.x, c.makes_room) << c.x << ' ' << c.ruler_x;
    }
}

TEST_F(GrellmoorWild, ArrowsComeDownWhereTheyWereAimed) {
    for (const auto& [distance, seconds] : {std::pair{20.0F, 0.35F}, {-150.0F, 1.0F}, {300.0F, 1.1F}}) {
        Subject archer = make_subject(SubjectRole::Archer, 1, 1000, 0, 1);
        archer.facing = distance < 0 ? -1.0F : 1.0F;
        const float bow_x = 1000 + 5 * archer.facing;
        kingdom.arrows.clear();
        sim::loose_arrow(kingdom, archer, bow_x + distance, synth);
        const Arrow& arrow = kingdom.arrows[0];
        float time = 0;
        for (; arrow.vy < 0 || arrow.y < 191; time += 0.001F) sim::update_arrows(kingdom, synth, 0.001F);
        EXPECT_NEAR(time, seconds, 0.03F) << distance; // the error of the aim changes it
        EXPECT_NEAR(arrow.x, bow_x + distance, 4.5F);
    }
}

TEST_F(GrellmoorWild, FreshArrowsHitAndOldOnesDoNot) {
    kingdom.animals = {{.x = 1000}, {.x = 1001}, {.x = 1100, .deer = true}};
    drop_arrow(1003);
    EXPECT_FALSE(kingdom.animals[0].present);
    EXPECT_TRUE(kingdom.animals[1].present);
    EXPECT_TRUE(kingdom.arrows.empty());
    EXPECT_EQ(kingdom.loose_coins.size(), 1U);
    drop_arrow(1107);
    EXPECT_EQ(kingdom.loose_coins.size(), 3U);

    drop_arrow(1200);
    for (int i = 0; i < 10; ++i) sim::update_arrows(kingdom, synth, DT);
    kingdom.animals[1].x = 1200;
    sim::update_arrows(kingdom, synth, DT);
    EXPECT_TRUE(kingdom.animals[1].present);
    EXPECT_EQ(kingdom.arrows.size(), 1U);
    for (int i = 0; i < 300; ++i) sim::update_arrows(kingdom, synth, DT);
    EXPECT_TRUE(kingdom.arrows.empty());
}

TEST_F(GrellmoorWild, TheMurkDieAndDropTheirLoot) {
    kingdom.animals = {{.x = 1000}};
    kingdom.murk = {
        {.x = 1006, .hp = 5, .large = true, .loot = {.kind = Loot::Tool, .tool = ToolKind::Scythe}},
        {.x = 1200, .loot = {.kind = Loot::Coin}},
        {.x = 1300, .loot = {.kind = Loot::Crown}},
    };
    for (int i = 0; i < 4; ++i) drop_arrow(1000);
    EXPECT_TRUE(kingdom.murk[0].present);
    EXPECT_EQ(kingdom.murk[0].knock_vx, -60);
    drop_arrow(1000);
    EXPECT_FALSE(kingdom.murk[0].present);
    EXPECT_TRUE(kingdom.animals[0].present);
    ASSERT_EQ(kingdom.tool_drops.size(), 1U);
    EXPECT_EQ(kingdom.tool_drops[0].tool, ToolKind::Scythe);

    drop_arrow(1200);
    drop_arrow(1300);
    EXPECT_EQ(kingdom.kills, 3U);
    EXPECT_EQ(kingdom.loose_coins.size(), 1U);
    EXPECT_EQ(kingdom.tool_drops.size(), 1U);
}

#include "games/grellmoor/sim/sim.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace grellmoor;

TEST(GrellmoorReign, LaysOutTheFirstDay) {
    Kingdom kingdom;
    kingdom.day = 7;
    kingdom.monarch.coins = 40;
    kingdom.murk.resize(3);
    kingdom.particles.resize(3);
    kingdom.keep_build.emplace();
    kingdom.farm.built = true;
    kingdom.play_clock = 99;
    start_new_reign(kingdom);

    EXPECT_EQ(kingdom.day, 1U);
    EXPECT_EQ(kingdom.banner_text, "DAY I");
    EXPECT_EQ(kingdom.monarch.coins, 6U);
    EXPECT_EQ(kingdom.camera_x, 1440);
    EXPECT_EQ(kingdom.play_clock, 99);
    EXPECT_TRUE(kingdom.murk.empty() && kingdom.particles.empty() && !kingdom.keep_build && !kingdom.farm.built);
    EXPECT_EQ(kingdom.walls.size(), 8U);
    EXPECT_EQ(kingdom.walls[5].x, 2200);
    EXPECT_EQ(kingdom.walls[5].side, 1);
    EXPECT_FALSE(kingdom.stalls.at(2).present);

    ASSERT_EQ(kingdom.trees.size(), 67U);
    EXPECT_TRUE(std::ranges::is_sorted(kingdom.trees, {}, &Tree::x));
    EXPECT_EQ(kingdom.trees.front().x, 224);
    EXPECT_EQ(kingdom.trees.back().x, 2961);

    EXPECT_EQ(std::ranges::count(kingdom.animals, true, &Animal::deer), 1);
    EXPECT_EQ(kingdom.animals.size(), 5U);
    EXPECT_TRUE(kingdom.animals.back().deer);
}

TEST(GrellmoorReign, VillagersAreAlwaysTheSame) {
    Kingdom kingdom;
    start_new_reign(kingdom);
    ASSERT_EQ(kingdom.subjects.size(), 6U);
    EXPECT_EQ(kingdom.subjects[3].x, 2612);

    const Subject& west = kingdom.subjects[4];
    EXPECT_EQ(west.role, SubjectRole::Villager);
    EXPECT_EQ(west.id, 0x628B30B8U);
    EXPECT_EQ(west.facing, -1);
    EXPECT_NEAR(west.state_time, 2.91696F, 1e-5F);
    EXPECT_NEAR(west.gait_phase, 0.647349F, 1e-6F);
    EXPECT_NEAR(west.cooldown, 0.538827F, 1e-6F);
    EXPECT_NEAR(west.wander_time, 0.382742F, 1e-6F);
    const Subject& east = kingdom.subjects[5];
    EXPECT_EQ(east.id, 0x3FC66931U);
    EXPECT_EQ(east.facing, 1);
    EXPECT_NEAR(east.state_time, 2.50126F, 1e-5F);
}

TEST(GrellmoorReign, WritesRomanNumerals) {
    const std::pair<uint32_t, const char*> cases[] = {
        {0, ""},      {4, "IV"},    {8, "VIII"}, {14, "XIV"},           {39, "XXXIX"},  {49, "XLIX"},
        {50, "L"},    {90, "XC"},   {444, "CDXLIV"}, {3999, "MMMCMXCIX"}, {4000, "4000"}, {4294967295, "4294967295"},
    };
    for (const auto& [number, numeral] : cases) EXPECT_EQ(roman_numeral(number), numeral);
}

TEST(GrellmoorReign, AnimalsKeepBetweenKeepAndForest) {
    Kingdom kingdom;
    kingdom.trees = {
        {.x = 1200, .fall = {}},
        {.x = 1500, .fall = TreeFall{}},
        {.x = 1700, .present = false, .fall = {}},
        {.x = 1900, .fall = {}},
    };
    for (int i = 0; i < 100; ++i) spawn_animal(kingdom, i % 2 == 0);
    for (const Animal& animal : kingdom.animals) {
        const bool west = animal.x < KEEP_X;
        if (animal.deer) {
            EXPECT_GE(animal.x, west ? 1210 : 1850);
            EXPECT_LE(animal.x, west ? 1250 : 1890);
        } else {
            EXPECT_GE(animal.x, west ? 1228 : 1756);
            EXPECT_LE(animal.x, west ? 1424 : 1882);
        }
    }
    EXPECT_GT(std::ranges::count_if(kingdom.animals, [](const Animal& animal) { return animal.x < KEEP_X; }), 30);
}

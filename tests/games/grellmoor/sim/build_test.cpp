/*
 * Checks what follows a purchase: building, selling tools and felling trees. The fixture sets up a
 * small town, and most tests act on its first wall, tower, stall or tree. A purchase opens a
 * construction, hammer does its work and run lets time pass; build does the three in this order,
 * since there is nothing to hammer before the purchase.
 */
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"
#include "games/grellmoor/sim/structures.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

using namespace grellmoor;

namespace {

constexpr PaySite KEEP{PaySite::Keep};
constexpr PaySite WALL{PaySite::Wall};

class GrellmoorBuilding : public ::testing::Test {
protected:
    GrellmoorBuilding() {
        kingdom.walls.push_back({.x = 1440, .build = {}});
        kingdom.towers.push_back({.x = 1395, .build = {}});
        kingdom.stalls = {{.x = 1538, .present = true}, {.x = 1492, .tool = ToolKind::Scythe}};
        kingdom.trees.push_back({.x = 1000, .chops = 8, .fall = {}});
    }

    void hammer(const PaySite& site, int blows) {
        for (int i = 0; i < blows; ++i) sim::hammer_job(kingdom, site, {}, 0, synth);
    }
    void run(float seconds) {
        for (float time = 0; time < seconds; time += 0.01F) {
            sim::update_constructions(kingdom, synth, 0.01F);
            sim::update_trees(kingdom, synth, 0.01F);
        }
    }
    void build(const PaySite& site) {
        sim::apply_purchase(kingdom, site, synth);
        hammer(site, 100);
        run(0.4F);
    }

    Kingdom kingdom;
    Synth synth;
};

} // namespace

TEST_F(GrellmoorBuilding, SegmentsTurnSolidWithTheWork) {
    kingdom.walls[0].level = 2;
    sim::apply_purchase(kingdom, WALL, synth);
    EXPECT_EQ(kingdom.freeze_time, 0.05F);
    // This points into the wall's build, so nothing below may close that before the last check.
    Construction& work = kingdom.walls[0].build->work;
    ASSERT_EQ(work.segments.size(), 4U);
    EXPECT_EQ(work.segments[0].start, 10.0F / 64);
    EXPECT_EQ(work.segments[3].start, 40.0F / 64);
    EXPECT_EQ(work.work_needed, 60);

    work.work_needed = 10;
    // The list begins with no blow at all, as the count is taken before the blow. The four
    // segments turn solid at quarters of the work: 2.5, 5, 7.5 and 10 are reached by blows 3, 5, 8
    // and 10.
    const std::array<int, 11> done_after = {0, 0, 0, 1, 1, 2, 2, 2, 3, 3, 4};
    for (const int expected : done_after) {
        sim::update_constructions(kingdom, synth, 0.001F);
        EXPECT_EQ(std::ranges::count_if(work.segments, &BuildSegment::done), expected) << work.work_done;
        hammer(WALL, 1);
    }
    // Eleven blows fell, and the last one counts for nothing.
    EXPECT_EQ(work.work_done, 10);
}

TEST_F(GrellmoorBuilding, WallsAreFinishedWholeAndRepairedNoFurther) {
    kingdom.walls[0].fallen = true;
    for (uint8_t level = 1; level <= MAX_WALL_LEVEL; ++level) {
        build(WALL);
        const Wall& wall = kingdom.walls[0];
        EXPECT_FALSE(wall.build);
        EXPECT_FALSE(wall.fallen);
        EXPECT_EQ(wall.level, level);
        EXPECT_EQ(wall.hp, WALL_MAX_HP[level]);
    }
    kingdom.walls[0].hp = 35;
    // The second hit must not take the wall past 36.
    sim::repair_hit(kingdom, 0, 0, synth);
    sim::repair_hit(kingdom, 0, 0, synth);
    EXPECT_EQ(kingdom.walls[0].hp, 36);
    // One for each of the four levels; the repairs add nothing.
    EXPECT_EQ(kingdom.built, 4U);
}

TEST_F(GrellmoorBuilding, TheFirstKeepOpensTheScytheStall) {
    EXPECT_FALSE(kingdom.stalls[1].present);
    build(KEEP);
    EXPECT_EQ(kingdom.keep_level, 1);
    EXPECT_TRUE(kingdom.stalls[1].present);
    build(KEEP);
    build(KEEP);
    EXPECT_EQ(kingdom.keep_level, 3);
    EXPECT_FALSE(kingdom.keep_build);
}

TEST_F(GrellmoorBuilding, TowersAndTheFarmStandForGood) {
    build({PaySite::Tower});
    build({PaySite::Farm});
    EXPECT_TRUE(kingdom.towers[0].built);
    EXPECT_FALSE(kingdom.towers[0].build);
    EXPECT_TRUE(kingdom.farm.built);
    EXPECT_FALSE(kingdom.farm.build);
}

TEST_F(GrellmoorBuilding, OnlySitesHaveAConstruction) {
    // Nothing has been bought, so even the keep and the wall have none. Index 7 lies past the end
    // of both lists and must give null as well.
    for (const PaySite& site : {KEEP, WALL, PaySite{PaySite::Wall, 7}, PaySite{PaySite::Tower, 7},
                                PaySite{PaySite::Farm}, PaySite{PaySite::Stall}, PaySite{PaySite::Tree}}) {
        EXPECT_EQ(sim::construction_at(kingdom, site), nullptr);
    }
}

TEST_F(GrellmoorBuilding, ASoldToolBouncesForAMoment) {
    sim::apply_purchase(kingdom, {PaySite::Stall}, synth);
    EXPECT_EQ(kingdom.stalls[0].stock, 1);
    EXPECT_GT(kingdom.stalls[0].pop, 0);
    run(0.4F);
    // Exactly 0, so the bounce has to stop there and not run below.
    EXPECT_EQ(kingdom.stalls[0].pop, 0);
}

TEST_F(GrellmoorBuilding, AFelledTreeCrashesAndLeavesCoins) {
    sim::apply_purchase(kingdom, {PaySite::Tree}, synth);
    // The felled tree stays in the list with present set to false, so this reference holds to the
    // end.
    const Tree& tree = kingdom.trees[0];
    EXPECT_TRUE(tree.marked);
    // It stands after 7 of its 8 chops and falls at the eighth.
    for (int i = 0; i < 7; ++i) sim::chop_tree(kingdom, 0, 0, synth);
    EXPECT_FALSE(tree.fall);
    sim::chop_tree(kingdom, 0, 0, synth);
    ASSERT_TRUE(tree.fall);

    // The crash with its coins comes between 1.0 and 1.1 seconds after the last chop, and the tree
    // is gone between 2.1 and 2.3.
    run(1.0F);
    EXPECT_TRUE(kingdom.loose_coins.empty());
    run(0.1F);
    const size_t coins = kingdom.loose_coins.size();
    EXPECT_TRUE(coins == 1 || coins == 2);
    EXPECT_GE(kingdom.shake, 3);
    run(1.0F);
    EXPECT_TRUE(tree.present);
    EXPECT_TRUE(sim::tree_within(kingdom, 1015, 20));
    run(0.2F);
    EXPECT_FALSE(tree.present);
    EXPECT_FALSE(sim::tree_within(kingdom, 1015, 20));
    EXPECT_EQ(kingdom.loose_coins.size(), coins);
}

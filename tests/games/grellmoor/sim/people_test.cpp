#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"
#include "games/grellmoor/sim/structures.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using namespace grellmoor;

namespace {

constexpr float DT = 0.02F;
constexpr float NOON = 12;
constexpr float MIDNIGHT = 0;

// An empty land at noon, its ruler far away.
class GrellmoorPeople : public ::testing::Test {
protected:
    GrellmoorPeople() {
        kingdom.clock = NOON;
        kingdom.monarch.x = 300;
        kingdom.subjects.reserve(16); // references to subjects stay good
    }

    Subject& add(SubjectRole role, float x, float side = -1) {
        const auto id = static_cast<uint32_t>(kingdom.subjects.size());
        kingdom.subjects.push_back(make_subject(role, id, x, x, side));
        kingdom.subjects.back().cooldown = 0;
        return kingdom.subjects.back();
    }
    void add_coin(float x, float age = 2, bool tossed = false) {
        kingdom.loose_coins.push_back({.x = x, .y = 194, .age = age, .bounces = 3, .tossed = tossed});
    }
    Wall& add_wall(float x, uint8_t level = 1) {
        const float side = x < KEEP_X ? -1.0F : 1.0F;
        kingdom.walls.push_back({.x = x, .side = side, .level = level, .hp = WALL_MAX_HP[level], .build = {}});
        return kingdom.walls.back();
    }
    void add_tree(float x) { kingdom.trees.push_back({.x = x, .chops = 2, .marked = true, .fall = {}}); }

    void run(float seconds) {
        const auto steps = std::lround(seconds / DT);
        for (int i = 0; i < steps; ++i) {
            kingdom.time += DT;
            sim::update_subjects(kingdom, synth, DT);
            sim::update_tool_drops(kingdom, DT);
        }
    }
    auto count_builders(const PaySite& site) const {
        return std::ranges::count_if(kingdom.subjects, [&site](const Subject& subject) {
            return subject.task.kind == SubjectTask::Build && subject.task.site == site;
        });
    }

    Kingdom kingdom;
    Synth synth;
};

} // namespace

TEST_F(GrellmoorPeople, ACoinMakesAVagrantAVillager) {
    Subject& vagrant = add(SubjectRole::Vagrant, 1700);
    vagrant.wander_time = 9;
    add_coin(1703, 0.5F, true);
    run(0.1F);
    EXPECT_EQ(vagrant.state, SubjectState::Stand);
    kingdom.loose_coins[0].age = 0.7F;
    run(0.3F);
    EXPECT_TRUE(kingdom.loose_coins.empty());
    EXPECT_EQ(vagrant.state, SubjectState::Join);
    EXPECT_LT(vagrant.lift, -6);
    run(0.4F);
    EXPECT_EQ(vagrant.role, SubjectRole::Villager);
    EXPECT_EQ(vagrant.lift, 0);
    EXPECT_EQ(vagrant.side, 1);
    EXPECT_EQ(vagrant.home_x, KEEP_X);
}

TEST_F(GrellmoorPeople, ArchersSpreadToBothSides) {
    kingdom.stalls = {{.x = 1538, .stock = 2, .present = true}, {.x = 1590, .stock = 1, .present = false}};
    const Subject& first = add(SubjectRole::Villager, 1545, 1);
    const Subject& second = add(SubjectRole::Villager, 1580, 1);
    add(SubjectRole::Villager, 1700, 1);
    run(0.5F);
    EXPECT_EQ(first.role, SubjectRole::Archer);
    EXPECT_EQ(first.state, SubjectState::Equip);
    run(5);
    EXPECT_EQ(first.side, -1);
    EXPECT_EQ(second.side, 1);
    EXPECT_NE(first.state, SubjectState::Equip);
    EXPECT_EQ(kingdom.stalls[0].stock, 0);
    EXPECT_EQ(kingdom.subjects[2].role, SubjectRole::Villager);
}

TEST_F(GrellmoorPeople, SitesHaveRoomForSoManyBuilders) {
    add_wall(1440, 0);
    kingdom.towers.push_back({.x = 1395, .build = {}});
    for (int i = 0; i < 5; ++i) add(SubjectRole::Builder, 1500);
    for (const auto& [site, limit] : {std::pair{PaySite{PaySite::Keep}, 3}, {PaySite{PaySite::Wall, 0}, 3},
                                      {PaySite{PaySite::Tower, 0}, 2}, {PaySite{PaySite::Farm}, 2}}) {
        sim::apply_purchase(kingdom, site, synth);
        run(DT);
        EXPECT_EQ(count_builders(site), limit) << site.kind;
        kingdom.keep_build.reset();
        kingdom.walls[0].build.reset();
        kingdom.towers[0].build.reset();
        run(DT);
        EXPECT_EQ(count_builders({PaySite::Keep}), 0);
    }
}

TEST_F(GrellmoorPeople, BuildersHammerFellAndRepair) {
    add(SubjectRole::Builder, 1440);
    Wall& wall = add_wall(1400);
    wall.hp = 5;
    add_tree(1500);
    sim::apply_purchase(kingdom, {PaySite::Keep}, synth);
    while (kingdom.subjects[0].state != SubjectState::Work) run(DT);
    for (int i = 0; i < 60; ++i) {
        run(DT);
        EXPECT_EQ(kingdom.subjects[0].state, SubjectState::Work) << i; // without a pause between two blows
    }
    EXPECT_EQ(kingdom.keep_build->work_done, 2);
    kingdom.keep_build.reset();
    run(DT);
    EXPECT_EQ(kingdom.subjects[0].task.kind, SubjectTask::Repair);
    run(12);
    EXPECT_EQ(wall.hp, 6);
    EXPECT_TRUE(kingdom.trees[0].fall);
    EXPECT_EQ(kingdom.subjects[0].task.kind, SubjectTask::Idle);
}

TEST_F(GrellmoorPeople, OneBuilderForEachTreeAndDamagedWall) {
    add_tree(1500);
    add_wall(1400).hp = 2;
    for (int i = 0; i < 4; ++i) add(SubjectRole::Builder, 1450);
    run(DT);
    const auto busy = [this](SubjectTask::Kind kind) {
        return std::ranges::count_if(kingdom.subjects, [=](const Subject& other) { return other.task.kind == kind; });
    };
    EXPECT_EQ(busy(SubjectTask::Repair), 1);
    EXPECT_EQ(busy(SubjectTask::Fell), 1);
    EXPECT_EQ(kingdom.trees[0].choppers, 1);
}

TEST_F(GrellmoorPeople, AtNightBuildersStayWithinTheWalls) {
    add_wall(1440); // the zone ends at 1456, and 4 pixels more are near enough
    kingdom.towers = {{.x = 1451, .build = {}}, {.x = 1452, .build = {}}};
    add_tree(1500);
    const Subject& feller = add(SubjectRole::Builder, 1520);
    run(DT);
    EXPECT_EQ(feller.task.kind, SubjectTask::Fell);

    kingdom.clock = MIDNIGHT;
    kingdom.walls[0].hp = 1;
    sim::apply_purchase(kingdom, {PaySite::Tower, 0}, synth);
    run(DT);
    EXPECT_EQ(feller.task.kind, SubjectTask::Idle);
    sim::apply_purchase(kingdom, {PaySite::Tower, 1}, synth);
    run(DT);
    EXPECT_EQ(count_builders({PaySite::Tower, 1}), 1);
    kingdom.walls[0].level = 0;
    run(DT);
    EXPECT_EQ(count_builders({PaySite::Tower, 1}), 1); // what was begun goes on
}

TEST_F(GrellmoorPeople, RepairsWaitUntilTheMurkAreAway) {
    add_wall(1440).hp = 1;
    const Subject& builder = add(SubjectRole::Builder, 1450);
    run(DT);
    EXPECT_EQ(builder.task.kind, SubjectTask::Repair);
    kingdom.murk.push_back({.x = 1385, .loot = {}});
    run(DT);
    EXPECT_EQ(builder.task.kind, SubjectTask::Idle);
    kingdom.murk[0].x = 1375;
    run(DT);
    EXPECT_EQ(builder.task.kind, SubjectTask::Repair);
}

TEST_F(GrellmoorPeople, ArchersShootTheMurkAndGatherInBetween) {
    Subject& archer = add(SubjectRole::Archer, 1400);
    add_coin(1440, 9, true); // for a vagrant
    add_coin(1460);
    kingdom.murk.push_back({.x = 1460, .loot = {}}); // behind its back
    run(DT);
    EXPECT_EQ(archer.state, SubjectState::Hurry);
    kingdom.murk[0].x = 1300;
    run(0.36F);
    EXPECT_EQ(archer.state, SubjectState::Shoot);
    EXPECT_EQ(archer.facing, -1);
    EXPECT_TRUE(kingdom.arrows.empty());
    run(0.1F);
    ASSERT_EQ(kingdom.arrows.size(), 1U);
    EXPECT_LT(kingdom.arrows[0].vx, 0);
    run(0.25F);
    EXPECT_GT(archer.cooldown, 0);
    EXPECT_EQ(archer.state, SubjectState::Hurry);
    kingdom.murk.clear();
    run(3);
    EXPECT_EQ(archer.carried, 1);
    EXPECT_EQ(kingdom.loose_coins.size(), 1U);
}

TEST_F(GrellmoorPeople, ArchersHuntInTheirHalf) {
    Subject& archer = add(SubjectRole::Archer, 1560);
    kingdom.animals = {{.x = 1620}, {.x = 1400}};
    run(1);
    EXPECT_EQ(archer.state, SubjectState::Stroll);
    EXPECT_NEAR(archer.x, 1540, 1);
    run(2.6F);
    ASSERT_EQ(kingdom.arrows.size(), 1U);
    EXPECT_LT(kingdom.arrows[0].vx, 0);
}

TEST_F(GrellmoorPeople, ArchersKeepWatchBehindTheOutermostWall) {
    kingdom.clock = MIDNIGHT;
    add_wall(1440);
    add_wall(1220).hp = 0;
    const Subject& west = add(SubjectRole::Archer, 1470, -1); // the first place
    const Subject& east = add(SubjectRole::Archer, 1660, 1);  // the second place, and no wall
    run(3);
    EXPECT_NEAR(west.x, 1452, 2.1F);
    EXPECT_EQ(west.facing, -1);
    EXPECT_NEAR(east.x, 1648, 2.1F);
    EXPECT_EQ(east.facing, 1);
}

TEST_F(GrellmoorPeople, CoinsAreHandedOverOneByOne) {
    Subject& archer = add(SubjectRole::Archer, 1500);
    for (int i = 0; i < 5; ++i) add_coin(1500);
    run(0.2F);
    EXPECT_EQ(archer.carried, 4);
    EXPECT_EQ(kingdom.loose_coins.size(), 1U);

    kingdom.loose_coins.clear();
    kingdom.monarch = {.x = 1510, .coins = MAX_COINS - 3};
    run(0.3F);
    EXPECT_EQ(archer.carried, 2);
    run(1);
    EXPECT_EQ(archer.carried, 1);
    EXPECT_EQ(kingdom.monarch.coins, MAX_COINS);
}

TEST_F(GrellmoorPeople, DroppedToolsArePickedUpWhereItIsSafe) {
    kingdom.stalls = {{.x = 1640, .stock = 1, .present = true}};
    kingdom.tool_drops.push_back({.x = 1550, .y = 176, .vy = -90, .tool = ToolKind::Hammer});
    Subject& villager = add(SubjectRole::Villager, 1580);
    run(1); // it falls
    kingdom.clock = MIDNIGHT;
    villager.x = 1580;
    run(DT);
    EXPECT_GT(villager.vx, 0); // to the stall
    add_wall(1440);
    run(2);
    EXPECT_EQ(villager.role, SubjectRole::Builder);
    EXPECT_TRUE(kingdom.tool_drops.empty());

    kingdom.tool_drops.push_back({.x = 100, .y = 176});
    run(39.9F);
    EXPECT_EQ(kingdom.tool_drops.size(), 1U);
    run(0.2F);
    EXPECT_TRUE(kingdom.tool_drops.empty());
}

TEST_F(GrellmoorPeople, FarmersHarvestAndBringTheCoins) {
    kingdom.farm.built = true;
    kingdom.farm.growth = 0.97F;
    const Subject& farmer = add(SubjectRole::Farmer, 1874);
    run(0.5F);
    EXPECT_TRUE(kingdom.loose_coins.empty());
    run(0.7F);
    ASSERT_EQ(kingdom.loose_coins.size(), 3U);
    EXPECT_EQ(kingdom.farm.growth, 0);
    for (LooseCoin& coin : kingdom.loose_coins) coin.bounces = 1;
    run(3);
    EXPECT_EQ(farmer.carried, 3);
    EXPECT_NEAR(farmer.x, 1874, 3); // the ruler is too far away
    kingdom.monarch = {.x = 1700, .coins = MAX_COINS};
    run(1);
    EXPECT_NEAR(farmer.x, 1874, 3); // and now has no room for more
    kingdom.monarch.coins = 0;
    run(6);
    EXPECT_GT(kingdom.monarch.coins, 0U);
}

TEST_F(GrellmoorPeople, CampsFillUpAtDawn) {
    kingdom.day = 2;
    add(SubjectRole::Vagrant, kingdom.camp_x[0]);
    for (int i = 0; i < 3; ++i) add(SubjectRole::Vagrant, kingdom.camp_x[1]);
    sim::spawn_vagrants(kingdom);
    ASSERT_EQ(kingdom.subjects.size(), 5U);
    const Subject& newcomer = kingdom.subjects.back();
    EXPECT_EQ(newcomer.home_x, kingdom.camp_x[0]);
    EXPECT_EQ(newcomer.id, hash32(194));
    EXPECT_LE(std::abs(newcomer.x - newcomer.home_x), 20);
}

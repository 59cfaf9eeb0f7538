#include "tests/games/kurvane/race_track.h"

#include <array>
#include <set>

namespace kurvane_drift {
namespace {

using enum RaceItem;

struct ItemTest : RaceTest {
    void SetUp() override {
        RaceTest::SetUp();
        put(player, 20);
        send_rivals_away();
    }
    void use(RaceItem item) {
        race.held_item = item;
        hold({.y = true});
    }
};

TEST_F(ItemTest, WhoIsBehindGetsStrongerItems) {
    struct Case {
        uint8_t car;
        uint32_t leaders;
        std::set<RaceItem> items;
    };
    const Case cases[] = {
        {0, 0, {Rocket, OilMine, EmpRing, Shield}},
        {4, 0, {Rocket, OilMine, EmpRing, Shield}},
        {0, 1, {Rocket, OilMine, EmpRing, Shield, Star}},
        {4, 1, {Rocket, EmpRing, Shield, Star}},
        {0, 3, {Rocket, EmpRing, Star}},
    };
    for (const Case& each : cases) {
        std::set<RaceItem> items;
        for (int i = 0; i < 200; ++i) {
            race.held_item = None;
            player.car = each.car;
            for (uint32_t k = 0; k < 3; ++k) race.rivals[k].progress = k < each.leaders ? 5000 : 0;
            start_roulette(race, synth);
            update_items(game, {}, synth, 0.7F);
            EXPECT_EQ(race.held_item, None);
            update_items(game, {}, synth, 0.03F);
            items.insert(race.held_item);
        }
        EXPECT_EQ(items, each.items) << int{each.car} << " " << each.leaders;
    }
}

TEST_F(ItemTest, RocketsLockOnAndHit) {
    put(race.rivals[1], 30);
    race.rivals[1].spin_time = 100; // stands still
    race.held_item = Rocket;
    hold({}, 7);
    EXPECT_FALSE(race.lock.locked);
    hold({}, 2);
    EXPECT_TRUE(race.lock.locked);
    hold({.y = true});
    EXPECT_TRUE(says("LOCKED · FIRE!"));
    EXPECT_EQ(race.lock_marker.target, 1U);
    hold({}, 30);
    EXPECT_TRUE(race.rockets.empty());
    EXPECT_EQ(race.takedowns, 1U);
    EXPECT_EQ(race.score, 250U);
    EXPECT_EQ(race.run_coins, 5U);
}

TEST_F(ItemTest, RocketWithoutATargetFliesStraight) {
    use(Rocket);
    EXPECT_TRUE(says("ROCKET (NO LOCK)"));
    const Vec2 velocity = {race.rockets.at(0).vx, race.rockets.at(0).vy};
    EXPECT_NEAR(length(velocity), 285, 0.01F);
    hold({}, 142);
    ASSERT_EQ(race.rockets.size(), 1U);
    EXPECT_EQ(race.rockets[0].vx, velocity.x);
    hold({}, 2); // 4.5 s
    EXPECT_TRUE(race.rockets.empty());
}

TEST_F(ItemTest, RocketsOfRivalsAreBlockedOrHurt) {
    struct Case {
        float shield, star;
        const char* text;
        float spin;
    };
    for (const Case& each : {Case{0, 0, "HIT!", 1.15F * 0.64F}, Case{5, 0, "BLOCKED!", 0}, Case{0, 5, "BLOCKED!", 0}}) {
        game.career.car_upgrades[0][4] = 5; // the car's cap is 3
        SetUp();
        player.shield_time = each.shield;
        player.star_time = each.star;
        // On the very spot of the player, where homing has no direction.
        race.rockets = {{.target = {}, .x = player.x, .y = player.y, .vx = 1, .life = 1}};
        step_projectiles(game, synth, STEP);
        EXPECT_TRUE(says(each.text));
        EXPECT_TRUE(race.rockets.empty());
        EXPECT_FLOAT_EQ(player.spin_time, each.spin);
        EXPECT_EQ(player.shield_time, 0);
    }
}

TEST_F(ItemTest, HomingOnTheSameSpotKeepsTheDirection) {
    const RaceCar& rival = race.rivals[0];
    race.rockets = {{.target = 0, .x = rival.x, .y = rival.y, .vx = 3000, .life = 1, .by_player = true}};
    step_projectiles(game, synth, STEP);
    ASSERT_EQ(race.rockets.size(), 1U);
    EXPECT_EQ(race.rockets[0].vx, 3000);
    EXPECT_EQ(race.rockets[0].vy, 0);
}

TEST_F(ItemTest, OilLiesOnTheRoad) {
    const auto paint = game.ground.paint;
    use(OilMine);
    EXPECT_NE(game.ground.display, paint);
    EXPECT_EQ(game.ground.paint, paint); // gone in the next race
    ASSERT_EQ(race.oil_mines.size(), 1U);
    race.rivals[2].x = race.oil_mines[0].x;
    race.rivals[2].y = race.oil_mines[0].y + 10;
    step_projectiles(game, synth, STEP);
    EXPECT_TRUE(race.oil_mines.empty());
    EXPECT_FLOAT_EQ(race.rivals[2].spin_time, 1.45F);
    EXPECT_EQ(race.score, 180U);

    put(race.rivals[2], 160); // out of sight: the player still reads what it was worth
    race.oil_mines = {{.x = race.rivals[2].x, .y = race.rivals[2].y, .life = 5, .by_player = true}};
    step_projectiles(game, synth, STEP);
    EXPECT_EQ(race.floating_texts.back().text, "OIL SPIN +180!");
    EXPECT_EQ(race.floating_texts.back().x, player.x);

    race.oil_mines = {{.x = player.x, .y = player.y, .life = 5}, {.x = player.x + 300, .y = player.y, .life = 5}};
    step_projectiles(game, synth, STEP);
    EXPECT_EQ(race.oil_mines.size(), 1U);
    EXPECT_TRUE(says("SLIPPED!"));
}

TEST_F(ItemTest, EmpStopsAllAround) {
    put(race.rivals[0], 25);
    put(race.rivals[1], 17);
    use(EmpRing);
    EXPECT_TRUE(says("ZAP x2 +20Y!"));
    EXPECT_EQ(race.score, 440U);
    EXPECT_EQ(race.takedowns, 2U);
    EXPECT_EQ(race.rivals[0].speed, 0);
    EXPECT_GT(race.emp_rings.at(0).radius, 10);
    hold({}, 15);
    EXPECT_TRUE(race.emp_rings.empty());
}

TEST_F(ItemTest, RivalsAttackByTheirPlace) {
    struct Case {
        uint32_t sample;
        size_t flying, rockets, mines;
    };
    for (const Case& each :
         {Case{10, 0, 1, 0}, Case{32, 0, 0, 1}, Case{10, 3, 3, 1}, Case{21, 0, 0, 0}, Case{90, 0, 0, 0}}) {
        SetUp();
        RaceCar& rival = race.rivals[0];
        put(rival, each.sample);
        rival.item_timer = 0.01F;
        race.rockets.resize(each.flying);
        step_rivals(game, synth, STEP);
        EXPECT_EQ(race.rockets.size(), each.rockets) << each.sample;
        EXPECT_EQ(race.oil_mines.size(), each.mines) << each.sample;
        EXPECT_EQ(race.rocket_warning > 0, each.rockets > each.flying) << each.sample;
        EXPECT_GE(rival.item_timer, 10);
    }
}

TEST_F(ItemTest, ContactIsATakedownOrABump) {
    struct Case {
        uint8_t car;
        float nitro, turbo, stunned;
        float spin; // of the rival
    };
    for (const Case& each : {Case{0, 0, 1, 0, 0}, Case{0, 1, 0, 0, 1.85F}, Case{1, 0, 1, 0, 2.15F}, Case{1, 0, 0, 0, 0},
                             Case{0, 1, 0, 1, 1 - STEP}}) {
        SetUp();
        player.car = each.car;
        player.nitro_time = each.nitro;
        player.turbo_time = each.turbo;
        RaceCar& rival = race.rivals[0];
        put(rival, 21);
        rival.spin_time = each.stunned;
        step_rivals(game, synth, STEP);
        const bool takedown = each.spin > 1;
        EXPECT_FLOAT_EQ(rival.spin_time, each.spin);
        EXPECT_EQ(race.rams, takedown ? 1U : 0U);
        EXPECT_EQ(race.freeze > 0, takedown);
        EXPECT_EQ(player.vx * player.vx + player.vy * player.vy > 1, !takedown);
        EXPECT_NEAR(length(player.position() - rival.position()), 24, 0.01F);
    }
}

TEST_F(ItemTest, RivalsOnOneSpotStayFinite) {
    for (RaceCar& rival : race.rivals) {
        rival = race.rivals[0];
        rival.spin_time = 5;
    }
    step_rivals(game, synth, STEP);
    for (const RaceCar& rival : race.rivals) EXPECT_TRUE(std::isfinite(rival.x) && std::isfinite(rival.y));
}

} // namespace
} // namespace kurvane_drift

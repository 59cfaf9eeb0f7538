#include "tests/games/kurvane/race_track.h"

#include <array>
#include <functional>

namespace kurvane_drift {
namespace {

TEST_F(RaceTest, LinesUpOnTheGrid) {
    struct Case {
        uint32_t stage;
        uint8_t car;
        std::array<uint32_t, 3> rivals;
    };
    for (const Case& each : {Case{0, 0, {1, 2, 3}}, Case{0, 1, {0, 2, 3}}, Case{5, 4, {5, 3, 2}}}) {
        start(each.stage, each.car);
        for (size_t i = 0; i < 3; ++i) EXPECT_EQ(race.rivals[i].car, each.rivals[i]) << each.stage << " " << i;
        EXPECT_EQ(current_position(race), 4U);
        EXPECT_EQ(race.nitro_bar, 0.25F);
    }
    EXPECT_FLOAT_EQ(race.rivals[0].pace, 1.17F);
    EXPECT_EQ(game.toast, "STAGE 6 · MIDNIGHT EMPEROR GP (CIRCUIT)");

    game.track.coins = {{.timer = 9}};
    game.ground.display[5] = 0;
    race.score = 70;
    game.career.selected_car = 5;
    game.start_stage();
    EXPECT_EQ(race.nitro_bar, 1);
    EXPECT_EQ(player.shield_time, 7);
    EXPECT_EQ(race.score, 0U);
    EXPECT_EQ(game.track.coins[0].timer, 0);
    EXPECT_EQ(game.ground.display, game.ground.paint);
    EXPECT_EQ(game.screen, RaceScreen::Racing);
}

TEST_F(RaceTest, AStageBeyondTheLastIsTheLast) {
    game.stage = 9;
    game.start_stage();
    EXPECT_EQ(game.stage, LAST_STAGE);
    EXPECT_EQ(game.track.stage, LAST_STAGE);
}

TEST_F(RaceTest, TopSpeedFollowsCarCoinsBoostsAndRoad) {
    struct Case {
        const char* what;
        uint8_t car;
        float top;
        std::function<void()> prepare;
    };
    const Case cases[] = {
        {"plain", 0, 148, [] {}},
        {"upgraded beyond the car's cap", 0, 148 * 1.21F, [&] { game.career.car_upgrades[0][0] = 5; }},
        {"100 coins", 0, 148 * 1.08F, [&] { race.run_coins = 100; }},
        {"more coins", 0, 148 * 1.08F, [&] { race.run_coins = 900; }},
        {"turbo", 0, 148 * 1.24F, [&] { player.turbo_time = 1; }},
        {"nitro", 0, 148 * 1.36F, [&] { player.nitro_time = player.turbo_time = 1; }},
        {"star", 0, 148 * 1.38F, [&] { player.star_time = player.nitro_time = 1; }},
        {"verge", 0, 148 * 0.66F, [&] { put(player, 8, 50); }},
        {"verge with a star", 0, 148 * 1.38F, [&] { put(player, 8, 50), player.star_time = 1; }},
        {"verge in the pickup", 1, 150.6F, [&] { put(player, 8, 50); }},
    };
    for (const Case& each : cases) {
        game.career = {};
        start(0, each.car);
        each.prepare();
        player.speed = 1000;
        hold({.a = true});
        EXPECT_NEAR(player.speed, each.top, 0.001F) << each.what;
    }
}

TEST_F(RaceTest, NitroNeedsABarAndStartsAnewOnlyAtItsEnd) {
    struct Case {
        float bar, running, spinning;
        bool starts;
    };
    for (const Case& each : {Case{0.27F, 0, 0, false}, Case{0.28F, 0, 0, true}, Case{1, 0.2F, 0, false},
                             Case{1, 0.05F + STEP, 0, true}, Case{1, 0, 1, false}}) {
        start(0, 2);
        race.nitro_bar = each.bar;
        player.nitro_time = each.running;
        player.spin_time = each.spinning;
        hold({.x = true});
        EXPECT_EQ(says("NITRO BOOST!"), each.starts) << each.bar << " " << each.running;
        if (each.starts) {
            EXPECT_FLOAT_EQ(player.nitro_time, 1.25F * 1.65F);
            EXPECT_FLOAT_EQ(race.nitro_bar, std::fmax(each.bar - 0.34F, 0.0F));
        }
    }
}

TEST_F(RaceTest, DriftingPaysAtItsEnd) {
    for (TrackSample& sample : game.track.road) sample.curvature = 0.03F;
    put(player, 8, 30);
    player.speed = 140;
    hold({.right = true, .a = true, .b = true});
    EXPECT_TRUE(player.drifting);
    EXPECT_TRUE(says("APEX CLIP +312!"));
    EXPECT_EQ(race.combo, 2U);
    EXPECT_GT(player.drift_charge, STEP * 1.4F);
    EXPECT_NE(game.ground.display, game.ground.paint); // skid marks

    player.drift_charge = 1.7F;
    race.drift_points = 400.9F;
    hold({.a = true});
    EXPECT_TRUE(says("SUPER-TURBO!"));
    EXPECT_TRUE(says("+800"));
    EXPECT_EQ(player.turbo_time, 1.05F);
    EXPECT_EQ(race.score, 800U);
    EXPECT_EQ(race.best_drift, 800U);
    EXPECT_EQ(race.combo, 3U);
    hold({.a = true}, 72); // 2.25 s
    EXPECT_EQ(race.combo, 1U);
}

TEST_F(RaceTest, RoadEdgesHoldTheCarButLetItSlideAlong) {
    struct Case {
        float height, edge;
        const char* warning;
    };
    for (const Case& each : {Case{0, 62, "STAY ON TRACK!"}, Case{11, 36, "BRIDGE RAIL!"}}) {
        start(0);
        send_rivals_away();
        for (TrackSample& sample : game.track.road) sample.z = each.height;
        player.z = each.height;
        put(player, 290, -each.edge + 2); // on the outside of the bend
        hold({.a = true}, 90);
        EXPECT_EQ(game.toast, each.warning);
        EXPECT_LE(nearest_to(game.track, player).distance, each.edge + 6);
        EXPECT_GT(player.progress, 300) << each.warning;

        RaceCar& rival = race.rivals[0];
        for (RaceCar* car : {&player, &rival}) {
            put(*car, 200, -each.edge + 2);
            car->vx = -300 * game.track.road[200].normal.x;
            car->vy = -300 * game.track.road[200].normal.y;
            car->spin_time = 0.5F;
        }
        hold({}, 10);
        EXPECT_NEAR(nearest_to(game.track, player).distance, each.edge, 0.1F) << "spinning";
        EXPECT_NEAR(nearest_to(game.track, rival).distance, each.edge, 0.1F) << "spinning";
    }
}

TEST_F(RaceTest, ABridgesRailPushesInWhoeverComesFromTheVerge) {
    for (uint32_t i = 200; i < 260; ++i) game.track.road[i].z = 11;
    put(player, 198, 56);
    player.speed = 100;
    float widest_step = 0;
    for (int i = 0; i < 30; ++i) {
        const Vec2 before = player.position();
        hold({.a = true});
        widest_step = std::max(widest_step, length(player.position() - before));
    }
    EXPECT_EQ(game.toast, "BRIDGE RAIL!");
    EXPECT_LE(nearest_to(game.track, player).distance, 36.1F);
    EXPECT_LT(widest_step, 10);
}

TEST_F(RaceTest, WhoeverHasSpunTurnsBackTheShortWay) {
    for (RaceCar* car : {&player, &race.rivals[0]}) {
        car->spin_time = 2;
        float turned = 0;
        for (int i = 0; i < 96; ++i) {
            const float before = car->drift_angle;
            hold({});
            if (car->spin_time <= 0) turned += std::fabs(car->drift_angle - before);
        }
        EXPECT_LE(turned, math::PI + 0.5F);
    }
}

TEST_F(RaceTest, RivalsStopBehindTheEndOfASprint) {
    start(1);
    for (uint32_t i = 0; i < 3; ++i) {
        put(race.rivals[i], 300 - 8 * i, race.rivals[i].lane);
        race.rivals[i].checkpoints = 7;
        race.rivals[i].item_timer = 0;
    }
    put(player, 290);
    hold({}, 200);
    for (const RaceCar& rival : race.rivals) {
        EXPECT_EQ(rival.speed, 0);
        EXPECT_GE(rival.sample, 308U);
    }
    EXPECT_GT(race.rivals[0].progress, race.rivals[1].progress);
    EXPECT_GT(race.rivals[1].progress, race.rivals[2].progress);
}

TEST_F(RaceTest, WaterAndPropsStopTheCar) {
    put(player, 80, -50); // behind the quay
    hold({});
    EXPECT_LE(player.y, 598);
    EXPECT_LT(player.vy, 0);

    put(player, 300);
    game.track.props = {{.kind = TrackPropKind::Pagoda, .x = player.x + 5, .y = player.y, .glow = {}},
                        {.kind = TrackPropKind::ToriiGate, .x = player.x - 18, .y = player.y, .glow = {}}};
    hold({});
    EXPECT_NEAR(length(player.position() - Vec2{game.track.props[0].x, game.track.props[0].y}), 22, 0.01F);
}

TEST_F(RaceTest, WhatStandsNearerToTheRoadLetsTheCarBack) {
    for (const auto& [aside, holds] : {std::pair{40.0F, false}, {60.0F, true}}) {
        put(player, 300, 50);
        const Vec2 pole = game.track.road[300].side_point(aside);
        game.track.props = {{.kind = TrackPropKind::Pagoda, .x = pole.x, .y = pole.y, .glow = {}}};
        hold({});
        EXPECT_EQ(length(player.position() - pole) > 21, holds) << aside;
    }
}

TEST_F(RaceTest, PickupsWorkOnceAndComeBack) {
    send_rivals_away();
    player.speed = 0;
    const TrackPickup here = {.x = player.x, .y = player.y, .z = player.z};
    const TrackPickup above = {.x = player.x, .y = player.y, .z = player.z + 8};
    game.track.nitro_cans = {here, above};
    game.track.item_boxes = {here, here};
    game.track.coins = {here};
    game.track.boost_pads.assign(2, {.x = player.x, .y = player.y, .dir = {}});
    hold({}, 5);
    EXPECT_EQ(race.cans, 1U);
    EXPECT_TRUE(says("+30% NITRO!"));
    EXPECT_FLOAT_EQ(race.nitro_bar, 0.55F);
    EXPECT_GT(race.roulette, 0); // the second box only gives points
    EXPECT_EQ(race.run_coins, 5U);
    EXPECT_EQ(race.score, 100U + 100 + 60 + 50);
    game.track.item_boxes.clear();
    game.track.boost_pads.clear();
    hold({}, 320); // 10 s
    EXPECT_EQ(race.cans, 2U);
    EXPECT_EQ(race.run_coins, 5U);
}

TEST_F(RaceTest, StandsStillAfterATakedownThenRunsSlowly) {
    race.freeze = 0.05F;
    race.slowmo = 0.05F;
    race.shake = 0.3F;
    race.nitro_bar = 1;
    hold({.a = true, .x = true}, 2);
    EXPECT_EQ(race.race_clock, 0);
    EXPECT_EQ(player.speed, 0);
    game.step_race({{.a = true, .x = true}, {.a = true, .x = true}}, synth, STEP);
    EXPECT_TRUE(says("NITRO BOOST!")); // pressed while all stood still
    hold({.a = true}, 2);
    EXPECT_FLOAT_EQ(race.race_clock, STEP * (0.42F + 0.42F + 1));
    hold({.select = true});
    EXPECT_EQ(game.screen, RaceScreen::PitWall);
    EXPECT_FLOAT_EQ(race.race_clock, STEP * (0.42F + 0.42F + 2));
}

TEST_F(RaceTest, EffectsStayWithinTheirNumbers) {
    for (int i = 0; i < 15; ++i) push_floating_text(race, std::to_string(i), 0, 0, 0);
    ASSERT_EQ(race.floating_texts.size(), 10U);
    EXPECT_EQ(race.floating_texts.front().text, "5");
    EXPECT_EQ(race.floating_texts.back().rise, 22 + 9 * 11);
    spawn_sparks(game, 0, 0, 1, 2, 100);
    spawn_sparks(game, 9, 0, 3, 4, 100);
    ASSERT_EQ(race.sparks.size(), 140U);
    EXPECT_EQ(race.sparks.front().x, 0);
    EXPECT_EQ(race.sparks.back().colour, 4U);
}

// Steers toward the road ahead as a player would.
HeldButtons follow_road(const KurvaneDriftGame& game) {
    const RaceCar& car = game.race.player;
    const TrackSample& aim = game.track.road[sample_after(game.track.is_sprint, car.sample, 6)];
    const float turn = wrap_angle(std::atan2(aim.y - car.y, aim.x - car.x) - car.heading);
    return {.left = turn < -0.06F, .right = turn > 0.06F, .a = true, .b = std::fabs(turn) > 0.5F, .x = true, .y = true};
}

TEST_F(RaceTest, EveryStageCanBeRacedToItsEnd) {
    for (uint32_t stage = 0; stage <= LAST_STAGE; ++stage) {
        game.stage = stage;
        game.track = {};
        game.start_stage();
        Buttons buttons;
        for (int i = 0; i < 6000 && game.screen == RaceScreen::Racing; ++i) {
            buttons.previous = i % 8 == 0 ? HeldButtons{} : buttons.held;
            buttons.held = follow_road(game);
            game.step_race(buttons, synth, STEP);
        }
        EXPECT_EQ(game.screen, RaceScreen::Results) << stage;
        EXPECT_EQ(race.standings.size(), 4U);
        for (const RaceCar& rival : race.rivals) EXPECT_GT(rival.progress, 200) << stage;
        EXPECT_GT(race.race_clock, 20) << stage;
    }
}

} // namespace
} // namespace kurvane_drift

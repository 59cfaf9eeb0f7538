#include "engine/cart/roguelike/tables.h"
#include "engine/render/render_context.h"
#include "engine/save/scores.h"
#include "tests/cart/roguelike/wave_arena.h"

#include <set>

using Waves = WaveArena;

TEST_F(Waves, PayOnceForAClearedWaveAtEveryFrameRate) {
    for (const float dt : {1 / 120.0F, 1 / 60.0F, 1 / 30.0F, 0.2F}) {
        CartGame game = play("arcade");
        game.wave = 2;
        game.wave_state.spawns_left = 0;
        step(game, 1.3F, dt);
        EXPECT_EQ(popups(game, "WAVE 2 CLEAR! +240"), 1) << dt;
        EXPECT_EQ(game.score, 240U);
        EXPECT_EQ(game.phase, CartPhase::Draft);
        ASSERT_EQ(game.wave_state.upgrade_choices.size(), 3U);
        EXPECT_EQ(game.wave_state.upgrade_choices[0].id, "swift");
        EXPECT_EQ(game.wave_state.upgrade_choices[1].id, "spread");
    }
}

TEST_F(Waves, WaitOutsideWhileThePlayerIsInARoom) {
    CartGame game = play("arcade");
    game.interior_state.inside_room = true;
    game.interior_state.outside_record = game.record;
    const uint32_t left = game.wave_state.spawns_left;
    step(game, 5);
    EXPECT_EQ(game.wave_state.spawns_left, left);
    game.wave_state.spawns_left = 0;
    step(game, 5);
    EXPECT_EQ(game.phase, CartPhase::Play);
    EXPECT_EQ(game.score, 0U);
}

TEST_F(Waves, GiveARulesFoeTheHitPointsOfItsCart) {
    CartGame game = play("arcade", R"("logic": [{"when": "defeat", "do": "spawn", "what": "Wolf"}])");
    Actor& fallen = game.actors[0];
    ASSERT_FALSE(fallen.alive);
    fallen.big = true;
    fallen.burn_time = 3;
    fallen.hit_points = -2;
    for (int i = 0; i < 4; ++i) std::ignore = cart::fire_event(game, "defeat", "Bat", synth); // more than had a place
    for (const Actor& wolf : game.actors) {
        if (!wolf.alive) continue;
        EXPECT_EQ(wolf.hit_points, 3);
        EXPECT_FALSE(wolf.big || wolf.burn_time > 0);
    }
    EXPECT_EQ(std::ranges::count(game.actors, true, &Actor::alive), 4);
}

TEST_F(Waves, BringFoesUpToALimitAndLandThemWhereTheyCanWalk) {
    CartGame game = play("survivor", R"("wave_size": 24, "props": [
        {"kind": "well", "x": 2, "y": 2}, {"kind": "wall", "x": 9, "y": 0, "w": 1, "d": 4, "h": 1.2},
        {"kind": "box", "x": 6.5, "y": 0, "w": 3, "d": 3, "h": 2, "solid": true},
        {"kind": "house", "x": -7, "y": -4, "w": 3, "d": 3, "h": 4, "floors": 2},
        {"kind": "box", "x": -5.3, "y": -0.5, "w": 2, "d": 2, "h": 2, "solid": true},
        {"kind": "well", "x": 9, "y": -5.5}, {"kind": "box", "x": 7.5, "y": -4.5, "w": 1, "d": 4, "h": 2, "solid": true},
        {"kind": "box", "x": 8.5, "y": -2.5, "w": 3, "d": 1, "h": 2, "solid": true}])");
    const uint32_t left = game.wave_state.spawns_left;
    step(game, 20);
    std::set<float> delays;
    uint32_t alive = 0;
    for (const Actor& foe : game.actors) {
        if (!foe.alive) continue;
        ++alive;
        delays.insert(foe.appear_timer);
        EXPECT_TRUE(cart::can_stand(game.record, foe.target)) << "where the player gets at it, too: " << foe.target.x;
        EXPECT_FALSE(foe.target.x > 8 && foe.target.y < -3) << "no way leads out of that corner";
        EXPECT_EQ(foe.climbing_in, foe.appear_timer == 0.85F);
        EXPECT_GE(foe.max_hp, 2);
    }
    EXPECT_EQ(alive, 9U);
    EXPECT_EQ(game.wave_state.spawns_left, left - 9);
    EXPECT_EQ(delays, (std::set{0.85F, 0.9F})); // walls and wells, doors
}

TEST_F(Waves, BringNoFewerFoesAfterDozensOfThingsWereTaken) {
    CartGame game(cart::load_cart(R"({"wave_mode": "arcade", "wave_size": 12, "auto_scene": false,
        "entities": [{"name": "Wolf", "role": "foe", "count": 1}, {"name": "Coin", "count": 0}],
        "script": "function start() for i = 1, 50 do remove(spawn('Coin', 0, 0)) end end"})")
                      .value());
    step(game, 20);
    EXPECT_EQ(modes::count_foes(game), 9U);
}

TEST_F(Waves, LandWhereAWayLeadsToThePlayer) {
    CartGame game = play("arcade", R"("props": [{"kind": "well", "x": 4, "y": -5},
        {"kind": "box", "x": 0, "y": 0, "w": 30, "d": 0.5, "h": 2, "solid": true}])");
    step(game, 1);
    const Actor& foe = *std::ranges::find(game.actors, true, &Actor::alive);
    EXPECT_GT(foe.target.y * game.player.at.y, 0) << "on the same side of the wall";
}

TEST_F(Waves, AreWonByButtonsAlone) {
    // By somebody who keeps away from foes and bolts, stays near the middle, and chooses with A.
    const auto dodge = [](const CartGame& game) {
        const Vec2 here = game.player.at;
        Vec2 way = here * -0.2F;
        const auto avoid = [&](Vec2 danger) {
            const Vec2 away = here - danger;
            way = way + away * std::pow(std::fmax(length(away), 0.1F), -3.0F);
        };
        for (const Actor& foe : game.actors) {
            if (foe.alive) avoid(foe.at);
        }
        for (const Bolt& bolt : game.projectiles) {
            if (bolt.hostile) avoid(bolt.at);
        }
        return HeldButtons{.up = way.y < -0.1F, .down = way.y > 0.1F, .left = way.x < -0.1F, .right = way.x > 0.1F};
    };
    for (const std::string_view keys : {R"("wave_mode": "arcade", "logic": [{"when": "score", "at": 999, "do": "win"}])",
                                        R"("wave_mode": "survivor", "wave_size": 2)"}) {
        CartGame game(cart::load_cart(text::format(R"({{"auto_scene": false, "auto_fire": true, {},
            "arena": {{"half_w": 12, "half_h": 9}}, "entities": [{{"name": "Slime", "role": "foe", "speed": 1.2}}]}})",
                                                   keys)).value());
        RenderContext context(12, 1.05F, -0.32F);
        Buttons buttons;
        for (int i = 0; i < 100000 && game.outcome() != Outcome::Won; ++i) {
            const HeldButtons choose{.a = i % 15 == 0}; // also begins anew when all is lost
            const HeldButtons held = game.phase == CartPhase::Play ? dodge(game) : choose;
            buttons = {held, buttons.held};
            game.rebake = false;
            game.update(context, buttons, synth, 1 / 30.0F);
        }
        EXPECT_EQ(game.outcome(), Outcome::Won) << keys << " wave " << game.wave;
    }
}

TEST_F(Waves, WithoutAKindOfFoeClearAtOnce) {
    CartGame game = play("arcade");
    for (CartEntity& entity : game.record.entities) entity.role = EntityRole::pickup;
    game.actors.clear();
    step(game, 12);
    EXPECT_EQ(game.phase, CartPhase::Draft);
}

TEST_F(Waves, HaveOneBossThatShootsFasterWhenItIsHalfDead) {
    struct Row {
        uint32_t wave;
        int32_t hit_points;
        size_t calm;
        size_t enraged;
        float pause;
    };
    for (const Row& row : {Row{8, 120, 8, 10, 1.85F}, Row{16, 280, 5, 7, 1.55F}, Row{24, 520, 6, 8, 1.35F},
                           Row{25, 820, 10, 12, 1.25F}}) {
        CartGame game = play("survivor");
        game.wave = row.wave;
        step(game, 9);
        ASSERT_EQ(std::ranges::count(game.actors, true, &Actor::big), 1) << row.wave;
        Actor& boss = *std::ranges::find(game.actors, true, &Actor::big);
        EXPECT_EQ(boss.max_hp, row.hit_points);
        EXPECT_TRUE(boss.elite);

        boss.appear_timer = 0;
        const auto volley = [&] {
            game.projectiles.clear();
            game.wave_state.boss_timer = 0;
            step(game, 0.01F);
            return game.projectiles.size();
        };
        EXPECT_EQ(volley(), row.calm);
        EXPECT_FALSE(game.wave_state.boss_enraged);
        boss.hit_points = row.hit_points / 2;
        EXPECT_EQ(volley(), row.enraged);
        EXPECT_TRUE(game.wave_state.boss_enraged);
        EXPECT_FLOAT_EQ(game.wave_state.boss_timer, row.pause);
        EXPECT_TRUE(game.projectiles[0].hostile);
    }
}

TEST_F(Waves, BankTheCoinsOfAFrameTogetherAndWriteThemAfterTheFight) {
    CartGame game = play("survivor");
    RogueRun& run = game.survivor_run;
    const CoinPickup near{.at = {game.player.at.x, game.player.at.y + 0.5F}, .height = 0.15F, .life = 5};
    CoinPickup far = near;
    far.at.x += 2.5F;
    run.pickups = {near, near, far};
    run.pickups[1].value = 2;
    step(game, 0.01F);
    EXPECT_EQ(popups(game, "+3c"), 1);
    EXPECT_EQ(run.pickups.size(), 1U);
    step(game, 0.5F); // the magnet
    EXPECT_EQ(run.run_coins, 4U);
    const auto written = [&] { return save::read_rogue_progress(folder, game.id())->coins; };
    EXPECT_EQ(written(), 0U);

    run.pickups = {far}; // the last foe's
    game.wave_state.spawns_left = 0;
    step(game, 1.1F);
    EXPECT_EQ(game.phase, CartPhase::Draft);
    EXPECT_EQ(written(), 5U);
}

TEST_F(Waves, DropACrateThatOpensForThePatientAndVanishesForTheOthers) {
    CartGame game = play("survivor");
    RogueRun& run = game.survivor_run;
    game.wave_state.spawn_timer = 1000;
    step(game, 11.1F);
    ASSERT_NE(run.crate_kind, Buff::None);
    const Buff kind = run.crate_kind;
    step(game, 0.7F); // it falls
    game.player.at.x = run.crate.x + 2.4F;
    game.player.at.y = run.crate.y;
    step(game, 2);
    EXPECT_EQ(run.buff, Buff::None);
    step(game, 0.25F);
    EXPECT_EQ(run.buff, kind);
    EXPECT_EQ(run.crate_kind, Buff::None);
    EXPECT_GE(run.drop_timer, 14);
    step(game, 10.1F);
    EXPECT_EQ(run.buff, Buff::None);

    run.drop_timer = 0;
    game.player.at.x = 1000;
    step(game, 24.5F);
    EXPECT_NE(run.crate_kind, Buff::None);
    step(game, 0.4F);
    EXPECT_EQ(run.crate_kind, Buff::None);
    EXPECT_NEAR(run.drop_timer, 14, 0.3F);
}

TEST_F(Waves, SurviveARuleThatEndsTheStageInTheMiddleOfABlow) {
    const char* keys = R"("logic": [{"when": "defeat", "do": "win"}], "levels": [{"title": "Pit 2"}])";
    using SetUp = void (*)(CartGame&);
    const std::pair<std::string_view, SetUp> cases[] = {
        {"arcade", [](CartGame& game) { game.wave_state.orbit_blades = 3; }},
        {"survivor", [](CartGame& game) { game.survivor_run.card_stacks[SHIELD] = 3; }},
        {"survivor", [](CartGame& game) { game.survivor_run.buff = Buff::Pulse; }},
        {"survivor", [](CartGame& game) { game.survivor_run.buff = Buff::Aegis; }},
        {"survivor",
         [](CartGame& game) {
             game.survivor_run.kegs.resize(2, {game.player.at.x, game.player.at.y, 0});
         }},
        {"survivor",
         [](CartGame& game) {
             for (Actor& foe : game.actors) foe.burn_time = 3;
         }},
    };
    for (const auto& [mode, set_up] : cases) {
        CartGame game = play(mode, keys);
        game.actors.clear();
        for (int i = 0; i < 12; ++i) {
            Actor foe = cart::make_actor(game, 0, {game.player.at.x + 1.7F, game.player.at.y}, 0);
            foe.hit_points = foe.max_hp = 1;
            game.actors.push_back(foe);
        }
        game.survivor_run.buff_time = 9;
        set_up(game);
        step(game, 1.5F);
        EXPECT_EQ(game.stage, 1U) << mode;
        EXPECT_EQ(game.defeated, 0U);
    }
}

#include "engine/cart/modes/modes.h"
#include "engine/cart/read/entities.h"
#include "tests/cart/session.h"

namespace {

constexpr HeldButtons A{.a = true};

} // namespace

TEST(CartPlay, CollectsWhatThePlayerWalksOverAndWins) {
    Session session(R"({"player": {"x": 0, "y": 0}, "goal": {"kind": "collect", "target": 1}, "auto_scene": false,
        "entities": [{"name": "Coin", "points": 10, "at": [[1.5, -1.5]]}]})");
    session.run(60, {.right = true}); // right on the screen is +x, -y in the world
    EXPECT_EQ(session.game.outcome(), Outcome::Won);
    EXPECT_EQ(session.game.score, 10U);
    session.run(30);
    session.run(1, A);
    EXPECT_EQ(session.game.outcome(), Outcome::Playing);
    EXPECT_EQ(session.game.score, 0U);
}

TEST(CartPlay, HurtsAgainWhereNobodyWalks) {
    for (const std::string_view cart :
         {R"("script_mode": "custom", "script": "function update(dt) hurt() end function draw(t) end")",
          R"("entities": [{"role": "unit"}], "logic": [{"when": "every", "at": 2, "do": "hurt", "amount": 1}])",
          R"("mode": "cricket", "entities": [{"role": "ball"}], "script": "function update(dt) hurt() end")"}) {
        Session session(text::format("{{{}}}", cart));
        session.run(240);
        EXPECT_EQ(session.game.outcome(), Outcome::Lost) << cart;
    }
}

TEST(CartPlay, NobodyThrowsABallThatTheScriptRemoved) {
    Session session(R"({"entities": [{"name": "Ball", "role": "ball", "count": 0}],
        "script": "function start() remove(spawn('Ball', 3, 0)) end"})");
    session.run(300);
    EXPECT_EQ(session.game.lives, 3U);
}

TEST(CartPlay, WhatLiesOnATableIsTakenFromBesideIt) {
    for (const std::string_view thing : {"table", "altar", "box"}) {
        Session session(text::format(R"({{"player": {{"x": 0, "y": 0}}, "goal": {{"kind": "collect", "target": 1}},
            "auto_scene": false, "props": [{{"kind": "{}", "x": 1.5, "y": -1.5}}],
            "entities": [{{"at": [[1.5, -1.5, 1]]}}]}})", thing));
        session.run(60, {.right = true});
        EXPECT_EQ(session.game.outcome(), Outcome::Won) << thing;
    }
}

TEST(CartPlay, WhatHangsInTheAirIsJumpedFor) {
    Session session(R"({"player": {"x": 0, "y": 0, "action": "jump"}, "goal": {"kind": "collect"},
        "auto_scene": false, "entities": [{"name": "Coin", "count": 1, "at": [[0, 0, 2.6]]},
                                          {"name": "Rex", "role": "npc", "move": "follow", "at": [[1, 0]]}]})");
    session.run(10);
    EXPECT_EQ(session.game.outcome(), Outcome::Playing);
    session.run(20, A);
    EXPECT_EQ(session.game.outcome(), Outcome::Won);
}

TEST(CartPlay, FoesMoveAsTheirWordSays) {
    struct Case {
        std::string_view move;
        float from; // the player
        bool nearer, farther;
    };
    for (const Case& c : {Case{"still", 4, false, false},
                          {"chase", 4, true, false},
                          {"flee", 4, false, true},
                          {"flee", 6, false, false},
                          {"flank", 4, true, false},
                          {"charge", 6, true, false},
                          {"shoot", 8, true, false},
                          {"shoot", 3, false, true}}) {
        Session session(
            text::format(R"({{"player": {{"x": 0, "y": 0}}, "auto_scene": false, "decor": "none", "entities":
            [{{"role": "foe", "move": "{}", "speed": 2, "count": 1, "at": [[{}, 0]]}}]}})",
                         c.move, c.from));
        session.run(45);
        const float distance = length(session.game.actors[0].at);
        EXPECT_EQ(distance < c.from - 0.2F, c.nearer) << c.move << " " << distance;
        EXPECT_EQ(distance > c.from + 0.2F, c.farther) << c.move << " " << distance;
    }
}

TEST(CartPlay, InWavesAllFoesCanBeJumpedOn) {
    for (const std::string_view waves : {"arcade", "none"}) {
        Session session(text::format(R"({{"auto_scene": false, "wave_mode": "{}", "player": {{"action": "jump"}},
            "entities": [{{"role": "foe", "move": "still", "stompable": false}}]}})", waves));
        session.run(60);
        EXPECT_EQ(cart::can_fall(session.game.record, session.game.record.entities[0]), waves == "arcade");
        PlayerState& player = session.game.player;
        player.at = std::ranges::find(session.game.actors, true, &Actor::alive)->at;
        player.jump_height = 0.5F;
        player.jump_speed = -0.1F;
        session.run(1);
        EXPECT_EQ(session.game.defeated, waves == "arcade" ? 1U : 0U) << waves;
    }
}

TEST(CartPlay, AShootersBoltsHurt) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "decor": "none",
        "entities": [{"role": "foe", "move": "shoot", "speed": 1, "count": 1, "at": [[6, 0]]}]})");
    const uint32_t lives = session.game.lives;
    session.run(150);
    EXPECT_LT(session.game.lives, lives);
}

TEST(CartPlay, FoesGetAwayFromWhateverTheyWerePutTooCloseTo) {
    struct Case {
        std::string_view role, move;
        bool walks;
    };
    for (const Case& c : {Case{"foe", "wander", true},
                          {"foe", "bounce", true},
                          {"foe", "chase", true},
                          {"npc", "wander", false}}) { // somebody at a counter
        Session session(text::format(R"({{"player": {{"x": 6, "y": 5}}, "auto_scene": false,
            "props": [{{"kind": "lamp", "x": 0, "y": 0}}],
            "entities": [{{"role": "{}", "move": "{}", "size": 1.5, "count": 1, "at": [[0, 0.6]]}}]}})",
                                     c.role, c.move));
        session.run(90);
        EXPECT_EQ(length(session.game.actors[0].at - Vec2{0, 0.6F}) > 0.5F, c.walks) << c.role << " " << c.move;
    }
}

TEST(CartPlay, WhoBouncesOnTheOrchardGoesOn) {
    Session session(R"({"custom_biome": "sky_orchard", "goal": {"kind": "survive", "time_limit": 300},
        "entities": [{"role": "foe", "move": "bounce", "damage": 0, "count": 8}]})");
    session.run(1800);
    const std::vector<Actor> before = session.game.actors;
    session.run(30);
    for (size_t i = 0; i < before.size(); ++i) {
        EXPECT_GT(length(session.game.actors[i].at - before[i].at), 0.3F) << before[i].at.x << " " << before[i].at.y;
    }
}

TEST(CartPlay, WhatFleesCanBeCaught) {
    Session session(R"({"auto_scene": false, "player": {"x": 3, "y": 0}, "goal": {"kind": "collect"},
        "props": [{"kind": "crate", "x": 8, "y": -1}, {"kind": "crate", "x": 8, "y": 1}],
        "entities": [{"name": "Hen", "move": "flee", "speed": 4, "at": [[6, 0]], "count": 1},
                     {"name": "Kitten", "role": "npc", "move": "flee", "speed": 4, "size": 0.4, "at": [[8, 0]]}]})");
    session.run(90, {.down = true, .right = true}); // toward the gap between the crates
    EXPECT_EQ(session.game.outcome(), Outcome::Won);
    EXPECT_LT(session.game.actors[0].at.x, 7.5F) << "the hen hides where the player only just fits in";
    EXPECT_GT(session.game.actors[1].at.x, 8.5F) << "nobody has to catch the kitten";
}

TEST(CartPlay, AStompDefeatsAndATouchHurts) {
    const char* cart = R"({"player": {"x": 0, "y": 0, "action": "jump"}, "goal": {"kind": "defeat", "target": 2},
        "auto_scene": false, "entities": [{"name": "Slime", "role": "foe", "move": "still", "at": [[0.4, 0]]}]})";
    Session touched(cart);
    touched.run(2);
    EXPECT_EQ(touched.game.lives, 2U);

    Session jumped(cart);
    jumped.game.player.hurt_timer = 0.3F; // time to take off
    jumped.run(1, A);
    jumped.run(40);
    EXPECT_EQ(jumped.game.defeated, 1U);
    EXPECT_EQ(jumped.game.lives, 3U);
}

TEST(CartPlay, VillagersSpeakOnHeightsButNotFromRoofs) {
    constexpr std::string_view PLATEAU =
        R"("engine": "voxel_world", "terrain": {"plateaus": [{"min": [-9, -6], "max": [9, 6], "h": 2}]})";
    for (const auto& [place, height, speaks] : {std::tuple(PLATEAU, 0, true),
                                                {R"("custom_biome": "sky_orchard")", 0, true},
                                                {R"("auto_scene": false)", 3, false}}) {
        Session session(text::format(R"({{{}, "player": {{"x": 0, "y": 3}},
            "entities": [{{"name": "Nan", "role": "npc", "at": [[0.6, 3, {}]]}}]}})",
                                     place, height));
        session.run(1, A);
        EXPECT_EQ(session.game.say_box.has_value(), speaks) << place;
    }
}

TEST(CartPlay, NobodySpeaksWithAFoeOrABallAtHand) {
    struct Case {
        std::string_view action, neighbour, other;
        float at;
        bool speaks;
    };
    for (const Case& c : {Case{"swing", "follow", "foe", 1.8F, false},
                          {"swing", "still", "foe", 1.8F, false},
                          {"none", "still", "foe", 1.8F, true},
                          {"shoot", "still", "foe", 6, true},
                          {"shoot", "follow", "foe", 6, false},
                          {"shoot", "follow", "foe", 9, true},
                          {"jump", "follow", "hazard", 3, false},
                          {"jump", "still", "hazard", 3, true},
                          {"swing", "still", "ball", 3, false},
                          {"swing", "still", "ball", 9, false}}) {
        Session session(text::format(R"({{"auto_scene": false, "player": {{"x": 0, "y": 0, "action": "{}"}},
            "entities": [{{"role": "npc", "move": "{}", "at": [[-0.6, 0]]}},
                         {{"role": "{}", "move": "still", "damage": 0, "count": 1, "at": [[{}, 0]]}}]}})",
                                     c.action, c.neighbour, c.other, c.at));
        while (!session.game.actors[1].alive) session.run(1); // until the ball is thrown
        session.run(1, A);
        EXPECT_EQ(session.game.say_box.has_value(), c.speaks) << c.action << " " << c.neighbour << " " << c.other << c.at;
    }
}

TEST(CartPlay, VillagersSpeakWhereNoBallComesDown) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0},
        "entities": [{"role": "ball", "at": [[9, 0]]}, {"role": "npc", "at": [[0, 5]]}]})");
    while (!session.game.actors[0].alive) session.run(1); // it is thrown to where the player stands
    session.game.player.at = {0, 4};
    session.run(1, A);
    EXPECT_TRUE(session.game.say_box);
}

TEST(CartPlay, VillagersSpeakBesideACompanionAndFoesWhomNobodyCouldFight) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0, "action": "jump"}, "goal": {"kind": "survive"},
        "props": [{"kind": "house", "y": -2.6}], "entities": [
        {"name": "Rex", "role": "npc", "move": "follow", "at": [[-0.6, 0]]}, {"name": "Ada", "role": "npc", "at": [[0.6, 0]]},
        {"name": "Cat", "role": "foe", "move": "still", "at": [[0, -1.6, 3]], "count": 1},
        {"name": "Wolf", "role": "foe", "at": [[0, -2.6]], "count": 1}]})");
    session.run(1, A);
    ASSERT_TRUE(session.game.say_box);
    EXPECT_EQ(session.game.say_box->text, "Hi! I'm Ada.");
}

TEST(CartPlay, AKeeperSpeaksBesideTheCage) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0, "action": "dash"},
        "props": [{"kind": "wall", "y": -1.2, "w": 9, "d": 0.4}], "entities": [{"role": "npc", "at": [[1, 0]]},
        {"role": "foe", "move": "still", "at": [[0, -2.5]], "count": 1}]})");
    session.run(1, A);
    EXPECT_TRUE(session.game.say_box);
}

TEST(CartPlay, TheSpeechBoxStopsTheWorldUntilItIsClosed) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "entities": [
        {"name": "Ada", "role": "npc", "at": [[1, 0]], "say": "Good morning"}, {"name": "Gem", "at": [[5, 0]]}]})");
    session.run(1, A);
    ASSERT_TRUE(session.game.say_box);
    EXPECT_EQ(session.game.say_box->text, "Good morning");
    const float time = session.game.play_time;
    session.run(10);
    EXPECT_EQ(session.game.play_time, time);
    session.run(1, A); // shows the rest of the line
    EXPECT_TRUE(session.game.say_box);
    session.run(1);
    session.run(1, A);
    session.run(1);
    EXPECT_GT(session.game.play_time, time);
}

TEST(CartPlay, TheVictoryWaitsForTheLastWords) {
    Session session(R"({"auto_scene": false, "entities": [], "goal": {"kind": "script"},
        "script": "function update(dt) say('Thank you, and farewell') win() end"})");
    const CartGame& game = session.game;
    session.run(30);
    ASSERT_EQ(game.outcome(), Outcome::Won);
    EXPECT_TRUE(game.say_box);
    session.run(1, A);
    EXPECT_FALSE(game.say_box);
    session.run(1);
    session.run(1, A);
    EXPECT_EQ(game.outcome(), Outcome::Won); // the end screen has only just appeared
    session.run(30);
    session.run(1, A);
    EXPECT_EQ(game.outcome(), Outcome::Playing);
}

TEST(CartPlay, TheCampWaitsForTheFirstWords) {
    Session session(R"({"auto_scene": false, "wave_mode": "survivor", "entities": [],
                        "script": "function start() say('Welcome') end function update() end"})");
    const CartGame& game = session.game;
    session.run(1, A);
    session.run(60);
    EXPECT_EQ(game.phase, CartPhase::Camp);
    session.run(1, A);
    EXPECT_FALSE(game.say_box);
    session.run(1);
    session.run(1, A);
    EXPECT_EQ(game.phase, CartPhase::Play);
}

TEST(CartPlay, APressDuringAFreezeCountsUnlessItClosedAMenu) {
    Session session(R"({"auto_scene": false, "entities": [], "player": {"action": "jump"}})");
    CartGame& game = session.game;
    const auto freeze_and_press = [&] {
        session.run(1);
        game.freeze_timer = 0.05F;
        session.run(2, A);
        session.run(1, A);
    };
    freeze_and_press();
    EXPECT_GT(game.player.jump_height, 0);
    session.run(60);

    game.freeze_timer = 0.01F;
    session.run(1);
    session.buttons.held = A; // closes the menu that took the frames in between
    session.run(1, A);
    EXPECT_EQ(game.player.jump_height, 0);
}

TEST(CartPlay, WhoAScriptLeadsWalksAndLooksAhead) {
    Session session(R"({"auto_scene": false, "goal": {"kind": "script"}, "player": {"x": 0, "y": 6},
        "entities": [{"name": "Guard", "role": "npc", "move": "still", "at": [[-4, 0]]}],
        "script": "function update(dt) if time() < 1 then move_to(0, ex(0) + 2 * dt, 0) end end"})");
    const Actor& guard = session.game.actors.at(0);
    session.run(30);
    EXPECT_GT(guard.walk_blend, 0.8F);
    EXPECT_GT(std::cos(guard.look_angle), 0.99F);
    session.run(60);
    EXPECT_LT(guard.walk_blend, 0.1F);
    EXPECT_GT(std::sin(guard.look_angle), 0.5F); // at the player
}

TEST(CartPlay, WhatComesBackOrIsSpawnedStandsOnTheGround) {
    Session session(R"({"engine": "iso_voxel", "auto_scene": false, "goal": {"kind": "script"},
        "player": {"x": 0, "y": 0},
        "terrain": {"plateaus": [{"min": [-20, -20], "max": [20, 20], "h": 2}]},
        "entities": [{"name": "Coin", "count": 1, "respawn": true, "at": [[0, 0]]}, {"name": "Star", "count": 1}],
        "logic": [{"when": "collect", "do": "spawn", "what": "star"}]})");
    session.run(2);
    EXPECT_EQ(session.game.particles.size(), 16U);
    for (const Particle& particle : session.game.particles) EXPECT_GT(particle.height, 2);
    session.run(88);
    ASSERT_EQ(session.game.actors.size(), 3U);
    for (const Actor& actor : session.game.actors) {
        EXPECT_TRUE(actor.alive);
        EXPECT_EQ(actor.height, 2);
    }
}

TEST(CartPlay, NothingIsPutWhereNoWayLeads) {
    for (int title = 0; title < 10; ++title) {
        const CartGame game(cart::load_cart(text::format(R"({{"title": "{}", "engine": "voxel_world", "auto_scene": false,
            "terrain": {{"plateaus": [{{"min": [-9, -6], "max": [-3, -2], "h": 2}}]}},
            "entities": [{{"name": "Apple", "count": 16}}]}})", std::string(static_cast<size_t>(title), 'x'))).value());
        for (const Actor& apple : game.actors) EXPECT_EQ(apple.height, 0) << title;
    }
    const CartGame game(cart::load_cart(R"({"auto_scene": false, "player": {"x": 0, "y": 0},
        "arena": {"half_w": 10, "half_h": 7}, "props": [{"kind": "wall", "x": -4, "y": 0, "w": 1.5, "d": 14}],
        "entities": [{"name": "Apple", "count": 16}]})").value());
    for (const Actor& apple : game.actors) EXPECT_GT(apple.at.x, -4);

    std::string rocks; // from wall to wall, they cut a corner off
    for (int i = 0; i < 10; ++i) {
        text::append(rocks, R"({{"kind": "rock", "x": {}, "y": {}, "w": 0.4, "d": 0.4}},)", i - 10, -i);
    }
    rocks.pop_back();
    for (int title = 0; title < 10; ++title) {
        const CartGame corner(cart::load_cart(text::format(R"({{"title": "{}", "auto_scene": false, "props": [{}],
            "arena": {{"half_w": 10, "half_h": 7}}, "player": {{"x": 0, "y": 0}},
            "entities": [{{"name": "Apple", "count": 16}}]}})",
            std::string(static_cast<size_t>(title), 'x'), rocks)).value());
        for (const Actor& apple : corner.actors) EXPECT_GT(apple.at.x + apple.at.y, -10) << title;
    }
}

TEST(CartPlay, NobodyStartsAtTheGoalOfANarrowTown) {
    Session session(R"({"auto_scene": false, "arena": {"half_h": 5, "shape": "round"}, "entities": [{"role": "goal"}],
        "world": {"mountains": [{"x": 3, "y": 8}], "waterways": [{"width": 5}]}})");
    EXPECT_GT(length(session.game.actors.at(0).at - session.game.player.at), 1.5F);
    session.run(5);
    EXPECT_EQ(session.game.outcome(), Outcome::Playing);
}

TEST(CartPlay, AGameMadeFromTheChampionshipTellsItsPointsAndItsEnd) {
    Session session(R"({"id": "querlin-championship", "auto_scene": false, "player": {"x": 0, "y": 0},
        "entities": [{"name": "Gem", "points": 10, "count": 1, "at": [[0.2, 0]]}]})");
    EXPECT_FALSE(session.game.status_line().chips.empty());
    session.run(5);
    EXPECT_EQ(session.game.status_line().footer, "YOU WIN! Score 10 · A to play again");
}

TEST(CartPlay, TheClockAndItsRulesRunInEveryMode) {
    const char* modes[] = {R"("mode": "boat_delivery")", R"("mode": "querlin_cricket")", R"("mode": "heist")",
                           R"("tactics": {"cols": 8, "rows": 5})", R"("title": "Plain")"};
    for (const std::string mode : modes) {
        Session session(R"({"auto_scene": false, "goal": {"kind": "script"},
            "entities": [{"name": "Ann", "role": "unit"}, {"name": "Orc", "role": "foe", "count": 1}],
            "logic": [{"when": "time", "at": 0.5, "do": "add_score", "amount": 7}], )" + mode + "}");
        session.run(20);
        EXPECT_EQ(session.game.score, 7U) << mode;
        EXPECT_GT(session.game.play_time, 0.5F) << mode;
    }
}

TEST(CartPlay, ARuleBringsBackWhoIsGoneFromAFullStage) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0}, "goal": {"kind": "score", "target": 999},
        "entities": [{"name": "Apple", "count": 24}, {"name": "Pear", "count": 24}],
        "logic": [{"when": "every", "at": 1, "do": "spawn", "what": "Apple"}]})");
    CartGame& game = session.game;
    session.run(40);
    EXPECT_EQ(game.actors.size(), 48U);
    game.actors[3].alive = false;
    session.run(40);
    EXPECT_TRUE(game.actors[3].alive);
}

TEST(CartMenus, NameTheGameAndAnswerTheRows) {
    Session session(R"({"title": "Town", "auto_scene": false, "mode": "heist", "entities": [{"name": "Relic"}]})");
    CartGame& game = session.game;
    game.score = 40;
    EXPECT_EQ(game.pause_items().title, "Town · HEIST DOSSIER");
    EXPECT_EQ(game.status_line().chips.at(0).text, "$40");
    const auto reply = [&](std::string_view id, PauseInput input) {
        return game.pause_action(id, input, session.context, session.synth).code;
    };
    EXPECT_EQ(reply("restart", PauseInput::A), PauseReply::Restart);
    EXPECT_EQ(reply("restart", PauseInput::X), PauseReply::None);
    EXPECT_EQ(reply("noop_1", PauseInput::A), PauseReply::None);
    EXPECT_EQ(reply("cricket_bowl", PauseInput::A), PauseReply::None);
    EXPECT_NE(game.debug_state()->find("phase=Play px=0.00"), std::string::npos);
}

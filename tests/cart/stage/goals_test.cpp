#include "engine/save/scores.h"
#include "tests/cart/roguelike/wave_arena.h"
#include "tests/cart/session.h"

namespace {

constexpr HeldButtons A{.a = true};

} // namespace

TEST(CartGoals, AGiftOfTheConsolesIsLootButNoPartOfTheGoal) {
    for (const bool heist : {false, true}) {
        Session session(text::format(R"({{"player": {{"x": 0, "y": 0}}, "auto_scene": false, "mode": "{}",
            "goal": {{"kind": "collect", "target": 2}}, "entities": [{{"name": "Cake", "count": 1, "at": [[0.2, 0]]}},
            {{"name": "Gem", "at": [[8, 0]]}}, {{"name": "Gate", "role": "goal", "at": [[-8, 0]]}}]}})",
                                     heist ? "heist" : "plain"));
        session.game.record.entities[0].is_gift = true;
        session.run(1);
        EXPECT_FALSE(session.game.actors[0].alive);
        EXPECT_EQ(session.game.collected, heist ? 1U : 0U);
    }
}

TEST(CartGoals, AnExitReachedInTheMiddleOfAFrameStartsTheNextStageWhole) {
    Session session(R"({"player": {"x": 0, "y": 0}, "goal": {"kind": "reach"}, "auto_scene": false,
        "entities": [{"name": "Door", "role": "goal", "at": [[0.2, 0]]}, {"name": "Wolf", "role": "foe", "count": 9}],
        "levels": [{"auto_scene": false, "entities": [{"name": "Gem", "count": 1, "at": [[5, 0]]}]}]})");
    session.run(1);
    EXPECT_EQ(session.game.stage, 1U);
    ASSERT_EQ(session.game.actors.size(), 1U);
    EXPECT_TRUE(session.game.actors[0].alive);
    session.run(10);
}

TEST(CartGoals, PointsThatComeAfterTheLastHitDontWinTheNextStage) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "entities": [{"name": "Gem", "at": [[0.2, 0]]}],
        "logic": [{"when": "collect", "do": "win"}, {"when": "collect", "do": "add_score", "amount": 80}],
        "levels": [{"entities": [{"name": "Coin", "count": 9}], "goal": {"kind": "score", "target": 80}}]})");
    session.run(5);
    EXPECT_EQ(session.game.outcome(), Outcome::Playing);
    EXPECT_EQ(session.game.message, "Stage 2/2 · Score 170 points");
}

TEST(CartGoals, AScoreOutOfReachIsMetWhenNothingIsLeft) {
    const std::pair<const char*, Outcome> cases[] = {
        {"]", Outcome::Won},
        {R"(, {"name": "Gem", "count": 1, "at": [[6, 0]]}])", Outcome::Playing},
        {R"(, {"name": "Gem", "count": 1, "at": [[0.2, 0]], "respawn": true}])", Outcome::Playing},
        {R"(, {"name": "Boar", "role": "foe", "at": [[6, 0]]}])", Outcome::Won}, // nobody could defeat it
        {R"(, {"name": "Ball", "role": "ball", "at": [[6, 0]]}])", Outcome::Playing},
        {R"(, {"name": "Leaf", "points": 0, "at": [[6, 0]]}])", Outcome::Won},
        {R"(, {"name": "Leaf", "points": 0, "at": [[6, 0]]}],
            "logic": [{"when": "collect", "of": "Leaf", "do": "score"}])", Outcome::Playing},
        {R"(], "script": "function update(dt) hud(score()) end")", Outcome::Playing}, // it may add some
        {R"(], "goal": {"kind": "score", "target": 99, "time_limit": 60})", Outcome::Playing},
        {R"(], "logic": [{"when": "every", "at": 9, "do": "score"}])", Outcome::Playing},
        {R"(], "logic": [{"when": "every", "at": 9, "do": "score", "amount": -1}])", Outcome::Won},
        {R"(, {"name": "Boar", "role": "foe", "at": [[6, 0]]}],
            "logic": [{"when": "every", "at": 9, "do": "spawn", "what": "Boar"}])", Outcome::Won},
        {R"(], "logic": [{"when": "every", "at": 9, "do": "spawn", "what": "Coin"}])", Outcome::Playing},
        {R"(], "logic": [{"when": "time", "at": 9, "do": "lose"}])", Outcome::Playing},
        {R"(], "logic": [{"when": "every", "at": 9, "do": "heal"}])", Outcome::Won},
        {R"(], "logic": [{"when": "time", "at": 1, "do": "cheer"}])", Outcome::Won},
        {R"(], "logic": [{"when": "score", "at": 10, "do": "spawn", "what": "Coin"}])", Outcome::Playing},
        {R"(], "logic": [{"when": "score", "at": 11, "do": "lose"}])", Outcome::Won},
        {R"(], "interiors": [{"entities": [{"name": "Gem"}]}])", Outcome::Playing},
        {R"(], "interiors": [{"entities": [{"name": "Boar", "role": "foe"}], "player": {"action": "swing"}}])",
         Outcome::Playing},
        {R"(], "interiors": [{"entities": [{"name": "Nan", "role": "npc"}]}])", Outcome::Won},
    };
    for (const auto& [others, outcome] : cases) {
        Session session(text::format(R"({{"player": {{"x": 0, "y": 0}}, "auto_scene": false,
            "entities": [{{"name": "Coin", "points": 10, "count": 1, "at": [[0.2, 0]]}}{},
            "goal": {{"kind": "score", "target": 99}}}})",
                                     others));
        session.run(60);
        EXPECT_EQ(session.game.outcome(), outcome) << others;
    }
}

TEST(CartGoals, AScoreOutOfReachIsMetWhenTheRoomsAreEmptyToo) {
    for (const std::string endless : {"false", "true"}) {
        Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false,
            "goal": {"kind": "score", "target": 999, "endless": )" +
                        endless + R"(}, "props": [{"kind": "doorway", "x": 6, "y": 0, "room": 0}],
            "interiors": [{"entities": [{"name": "Leaf", "points": 0, "count": 2, "at": [[4, 0], [4, 0]]},
                                        {"name": "Gem", "count": 1, "at": [[-4, 0]]}]}]})");
        CartGame& game = session.game;
        const auto take_from_room = [&](float x) {
            game.player.at = {6, 0};
            session.run(60);
            game.player.at = {x, 0};
            session.run(2);
            game.player.at = game.record.props.back().at(); // the way out
            session.run(60);
            game.player.at = {0, 0};
            session.run(60);
        };
        take_from_room(4);
        EXPECT_EQ(game.collected, 2U);
        EXPECT_EQ(game.outcome(), Outcome::Playing);
        EXPECT_EQ(game.wave, 1U);
        take_from_room(-4);
        EXPECT_EQ(game.collected, 3U);
        EXPECT_EQ(game.outcome(), endless == "true" ? Outcome::Playing : Outcome::Won);
        EXPECT_EQ(game.wave, endless == "true" ? 2U : 1U);
        EXPECT_EQ(game.interior_state.room_removed_lists[0].empty(), endless == "true"); // all is back
    }
}

TEST(CartGoals, AGiftFromAHouseEndsNoRoundOfTime) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "goal": {"kind": "survive", "endless": true},
        "props": [{"kind": "doorway", "x": 6, "y": 0, "room": 0}],
        "interiors": [{"entities": [{"name": "Mug", "count": 1, "at": [[-4, 0]]}]}]})");
    CartGame& game = session.game;
    session.run(40);
    game.player.at = {6, 0};
    session.run(40);
    game.player.at = {-4, 0};
    session.run(2);
    game.player.at = game.record.props.back().at(); // the way out
    session.run(2);
    EXPECT_EQ(game.collected, 1U);
    EXPECT_FALSE(game.interior_state.inside_room);
    EXPECT_EQ(game.wave, 1U);
}

TEST(CartGoals, AnEndlessRoundLastsUntilThePlayerEndsIt) {
    for (const std::string kind : {"score", "collect", "defeat"}) {
        Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0, "action": "jump"},
            "entities": [{"count": 1, "at": [[0.2, 0]], "move": "still", "role": ")" +
                        std::string(kind == "defeat" ? "foe" : "pickup") + R"("}],
            "goal": {"endless": true, "kind": ")" + kind + "\"}}");
        session.game.score = 900; // of earlier rounds
        session.game.player.jump_height = 0.5F; // onto the foe
        session.game.player.jump_speed = -0.1F;
        session.run(90);
        EXPECT_EQ(session.game.wave, 2U) << kind;
        EXPECT_TRUE(session.game.actors[0].alive) << kind;
    }
}

TEST(CartGoals, NobodyComesBeforeThePlayerHasLanded) {
    for (const std::string comes : {
             R"("logic": [{"when": "defeat", "do": "spawn", "what": "Boar"}])",
             R"("script": "function update() if #each('Boar') < 1 then spawn('Boar', 5, 0) end end")",
         }) {
        Session session("{" + comes + R"(, "auto_scene": false, "player": {"x": 0, "y": 0, "action": "jump"},
            "goal": {"kind": "defeat", "target": 1, "endless": true},
            "entities": [{"name": "Boar", "role": "foe", "count": 1, "at": [[0.2, 0]], "move": "still"}]})");
        CartGame& game = session.game;
        game.player.jump_height = 0.5F; // onto the boar
        game.player.jump_speed = -0.1F;
        session.run(10);
        EXPECT_EQ(game.wave, 1U);
        ASSERT_EQ(game.actors.size(), 2U);
        EXPECT_EQ(game.actors[1].appear_timer, cart::APPEAR_SECONDS); // or there would always be a head to bounce off
        EXPECT_FALSE(cart::is_shown(game, game.actors[1])) << "players would jump for it and fall through";
        session.run(90);
        EXPECT_EQ(game.wave, 2U);
        EXPECT_EQ(game.actors[1].appear_timer, 0);
    }
}

TEST(CartGoals, AnEndlessRoundBringsNoShotsBack) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0}, "goal": {"endless": true, "target": 1},
        "entities": [{"name": "Coin", "count": 1, "at": [[0.2, 0]]}, {"name": "Shot", "role": "foe", "count": 0}],
        "script": "function start() for i = 1, 9 do remove(spawn('Shot', 6, 0)) end end"})");
    session.run(30);
    EXPECT_EQ(session.game.wave, 2U);
    EXPECT_EQ(std::ranges::count(session.game.actors, true, &Actor::alive), 1);
}

TEST(CartGoals, AnEndlessRoundHasOneFoeMoreWhateverHasBeenThere) {
    const std::string cases[] = {
        R"({"name": "Shot", "count": 0}], "script": "function start() for i = 1, 60 do remove(spawn('Shot', 6, 0)) end end")",
        R"({"name": "Gem", "count": 24}, {"name": "Pear", "count": 24}], "arena": {"half_w": 26, "half_h": 18})",
    };
    for (const std::string& others : cases) {
        Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0}, "goal": {"endless": true, "target": 1},
            "entities": [{"name": "Coin", "count": 1, "at": [[0.2, 0]]}, {"name": "Boar", "role": "foe", "count": 2}, )" +
                        others + "}");
        session.run(30);
        EXPECT_EQ(session.game.wave, 2U);
        const auto is_foe = [](const Actor& actor) { return actor.alive && actor.entity == 1; };
        EXPECT_EQ(std::ranges::count_if(session.game.actors, is_foe), 3) << others;
    }
}

TEST(CartGoals, AnEndlessRoundWaitsForWhatItsScriptBrings) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0}, "goal": {"endless": true},
        "entities": [{"name": "Turnip", "count": 0}], "script": "function start() spawn('Turnip', 0.2, 0) end"})");
    session.run(90);
    EXPECT_EQ(session.game.wave, 2U);
}

TEST(CartGoals, AnEndlessRoundIsOverAlsoWhenItsScriptTakesWhatIsLeft) {
    const std::pair<std::string, uint32_t> cases[] = {
        {"function start() remove(each('Coin')[1]) end", 1}, // nobody had any
        {"function update(dt) for _, coin in ipairs(each('Coin')) do if dist(px(), py(), ex(coin), ey(coin)) < 2 then "
         "remove(coin) add_score(10) end end end", 2},
    };
    for (const auto& [script, wave] : cases) {
        Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0}, "goal": {"kind": "score", "endless": true},
            "entities": [{"name": "Coin", "count": 1, "at": [[1.5, 0]]}], "script": ")" +
                        script + "\"}");
        session.run(30);
        EXPECT_EQ(session.game.wave, wave) << script;
    }
}

TEST(CartGoals, OneStrokeEndsOneEndlessRound) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0, "action": "swing"},
        "goal": {"kind": "defeat", "target": 1, "endless": true},
        "entities": [{"role": "foe", "move": "still", "damage": 0, "count": 12}]})");
    for (Actor& actor : session.game.actors) actor.at = {1, 0};
    session.run(1, A);
    session.run(30);
    EXPECT_EQ(session.game.wave, 2U);
}

TEST(CartGoals, TheScoreOfAnEndlessGameStopsAtItsHighestNumber) {
    for (const std::string_view goal : {"collect", "score"}) {
        Session session(text::format(R"({{"auto_scene": false, "player": {{"x": 0, "y": 0}},
            "goal": {{"kind": "{}", "endless": true}}, "entities": [{{"count": 1, "at": [[0.2, 0]]}}]}})", goal));
        session.game.score = UINT32_MAX - 4;
        session.run(20);
        EXPECT_EQ(session.game.wave, 2U) << goal;
        EXPECT_EQ(session.game.score, UINT32_MAX);
    }
}

TEST(CartGoals, AnEndlessRoundEndsWhenNothingIsLeftOfWhatItAsksFor) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0, "action": "swing"},
        "goal": {"kind": "collect", "endless": true, "time_limit": 60}, "script": "function update(dt) hud(score()) end",
        "logic": [{"when": "every", "at": 1, "do": "spawn", "what": "Boar"}],
        "entities": [{"name": "Gem", "count": 1, "at": [[8, 0]]},
                     {"name": "Boar", "role": "foe", "move": "still", "damage": 0, "at": [[-8, 0]]}]})");
    for (const uint32_t wave : {2U, 3U}) { // the second asks for three more
        session.run(30); // it takes shape
        session.game.player.at = session.game.actors[0].at;
        session.run(60);
        EXPECT_EQ(session.game.wave, wave);
    }
}

// --- Best scores ---

using CartRecords = WaveArena;

TEST_F(CartRecords, CountOnlyWhileSomebodyPlays) {
    CartGame game = play("none", R"("high_score": true,
        "script": "function start() remember('best', recall('best', 0) + 1) end")");
    const auto lose = [&](uint32_t score) {
        game.phase = CartPhase::Play;
        game.score = score;
        const CartRule rule{.event = {}, .target = {}, .action = "lose", .subject = {}, .text = {}};
        std::ignore = cart::run_rule_action(game, rule, synth);
    };
    const auto stored = [&] {
        const auto scores = save::load_highscores(folder);
        return scores.empty() ? 0 : scores[0].score;
    };
    game.set_played(false);
    const auto memory = game.memory;
    lose(90);
    game.restart(false);
    EXPECT_EQ(stored(), 0U);
    EXPECT_NE(game.memory, memory);
    game.set_played(true);
    EXPECT_EQ(game.memory, memory);

    game.score = 40;
    std::ignore = cart::defeat_actor(game, 0, synth);
    EXPECT_GE(game.best_score, 40U);
    EXPECT_EQ(stored(), 0U); // no file in the middle of a fight
    lose(500);
    EXPECT_EQ(stored(), 500U);
    EXPECT_TRUE(game.write_records());
    game.best_score = 600;
    std::filesystem::remove_all(folder);
    std::ofstream(folder) << "a file where the folder should be";
    EXPECT_FALSE(game.write_records());
}

TEST_F(CartRecords, RememberEveryPointOfAnyStage) {
    constexpr std::string_view LATER_STAGE = R"("high_score": false, "levels": [{"high_score": true,
        "player": {"x": 0, "y": 0}, "entities": [{"name": "Gem", "points": 70, "at": [[0, 0]]}, {}]}])";
    CartGame game = play("none", LATER_STAGE);
    std::ignore = cart::advance_stage(game, synth);
    game.rebake = false;
    RenderContext context{12, 1.05F, -0.32F};
    game.update(context, {}, synth, 1 / 30.0F);
    game.write_records(); // as whoever leaves the game
    CartGame next = play("none", LATER_STAGE);
    next.reset(context);
    EXPECT_EQ(next.best_score, 70U);
}

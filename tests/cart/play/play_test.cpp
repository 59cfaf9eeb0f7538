#include "engine/cart/cart_game.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/play/play.h"
#include "engine/game/status_layout.h"
#include "engine/render/render_context.h"
#include "engine/save/scores.h"
#include "tests/cart/roguelike/wave_arena.h"

namespace {

struct Session {
    CartGame game;
    RenderContext context{12, 1.05F, -0.32F};
    Synth synth;
    Buttons buttons;

    explicit Session(std::string_view text) : game(cart::load_cart(text).value()) {}

    void run(int frames, HeldButtons held = {}) {
        for (int i = 0; i < frames; ++i) {
            buttons.previous = buttons.held;
            buttons.held = held;
            game.rebake = false; // no pictures here
            game.update(context, buttons, synth, 1 / 30.0F);
        }
    }
};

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
        "auto_scene": false, "entities": [{"name": "Coin", "count": 1, "at": [[0, 0, 2.6]]}]})");
    session.run(10);
    EXPECT_EQ(session.game.outcome(), Outcome::Playing);
    session.run(20, A);
    EXPECT_EQ(session.game.outcome(), Outcome::Won);
}

TEST(CartPlay, AGiftOfTheConsolesIsLootButNoPartOfTheGoal) {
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
        "props": [{"kind": "crate", "x": 8, "y": -0.8}, {"kind": "crate", "x": 8, "y": 0.8}],
        "entities": [{"name": "Hen", "move": "flee", "speed": 4, "at": [[6, 0]], "count": 1},
                     {"name": "Kitten", "role": "npc", "move": "flee", "speed": 4, "size": 0.4, "at": [[8, 0]]}]})");
    session.run(90, {.down = true, .right = true}); // toward the gap between the crates
    EXPECT_EQ(session.game.outcome(), Outcome::Won);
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

TEST(CartPlay, AnExitReachedInTheMiddleOfAFrameStartsTheNextStageWhole) {
    Session session(R"({"player": {"x": 0, "y": 0}, "goal": {"kind": "reach"}, "auto_scene": false,
        "entities": [{"name": "Door", "role": "goal", "at": [[0.2, 0]]}, {"name": "Wolf", "role": "foe", "count": 9}],
        "levels": [{"auto_scene": false, "entities": [{"name": "Gem", "count": 1, "at": [[5, 0]]}]}]})");
    session.run(1);
    EXPECT_EQ(session.game.stage, 1U);
    ASSERT_EQ(session.game.actors.size(), 1U);
    EXPECT_TRUE(session.game.actors[0].alive);
    session.run(10);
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
                          {"swing", "still", "ball", 3, false},
                          {"swing", "still", "ball", 9, true}}) {
        Session session(text::format(R"({{"auto_scene": false, "player": {{"x": 0, "y": 0, "action": "{}"}},
            "entities": [{{"role": "npc", "move": "{}", "at": [[-0.6, 0]]}},
                         {{"role": "{}", "move": "still", "damage": 0, "count": 1, "at": [[{}, 0]]}}]}})",
                                     c.action, c.neighbour, c.other, c.at));
        while (!session.game.actors[1].alive) session.run(1); // until the ball is thrown
        session.run(1, A);
        EXPECT_EQ(session.game.say_box.has_value(), c.speaks) << c.action << " " << c.neighbour << " " << c.other << c.at;
    }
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

TEST(CartPlay, PointsThatComeAfterTheLastHitDontWinTheNextStage) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "entities": [{"name": "Gem", "at": [[0.2, 0]]}],
        "logic": [{"when": "collect", "do": "win"}, {"when": "collect", "do": "add_score", "amount": 80}],
        "levels": [{"entities": [{"name": "Coin", "count": 9}], "goal": {"kind": "score", "target": 80}}]})");
    session.run(5);
    EXPECT_EQ(session.game.outcome(), Outcome::Playing);
    EXPECT_EQ(session.game.message, "Stage 2/2 · Score 170 points");
}

TEST(CartPlay, AScoreOutOfReachIsMetWhenNothingIsLeft) {
    const std::pair<const char*, Outcome> cases[] = {
        {"]", Outcome::Won},
        {R"(, {"name": "Gem", "count": 1, "at": [[6, 0]]}])", Outcome::Playing},
        {R"(, {"name": "Gem", "count": 1, "at": [[0.2, 0]], "respawn": true}])", Outcome::Playing},
        {R"(, {"name": "Boar", "role": "foe", "at": [[6, 0]]}])", Outcome::Won}, // nobody could defeat it
        {R"(, {"name": "Ball", "role": "ball", "at": [[6, 0]]}])", Outcome::Playing},
        {R"(, {"name": "Leaf", "points": 0, "at": [[6, 0]]}])", Outcome::Won},
        {R"(], "script": "function update(dt) hud(score()) end")", Outcome::Playing}, // it may add some
        {R"(], "goal": {"kind": "score", "target": 99, "time_limit": 60})", Outcome::Playing},
        {R"(], "logic": [{"when": "every", "at": 9, "do": "score"}])", Outcome::Playing},
        {R"(], "logic": [{"when": "time", "at": 9, "do": "lose"}])", Outcome::Playing},
        {R"(], "logic": [{"when": "time", "at": 1, "do": "cheer"}])", Outcome::Won},
        {R"(], "logic": [{"when": "score", "at": 10, "do": "spawn", "what": "Coin"}])", Outcome::Playing},
        {R"(], "logic": [{"when": "score", "at": 11, "do": "lose"}])", Outcome::Won},
        {R"(], "interiors": [{"entities": [{"name": "Gem"}]}])", Outcome::Playing},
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

TEST(CartPlay, AScoreOutOfReachIsMetWhenTheRoomsAreEmptyToo) {
    for (const std::string endless : {"false", "true"}) {
        Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false,
            "goal": {"kind": "score", "target": 999, "endless": )" +
                        endless + R"(}, "entities": [{"name": "Coin", "count": 1, "at": [[0.2, 0]]}],
            "props": [{"kind": "doorway", "x": 6, "y": 0, "room": 0}],
            "interiors": [{"entities": [{"name": "Gem", "count": 1, "at": [[-4, 0]]}]}]})");
        CartGame& game = session.game;
        session.run(60);
        game.player.at = {6, 0};
        session.run(60);
        game.player.at = {-4, 0};
        session.run(2);
        EXPECT_EQ(game.collected, 2U);
        game.player.at = game.record.props.back().at(); // the way out
        session.run(60);
        EXPECT_EQ(game.outcome(), endless == "true" ? Outcome::Playing : Outcome::Won);
        if (endless == "false") continue;
        game.player.at = game.actors[0].at;
        session.run(60);
        EXPECT_EQ(game.wave, 3U);
        EXPECT_TRUE(game.interior_state.room_removed_lists[0].empty()) << "the gem is back";
    }
}

TEST(CartPlay, AGiftFromAHouseEndsNoRoundOfTime) {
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

TEST(CartPlay, AnEndlessRoundLastsUntilThePlayerEndsIt) {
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

TEST(CartPlay, AnEndlessRoundBringsNoShotsBack) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0}, "goal": {"endless": true, "target": 1},
        "entities": [{"name": "Coin", "count": 1, "at": [[0.2, 0]]}, {"name": "Shot", "count": 0}],
        "script": "function start() for i = 1, 9 do remove(spawn('Shot', 6, 0)) end end"})");
    session.run(30);
    EXPECT_EQ(session.game.wave, 2U);
    EXPECT_EQ(std::ranges::count(session.game.actors, true, &Actor::alive), 1);
}

TEST(CartPlay, OneStrokeEndsOneEndlessRound) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0, "action": "swing"},
        "goal": {"kind": "defeat", "target": 1, "endless": true},
        "entities": [{"role": "foe", "move": "still", "damage": 0, "count": 12}]})");
    for (Actor& actor : session.game.actors) actor.at = {1, 0};
    session.run(1, A);
    session.run(30);
    EXPECT_EQ(session.game.wave, 2U);
}

TEST(CartPlay, TheScoreOfAnEndlessGameStopsAtItsHighestNumber) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0}, "goal": {"kind": "collect", "endless": true},
        "entities": [{"count": 1, "at": [[0.2, 0]]}]})");
    session.game.score = UINT32_MAX - 4;
    session.run(20);
    EXPECT_EQ(session.game.wave, 2U);
    EXPECT_EQ(session.game.score, UINT32_MAX);
}

TEST(CartPlay, AnEndlessRoundEndsWhenNothingIsLeftOfWhatItAsksFor) {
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

TEST(CartPlay, AHeistEndsAtItsGateOrWithoutOneByItsGoal) {
    const std::string cart = R"({"auto_scene": false, "mode": "heist", "player": {"x": 0, "y": 0},
        "goal": {"kind": "collect", "target": 1, "time_limit": 30}, "entities": [{"name": "Ruby", "at": [[0.2, 0]]})";
    Session open(cart + "]}");
    const size_t chips = open.game.status_line().chips.size();
    open.run(1);
    EXPECT_EQ(open.game.outcome(), Outcome::Won);

    Session gated(cart + R"(, {"name": "Gate", "role": "goal", "at": [[3, 0]]}]})");
    EXPECT_EQ(gated.game.status_line().chips.size(), chips - 1); // the clock ends nothing here
    gated.run(1);
    EXPECT_EQ(gated.game.outcome(), Outcome::Playing);
    gated.game.player.at.x = 3;
    gated.run(1);
    EXPECT_EQ(gated.game.outcome(), Outcome::Won);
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

TEST(CartRooms, LeadToOthersAndOut) {
    for (const std::string mode : {"plain", "heist"}) {
        Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0}, "entities": [{"name": "Ruby"}],
            "props": [{"kind": "doorway", "x": 0, "y": 0.5, "room": 0}],
            "interiors": [{"title": "Vault", "props": [{"kind": "doorway", "x": -4, "y": 0, "room": 1}]},
                          {"title": "Cellar", "props": [{"kind": "doorway", "x": 4, "y": 0}]}], "mode": ")" +
                        mode + "\"}");
        CartGame& game = session.game;
        session.run(1);
        EXPECT_EQ(game.record.title, "Vault") << mode;
        session.run(60);
        game.player.at = {-4, 0};
        session.run(1);
        EXPECT_EQ(game.record.title, "Cellar") << mode;
        session.run(60);
        game.player.at = {4, 0};
        game.popups.clear();
        if (mode == "plain") {
            EXPECT_EQ(modes::words_over(game).at(0).text, "EXIT");
        }
        session.run(1);
        EXPECT_FALSE(game.interior_state.inside_room) << mode;
        if (mode == "heist") {
            EXPECT_EQ(game.message, "Haul: $0 · Collect 8 Ruby"); // there is no gate
        }
    }
}

TEST(CartPlay, AHaulIsWhatThisHeistBrought) {
    Session session(R"({"auto_scene": false, "player": {"x": 0, "y": 0}, "goal": {"kind": "reach"},
        "entities": [{"name": "Gate", "role": "goal", "points": 60, "at": [[0, 0]]}], "levels": [{"mode": "heist",
        "entities": [{"name": "Ruby", "points": 50, "at": [[4, 0]]}, {"name": "Boat", "role": "goal", "at": [[-8, 0]]}]}]})");
    CartGame& game = session.game;
    session.run(1);
    EXPECT_EQ(game.status_line().chips.at(0).text, "$0");
    game.player.at = {4, 0};
    session.run(1);
    EXPECT_EQ(game.status_line().chips.at(0).text, "$50");
    EXPECT_EQ(game.score, 110U);
}

TEST(CartPlay, WhatAThiefReadsOfTheHaulStaysTrue) {
    Session session(R"({"mode": "heist", "auto_scene": false, "player": {"x": 0, "y": 0}, "entities": [
        {"name": "Gate", "role": "goal", "at": [[0, 0]]}, {"name": "Ruby", "points": 50, "at": [[6, 0], [-6, 0]]}]})");
    session.run(1);
    EXPECT_EQ(session.game.message, modes::NOTHING_STOLEN);
    for (const float ruby : {6.0F, -6.0F}) {
        session.game.player.at = {ruby, 0};
        session.run(2);
        const StatusLine line = session.game.status_line();
        EXPECT_TRUE(line.footer.starts_with(text::format("Haul: {} ", line.chips.at(0).text))) << line.footer;
    }
}

TEST(CartPlay, AThiefIsHiddenWhereHePutsTheLanternOut) {
    Session session(R"({"mode": "heist", "auto_scene": false, "player": {"x": 0, "y": 0}, "entities": [],
                        "props": [{"kind": "lamp", "x": 2, "y": 0}]})");
    const InteriorState& place = session.game.interior_state;
    session.run(10);
    EXPECT_TRUE(place.in_torchlight);
    session.run(1, {.b = true});
    session.run(1);
    EXPECT_FALSE(place.in_torchlight);
}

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

TEST(CartRooms, KeepTheOutsideAsItWasAndWhatIsTakenStaysTaken) {
    Session session(R"({"title": "Town", "player": {"x": 0, "y": 0}, "auto_scene": false, "goal": {"kind": "score",
        "target": 900}, "props": [{"kind": "doorway", "x": 0, "y": 0.5, "room": 0}],
        "entities": [{"name": "Gem", "count": 1, "at": [[8, 0]]}],
        "interiors": [{"title": "Inn", "player": {"x": 0, "y": 3}, "props": [{"kind": "doorway", "x": 0, "y": -4, "room": 0}],
                       "entities": [{"name": "Cup", "count": 1, "at": [[0, 3]]}]}]})");
    CartGame& game = session.game;
    session.run(1);
    ASSERT_TRUE(game.interior_state.inside_room);
    EXPECT_EQ(game.record.title, "Inn");
    session.run(40);
    EXPECT_FALSE(game.actors[0].alive);
    game.score = 50;
    game.keeps_records = true;
    game.best_score = 0;
    cart::record_high_score(game);
    EXPECT_GE(game.best_score, 50U);
    game.player.at.x = 0;
    game.player.at.y = -4;
    session.run(1);
    EXPECT_FALSE(game.interior_state.inside_room);
    EXPECT_EQ(game.record.title, "Town");
    EXPECT_TRUE(game.actors.at(0).alive);
    game.player.at.y = 0.5F;
    session.run(40);
    EXPECT_EQ(game.record.title, "Inn");
    EXPECT_FALSE(game.actors[0].alive);
}

TEST(CartRooms, LetEverybodyOutWhateverTheyAskFor) {
    for (const std::string keys : {R"("mode": "courier")", R"("mode": "cricket")", R"("type": "loop")"}) {
        Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "entities": [{"name": "Gem", "at": [[8, 0]]}],
            "props": [{"kind": "doorway", "x": 0, "y": 0.5}],
            "interiors": [{"props": [{"kind": "doorway", "x": 0, "y": -4}], )" + keys + "}]}");
        session.run(40);
        ASSERT_TRUE(session.game.interior_state.inside_room) << keys;
        session.game.player.at = {0, -4};
        session.run(1);
        EXPECT_FALSE(session.game.interior_state.inside_room) << keys;
    }
}

TEST(CartRooms, AreLeftWithWhatARuleBroughtToThem) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "entities": [{"name": "Gem", "at": [[8, 0]]}],
        "props": [{"kind": "doorway", "x": 0, "y": 0.5}], "interiors": [{"player": {"x": 0, "y": 0},
        "props": [{"kind": "doorway", "x": 0, "y": -4}], "entities": [{"name": "Cup", "count": 1, "at": [[4, 0]]}],
        "logic": [{"when": "time", "at": 0.5, "do": "spawn", "what": "Cup"}]}]})");
    CartGame& game = session.game;
    session.run(40);
    ASSERT_EQ(game.actors.size(), 2U);
    for (const size_t cup : {0, 1}) {
        game.player.at = game.actors[cup].at;
        session.run(1);
        EXPECT_FALSE(game.actors[cup].alive);
    }
    game.player.at = {0, -4};
    session.run(1);
    ASSERT_FALSE(game.interior_state.inside_room);
    session.run(40);
    game.player.at = {0, 0.5F};
    session.run(1);
    ASSERT_EQ(game.actors.size(), 1U);
    EXPECT_FALSE(game.actors[0].alive);
}

TEST(CartRooms, HaveExitsThatGoByTheCartsGoal) {
    for (const auto& [goal, outcome] : {std::pair("reach", Outcome::Won), {"collect", Outcome::Playing}}) {
        Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "props": [{"kind": "doorway", "x": 0, "y": 0.5}],
            "entities": [{"name": "Gem", "at": [[8, 0]]}], "interiors": [{"player": {"x": 0, "y": 0},
            "entities": [{"name": "Cup", "at": [[4, 0]]}, {"name": "Hatch", "role": "goal", "at": [[0, 0]]}]}],
            "goal": {"kind": ")" + std::string(goal) + "\"}}");
        session.run(2);
        EXPECT_EQ(session.game.outcome(), outcome) << goal;
    }
}

// The script waits outside, and so does its menu; nobody could close it in the room.
TEST(CartRooms, KeepAScriptsDisplaysButNotItsMenus) {
    Session session(R"cart({"player": {"x": 0, "y": 0}, "auto_scene": false, "entities": [{"name": "Gem", "at": [[8, 0]]}],
        "props": [{"kind": "doorway", "x": 0, "y": 0.5}], "interiors": [{"player": {"x": 0, "y": 3}}],
        "script": ["function update(dt)", "ui_rect(4, 40, 80, 14, 0) ui_text(8, 42, 'GOLD 7', 16777215)",
                   "ui_rect(60, 60, 240, 170, 0) ui_text(70, 65, 'SHOP', 16777215) ui_text(150, 120, 'Bread', 16777215)",
                   "end"]})cart");
    session.run(1);
    ASSERT_TRUE(session.game.interior_state.inside_room);
    session.run(5);
    ASSERT_EQ(session.game.ui_list.size(), 2U);
    EXPECT_EQ(std::get<UiText>(session.game.ui_list[1]).text, "GOLD 7");
}

TEST(CartRooms, HaveTheirSignBelowWhatAScriptShowsAtTheTop) {
    constexpr std::pair<std::string_view, int> CASES[] = {
        {"ui_panel(118, 6, 124, 24, 0, 1)", 32},
        {"ui_text(80, 20, 'GEMS 3', 0) ui_text(80, 9, 'GOLD 7', 0)", 30},
        {"ui_rect(250, 6, 90, 24, 0)", 5}, // beside it
        {"ui_rect(60, 0, 20, 280, 0)", 5}, // down to the bottom
    };
    for (const auto& [display, top] : CASES) {
        Session session(text::format(R"cart({{"player": {{"x": 0, "y": 0}}, "auto_scene": false,
            "props": [{{"kind": "doorway", "x": 0, "y": 0.5}}], "interiors": [{{"title": "Upper Guest Loft"}}],
            "script": "function update(dt) {} end"}})cart", display));
        session.run(6);
        ASSERT_TRUE(session.game.interior_state.inside_room);
        EXPECT_EQ(session.game.status_line().sign->top, top) << display;
    }
}

TEST(CartRooms, HaveTheirSignBesideALongBestScore) {
    Session session(R"cart({"player": {"x": 0, "y": 0}, "auto_scene": false, "high_score": true,
        "props": [{"kind": "doorway", "x": 0, "y": 0.5}], "interiors": [{"title": "Upper Guest Loft"}],
        "goal": {"kind": "script"}, "script": "function update(dt) ui_panel(118, 6, 124, 10, 0, 1) end"})cart");
    session.game.best_score = 1234567;
    session.run(6);
    const std::vector<ScreenBox> boxes = status_boxes(session.game.status_line());
    ASSERT_EQ(boxes.size(), 3U); // score and hearts, best score, sign
    EXPECT_LT(boxes[2].top, boxes[1].bottom);
    EXPECT_GT(boxes[2].left, boxes[1].right);
}

// What has no place of its own gets a free one, as outside, and whoever comes in can leave again.
TEST(CartRooms, NeedNeitherPlacesNorADoorFromTheirAuthor) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "weather": "storm", "decor": "dock",
        "entities": [{"name": "Gem", "at": [[8, 0]]}], "props": [{"kind": "doorway", "x": 0, "y": 0.5, "room": 0}],
        "interiors": [{"entities": [{"name": "Cup", "count": 4}], "props": [{"kind": "crates", "y": 5.6},
        {"kind": "doorway", "y": -4, "room": 1}]}, {"props": [{"kind": "doorway", "y": -4, "room": 0}]}]})");
    CartGame& game = session.game;
    session.run(1);
    ASSERT_TRUE(game.interior_state.inside_room);
    EXPECT_EQ(game.record.weather, WeatherKind::clear);
    EXPECT_EQ(game.record.time_of_day, TimeOfDay::day);
    EXPECT_EQ(game.record.decor_count, 0U);
    for (const Actor& cup : game.actors) {
        EXPECT_GE(length(cup.at - game.player.at), 3);
        EXPECT_FALSE(cart::is_blocked(game.record, cup.at, 0.6F));
    }
    EXPECT_NE(game.actors.at(0).at.x, game.actors.at(1).at.x);

    const CartProp door = game.record.props.back();
    EXPECT_GT(door.y, 5);
    session.run(40);
    game.player.at = {door.x, door.y};
    session.run(1);
    EXPECT_FALSE(game.interior_state.inside_room);
}

TEST(CartRooms, NobodyArrivesInAWall) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "entities": [{"name": "Gem", "at": [[8, 0]]}],
        "props": [{"kind": "doorway", "x": 0, "y": 0.5, "room": 0}], "interiors": [{"player": {"x": 0, "y": 3},
        "props": [{"kind": "wall", "x": -0.6, "y": 3, "w": 0.6, "d": 3}]}]})");
    CartGame& game = session.game;
    session.run(1);
    ASSERT_TRUE(game.interior_state.inside_room);
    EXPECT_FALSE(cart::is_blocked(game.record, game.player.at, 0.45F));
}

TEST(CartRooms, KeepWhatComesBackAndLetNobodyOutBehindAWall) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "entities": [{"name": "Gem", "at": [[8, 0]]}],
        "props": [{"kind": "doorway", "x": 0, "y": -0.5, "room": 0}, {"kind": "wall", "x": 0, "y": 0.9, "w": 8, "d": 0.3}],
        "interiors": [{"player": {"x": 0, "y": 3}, "props": [{"kind": "doorway", "x": 0, "y": -4, "room": 0}],
                       "entities": [{"name": "Cup", "respawn": true, "at": [[0, 3]]}]}]})");
    CartGame& game = session.game;
    session.run(40);
    ASSERT_TRUE(game.interior_state.inside_room);
    EXPECT_FALSE(game.actors.at(0).alive);
    game.player.at = {0, -4};
    session.run(1);
    ASSERT_FALSE(game.interior_state.inside_room);
    EXPECT_LT(game.player.at.y, 0.9F);
    game.player.at = {0, 0};
    session.run(40);
    EXPECT_EQ(game.collected, 2U);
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

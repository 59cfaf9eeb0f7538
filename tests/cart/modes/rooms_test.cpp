#include "engine/cart/modes/modes.h"
#include "engine/cart/stage/stage.h"
#include "engine/game/status_layout.h"
#include "tests/cart/session.h"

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

TEST(CartRooms, LetAScriptCountWhatThePlayerHasLeftThere) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "props": [{"kind": "doorway", "x": 0, "y": 9}],
        "interiors": [{"player": {"x": 0, "y": 0}, "props": [{"kind": "doorway", "x": 0, "y": -4}], "entities": [
            {"name": "Troll", "role": "foe", "move": "still", "count": 1, "at": [[6, 4]]},
            {"name": "Key", "count": 2, "at": [[0, 0], [8, 0]]}]}],
        "script": "function update(dt) hud(#each('Troll') .. ' ' .. #each('Key')) end"})");
    CartGame& game = session.game;
    session.run(1);
    EXPECT_EQ(game.message, "1 2");
    for (const bool falls : {true, false}) {
        game.player.at = {0, 9};
        session.run(80);
        ASSERT_TRUE(game.interior_state.inside_room);
        ASSERT_TRUE(game.actors[0].alive) << "the troll is back at each visit";
        game.actors[0].alive = !falls;
        game.player.at = {0, -4};
        session.run(2);
        EXPECT_EQ(game.message, falls ? "0 1" : "1 1");
    }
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

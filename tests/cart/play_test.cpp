#include "engine/cart/cart_game.h"
#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"

#include <gtest/gtest.h>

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

TEST(CartPlay, AStompDefeatsAndATouchHurts) {
    const char* cart = R"({"player": {"x": 0, "y": 0, "action": "jump"}, "goal": {"kind": "defeat", "target": 2},
        "auto_scene": false, "entities": [{"name": "Slime", "role": "foe", "move": "still", "at": [[0.4, 0]]}]})";
    Session touched(cart);
    touched.run(2);
    EXPECT_EQ(touched.game.lives, 2U);

    Session jumped(cart);
    jumped.game.hurt_timer = 0.3F; // time to take off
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

TEST(CartPlay, TheSpeechBoxStopsTheWorldUntilItIsClosed) {
    Session session(R"({"player": {"x": 0, "y": 0}, "auto_scene": false, "entities": [
        {"name": "Ada", "role": "npc", "at": [[1, 0]], "say": "Good morning"}, {"name": "Gem", "at": [[5, 0]]}]})");
    session.run(1, A);
    ASSERT_TRUE(session.game.say_box);
    EXPECT_EQ(session.game.say_box->text, "Good morning");
    const float time = session.game.play_time;
    session.run(10);
    EXPECT_EQ(session.game.play_time, time);
    session.run(1, A);
    session.run(1);
    EXPECT_GT(session.game.play_time, time);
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
    game.best_score = 0;
    cart::record_high_score(game);
    EXPECT_GE(game.best_score, 50U);
    game.player_x = 0;
    game.player_z = -4;
    session.run(1);
    EXPECT_FALSE(game.interior_state.inside_room);
    EXPECT_EQ(game.record.title, "Town");
    EXPECT_TRUE(game.actors.at(0).alive);
    game.player_z = 0.5F;
    session.run(40);
    EXPECT_EQ(game.record.title, "Inn");
    EXPECT_FALSE(game.actors[0].alive);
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
        EXPECT_GE(length(Vec2{cup.x - game.player_x, cup.z - game.player_z}), 3);
        EXPECT_FALSE(cart::is_blocked(game.record, cup.x, cup.z, 0.6F));
    }
    EXPECT_NE(game.actors.at(0).x, game.actors.at(1).x);

    const CartProp door = game.record.props.back();
    EXPECT_GT(door.y, 5);
    session.run(40);
    game.player_x = door.x;
    game.player_z = door.y;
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
    EXPECT_FALSE(cart::is_blocked(game.record, game.player_x, game.player_z, 0.45F));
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

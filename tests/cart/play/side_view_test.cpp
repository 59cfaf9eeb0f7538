// A small game on the lit 2-D engine, played by buttons alone.
#include "engine/cart/cart_game.h"
#include "engine/cart/read/load.h"
#include "engine/cart/stage/stage.h"
#include "engine/render/render_context.h"
#include "engine/synth/synth.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <tuple>

namespace {

struct Player {
    CartGame game;
    RenderContext context{0, 1.3F, -0.12F};
    Synth synth;
    Buttons buttons;

    explicit Player(std::string_view text) : game(cart::load_cart(text).value()) { game.reset(context); }

    void hold(HeldButtons held, int frames = 1) {
        for (int i = 0; i < frames; ++i) {
            buttons = {held, buttons.held};
            game.update(context, buttons, synth, 1 / 30.0F);
        }
    }
    // Jumps over whatever hurts on the way.
    void walk_to(float x) {
        for (int i = 0; i < 300 && std::fabs(game.player.at.x - x) > 0.2F && game.phase == CartPhase::Play; ++i) {
            const bool right = game.player.at.x < x;
            const bool danger = std::ranges::any_of(game.actors, [&](const Actor& actor) {
                const float ahead = (actor.at.x - game.player.at.x) * (right ? 1.0F : -1.0F);
                return game.record.entities[actor.entity].role == EntityRole::hazard && ahead > 0 && ahead < 1.6F;
            });
            hold({.left = !right, .right = right, .a = danger && !buttons.held.a});
        }
        hold({}, 5);
    }
};

constexpr std::string_view ORCHARD = R"({"title": "Orchard", "engine": "core", "auto_scene": false,
    "player": {"x": 0, "y": 3}, "goal": {"kind": "collect", "target": 3},
    "props": [{"kind": "house", "x": -4, "y": 0}, {"kind": "pond", "x": 3, "y": 0, "w": 4, "d": 8},
              {"kind": "bridge", "x": 6, "y": 0, "w": 8, "d": 3, "h": 1}],
    "entities": [{"name": "Apple", "points": 10, "count": 3, "at": [[-6, 5], [6, -5], [8, 0]]},
                 {"name": "Thorns", "role": "hazard", "look": "spike", "at": [[3, -2]]},
                 {"name": "Ada", "role": "npc", "move": "still", "at": [[-8, -4]], "say": "Mind the thorns"}]})";

} // namespace

TEST(SideView, IsPlayedToItsWin) {
    Player player(ORCHARD);
    CartGame& game = player.game;
    player.hold({.up = true}, 30);
    EXPECT_EQ(game.player.at.x, 0);

    player.walk_to(-7.5F); // past a house, through an apple
    EXPECT_EQ(game.collected, 1U);
    player.hold({.a = true});
    ASSERT_TRUE(game.say_box);
    EXPECT_EQ(game.say_box->text, "Mind the thorns");
    player.hold({}, 30); // it types
    player.hold({.a = true});

    player.walk_to(9);
    EXPECT_EQ(game.outcome(), Outcome::Won);
    EXPECT_EQ(game.lives, 3U);
    EXPECT_EQ(game.player.height, 0); // on the bridge, which is passed
}

TEST(SideView, IsPlayedToItsLoss) {
    Player player(ORCHARD);
    for (int i = 0; i < 40; ++i) {
        const float x = player.game.player.at.x;
        player.hold({.left = x > 3.2F, .right = x < 2.8F}, 10);
    }
    EXPECT_EQ(player.game.outcome(), Outcome::Lost);
}

// One can't walk around a door here.
TEST(SideView, DoorsTakeThoseWhoStopAtThem) {
    Player player(R"({"engine": "core", "auto_scene": false, "player": {"x": -3},
        "entities": [{"name": "Gem", "count": 1, "at": [[9, 0]]}],
        "props": [{"kind": "doorway", "x": 0, "y": -5, "room": 0}],
        "interiors": [{"title": "Inn", "player": {"x": 1, "y": 3},
                       "entities": [{"name": "Cup", "at": [[6, 0]]},
                                    {"name": "Nail", "role": "hazard", "count": 1, "at": [[3, 3]]}],
                       "props": [{"kind": "doorway", "x": 1, "y": 3, "room": 0}]}]})");
    CartGame& game = player.game;
    player.hold({.right = true}, 45);
    EXPECT_GT(game.player.at.x, 2);
    EXPECT_FALSE(game.interior_state.inside_room);
    player.walk_to(0);
    ASSERT_TRUE(game.interior_state.inside_room);
    player.hold({}, 60); // beside the door that leads out, and not on the nail
    EXPECT_TRUE(game.interior_state.inside_room);
    EXPECT_EQ(game.lives, 3U);
    player.walk_to(-2);
    player.walk_to(1);
    EXPECT_FALSE(game.interior_state.inside_room);
    player.hold({}, 60);
    EXPECT_FALSE(game.interior_state.inside_room);
}

TEST(SideView, WhoeverShootsCanJumpToo) {
    Player player(R"({"engine": "core", "auto_scene": false, "player": {"x": 0, "action": "shoot", "lives": 1},
        "entities": [{"name": "Gem", "count": 1, "at": [[9, 0]]},
                     {"name": "Thorns", "role": "hazard", "count": 1, "at": [[5, 0]]}]})");
    for (int i = 0; i < 90; ++i) player.hold({.up = player.game.player.at.x > 3.6F, .right = true});
    EXPECT_EQ(player.game.outcome(), Outcome::Won);
}

// What an author puts behind each other would be one thing here.
TEST(SideView, WhatLiesBehindThePlayerIsReachedByWalking) {
    Player player(R"({"engine": "core", "auto_scene": false, "player": {"x": 0, "y": 5}, "goal": {"kind": "reach"},
        "entities": [{"name": "Gate", "role": "goal", "at": [[0, -5]]}, {"name": "Key", "count": 1, "at": [[1, 1]]},
                     {"name": "Thorns", "role": "hazard", "count": 1, "at": [[0, 3]]}]})");
    CartGame& game = player.game;
    player.hold({}, 30);
    EXPECT_EQ(game.phase, CartPhase::Play);
    EXPECT_EQ(game.collected, 0U);
    EXPECT_EQ(game.lives, 3U);
    player.walk_to(9);
    EXPECT_EQ(game.outcome(), Outcome::Won);
    EXPECT_EQ(game.lives, 3U);
}

TEST(SideView, OnlyWhatActsAtOnceMakesWayForThePlayer) {
    const Player player(R"({"engine": "core", "auto_scene": false, "player": {"x": 1, "y": 4}, "entities": [
        {"name": "Rat", "role": "foe", "count": 1, "at": [[3, 0]]},
        {"name": "Coin", "count": 3, "at": [[0, 0], [1, 0], [4, 0]]},
        {"name": "Sentry", "role": "foe", "move": "still", "count": 1, "at": [[3, 0]]},
        {"name": "Fishwife", "role": "npc", "at": [[1, -2]]}, {"name": "Gull", "role": "npc", "at": [[3, -2], [4, -2]]},
        {"name": "Stall", "role": "goal", "at": [[1, -3]]}, {"name": "Owl", "role": "foe", "at": [[1, 0, 3]]}],
        "goal": {"kind": "collect"}})");
    constexpr float PLACES[] = {5.472F, 0, 5, 4, 3, 1, 3, 4, 1, 1};
    for (size_t i = 0; i < std::size(PLACES); ++i) EXPECT_NEAR(player.game.actors.at(i).at.x, PLACES[i], 0.01F) << i;
}

TEST(SideView, ALoopKeepsAllInItsPlace) {
    const CartGame game(cart::load_zumlet(R"({"engine": "core", "auto_scene": false, "props": [{"kind": "house"}],
        "entities": [{"name": "Ada", "role": "npc", "at": [[0, 0]]}, {"name": "Bo", "role": "npc", "at": [[1, 0]]},
                     {"name": "Lantern", "at": [[0.5, 0]]}]})").value());
    constexpr float PLACES[] = {0, 1, 0.5F};
    for (size_t i = 0; i < std::size(PLACES); ++i) EXPECT_EQ(game.actors.at(i).at.x, PLACES[i]) << i;
}

// After the last stage's room its goal counts no more.
TEST(SideView, AStageThatBeginsInARoomKeepsItsExitAway) {
    Player player(R"({"engine": "core", "auto_scene": false, "player": {"x": 5, "y": 4}, "goal": {"kind": "collect"},
        "entities": [{"name": "Gem", "count": 1, "at": [[9, 0]]}], "props": [{"kind": "doorway", "x": 0}],
        "interiors": [{"title": "Inn"}],
        "levels": [{"player": {"x": 0, "y": 4}, "goal": {"kind": "reach"},
                    "entities": [{"name": "Gate", "role": "goal", "at": [[0, -4]]}]}]})");
    CartGame& game = player.game;
    player.walk_to(0);
    ASSERT_TRUE(game.interior_state.inside_room);
    std::ignore = cart::advance_stage(game, player.synth);
    player.hold({}, 5);
    EXPECT_EQ(game.outcome(), Outcome::Playing);
}

TEST(SideView, DoorsInOneColumnAllOpen) {
    Player player(R"({"engine": "core", "auto_scene": false, "player": {"x": 5},
        "entities": [{"name": "Gem", "count": 1, "at": [[9, 0]]}],
        "props": [{"kind": "doorway", "x": -4, "y": -2, "room": 0}, {"kind": "doorway", "x": -4, "y": 3, "room": 1}],
        "interiors": [{"title": "Bakery"}, {"title": "Mill", "props": [{"kind": "doorway", "x": 4, "room": 0}]}]})");
    CartGame& game = player.game;
    const std::vector<CartProp> doors = game.record.props;
    player.walk_to(doors[0].x);
    ASSERT_TRUE(game.interior_state.inside_room);
    EXPECT_EQ(game.interior_state.current_room, 0U);
    EXPECT_EQ(game.message, "Inside Bakery · Stop at a door to leave");
    player.walk_to(game.record.props.back().x); // which takes only those who come to it
    ASSERT_FALSE(game.interior_state.inside_room);

    player.walk_to(doors[1].x); // from one straight to the other
    ASSERT_TRUE(game.interior_state.inside_room);
    EXPECT_EQ(game.interior_state.current_room, 1U);
    player.walk_to(4);
    EXPECT_EQ(game.message, "Bakery · Stop at a door to leave");
}

TEST(SideView, VillagersInOneColumnAllSpeak) {
    Player player(R"({"engine": "core", "auto_scene": false, "entities": [{"name": "Gem", "count": 1, "at": [[9, 0]]},
        {"name": "Ada", "role": "npc", "at": [[-5, -4]], "say": "One"},
        {"name": "Bo", "role": "npc", "at": [[-5, 4]], "say": "Two"}]})");
    CartGame& game = player.game;
    for (const uint32_t villager : {1, 2}) {
        player.walk_to(game.actors[villager].at.x);
        player.hold({.a = true});
        ASSERT_TRUE(game.say_box);
        EXPECT_EQ(game.say_box->text, game.record.entities[villager].say);
        player.hold({}, 30);
        player.hold({.a = true});
    }
}

TEST(SideView, SlowPlayersJumpOverSpikesToo) {
    for (const auto& [speed, size] : {std::pair(2.0F, 0.45F), {4.5F, 1.5F}}) {
        for (const float early : {0.3F, 0.47F}) { // seconds before the spike
            Player player(text::format(R"({{"engine": "core", "auto_scene": false, "player": {{"x": -4, "speed": {}}},
                "goal": {{"kind": "survive"}},
                "entities": [{{"role": "hazard", "size": {}, "at": [[0, 0]], "count": 1}}]}})",
                                       speed, size));
            while (player.game.player.at.x < -early * speed) player.hold({.right = true});
            player.hold({.right = true, .a = true}, 60);
            EXPECT_EQ(player.game.lives, 3U) << speed << " " << early;
            EXPECT_GT(player.game.player.at.x, 1) << speed;
        }
    }
}

// A scene that this engine can't draw leaves a cart that is steered like any other.
TEST(SideView, TakesThePlaceOfASceneThatFails) {
    Player player(R"({"engine": "core", "auto_scene": false, "entities": [{"name": "Gem", "at": [[6, 0]]}],
        "scene": {"script": "function bake() ground(-6, -6, 6, 6, 0, {1, 2, 3}) end"}})");
    CartGame& game = player.game;
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(game.message.starts_with("Scene error line 1: ground")) << game.message;
        const float x = game.player.at.x;
        player.hold({.up = true}, 30);
        EXPECT_EQ(game.player.at.x, x);
        game.reset(player.context);
    }
}

#include "engine/cart/read/load.h"
#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

TEST(CartGoal, IsOneThatTheStageCanMeet) {
    struct Case {
        const char* json;
        GoalKind kind;
        uint32_t target;
        float time_limit;
        PlayerAction action;
    };
    using enum GoalKind;
    using enum PlayerAction;
    for (const Case& c : {
             Case{"{}", survive, 1, 45, none},
             Case{R"({"goal": {"kind": "collect"}, "entities": [{"role": "foe"}]})", survive, 1, 45, none},
             Case{R"({"entities": [{"count": 5}]})", collect, 5, 0, none},
             Case{R"({"entities": [{}, {}, {}]})", collect, 10, 0, none},
             Case{R"({"goal": {"target": 500, "time_limit": 3}, "entities": [{"count": 12}]})", collect, 12, 3, none},
             Case{R"({"goal": {"target": 500}, "entities": [{"respawn": true}]})", collect, 99, 0, none},
             Case{R"({"entities": [{"count": 0}], "script": "x=1"})", collect, 0, 0, none},
             Case{R"({"goal": {"target": 5}, "entities": [{"count": 0}], "script": "x=1"})", collect, 1, 0, none},
             Case{R"({"entities": [{"role": "ball"}, {}]})", score, 100, 0, swing},
             Case{R"({"entities": [{"role": "exit"}]})", reach, 1, 0, none},
             Case{R"({"goal": {"kind": "Escape"}, "entities": [{"count": 3}]})", collect, 3, 0, none},
             Case{R"({"goal": {"kind": "reach"}, "entities": [{"role": "ball"}]})", survive, 1, 45, swing},
             Case{R"({"goal": {"kind": "collect"}, "entities": [{"role": "ball"}]})", collect, 10, 0, swing},
             Case{R"({"goal": {"kind": "time", "time_limit": 3}})", survive, 1, 45, none},
             Case{R"({"goal": {"kind": "time", "time_limit": 900}})", survive, 1, 300, none},
             Case{R"({"goal": {"kind": "kill"}, "entities": [{}]})", survive, 1, 45, none},
             Case{R"({"goal": {"kind": "kill"}, "entities": [{"role": "foe", "count": 9}]})", defeat, 6, 0, dash},
             Case{R"({"goal": {"kind": "kill", "target": 9}, "entities": [{"role": "foe"}], "player":
                      {"action": "jump"}})",
                  defeat, 3, 0, jump},
             Case{R"({"goal": {"kind": "kill"}, "entities": [{"role": "foe"}, {"role": "foe", "stompable": false}],
                      "player": {"action": "jump"}})",
                  defeat, 3, 0, jump},
             Case{R"({"goal": {"kind": "kill"}, "entities": [{"role": "foe", "stompable": false}], "player":
                      {"action": "jump"}})",
                  survive, 1, 45, jump},
             Case{R"({"goal": {"kind": "defeat"}, "entities": [{"role": "foe", "stompable": false}, {"role": "ball"}],
                      "player": {"action": "jump"}})",
                  defeat, 3, 0, swing},
             Case{R"({"goal": {"kind": "collect"}, "entities": [{"role": "unit"}, {}]})", defeat, 3, 0, dash},
             Case{R"({"goal": {"kind": "script", "time_limit": 60}, "entities": [{}]})", collect, 8, 60, none},
             Case{R"({"goal": {"kind": "script", "time_limit": 60}, "script": "x=1"})", GoalKind::script, 1, 0,
                  none}}) {
        const CartRecord cart =
            read_blocks(c.json, cart::read_arena, cart::read_entities, cart::read_player, cart::arm_player, cart::read_goal);
        EXPECT_EQ(cart.goal_kind, c.kind) << c.json;
        EXPECT_EQ(cart.goal_target, c.target) << c.json;
        EXPECT_EQ(cart.time_limit, c.time_limit) << c.json;
        EXPECT_EQ(cart.player.action, c.action) << c.json;
        EXPECT_EQ(cart.goal_text, "Find a way to win") << c.json;
    }
}

TEST(CartGoal, CountsWhatLiesInTheRooms) {
    struct Case {
        const char* json;
        GoalKind kind;
        uint32_t target;
    };
    for (const Case& c : {
             Case{R"({"goal": {"target": 9}, "entities": [{"count": 2}], "interiors": [{"entities": [{"count": 3}]}]})",
                  GoalKind::collect, 5},
             {R"({"entities": [{"count": 2}], "interiors": [{"entities": [{"count": 3}]}]})", GoalKind::collect, 2},
             {R"({"goal": {"kind": "collect"}, "interiors": [{"entities": [{"count": 3}]}]})", GoalKind::collect, 3},
             {R"({"goal": {"kind": "defeat"}, "interiors": [{"entities": [{"role": "foe", "count": 2}]}]})",
              GoalKind::defeat, 2},
             {R"({"goal": {"kind": "reach"}, "interiors": [{"entities": [{"role": "exit"}]}]})", GoalKind::reach, 1}}) {
        const CartRecord cart = cart::load_cart(c.json).value();
        EXPECT_EQ(cart.goal_kind, c.kind) << c.json;
        EXPECT_EQ(cart.goal_target, c.target) << c.json;
    }
}

TEST(CartGoal, LetsThePlayerDefeatFoesWhoAloneGivePoints) {
    const std::pair<const char*, PlayerAction> cases[] = {
        {R"("entities": [{"role": "foe"}])", PlayerAction::dash},
        {R"("interiors": [{"entities": [{"role": "foe"}]}])", PlayerAction::dash},
        {R"("entities": [{"role": "foe"}, {"name": "Key", "points": 0}])", PlayerAction::dash},
        {R"("entities": [{"role": "foe"}, {}])", PlayerAction::none},
        {R"("entities": [{"role": "foe"}], "script": "function update(dt) end")", PlayerAction::none},
        {R"("entities": [{"role": "foe"}], "wave_mode": "survivor")", PlayerAction::none},
        {R"("entities": [{"role": "foe"}], "auto_fire": true)", PlayerAction::dash}, // only waves have it
        {R"("interiors": [{"entities": [{"role": "foe"}]}], "engine": "core")", PlayerAction::dash},
        {R"("entities": [{"role": "foe"}, {}], "engine": "core")", PlayerAction::jump},
    };
    for (const auto& [keys, action] : cases) {
        const std::string json = R"({"goal": {"kind": "score"}, )" + std::string(keys) + "}";
        const CartRecord cart = cart::read_cart(json::parse(json).value());
        EXPECT_EQ(cart.player.action, action) << keys;
        for (const CartRecord& room : cart.interiors) EXPECT_EQ(room.player.action, action) << keys;
    }
}

TEST(CartGoal, WavesGiveADashToWhoeverHasNoAttack) {
    const std::pair<const char*, PlayerAction> cases[] = {
        {R"({"wave_mode": "arcade"})", PlayerAction::dash},
        {R"({"wave_mode": "survivor", "auto_fire": false})", PlayerAction::dash},
        {R"({"wave_mode": "arcade", "player": {"action": "swing"}})", PlayerAction::swing},
        {R"({"wave_mode": "arcade", "auto_fire": true})", PlayerAction::none},
        {R"({"wave_mode": "arcade", "script": "function update(dt) end"})", PlayerAction::dash},
        {R"({"wave_mode": "none"})", PlayerAction::none},
    };
    for (const auto& [json, action] : cases) {
        EXPECT_EQ(read_blocks(json, cart::read_player, cart::read_modes, cart::arm_player).player.action, action) << json;
    }
}

} // namespace

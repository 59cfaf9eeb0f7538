#include "engine/cart/cart_game.h"
#include "engine/cart/modes/rooms.h"
#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"

#include <gtest/gtest.h>

namespace {

CartGame start(std::string_view text) { return CartGame(cart::load_cart(text).value()); }

std::string placement(const CartGame& game) {
    std::string out;
    for (const Actor& actor : game.actors)
        text::append(out, "{} {} {} {} ", actor.at.x, actor.at.y, actor.height, actor.facing);
    return out;
}

} // namespace

TEST(CartStart, PlacesTheSameActorsEveryTime) {
    const char* cart = R"({"id": "meadow", "goal": {"kind": "collect", "target": 3}, "entities": [
        {"name": "Coin", "count": 3, "at": [[2, 1], [-3, 2, 4]]}, {"name": "Ball", "role": "ball"}]})";
    CartGame game = start(cart);
    ASSERT_EQ(game.actors.size(), 4U);
    EXPECT_EQ(game.actors[1].height, 4);
    EXPECT_FALSE(game.actors[3].alive);
    EXPECT_EQ(game.message, "Collect 3 Coin");

    const std::string first = placement(game);
    game.actors.clear();
    game.rng.next();
    game.restart(false);
    EXPECT_EQ(placement(game), first);
    EXPECT_EQ(placement(start(cart)), first);
}

TEST(CartStart, AsksForFoesWhomThePlayerCanDefeat) {
    const CartGame game = start(R"({"player": {"action": "jump"}, "goal": {"kind": "defeat"}, "entities": [
        {"name": "Spike", "role": "foe", "stompable": false}, {"name": "Slime", "role": "foe", "count": 2}]})");
    EXPECT_EQ(game.message, "Defeat 2 Slime");
}

TEST(CartStart, ClearingAStageGivesALifeBackAndSkipsTheIntro) {
    CartGame game = start(R"({"player": {"lives": 3}, "intro": {"lines": ["Hello"]}, "goal": {"kind": "survive",
        "time_limit": 59.9}, "levels": [{"title": "Two"}, {"title": "Three"}]})");
    EXPECT_EQ(game.phase, CartPhase::Intro);
    EXPECT_EQ(game.message, "Stage 1/3 · Survive for 59 seconds");
    game.lives = 1;
    Synth synth;
    EXPECT_EQ(cart::advance_stage(game, synth), StageState::Replaced);
    EXPECT_EQ(game.stage, 1U);
    EXPECT_EQ(game.lives, 2U);
    EXPECT_EQ(game.phase, CartPhase::Play);
    EXPECT_EQ(game.popups.back().text, "STAGE 2!");
    EXPECT_EQ(cart::advance_stage(game, synth), StageState::Replaced);
    EXPECT_EQ(cart::advance_stage(game, synth), StageState::Over);
    EXPECT_EQ(game.outcome(), Outcome::Won);
}

TEST(CartStart, WicketsCostNoHeartsInTheNextStage) {
    CartGame game = start(R"({"mode": "cricket", "player": {"lives": 5}, "levels": [{"mode": "none"}]})");
    game.lives = 0;
    Synth synth;
    EXPECT_EQ(cart::advance_stage(game, synth), StageState::Replaced);
    EXPECT_EQ(game.lives, 5U);
}

TEST(CartStart, AScoreThatWasReachedBeforeIsAskedForOnceMore) {
    struct Case {
        uint32_t score;
        uint32_t target;
        std::string level;
    };
    for (const Case& c : {Case{20, 30, R"("entities": [{"count": 9}])"},
                          Case{60, 90, R"("entities": [{"count": 9}])"},
                          Case{60, 80, R"("entities": [{"count": 2}])"}, // there is no more
                          Case{60, 80, R"("entities": [{"role": "foe"}, {"count": 2}])"}, // who could defeat them?
                          Case{60, 90, R"("logic": [{"when": "every", "at": 1, "do": "add_score"}])"}}) {
        CartGame game = start(R"({"levels": [{"goal": {"kind": "score", "target": 30}, )" + c.level + "}]}");
        Synth synth;
        game.score = c.score;
        EXPECT_EQ(cart::advance_stage(game, synth), StageState::Replaced);
        EXPECT_EQ(game.record.goal_target, c.target) << c.level;
    }
}

TEST(CartStart, PointsOfAStagesLastHitDoNotHelpInTheNext) {
    CartGame game = start(R"({"levels": [{"goal": {"kind": "score", "target": 30}, "entities": [{"count": 9}]}]})");
    Synth synth;
    game.score = 60;
    EXPECT_EQ(cart::advance_stage(game, synth), StageState::Replaced);
    for (const uint32_t late : {10, 50}) { // less than the stage asks for by now, and more
        game.score += late;
        cart::count_score_from_here(game);
        EXPECT_EQ(game.record.goal_target, game.score + 30) << late;
        EXPECT_TRUE(game.message.ends_with(text::format("Score {} points", game.score + 30))) << game.message;
    }
    game.message = "Mind the guards";
    cart::count_score_from_here(game);
    EXPECT_EQ(game.message, "Mind the guards");
}

TEST(CartStart, AHeistNamesItsGateOnlyWhereItHasOne) {
    const CartGame with_gate = start(R"({"mode": "heist", "entities": [{}, {"role": "goal"}]})");
    EXPECT_TRUE(with_gate.message.contains("Gate")) << with_gate.message;
    const CartGame without = start(R"({"mode": "heist", "goal": {"kind": "score", "target": 30}, "entities": [{}]})");
    EXPECT_EQ(without.message, "Score 30 points");
}

TEST(CartStart, NobodyStartsInWhatStandsThere) {
    CartGame game = start(R"({"player": {"x": -6, "y": 0}, "levels": [{"custom_biome": "sky_orchard"},
        {"auto_scene": false, "props": [{"kind": "house", "x": -6, "y": 0}]}]})");
    Synth synth;
    for (int stage = 0; stage < 2; ++stage) {
        EXPECT_EQ(cart::advance_stage(game, synth), StageState::Replaced);
        EXPECT_FALSE(cart::is_blocked(game.record, game.player.at, 0.45F)) << "stage " << stage;
        EXPECT_LT(length(game.player.at - Vec2{-6, 0}), 4);
    }
}

TEST(CartStart, WhatTheAuthorPutIntoAHouseWaitsBesideItInSight) {
    const CartGame game = start(R"({"auto_scene": false, "player": {"x": -8, "y": 5}, "entities": [{"count": 2, "at": [[0, 0], [0, 0]]},
        {"role": "goal", "at": [[0, 0, 3]]}], "goal": {"kind": "reach"}, "interiors": [{}],
        "props": [{"kind": "house", "w": 6, "d": 4}, {"kind": "doorway", "y": 2.2}]})");
    for (size_t i = 0; i < 3; ++i) {
        const Actor& actor = game.actors.at(i);
        EXPECT_TRUE(actor.at.x > 3 || actor.at.y > 2) << i;
        EXPECT_EQ(actor.height, 0) << i;
        EXPECT_GT(length(actor.at - Vec2{0, 2.2F}), 1.35F) << "who takes it goes in";
        EXPECT_GT(length(actor.at - game.actors.at((i + 1) % 3).at), 0.9F) << i;
    }
}

TEST(CartStart, NothingLiesInTheRocksOfTheIslandInTheSky) {
    const CartGame game = start(R"({"custom_biome": "sky_orchard",
        "entities": [{"count": 4, "at": [[-7, -6], [-2, 6], [-9, 0], [-2, 1]]}]})"); // the last three below a cliff
    for (const Actor& actor : game.actors) EXPECT_TRUE(cart::can_stand(game.record, actor.at)) << actor.at.x;
}

TEST(CartStart, NothingLiesAHairOutOfReach) {
    for (const std::string_view size : {"1.25", "1.4"}) { // a usual step ends up to 0.1 before a box
        const CartGame game = start(text::format(R"({{"auto_scene": false, "entities": [{{"at": [[0, 0, 1]]}}],
            "props": [{{"kind": "box", "w": {}, "d": {}}}]}})", size, size));
        EXPECT_GT(length(game.actors.at(0).at), 1.0F) << size;
    }
}

TEST(CartStart, NoDoorTakesWhoComesForWhatLiesInIt) {
    for (const bool leads_in : {true, false}) {
        const CartGame game = start(text::format(R"({{"auto_scene": false, "player": {{"x": -8, "y": 5}}, "goal": {{"kind": "reach"}},
            "entities": [{{"role": "goal", "at": [[0, 0.5]]}}], "props": [{{"kind": "doorway"}}]{}}})",
                                                 leads_in ? R"(, "interiors": [{}])" : ""));
        EXPECT_EQ(length(game.actors.at(0).at) > 1.35F, leads_in);
    }
    CartGame game = start(R"({"interiors": [{"props": [{"kind": "doorway"}], "entities": [{"count": 1, "at": [[0, 0.5]]}]}]})");
    modes::enter_from_outside(game, 0, 1, 1);
    EXPECT_GT(length(game.actors.at(0).at), 1.35F) << "in a room, where they lead out";
}

TEST(CartStart, OnlyWhatNobodyGetsHoldOfIsMoved) {
    for (const std::string_view stays : {
             R"("entities": [{"at": [[0, 0, 3]]}])", // on the roof
             R"("entities": [{"at": [[0, 1.4]]}])",  // in its wall
             R"("entities": [{"role": "npc", "at": [[0, 0]]}])",
             R"("entities": [{"role": "foe", "at": [[0, 0]]}])", // nobody has to defeat it
             R"("entities": [{"role": "goal", "at": [[0, 0]]}], "goal": {"kind": "survive"})",
         }) {
        const CartGame game = start(text::format(R"({{"auto_scene": false, "player": {{"x": -8, "y": 5}},
            "props": [{{"kind": "house", "w": 5, "d": 4}}], {}}})", stays));
        EXPECT_EQ(game.actors.at(0).at.x, 0) << stays;
        EXPECT_LT(game.actors.at(0).at.y, 1.5F) << stays;
    }
}

TEST(CartStart, NobodyBlinksOnWhenTheGameIsOver) {
    CartGame game = start("{}");
    game.player.hurt_timer = 1;
    cart::end_game(game, CartPhase::Lost);
    EXPECT_EQ(game.player.hurt_timer, 0);
}

TEST(CartStart, TheHelpNamesWhatReallyEndsTheGame) {
    using namespace std::literals;
    const char* gate = R"("entities": [{"name": "Idol"}, {"name": "Gate", "role": "goal"}])";
    for (const auto& [keys, task] : {
             std::pair{R"("goal": {"kind": "score", "target": 50})"s, "Score 50 points"sv},
             {R"("goal": {"kind": "collect", "target": 5}, "entities": [{"name": "Ball", "role": "ball"}])", "Hit 5 Ball"},
             {R"("world": {"seed": 81, "preset": "fort"}, "arena": {"half_w": 17, "half_h": 14},
                 "goal": {"kind": "collect", "target": 3}, "entities": [{"name": "Ball", "role": "ball"}])",
              "Hit 3 Ball"}, // not the inn's mugs
             {R"("mode": "courier")", "Deliver five parcels"},
             {R"("mode": "cricket")", "Make more runs than your rivals"},
             {R"("wave_mode": "survivor")", "Hold out, wave after wave"},
             {R"("mode": "heist", )"s + gate, "Steal relics and reach the Gate"},
             {R"("mode": "heist", "entities": [{"name": "Idol", "count": 2}])", "Collect 2 Idol"}}) {
        EXPECT_EQ(start("{" + keys + "}").help_lines().at(0), task) << keys;
    }
}

TEST(CartStart, TheHelpOfSeveralStagesNamesNoTask) {
    EXPECT_EQ(start("{}").help_lines().size(), 2U);
    EXPECT_EQ(start(R"({"levels": [{}]})").help_lines().size(), 1U);
}

TEST(CartStart, SaysWhyItsSceneIsMissing) {
    testing::internal::CaptureStderr();
    CartGame game = start(R"({"title": "Yard", "scene": {"script": "function draw() end",
        "materials": {"wall": {"pattern": "stucco"}}}, "script": "function update(dt) end"})");
    game.restart(false);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Yard: " + game.record.scene_error + "\n") << "once";
    EXPECT_TRUE(game.message.starts_with("Scene error ")) << game.message;
    EXPECT_TRUE(game.script);
}

TEST(CartStart, SetsUnitsOnFreeCells) {
    const CartGame game = start(R"({"tactics": {"cols": 8, "rows": 5, "high_ground": [[7, 0]]}, "entities": [
        {"name": "Ally", "role": "unit", "count": 3, "at": [[9, -3], [7, 0]]},
        {"name": "Raider", "role": "foe", "count": 1}, {"name": "Cat", "role": "npc"}]})");
    const auto cell = [&](size_t i) { return std::pair(game.actors[i].cell_col, game.actors[i].cell_row); };
    EXPECT_EQ(cell(0), std::pair(7, 0));
    EXPECT_EQ(cell(1), std::pair(0, 2)); // its cell is taken
    EXPECT_EQ(cell(2), std::pair(0, 1));
    EXPECT_EQ(cell(3), std::pair(7, 2));
    EXPECT_FALSE(game.actors[4].alive);
}

TEST(CartRules, ActInTheirOrderAndSurviveAWonStage) {
    CartGame game = start(R"({"entities": [{"name": "Coin"}, {"name": "Wolf", "role": "foe", "speed": 4}],
        "logic": [{"when": "collect", "of": "COIN", "do": "win"}, {"when": "collect", "do": "add_score", "amount": 5},
                  {"when": "score", "at": 5, "do": "speed_up", "what": "wolf", "amount": 50}],
        "levels": [{"entities": [{"name": "Wolf", "role": "foe", "speed": 4}]}]})");
    Synth synth;
    EXPECT_EQ(cart::fire_event(game, "collect", "Coin", synth), StageState::Replaced);
    EXPECT_EQ(game.stage, 1U);
    EXPECT_EQ(game.score, 5U);
    EXPECT_EQ(cart::run_rule_triggers(game, synth, 0.1F), StageState::GoesOn); // the new stage has no rules
    EXPECT_EQ(game.record.entities[0].speed, 4);
}

TEST(CartRules, HealingNeverTakesALife) {
    CartGame game = start(R"({"player": {"lives": 3}, "entities": [{"name": "Coin"}]})");
    Synth synth;
    for (const auto& [before, after] : {std::pair(2U, 3U), std::pair(3U, 3U), std::pair(5U, 5U)}) {
        game.lives = before;
        const CartRule rule{.event = {}, .target = {}, .action = "heal", .subject = {}, .text = {}};
        EXPECT_EQ(cart::run_rule_action(game, rule, synth), StageState::GoesOn);
        EXPECT_EQ(game.lives, after);
    }
}

TEST(CartCollision, BridgesCarryOverWaterAndHaveRails) {
    CartRecord record;
    record.waters.push_back({.points = {{0, -20}, {0, 20}}, .half_width = 2, .color = {}});
    EXPECT_TRUE(cart::is_blocked(record, {0, 0}, 0.3F));
    CartProp bridge;
    bridge.kind = PropKind::bridge;
    bridge.w = 8;
    bridge.d = 2.4F;
    record.props.push_back(bridge);
    EXPECT_FALSE(cart::is_blocked(record, {0, 0}, 0.3F));
    EXPECT_TRUE(cart::is_blocked(record, {0, 1.2F}, 0.3F));
    EXPECT_GT(cart::ground_height(record, {0, 0}), cart::ground_height(record, {3.5F, 0}));
}

// Their models keep their size.
TEST(CartCollision, HousesOfSpriteStacksAreInTheWayWhereTheyAreSeen) {
    constexpr Vec2 BESIDE_IT{2.6F, 0};
    CartRecord record;
    CartProp& house = record.props.emplace_back();
    house.kind = PropKind::house;
    house.solid = true;
    house.w = 8;
    house.d = 6;
    EXPECT_TRUE(cart::is_blocked(record, BESIDE_IT, 0.45F));
    record.engine = RenderEngine::stack;
    EXPECT_FALSE(cart::is_blocked(record, BESIDE_IT, 0.45F));
    EXPECT_TRUE(cart::is_blocked(record, {1.6F, 0}, 0.45F));
    CustomModel& own = record.custom_models.emplace_back();
    own.name = "house";
    own.size = {96, 64, 40};
    EXPECT_TRUE(cart::is_blocked(record, BESIDE_IT, 0.45F)) << "the author's own model is larger";
}

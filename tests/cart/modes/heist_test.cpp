#include "engine/cart/modes/modes.h"
#include "tests/cart/session.h"

TEST(Heist, AHeistEndsAtItsGateOrWithoutOneByItsGoal) {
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

TEST(Heist, AHaulIsWhatThisHeistBrought) {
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

TEST(Heist, WhatAThiefReadsOfTheHaulStaysTrue) {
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

TEST(Heist, AThiefIsHiddenWhereHePutsTheLanternOut) {
    Session session(R"({"mode": "heist", "auto_scene": false, "player": {"x": 0, "y": 0}, "entities": [],
                        "props": [{"kind": "lamp", "x": 2, "y": 0}]})");
    const InteriorState& place = session.game.interior_state;
    session.run(10);
    EXPECT_TRUE(place.in_torchlight);
    session.run(1, {.b = true});
    session.run(1);
    EXPECT_FALSE(place.in_torchlight);
}

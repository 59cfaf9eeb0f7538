#include "engine/cart/modes/modes.h"
#include "engine/cart/read/load.h"

#include <gtest/gtest.h>

namespace {

constexpr HeldButtons A{.a = true};
constexpr HeldButtons B{.b = true};
constexpr HeldButtons X{.x = true};

struct Match {
    CartGame game{cart::load_cart(R"({"mode": "querlin_cricket", "auto_scene": false, "arena": {"half_w": 12, "half_h": 10},
        "player": {"x": 0, "y": 4}, "entities": [{"name": "Ball", "role": "ball", "speed": 5.4, "at": [[0, -5]]}]})")
                      .value()};
    CricketMatch& match = game.cricket;
    Actor& ball = game.actors.at(0);
    Synth synth;
    Buttons buttons;

    void frame(HeldButtons held = {}) {
        buttons.previous = buttons.held;
        buttons.held = held;
        game.player.swing_timer = std::max(game.player.swing_timer - 1 / 30.0F, 0.0F);
        std::ignore = modes::update_cricket(game, buttons, synth, 1 / 30.0F);
    }
    template <class Done> void run_until(Done done) {
        for (int i = 0; i < 600 && !done(); ++i) frame();
        ASSERT_TRUE(done());
    }
    void wait_for(CricketState state) {
        run_until([&] { return match.state == state; });
    }
    // A ball in the air, as after a stroke.
    void hit_to(float x, float z, float height) {
        match.state = CricketState::InPlay;
        match.lofted = true;
        match.throwing = false;
        ball.at = {x, z};
        ball.height = height;
        ball.flight.velocity = {};
        ball.flight.fall_speed = 0;
        ball.flight.since_struck = 1;
    }
};

} // namespace

TEST(Cricket, AWellTimedLoftIsHitAndAJudgedBallIsNot) {
    Match played;
    played.wait_for(CricketState::Delivery);
    const float ideal = std::array{0.95F, 0.98F, 1.03F, 0.92F}.at(played.match.delivery);
    played.game.player.at.x = played.ball.flight.landing.x;
    played.run_until([&] { return played.ball.flight.progress > ideal - 0.02F; });
    played.frame(B);
    EXPECT_EQ(played.match.state, CricketState::InPlay);
    EXPECT_EQ(played.match.last_shot, "LOFTED CRACK!");
    EXPECT_EQ(played.match.balls, 1U);

    Match missed;
    missed.wait_for(CricketState::Delivery);
    missed.ball.flight.landing.x = 1; // wide of the stumps
    missed.run_until([&] { return missed.match.balls == 1; });
    missed.frame(A);
    EXPECT_EQ(missed.match.state, CricketState::Delivery);
    missed.wait_for(CricketState::Waiting);
    EXPECT_EQ(missed.match.balls, 1U);
    EXPECT_EQ(missed.match.wickets, 0U);
}

TEST(Cricket, ASwingThatMissesIsTheOnlyOneAtItsBall) {
    Match game;
    for (const bool wild : {true, false}) {
        game.wait_for(CricketState::Delivery);
        const float ideal = std::array{0.95F, 0.98F, 1.03F, 0.92F}.at(game.match.delivery);
        game.game.player.at.x = game.ball.flight.landing.x;
        game.ball.flight.landing.x = 1; // wide of the stumps
        if (wild) game.frame(A);
        game.run_until([&] { return game.ball.flight.progress > ideal - 0.02F; });
        EXPECT_EQ(game.game.player.swing_timer, 0) << "the bat is down again";
        game.game.player.at.x = game.ball.at.x;
        game.frame(A);
        EXPECT_EQ(game.match.state, wild ? CricketState::Delivery : CricketState::InPlay);
        game.run_until([&] { return wild ? game.match.state == CricketState::Waiting : true; });
    }
}

TEST(Cricket, ShowsHowTheMatchStands) {
    Match game;
    game.match.runs = 12;
    game.match.wickets = 1;
    EXPECT_EQ(game.game.status_line().chips.at(0).text, "12/1");
    game.frame(X);
    game.match.rival_runs = 8;
    EXPECT_EQ(game.game.status_line().chips.at(0).text, "12/1"); // what the rivals need
    EXPECT_EQ(game.game.status_line().chips.at(1).text, "AI 8/0");
}

TEST(Cricket, ScoresBoundariesRunsAndCatches) {
    Match game;
    game.game.score = 40; // of a stage before
    game.hit_to(11.9F, 0, 2);
    game.frame();
    EXPECT_EQ(game.match.runs, 6U);
    game.hit_to(11.9F, 0, 2);
    game.match.lofted = false;
    game.frame();
    EXPECT_EQ(game.match.runs, 10U);

    game.hit_to(0, 0, 0.2F);
    game.frame(A);
    game.run_until([&] { return game.match.runs_this_ball == 1 || game.match.state == CricketState::Waiting; });
    EXPECT_EQ(game.match.runs, 11U);
    EXPECT_EQ(game.game.score, 40U + 110);

    game.hit_to(game.match.fielders[0].at.x, game.match.fielders[0].at.y, 1.5F);
    game.frame();
    EXPECT_EQ(game.match.wickets, 1U);
    EXPECT_EQ(game.game.message, "ROHAN CAUGHT! Next: KABIR [TIMING]");
}

TEST(Cricket, TheLastWicketInTheFieldBringsThePlayerToBowl) {
    Match game;
    game.game.lives = 1;
    game.hit_to(game.match.fielders[0].at.x, game.match.fielders[0].at.y, 1.5F);
    game.frame();
    EXPECT_EQ(game.match.state, CricketState::ChooseSpot);
    EXPECT_FALSE(game.match.batting);
}

TEST(Cricket, AnOverIsBowledAndDecidesTheMatch) {
    for (const uint32_t runs : {0U, 60U}) {
        Match game;
        game.match.runs = runs;
        game.frame(X);
        for (int i = 0; i < 3000 && game.game.phase != CartPhase::Won && game.game.phase != CartPhase::Lost; ++i) {
            game.frame(i % 2 == 0 ? A : HeldButtons{}); // stops the meter at its low end: gifts for the rivals
        }
        EXPECT_EQ(game.game.phase, runs == 0 ? CartPhase::Lost : CartPhase::Won) << runs;
        EXPECT_LE(game.match.balls, 6U);
    }
}

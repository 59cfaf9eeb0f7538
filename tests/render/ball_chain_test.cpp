#include "engine/render/ball_chain.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

TEST(BallChain, IntervalsCoverTheLengthAndStayBounded) {
    constexpr float NOT_A_NUMBER = std::numeric_limits<float>::quiet_NaN();
    constexpr float ENDLESS = std::numeric_limits<float>::infinity();
    EXPECT_EQ(ball_intervals(1.0F, 0.25F), 4);
    EXPECT_EQ(ball_intervals(1.01F, 0.25F), 5);
    EXPECT_EQ(ball_intervals(0, 0.25F), 1);
    EXPECT_EQ(ball_intervals(1000, ball_spacing(0, 0)), MAX_BALL_INTERVALS);
    EXPECT_EQ(ball_intervals(ENDLESS, 0.25F), MAX_BALL_INTERVALS);
    EXPECT_EQ(ball_intervals(NOT_A_NUMBER, 0.25F), 1);
    EXPECT_EQ(ball_intervals(1, ball_spacing(NOT_A_NUMBER, NOT_A_NUMBER)), MAX_BALL_INTERVALS);
}

TEST(BallChain, RunsFromEndToEnd) {
    struct Ball { Vec3 centre; float radius; };
    std::vector<Ball> balls;
    for_each_ball({0, 0, 1}, {0, 0, 3}, 1, 2, [&](Vec3 centre, float radius) { balls.push_back({centre, radius}); });
    ASSERT_EQ(balls.size(), 6U); // intervals of 0.45 over a length of 2
    EXPECT_EQ(balls.front().centre.z, 1);
    EXPECT_EQ(balls.front().radius, 1);
    EXPECT_EQ(balls.back().centre.z, 3);
    EXPECT_EQ(balls.back().radius, 2);
    EXPECT_FLOAT_EQ(balls[1].centre.z, 1.4F);
}

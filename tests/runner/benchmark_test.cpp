#include "runner/benchmark.h"

#include "tests/runner/toy_game.h"

#include <gtest/gtest.h>

TEST(Benchmark, PlaysEveryGameWithTheSameButtons) {
    std::vector<std::unique_ptr<Game>> games;
    games.push_back(std::make_unique<ToyGame>());
    games.push_back(std::make_unique<ToyGame>());
    testing::internal::CaptureStdout();
    runner::run_benchmark(games, 92);
    const std::string out = testing::internal::GetCapturedStdout();

    const std::vector<std::string_view> rows = text::lines(out);
    ASSERT_EQ(rows.size(), 4U);
    EXPECT_EQ(rows[0], "Game                Bake (ms) Frame Avg (ms)      Max FPS");
    EXPECT_EQ(rows[1], std::string(58, '-'));
    for (size_t i = 0; i < games.size(); ++i) {
        ASSERT_EQ(rows[i + 2].size(), 57U);
        EXPECT_TRUE(rows[i + 2].starts_with("toy                "));
        const auto& seen = static_cast<const ToyGame&>(*games[i]).seen;
        ASSERT_EQ(seen.size(), 92U);
        for (size_t frame = 0; frame < seen.size(); ++frame) {
            EXPECT_EQ(seen[frame].held.a, frame < 12 || (frame >= 45 && frame < 57) || frame >= 90) << frame;
            EXPECT_EQ(seen[frame].previous.a, frame > 0 && seen[frame - 1].held.a) << frame;
        }
    }
}

TEST(Benchmark, MeasuresOneFrameAtLeast) {
    std::vector<std::unique_ptr<Game>> games;
    games.push_back(std::make_unique<ToyGame>());
    testing::internal::CaptureStdout();
    runner::run_benchmark(games, 0);
    const std::string out = testing::internal::GetCapturedStdout();
    const std::vector<std::string_view> row = text::words(text::lines(out).at(2));
    ASSERT_EQ(row.size(), 4U);
    for (size_t i = 1; i < row.size(); ++i) EXPECT_TRUE(std::isfinite(text::read_f64(row[i]).value())) << row[i];
}

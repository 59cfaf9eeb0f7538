#include "engine/save/scores.h"
#include "tests/games/kurvane/race_track.h"

#include <limits>

namespace kurvane_drift {
namespace {

struct LapTest : RaceTest {
    // Drives the player over the samples, forward or back; gives the laps that this ends.
    int drive(uint32_t from, uint32_t to) {
        int laps = 0;
        const int32_t way = to >= from ? 1 : -1;
        for (auto i = static_cast<int32_t>(from); i != static_cast<int32_t>(to) + way; i += way) {
            const TrackSample& road = game.track.road[static_cast<uint32_t>(i) % TRACK_SAMPLES];
            player.x = road.x;
            player.y = road.y;
            laps += advance_lap_progress(game.track, player) ? 1 : 0;
        }
        return laps;
    }

    // Ends a race with so many rivals in front.
    void finish(uint32_t stage, uint32_t rivals_ahead) {
        start(stage);
        player.progress = 960;
        player.lap = 4;
        race.race_clock = 80;
        for (uint32_t i = 0; i < 3; ++i) race.rivals[i].progress = i < rivals_ahead ? 980 : 900;
        ASSERT_TRUE(finish_lap(game, synth));
        ASSERT_EQ(game.screen, RaceScreen::Results);
    }
};

TEST_F(LapTest, ALapNeedsAllCheckpointsInOrder) {
    EXPECT_EQ(drive(8, 331), 0);
    EXPECT_EQ(drive(331, 332), 1);
    EXPECT_EQ(player.lap, 2U);
    EXPECT_EQ(player.progress, 332);
    // Back over the line and on again.
    EXPECT_EQ(drive(332, 320), 0);
    EXPECT_EQ(player.progress, 320);
    EXPECT_EQ(drive(320, 335), 0);
    EXPECT_EQ(player.lap, 2U);
    // A short cut past the second checkpoint.
    drive(335, 420);
    drive(550, 640);
    EXPECT_EQ(player.checkpoints, 1U);
    EXPECT_EQ(drive(640, 660), 0);
}

TEST_F(LapTest, ASprintEndsNearItsLastSample) {
    start(1);
    EXPECT_EQ(drive(8, 307), 0);
    EXPECT_EQ(drive(307, 308), 1);
    EXPECT_EQ(drive(308, 319), 0);
    EXPECT_TRUE(finish_lap(game, synth));
}

TEST_F(LapTest, LapsAreAnnounced) {
    race.race_clock = 30;
    player.lap = 2;
    EXPECT_FALSE(finish_lap(game, synth));
    EXPECT_EQ(game.toast, "LAP 2/3!");
    race.race_clock = 55;
    player.lap = 3;
    EXPECT_FALSE(finish_lap(game, synth));
    EXPECT_EQ(game.toast, "FINAL LAP!");
    EXPECT_EQ(race.best_lap, 25);
}

TEST_F(LapTest, APlaceOpensTheNextStage) {
    struct Case {
        uint32_t stage, rivals_ahead;
        bool advanced, opens;
    };
    for (const Case& each : {Case{0, 0, true, true}, Case{0, 1, true, true}, Case{0, 2, false, false},
                             Case{3, 1, false, false}, Case{3, 0, true, true}, Case{5, 1, false, false},
                             Case{5, 0, true, false}}) {
        game.career = {};
        finish(each.stage, each.rivals_ahead);
        EXPECT_EQ(race.won, each.rivals_ahead == 0);
        EXPECT_EQ(race.advanced, each.advanced) << each.stage << " " << each.rivals_ahead;
        EXPECT_EQ(race.next_stage_unlocked, each.opens) << each.stage << " " << each.rivals_ahead;
        EXPECT_EQ(game.career.unlocked_tracks, each.opens ? 1U | 2U << each.stage : 1U);
        EXPECT_EQ(game.career.cleared_tracks, each.advanced ? 1U << each.stage : 0U);
        EXPECT_EQ(game.career.trophies, race.won ? 1U << each.stage : 0U);
    }
}

TEST_F(LapTest, TheRaceIsPaidAndSaved) {
    start(0);
    race.score = 8099;
    race.run_coins = 35;
    race.race_clock = 61.27F;
    player.lap = 4;
    player.progress = 968;
    game.career.coins = 1000;
    ASSERT_TRUE(finish_lap(game, synth));
    EXPECT_EQ(race.drift_yen, 44U);
    EXPECT_EQ(race.earned, 35U + 44 + 95);
    EXPECT_EQ(race.score, 9299U);
    EXPECT_TRUE(race.new_record && race.new_best_time);
    EXPECT_EQ(game.career.best_times_ds[0], 613U);
    EXPECT_EQ(save::load_race_career(saves.path), game.career);
    EXPECT_EQ(game.career.coins, 1174U);
    ASSERT_EQ(save::load_highscores(saves.path).size(), 1U);
    EXPECT_EQ(save::load_highscores(saves.path)[0].score, 9299U);

    game.career.coins = std::numeric_limits<uint32_t>::max() - 5;
    finish(0, 0); // slower, and with fewer points
    EXPECT_EQ(game.career.coins, std::numeric_limits<uint32_t>::max());
    EXPECT_EQ(race.drift_yen, 0U);
    EXPECT_FALSE(race.new_record || race.new_best_time);
    EXPECT_EQ(game.career.best_times_ds[0], 613U);
}

TEST_F(LapTest, StandingsGuessTheRivalsTimes) {
    player.progress = 960;
    player.lap = 4;
    race.race_clock = 80; // 12 samples a second
    race.rivals[0].progress = 960;
    race.rivals[1].progress = 900;
    race.rivals[2].progress = 1500;
    ASSERT_TRUE(finish_lap(game, synth));
    const auto& rows = race.standings;
    ASSERT_EQ(rows.size(), 4U);
    EXPECT_EQ(rows[0].driver, "SORA");
    EXPECT_FLOAT_EQ(rows[0].time, 52);
    EXPECT_TRUE(rows[1].is_player); // before the rival with the same progress
    EXPECT_FLOAT_EQ(rows[1].gap, 28);
    EXPECT_FLOAT_EQ(rows[2].time, 80);
    EXPECT_FLOAT_EQ(rows[3].time, 85);
    EXPECT_EQ(rows[3].place, 4U);
}

} // namespace
} // namespace kurvane_drift

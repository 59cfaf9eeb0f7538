#include "games/kurvane/track.h"

#include "games/kurvane/tables.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace kurvane_drift {
namespace {

uint32_t nearest(const RaceTrack& track, uint32_t target, float aside, uint32_t hint) {
    const Vec2 spot = track.road[target].side_point(aside);
    const NearestSample found = nearest_sample(track, spot.x, spot.y, hint);
    EXPECT_NEAR(found.lateral, aside, 0.01F);
    EXPECT_NEAR(found.distance, std::fabs(aside), 0.01F);
    return found.index;
}

TEST(KurvaneTrack, FindsTheNearestSample) {
    const RaceTrack circuit = build_track(0);
    EXPECT_EQ(nearest(circuit, 100, 6, 100), 100U);
    EXPECT_EQ(nearest(circuit, 318, -6, 5), 318U);  // back over the start
    EXPECT_EQ(nearest(circuit, 200, 0, 20), 200U);  // far from the hint
    const RaceTrack sprint = build_track(1);
    EXPECT_EQ(nearest(sprint, 319, 4, 310), 319U);
    EXPECT_EQ(nearest(sprint, 0, -4, 3), 0U);
}

TEST(KurvaneTrack, StaysOnItsOwnLevel) {
    // Where the road crosses itself, the hint decides which of the two roads is meant.
    const RaceTrack track = build_track(2);
    const auto crossing = std::ranges::find_if(track.road, [&](const TrackSample& sample) {
        if (sample.z > 1) return false;
        return std::ranges::any_of(track.road, [&](const TrackSample& other) {
            return other.z > 13 && length(Vec2{other.x - sample.x, other.y - sample.y}) < 5;
        });
    });
    ASSERT_NE(crossing, track.road.end());
    const auto low = static_cast<uint32_t>(crossing - track.road.begin());
    EXPECT_EQ(nearest_sample(track, crossing->x, crossing->y, low + 10).index, low);
}

TEST(KurvaneTrack, LaysOutEveryStage) {
    for (uint32_t stage = 0; stage < STAGE_TABLE.size(); ++stage) {
        SCOPED_TRACE(stage);
        const RaceTrack track = build_track(stage);
        EXPECT_EQ(track.stage, stage);
        ASSERT_EQ(track.road.size(), TRACK_SAMPLES);
        EXPECT_EQ(track.nitro_cans.size(), 20U);
        EXPECT_EQ(track.item_boxes.size(), 12U);
        EXPECT_EQ(track.coins.size(), 24U);
        EXPECT_EQ(track.boost_pads.size(), 8U);
        for (const TrackSample& sample : track.road) {
            EXPECT_LE(std::fabs(sample.x), 720);
            EXPECT_LE(std::fabs(sample.y), 680);
            EXPECT_GE(sample.z, in_river(stage, sample.x, sample.y) ? 11 : 0);
            EXPECT_LE(sample.z, 15);
            EXPECT_NEAR(length(sample.dir), 1, 0.0001F);
        }
    }
}

TEST(KurvaneTrack, ClosesCircuitsAndEndsSprints) {
    const RaceTrack circuit = build_track(0);
    const TrackSample& start = circuit.road[0];
    EXPECT_FLOAT_EQ(start.x, -450);
    EXPECT_FLOAT_EQ(start.y, 500);
    const Vec2 through = {circuit.road[1].x - circuit.road[319].x, circuit.road[1].y - circuit.road[319].y};
    EXPECT_NEAR(start.dir.x, through.x / length(through), 0.0001F);

    const RaceTrack sprint = build_track(1);
    EXPECT_FLOAT_EQ(sprint.road[319].x, 515);
    EXPECT_FLOAT_EQ(sprint.road[319].y, -560);
    EXPECT_EQ(sprint.road[319].curvature, 0);
    EXPECT_EQ(sprint.road[0].curvature, 0);
}

TEST(KurvaneTrack, PutsCansInsideBends) {
    const RaceTrack track = build_track(3);
    for (uint32_t k = 0; k < 20; ++k) {
        const TrackSample& sample = track.road[18 + 15 * k];
        const float aside = sample.beside(track.nitro_cans[k].x, track.nitro_cans[k].y);
        const float straight = k % 2 == 0 ? 12.54F : -12.54F;
        const bool is_bend = std::fabs(sample.curvature) > 0.025F;
        EXPECT_NEAR(aside, is_bend ? std::copysign(22.8F, sample.curvature) : straight, 0.01F) << k;
    }
}

} // namespace
} // namespace kurvane_drift

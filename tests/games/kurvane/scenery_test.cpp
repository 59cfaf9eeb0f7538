#include "games/kurvane/models.h"
#include "games/kurvane/tables.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace kurvane_models {
namespace {

using enum TrackPropKind;

std::vector<TrackProp> props_of(uint32_t stage, TrackPropKind kind) {
    std::vector<TrackProp> found = kurvane_drift::build_track(stage).props;
    std::erase_if(found, [kind](const TrackProp& prop) { return prop.kind != kind; });
    return found;
}

bool same_spot(const TrackProp& a, const TrackProp& b) { return a.kind == b.kind && a.x == b.x && a.y == b.y; }

TEST(KurvaneScenery, IsTheSameEveryTime) {
    const RaceTrack track = kurvane_drift::build_track(4);
    EXPECT_TRUE(std::ranges::equal(track.props, kurvane_drift::build_track(4).props, same_spot));
}

TEST(KurvaneScenery, GrowsTheTreesOfEachStage) {
    struct Case {
        uint32_t stage;
        size_t trees;
        Vec2 last;
    };
    // On every stage but the fourth, some fall into the water first.
    constexpr Case CASES[] = {
        {0, 41, {-152.10F, -42.62F}},
        {1, 53, {-508.09F, -253.52F}},
        {2, 40, {-398.96F, -674.34F}},
        {3, 35, {-342.84F, 58.28F}},
        {4, 52, {-693.99F, -246.00F}},
        {5, 40, {326.95F, 419.66F}},
    };
    for (const auto& [stage, count, last] : CASES) {
        SCOPED_TRACE(stage);
        std::vector<TrackProp> trees = kurvane_drift::build_track(stage).props;
        std::erase_if(trees, [](const TrackProp& prop) { return prop.kind != BlossomTree && prop.kind != GreenTree; });
        ASSERT_EQ(trees.size(), count);
        EXPECT_NEAR(trees.back().x, last.x, 0.01F);
        EXPECT_NEAR(trees.back().y, last.y, 0.01F);
    }
}

TEST(KurvaneScenery, KeepsOffWaterExceptForBoatsAndLighthouses) {
    for (uint32_t stage = 0; stage < 6; ++stage) {
        for (const TrackProp& prop : kurvane_drift::build_track(stage).props) {
            if (prop.kind == Boat) continue;
            EXPECT_FALSE(kurvane_drift::in_river(stage, prop.x, prop.y)) << stage;
            const bool has_shore = kurvane_drift::STAGE_TABLE[stage].has_bay && prop.kind != Lighthouse;
            EXPECT_LE(prop.y, has_shore ? 580 : 680) << stage;
        }
    }
    EXPECT_EQ(props_of(2, Lighthouse).size(), 2U); // beyond the shore of all else
    EXPECT_EQ(props_of(2, Boat).size(), 4U);
    EXPECT_TRUE(props_of(3, Boat).empty());
    EXPECT_TRUE(props_of(3, Lighthouse).empty());
}

TEST(KurvaneScenery, DressesTheRoad) {
    const std::vector<TrackProp> flags = props_of(3, FlagPole);
    ASSERT_GE(flags.size(), 4U);
    EXPECT_TRUE(same_spot(flags[0], flags[2])); // a circuit's finish is its start
    EXPECT_TRUE(same_spot(flags[1], flags[3]));

    // Fans look at the road, as nearly as a quarter turn allows.
    const RaceTrack track = kurvane_drift::build_track(3);
    for (const TrackProp& fans : props_of(3, FanStand)) {
        const auto road = kurvane_drift::nearest_sample(track, fans.x, fans.y, 0);
        const Vec2 way = {track.road[road.index].x - fans.x, track.road[road.index].y - fans.y};
        EXPECT_GT((way.x * std::cos(fans.angle) + way.y * std::sin(fans.angle)) / length(way), 0.6F);
    }
}

TEST(KurvaneScenery, BuildsEveryModel) {
    const std::vector<StackModel> models = build_scenery_models();
    ASSERT_EQ(models.size(), TRACK_PROP_KINDS);
    for (const StackModel& model : models) EXPECT_FALSE(model.slices.empty()); // finalized
    const StackModel& pink = models[0];
    EXPECT_EQ(pink.solid, models[1].solid);
    EXPECT_NE(pink.color, models[1].color);
    EXPECT_NE(models[5].solid, models[6].solid);

    struct Case {
        TrackPropKind kind;
        uint32_t x, y, z;
        uint32_t colour; // 0xRRGGBB; 0: empty
        bool glows;
    };
    constexpr Case CASES[] = {
        {PinkShop, 25, 10, 14, 0xFFDA7E, true}, // upper windows
        {PinkShop, 25, 13, 14, 0xC6B8B2, false},
        {PinkShop, 4, 4, 12, 0xFFDA7E, true},
        {PinkShop, 25, 10, 4, 0xC6B8B2, false}, // the lower ones are on two sides only
        {PinkShop, 10, 25, 4, 0xFFDA7E, true},
        {PinkShop, 10, 10, 1, 0x968C87, false},
        {PinkShop, 4, 26, 9, 0xFF4CAC, false},  // awning
        {PinkShop, 6, 27, 7, 0xF2EEE4, false},
        {PinkShop, 6, 27, 9, 0, false},
        {PinkShop, 0, 22, 12, 0xFF4CAC, true},  // sign
        {PinkShop, 0, 22, 13, 0x2A2E3A, false},
        {PinkShop, 1, 23, 13, 0xFF4CAC, true},
        {PinkShop, 1, 23, 23, 0x2A2E3A, false},
        {Pagoda, 7, 22, 9, 0xFFE08C, true},
        {Pagoda, 7, 23, 9, 0xCE3630, false},
        {Pagoda, 19, 21, 17, 0xFFE08C, true},
        {Pagoda, 19, 21, 20, 0xCE3630, false},
        {Lighthouse, 10, 10, 7, 0xD43A34, false},
        {Lighthouse, 10, 10, 8, 0xF0ECE4, false},
        {Boat, 8, 10, 3, 0x9A6C44, false},
        {Boat, 8, 10, 4, 0, false}, // open above the deck
        {Boat, 1, 12, 5, 0x2C72B8, false},
        {ItemBox, 1, 1, 6, 0xFFF6BC, true},
        {ItemBox, 1, 5, 6, 0xFFFFFF, true},
        {ItemBox, 6, 6, 6, 0, false},
        {Coin, 4, 5, 4, 0xFFF8AC, false},
        {Coin, 1, 5, 1, 0, false},
        {FanStand, 8, 8, 14, 0xFFE048, true},
        {FanStand, 14, 8, 14, 0, false}, // the second fan has no flag
        {RamenShop, 3, 1, 11, 0xEEE2CC, false},
        {RamenShop, 4, 1, 11, 0xDA3438, false},
        {FlagPole, 9, 7, 20, 0xFFD644, true},
    };
    for (const auto& [kind, x, y, z, colour, glows] : CASES) {
        const StackModel& model = models[static_cast<size_t>(kind)];
        const size_t voxel = model.index(x, y, z);
        EXPECT_EQ(model.color[voxel], colour == 0 ? 0 : kurvane_drift::hex(colour))
            << static_cast<int>(kind) << ": " << x << ' ' << y << ' ' << z;
        EXPECT_EQ(model.emissive[voxel] != 0, glows) << static_cast<int>(kind) << ": " << x << ' ' << y << ' ' << z;
    }
}

} // namespace
} // namespace kurvane_models

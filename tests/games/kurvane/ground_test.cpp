#include "engine/stack_engine/tint.h"
#include "games/kurvane/tables.h"
#include "games/kurvane/track.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <span>

namespace kurvane_drift {
namespace {

constexpr uint32_t CHEQUERS[] = {hex(0xEAECF2), hex(0x1A1C24)};
constexpr uint32_t CHEVRONS[] = {hex(0xFFE05C), hex(0x42F2FF), hex(0x1C2A42)};

bool is_among(std::span<const uint32_t> colours, uint32_t colour) {
    return std::ranges::find(colours, colour) != colours.end();
}

struct PaintedStage {
    RaceTrack track;
    GroundMap ground{512, 0, 3.2F};

    explicit PaintedStage(uint32_t stage) : track(build_track(stage)) { paint_ground(ground, track); }

    size_t cell(float x, float y) const {
        return num::to_u32(256 + y / 3.2F) * size_t{512} + num::to_u32(256 + x / 3.2F);
    }
    uint32_t colour_at(float x, float y) const { return ground.display[cell(x, y)]; }
    // At a sample, and a step to its side, where no centre line runs.
    bool is_chequered(uint32_t sample) const {
        const Vec2 spot = track.road[sample].side_point(12);
        return is_among(CHEQUERS, colour_at(spot.x, spot.y));
    }
};

TEST(KurvaneGround, PaintsTheLinesOfCircuitAndSprint) {
    const PaintedStage city(3);
    EXPECT_EQ(std::ranges::count(city.ground.kinds, 0), 512 * 512); // no water
    EXPECT_TRUE(city.is_chequered(12));
    EXPECT_FALSE(city.is_chequered(308));
    const Vec2 sector = city.track.road[80].side_point(12);
    EXPECT_EQ(city.colour_at(sector.x, sector.y), hex(0x48D6F4));

    const PaintedStage sprint(4);
    EXPECT_TRUE(sprint.is_chequered(12));
    EXPECT_TRUE(sprint.is_chequered(308));
    EXPECT_EQ(sprint.ground.display, sprint.ground.paint);
}

TEST(KurvaneGround, HasWaterAndPiers) {
    const PaintedStage harbour(0);
    const auto kind_at = [&](float x, float y) { return harbour.ground.kinds[harbour.cell(x, y)]; };
    EXPECT_EQ(kind_at(0, 670), 3);
    EXPECT_EQ(kind_at(188, 670), 0);  // a pier
    EXPECT_EQ(kind_at(0, 105), 3);    // the river
    EXPECT_EQ(kind_at(0, 105 + 25), 2);
    EXPECT_EQ(kind_at(0, 105 + 33.5F), 1);
    EXPECT_EQ(kind_at(0, 105 + 40), 0);
}

TEST(KurvaneGround, LaysFlyoversOnlyAsShadows) {
    const PaintedStage pass(1);
    size_t raised = 0;
    for (const BoostPad& pad : pass.track.boost_pads) {
        raised += pad.z > 4.5F;
        EXPECT_EQ(is_among(CHEVRONS, pass.colour_at(pad.x, pad.y)), pad.z <= 4.5F);
    }
    EXPECT_GT(raised, 0U);
    // Over the middle of the river, which is dark below the bridge.
    const auto bridge = std::ranges::find_if(pass.track.road, [&](const TrackSample& sample) {
        return pass.ground.kinds[pass.cell(sample.x, sample.y)] == 3;
    });
    ASSERT_NE(bridge, pass.track.road.end());
    EXPECT_EQ(pass.colour_at(bridge->x, bridge->y), tint::dimmed(hex(0x1A446C), 172));
}

TEST(KurvaneGround, KeepsPlazasOutOfTheWater) {
    PaintedStage harbour(0);
    const std::vector<uint32_t> before = harbour.ground.display;
    harbour.track.props.push_back({.kind = TrackPropKind::Pagoda, .x = 0, .y = 135, .glow = {}});
    paint_ground(harbour.ground, harbour.track);
    size_t changed = 0;
    for (size_t i = 0; i < before.size(); ++i) {
        if (harbour.ground.display[i] == before[i]) continue;
        ++changed;
        ASSERT_EQ(harbour.ground.kinds[i], 0);
    }
    EXPECT_GT(changed, 200U);
}

} // namespace
} // namespace kurvane_drift

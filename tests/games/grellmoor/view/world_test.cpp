#include "games/grellmoor/view/view.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>
#include <vector>

namespace grellmoor::render {
namespace {

const ArtSet& art() {
    static const ArtSet made = make_art();
    return made;
}

// An empty land at noon, with a frame that has just begun.
struct GrellmoorPainter : testing::Test {
    Kingdom kingdom;
    PixelCore& core = shared_core();

    // It takes a while to make.
    static PixelCore& shared_core() {
        static PixelCore made(ART_PALETTE);
        return made;
    }

    GrellmoorPainter() {
        kingdom.clock = 12;
        kingdom.camera_x = 1420;
        kingdom.landmark_x = 0;
        kingdom.farm.x = 0;
    }

    Scene paint(void (*painter)(Scene&)) {
        core.begin_frame(kingdom.camera_x, kingdom.time);
        Scene scene{kingdom, art(), core, static_cast<int32_t>(kingdom.camera_x), {}};
        painter(scene);
        return scene;
    }
    template <class Wanted>
    auto count(Wanted wanted) const {
        return std::ranges::count_if(core.gbuf, wanted);
    }
    auto at_layer(uint8_t layer) const {
        return count([layer](const GPixel& pixel) { return pixel.layer == layer; });
    }
    auto of_colour(uint32_t colour) const {
        return count([colour](const GPixel& pixel) { return pixel.albedo == (0xFF000000 | colour); });
    }
};

TEST_F(GrellmoorPainter, CracksWallsBelowHalfOfTheirStrength) {
    kingdom.camera_x = 1000; // away from the keep
    kingdom.walls = {{.x = 1180, .level = 2, .hp = 7, .build = {}}};
    paint(draw_world);
    EXPECT_EQ(at_layer(139), 0);
    kingdom.walls[0].hp = 6;
    paint(draw_world);
    EXPECT_GT(at_layer(139), 0);
}

TEST_F(GrellmoorPainter, LightsFiresAtTheirHours) {
    struct Case {
        float clock;
        uint8_t keep_level;
        uint8_t wall_level;
        std::vector<float> lights; // their x
    };
    const std::vector<Case> cases = {
        {12, 0, 4, {1600}}, // the camp fire burns by day, too
        {12, 1, 4, {}},
        {21.4F, 1, 4, {}},
        {21.5F, 1, 2, {1574, 1626}},
        {4.9F, 1, 3, {1574, 1626, 1506}}, // on the side of the keep
    };
    for (const Case& c : cases) {
        kingdom.clock = c.clock;
        kingdom.keep_level = c.keep_level;
        kingdom.walls = {{.x = 1500, .level = c.wall_level, .hp = 6, .build = {}}};
        std::vector<float> lights;
        for (const PointLight& light : paint(draw_world).lights) lights.push_back(light.x);
        EXPECT_EQ(lights, c.lights) << c.clock;
    }
}

TEST_F(GrellmoorPainter, DropsNewPartsOfABuildingIntoPlace) {
    const auto top_row = [this] { // of the scaffold's poles and beams
        const auto first = std::ranges::find(core.gbuf, 135, &GPixel::layer);
        return (first - core.gbuf.begin()) / FRAME_WIDTH;
    };
    kingdom.towers = {{.x = 1500, .build = Construction{}}};
    Construction& work = *kingdom.towers[0].build;
    work.segments = {{.start = 1}, {.start = 9}, {.start = 9}, {.start = 9}};
    const auto hammer_shows = [this] { return at_layer(110) > 0; };

    work.elapsed = 0.6F;
    paint(draw_world);
    EXPECT_EQ(at_layer(135), 0);
    EXPECT_FALSE(hammer_shows());
    work.elapsed = 0.9F;
    paint(draw_world);
    EXPECT_TRUE(hammer_shows());
    kingdom.subjects = {{.role = SubjectRole::Builder, .x = 1520, .task = {}, .state = SubjectState::Work}};
    paint(draw_world);
    EXPECT_FALSE(hammer_shows());

    work.elapsed = 1;
    paint(draw_world);
    EXPECT_EQ(top_row(), 196 - 50 + 38 - 12);
    EXPECT_GT(at_layer(137), 0);
    kingdom.time = 0.04F; // it blinks
    paint(draw_world);
    EXPECT_EQ(at_layer(137), 0);
    work.elapsed = 1.3F;
    paint(draw_world);
    EXPECT_EQ(top_row(), 196 - 50 + 38);
    EXPECT_GT(at_layer(137), 0);
    work.segments[0].done = true;
    paint(draw_world);
    EXPECT_EQ(at_layer(137), 0);
    EXPECT_GT(at_layer(136), 0);
}

TEST_F(GrellmoorPainter, RipensTheCrop) {
    kingdom.farm = {.x = 1500, .built = true, .build = {}, .growth = 0.69F};
    paint(draw_world);
    EXPECT_GT(of_colour(0x50783A), 0);
    EXPECT_EQ(of_colour(0xE0C060), 0);
    kingdom.farm.growth = 0.7F;
    paint(draw_world);
    EXPECT_EQ(of_colour(0x50783A), 0);
    EXPECT_GT(of_colour(0xE0C060), 0);
}

TEST_F(GrellmoorPainter, ShowsWhatMurkCarryAndTheirGlow) {
    kingdom.murk = {{.x = 1500, .loot = {}}};
    kingdom.clock = 20;
    EXPECT_EQ(paint(draw_murk).lights.size(), 0);
    EXPECT_EQ(at_layer(123), 0);
    kingdom.clock = 20.01F;
    kingdom.murk[0].loot.kind = Loot::Crown;
    EXPECT_EQ(paint(draw_murk).lights.size(), 1);
    EXPECT_GT(at_layer(123), 0);
}

// Seeds are large numbers, beside which seconds are nearly nothing.
TEST_F(GrellmoorPainter, MovesMurkOfAnySeed) {
    kingdom.murk = {{.x = 1500, .loot = {}, .seed = 0xF0000001}};
    paint(draw_murk);
    const Layer<GPixel> before = core.gbuf;
    kingdom.murk[0].age = 0.4F;
    paint(draw_murk);
    EXPECT_FALSE(core.gbuf == before);
}

TEST_F(GrellmoorPainter, KeepsNeighboursApart) {
    for (const uint32_t id : {3U, 4U, 5U}) {
        kingdom.subjects = {{.role = SubjectRole::Builder, .x = 1500, .task = {}, .id = id}};
        paint(draw_subjects);
        const uint8_t nearest = std::ranges::min_element(core.gbuf, {}, &GPixel::layer)->layer;
        EXPECT_EQ(nearest, 122 - id % 3);
    }
}

TEST_F(GrellmoorPainter, FadesSparks) {
    for (const auto& [life, emission] : {std::pair{3.0F, 240}, {2.0F, 240}, {1.0F, 140}, {0.0F, 40}}) {
        kingdom.particles = {{.x = 1500, .y = 100, .life = life, .max_life = 2, .kind = ParticleKind::Spark}};
        paint(draw_items);
        EXPECT_EQ(core.gbuf.at(80, 100).emission, emission);
    }
}

TEST(GrellmoorLimbs, ReachAsFarAsTheyCan) {
    struct Case {
        Vec2 to;
        float bend;
        Vec2 joint, end;
    };
    constexpr std::array<Case, 4> CASES = {{
        {{0, 6}, 1, {4, 3}, {0, 6}},
        {{0, 6}, -1, {-4, 3}, {0, 6}},
        {{30, 0}, 1, {5, 0}, {10, 0}}, // straight
        {{0, 0}, 1, {5, 0}, {0, 0.1F}},
    }};
    for (const Case& c : CASES) {
        const Limb limb = solve_limb({}, c.to, 5, 10, c.bend);
        EXPECT_NEAR(limb.joint.x, c.joint.x, 0.001F);
        EXPECT_NEAR(limb.joint.y, c.joint.y, 0.051F);
        EXPECT_NEAR(limb.end.x, c.end.x, 0.001F);
        EXPECT_NEAR(limb.end.y, c.end.y, 0.001F);
    }
}

} // namespace
} // namespace grellmoor::render

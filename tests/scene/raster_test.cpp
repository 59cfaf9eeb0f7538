#include "engine/scene/raster.h"

#include "engine/render/colour.h"
#include "engine/render/render_settings.h"
#include "engine/scene/raster_roof.h"
#include "engine/scene/spec.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

constexpr RGB RED{200, 40, 30};
constexpr float HUGE_SIZE = 1e6F;

SceneMaterial material(MaterialPattern pattern, RGB color = RED) {
    SceneMaterial material{scene::plain_material("wall", color)};
    material.pattern = pattern;
    material_ramp_from_spec(material);
    return material;
}

struct Stage {
    RenderContext context{12, 1.05F, -0.32F};
    SampleCount samples{.budget = 160000};
    SceneMaterial plain = material(MaterialPattern::plain);

    // Whether the surface seen at this point of the world is the one that runs through it.
    bool shows(Vec3 point) const {
        const Projected at = context.project(point.x, point.y, point.z);
        return std::abs(context.frame_depth.at(num::to_i32(at.x), num::to_i32(at.y)) - at.depth) < 0.2F;
    }
    size_t drawn() const {
        size_t pixels = 0;
        for (const float depth : context.frame_depth) pixels += depth > EMPTY_BELOW;
        return pixels;
    }
};

SceneFace tile(Vec3 origin, float size) {
    return {.origin = origin, .u_dir = {1, 0, 0}, .u_len = size, .v_dir = {0, 1, 0}, .v_len = size, .light = 3};
}

TEST(SceneRaster, OnlyFacesNearTheFrameCost) {
    Stage stage;
    scene::fill_face(stage.context, stage.samples, stage.plain, tile({40, -40, 0}, 1));
    EXPECT_EQ(stage.samples.total(), 0U);
    scene::fill_face(stage.context, stage.samples, stage.plain, tile({0, 0, 0}, 0)); // a point, taken four times
    EXPECT_EQ(stage.samples.plotted, 4U);
    EXPECT_EQ(stage.drawn(), 1U);
}

TEST(SceneRaster, OfTwoEqualFacesTheFirstStays) {
    Stage stage;
    const SceneMaterial blue = material(MaterialPattern::glow, {0, 0, 255});
    scene::fill_face(stage.context, stage.samples, material(MaterialPattern::glow), tile({0, 0, 0}, 2));
    scene::fill_face(stage.context, stage.samples, blue, tile({0, 0, 0}, 2));
    for (const uint32_t pixel : stage.context.frame_colour) EXPECT_NE(pixel, colour::pixel(blue.color));
}

TEST(SceneRaster, WildSizesAreChargedAndNotDrawn) {
    Stage stage;
    const Vec2 circle[] = {{-9, -9}, {9, -9}, {9, 9}, {-9, 9}};
    std::vector<Vec2> footprint;
    for (int i = 0; i < 4000; ++i) footprint.push_back(circle[i / 1000]);
    const auto expect_refused = [&](auto paint) {
        stage.samples = {.budget = 160000};
        paint();
        EXPECT_TRUE(stage.samples.over_budget());
        EXPECT_EQ(stage.samples.plotted, 0U);
        EXPECT_EQ(stage.drawn(), 0U);
    };
    const SceneRoof roof{.x0 = -HUGE_SIZE, .y0 = -HUGE_SIZE, .x1 = HUGE_SIZE, .y1 = HUGE_SIZE, .rise = 1};
    expect_refused([&] {
        scene::paint_box(stage.context, stage.samples, stage.plain, {-HUGE_SIZE, -HUGE_SIZE, 0},
                         {HUGE_SIZE, HUGE_SIZE, 1}, 0);
    });
    expect_refused([&] { // the many corners are what costs
        scene::paint_prism(stage.context, stage.samples, stage.plain, footprint, 0, 0, 0);
    });
    for (const auto pattern : {MaterialPattern::plain, MaterialPattern::shingle, MaterialPattern::barrel_tile}) {
        expect_refused([&] { scene::paint_roof(stage.context, stage.samples, material(pattern), roof); });
    }
}

TEST(SceneRaster, MaterialsHaveTheirInk) {
    Stage stage;
    constexpr uint32_t OWN = 0x80112233;
    const struct {
        float ink;
        uint32_t in_force;
        uint32_t expected; // its top byte, or all of it
    } cases[] = {{0, OWN, INK_NEVER},   {0.005F, OWN, OWN},           {0.5F, OWN, OWN},
                 {0.005F, 0, INK_NEVER}, {0.5F, 0, 129U << 24}, {1, 0, 255U << 24}};
    for (const auto& [ink, in_force, expected] : cases) {
        stage.plain.ink = ink;
        stage.context.ink_tag = in_force;
        const uint32_t tag = scene::material_ink_tag(stage.context, stage.plain);
        EXPECT_EQ(expected & 0xFFFFFF ? tag : tag & 0xFF000000, expected) << ink;
        scene::paint_box(stage.context, stage.samples, stage.plain, {0, 0, 0}, {1, 1, 1}, 0);
        EXPECT_EQ(stage.context.ink_tag, in_force);
    }
}

TEST(SceneRaster, AFootprintMayRunEitherWay) {
    const Vec2 corner[] = {{-3, -3}, {3, -3}, {3, 0}, {0, 0}, {0, 3}, {-3, 3}};
    const Vec2 reversed[] = {{-3, 3}, {0, 3}, {0, 0}, {3, 0}, {3, -3}, {-3, -3}};
    Stage a;
    Stage b;
    scene::paint_prism(a.context, a.samples, material(MaterialPattern::glow), corner, 0, 2, 0);
    scene::paint_prism(b.context, b.samples, material(MaterialPattern::glow), reversed, 0, 2, 0);
    EXPECT_TRUE(a.shows({-1, -1, 2}));
    EXPECT_TRUE(a.shows({0, 1.5F, 1})); // the side of the notch
    EXPECT_FALSE(a.shows({1.5F, 1.5F, 2}));
    EXPECT_EQ(a.drawn(), b.drawn());
}

TEST(SceneRaster, OnlySidesTowardTheCameraAreDrawn) {
    const auto cost = [](float cosine, float z1) {
        Stage stage;
        stage.context.yaw_cos = cosine;
        stage.context.yaw_sin = 0;
        scene::paint_box(stage.context, stage.samples, stage.plain, {-1, -1, 0}, {1, 1, z1}, 0);
        return stage.samples.plotted;
    };
    EXPECT_EQ(cost(0.01F, 1), cost(0.01F, 3));
    EXPECT_LT(cost(0.02F, 1), cost(0.02F, 3));
}

TEST(SceneRaster, WallsWeatherWithTheSetting) {
    const SceneMaterial plaster = material(MaterialPattern::plaster);
    const SceneFace wall{.origin = {}, .u_dir = {1, 0, 0}, .u_len = 4, .v_dir = {0, 0, 1}, .v_len = 3, .light = 2};
    const auto brightness = [&](uint8_t weathering, float v) {
        const uint8_t before = RENDER_SETTINGS.weathering_pct;
        RENDER_SETTINGS.weathering_pct = weathering;
        uint32_t sum = 0;
        for (float u = 0.5F; u < 3.5F; u += 0.1F) {
            sum += colour::red(scene::shade_face_sample(plaster, wall, {{u, 0, v}, u, v, 0, 0}));
        }
        RENDER_SETTINGS.weathering_pct = before;
        return sum;
    };
    EXPECT_LT(brightness(20, 0.1F), brightness(0, 0.1F));
    EXPECT_LT(brightness(100, 2.9F), brightness(20, 2.9F));
}

TEST(SceneRaster, AGableRisesToItsMiddle) {
    Stage stage;
    scene::paint_wall_panel(stage.context, stage.samples, stage.plain,
                            {.across_x = true, .plane = 0, .from = 2, .to = 0, .z0 = 0, .z1 = 1, .gable_rise = 1});
    EXPECT_TRUE(stage.shows({0, 1, 1.9F}));
    EXPECT_TRUE(stage.shows({0, 0.1F, 0.9F}));
    EXPECT_FALSE(stage.shows({0, 0.2F, 1.5F}));
    EXPECT_FALSE(stage.shows({0, 1.8F, 1.5F}));
}

TEST(SceneRaster, ShadowsFallOnTheGround) {
    Stage stage;
    scene::paint_ground_slab(stage.context, stage.samples, stage.plain, {2, 2}, {-2, -2}, 0.5F);
    EXPECT_EQ(stage.context.receiver_mask.at(180, 145), 1);
    EXPECT_EQ(stage.context.ground_depth.at(180, 145), stage.context.frame_depth.at(180, 145));
    EXPECT_EQ(stage.context.frame_tags.at(180, 145), INK_NEVER);
}

TEST(SceneRoofs, ShapesRiseWhereTheyShould) {
    using enum SceneRoofShape;
    const struct {
        SceneRoofShape shape;
        bool along_x;
        Vec2 place;
        float part; // of the rise
    } cases[] = {
        {gable, false, {1.1F, 0.5F}, 0.9F}, {gable, false, {1.5F, 1.5F}, 0.5F}, {gable, true, {0.5F, 1.1F}, 0.9F},
        {gable, true, {1.5F, 1.2F}, 0.8F},  {hip, false, {1.1F, 1.1F}, 0.9F},   {hip, false, {1, 1.5F}, 0.5F},
        {shed, false, {0.5F, 1}, 0.25F},    {shed, true, {1, 0.5F}, 0.25F},     {flat, false, {1, 1}, 0},
    };
    for (const auto pattern : {MaterialPattern::plain, MaterialPattern::barrel_tile, MaterialPattern::corrugated}) {
        for (const auto& [shape, along_x, place, part] : cases) {
            Stage stage;
            stage.context.zoom = 30;
            scene::paint_roof(stage.context, stage.samples, material(pattern),
                              {.shape = shape, .ridge_along_x = along_x, .x1 = 2, .y1 = 2, .z = 1, .rise = 0.6F});
            EXPECT_TRUE(stage.shows({place.x, place.y, 1 + 0.6F * part}))
                << static_cast<int>(shape) << ' ' << along_x << ' ' << place.x << ' ' << static_cast<int>(pattern);
            EXPECT_GE(stage.samples.total(), 2000U);
            EXPECT_EQ(stage.context.ink_tag, INK_FROM_PIXEL);
        }
    }
}

// Over a house of another colour, which must not shine through.
TEST(SceneRoofs, AreClosedHoweverSteep) {
    using enum SceneRoofShape;
    const auto holes = [](const RenderContext& context) { // blue with some of the red roof below it
        int holes = 0;
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            bool roof_below = false;
            for (int y = FRAME_HEIGHT - 1; y >= 0; --y) {
                if (context.frame_depth.at(x, y) < EMPTY_BELOW) continue;
                const uint32_t pixel = context.frame_colour.at(x, y);
                const bool blue = colour::blue(pixel) > colour::red(pixel);
                holes += blue && roof_below;
                roof_below |= !blue;
            }
        }
        return holes;
    };
    for (const auto pattern : {MaterialPattern::plain, MaterialPattern::shingle, MaterialPattern::barrel_tile,
                               MaterialPattern::corrugated}) {
        for (const SceneRoofShape shape : {gable, hip, shed, flat}) {
            Stage stage;
            stage.context.zoom = 24;
            scene::paint_ground_slab(stage.context, stage.samples, material(MaterialPattern::plain, {20, 40, 220}),
                                     {1.9F, 1.9F}, {0.1F, 0.1F}, 1);
            scene::paint_roof(stage.context, stage.samples, material(pattern),
                              {.shape = shape, .x1 = 2, .y1 = 2, .z = 1, .rise = 4});
            EXPECT_EQ(holes(stage.context), 0) << static_cast<int>(shape) << ' ' << static_cast<int>(pattern);
        }
    }
}

TEST(SceneTubes, TaperAndEnd) {
    Stage stage;
    const Vec3 short_piece[] = {{0, 0, 0}, {0, 0, 0.01F}};
    scene::paint_tube(stage.context, stage.samples, stage.plain, short_piece, 1, 1, BallFinish::Matte);
    EXPECT_GT(stage.drawn(), 200U);

    const float far = std::numeric_limits<float>::max() / 4;
    const Vec3 endless[] = {{-far, 0, 0}, {far, 0, 0}};
    const Vec3 cone[] = {{-500, 0, 0}, {500, 0, 0}};
    scene::paint_tube(stage.context, stage.samples, stage.plain, endless, 0, 0, BallFinish::Matte);
    EXPECT_FALSE(stage.samples.over_budget());
    scene::paint_tube(stage.context, stage.samples, stage.plain, cone, 500, 0, BallFinish::Matte);
    EXPECT_TRUE(stage.samples.over_budget()); // thousands of balls as large as the frame
}

} // namespace

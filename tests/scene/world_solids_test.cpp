#include "engine/scene/layered_solids.h"
#include "engine/scene/layered_sprites.h"
#include "engine/scene/layered_stamp.h"
#include "tests/scene/scene_run.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr RGB RED{200, 40, 30};

struct World : SceneRun {
    explicit World(RenderEngine engine) {
        scene.world_target = std::make_unique<WorldTarget>();
        target().engine = engine;
        if (engine == RenderEngine::stack) target().canvas = std::make_shared<Canvas>();
        if (engine == RenderEngine::voxel) target().view.cache.emplace(FRAME_WIDTH, FRAME_HEIGHT);
    }
    WorldTarget& target() { return *scene.world_target; }
    int layer(int x, int y) { return target().layers.at(x, y); }
};

TEST(WorldSolids, PolygonsSlopeFromLayerToLayer) {
    World world(RenderEngine::stack);
    const Vec3 square[] = {{10, 10, 20}, {30, 10, 40}, {30, 30, 40}, {10, 30, 20}};
    ASSERT_TRUE(scene::fill_layered_polygon(*world.host, square, RED));
    EXPECT_EQ(world.target().canvas->at(20, 10), colour::pixel(RED));
    EXPECT_EQ(world.layer(10, 20), 20);
    EXPECT_EQ(world.layer(20, 20), 30);
    EXPECT_EQ(world.layer(30, 29), 40);
    EXPECT_EQ(world.layer(31, 20), 0);
    EXPECT_EQ(world.layer(20, 30), 0);
    EXPECT_EQ(world.host->samples.total(), 20U * (21 + 4));

    const Vec3 above[] = {{10, -30, 20}, {30, -30, 20}, {30, -10, 20}};
    ASSERT_TRUE(scene::fill_layered_polygon(*world.host, above, RED));
    EXPECT_EQ(world.host->samples.total(), 500U);
    world.host->samples.budget = 900;
    const Vec3 other[] = {{100, 10, 9}, {120, 10, 9}, {120, 30, 9}, {100, 30, 9}};
    EXPECT_EQ(scene::fill_layered_polygon(*world.host, other, RED).error(), "polygon: sample budget exceeded");
    EXPECT_EQ(world.layer(110, 20), 0);
}

TEST(WorldSolids, PositionsAndSizesAreChecked) {
    World world(RenderEngine::voxel);
    world.host->placements.back().scale = 2;
    const auto numbers = [](std::initializer_list<double> values) {
        return std::vector<ScriptValue>(values.begin(), values.end());
    };
    const auto line = numbers({1, 2, 3, 4, 5, 6, 7, 8});
    EXPECT_EQ(scene::read_world_point(*world.host, line, 3, "stroke")->z, 12);
    EXPECT_EQ(scene::read_world_point(*world.host, std::span(line).first(7), 3, "stroke")->z, 6);
    for (const double x : {1025.0, std::nan("")}) {
        EXPECT_EQ(scene::read_world_point(*world.host, numbers({x, 0, 0}), 0, "block").error(),
                  "block: invalid position");
    }
    const struct {
        double value;
        uint32_t size; // 0: refused
    } sizes[] = {{0, 1}, {0.2, 1}, {2.3, 5}, {50, 100}, {50.5, 0}, {-1, 0}, {std::nan(""), 0}};
    for (const auto& [value, size] : sizes) {
        const Result<uint32_t> read = scene::read_dimension(*world.host, numbers({value}), 0, 100, "block");
        if (size) EXPECT_EQ(read, size);
        else EXPECT_EQ(read.error(), "block: dimension 1 must be 0..100");
    }
}

TEST(WorldSolids, VoxelSolidsStandAroundTheirPosition) {
    const struct {
        WorldSolid::Shape shape;
        bool corner; // the footprint's nearest one
    } cases[] = {{WorldSolid::Shape::block, true}, {WorldSolid::Shape::drum, false},
                 {WorldSolid::Shape::cone, false}, {WorldSolid::Shape::oval, false}};
    for (const auto& [shape, corner] : cases) {
        World world(RenderEngine::voxel);
        ASSERT_TRUE(scene::draw_world_solid(world.target(), {.shape = shape, .layer = 100, .x = 100, .y = 100,
                                                             .width = 20, .depth = 20, .height = 20, .color = RED}));
        EXPECT_NEAR(world.layer(100, 100), 100, 10);
        EXPECT_EQ(world.layer(100, 119) != 0, corner);
        EXPECT_EQ(world.layer(100, 125), 0);
        EXPECT_EQ(world.layer(125, 100), 0);
    }
}

TEST(WorldSolids, StackSolidsAreKept) {
    World world(RenderEngine::stack);
    WorldSolid solid{.shape = WorldSolid::Shape::cone, .layer = 100, .x = 100, .y = 100,
                     .width = 10, .depth = 10, .height = 8, .yaw = 0, .color = RED};
    ASSERT_TRUE(scene::draw_world_solid(world.target(), solid));
    EXPECT_EQ(world.layer(100, 100), 100);
    EXPECT_EQ(world.layer(100, 85), 0);
    const auto model = world.target().solids.begin()->second;
    solid.x = 200;
    solid.yaw = 1;
    ASSERT_TRUE(scene::draw_world_solid(world.target(), solid));
    EXPECT_EQ(world.layer(200, 100), 100);
    EXPECT_EQ(world.target().solids.size(), 1U);
    EXPECT_EQ(world.target().solids.begin()->second, model);

    solid.width = solid.depth = 40;
    solid.height = 31; // too large to keep
    ASSERT_TRUE(scene::draw_world_solid(world.target(), solid));
    EXPECT_EQ(world.target().solids.size(), 1U);
}

TEST(WorldStamps, SpritesGrowInBothDirections) {
    const std::vector<uint32_t> pixels(10 * 6, 0xFF2040C0);
    for (const float scale : {1.0F, 2.0F, 0.5F}) {
        World world(RenderEngine::stack);
        scene::put_stack_sprite(world.target(), {pixels, {.width = 10, .height = 6, .origin_x = 5, .origin_y = 6}}, 100,
                                100, 50, scale);
        EXPECT_EQ(std::ranges::count(world.target().layers, 50), num::to_i32(60 * scale * scale));
        EXPECT_EQ(world.layer(num::to_i32(100 - 5 * scale), 99), 50) << scale;
        EXPECT_EQ(world.layer(100, num::to_i32(100 - 6 * scale)), 50) << scale;
    }
}

TEST(WorldStamps, EnlargedModelsHaveNoGaps) {
    World world(RenderEngine::voxel);
    SceneModel& model = world.target().models["cube"];
    model.width = model.depth = model.height = 6;
    for (int16_t x = -3; x < 3; ++x) {
        for (int16_t y = -3; y < 3; ++y) model.cells.push_back({x, y, 5, 0x2040C0, 7});
    }
    const Result<SceneBox> box = scene::stamp_model(world.target(), "cube", {100, 100, 0.7F, 10, 50});
    ASSERT_TRUE(box);
    EXPECT_EQ(box->max.x, 160); // scale 4
    EXPECT_EQ(box->max.z, 50);
    for (int x = 90; x < 110; ++x) EXPECT_NE(world.layer(x, 80), 0) << x;
    EXPECT_EQ(scene::stamp_model(world.target(), "ball", {}).error(),
              "stamp: unknown model 'ball' (define it in art.models)");
}

} // namespace

#include "engine/cart/cart_game.h"
#include "engine/cart/read/load.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/voxel/build.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/game/buttons.h"
#include "engine/render/render_context.h"
#include "engine/synth/synth.h"
#include "tests/voxel_engine/sample_voxels.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

CartRecord small_cart() {
    CartRecord record;
    record.arena.half_w = 6;
    record.arena.half_h = 4;
    return record;
}

VoxelBuild ground_of(const CartRecord& record) {
    VoxelBuild build = voxel_cart::start_build(record);
    voxel_cart::write_ground(build);
    return build;
}

VoxelColumn column_at(VoxelBuild& build, float x, float y) {
    return build.column(build.column_x(x), build.column_z(y));
}

Buttons press(Button button) {
    Buttons buttons;
    buttons.held.*button = true;
    return buttons;
}

} // namespace

TEST(VoxelWorldBuild, TakesItsSizeFromTheArenaAndTheHighestGround) {
    struct Case {
        float half_w, half_h, plateau, hill;
        std::array<int, 3> chunks;
    };
    for (const Case& c : {Case{2, 1, 0, 0, {11, 4, 11}}, {3, 3, 1, 0, {11, 5, 11}}, {30, 40, 0, 1.4F, {42, 6, 33}},
                          {10, 6.5F, 2, 8, {21, 9, 16}}}) {
        CartRecord record;
        record.arena.half_w = c.half_w;
        record.arena.half_h = c.half_h;
        record.terrain.plateaus.push_back({0, 0, 1, 1, c.plateau});
        record.terrain.hills.push_back({.rx = 1, .ry = 1, .h = c.hill});
        const VoxelBuildGrid grid = voxel_cart::start_build(record).grid;
        EXPECT_EQ((std::array{grid.width / CHUNK, grid.height / CHUNK, grid.depth / CHUNK}), c.chunks) << c.half_w;
    }
}

TEST(VoxelWorldBuild, CutsNeitherTreesNorRoofs) {
    CartRecord record = small_cart();
    VoxelBuild build = ground_of(record); // with pines that would be too tall
    const auto in_top_layer = [&] {
        int cells = 0;
        for (int z = 0; z < build.grid.depth; ++z) {
            for (int x = 0; x < build.grid.width; ++x) cells += build.grid.get(x, build.grid.height - 1, z) != 0;
        }
        return cells;
    };
    EXPECT_GT(in_top_layer(), 0);
    EXPECT_LT(in_top_layer(), 100); // tips only

    CartProp& tower = record.props.emplace_back();
    tower.kind = PropKind::tower;
    tower.h = 5.4F;
    voxel_cart::write_props(build);
    EXPECT_EQ(build.grid.height, 6 * CHUNK); // 15 of ground, 64 of walls, 8 of roof
    EXPECT_EQ(in_top_layer(), 0);
}

TEST(VoxelWorldBuild, ShowsWhatIsInTheWayFromEndToEnd) {
    for (const PropKind kind : {PropKind::box, PropKind::stairs, PropKind::pillar, PropKind::bath_pool}) {
        CartRecord record = small_cart();
        CartProp& prop = record.props.emplace_back();
        prop.kind = kind;
        prop.solid = true;
        prop.w = 5;
        prop.d = 3;
        VoxelBuild build = ground_of(record);
        const auto cell = [&](float x, float y) {
            const VoxelColumn& ground = column_at(build, x, y);
            return build.grid.get(build.column_x(x), ground.height + 1, build.column_z(y));
        };
        const Vec2 edge = cart::object_half_extents(prop) - Vec2{0.3F, 0.3F};
        const std::array before = {cell(edge.x, 0), cell(-edge.x, 0), cell(0, edge.y), cell(0, -edge.y)};
        voxel_cart::write_props(build);
        const std::array after = {cell(edge.x, 0), cell(-edge.x, 0), cell(0, edge.y), cell(0, -edge.y)};
        for (size_t i = 0; i < after.size(); ++i) EXPECT_NE(after[i], before[i]) << static_cast<int>(kind) << ' ' << i;
    }
}

TEST(VoxelGround, IsFlatInTheArenaAndHillyAround) {
    const CartRecord record = small_cart();
    VoxelBuild build = ground_of(record);
    for (float y = -3.9F; y < 4; y += 0.3F) {
        for (float x = -5.9F; x < 6; x += 0.3F) {
            const int height = column_at(build, x, y).height;
            EXPECT_TRUE(height == 15 || height == 16) << x << ' ' << y;
        }
        const int hill = column_at(build, 7, y).height;
        EXPECT_TRUE(hill >= 15 + 6 && hill <= 16 + 13) << y;
    }
}

TEST(VoxelGround, MakesStairsOfRampsInTheArenaOnly) {
    const CartRecord flat = small_cart();
    CartRecord record = small_cart();
    record.terrain.ramps.push_back({-2, -6, 2, 4, 0, 2, 0});
    VoxelBuild before = ground_of(flat);
    VoxelBuild build = ground_of(record);
    std::array<int, 25> columns{}; // by height above the flat ground
    for (float x = -1.95F; x < 2; x += 1 / 12.0F) {
        ++columns.at(static_cast<size_t>(column_at(build, x, 0).height - column_at(before, x, 0).height));
    }
    for (size_t height = 0; height < 24; ++height) EXPECT_EQ(columns[height] > 0, height % 4 == 0) << height;
    int smooth = 0;
    for (float x = 1; x < 2; x += 1 / 12.0F) {
        smooth += (column_at(build, x, -4.1F).height - column_at(before, x, -4.1F).height) % 4 != 0;
    }
    EXPECT_GT(smooth, 0);
}

TEST(VoxelGround, KnowsWaterPathsAndSnow) {
    CartRecord record = small_cart();
    CartProp pond;
    pond.kind = PropKind::pond;
    pond.x = -3;
    pond.y = 1;
    pond.w = 4;
    pond.d = 2.4F;
    record.props.push_back(pond);
    record.waters.push_back({{{4, -9}, {4, 9}}, 0.5F, {}});
    record.waters.push_back({});
    record.paths.push_back({{{-9, 3}, {9, 3}}, 0.5F, false, 0, {}});
    record.terrain.hills.push_back({.cx = 0, .cy = -2, .rx = 2, .ry = 2, .h = 2, .snow = true});
    VoxelBuild build = ground_of(record);

    struct Case {
        float x, y;
        char kind;
    };
    for (const Case& c : {Case{-3, 1, 'w'}, {-4.9F, 1, 'w'}, {-3, 2.3F, ' '}, {-4.9F, 2, ' '}, // an ellipse
                          {4.4F, 0, 'w'}, {4.6F, 0, ' '}, {4, 5, 'w'}, {4, 3, 'w'},           // a river
                          {0, 3.4F, 'p'}, {0, 3.6F, ' '}, {7, 3, ' '},                         // a path
                          {0, -2, 's'}, {0, -0.2F, ' '}}) {                                    // a hill
        const VoxelColumn column = column_at(build, c.x, c.y);
        EXPECT_EQ(column.water ? 'w' : column.path ? 'p' : column.snow ? 's' : ' ', c.kind) << c.x << ' ' << c.y;
    }
    const int x = build.column_x(-3);
    const int z = build.column_z(1);
    EXPECT_EQ(build.column(x, z).height, 11);
    for (int y = 11; y <= 15; ++y) {
        const uint8_t value = build.grid.get(x, y, z);
        EXPECT_EQ(build.palette.materials.at(value) == voxel_material::STRIPES, y >= 12 && y <= 14) << y;
        EXPECT_EQ(value == 0, y == 15) << y;
    }
}

TEST(VoxelWorldBuild, IsReadyForItsFirstFrame) {
    CartRecord record = small_cart();
    record.terrain.plateaus.push_back({-2, -2, 0, 2, 2});
    record.entities.resize(2);
    record.entities[1].role = EntityRole::foe;
    const VoxelWorld world = voxel_cart::build_world(record);
    EXPECT_EQ(world.rotation_queue, (std::vector<uint8_t>{1, 3, 2}));
    ASSERT_TRUE(world.views[0].cache);
    EXPECT_GT(world.views[0].drawn, 10000U);
    EXPECT_FALSE(world.views[1].cache);
    EXPECT_TRUE(std::isnan(world.camera_x));
    EXPECT_FALSE(world.sail_model);
    EXPECT_EQ(world.entity_stride_models, (std::vector<uint16_t>{world.entity_models.at(0), 0}));
    for (const int rotation : {0, 1, 2, 3}) {
        EXPECT_FALSE(world.volume.visible(world.player_stride_model, rotation).empty()) << rotation;
    }
    // The plateau throws a shadow toward +x, 0.55 voxels lower with each column.
    const auto shadow = [&](float x) {
        const int column = num::to_i32((x + 6) * 12) + 48;
        return world.volume.heights.at(static_cast<size_t>((4 * 12 + 48) * world.volume.chunks_x * CHUNK + column));
    };
    EXPECT_GE(shadow(0.1F), 38);
    EXPECT_NEAR(shadow(1.1F), shadow(0.1F) - 0.55 * 12, 1);
    EXPECT_LE(shadow(-2.1F), 20);
}

// The shadow of the house itself falls toward +x.
TEST(VoxelWorldBuild, TheSunReachesTheWallsUnderTheEaves) {
    CartRecord record = small_cart();
    CartProp& house = record.props.emplace_back();
    house.kind = PropKind::house;
    house.w = house.d = 3;
    const VoxelVolume volume = voxel_cart::build_world(record).volume;
    const auto is_sunny = [&](int dx, int dz) { // 8 voxels above the ground
        return volume.heights.at(static_cast<size_t>((96 + dz) * volume.chunks_x * CHUNK + 120 + dx)) <= 15 + 8;
    };
    for (const int along : {-10, 0, 10}) {
        EXPECT_TRUE(is_sunny(-18, along) && is_sunny(along, 18) && is_sunny(along, -18)) << along;
        EXPECT_FALSE(is_sunny(18, along)) << along;
    }
}

TEST(VoxelBackdrop, ChangesWithTheTimeOfDay) {
    VoxelWorld world(VoxelVolume(1, 1, 1));
    const auto corner = [&](uint8_t time_of_day) {
        world.time_of_day = TimeOfDay{time_of_day};
        voxel_cart::set_light_preset(world);
        return (*world.frame.background)[0];
    };
    EXPECT_EQ(corner(2), 0xFFD6C0AAU);
    EXPECT_EQ(corner(1), 0xFF8C545CU);
    EXPECT_EQ(corner(0), 0xFF22100CU);
    EXPECT_EQ(corner(7), corner(0));
}

TEST(VoxelCartUpdate, TurnsOncePerPressToAViewThatIsWhole) {
    VoxelWorld whole = sample_voxel_world();
    bake_views(whole);
    VoxelWorld world = sample_voxel_world();
    world.bake_view(0);
    world.rotation_queue = {1, 3, 2};
    Synth synth;
    const CartGame game{{}};
    const auto update = [&](const Buttons& buttons) {
        voxel_cart::update(world, game, buttons, synth, 1 / 30.0F);
    };
    const auto wait_for_turn = [&](const Buttons& held) {
        const uint8_t before = world.rotation;
        for (int i = 0; i < 100 && world.rotation == before; ++i) update({held.held, held.held});
    };
    while (world.row_cursor == 0) update({}); // the next view is begun
    Buttons both = press(&HeldButtons::r1);
    both.held.l1 = true;
    update(both);
    EXPECT_EQ(world.rotation, 0); // nothing waits for a bake
    wait_for_turn(both);
    EXPECT_EQ(world.rotation, 1);
    EXPECT_EQ(world.views[1].cache->value, whole.views[1].cache->value);
    EXPECT_EQ(world.rotation_queue, (std::vector<uint8_t>{3, 2}));
    EXPECT_EQ(synth.tones.size(), 1U);

    synth.muted = true;
    update(press(&HeldButtons::l1));
    EXPECT_EQ(world.rotation, 0);
    EXPECT_EQ(synth.tones.size(), 1U);
    update(press(&HeldButtons::l1));
    update(press(&HeldButtons::l1));
    wait_for_turn({});
    EXPECT_EQ(world.rotation, 2);

    for (int i = 0; i < 1000; ++i) update({});
    EXPECT_TRUE(world.rotation_queue.empty());
    for (const size_t rotation : {2, 3}) {
        EXPECT_EQ(world.views[rotation].cache->value, whole.views[rotation].cache->value) << rotation;
    }
}

TEST(VoxelCartUpdate, FollowsThePlayerWithinTheGround) {
    VoxelWorld world(VoxelVolume(36, 4, 36)); // an arena of 40 by 40 units with its margins
    world.half_w = world.half_d = 20;
    world.create_view(0);
    Synth synth;
    CartGame game{{}};
    game.player.velocity = {1, 0};
    const auto follow = [&](float dt, float x, float y, float height = 0) {
        game.player.at = {x, y};
        game.player.height = height;
        voxel_cart::update(world, game, {}, synth, dt);
        return Vec2{world.camera_x, world.camera_y};
    };
    const VoxelView& view = world.views[0];
    const auto origin_y = static_cast<float>(view.origin_y);
    const Vec2 start = follow(0.01F, 0, 0); // column 288, row 288
    EXPECT_EQ(start.x, static_cast<float>(view.origin_x) - 180);
    EXPECT_EQ(start.y, origin_y + 288 - 177);
    EXPECT_EQ(follow(0.5F, 0, 0, 2).y, start.y - 24);
    const Vec2 right = follow(0.5F, 5, 0);
    EXPECT_EQ(right.x, start.x + 60);
    EXPECT_FLOAT_EQ(follow(0.1F, 0, 0).x, right.x - 0.7F * 60);
    EXPECT_FLOAT_EQ(world.walk_phase, 9 * 1.11F);
    // Near the lowest corner the window keeps to the ground, as far as the player stays in it.
    EXPECT_EQ(follow(0.5F, 19, 19).y, origin_y + 288 + 228 - 177 - 43);

    world.half_w = world.half_d = 3; // narrower than the window: always centred
    EXPECT_EQ(follow(0.5F, -3, 3).x, follow(0.5F, 3, -3).x);
}

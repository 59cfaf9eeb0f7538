#include "engine/cart/play/play.h"
#include "engine/cart/voxel/build.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr int GROUND = 15;
constexpr int MIDDLE = 108; // the column of the origin

// Flat ground without a voxel; the shade at position i is colour i + 1.
VoxelBuild flat_build(const CartRecord& record) {
    VoxelBuild build{.record = record, .grid = {14, 8, 14}, .half_w = 5, .half_h = 5};
    build.columns.resize(static_cast<size_t>(build.grid.width * build.grid.depth), {.height = GROUND});
    for (uint8_t i = 0; i < build.shades.at.size(); ++i) {
        build.shades.at[i] = static_cast<uint8_t>(i + 1);
        build.palette.colors.push_back({i, 1, 1});
        build.palette.materials.push_back(9);
    }
    return build;
}

VoxelBuild built(const CartRecord& record) {
    VoxelBuild build = flat_build(record);
    voxel_cart::write_props(build);
    return build;
}

CartRecord record_of(PropKind kind, float w = 1, float d = 1, float h = 1) {
    CartRecord record;
    CartProp& prop = record.props.emplace_back();
    prop.kind = kind;
    prop.w = w;
    prop.d = d;
    prop.h = h;
    return record;
}

// The lowest and the highest voxel of a column; 0 and -1 for an empty one.
std::pair<int, int> extent(const VoxelBuild& build, int x, int z) {
    int low = 0, high = -1;
    for (int y = build.grid.height - 1; y >= 0; --y) {
        if (build.grid.get(x, y, z) == 0) continue;
        low = y;
        high = std::max(high, y);
    }
    return {low, high};
}

int count_if(const VoxelBuild& build, auto test) {
    int count = 0;
    for (const auto& chunk : build.grid.chunks) {
        if (chunk) count += static_cast<int>(std::ranges::count_if(*chunk, test));
    }
    return count;
}

int count_shade(const VoxelBuild& build, size_t position) {
    return count_if(build, [&](uint8_t value) { return value == build.shades.at[position]; });
}

} // namespace

TEST(VoxelProps, AreAsHighAsTheirKindAllows) {
    struct Case {
        PropKind kind;
        float h, z;
        uint8_t floors;
        int beside; // the column to measure, along both axes from the middle
        int low, high;
    };
    constexpr int TOP = GROUND + 1;
    for (const Case& c : {
             Case{PropKind::box, 1, 0, 1, 0, TOP, TOP + 11},
             {PropKind::box, 9, 0.5F, 1, 0, TOP + 6, TOP + 6 + 15},
             {PropKind::barrel, 0.1F, 0, 1, 0, TOP, TOP + 3},
             // Walls, and over them three layers of the roof.
             {PropKind::house, 1, 0, 0, 6, GROUND, GROUND + 14 + 2},
             {PropKind::house, 1, 0, 9, 6, GROUND, GROUND + 56 + 2},
             {PropKind::tower, 1, 0, 4, 6, GROUND, GROUND + 30 + 2},
             {PropKind::lamp, 0.1F, 0, 1, 0, TOP, TOP + 14 + 3},
             {PropKind::wall, 9, 0, 1, 0, TOP, TOP + 39},
             {PropKind::pond, 1, 0, 1, 0, 0, -1},
             {PropKind::smoke, 1, 0, 1, 0, 0, -1},
         }) {
        CartRecord record = record_of(c.kind, 1, 1, c.h);
        record.props[0].z = c.z;
        record.props[0].floors = c.floors;
        EXPECT_EQ(extent(built(record), MIDDLE + c.beside, MIDDLE + c.beside), (std::pair{c.low, c.high}))
            << int(c.kind) << ' ' << c.h;
    }
}

TEST(VoxelProps, TreesKeepOnlyGreenLeaves) {
    for (const RGB color : {RGB{60, 200, 60}, {200, 60, 60}}) {
        CartRecord record = record_of(PropKind::tree, 1, 1, 2);
        record.props[0].color = color;
        const VoxelBuild build = built(record);
        const VoxelPalette& palette = build.palette;
        const int own = count_if(build, [&](uint8_t value) {
            return value != 0 && palette.colors[value] == color && palette.materials[value] == 1;
        });
        EXPECT_EQ(own > 0, color.g == 200);
        EXPECT_EQ(count_shade(build, VoxelShades::LEAVES) > 0, color.g != 200);
    }
}

TEST(VoxelProps, ABoxHasItsColourWithinAFrameOfWood) {
    struct Case {
        PropKind kind;
        RGB color;
        RGB seen;
    };
    for (const Case& c : {Case{PropKind::crate, {10, 220, 240}, {10, 220, 240}}, {PropKind::boat, {}, {}},
                          {PropKind::well, {90, 20, 20}, {90, 20, 20}},
                          {PropKind::well, {}, kit::usual_colour(PropKind::well)}}) {
        CartRecord record = record_of(c.kind);
        record.props[0].color = c.color;
        VoxelBuild build = built(record);
        const std::array<uint8_t, 3> shades = voxel_engine::intern_shades(build.palette, c.seen);
        const int side = extent(build, MIDDLE + 6, MIDDLE).second < 0 ? 5 : 6; // kit props are smaller
        const auto in_colour = [&](int x, int y, int z) {
            return std::ranges::find(shades, build.grid.get(MIDDLE + x, GROUND + y, MIDDLE + z)) != shades.end();
        };
        EXPECT_TRUE(in_colour(side, 4, 0) && in_colour(0, 4, side) && in_colour(0, 12, 0)) << int(c.kind);
        EXPECT_FALSE(in_colour(side, 4, side) || in_colour(side, 12, 0) || in_colour(0, 1, side)) << int(c.kind);
    }
}

TEST(VoxelProps, WindowsShineAtNight) {
    CartRecord record = record_of(PropKind::house, 3, 3);
    for (const TimeOfDay time : {TimeOfDay::night, TimeOfDay::sunset, TimeOfDay::day}) {
        record.time_of_day = time;
        EXPECT_EQ(count_shade(built(record), VoxelShades::GLOW) > 0, time == TimeOfDay::night);
    }
}

TEST(VoxelProps, OnlyFourWindmillsTurn) {
    CartRecord record = record_of(PropKind::windmill);
    record.props.resize(5, record.props[0]);
    const VoxelBuild build = built(record);
    ASSERT_EQ(build.windmill_hubs.size(), 4U);
    const VoxelPoint hub = build.windmill_hubs[0];
    EXPECT_EQ(hub.y, GROUND + 14 - 5);
    EXPECT_EQ(hub.z, MIDDLE + 6 + 5);
    EXPECT_NE(build.grid.get(hub.x, hub.y, hub.z), 0);
}

TEST(VoxelProps, ABridgeLiesWhereBodiesWalk) {
    for (const bool along_x : {true, false}) {
        const float w = along_x ? 6.0F : 2.0F;
        const CartRecord record = record_of(PropKind::bridge, w, 8 - w);
        const VoxelBuild build = built(record);
        for (int i = -36; i <= 36; i += 4) {
            const float along = static_cast<float>(i) / 12;
            const float ground = cart::ground_height(record, {along_x ? along : 0, along_x ? 0 : along});
            const int top = extent(build, MIDDLE + (along_x ? i : 0), MIDDLE + (along_x ? 0 : i)).second;
            EXPECT_EQ(top + 1, num::to_i32(ground * 12) + 16) << i; // where the soles of a model stand
        }
    }
}

// Without a cut to the world each of these would take hours.
TEST(VoxelProps, AWildSizeCostsNoMoreThanTheWorld) {
    for (const PropKind kind : {PropKind::bush, PropKind::rock, PropKind::wall, PropKind::fence, PropKind::house,
                                PropKind::tent, PropKind::bridge, PropKind::wheat}) {
        const CartRecord record = record_of(kind, 1e6F, 1e6F);
        VoxelBuild build{.record = record, .grid = {2, 2, 2}};
        build.columns.resize(32 * 32, {.height = GROUND});
        build.shades.at.fill(1);
        voxel_cart::write_props(build);
        if (kind == PropKind::wall) { EXPECT_EQ(extent(build, 0, 31), (std::pair{GROUND + 1, GROUND + 12})); }
    }
}

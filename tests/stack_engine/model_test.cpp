/*
 * Builds voxel models from shapes and checks which voxels exist and what they carry. The fills
 * work on a plain grid with arrays for solid, colour, emission and gloss, and a later fill
 * replaces what an earlier one left. finalize then derives the normals, the shade and the bounds
 * of each slice, so tests that read those call it first. Weathering and dust recolour voxels by
 * fixed rules. The car and entity builders are checked by their measures and a few telling voxels.
 */
#include "engine/stack_engine/cars.h"
#include "engine/stack_engine/model.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

namespace {

constexpr uint32_t RED = 0xFF0000C8;
constexpr uint32_t BLUE = 0xFFC80000;
// As an end or a height this overflows if a fill adds to it before cutting it to the grid.
constexpr uint32_t FAR = std::numeric_limits<uint32_t>::max();

auto count_solid(const StackModel& model) { return std::count(model.solid.begin(), model.solid.end(), 1); }

// Left without finalize, so a test that needs normals or shade calls it itself.
StackModel cube(uint32_t side, uint32_t colour = RED) {
    StackModel model(side, side, side);
    model.fill_box(0, 0, 0, side, side, side, colour, 0);
    return model;
}

} // namespace

TEST(StackModel, FillsShapes) {
    // The underscore avoids the NAN macro of <cmath>.
    constexpr float NAN_ = std::numeric_limits<float>::quiet_NaN();
    struct Case {
        const char* name;
        void (*fill)(StackModel&);
        long voxels;
    };
    // Counts can be checked by hand. The first box keeps x 4 and 5, y 0 and z 5, so 2 voxels; a
    // ball of radius 1 is its centre and 6 neighbours. The cylinder keeps 2 slices of 5. The loft
    // goes from 4 * 4 to 2 * 2 voxels, 20 in sum. The round prism's radius of 99 is capped, and
    // its 4 * 4 square loses just the corners.
    const Case cases[] = {
        {"box past the end", [](StackModel& m) { m.fill_box(4, 0, 5, FAR, 1, FAR, RED, 0); }, 2},
        {"box outside", [](StackModel& m) { m.fill_box(6, 0, 0, 9, 9, 9, RED, 0); }, 0},
        {"ball", [](StackModel& m) { m.fill_ellipsoid(RED, 0, 2, 2, 2, 1, 1, 1); }, 7},
        {"flat ball", [](StackModel& m) { m.fill_ellipsoid(RED, 0, 2, 2, 2, 1, 1, 0); }, 0},
        {"cylinder", [](StackModel& m) { m.fill_cylinder(4, 9, RED, 2, 2, 1, 0); }, 10},
        {"cone of one slice", [](StackModel& m) { m.fill_cone(0, 1, RED, 2, 2, 1, 0, 0); }, 5},
        {"cone of two", [](StackModel& m) { m.fill_cone(0, 2, RED, 2, 2, 1, 0, 0); }, 6},
        {"dome of one slice", [](StackModel& m) { m.fill_dome(1, 1, RED, 2, 2, 2, 0); }, 9},
        {"endless dome", [](StackModel& m) { m.fill_dome(5, FAR, RED, 2, 2, 1, 0); }, 5},
        {"square prism", [](StackModel& m) { m.fill_rounded_prism(0, 2, RED, 1, 1, 4, 3, 0, 0); }, 12},
        {"round prism", [](StackModel& m) { m.fill_rounded_prism(0, 1, RED, 1, 1, 5, 5, 99, 0); }, 12},
        {"loft", [](StackModel& m) { m.fill_loft(0, 2, RED, {2, 2, 2, 2}, {2, 2, 1, 1}, 0, 0); }, 20},
        {"capsule", [](StackModel& m) { m.fill_capsule({.5F, 1.5F, .5F}, {3.5F, 1.5F, .5F}, RED, .5F, .5F, 0); }, 4},
        {"thin leaves", [](StackModel& m) { m.fill_foliage(1, 2, 3, 3, 3, 3, 0.2F, 2, 2, 1); }, 0},
        {"no number", [](StackModel& m) {
             m.fill_rounded_prism(0, 6, RED, NAN_, 0, 5, 5, 0, 0);
             m.fill_capsule({NAN_, 0, 0}, {1, 1, 1}, RED, 1, 1, 0);
             m.fill_cone(0, 6, RED, NAN_, 0, 1, 1, 0);
         }, 0},
    };
    for (const Case& c : cases) {
        // A new model for each case keeps the counts apart.
        StackModel model(6, 6, 6);
        c.fill(model);
        EXPECT_EQ(count_solid(model), c.voxels) << c.name;
    }
}

TEST(StackModel, LaterFillsReplaceEverything) {
    StackModel model(2, 1, 1);
    // The gloss is a setting of the model that later fills copy into their voxels; changing it
    // does not touch voxels already there.
    model.current_gloss = 3;
    model.fill_box(0, 0, 0, 2, 1, 1, RED, 1);
    model.current_gloss = 1;
    model.fill_box(0, 0, 0, 1, 1, 1, BLUE, 0);
    EXPECT_EQ(model.color, (std::vector<uint32_t>{BLUE, RED}));
    EXPECT_EQ(model.emissive, (std::vector<uint8_t>{0, 1}));
    EXPECT_EQ(model.gloss, (std::vector<uint8_t>{1, 3}));
    model.clear_box(0, 0, 0, FAR, FAR, FAR);
    // One sum covers four checks: if anything is left behind in the second voxel, it is no longer
    // 0.
    EXPECT_EQ(count_solid(model) + model.color[1] + model.emissive[1] + model.gloss[1], 0);
}

TEST(StackModel, MirrorsBothHalves) {
    StackModel model(5, 1, 1);
    model.set_voxel(0, 0, 0, RED, 1);
    model.set_voxel(3, 0, 0, BLUE);
    model.mirror_x();
    // Voxel 0 goes to 4 and 3 goes to 1, so either side fills the gaps of the other. The middle
    // column is its own mirror image and stays empty.
    EXPECT_EQ(model.color, (std::vector<uint32_t>{RED, BLUE, 0, BLUE, RED}));
    EXPECT_EQ(model.emissive[4], 1);
}

TEST(StackModel, RoundsTopCornersOnly) {
    StackModel model = cube(3);
    model.round_corners(1);
    for (const uint32_t x : {0U, 2U}) {
        for (const uint32_t y : {0U, 2U}) EXPECT_FALSE(model.solid[model.index(x, y, 2)]);
    }
    EXPECT_EQ(count_solid(model), 27 - 4);

    StackModel thrice = cube(9);
    StackModel often = cube(9);
    thrice.round_corners(3);
    // More than 3 is treated as 3, so 7 cuts the same voxels.
    often.round_corners(7);
    EXPECT_EQ(thrice.solid, often.solid);
    EXPECT_LT(count_solid(thrice), 729 - 4);
}

TEST(StackModel, FindsNormalsAndShade) {
    StackModel lone(3, 3, 2);
    lone.set_voxel(1, 1, 0, RED);
    lone.finalize();
    const size_t voxel = lone.index(1, 1, 0);
    EXPECT_EQ(lone.normal_z[voxel], 1);
    // 0.74 is the share that does not depend on height. The voxel lies in slice 0 and has no
    // neighbours to darken it, so nothing is added or taken away.
    EXPECT_FLOAT_EQ(lone.shade[voxel], 0.74F);
    EXPECT_FALSE(lone.slices[0].empty);
    // The bound is inclusive: it names the last filled column, not the one after.
    EXPECT_EQ(lone.slices[0].x_max, 1);
    EXPECT_TRUE(lone.slices[1].empty);

    StackModel solid = cube(3);
    solid.finalize();
    // The sides give 0.272, the corners above 0.128 and those beside it 0.072, together 0.472. The
    // shade is then 0.528 * 0.827, about 0.436.
    EXPECT_LT(solid.normal_x[solid.index(0, 1, 1)], -0.9F);
    // Four sides at 0.068, four corners at 0.032 above it, four beside it at 0.018, a third of the way up.
    EXPECT_FLOAT_EQ(solid.shade[solid.index(1, 1, 1)], (1 - 0.472F) * (0.26F / 3 + 0.74F));
}

TEST(StackModel, WeathersAllButLamps) {
    StackModel model = cube(12);
    model.set_voxel(5, 5, 11, BLUE, 1);
    const std::vector<uint32_t> before = model.color;
    // Too weak to change any colour.
    model.weather(true, 0.005F);
    EXPECT_EQ(model.color, before);
    // Copied before the weathering, so both start alike. Equal results show that the strength is
    // capped at 1 and that the pattern repeats from run to run.
    StackModel more = model;
    model.weather(true, 1);
    more.weather(true, 2);
    EXPECT_EQ(model.color, more.color);
    EXPECT_NE(model.color, before);
    EXPECT_EQ(model.color[model.index(5, 5, 11)], BLUE);
}

TEST(StackModel, DustsWhatLiesOpen) {
    for (const uint8_t kind : {0, 1, 2, 3}) {
        StackModel model = cube(30);
        model.dust_tops(kind);
        // Colours are stored slice by slice from the ground up, so the last layer_stride entries
        // are the top.
        const auto top = model.color.end() - model.layer_stride;
        EXPECT_EQ(std::count(model.color.begin(), top, RED), 30 * 30 * 29);
        const auto bare = std::count(top, model.color.end(), RED);
        if (kind == 2) {
            // Kind 2 falls in patches and leaves about a third of the 900 voxels bare. Kind 0
            // covers nothing, and kinds 1 and 3 cover the whole top.
            EXPECT_NEAR(static_cast<double>(bare), 300, 90);
        } else {
            EXPECT_EQ(bare, kind == 0 ? 900 : 0);
        }
    }
}

TEST(StackModel, BuildsTheCar) {
    const StackModel car = stack_engine::build_car_model(0x2030E0, 0xFFFFFF, 0);
    // The highest byte of the paint is ignored, so a colour works with or without alpha.
    EXPECT_EQ(car.color, stack_engine::build_car_model(0x772030E0, 0xFFFFFF, 0).color);
    EXPECT_FALSE(car.solid[car.index(3, 7, 2)]); // wheel arches
    EXPECT_FALSE(car.solid[car.index(18, 24, 3)]);
    EXPECT_TRUE(car.solid[car.index(3, 16, 3)]);
    EXPECT_TRUE(car.solid[car.index(4, 7, 1)]);
    // Four lamps of 3 x 2 x 2 voxels.
    EXPECT_EQ(std::count(car.emissive.begin(), car.emissive.end(), 1), 48);
    EXPECT_EQ(car.slices.size(), 16U);
}

TEST(StackModel, BuildsEntitiesByTheirLook) {
    struct Case {
        uint8_t kind, sub_kind;
        uint32_t width, height; // 0 for none
    };
    for (const Case c : {Case{2, 0, 14, 13}, {3, 0, 0, 0}, {4, 0, 14, 12}, {5, 0, 14, 10}, {9, 0, 14, 14},
                         {10, 3, 14, 13}, {11, 0, 20, 14}, {11, 5, 0, 0}, {11, 8, 0, 0}, {11, 9, 20, 14},
                         {12, 2, 14, 12}, {12, 3, 0, 0}, {12, 7, 14, 13}}) {
        const auto model = stack_engine::build_entity_model(c.kind, c.sub_kind, RED);
        // A width of 0 in the table stands for no model. The ASSERT ends the test on a mismatch,
        // and the continue passes over the expected blanks before the model is read.
        ASSERT_EQ(model.has_value(), c.width != 0) << int{c.kind} << ' ' << int{c.sub_kind};
        if (!model) continue;
        EXPECT_EQ(model->width, c.width);
        EXPECT_EQ(model->height, c.height);
        EXPECT_EQ(model->slices.size(), c.height);
    }
}

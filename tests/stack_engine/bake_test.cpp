/*
 * Bakes small stack models into sprites and checks single pixels of the result. A model is filled,
 * finalized and baked into a BakeTarget; the BakeInfo that comes back gives the frame's size and
 * the pixel of the model's anchor. The target's buffers are read by rows with info.width as the
 * stride. The next bake writes over them, so whatever is still needed must be read or trimmed
 * first. bake_rotations does the same for a full turn and hands back finished sprites.
 */
#include "engine/stack_engine/bake.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

namespace {

constexpr uint32_t GREY = 0xFF808080;
constexpr uint32_t INK = 0xFF112233;

StackLight plain_light() {
    StackLight light;
    light.outline_color = INK;
    return light;
}

StackModel column(uint32_t height, uint8_t emission = 0) {
    StackModel model(1, 1, height);
    model.fill_box(0, 0, 0, 1, 1, height, GREY, emission);
    model.finalize();
    return model;
}

// The target may be larger than the frame, so the sum stops after width * height entries. It
// serves as a count because a marked pixel holds 1.
auto count(const std::vector<uint8_t>& mask, const BakeInfo& info) {
    return std::accumulate(mask.begin(), mask.begin() + info.width * info.height, 0);
}

} // namespace

TEST(StackBake, PutsAVoxelOnItsAnchorAndOutlinesIt) {
    BakeTarget target(1, 1);
    const BakeInfo info = stack_engine::bake_model_sprite(column(1), plain_light(), false, 0, 0.5F, 1, false, target);
    EXPECT_EQ(info.width, 18U);
    EXPECT_EQ(info.height, 16U);
    EXPECT_EQ(info.origin_x, 9U);
    EXPECT_EQ(info.origin_y, 10U);
    EXPECT_EQ(count(target.coverage, info), 1);
    const size_t anchor = 10 * 18 + 9;
    EXPECT_TRUE(target.coverage[anchor]);
    for (const size_t beside : {anchor - 1, anchor + 1, anchor - 18, anchor + 18}) {
        EXPECT_EQ(target.pixels[beside], INK);
    }
    // The 1 by 1 target has grown to 18 * 16 = 288 pixels. The voxel and its four direct
    // neighbours take 5 of them, so the outline leaves the diagonals blank.
    EXPECT_EQ(std::count(target.pixels.begin(), target.pixels.end(), 0U), 18 * 16 - 5);

    const BakedSprite sprite = stack_engine::trim_baked_sprite(target, info);
    EXPECT_EQ(sprite.width, 3U);
    EXPECT_EQ(sprite.height, 3U);
    EXPECT_EQ(sprite.origin_x, 1);
    EXPECT_EQ(sprite.origin_y, 1);
    // Index 0 is the blank corners, 1 the outline and 2 the voxel, in the order a scan by rows
    // meets them.
    EXPECT_EQ(sprite.indices8, (std::vector<uint8_t>{0, 1, 0, 1, 2, 1, 0, 1, 0}));
}

TEST(StackBake, LeansTheShadowAway) {
    BakeTarget target(1, 1);
    StackLight light = plain_light();
    light.shadow_x = 1;
    const BakeInfo bare = stack_engine::bake_model_sprite(column(8), light, false, 0, 0.5F, 1, false, target);
    // Trimmed now, because the next bake writes into the same target.
    const uint32_t narrow = stack_engine::trim_baked_sprite(target, bare).width;
    const BakeInfo info = stack_engine::bake_model_sprite(column(8), light, true, 0, 0.5F, 1, false, target);
    EXPECT_EQ(info.width, bare.width + 20);
    EXPECT_EQ(info.height, bare.height + 5);
    const size_t ground = (info.origin_y + 1) * info.width + info.origin_x;
    // With shadow_x at 1 the top slice, number 7, throws its shadow 7 pixels to the right, on the
    // row below the anchor.
    EXPECT_EQ(target.pixels[ground + 7], CAST_SHADOW_PIXEL);
    EXPECT_GT(stack_engine::trim_baked_sprite(target, info).width, narrow);

    // Tall models cast the shadows of every second slice.
    const BakeInfo tall = stack_engine::bake_model_sprite(column(41), light, true, 0, 0.1F, 1, false, target);
    const size_t foot = (tall.origin_y + 1) * tall.width + tall.origin_x;
    // The slices run from 0 to 40, so the even top one reaches 40, while the odd slice 39 is
    // passed over.
    EXPECT_TRUE(target.shadow_mask[foot + 40]);
    EXPECT_FALSE(target.shadow_mask[foot + 39]);
}

TEST(StackBake, LampsShineByNight) {
    BakeTarget target(40, 40);
    struct Case {
        float glow;
        bool shines, has_halo;
    };
    for (const Case c : {Case{0.05F, false, false}, {0.1F, true, false}, {0.2F, true, true}}) {
        StackLight light = plain_light();
        light.glow = c.glow;
        const BakeInfo info = stack_engine::bake_model_sprite(column(1, 1), light, false, 0, 0.5F, 1, false, target);
        EXPECT_EQ(count(target.glow_mask, info), c.shines) << c.glow;
        // This is the outline pixel to the left of the voxel at column 9, row 10; a halo changes
        // it from INK.
        EXPECT_EQ(target.pixels[10 * 18 + 8] != INK, c.has_halo) << c.glow;
    }
}

TEST(StackBake, NoLampShinesThroughARoof) {
    StackModel house(7, 7, 3);
    house.fill_box(3, 3, 0, 4, 4, 1, GREY, 1);
    // The roof reaches 3 voxels beyond the lamp on every side, and slice 1 between them stays
    // empty.
    house.fill_box(0, 0, 2, 7, 7, 3, GREY, 0);
    house.finalize();
    StackLight night = plain_light();
    night.glow = 1;
    BakeTarget target(40, 40);
    const BakeInfo info = stack_engine::bake_model_sprite(house, night, false, 0, 1, 1, false, target);
    EXPECT_EQ(count(target.glow_mask, info), 0);
}

TEST(StackBake, LightsByFacingAndShade) {
    // A flat plate, lit from above: full light, and the addition for tops.
    StackModel plate(3, 3, 1);
    plate.fill_box(0, 0, 0, 3, 3, 1, 0xFF646464, 0);
    plate.finalize();
    // finalize works out the shade itself, so this has to come after it. The plate has 3 * 3 * 1 =
    // 9 voxels.
    plate.shade.assign(9, 1);
    StackLight light = plain_light();
    light.lit_r = 234; // the brightest band adds 22, 20 and 14
    light.lit_g = 236;
    light.lit_b = 242;
    light.top_add_r = 10;
    light.top_add_b = 300;
    BakeTarget target(40, 40);
    const auto middle = [&] {
        const BakeInfo info = stack_engine::bake_model_sprite(plate, light, false, 0, 1, 1, false, target);
        return target.pixels[info.origin_y * info.width + info.origin_x];
    };
    // Red sits in the lowest byte: 100 * (234 + 22) / 256 + 10 = 110, or 0x6E. Green stays at 100,
    // and blue would be 400 but stops at 255.
    EXPECT_EQ(middle(), 0xFFFF646Eu);
    plate.shade.assign(9, 0.52F); // falls to the band of 0.5: no top light, and the red suffers most
    EXPECT_EQ(middle(), 0xFF352F2Du);
}

TEST(StackBake, SurvivesEmptyModels) {
    BakeTarget target(0, 0);
    StackModel empty(0, 0, 0);
    empty.finalize();
    const RotationSet set = stack_engine::bake_rotations(empty, 2, plain_light(), 0.7F, true, false, target);
    ASSERT_EQ(set.frames.size(), 2U);
    EXPECT_EQ(set.frames[1].width, 1U);
    EXPECT_EQ(set.frames[1].indices8, std::vector<uint8_t>{0});
    EXPECT_TRUE(stack_engine::bake_rotations(empty, 0, plain_light(), 0.7F, true, false, target).frames.empty());
}

TEST(StackBake, TurnsTheModelFrameByFrame) {
    // A long bar along x, with its far end marked: it points right, down, left and up.
    StackModel bar(21, 1, 1);
    bar.fill_box(0, 0, 0, 21, 1, 1, GREY, 0);
    bar.set_voxel(20, 0, 0, 0xFF0000FF);
    bar.finalize();
    BakeTarget target(60, 60);
    const RotationSet set = stack_engine::bake_rotations(bar, 4, plain_light(), 1, false, false, target);
    const int ends[4][2] = {{10, 0}, {0, 10}, {-10, 0}, {0, -10}};
    for (size_t i = 0; i < 4; ++i) {
        const BakedSprite& frame = set.frames[i];
        // A negative position turns into a huge unsigned number, so the one comparison below
        // catches both edges of the frame.
        const auto column = static_cast<uint32_t>(frame.origin_x + ends[i][0]);
        const auto row = static_cast<uint32_t>(frame.origin_y + ends[i][1]);
        ASSERT_TRUE(column < frame.width && row < frame.height) << i;
        // The mask keeps green and blue. The mark is pure red, so these stay 0 however strongly it
        // is lit.
        EXPECT_EQ(frame.palette[frame.indices8[row * frame.width + column]] & 0xFFFF00, 0U) << i;
    }
}

TEST(BakedSprite, UsesWideIndicesForManyColours) {
    for (const uint32_t colours : {255U, 256U}) {
        std::vector<uint32_t> pixels(colours);
        std::iota(pixels.begin(), pixels.end(), 0xFF000000);
        const BakedSprite sprite = BakedSprite::from_pixels(colours, 1, 0, 0, pixels);
        // Blank takes a palette entry even when no pixel uses it. 255 colours thus make 256
        // entries, the most a byte can index, and one colour more needs the wide indices.
        EXPECT_EQ(sprite.palette.size(), colours + 1);
        EXPECT_EQ(sprite.indices8.size(), colours == 255 ? 255U : 0U);
        EXPECT_EQ(sprite.indices16.size(), colours == 255 ? 0U : 256U);
    }
}

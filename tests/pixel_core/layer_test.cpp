#include "engine/pixel_core/layer_props.h"

#include <gtest/gtest.h>

#include <array>

namespace {

int count_painted(const CoreLayer& layer) {
    return static_cast<int>(std::ranges::count_if(layer.pixels, [](const GPixel& p) { return p.albedo != 0; }));
}

TEST(CoreLayer, KeepsWhatIsNearerAndNotesWhereItIsPainted) {
    CoreLayer layer(20, 180, 0.5F, 0);
    layer.fill_rect(-3, 270, 6, 40, 0x111111, BevelProfile::Framed, 0, 100, 5, 1, 1);
    EXPECT_EQ(count_painted(layer), 3 * 10);
    EXPECT_EQ(layer.at(2, 270), (GPixel{0xFF111111, 100, 90, -95, 5, 1, 255, 1, 0}));
    EXPECT_EQ(layer.min_layer, 100);
    EXPECT_EQ(layer.row_dirty[269], 0);
    EXPECT_EQ(layer.row_dirty[270], 1);
    layer.fill_rect(0, 270, 1, 1, 0x222222, BevelProfile::Flat, 1, 101, 0, 0, 0);
    EXPECT_EQ(layer.at(0, 270).albedo, 0xFF111111);
    layer.fill_rect(0, 270, 1, 1, 0x333333, BevelProfile::Roof, 1, 100, 0, 0, 0);
    EXPECT_EQ(layer.at(0, 270), (GPixel{0xFF333333, 100, -75, -90, 0, 0, 255, 0, 0}));
    layer.fill_rect(0, 0, 0, 5, 0x333333, BevelProfile::Flat, 1, 0, 0, 0, 0);
    EXPECT_EQ(layer.row_dirty[0], 0);
}

TEST(CoreLayer, LaysARegularBondWithoutJitter) {
    constexpr std::array<int32_t, 1> COURSES = {8};
    constexpr std::array<uint32_t, 1> STONE = {0x808080};
    CoreLayer layer(96, 128, 1, 0);
    layer.fill_masonry(0, 0, 96, 20, COURSES, 16, 0, STONE, 0x101010, 50, 1, 77);
    EXPECT_EQ(count_painted(layer), 96 * 20);
    for (const int32_t top : {0, 8, 16}) {
        int32_t joints = 0;
        int32_t first = -1;
        for (int32_t x = 0; x < 96; ++x) {
            const GPixel& pixel = layer.at(x, top + 3);
            if (pixel.layer != 52 || layer.at(x, top + 2).layer != 52) continue;
            ++joints;
            if (first < 0) first = x;
            EXPECT_EQ((x - first) % 16, 0);
        }
        EXPECT_EQ(joints, 6);
    }
    layer.fill_masonry(0, 100, 96, 20, {}, 16, 0, STONE, 0x101010, 50, 1, 77); // no courses, no wall
    EXPECT_EQ(layer.row_dirty[100], 0);
}

TEST(CoreLayer, GrowsPlantsInsideTheirBounds) {
    constexpr std::array<uint32_t, 3> GREENS = {0x102010, 0x204020, 0x306030};
    CoreLayer layer(200, 128, 1, 0);
    layer.fill_foliage(100, 100, 1, 9, GREENS, 90, 2, 4);
    EXPECT_EQ(count_painted(layer), 0);
    layer.fill_foliage(100, 100, 30, 20, GREENS, 90, 2, 4);
    EXPECT_GT(count_painted(layer), 900);
    EXPECT_EQ(layer.min_layer, 89);

    CoreLayer trunk(200, 128, 1, 0);
    constexpr std::array<BranchPoint, 2> POINTS = {{{100, 250, 8}, {100, 150, 2}}};
    trunk.stroke_branch(POINTS, 1, false, 3);
    const auto width = [&](int32_t y) {
        int32_t columns = 0;
        for (int32_t x = 0; x < 200; ++x) columns += trunk.at(x, y).albedo != 0;
        return columns;
    };
    EXPECT_EQ(width(245), 15);
    EXPECT_EQ(width(155), 5);
    EXPECT_EQ(trunk.at(100, 200).layer, 132);
    EXPECT_LT(trunk.at(95, 240).normal_x, -50); // its sides face away
    EXPECT_GT(trunk.at(105, 240).normal_x, 50);
}

TEST(CoreLayer, HangsRopesAndDarkensWhatIsBehind) {
    CoreLayer layer(100, 128, 1, 0);
    layer.hang_line(0x505050, 60, 0, 10, 40, 90, 40, 12, 0xFF0000, 1);
    EXPECT_EQ(layer.at(10, 40).albedo, 0xFF505050);
    EXPECT_EQ(layer.at(50, 52).albedo, 0xFF505050);

    layer.fill_rect(0, 100, 40, 40, 0x808080, BevelProfile::Flat, 1, 100, 0, 0, 0);
    layer.fill_rect(10, 110, 10, 10, 0x909090, BevelProfile::Flat, 1, 90, 0, 0, 0);
    layer.bake_occlusion(0.8F);
    EXPECT_EQ(layer.at(30, 130).ao, 255);
    EXPECT_EQ(layer.at(15, 115).ao, 255);
    EXPECT_EQ(layer.at(9, 115).ao, 178); // three of eight places around are nearer
}

TEST(CoreLayer, FurnishesTheStreet) {
    CoreLayer layer(100, 128, 1, 0);
    EXPECT_EQ(core_cart::paint_lamp_post(layer, 40, 500, 0), 48);
    EXPECT_EQ(core_cart::paint_lamp_post(layer, 40, 70, 1), 32);
    EXPECT_EQ(layer.row_dirty[29], 0); // however tall, it ends below the top of the screen
    EXPECT_EQ(layer.at(39, 100).albedo, 0xFF242830);

    core_cart::paint_generic_prop(layer, 70, 0x806040, 1, 1);
    EXPECT_EQ(layer.at(64, 205).albedo, 0xFF2A2C34);
    EXPECT_EQ(layer.at(70, 204).albedo, 0);
    core_cart::paint_grass_tuft(layer, 20, 5);
    EXPECT_EQ(layer.at(20, 218).layer, 124);
}

} // namespace

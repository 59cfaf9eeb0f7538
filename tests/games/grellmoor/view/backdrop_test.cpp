#include "games/grellmoor/view/view.h"

#include <gtest/gtest.h>

namespace grellmoor::render {
namespace {

TEST(GrellmoorBackdrop, StandsAsMeasured) {
    const std::vector<CoreLayer> layers = build_backdrop();
    struct Case {
        uint32_t width;
        uint8_t base_layer, min_layer;
        float parallax;
    };
    constexpr std::array<Case, 4> CASES = {
        {{752, 220, 220, 0.12F}, {1488, 180, 176, 0.35F}, {2672, 152, 151, 0.72F}, {3200, 128, 126, 1}}};
    ASSERT_EQ(layers.size(), CASES.size());
    for (size_t i = 0; i < CASES.size(); ++i) {
        EXPECT_EQ(layers[i].width, CASES[i].width);
        EXPECT_EQ(layers[i].base_layer, CASES[i].base_layer);
        EXPECT_EQ(layers[i].min_layer, CASES[i].min_layer);
        EXPECT_EQ(layers[i].parallax, CASES[i].parallax);
        EXPECT_EQ(layers[i].parallax_y, 0);
    }

    const CoreLayer& mountains = layers[0];
    EXPECT_EQ(mountains.at(0, 103), GPixel{});
    EXPECT_EQ(mountains.at(0, 107), (GPixel{.albedo = 0xFF4C6C8A, .layer = 220, .normal_x = -100, .normal_y = -60}));
    EXPECT_EQ(mountains.at(0, 108), (GPixel{.albedo = 0xFF2F4662, .layer = 220, .normal_x = -100, .normal_y = -60}));
    EXPECT_EQ(mountains.at(0, 165), (GPixel{.albedo = 0xFF2F4662, .layer = 220}));
    EXPECT_EQ(mountains.at(0, 166), GPixel{});

    const CoreLayer& hills = layers[1]; // the tower stands before all trees
    EXPECT_EQ(hills.at(804, 128), (GPixel{.albedo = 0xFF58606A, .layer = 176, .normal_x = -120}));
    EXPECT_EQ(hills.at(814, 103), (GPixel{.albedo = 0xFF464C56, .layer = 176, .normal_x = 80}));
    EXPECT_NE(hills.at(815, 103).layer, 176);

    const CoreLayer& ground = layers[3];
    for (int32_t y = 0; y < FRAME_HEIGHT; ++y) {
        for (int32_t x = 0; x < 3200; ++x) {
            const uint8_t layer = ground.at(x, y).layer;
            const bool grass = y >= 193 && y < 196;
            ASSERT_TRUE(grass || layer == (y < 193 ? 255 : y < 205 ? 128 : 134)) << x << ", " << y;
        }
    }
}

TEST(GrellmoorBackdrop, TheSnowThinsOutWhereItEnds) {
    const CoreLayer mountains = std::move(build_backdrop()[0]);
    int32_t before = 0;
    for (int32_t x = 0; x < static_cast<int32_t>(mountains.width); ++x) {
        int32_t depth = 0;
        for (int32_t y = 0; y < 110; ++y) depth += mountains.at(x, y).albedo == 0xFFC4D6E0;
        EXPECT_LE(std::abs(depth - before), 3) << x;
        before = depth;
    }
}

} // namespace
} // namespace grellmoor::render

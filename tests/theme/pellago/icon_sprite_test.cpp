#include "engine/theme/pellago/icon_sprite.h"

#include "engine/render/colour.h"
#include "engine/render/render_context.h"
#include "engine/theme/pellago/kit.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

using namespace theme_pellago;

namespace {

constexpr uint32_t OUTLINE = colour::pixel(22, 20, 24);

std::unique_ptr<RenderContext> scratch() { return std::make_unique<RenderContext>(0.0F, 0.0F, 0.0F); }

} // namespace

TEST(IconSprites, EveryPropFillsItsBox) {
    const auto context = scratch();
    for (int kind = 0; kind <= static_cast<int>(HeroPropKind::Star); ++kind) {
        const IconSprite sprite =
            panorama::render_icon_sprite(*context, static_cast<HeroPropKind>(kind), 3, 0xFF, 40, 30);
        EXPECT_LE(sprite.width, 40) << kind;
        EXPECT_LE(sprite.height, 30) << kind;
        EXPECT_TRUE(sprite.width > 32 || sprite.height > 24) << kind;
        EXPECT_EQ(sprite.at(0, 0), 0U) << kind;
        EXPECT_EQ(kit_scale, 1) << kind;
    }
}

TEST(IconSprites, TheGearIsSquareAndHasAHole) {
    const IconSprite gear = panorama::render_icon_sprite(*scratch(), HeroPropKind::Gear, 0, 0, 50, 32);
    ASSERT_EQ(gear.width, 32);
    ASSERT_EQ(gear.height, 32);
    EXPECT_EQ(gear.at(16, 16), 0U);
    EXPECT_EQ(gear.at(31, 31), 0U);
    EXPECT_EQ(gear.at(31, 16), colour::pixel(32, 38, 61)); // a tooth
    EXPECT_EQ(gear.at(11, 11), colour::pixel(255, 224, 139)); // the lit hub
}

TEST(IconSprites, OnePixelGetsAnOutline) {
    const auto context = scratch();
    const IconSprite sprite = render_model_sprite(
        *context, {}, [](RenderContext& target) { target.plot_point(colour::pixel(200, 0, 0), 0, 0, 0); });
    ASSERT_EQ(sprite.width, 3);
    ASSERT_EQ(sprite.height, 3);
    for (int y = 0; y < 3; ++y) {
        for (int x = 0; x < 3; ++x) {
            if (x == 1 && y == 1) continue;
            EXPECT_EQ(sprite.at(x, y), x == 1 || y == 1 ? OUTLINE : 0U);
        }
    }
    EXPECT_EQ(context->yaw_cos, Camera{}.yaw_cos);
    EXPECT_EQ(context->elev_sin, Camera{}.elev_sin);
}

TEST(IconSprites, FittingStopsWhenTheBoxIsFullOrAfterFourMore) {
    struct Case { const char* what; int width; int renders; float last_scale; };
    for (const Case& c : {Case{"nothing drawn", 1, 1, 1}, Case{"fits", 50, 1, 1}, Case{"small", 34, 2, 1.75F * 0.98F},
                          Case{"too large", 114, 2, 0.5F * 0.98F}, Case{"tiny", 4, 5, 0}}) {
        int renders = 0;
        float scale = 0;
        const IconSprite sprite = fit_sprite(58, 58, [&] {
            ++renders;
            scale = kit_scale;
            const bool grows = c.last_scale != 0;
            const int size = grows && renders > 1 ? 56 : c.width;
            return theme_pack::blank_image(size, size);
        });
        EXPECT_EQ(renders, c.renders) << c.what;
        EXPECT_FLOAT_EQ(scale, c.last_scale != 0 ? c.last_scale : std::pow(2.5F * 0.98F, 4.0F)) << c.what;
        EXPECT_EQ(kit_scale, 1) << c.what;
    }
}

TEST(IconSprites, BlittingDoublesAndClips) {
    IconSprite sprite = theme_pack::blank_image(2, 2);
    sprite.pixels = {1, 0, 0, 2};
    PackImage image = theme_pack::blank_image(4, 4);
    blit_sprite(image, sprite, 2, 2, 2);
    EXPECT_EQ(image.pixels, (std::vector<uint32_t>{1, 1, 0, 0, 1, 1, 0, 0, 0, 0, 2, 2, 0, 0, 2, 2}));
    image = theme_pack::blank_image(3, 2);
    blit_sprite(image, sprite, 0, 0, 1);
    EXPECT_EQ(image.pixels, (std::vector<uint32_t>{2, 0, 0, 0, 0, 0}));
}

#include "engine/theme/pellago/kit.h"

#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/theme/pellago/hero_props.h"
#include "engine/theme/pellago/props.h"
#include "tests/kit/drawn.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace theme_pellago;

namespace {

constexpr uint32_t RED = colour::rgb(214, 46, 50);

Drawn draw_parts(std::initializer_list<KitPart> parts) {
    Drawn drawn;
    draw_kit_parts(*drawn.context, parts);
    return drawn;
}

Drawn draw_prop(HeroPropKind kind, uint8_t variant) {
    Drawn drawn;
    draw_hero_prop(*drawn.context, kind, variant, RED);
    return drawn;
}

} // namespace

TEST(ThemeKit, ABoxHasThreePlainFaces) {
    const Drawn drawn = draw_parts({box(RED, {-2, -2, 0}, {2, 2, 3})});
    const Ramp ramp = shade_ramp(RED);
    const RenderContext& context = *drawn.context;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (context.frame_depth.at(x, y) < EMPTY_BELOW) continue;
            EXPECT_EQ(context.frame_tags.at(x, y), colour::pixel(111, 8, 26));
            // The darkest shade is sprinkled evenly over the side.
            if (context.frame_colour.at(x, y) == ramp[0]) { EXPECT_EQ(math::BAYER[y & 3][x & 3], 0); }
        }
    }
    for (const DrawnPixel& pixel : drawn_pixels(context)) {
        if (pixel.world.z > 2.9F && pixel.world.x < 1.8F && pixel.world.y < 1.8F) { EXPECT_EQ(pixel.colour, ramp[3]); }
        if (pixel.world.z < 2.7F && pixel.world.x < 1.8F) { EXPECT_EQ(pixel.colour, ramp[2]); }
        if (pixel.world.z < 2.7F && pixel.world.y < 1.8F) {
            EXPECT_TRUE(pixel.colour == ramp[1] || pixel.colour == ramp[0]);
        }
    }
    EXPECT_GT(drawn.pixels_of(ramp[0]), 0);
}

TEST(ThemeKit, TheFirstOfEqualPartsStays) {
    const Drawn once = draw_parts({box(RED, {0, 0, 0}, {1, 1, 1})});
    const Drawn covered =
        draw_parts({box(RED, {0, 0, 0}, {1, 1, 1}), box(colour::rgb(0, 0, 200), {0, 0, 0}, {1, 1, 1})});
    EXPECT_TRUE(covered.looks_like(once));
}

TEST(ThemeKit, InvertedBoxesKeepTheFacesThatHaveAnExtent) {
    const Drawn side = draw_parts({box(RED, {1, 0, 0}, {0, 1, 1})});
    const Ramp ramp = shade_ramp(RED);
    EXPECT_GT(side.pixels(), 0);
    EXPECT_EQ(side.pixels(), side.pixels_of(ramp[1]) + side.pixels_of(ramp[0]));
    EXPECT_TRUE(draw_parts({box(RED, {1, 1, 1}, {0, 0, 0})}).empty());
}

TEST(ThemeKit, TheScaleEnlargesEveryPartFromTheOrigin) {
    const Drawn large = draw_parts({box(RED, {0, 0, 0}, {2, 2, 2}), ball(RED, {-4, 0, 2}, 1, BallFinish::Gloss),
                                    chain(RED, {4, -4, 0}, 1, {4, -4, 6}, 0.5F)});
    kit_scale = 2;
    const Drawn scaled = draw_parts({box(RED, {0, 0, 0}, {1, 1, 1}), ball(RED, {-2, 0, 1}, 0.5F, BallFinish::Gloss),
                                     chain(RED, {2, -2, 0}, 0.5F, {2, -2, 3}, 0.25F)});
    kit_scale = 1;
    EXPECT_TRUE(scaled.looks_like(large));
}

TEST(HeroProps, TheBatteryShowsItsCharge) {
    const uint32_t red = colour::pixel(222, 60, 66); // the tops of the sleeves
    const uint32_t green = colour::pixel(90, 210, 110);
    const Drawn empty = draw_prop(HeroPropKind::Battery, 0);
    EXPECT_EQ(empty.pixels_of(red) + empty.pixels_of(green), 0);
    EXPECT_GT(draw_prop(HeroPropKind::Battery, 1).pixels_of(red), 0);
    int64_t less = 0;
    for (const uint8_t charge : {2, 3, 4}) {
        const int64_t more = draw_prop(HeroPropKind::Battery, charge).pixels_of(green);
        EXPECT_GT(more, less);
        less = more;
    }
    EXPECT_TRUE(draw_prop(HeroPropKind::Battery, 200).looks_like(draw_prop(HeroPropKind::Battery, 4)));
}

TEST(ThemeProps, TreesEndTheInkInForce) {
    constexpr uint32_t INK = 0xFF102030;
    constexpr uint32_t BARK_INK = 0x5B261C2B;
    for (const uint32_t ink : {INK_FROM_PIXEL, INK}) {
        Drawn leafy;
        leafy.context->ink_tag = ink;
        draw_leafy_tree(*leafy.context, {1, 2, 3}, 0, 0, 1, 5);
        Drawn conifer;
        conifer.context->ink_tag = ink;
        draw_conifer(*conifer.context, RED, {}, 0, 0, 1);
        EXPECT_TRUE(leafy.has_tag(ink == INK ? INK : BARK_INK)); // the conifer's trunk is hidden
        for (const Drawn* tree : {&leafy, &conifer}) {
            EXPECT_TRUE(tree->has_tag(INK_NEVER));
            EXPECT_EQ(tree->context->ink_tag, INK_FROM_PIXEL);
        }
    }
}

TEST(ThemeProps, ATowerBlockIsBandedEveryHalfUnit) {
    constexpr uint32_t STONE = colour::rgb(200, 200, 200);
    Drawn tower;
    draw_tower_block(*tower.context, STONE, 0, 0, 3, 2);
    const uint32_t light = shade_ramp(STONE)[2];
    const uint32_t dark = shade_ramp(colour::rgb(176, 176, 176))[2];
    int seen = 0;
    for (const DrawnPixel& pixel : drawn_pixels(*tower.context)) {
        const Vec3 at = pixel.world;
        if (at.x > 1.8F || at.y < 1.7F || at.y > 1.9F || at.z < 0.8F || at.z > 1.8F) continue; // the shaft's front
        if (std::abs(at.z - 1.14F) < 0.15F || std::abs(at.z - 1.64F) < 0.15F) continue; // between two floors
        EXPECT_EQ(pixel.colour, at.z > 1.14F && at.z < 1.64F ? dark : light) << at.z;
        ++seen;
    }
    EXPECT_GT(seen, 50);
}

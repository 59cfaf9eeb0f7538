#include "engine/cart/sky_orchard/overlays.h"

#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/cart/view/view.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace {

using sky_orchard::SPLASH;
constexpr float LEVEL = -0.78F;

void draw_lake(RenderContext& context, float time) {
    draw_water_points(context, sky_orchard::waterfall_points(), true, sky_orchard::LAKE, LEVEL, time);
}

std::set<uint32_t> tags_of_drawn(const RenderContext& context) {
    std::set<uint32_t> tags;
    for (size_t i = 0; i < FRAME_PIXELS; ++i) {
        if (context.frame_depth[i] > EMPTY_BELOW) tags.insert(context.frame_tags[i]);
    }
    return tags;
}

} // namespace

TEST(SkyOrchardOverlays, ABoxCountsAsSeenUpToTheMargin) {
    const sky_orchard::Area unit = {0, 1, 0, 1}; // 7.1 pixels to each side of the centre, 8.7 above and 7.1 below
    struct Case {
        float x, y;
        bool seen;
    };
    for (const auto& [x, y, seen] : {Case{180, 140, true}, Case{-16, 140, true}, Case{-18, 140, false},
                                     Case{376, 140, true}, Case{378, 140, false}, Case{180, -16, true},
                                     Case{180, -18, false}, Case{180, 298, true}, Case{180, 300, false}}) {
        Camera camera;
        camera.centre_x = x;
        camera.centre_y = y;
        EXPECT_EQ(box_on_screen(camera, unit, 0, 1, 10), seen) << x << " " << y;
    }
}

TEST(SkyOrchardOverlays, WhoWalksOverTheBridgeHasAShadowThere) {
    RenderContext context(0, 0, 0);
    sky_orchard::draw_set_piece(context, 0);
    context.cover_depth = context.frame_depth;
    const GroundScope ground(context, sky_orchard::ground_height(-6, 3.4F));
    context.cast_shadow_blob(1, -6, 3.4F, 0, 0.5F, 0);
    const Canvas before = context.frame_colour;
    context.apply_static_shadows();
    const Projected feet = context.project(-6, 3.4F, context.ground_height);
    const int x = num::to_i32(feet.x), y = num::to_i32(feet.y);
    EXPECT_LT(colour::green(context.frame_colour.at(x, y)), colour::green(before.at(x, y)));
}

TEST(SkyOrchardOverlays, WaterLiesBehindWhatIsNearerAndFoamsUnderTheFall) {
    RenderContext context(0, 0, 0);
    context.ink_tag = 5;
    const Projected splash = context.project(SPLASH.x + 0.5F, SPLASH.y + 0.5F, LEVEL);
    const Projected hidden = context.project(-6, 5, LEVEL);
    const auto pixel_of = [](Projected at) {
        return static_cast<size_t>(num::to_i32(at.y) * FRAME_WIDTH + num::to_i32(at.x));
    };
    context.frame_depth[pixel_of(hidden)] = hidden.depth + 1;
    for (const float time : {0.0F, 1.3F, 2.9F}) {
        context.frame_depth[pixel_of(splash)] = EMPTY_DEPTH;
        draw_lake(context, time);
        EXPECT_EQ(context.frame_colour[pixel_of(splash)], colour::pixel(242, 254, 255)) << time;
    }
    EXPECT_NEAR(context.frame_depth[pixel_of(splash)], splash.depth, 0.1F);
    EXPECT_EQ(context.frame_tags[pixel_of(splash)], 5U);
    EXPECT_EQ(context.frame_colour[pixel_of(hidden)], 0xFFFFFFFF);
    EXPECT_EQ(context.frame_tags[pixel_of(hidden)], 0U);
}

TEST(SkyOrchardOverlays, TheLakeIsCoveredWithWater) {
    EXPECT_NEAR(static_cast<double>(sky_orchard::waterfall_points().size()), 18500, 500);
}

TEST(SkyOrchardOverlays, NoiseDoesNotDependOnWhatWasAskedBefore) {
    const auto sample = [](int i) {
        return sky_orchard::water_cell_noise(0.73F * static_cast<float>(i) - 40, 31 - 0.41F * static_cast<float>(i));
    };
    std::vector<float> forward;
    for (int i = 0; i < 200; ++i) forward.push_back(sample(i));
    for (int i = 199; i >= 0; --i) EXPECT_EQ(sample(i), forward[static_cast<size_t>(i)]) << i;
}

TEST(SkyOrchardSetPiece, OnlyTheBridgeIsOutlinedUnlessTheCallerSetsATag) {
    RenderContext context(0, 0, 0);
    sky_orchard::draw_set_piece(context, 3);
    EXPECT_EQ(tags_of_drawn(context),
              (std::set<uint32_t>{INK_NEVER, kit::tinted_ink_tag(colour::rgb(164, 108, 64), 0xA9)}));
    EXPECT_EQ(context.ink_tag, INK_FROM_PIXEL);

    RenderContext tagged(0, 0, 0);
    tagged.ink_tag = 0x12345678;
    sky_orchard::draw_set_piece(tagged, 3);
    EXPECT_EQ(tags_of_drawn(tagged), std::set<uint32_t>{0x12345678});
    EXPECT_EQ(tagged.ink_tag, 0x12345678U);
}

TEST(SkyOrchardSetPiece, TwoThreadsPaintTheSamePicture) {
    RenderContext first(0, 0, 0);
    RenderContext second(0, 0, 0);
    std::thread other([&] { sky_orchard::draw_set_piece(second, 8); });
    sky_orchard::draw_set_piece(first, 8);
    other.join();
    EXPECT_EQ(first.frame_colour, second.frame_colour);
}

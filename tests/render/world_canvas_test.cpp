#include "engine/render/world_canvas.h"

#include "engine/render/load_progress.h"
#include "tests/render/painted_world.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

namespace {

constexpr int WIDTH = 848;
constexpr int HEIGHT = 640;

WorldCanvas painted_canvas(RenderContext& context, bool two_threads = true) {
    WorldCanvas canvas(WIDTH, HEIGHT);
    world_canvas::render_tiles(canvas, context, painted_world::paint, two_threads);
    return canvas;
}

int shaded_pixels(const RenderContext& context) {
    return static_cast<int>(FRAME_PIXELS - std::ranges::count(context.shadow_mask, 0));
}

} // namespace

TEST(WorldCanvas, AWindowEqualsTheWorldPaintedDirectly) {
    RenderContext context = painted_world::camera();
    const WorldCanvas canvas = painted_canvas(context);
    for (const WorldPixel scroll : {WorldPixel{0, 0}, {150, 111}, {300, 240}, {488, 360}}) {
        const WorldPixel window = context.show_world_window(canvas, scroll[0], scroll[1]);
        EXPECT_EQ(window, scroll);
        RenderContext direct = painted_world::painted_directly(WIDTH, HEIGHT, window);
        direct.frame_depth = direct.static_depth;
        EXPECT_EQ(painted_world::difference(context, direct), "");
        EXPECT_EQ(context.centre_x, direct.centre_x);
        EXPECT_EQ(context.centre_y, direct.centre_y);

        // Grass and leaves, also those that stand on a seam. At the sides some reach in from outside.
        world_canvas::draw_overlays(canvas, context, window, 1.7F);
        direct.draw_glints(1.7F);
        direct.draw_animated_sprites(1.7F);
        EXPECT_EQ(painted_world::difference(context, direct, 12), "");
    }
    context.frame_tags.fill(0xFF123456); // of something that was drawn before
    EXPECT_EQ(context.show_world_window(canvas, -50, 10000), (WorldPixel{0, 360}));
    EXPECT_EQ(std::ranges::count(context.frame_tags, INK_FROM_PIXEL), ptrdiff_t{FRAME_PIXELS});
}

TEST(WorldCanvas, FollowsTheSettingsWithoutPainting) {
    struct Look {
        uint32_t clear_colour;
        uint8_t ink_pct;
        uint8_t ink_tone;
    };
    RenderContext context = painted_world::camera();
    WorldCanvas canvas = painted_canvas(context);
    for (const Look look : {Look{0xFF302010, 70, 0}, {0xFF302010, 100, 2}, {0xFFFFFFFF, 0, 2}}) {
        context.clear_colour = look.clear_colour;
        const ScopedSetting ink(RENDER_SETTINGS.ink_pct, look.ink_pct);
        const ScopedSetting tone(RENDER_SETTINGS.ink_tone, look.ink_tone);
        canvas.refresh_style(look.clear_colour);
        const WorldCanvas anew = painted_canvas(context);
        EXPECT_EQ(canvas.uninked_colour, anew.uninked_colour);
        EXPECT_EQ(canvas.style_code, anew.style_code);
        // A canvas has no neighbourhood to ink its outermost pixels after.
        for (const WorldPixel scroll : {WorldPixel{0, 0}, {488, 360}}) {
            RenderContext fresh = context;
            fresh.show_world_window(anew, scroll[0], scroll[1]);
            context.show_world_window(canvas, scroll[0], scroll[1]);
            EXPECT_EQ(painted_world::difference(context, fresh), "");
        }
    }
}

TEST(WorldCanvas, OneLeafClusterInSixCastsAShadow) {
    struct Case {
        int seed;
        float shadow_radius;
        int16_t x;
        bool shadow;
    };
    for (const Case& c : {Case{12, 1, 180, true}, {4, 1, 180, false}, {3, 1, 180, false}, {12, 0, 180, false},
                          {12, 1, 374, false}}) {
        RenderContext context = painted_world::camera();
        const std::vector<AnimatedSprite> sprites{{{{5, 0xFF00FF00, c.x, 140}}, 0, 0, 0, c.seed, c.shadow_radius}};
        world_tiles::draw_sprites(sprites, context, {0, 0}, 0);
        EXPECT_EQ(shaded_pixels(context) > 0, c.shadow) << c.seed << " " << c.x;
    }
}

TEST(WorldCanvas, BladesReachIntoTheWindowAndNeverOverThings) {
    RenderContext context = painted_world::camera();
    context.frame_depth.fill(0);
    context.ground_depth.fill(0);
    WorldCanvas canvas(400, 300);
    const float leaning_right = 1.2F; // the phase
    canvas.glints = {{9, 60, 60 * 400 + 9, 2, 0, leaning_right, 0xFF123456}};
    for (const float depth : {1.0F, 0.0F}) {
        context.frame_depth.at(0, 48) = depth;
        world_canvas::draw_overlays(canvas, context, {10, 10}, 0);
        EXPECT_EQ(context.frame_colour.at(0, 48) == 0xFF123456, depth == 0);
    }
}

TEST(LoadProgress, ReportsEveryTileAndNeverWaits) {
    std::vector<float> reports;
    install_load_progress_hook([&](float done) {
        reports.push_back(done);
        std::jthread([] { report_load_progress(0.5F); }); // dropped: this one is still being shown
    });
    RenderContext context = painted_world::camera();
    WorldCanvas canvas(400, 500);
    world_canvas::render_tiles(canvas, context, [](RenderContext&) {}, true);
    report_load_progress(1.5F);
    install_load_progress_hook({});
    report_load_progress(0.5F);
    EXPECT_EQ(reports, (std::vector<float>{0, 1.0F / 6, 2.0F / 6, 3.0F / 6, 4.0F / 6, 5.0F / 6, 1, 1}));
}

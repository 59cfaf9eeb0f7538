#include "engine/render/colour.h"
#include "engine/render/ground_trace.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr uint32_t GREY = colour::pixel(100, 100, 100);

// Level grass everywhere.
struct Meadow : RenderContext {
    Meadow() : RenderContext(0, 1.05F, -0.32F) {
        frame_colour.fill(GREY);
        frame_depth.fill(1);
        ground_depth.fill(1);
        receiver_mask.fill(1);
        material_ids.fill(MATERIAL_GRASS);
    }
    size_t changed_pixels() const { return FRAME_PIXELS - static_cast<size_t>(std::ranges::count(frame_colour, GREY)); }
};

} // namespace

TEST(GrassBlades, GrowOnGrassOnly) {
    Meadow context;
    context.scatter_glints();
    const size_t all = context.glints.size();
    EXPECT_GT(all, FRAME_PIXELS * 15 / 100);
    EXPECT_LT(all, FRAME_PIXELS * 18 / 100);
    EXPECT_EQ(std::ranges::min(context.glints, {}, &Glint::y).y, 3);
    std::ranges::fill_n(context.material_ids.begin(), FRAME_PIXELS / 2, 1);
    context.scatter_glints();
    EXPECT_LT(context.glints.size(), all * 52 / 100);
    for (const Glint& blade : context.glints) {
        ASSERT_EQ(context.material_ids.at(blade.x, blade.y), MATERIAL_GRASS);
        ASSERT_EQ(blade.pixel, blade.y * FRAME_WIDTH + blade.x);
        ASSERT_TRUE(blade.length >= 1 && blade.length <= 3);
    }
}

TEST(GrassBlades, LeanWithTheWindAndStayBehindThings) {
    Meadow context;
    context.wind = 0; // a steady lean of -0.76 pixels at full height
    const int root = 100 * FRAME_WIDTH + 100;
    context.glints = {{100, 100, root, 3, 0, 0, 0xFF54C8F0}};
    context.draw_glints(5);
    EXPECT_EQ(context.frame_colour.at(100, 100), GREY);
    EXPECT_EQ(context.frame_colour.at(100, 99), BLADE_RAMP_LIT[1]);
    EXPECT_EQ(context.frame_colour.at(99, 98), BLADE_RAMP_LIT[2]);
    EXPECT_EQ(context.frame_colour.at(99, 97), 0xFF54C8F0);
    EXPECT_EQ(context.changed_pixels(), 3U);

    context.frame_colour.fill(GREY);
    context.baked_shadow_mask.at(100, 100) = 1;
    context.material_ids.at(100, 99) = 5;
    context.frame_depth.at(99, 97) = 2;
    context.draw_glints(5);
    EXPECT_EQ(context.frame_colour.at(99, 98), BLADE_RAMP_SHADED[2]);
    EXPECT_EQ(context.changed_pixels(), 1U);
}

TEST(GrassBlades, FollowTwoWaves) {
    Meadow context;
    const int root = 100 * FRAME_WIDTH + 100;
    for (int i = 0; i < 3000; ++i) {
        const float phase = static_cast<float>(i % 97);
        const float time = static_cast<float>(i) * 2.4F; // two hours
        context.wind = std::array{1.0F, 1.3F, 1.8F}[static_cast<size_t>(i % 3)];
        const float wave = std::sin(0.8F * time + phase) + 0.5F * std::sin(2.1F * time + 2.3F * phase);
        const float lean = 0.95F * (context.wind * wave + (context.wind - 1) * 0.8F);
        if (std::abs(std::abs(lean - std::trunc(lean)) - 0.5F) < 1e-3F) continue; // may round either way
        context.glints = {{100, 100, root, 3, 0, phase, 0xFF54C8F0}};
        context.draw_glints(time);
        uint32_t& tip = context.frame_colour.at(100 + static_cast<int>(std::round(lean)), 97);
        ASSERT_EQ(tip, 0xFF54C8F0) << time << " " << phase;
        tip = GREY;
    }
}

TEST(Foliage, IsCapturedAndDrawnAnew) {
    Meadow context;
    context.frame_depth.fill(EMPTY_DEPTH);
    const std::array<uint32_t, 3> greens = {0x102030, 0x203040, 0x304050};
    context.draw_foliage(40, 7, greens, 1, -1, 1);
    EXPECT_EQ(context.changed_pixels(), 0U);
    EXPECT_FALSE(context.capture);
    ASSERT_EQ(context.sprites.size(), 40U);
    EXPECT_EQ(context.sprites[0].seed, 7);
    EXPECT_TRUE(std::ranges::none_of(context.sprites, [](const auto& sprite) { return sprite.fragments.empty(); }));

    context.draw_animated_sprites(0.5F);
    const size_t drawn = context.changed_pixels();
    EXPECT_GT(drawn, 500U);
    EXPECT_EQ(static_cast<size_t>(std::ranges::count(context.frame_tags, INK_NEVER)), drawn);
    EXPECT_GT(std::ranges::count(context.shadow_mask, 1), 50);

    std::erase_if(context.sprites, [](const AnimatedSprite& sprite) { return sprite.seed % 2 == 0; });
    context.shadow_mask.fill(0);
    context.draw_animated_sprites(0.5F);
    EXPECT_EQ(std::ranges::count(context.shadow_mask, 1), 0);
}

// The cores part the picture where half of the leaves lie, which is another row for every cluster alone.
TEST(Foliage, LooksTheSameWhereverTheCoresPartIt) {
    Meadow whole;
    whole.draw_foliage(200, 7, {0x102030, 0x203040, 0x304050}, 1, -1, 1.4F);
    Meadow single;
    const std::vector<AnimatedSprite> sprites = whole.sprites;
    for (const AnimatedSprite& sprite : sprites) {
        single.sprites = {sprite};
        single.draw_animated_sprites(0.5F);
    }
    whole.draw_animated_sprites(0.5F);
    EXPECT_GT(whole.changed_pixels(), 500U);
    EXPECT_EQ(single.frame_colour, whole.frame_colour);
    EXPECT_EQ(single.frame_depth, whole.frame_depth);
    EXPECT_EQ(single.shadow_mask, whole.shadow_mask);
}

TEST(ArrowMarker, BobsUnlessFrozen) {
    constexpr uint32_t FILL = 0xFF0AD6FF;
    struct Case {
        bool frozen;
        float time;
        int lift;
    };
    for (const Case& c : {Case{false, 0.3F, 0}, Case{false, 0.4F, 2}, Case{true, 0.4F, 0}}) {
        Meadow context;
        context.freeze_motion = c.frozen;
        context.draw_arrow_marker(100.4F, 60.4F, c.time);
        EXPECT_EQ(context.frame_colour.at(100, 59 - c.lift), 0xFF191B1C); // the tip
        EXPECT_EQ(context.frame_colour.at(100, 58 - c.lift), FILL);
        EXPECT_EQ(context.frame_colour.at(100, 60 - c.lift), 0xFFFFFFFF); // the halo around it
        EXPECT_EQ(std::ranges::count(context.frame_colour, FILL), 48);
    }
    Meadow context;
    for (const float x : {0.0F, 359.0F, -1e30F, 1e30F}) context.draw_arrow_marker(x, 2 * x, 0);
    EXPECT_NE(context.frame_colour.at(0, 0), GREY);
}

TEST(GlowPool, WarmsBareGroundInACircle) {
    for (const auto& [perspective, zoom] : {std::pair{0.0F, 10.0F}, {30.0F, 10.0F}, {0.0F, 24.0F}, {0.0F, 4.0F}}) {
        Meadow context;
        context.perspective = perspective;
        context.zoom = zoom;
        const Projected centre = context.project(3, 2, 0);
        const int x = static_cast<int>(centre.x);
        const int y = static_cast<int>(centre.y);
        context.receiver_mask.at(x + 1, y) = 0;
        context.frame_depth.at(x + 2, y) = 1.3F;
        context.draw_glow_pool(3, 2, 2);
        const uint32_t lit = context.frame_colour.at(x, y);
        EXPECT_TRUE(colour::red(lit) >= 178 && colour::red(lit) <= 188) << colour::red(lit);
        EXPECT_TRUE(colour::blue(lit) >= 99 && colour::blue(lit) <= 100) << colour::blue(lit);
        EXPECT_EQ(context.frame_colour.at(x + 1, y), GREY);
        EXPECT_EQ(context.frame_colour.at(x + 2, y), GREY);
        const double area = 3.14 * 2 * zoom * zoom; // of the pool on the screen
        const double nearer = perspective > 0 ? 30 / (30 - centre.depth) : 1; // larger, and seen more from above
        EXPECT_NEAR(static_cast<double>(context.changed_pixels()), area * nearer * nearer * nearer, area * 0.06);
    }
}

TEST(GroundRow, UndoesTheProjection) {
    for (const float perspective : {0.0F, 25.0F}) {
        RenderContext context(12, 0, 0);
        context.perspective = perspective;
        context.zoom = 13;
        for (const auto& [x, y] : {std::pair{0, 0}, {200, 150}, {359, 279}}) {
            const Vec2 ground = GroundRow(context, y).at(x);
            const Projected back = context.project(ground.x, ground.y, 0);
            EXPECT_NEAR(back.x, static_cast<float>(x) + 0.5F, 0.01);
            EXPECT_NEAR(back.y, static_cast<float>(y) + 0.5F, 0.01);
        }
    }
}

TEST(OverheadBubble, ShowsAFigureOnlyThroughWhatHidesIt) {
    const uint32_t yellow = colour::rgb(255, 224, 96);
    Meadow context;
    const Projected foot = context.project(0, 0, 0);
    const Projected head = context.project(0, 0, 1.4F);
    context.frame_depth.fill(9); // whatever the figure looks like
    for (int i = 0; i <= 16; ++i) { // the wall at its back
        const float part = static_cast<float>(i) / (foot.y - head.y);
        const float depth = foot.depth + part * (head.depth - foot.depth);
        std::fill_n(&context.cover_depth.at(0, static_cast<int>(std::round(foot.y)) - i), FRAME_WIDTH, depth);
    }
    context.draw_overhead_bubble(0, 0, 0, 6, 16, yellow);
    EXPECT_EQ(context.changed_pixels(), 0U);

    for (int y = 0; y < 135; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) context.frame_depth.at(x, y) = context.cover_depth.at(x, y) = 9;
    }
    context.frame_depth.at(174, 132) = 10; // a part of the figure that isn't hidden
    context.draw_overhead_bubble(0, 0, 0, 6, 16, yellow); // 12 by 16 pixels around (180, 132)
    EXPECT_EQ(context.frame_colour.at(180, 132), colour::pixel(143, 134, 98));
    EXPECT_EQ(context.frame_colour.at(181, 132), GREY);
    EXPECT_EQ(context.frame_colour.at(186, 132), colour::pixel(208, 187, 97));
    EXPECT_EQ(context.frame_colour.at(187, 132), GREY);
    EXPECT_EQ(context.frame_colour.at(174, 132), GREY);
    EXPECT_EQ(context.frame_colour.at(180, 124), colour::pixel(208, 187, 97));
    EXPECT_EQ(context.frame_colour.at(180, 138), GREY); // nothing in front there
}

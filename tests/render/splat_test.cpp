#include "engine/render/ball_batch.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace {

constexpr uint32_t RED = colour::rgb(200, 100, 50);

size_t drawn_pixels(const RenderContext& context) {
    return static_cast<size_t>(std::ranges::count_if(context.frame_depth, [](float d) { return d > EMPTY_BELOW; }));
}

std::set<uint32_t> drawn_colours(const RenderContext& context) {
    std::set<uint32_t> colours;
    for (size_t i = 0; i < FRAME_PIXELS; ++i) {
        if (context.frame_depth[i] > EMPTY_BELOW) colours.insert(context.frame_colour[i]);
    }
    return colours;
}

std::shared_ptr<SkinTexture> striped_skin() {
    auto skin = std::make_shared<SkinTexture>();
    for (int i = 0; i < 1024; ++i) skin->texels.push_back(static_cast<uint8_t>(i / 32 < 16 ? 0 : 1)); // upper, lower
    skin->palette = {{10, 11, 12, 13, 14}, {20, 21, 22, 23, 24}};
    return skin;
}

} // namespace

TEST(Splat, TruncatesTowardTheFrameAndKeepsTheFirstOfEquals) {
    RenderContext context(0, 0, 0);
    context.ink_tag = 7;
    context.centre_x = -0.5F;
    context.plot_point(1, 0, 0, 0);
    EXPECT_EQ(context.frame_colour.at(0, 140), 1U);
    EXPECT_EQ(context.frame_tags.at(0, 140), 7U);
    context.plot_point(2, 0, 0, 0); // just as near
    EXPECT_EQ(context.frame_colour.at(0, 140), 1U);
    context.centre_x = -1;
    context.plot_point(3, 1, 1, 0); // nearer, but outside
    context.plot_point(3, NAN, 0, 0);
    EXPECT_EQ(drawn_pixels(context), 1U);
}

TEST(Splat, DrawsTheFacesOfABoxThatAreNotEmpty) {
    const struct {
        float x0, z0;
        std::set<uint8_t> lights; // the lightest shade of each face is told by its light
    } cases[] = {{-1, 0, {3, 2, 1}}, {2, 0, {1}}, {-1, 3, {3}}};
    const ScopedSetting dither(RENDER_SETTINGS.dither_pct, 0);
    const ScopedSetting weathering(RENDER_SETTINGS.weathering_pct, 0); // a grain too weak to reach another shade
    const Ramp ramp = shade_ramp(RED);
    for (const auto& [x0, z0, lights] : cases) {
        RenderContext context(0, 0, 0);
        context.material_ids.fill(5);
        context.draw_box(RED, x0, -1, z0, 1, 1, 2, 0);
        std::set<uint32_t> expected;
        for (const uint8_t light : lights) expected.insert(ramp[light]);
        EXPECT_EQ(drawn_colours(context), expected) << x0 << ", " << z0;
        for (size_t i = 0; i < FRAME_PIXELS; ++i) {
            ASSERT_EQ(context.material_ids[i], context.frame_depth[i] > EMPTY_BELOW ? 0 : 5);
        }
        const Canvas before = context.frame_colour;
        context.draw_box(RED, x0, -1, z0, 1, 1, 2, 77);
        EXPECT_EQ(context.frame_colour, before);
    }
}

TEST(Splat, FinishesBalls) {
    const Ramp ramp = shade_ramp(RED);
    const struct {
        BallFinish finish;
        bool darkest, highlight;
    } cases[] = {{BallFinish::Matte, true, false},
                 {BallFinish::Grain, true, false},
                 {BallFinish::Solid, false, false},
                 {BallFinish::Gloss, true, true},
                 {static_cast<BallFinish>(9), true, false}};
    for (const auto& [finish, darkest, highlight] : cases) {
        RenderContext context(0, 0, 0);
        context.draw_ball(RED, finish, 0, 0, 0, 5);
        EXPECT_EQ(drawn_colours(context).contains(ramp[0]), darkest) << static_cast<int>(finish);
        EXPECT_EQ(drawn_colours(context).contains(0xFFE8FAFF), highlight) << static_cast<int>(finish);
    }
    RenderContext context(0, 0, 0);
    context.draw_ball(RED, BallFinish::Matte, 0, 0, 3, 0); // still covers its pixel
    EXPECT_GT(drawn_pixels(context), 0U);
    EXPECT_EQ(*std::ranges::max_element(context.frame_depth), 1.5F);
}

TEST(Splat, CapturesBallsBehindWhatIsDrawn) {
    RenderContext context(0, 0, 0);
    for (int y = 0; y < FRAME_HEIGHT; ++y) std::fill_n(&context.frame_depth.at(0, y), 180, 100.0F);
    const Layer<float> before = context.frame_depth;
    context.capture.emplace();
    context.draw_ball(RED, BallFinish::Gloss, 0, 0, 0, 1);
    EXPECT_EQ(context.frame_depth, before);
    ASSERT_FALSE(context.capture->empty());
    for (const Fragment& fragment : *context.capture) EXPECT_GE(fragment.x, 180);
}

TEST(Splat, DrawsBallsTheSameAloneAndInABatch) {
    const auto draw = [](RenderContext& context) {
        for (int i = 0; i < 5000; ++i) { // more than wait at once
            const auto place = [i](int salt) { return 24 * math::hash_pixel(i, salt) - 12; };
            context.ink_tag = static_cast<uint32_t>(i);
            context.draw_ball(RED + static_cast<uint32_t>(i % 9), static_cast<BallFinish>(i % 4), place(0), place(1),
                              place(2), 0.05F * static_cast<float>(i % 20));
        }
    };
    RenderContext alone(0, 0, 0);
    draw(alone);
    RenderContext batch(0, 0, 0);
    {
        const BallBatch balls(batch);
        draw(batch);
    }
    EXPECT_GT(drawn_pixels(alone), 10000U);
    EXPECT_EQ(batch.frame_colour, alone.frame_colour);
    EXPECT_EQ(batch.frame_depth, alone.frame_depth);
    EXPECT_EQ(batch.frame_tags, alone.frame_tags);
}

TEST(Splat, ShadesWhatOthersLeftOfTheGround) {
    const auto cast = [](RenderContext& context) { context.cast_shadow_blob(1, 0, 0, 0, 3, 0.4F); };
    RenderContext context(0, 0, 0);
    cast(context);
    const Layer<uint8_t> whole = context.shadow_mask;
    EXPECT_GT(std::ranges::count(whole, 1), 500);
    for (size_t i = 0; i < whole.size(); i += 7) context.shadow_mask[i] = 0;
    EXPECT_NE(context.shadow_mask, whole);
    cast(context);
    EXPECT_EQ(context.shadow_mask, whole);
}

TEST(Splat, DressesWhatHasTheColourOfTheSkin) {
    for (const SkinWrap wrap : {SkinWrap::Flat, SkinWrap::Sphere}) {
        RenderContext context(0, 0, 0);
        context.bind_skin(striped_skin(), RED, {0, 0, 0}, 2, 0.3F, wrap);
        context.draw_ball(RED | 0xFF000000, BallFinish::Matte, 0, 0, 0, 2);
        EXPECT_EQ(context.frame_colour.at(180, 125) / 10, 1U);
        EXPECT_EQ(context.frame_colour.at(180, 155) / 10, 2U);
        context.draw_ball(RED + 1, BallFinish::Solid, 0, 0, 3, 2);
        EXPECT_EQ(context.frame_colour.at(180, 114) >> 24, 0xFFU);
    }
    RenderContext context(0, 0, 0);
    context.bind_skin(striped_skin(), RED, {0, 0, 0}, 2);
    context.draw_skinned_box(RED, -1, -1, 0, 1, 1, 2);
    EXPECT_EQ(drawn_colours(context), (std::set<uint32_t>{13, 23, 11, 21, 12, 22}));
    context.clear();
    context.draw_skinned_box(RED + 1, 0, 0, 0, 0, 1, 1); // flat: its edges along x are lines
    const Ramp plain = shade_ramp(RED + 1);
    EXPECT_EQ(drawn_colours(context), (std::set<uint32_t>{plain[1], plain[2], plain[3]}));
}

TEST(Splat, DrawsOnlyTheCapOfALatheBelowItsFoot) {
    RenderContext context(0, 0, 0);
    context.draw_lathe(RED, NO_MATERIAL, [](float) { return 1.0F; }, 0, 0, 4, -2);
    RenderContext cap(0, 0, 0);
    cap.draw_disc(shade_ramp(RED)[3], 0, 0, 2, 1);
    EXPECT_GT(drawn_pixels(cap), 100U);
    EXPECT_EQ(context.frame_colour, cap.frame_colour);
}

TEST(Splat, KeepsTheStrongerOfTwoShadows) {
    const ScopedSetting shadows(RENDER_SETTINGS.shadow_pct, 0);
    RenderContext context(0, 1, 0);
    context.cast_shadow_blob(2, 0, 0, 0, 2, 0);
    EXPECT_EQ(std::ranges::count(context.shadow_mask, 0), ptrdiff_t{FRAME_PIXELS});
    RENDER_SETTINGS.shadow_pct = 70;
    context.cast_shadow_blob(2, 0, 0, 0, 2, 0);
    const auto contact = std::ranges::count(context.shadow_mask, 2);
    context.cast_shadow_blob(1, 0, 0, 1, 2, 0);
    EXPECT_GT(contact, 500);
    EXPECT_EQ(std::ranges::count(context.shadow_mask, 2), contact);
    EXPECT_GT(std::ranges::count(context.shadow_mask, 1), 100);
}

TEST(Splat, NoShadowFallsOnWhatStandsBeforeItsGround) {
    RenderContext context(0, 1, 0);
    const float ground = context.project(0, 0, 0).depth;
    for (const auto& [nearer, is_seen] : {std::pair{0.9F, true}, {5.0F, false}}) {
        context.static_depth.fill(ground + nearer);
        context.shadow_mask.fill(0);
        context.cast_shadow_blob(2, 0, 0, 0, 0.3F, 0);
        EXPECT_EQ(std::ranges::count(context.shadow_mask, 2) > 0, is_seen) << nearer;
    }
}

TEST(Splat, EndsWhateverTheSize) {
    RenderContext context(0, 0, 0);
    if (!KEPLOW_EMULATED) context.draw_disc(RED, 0, 0, 0, 1e5F); // trillions of samples
    for (const float size : {1e30F, INFINITY}) { // steps that no longer move
        context.draw_box(RED, -size, -size, 0, size, size, 1, 0);
        context.draw_box(RED, -1, -1, 0, size, 1, 1, 0);
        context.draw_disc(RED, 0, 0, 0, size);
        context.draw_lathe(RED, NO_MATERIAL, [&](float) { return size; }, 0, 0, 0, 1);
        context.draw_skinned_box(RED, -size, -size, 0, size, size, 1);
    }
}

// One rounding step that differs between two processors moves a grain or a sample.
TEST(Splat, DrawsTheSamePictureOnEveryMachine) {
    RenderContext context(0, 1, 0);
    context.zoom = 17;
    context.bind_skin(striped_skin(), RED, {2, 5, 1}, 1.3F, 0.1F, SkinWrap::Sphere);
    for (const float perspective : {0.0F, 40.0F}) {
        context.perspective = perspective;
        context.draw_box(RED + 1, -6, -6, -0.1F, 6, 6, 0, 77);
        for (uint8_t material = 0; material < 8; ++material) {
            const float x = static_cast<float>(material) * 1.4F - 5;
            context.draw_lathe(RED + 2, material, [](float t) { return 0.7F - 0.3F * t; }, x, -3, 0, 3);
            context.draw_ball(RED + 3, static_cast<BallFinish>(material % 4), x, 1, 1, 0.6F);
            context.draw_tuft(shade_ramp(RED + 4), 0, x, 3, 0.5F, 0.6F, 0.5F, x);
        }
        context.draw_ball(RED, BallFinish::Matte, 2, 5, 1, 1.3F);
        context.draw_skinned_box(RED, -3, 4, 0, -1, 5, 1);
    }
    uint64_t code = 0;
    for (const uint32_t pixel : context.frame_colour) code = (code ^ pixel) * 0x100000001B3;
    EXPECT_EQ(code, 14189315936797140823U);
}

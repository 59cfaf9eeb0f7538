#include "engine/theme/pellago/scene.h"

#include "engine/render/render_context.h"
#include "tests/render/picture.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

ThemeDef theme_of(SceneStyle style) {
    ThemeDef theme;
    theme.scene_style = style;
    theme.palette.bg = {255, 0, 255};
    return theme;
}

struct Scene : RenderContext {
    explicit Scene(SceneStyle style) : RenderContext(0, 0, 0) { theme_pellago::render(*this, theme_of(style)); }
};

bool empty(float depth) { return depth < EMPTY_BELOW; }

// Nothing but sky, so that everything seen was drawn by the animation.
struct EmptyScene : RenderContext {
    EmptyScene() : RenderContext(10, 0, 0) {}
    void animate(ThemeParticles particles, float time) {
        theme_pellago::redraw_animated(*this, SceneStyle::LakeIsland, particles, time);
    }
};

} // namespace

TEST(ThemeScene, IsBakedAsItIsSeen) {
    for (const SceneStyle style : {SceneStyle::PanoramaA, SceneStyle::DesertRoad, SceneStyle::NightStreet}) {
        const Scene scene(style);
        EXPECT_EQ(scene.static_colour, scene.frame_colour);
        EXPECT_EQ(scene.static_depth, scene.frame_depth);
        EXPECT_EQ(scene.clear_colour, colour::pixel(255, 0, 255));
        EXPECT_EQ(std::ranges::count(scene.frame_colour, scene.clear_colour), 0); // covered everywhere
        const bool flat = style == SceneStyle::PanoramaA;
        EXPECT_EQ(std::ranges::all_of(scene.frame_depth, empty), flat);
        EXPECT_EQ(scene.uninked_colour == scene.frame_colour, flat); // without depth there is nothing to ink
    }
}

TEST(ThemeScene, ForgetsWhatTheContextHeld) {
    const Scene fresh(SceneStyle::ShrineGarden);
    Scene used(SceneStyle::HarbourHill);
    used.zoom = 25;
    used.perspective = 40;
    used.ink_tag = 0x123456;
    used.draw_ball(0xFFFFFF, BallFinish::Matte, 0, 0, 3, 4);
    theme_pellago::render(used, theme_of(SceneStyle::ShrineGarden));
    EXPECT_EQ(used.frame_colour, fresh.frame_colour);
    EXPECT_EQ(used.frame_depth, fresh.frame_depth);
    EXPECT_EQ(used.static_tags, fresh.static_tags);
    EXPECT_EQ(used.glints.size(), fresh.glints.size());
}

TEST(ThemeScene, FollowsTheInkSettingAfterwards) {
    Scene inked(SceneStyle::LakeIsland);
    const ScopedSetting no_ink(RENDER_SETTINGS.ink_pct, 0);
    Scene plain(SceneStyle::LakeIsland);
    EXPECT_EQ(plain.uninked_colour, plain.frame_colour);
    const Canvas with_ink = inked.static_colour;
    inked.reink_static_layer();
    EXPECT_EQ(inked.static_colour, plain.static_colour);
    RENDER_SETTINGS.ink_pct = 70;
    plain.reink_static_layer();
    EXPECT_EQ(plain.static_colour, with_ink);
}

TEST(ThemeAnimation, StartsFromTheBakedScene) {
    Scene scene(SceneStyle::PanoramaA);
    const auto redraw = [&](ThemeParticles particles) {
        theme_pellago::redraw_animated(scene, SceneStyle::PanoramaA, particles, 0);
        return scene.frame_colour;
    };
    const Canvas first = redraw(ThemeParticles::Rain);
    scene.capsule_shadows.push_back({});
    scene.ink_tag = INK_NEVER;
    scene.draw_ball(0xFFFFFF, BallFinish::Matte, 0, 0, 0, 5);
    EXPECT_EQ(redraw(ThemeParticles::Radar), first); // a panorama has its own moving details
    EXPECT_EQ(scene.frame_depth, scene.static_depth);
    EXPECT_EQ(scene.frame_tags, scene.static_tags);
    EXPECT_TRUE(scene.capsule_shadows.empty());
    EXPECT_EQ(scene.ink_tag, INK_FROM_PIXEL);
}

TEST(ThemeAnimation, MovesInItsPartOfAPanorama) {
    struct Case {
        SceneStyle style;
        RGB colour;
        int left, top, right, bottom;
    };
    for (const Case& part : {Case{SceneStyle::PanoramaA, {255, 225, 177}, 185, 159, 240, 196},
                             Case{SceneStyle::PanoramaB, {255, 204, 202}, 1, 44, 349, 239}}) {
        RenderContext context(0, 0, 0);
        for (const float time : {0.0F, 0.45F, 1000.3F}) {
            theme_pellago::redraw_animated(context, part.style, ThemeParticles::Rain, time);
            int drawn = 0;
            for (int y = 0; y < FRAME_HEIGHT; ++y) {
                for (int x = 0; x < FRAME_WIDTH; ++x) {
                    if (context.frame_colour.at(x, y) != colour::pixel(part.colour)) continue;
                    ++drawn;
                    ASSERT_TRUE(x >= part.left && x <= part.right) << x;
                    ASSERT_TRUE(y >= part.top && y <= part.bottom) << y;
                }
            }
            EXPECT_GT(drawn, 20);
        }
    }
}

TEST(ThemeAnimation, ParticlesStayWhereTheyBelong) {
    struct Case {
        ThemeParticles kind;
        Vec3 low, high; // the surface of a ball reaches a little farther toward the viewer
    };
    const Case cases[] = {
        {ThemeParticles::Rain, {-10.7F, -10, 0}, {10.5F, 10, 7.8F}},
        {ThemeParticles::Embers, {-3.7F, 3.1F, 1.4F}, {-3.1F, 3.7F, 4.2F}},
        {ThemeParticles::Petals, {-10.2F, -8, 0}, {10.2F, 8, 5.2F}},
        {ThemeParticles::Steam, {5, -5.5F, 6.3F}, {6.8F, -5, 9.9F}},
        {ThemeParticles::Fireflies, {-8.5F, -8.5F, 1.4F}, {8.5F, 8.5F, 3.6F}},
        {ThemeParticles::Glints, {-9.5F, 2.5F, -0.22F}, {9.7F, 10, -0.22F}},
        {ThemeParticles::Radar, {-6.4F, -6.4F, 2}, {3.6F, 3.8F, 4.6F}},
        {ThemeParticles::Snow, {-10.8F, -9, 0}, {10.8F, 9, 5.5F}},
    };
    EmptyScene scene;
    for (const Case& particles : cases) {
        for (const float time : {0.0F, 0.45F, 1000.3F}) {
            scene.animate(particles.kind, time);
            const std::vector<DrawnPixel> pixels = drawn_pixels(scene);
            EXPECT_GT(pixels.size(), 10U) << static_cast<int>(particles.kind);
            const auto between = [](float value, float low, float high) {
                constexpr float SLACK = 1; // the largest ball
                return value >= low - SLACK && value <= high + SLACK;
            };
            for (const DrawnPixel& pixel : pixels) {
                const Vec3 at = pixel.world;
                ASSERT_TRUE(between(at.x, particles.low.x, particles.high.x) &&
                            between(at.y, particles.low.y, particles.high.y) &&
                            between(at.z, particles.low.z, particles.high.z))
                    << static_cast<int>(particles.kind) << ": " << at.x << ' ' << at.y << ' ' << at.z;
            }
        }
    }
}

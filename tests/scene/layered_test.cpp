#include "engine/scene/layered.h"
#include "engine/scene/spec.h"
#include "engine/ui/font.h"
#include "tests/scene/scene_run.h"

#include <gtest/gtest.h>

namespace {

constexpr RGB RED{255, 0, 0};
constexpr RGB BLUE{0, 0, 255};
constexpr RGB INK{22, 20, 32};

WorldTarget brolund() {
    WorldTarget target;
    target.engine = RenderEngine::stack;
    target.canvas = std::make_shared<Canvas>();
    return target;
}

WorldTarget hesker() {
    WorldTarget target;
    target.engine = RenderEngine::voxel;
    target.view.cache.emplace(FRAME_WIDTH, FRAME_HEIGHT);
    return target;
}

void put(WorldTarget& target, int32_t x, int32_t y, uint8_t layer, RGB color) {
    scene::put_layered_pixel(target, x, y, layer, scene::layered_paint(target, color).value());
}

TEST(SceneLayers, TheHigherLayerStaysAndTheBakeComesBack) {
    WorldTarget target = brolund();
    put(target, 5, 5, 10, RED);
    put(target, 5, 5, 10, BLUE);
    put(target, 5, 5, 9, RED);
    for (const int32_t outside : {-1, 360, INT32_MAX, INT32_MIN}) put(target, outside, 5, 255, RED);
    EXPECT_EQ(target.canvas->at(5, 5), colour::pixel(BLUE));
    EXPECT_EQ(target.canvas->at(0, 5), 0U);

    target.lights.emplace_back();
    scene::keep_baked_target(target);
    put(target, 5, 5, 200, RED);
    target.lights.emplace_back();
    scene::restore_baked_target(target);
    EXPECT_EQ(target.canvas->at(5, 5), colour::pixel(BLUE));
    EXPECT_EQ(target.layers.at(5, 5), 10);
    EXPECT_EQ(target.lights.size(), 1U);
}

TEST(SceneLayers, VoxelPicturesHaveAPalette) {
    WorldTarget target = hesker();
    const auto color = [](uint32_t i) { return colour::rgb(i, 7, 0); };
    put(target, 1, 0, 2, RED);
    EXPECT_EQ(target.view.cache->value[1], 1); // 0 would be an empty pixel
    EXPECT_EQ(target.view.cache->depth[1], 1031);
    scene::keep_baked_target(target);
    for (int frame = 0; frame < 2; ++frame) {
        for (uint32_t i = 0; i < 254; ++i) ASSERT_EQ(scene::palette_index(target, color(i)), i + 2);
        EXPECT_EQ(scene::palette_index(target, color(254)).error(), "Vudav Orizo: max 255 distinct colours per frame");
        EXPECT_EQ(scene::palette_index(target, color(3)), 5);
        EXPECT_EQ(scene::palette_index(target, colour::pixel(RED)), 1);
        scene::restore_baked_target(target);
    }
}

TEST(SceneLayers, SpritesHaveAnOutline) {
    SpriteSpec sprite;
    sprite.width = 2;
    sprite.height = 1;
    sprite.cells = {{true, RED}, {true, BLUE}};
    sprite.normals = {{-128, 0}, {0, 0}};
    sprite.outline = true;

    WorldTarget target = brolund();
    ASSERT_TRUE(scene::put_layered_sprite(target, sprite, 100, 100, 2, 50, true));
    const auto at = [&](int x, int y) { return colour::unpacked(target.canvas->at(x, y)); };
    // Mirrored: the blue cell is on the left. The outline leaves the corners open.
    EXPECT_EQ(at(98, 99), BLUE);
    EXPECT_EQ(at(101, 100), RED);
    EXPECT_EQ(at(97, 100), INK);
    EXPECT_EQ(at(102, 99), INK);
    EXPECT_EQ(at(98, 98), INK);
    EXPECT_EQ(at(101, 101), INK);
    EXPECT_EQ(target.canvas->at(97, 98), 0U);
    EXPECT_EQ(target.layers.at(97, 100), 49);
    EXPECT_EQ(std::ranges::count_if(*target.canvas, [](uint32_t pixel) { return pixel != 0; }), 4 * 8);

    ASSERT_TRUE(scene::put_layered_sprite(target, sprite, -2000, 100, 2, 50, false));
}

TEST(SceneLayers, TheCameraTurnsTheWorld) {
    SceneRun run(0.0F);
    run.scene.world_target = std::make_unique<WorldTarget>();
    run.scene.world_target->engine = RenderEngine::core;
    EXPECT_EQ(scene::turn_world_point(*run.host, {10, 20, 30}).x, 10);
    run.host->camera = SceneCamera{.turn = 0.3F};
    EXPECT_EQ(scene::turn_world_point(*run.host, {10, 20, 128}).x, 10);
    EXPECT_FLOAT_EQ(scene::turn_world_point(*run.host, {10, 20, 138}).x, 13);
    run.scene.world_target->engine = RenderEngine::voxel;
    const Vec3 turned = scene::turn_world_point(*run.host, {280, 20, 128});
    EXPECT_FLOAT_EQ(turned.x, 275.53365F);
    EXPECT_FLOAT_EQ(turned.y, 34.77601F);
    EXPECT_FLOAT_EQ(turned.z, 157.55202F);
}

TEST(SceneLayers, CaptionLettersAreBoldCapitals) {
    EXPECT_EQ(scene::caption_glyph(U'a'), scene::caption_glyph(U'A'));
    EXPECT_EQ(font::glyph_bits(U'I') & 0xFF, 0b01110U);
    EXPECT_EQ(scene::caption_glyph(U'I') & 0xFF, 0b011110U);
    EXPECT_EQ(scene::caption_glyph(U' '), 0U);
}

} // namespace

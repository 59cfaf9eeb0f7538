#include "engine/cart/read/load.h"
#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

#include <tuple>

namespace {

using cart::CartPlace;

TEST(CartFilm, ReadsCameraAndLoop) {
    const auto film = [](const char* json) { return read_blocks(json, cart::read_film); };
    EXPECT_EQ(film(R"({"camera": {}, "motion": "pan"})").camera_motion, CameraMotion::automatic);
    EXPECT_EQ(film(R"({"camera": null, "motion": "pan"})").camera_motion, CameraMotion::pan);
    EXPECT_EQ(read_inner_blocks(CartPlace::Level, R"({"camera": "orbit"})", R"({"motion": "pan"})", cart::read_film)
                  .camera_motion,
              CameraMotion::orbit);
    EXPECT_EQ(film(R"({"loop_secs": 1})").loop_secs, 2.5F);
    EXPECT_EQ(film(R"({"loop_secs": "abc"})").loop_secs, 4);
    for (const auto& [json, loop] : std::vector<std::pair<const char*, bool>>{{R"({"type": "Loop"})", true},
                                                                              {R"({"zumlet": true})", true},
                                                                              {R"({"type": "game"})", false},
                                                                              {"{}", false}}) {
        EXPECT_EQ(film(json).loop, loop) << json;
    }
}

TEST(CartEngine, IsChosenByAWord) {
    const std::pair<const char*, RenderEngine> cases[] = {
        {R"({"engine": "Pixel-Core"})", RenderEngine::core},
        {R"({"engine": "voxel"})", RenderEngine::stack},
        {R"({"engine": "voxel world"})", RenderEngine::voxel},
        {R"({"engine": "3d"})", RenderEngine::context},
        {R"({"engine": null})", RenderEngine::core},
    };
    for (const auto& [json, engine] : cases) {
        const CartRecord cart =
            read_inner_blocks(CartPlace::Level, R"({"engine": "core"})", json, cart::read_engine);
        EXPECT_EQ(cart.engine, engine) << json;
    }
}

TEST(CartEngine, ShowsTheScreensOfTheMode) {
    constexpr const char* UNIT = R"("entities": [{"role": "unit"}])";
    const std::tuple<std::string, RenderEngine, RenderEngine> cases[] = { // when "voxel_world" or "stack" is asked for
        {R"("wave_mode": "survivor")", RenderEngine::context, RenderEngine::context},
        {R"("mode": "courier")", RenderEngine::context, RenderEngine::context},
        {R"("custom_biome": "sky_orchard")", RenderEngine::context, RenderEngine::context},
        {UNIT, RenderEngine::context, RenderEngine::stack},
        {R"("script_mode": "custom", "wave_mode": "arcade")", RenderEngine::voxel, RenderEngine::stack},
        {R"("type": "loop", "mode": "heist")", RenderEngine::voxel, RenderEngine::stack},
        {R"("mode": "plain")", RenderEngine::voxel, RenderEngine::stack},
    };
    const auto engine = [](const std::string& json) { return cart::read_cart(json::parse(json).value()).engine; };
    for (const auto& [keys, voxel, stack] : cases) {
        EXPECT_EQ(engine("{\"engine\": \"voxel_world\", " + keys + "}"), voxel) << keys;
        EXPECT_EQ(engine("{\"engine\": \"stack\", " + keys + "}"), stack) << keys;
    }
}

} // namespace

#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

using cart::CartPlace;

TEST(CartScripts, AreAssembled) {
    const CartRecord plain = read_blocks(R"({"script": ["a=1", "b=2"], "modules": {"x": "c=3", "y": ["d=4"]}})",
                                         cart::read_script);
    EXPECT_EQ(plain.script, "a=1\nb=2\nc=3\nd=4");
    EXPECT_FALSE(plain.custom);

    const CartRecord level = read_inner_blocks(CartPlace::Level, R"({"kit": true, "script": "a=1"})", "{}",
                                               cart::read_script);
    EXPECT_TRUE(level.script.starts_with("a=1\nkit_world=true\n\nfunction clamp"));
    const auto voxel = [](cart::CartReader& reader) { reader.record.engine = RenderEngine::voxel; };
    EXPECT_TRUE(read_blocks(R"({"kit": 1})", voxel, cart::read_script).script.starts_with("\nkit_world=false\n"));
}

TEST(CartScripts, HaveFullyScriptedCartsToThemselves) {
    const auto other_modes = [](cart::CartReader& reader) {
        reader.record.engine = RenderEngine::stack;
        reader.record.mode = CartMode::heist;
        reader.record.wave_mode = WaveMode::arcade;
        reader.record.tactics.emplace();
        reader.record.intro.emplace();
        reader.record.scene.emplace().script = "an earlier scene";
    };
    const CartRecord cart = read_blocks(R"({"script_mode": "Custom", "loop_secs": 6, "persistent": "yes"})",
                                        cart::read_film, cart::read_modes, other_modes, cart::read_script);
    EXPECT_TRUE(cart.custom);
    EXPECT_TRUE(cart.persistent);
    EXPECT_EQ(cart.mode, CartMode::plain);
    EXPECT_EQ(cart.goal_kind, GoalKind::script);
    EXPECT_EQ(cart.wave_mode, WaveMode::none);
    EXPECT_FALSE(cart.tactics);
    EXPECT_FALSE(cart.intro);
    ASSERT_TRUE(cart.scene) << "art may be missing";
    EXPECT_EQ(cart.scene->script, "");
    EXPECT_EQ(cart.scene->engine, RenderEngine::stack);
    EXPECT_EQ(cart.scene->loop_secs, 6);
}

} // namespace

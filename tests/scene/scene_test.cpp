#include "engine/codec/json.h"
#include "engine/render/render_context.h"
#include "engine/scene/layered.h"
#include "engine/scene/scene.h"
#include "engine/script/interpreter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

namespace {

CompiledScene compile(std::string script, std::string_view settings = "{}") {
    return scene::compile_scene(scene::read_spec(json::parse(settings).value(), std::move(script), 4).value()).value();
}

struct NoHost final : ScriptHost {
    Result<ScriptValue> call(uint16_t, std::span<const ScriptValue>) override { return fail("no host"); }
};

// What a script's function gives now.
double ask(CompiledScene& scene, std::string_view function) {
    NoHost host;
    return script::call_function(scene.program, function, {}, host).value().number();
}

} // namespace

TEST(Scene, DrawsWithTheSameRandomNumbersAndGivesTheScriptItsOwnBack) {
    RenderContext context(12, 1.05F, -0.32F);
    CompiledScene scene = compile("function draw(t) seen = math.random() end function look() return seen end "
                                  "function roll() return math.random() end");
    ASSERT_TRUE(scene::bake(scene, context, true));
    const uint64_t state = scene.program.random_state;
    ASSERT_TRUE(scene::draw_frame(scene, context, 0));
    const double first = ask(scene, "look");
    EXPECT_EQ(scene.program.random_state, state);
    EXPECT_NE(ask(scene, "roll"), ask(scene, "roll"));
    ASSERT_TRUE(scene::draw_frame(scene, context, 0.5F));
    EXPECT_EQ(ask(scene, "look"), first);
}

TEST(Scene, AFailedBakeSaysWhyAndLeavesThePaper) {
    RenderContext context(12, 1.05F, -0.32F);
    CompiledScene scene = compile("function bake() group('a') missing() end",
                                  R"({"paper": [10, 20, 30], "camera": {"scale": 60}})");
    EXPECT_FALSE(scene::bake(scene, context, true));
    EXPECT_TRUE(scene.last_error.value().starts_with("line 1: "));
    EXPECT_EQ(context.static_colour[0], colour::pixel(10, 20, 30));
    EXPECT_EQ(context.zoom, 48);
}

TEST(Scene, ParametersReachTheScriptThatNamesThem) {
    CompiledScene scene =
        compile("function speed() return P.speed end", R"({"params": {"speed": {"value": 3, "min": 0, "max": 9}}})");
    RenderContext context(12, 1.05F, -0.32F);
    ASSERT_TRUE(scene::bake(scene, context, true));
    EXPECT_EQ(ask(scene, "speed"), 3);
}

TEST(Scene, ShadowsOfAFrameEndWithIt) {
    RenderContext context(12, 1.05F, -0.32F);
    CompiledScene scene = compile("function bake() ground(-4, -4, 4, 4, 0, {90, 140, 60}) end "
                                  "function draw(t) if t > 0 then shadow(0, 0, 0, 1) end end");
    ASSERT_TRUE(scene::bake(scene, context, true));
    ASSERT_TRUE(scene::draw_frame(scene, context, 0));
    const Canvas bare = context.frame_colour;
    ASSERT_TRUE(scene::draw_frame(scene, context, 0.5F));
    EXPECT_NE(context.frame_colour, bare);
    ASSERT_TRUE(scene::draw_frame(scene, context, 0));
    EXPECT_EQ(context.frame_colour, bare);
}

TEST(Scene, WhoStandsOnHigherGroundHasTheShadowThere) {
    const auto colour_beside = [](std::string_view floor, std::string_view bake, std::string_view draw) {
        RenderContext context(12, 1.05F, -0.32F);
        CompiledScene scene = compile(text::format("function bake() {} {} end function draw(t) {} end", floor, bake,
                                                   draw));
        EXPECT_TRUE(scene::bake(scene, context, true));
        EXPECT_TRUE(scene::draw_frame(scene, context, 0));
        const Projected at = context.project(1.05F, -0.32F, 3); // of what is one unit up
        return colour::red(context.frame_colour.at(static_cast<int>(at.x), static_cast<int>(at.y)));
    };
    for (const std::string_view floor : {"ground(-4, -4, 4, 4, 3, {90, 140, 60})",
                                         "box(-4, -4, 0, 4, 4, 3, {90, 140, 60})"}) {
        const uint32_t bare = colour_beside(floor, "", "");
        for (const std::string_view somebody : {"figure(0, 0, 3)", "figure(0, 0, 3.2)", "shadow(1.05, -0.32, 3)",
                                                "part('umbrella', 0, 0, 3, {h = 1.4, w = 0.5})"}) {
            EXPECT_LT(colour_beside(floor, somebody, ""), bare * 3 / 4) << floor << somebody;
            EXPECT_LT(colour_beside(floor, "", somebody), bare * 3 / 4) << floor << somebody;
        }
    }
}

TEST(Scene, EveryEngineShowsItsPaperWithoutADrawFunction) {
    for (uint8_t engine = 0; engine < 4; ++engine) {
        RenderContext context(12, 1.05F, -0.32F);
        CompiledScene scene = compile("", R"({"paper": [200, 180, 160]})");
        scene.spec.engine = static_cast<RenderEngine>(engine);
        ASSERT_TRUE(scene::bake(scene, context, true)) << int{engine};
        ASSERT_TRUE(scene::draw_frame(scene, context, 0)) << int{engine};
        EXPECT_NE(context.frame_colour.at(180, 200) & 0xFFFFFF, 0U) << int{engine};
    }
}

// On near and far layers, whatever light the engine has for carts.
TEST(Scene, TheColoursOfItsPaletteComeOutOnTheLitEngine) {
    constexpr std::array<RGB, 9> COLOURS = {{{200, 80, 80}, {84, 92, 120}, {128, 128, 128}, {74, 112, 58},
                                             {120, 52, 104}, {230, 200, 90}, {40, 60, 110}, {240, 240, 230}, {}}};
    std::string palette;
    for (size_t i = 0; i < COLOURS.size(); ++i) {
        const auto& [r, g, b] = COLOURS[i];
        text::append(palette, "{}\"c{}\": [{}, {}, {}]", i > 0 ? ", " : "", i, r, g, b);
    }
    CompiledScene scene = compile("function draw(t) for i = 0, 8 do for k = 0, 3 do local x, y = 40 * i, 70 * k "
                                  "local points = {{x, y}, {x + 30, y}, {x + 30, y + 50}, {x, y + 50}} "
                                  "polygon(points, 80 * k + 10, 'c' .. i) end end end",
                                  R"({"paper": [18, 20, 30], "palette": {)" + palette + "}}");
    scene.spec.engine = RenderEngine::core;
    RenderContext context(12, 1.05F, -0.32F);
    ASSERT_TRUE(scene::bake(scene, context, true));
    ASSERT_TRUE(scene::draw_frame(scene, context, 0));
    EXPECT_EQ(context.frame_colour.at(35, 60), colour::pixel(18, 20, 30));
    for (int i = 0; i < 9; ++i) {
        const uint32_t wanted = colour::pixel(COLOURS.at(static_cast<size_t>(i)));
        for (int k = 0; k < 4; ++k) {
            EXPECT_EQ(context.frame_colour.at(40 * i + 15, 70 * k + 25), wanted) << i << ' ' << k;
        }
    }
}

TEST(Scene, ABrownModelIsBrownOnTheLitEngine) {
    CompiledScene scene = compile("function draw(t) stamp('block', 180, 140, 60, 0.5, 3) end",
                                  R"({"paper": [40, 60, 110], "models": {"block": {
                                      "parts": [{"box": [2, 2, 0, 12, 12, 12], "color": [206, 170, 120]}]}}})");
    scene.spec.engine = RenderEngine::core;
    RenderContext context(12, 1.05F, -0.32F);
    ASSERT_TRUE(scene::bake(scene, context, true));
    ASSERT_TRUE(scene::draw_frame(scene, context, 0));
    int brown = 0;
    int other = 0;
    for (const uint32_t pixel : context.frame_colour) {
        if (colour::red(pixel) < 64) continue; // paper, outline
        const bool is_brown = colour::red(pixel) > colour::green(pixel) && colour::green(pixel) > colour::blue(pixel);
        (is_brown ? brown : other) += 1;
    }
    EXPECT_GT(brown, 1000);
    EXPECT_LT(other, brown / 50);
}

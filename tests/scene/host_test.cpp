#include "engine/kit/part_options.h"
#include "tests/scene/scene_run.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr SceneBox BOX{{0, 0, 0}, {1, 1, 1}};

std::string charge(SceneRun& run, uint64_t samples = 0) {
    const uint64_t before = run.host->samples.total();
    run.host->samples.charge(samples);
    const Result<> charged = scene::charge_verb_call(*run.host, "box", BOX, before);
    return charged ? "" : charged.error();
}

TEST(SceneBudget, BoundsTheCallsAndSamplesOfAFrame) {
    SceneRun run(0.5F);
    for (int i = 0; i < 399; ++i) ASSERT_EQ(charge(run), "");
    EXPECT_EQ(charge(run, 160000), "");
    EXPECT_EQ(charge(run), "draw: more than 400 verb calls in one frame");
    EXPECT_EQ(run.scene.draw_rects.size(), 400U);

    run.restart(0.5F);
    EXPECT_EQ(charge(run, 160001), "draw: frame costs 160001 samples > 160000 budget");
    // The counters never wrap.
    EXPECT_EQ(charge(run, UINT64_MAX), "draw: frame costs 18446744073709551615 samples > 160000 budget");

    for (int i = 0; i < 24; ++i) EXPECT_TRUE(scene::charge_model_verb(*run.host));
    EXPECT_EQ(scene::charge_model_verb(*run.host).error(),
              "draw: more than 24 figures/creatures/vehicles in one frame");
}

TEST(SceneBudget, BoundsTheBakeAndNamesTheLargestGroups) {
    SceneRun run;
    EXPECT_EQ(charge(run, 12000000), "");
    EXPECT_EQ(run.scene.bake_pieces[0].cost, 12000000U);
    EXPECT_EQ(charge(run, 1), "bake: scene costs 12000001 samples > 12000000 budget");

    run.restart(std::nullopt);
    run.scene.bake_pieces.clear();
    constexpr int PIECES[] = {5000, 10, 300, 300, 390}; // of the groups scene, a, b, c and d
    for (int group = 0; group < 5; ++group) {
        if (group > 0) run.host->group = scene::group_index(run.scene, std::string(1, static_cast<char>('`' + group)));
        for (int i = 0; i < PIECES[group]; ++i) ASSERT_EQ(charge(run), "");
    }
    EXPECT_EQ(charge(run),
              "bake: more than 6000 verb calls (most in: scene 5000, d 390, b 300, c 300); merge small repeated pieces "
              "(tiles, planks, crates, windows) into bigger boxes or patterned materials, and loop less");
}

TEST(SceneBudget, WildRequestsAreChargedAndNotDrawn) {
    SceneRun run(0.0F);
    SampleCount& samples = run.host->samples;
    EXPECT_TRUE(samples.admit(640000));
    EXPECT_EQ(samples.total(), 0U);
    EXPECT_FALSE(samples.admit(640001));
    EXPECT_EQ(samples.total(), 640001U);
}

TEST(SceneBudget, RemembersWhereAFrameWasDrawnOnTheScreen) {
    SceneRun run(0.0F);
    ASSERT_EQ(charge(run), "");
    const DrawRect rect = run.scene.draw_rects[0];
    const Camera& camera = run.context;
    EXPECT_FLOAT_EQ(rect.x0, camera.project(0, 1, 0).x);
    EXPECT_FLOAT_EQ(rect.x1, camera.project(1, 0, 0).x);
    EXPECT_FLOAT_EQ(rect.y0, camera.project(0, 0, 1).y);
    EXPECT_FLOAT_EQ(rect.y1, camera.project(1, 1, 0).y);
}

TEST(SceneArguments, ReadNumbersAndPoints) {
    const ScriptValue args[] = {script::new_string(" 2.5 "), script::new_string("2.5m"), ScriptValue()};
    EXPECT_EQ(scene::arg_number(args, 0, "box"), 2.5F);
    EXPECT_EQ(scene::arg_number(args, 1, "box").error(), "box: argument 2 must be a number");
    EXPECT_EQ(scene::arg_number(args, 2, "box").error(), "box: argument 3 must be a number");
    EXPECT_EQ(scene::arg_number(args, 3, "box").error(), "box: missing argument 4");
    EXPECT_EQ(scene::number_arg(args, 1, 7), 7);

    const ScriptValue named = script::new_table();
    (void)script::table_set(*named.table(), "x", 4);
    (void)script::table_set(*named.table(), "y", script::new_string("5"));
    const std::vector<Vec3> points = scene::arg_point_list(
        script::new_table({script::new_table({1, 2, 3}), 5, script::new_table({1}), named}));
    ASSERT_EQ(points.size(), 2U);
    EXPECT_EQ(points[0].z, 3);
    EXPECT_EQ(points[1].y, 5);
    EXPECT_TRUE(scene::arg_point_list(5).empty());
}

TEST(SceneArguments, FindOrMakeMaterials) {
    SceneRun run;
    run.scene.spec.palette = {{"sea", RGB{0, 0, 200}}};
    const auto name = [&](const ScriptValue& value) {
        const Result<const SceneMaterial*> material = scene::resolve_material(run.scene, value, "box");
        return material ? (*material)->name : material.error();
    };
    EXPECT_EQ(name(script::new_table({255, 128})), "#ff8000");
    EXPECT_EQ(name(script::new_table({300, -4, 0})), "#ff0000");
    EXPECT_EQ(name(script::new_string("sea")), "sea");
    EXPECT_EQ(name(script::new_string("sea")), "sea");
    EXPECT_EQ(run.scene.materials.size(), 3U);
    EXPECT_EQ(run.scene.materials[2].color_ramp[3], colour::pixel(0, 0, 200));
    EXPECT_EQ(name(script::new_string("Sea")), "box: no material or palette colour named 'Sea'");
    EXPECT_EQ(name(script::new_table({1})), "box: colour must be {r, g, b}");
    EXPECT_EQ(name(ScriptValue()), "box: expected a material name");
    EXPECT_EQ(scene::arg_rgb(run.scene, script::new_table({1}), "glow").error(), "glow: expected RGB");
    EXPECT_EQ(scene::arg_material(*run.host, {}, 3, "box").value()->color, (RGB{180, 170, 160}));

    // Colours that a frame adds go with it.
    run.scene.baked_materials = 3;
    EXPECT_EQ(name(script::new_table({1, 2, 3})), "#010203");
    scene::drop_frame_materials(run.scene);
    EXPECT_EQ(run.scene.materials.size(), 3U);
    EXPECT_EQ(name(script::new_table({1, 2, 3})), "#010203");
    EXPECT_EQ(name(script::new_string("sea")), "sea");
}

TEST(SceneArguments, ReadPartOptions) {
    SceneRun run(0.25F);
    ASSERT_EQ(run("at(10, 0, 0, 0, 2)"), "nil");
    const ScriptValue options = script::new_table();
    const auto set = [&](std::string_view key, const ScriptValue& value) {
        ASSERT_TRUE(script::table_set(*options.table(), key, value));
    };
    set("to", script::new_table({1, 2}));
    set("color2", script::new_table({1, 2, 3}));
    set("h", 3);
    set("steps", -5);
    set("axis", script::new_string("y"));
    set("trim", 0);
    set("n", 2.0004);
    set("phase", 1);
    const PartOptions part = scene::read_part_options(*run.host, options.table(), "part").value();
    EXPECT_EQ(part.to->x, 12);
    EXPECT_EQ(part.to->y, 4);
    EXPECT_EQ(part.color2, 0x030201U);
    EXPECT_FALSE(part.color);
    EXPECT_EQ(part.scale, 2);
    EXPECT_EQ(part.h, 6);
    EXPECT_EQ(part.steps, 0U);
    EXPECT_EQ(part.seed, 1U);
    EXPECT_FALSE(part.axis_x);
    EXPECT_TRUE(part.trim);
    EXPECT_EQ(part.phase, 1.5F);

    set("n", 2.5);
    EXPECT_EQ(scene::read_part_options(*run.host, options.table(), "part").error(),
              "part: cycles per loop must be a whole number (got 2.5), or the loop will jump");
}

} // namespace

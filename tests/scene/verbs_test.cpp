#include "engine/scene/verbs.h"
#include "tests/scene/scene_run.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(SceneVerbs, RunOnTheirEnginesOnly) {
    SceneRun run;
    EXPECT_EQ(scene::call_verb(*run.host, std::size(scene::VERB_NAMES), {}).error(),
              "Gameplay calls belong in start/update. Store their results in globals for bake/draw.");
    EXPECT_EQ(run("oval()"), "oval: use Dovrel world verbs on this engine");
    run.scene.world_target = std::make_unique<WorldTarget>();
    run.scene.world_target->engine = RenderEngine::voxel;
    EXPECT_EQ(run("box()"), "box unavailable in Hesker: use block, oval, cone, drum, stroke, polygon, mesh, ribbon, "
                            "sprite, stamp, caption or glow");
    EXPECT_EQ(run("return smooth(0.5)"), "0.5");
}

TEST(SceneVerbs, PlacementsNest) {
    SceneRun run;
    EXPECT_EQ(run("pop() at(10, 0, 1, math.pi / 2, 100) at(1, 0, 1, 0, 0)"), "nil");
    const Placement& inner = run.host->placement();
    EXPECT_FLOAT_EQ(inner.scale, 1); // 20 x 0.05
    EXPECT_NEAR(inner.origin.x, 10, 1e-5);
    EXPECT_FLOAT_EQ(inner.origin.y, 20);
    EXPECT_FLOAT_EQ(inner.origin.z, 21);

    EXPECT_EQ(run("pop() pop() pop() for i = 1, 15 do at(0, 0) end"), "nil");
    EXPECT_EQ(run("at(0, 0)"), "at: nested more than 16 deep (missing pop()?)");
    EXPECT_EQ(run("pop() at(0, 0)"), "nil");
}

TEST(SceneVerbs, TopFindsWhatStandsThere) {
    SceneRun run;
    const auto build = [&](float height, bool carries_nothing) {
        ASSERT_TRUE(scene::charge_verb_call(*run.host, "box", {{1, 1, 0}, {2, 2, height}}, 0, carries_nothing));
    };
    build(3, false);
    build(2, false);
    build(9, true);
    EXPECT_EQ(run("return top(2, 1)"), "3");
    EXPECT_EQ(run("return top(2.1, 1)"), "0");
    EXPECT_EQ(run("at(1, 1) return top(0.5, 0.5)"), "3");
}

TEST(SceneVerbs, GroupsHaveShortNames) {
    SceneRun run;
    EXPECT_EQ(run("group('  ')"), "group: give it a short name, e.g. group(\"market\")");
    EXPECT_EQ(run("group(7) group('" + std::string(40, 'a') + "')"), "nil");
    EXPECT_EQ(run.scene.group_names, (std::vector<std::string>{"scene", "7", std::string(32, 'a')}));
    EXPECT_EQ(run.host->group, 2);
    EXPECT_EQ(run("for i = 1, 512 do group('g' .. i) end"), "group: maximum 512 named groups");
    EXPECT_EQ(run("group('7')"), "nil");
    EXPECT_EQ(run.host->group, 1);
}

TEST(SceneVerbs, TheCameraIsSetOnceAndFirst) {
    constexpr const char* ONCE = "camera: call once before drawing in draw";
    SceneRun run;
    EXPECT_EQ(run("camera(0, 0, 1)"), ONCE);

    run.restart(0.0F);
    EXPECT_EQ(run("camera(0, 0, 2.5)"), "camera: zoom 1..2, finite pan, turn +/-0.5");
    EXPECT_EQ(run("camera(0 / 0, 0, 1)"), "camera: zoom 1..2, finite pan, turn +/-0.5");
    EXPECT_EQ(run("at(0, 0) camera(1000, -1000, 2, 0.5)"), "nil");
    EXPECT_FLOAT_EQ(run.host->camera->pan_x, 89.75F);
    EXPECT_FLOAT_EQ(run.host->camera->pan_y, -69.75F);
    EXPECT_FLOAT_EQ(std::atan2(run.context.yaw_sin, run.context.yaw_cos), 0.78539816F + 0.5F);
    EXPECT_EQ(run("camera(0, 0, 1)"), ONCE);

    run.restart(0.0F);
    ASSERT_TRUE(scene::charge_verb_call(*run.host, "box", {}, 0));
    EXPECT_EQ(run("camera(0, 0, 1)"), ONCE);
}

TEST(SceneVerbs, GiveNumbersForLoops) {
    SceneRun run(0.25F);
    EXPECT_EQ(run("return wave(1.5)"),
              "wave: cycles per loop must be a whole number (got 1.5), or the loop will jump");
    EXPECT_EQ(run("return cyc('x' .. 1) == cyc()"), "true");
    EXPECT_EQ(run("return wave()"), "1");
    EXPECT_EQ(run("return math.floor(cyc(2.0004, 1) * 1000)"), "9424"); // 3 pi
    EXPECT_EQ(run("return smooth(-1) .. smooth(2) .. smooth(0.5)"), "010.5");
    EXPECT_EQ(run("return rand(1, 2) == rand(1, 2) and rand(1, 2) ~= rand(2, 1)"), "true");
    run.restart(1.0F);
    EXPECT_EQ(run("return wave(3)"), "0");
}

} // namespace

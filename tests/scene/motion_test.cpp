#include "engine/scene/motion.h"

#include "tests/scene/scene_run.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

const std::vector<Vec3> SQUARE = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};

TEST(ScenePaths, RefuseWhatCantBeFollowed) {
    const std::string_view range = "path: needs 2-64 finite points within +/-2048";
    const struct {
        std::vector<Vec3> points;
        std::string_view error;
    } cases[] = {
        {{{1, 1, 1}}, range},
        {std::vector<Vec3>(65), range},
        {{{0, 0, 0}, {2048.5F, 0, 0}}, range},
        {{{0, 0, 0}, {std::nanf(""), 0, 0}}, range},
        {{{1, 1, 1}, {1, 1, 1}}, "path: zero length"},
    };
    for (const auto& [points, error] : cases) EXPECT_EQ(scene::build_path(points, false, false).error(), error);
    EXPECT_FALSE(scene::build_path({{0, 0, 0}, {0, 0, 5}}, false, true)); // seen from above it has no length
}

TEST(ScenePaths, AreMeasuredByLength) {
    const ScenePath path = scene::build_path(SQUARE, true, false).value();
    EXPECT_EQ(path.points.size(), 5U);
    EXPECT_EQ(path.total, 4);
    const struct {
        float distance;
        Vec2 at;
        float heading;
    } cases[] = {{-1, {0, 0}, 0}, {1, {1, 0}, 0}, {1.5F, {1, 0.5F}, 1.5707964F}, {9, {0, 0}, -1.5707964F}};
    for (const auto& [distance, at, heading] : cases) {
        const PathSample sample = scene::sample_path(path, distance);
        EXPECT_EQ(sample.position.x, at.x) << distance;
        EXPECT_EQ(sample.position.y, at.y) << distance;
        EXPECT_FLOAT_EQ(sample.heading, heading) << distance;
    }
}

std::vector<ScriptValue> strand_args(double radius, double count) {
    ScriptValue red = script::new_table();
    for (int i = 1; i <= 3; ++i) (void)script::table_set(*red.table(), i, i == 1 ? 255.0 : 0.0);
    return {1.0, radius, count, red};
}

TEST(SceneStrands, HangBeadsOrACordAlongAPath) {
    const ScenePath open = scene::build_path({{-4, 4, 0}, {4, -4, 0}}, false, false).value();
    const auto columns = [&](double count) {
        SceneRun run(0.0F);
        run.context.yaw_cos = run.context.yaw_sin = 0.70710677F;
        EXPECT_TRUE(scene::draw_strand(*run.host, strand_args(0.3, count), open));
        EXPECT_EQ(run.host->verb_calls, 1U);
        int runs = 0;
        bool inside = false;
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            bool drawn = false;
            for (int y = 0; y < FRAME_HEIGHT; ++y) drawn |= run.context.frame_depth.at(x, y) > EMPTY_BELOW;
            runs += drawn && !inside;
            inside = drawn;
        }
        return runs;
    };
    EXPECT_EQ(columns(1), 1);
    EXPECT_EQ(columns(5), 5);
    EXPECT_EQ(columns(0), 1);
}

TEST(SceneStrands, CheckTheirRadiusAndCount) {
    SceneRun run(0.0F);
    ScenePath path = scene::build_path(SQUARE, true, false).value();
    const auto error = [&](double radius, double count) {
        const Result<> drawn = scene::draw_strand(*run.host, strand_args(radius, count), path);
        return drawn ? "" : drawn.error();
    };
    for (const auto& [radius, count] : {std::pair{2.5, 1.0}, {0.0, 1.0}, {1.0, 257.0}, {1.0, 2.5}, {1.0, -1.0}}) {
        EXPECT_EQ(error(radius, count), "strand: invalid radius or count") << radius << ' ' << count;
    }
    EXPECT_EQ(error(2, 256), "strand: sample budget exceeded");
}

TEST(SceneStrands, AreDiscsOnTheWorldEngines) {
    SceneRun run(0.0F);
    run.scene.world_target = std::make_unique<WorldTarget>();
    run.scene.world_target->canvas = std::make_shared<Canvas>();
    const ScenePath path =
        scene::build_path({{20, 20, 7}, {40, 20, 7}, {40, 40, 7}, {20, 40, 7}}, true, true).value();
    ASSERT_TRUE(scene::draw_strand(*run.host, strand_args(2.5, 4), path));
    const Layer<uint8_t>& layers = run.scene.world_target->layers;
    for (const Vec3& bead : SQUARE) {
        const int x = 20 + 20 * static_cast<int>(bead.x);
        const int y = 20 + 20 * static_cast<int>(bead.y);
        EXPECT_EQ(layers.at(x, y + 2), 7);
        EXPECT_EQ(layers.at(x + 2, y + 2), 0);
    }
    EXPECT_EQ(layers.at(30, 20), 0);
    EXPECT_EQ(run.host->samples.total(), 4U * 25);
}

} // namespace

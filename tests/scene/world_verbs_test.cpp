#include "engine/scene/layered.h"
#include "tests/scene/scene_run.h"

#include <gtest/gtest.h>

namespace {

// A scene on the voxel engine, whose picture is the simplest to read.
struct WorldRun : SceneRun {
    explicit WorldRun(std::optional<float> time = std::nullopt) : SceneRun(time) {
        scene.world_target = std::make_unique<WorldTarget>();
        target().engine = RenderEngine::voxel;
        target().view.cache.emplace(FRAME_WIDTH, FRAME_HEIGHT);
        scene.spec.texts = {{"shop", "BREAD"}, {"long", std::string(24, 'M')}};
        scene.spec.sprites.push_back({.name = "coin", .cells = {{true, {9, 9, 9}}}, .normals = {{0, 0}},
                                      .width = 1, .height = 1});
    }
    WorldTarget& target() { return *scene.world_target; }
    int layer(int x, int y) { return target().layers.at(x, y); }
    // Pixels that anything was put on.
    int drawn() {
        int count = 0;
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) count += layer(x, y) != 0;
        }
        return count;
    }
};

TEST(WorldVerbs, SayWhatIsWrong) {
    const struct {
        const char* call;
        const char* answer;
    } cases[] = {
        {"block(0, 0, 1, 421, 1, 1, {1, 2, 3})", "block: dimension 4 must be 0..420"},
        {"block(0, 0, 1, 100, 100, 60, {1, 2, 3})", "block: use finite yaw and <=500000 cells per solid"},
        {"oval(0, 0, 1, 9, 9, 9, {1, 2, 3}, 1 / 0)", "oval: use finite yaw and <=500000 cells per solid"},
        {"cone(3000, 0, 1, 9, 9, 9, {1, 2, 3})", "cone: invalid position"},
        {"drum(0, 0, 1, 9, 9, 9, {1})", "drum: expected RGB"},
        {"drum(0, 0, 1, 9, 9, 9)", "drum: expected a material name"},
        {"for i = 1, 9 do block(180, 140, 1, 99, 99, 50, {1, 2, 3}) end",
         "block: sample budget exceeded; reduce thickness or repeated shapes"},
        {"stroke(1, 2, 3, 4, 5, 33, {1, 2, 3})", "stroke: dimension 6 must be 0..32"},
        {"stroke(1, 2, 3, 4)", "stroke: missing argument 5"},
        {"for i = 1, 99 do stroke(-2048, 0, 1, 2048, 0, 32, {1, 2, 3}) end", "stroke: sample budget exceeded"},
        {"glow(9, 9, 9, 9, {1, 2, 3}, 0 / 0)", "glow: use finite power, max 16 lights including baked"},
        {"for i = 1, 17 do glow(9, 9, 9, 9, {1, 2, 3}) end", "glow: use finite power, max 16 lights including baked"},
        {"caption(180, 140, 9, 'inn', 1, {1, 2, 3})", "caption: missing texts.inn"},
        {"caption(180, 140, 9, 'long', 3, {1, 2, 3})", "caption long clipped: needs 501 px width"},
        {"polygon({{1, 2}, {3, 4}}, 1, {1, 2, 3})", "polygon: use 3-64 points within +/-2048"},
        {"polygon({{1, 2}, {3, 4}, {0 / 0, 9}}, 1, {1, 2, 3})", "polygon: use 3-64 points within +/-2048"},
        {"sprite('gem', 1, 2, 3)", "sprite: unknown sprite 'gem' (define it in art.sprites)"},
        {"sprite('coin', 1, 2)", "sprite: missing argument 4"},
        {"sprite('coin', 1, 2, 1e9)", "sprite: invalid position"},
        {"stamp('hut', 1, 2, 3)", "stamp: unknown model 'hut' (define it in art.models)"},
        {"stamp('hut', 1, 2, 3, 1 / 0)", "stamp: yaw must be finite"},
        {"mesh(7)", "mesh: expected points"},
        {"mesh({{1, 2, 5000}})", "mesh: invalid point"},
        {"mesh({{1, 2}, {3, 4}, {5, 9}, {1, 9}}, {1, 2, 3})", "mesh: max 192 points, mesh requires triangle triples"},
        {"mesh({{1, 2}, {3, 4}, {5, 9}})", "missing batch material"},
        {"mesh({{1, 2}, {3, 4}, {5, 99}}, {1, 2, 3})", "mesh: subdivide world edges over 32 units"},
        {"ribbon({{1, 2}, {3, 4}}, 0, {1, 2, 3})", "ribbon: invalid width"},
        {"ribbon({{1, 2}}, 4, {1, 2, 3})", "ribbon: max 192 points, mesh requires triangle triples"},
        {"ribbon({{1, 2}, {99, 4}}, 4, {1, 2, 3})", "mesh: subdivide world edges over 32 units"},
        {"for i = 1, 9 do at(4000, 0, 0, 0, 20) end mesh({{1, 2}, {3, 4}, {5, 9}}, {1, 2, 3})",
         "mesh: subdivide world edges over 32 units"},
    };
    for (const auto& [call, answer] : cases) {
        WorldRun run(0.0F);
        EXPECT_EQ(run(call), answer) << call;
    }
}

TEST(WorldVerbs, DrawIntoThePicture) {
    WorldRun solids;
    EXPECT_EQ(solids("block(5000 / 3, 10, 9, 20, 20, 20, {1, 2, 3})"), "nil"); // far beside the picture
    EXPECT_EQ(solids.host->samples.total(), 0U);
    EXPECT_EQ(solids("block(100, 100, 9, 0.4, 0, 1, {200, 2, 3})"), "nil"); // one cell
    EXPECT_EQ(solids.host->samples.total(), 4U);
    EXPECT_GT(solids.drawn(), 0);

    WorldRun run;
    EXPECT_EQ(run("stroke(10, 20, 30, 14, 20, 1, {9, 9, 9}) stroke(10, 40, 30, 14, 40, 50, 1, {9, 9, 9})"), "nil");
    EXPECT_EQ(run.layer(10, 20), 30);
    EXPECT_EQ(run.layer(14, 20), 30);
    EXPECT_EQ(run.layer(12, 40), 40);
    EXPECT_EQ(run.layer(14, 40), 50);
    EXPECT_EQ(run.drawn(), 10);
    EXPECT_EQ(run("sprite('coin', 100, 100, 300, 9) sprite('coin', -20, 100, 3)"), "nil"); // scale 6
    EXPECT_EQ(run.drawn(), 46);
    EXPECT_EQ(run.layer(100, 100), 254);

    EXPECT_EQ(run("glow(50, 60, 7, 10, {9, 8, 7}, 5)"), "nil");
    EXPECT_EQ(run.target().lights.at(0).power, 3);
    EXPECT_EQ(run("caption(180, 200, 7, 'shop', 2, {9, 8, 7}) caption(180, 200, 7, nil, 2, {9, 8, 7})"), "nil");
    EXPECT_EQ(run("polygon({{200, 10}, {210, 10}, {210, 20}, {200, 20}}, 8, {9, 9, 9})"), "nil");
    EXPECT_EQ(run.layer(205, 15), 8);
    EXPECT_EQ(run("at(300, 200, 0, 0, 20) polygon({{0, 0}, {150, 0}, {0, 150}}, 1, {9, 9, 9}) pop()"), "nil");
    EXPECT_EQ(run.layer(359, 279), 20); // the corners lie far outside
    EXPECT_EQ(run("mesh({{250, 10, 8}, {270, 10, 8}, {250, 30, 8}}, {9, 9, 9})"), "nil");
    EXPECT_EQ(run.layer(252, 12), 8);
    EXPECT_EQ(run("ribbon({{250, 100, 8}, {280, 100, 8}}, 40, {9, 9, 9})"), "nil");
    EXPECT_EQ(run.layer(265, 85), 8);
    EXPECT_EQ(run.layer(265, 78), 0);
}

TEST(MotionVerbs, SayWhatIsWrong) {
    const struct {
        const char* call;
        const char* answer;
    } cases[] = {
        {"return path({{0, 0}, {10, 0}})", "1"},
        {"path({{0, 0}})", "path: needs 2-64 finite points within +/-2048"},
        {"for i = 1, 257 do path({{0, 0}, {10, 0}}) end", "path: maximum 256 paths"},
        {"ellipse_path(0, 0, 0, 0, 4)", "ellipse_path: positive radii required"},
        {"follow(0)", "follow: no path 0"},
        {"path({{0, 0}, {10, 0}}) follow(1.5)", "follow: no path 1.5"},
        {"path({{0, 0}, {10, 0}}) follow(1, 2.5)",
         "follow: cycles per loop must be a whole number (got 2.5), or the loop will jump"},
        {"path({{0, 0}, {10, 0}}) follow(1, 1, 1 / 0)", "path: invalid phase"},
        {"path({{0, 0}, {10, 0}}) coupled(1, 1, 0, 0, 4)",
         "coupled: closed path, index 0..255 and positive pitch shorter than route required"},
        {"ellipse_path(0, 0, 0, 5, 5) coupled(1, 1, 0, 256, 4)",
         "coupled: closed path, index 0..255 and positive pitch shorter than route required"},
        {"strand(3, 1, 1, {1, 2, 3})", "strand: no path 3"},
        {"arc_text(0, 0, 0, 'shop', 7, 0, {1, 2, 3})", "arc_text: integer scale 1..6, rise +/-240"},
        {"arc_text(0, 0, 0, 'shop', 1, 300, {1, 2, 3})", "arc_text: integer scale 1..6, rise +/-240"},
        {"arc_text(0, 0, 0, 'inn', 1, 0, {1, 2, 3})", "arc_text: missing texts.inn"},
        {"arc_text(0, 0, 0, 'shop', 2, 0, {1, 2, 3})", "arc_text shop clipped: needs 68px width and room for rise"},
        {"arc_text(180, 20, 9, 'shop', 1, 40, {1, 2, 3})", "arc_text shop clipped: needs 34px width and room for rise"},
        {"arc_text(180, 140, 9, 'shop', 1, 40, {1, 2, 3})", "nil"},
    };
    for (const auto& [call, answer] : cases) {
        WorldRun run;
        EXPECT_EQ(run(call), answer) << call;
    }
    EXPECT_EQ(WorldRun(0.0F)("path({{0, 0}, {10, 0}})"), "path: create in bake");
    EXPECT_EQ(WorldRun(0.0F)("ellipse_path(0, 0, 0, 5, 5)"), "path: create in bake");
}

TEST(MotionVerbs, GoRoundTheirPaths) {
    SceneRun run;
    EXPECT_EQ(run("path({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, {closed = true})"), "nil");
    EXPECT_EQ(run("local p = follow(1) return p.x .. ' ' .. p.y .. ' ' .. p.t"), "0 0 0");
    run.restart(0.25F);
    EXPECT_EQ(run("local p = follow(1, '3', -1) return p.x .. ' ' .. p.y .. ' ' .. p.t"), "0 10 0.75");
    // The first car has its middle where `follow` leads.
    EXPECT_EQ(run("local c = coupled(1, 1, 0, 0, 4) return c.fx .. ' ' .. c.fy .. ' ' .. c.rx .. ' ' .. c.length"),
              "10 2 8 40");
    EXPECT_EQ(run("local c = coupled(1, 1, 0, 3, 4) return c.x .. ' ' .. c.y .. ' ' .. c.t"), "0 2 0.95");
}

TEST(MotionVerbs, ArchedTextsHangInTheRenderContextToo) {
    SceneRun run;
    run.scene.spec.texts = {{"shop", "III"}};
    EXPECT_EQ(run("arc_text(0, 0, 0, 'shop', 1, 10, {200, 10, 20})"), "nil");
    int top = FRAME_HEIGHT;
    int bottom = 0;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (run.context.frame_colour.at(x, y) != colour::pixel(200, 10, 20)) continue;
            EXPECT_EQ(run.context.frame_tags.at(x, y), INK_NEVER);
            top = std::min(top, y);
            bottom = std::max(bottom, y);
        }
    }
    EXPECT_EQ(bottom - top, 10 + 6); // letters are seven pixels high
}

} // namespace

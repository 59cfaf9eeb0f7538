#include "tests/scene/scene_run.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>

namespace {

struct DovrelRun : SceneRun {
    explicit DovrelRun(std::optional<float> time = std::nullopt) : SceneRun(time) {
        scene.spec.texts = {{"shop", "BREAD"}};
    }
    // Pixels that anything was drawn on.
    int drawn() const {
        int count = 0;
        for (size_t i = 0; i < FRAME_PIXELS; ++i) count += context.frame_depth[i] > EMPTY_BELOW;
        return count;
    }
    const BakePiece& piece() const { return scene.bake_pieces.back(); }
};

TEST(DovrelVerbs, SayWhatIsWrong) {
    const struct {
        const char* call;
        const char* answer;
    } cases[] = {
        {"box(0, 0, 0, 1, 1)", "box: missing argument 6"},
        {"box(0, 0, 0, 1, 1, 1, 'gold')", "box: no material or palette colour named 'gold'"},
        {"prism({{0, 0}, {1, 0}}, 0, 1)", "prism: needs a list of at least 3 points {{x,y},...}"},
        {"roof(0, 0, 1, 1, 1, 1, nil, {shape = 'onion'})", "roof: unknown shape 'onion' (gable, hip, shed, flat)"},
        {"lathe(0, 0, 0, 1, 1)", "lathe: radii must be a list {r_bottom, ..., r_top}"},
        {"lathe(0, 0, 0, 1, {})", "lathe: give 1-16 radii"},
        {"lathe(0, 0, 0, 1, {1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1,1})", "lathe: give 1-16 radii"},
        {"tube({{0, 0, 0}}, 1)", "tube: needs 2-64 points"},
        {"tree('elm', 0, 0, 0)", "tree: unknown kind 'elm' (oak, willow, pine, bare, banyan, palm)"},
        {"foliage(0, 0, 0, 1, 1)", "foliage: expected a material name"},
        {"sign('inn', 'x', 0, 0, 1, 0, 1)", "sign: no text named 'inn' in the scene's \"texts\""},
        {"figure(0, 0, 0, 0, {walk = 1.5})",
         "figure walk: cycles per loop must be a whole number (got 1.5), or the loop will jump"},
        {"creature('cow', 0, 0, 0)",
         "creature: unknown kind 'cow' (tabby, cat, dog, bird, owl, boar, crab, beetle, bat, snake, ghost)"},
        {"wear(7, 'cap', {1, 2, 3})", "wear: first argument must be a point (e.g. joints.head)"},
        {"wear({0, 0, 1}, 'crown', {1, 2, 3})", "wear: unknown item 'crown' (witch, pointed, cap, beanie, straw)"},
        {"vehicle('tank', 0, 0, 0)", "vehicle: unknown kind 'tank' (car, van, carriage, broom)"},
        {"cloth('flag', {0, 0}, {1, 1})", "cloth: unknown kind 'flag' (bunting, laundry)"},
        {"cloth('bunting', 1, {1, 1})", "cloth: second argument must be a point"},
        {"cloth('bunting', {1, 1})", "cloth: third argument must be a point"},
        {"part('sofa', 0, 0, 0)",
         "part: unknown part 'sofa' (one of: ac_unit, utility_pole, bicycle, stairs, parasol, umbrella, awning, lamp, "
         "window_box, weathervane, stovepipe, barrel, crates, bench)"},
        {"fx('fire', 0, 0, 0)", "fx: unknown kind 'fire' (smoke, steam, glint)"},
        {"bulbs('x', 0, 0, 1, 0, 1, {chase = 2.5})",
         "bulbs chase: cycles per loop must be a whole number (got 2.5), or the loop will jump"},
        {"line(1)", "line: first argument must be a point {x,y,z}"},
        {"line({0, 0}, 1)", "line: second argument must be a point {x,y,z}"},
    };
    for (const auto& [call, answer] : cases) {
        DovrelRun run;
        EXPECT_EQ(run(call), answer) << call;
        EXPECT_EQ(run.drawn(), 0) << call;
    }
    DovrelRun run(0.0F);
    EXPECT_EQ(run("for i = 1, 25 do figure(90, 90) end"),
              "draw: more than 24 figures/creatures/vehicles in one frame");
}

// Every drawing verb once, as a script would call it.
constexpr const char* CALLS[] = {
    "box(0, 0, 0, 1, 1, 1)",
    "prism({{0, 0}, {1, 0}, {0, 1}}, 0, 1)",
    "roof(0, 0, 1, 1, 1, 1)",
    "cyl(0, 0, 0, 1, 1)",
    "lathe(0, 0, 0, 1, {1, 0.5, 1})",
    "ball(0, 0, 0, 1)",
    "tube({{0, 0, 0}, {1, 1, 1}}, 0.2)",
    "line({0, 0, 1}, {1, 1, 1}, {9, 9, 9})",
    "ground(0, 0, 1, 1, 0.2)",
    "panel('x', 0, 0, 1, 0, 1)",
    "glasshouse(0, 0, 1, 1, 0, 1)",
    "tree('oak', 0, 0, 0, 1)",
    "foliage(0, 0, 0, 1, 1, {9, 99, 9})",
    "vines('y', 0, 0, 1, 1, 1, {9, 99, 9})",
    "sign('shop', 'x', 0, 0, 2, 0, 1)",
    "figure(0, 0, 0, 0, {scale = 1}) return nil",
    "creature('dog', 0, 0, 0, 0, {scale = 1})",
    "creature('gull', 0, 0, 0)",
    "creature('tabby', 0, 0, 0, 0, {scale = 1})",
    "wear({0, 0, 1}, 'cap', {9, 9, 9}, {scale = 1})",
    "vehicle('car', 0, 0, 0)",
    "cloth('bunting', {0, 0, 1}, {2, 0, 1})",
    "cloth('laundry', {0, 0, 1}, {2, 0, 1})",
    "light(0, 0, 1)",
    "bulbs('x', 0, 0, 2, 0, 1)",
    "part('bench', 0, 0, 0, {scale = 1, w = 1})",
    "mesh({{0, 0}, {1, 0}, {0, 1, 1}}, {9, 9, 9})",
    "ribbon({{0, 0}, {1, 0}, {2, 1}}, 0.4, {9, 9, 9})",
};

TEST(DovrelVerbs, DrawAndChargeOnePiece) {
    for (const char* call : CALLS) {
        DovrelRun run;
        EXPECT_EQ(run(std::string(call)), "nil") << call;
        EXPECT_GT(run.drawn(), 0) << call;
        ASSERT_EQ(run.scene.bake_pieces.size(), 1U) << call;
        EXPECT_EQ(run.piece().verb, std::string_view(call).substr(0, std::string_view(call).find('('))) << call;
        EXPECT_GT(run.piece().cost, 0U) << call;
        EXPECT_EQ(run.context.ink_tag, INK_FROM_PIXEL) << call;
    }
}

// A script may ask for anything: it is answered soon.
TEST(DovrelVerbs, WildNumbersEndSoon) {
    const std::clock_t start = std::clock();
    for (const char* wild : {"1e9", "-1e30", "(0 / 0)"}) {
        for (const std::string call : CALLS) {
            std::string changed;
            for (const char c : call) {
                changed += c == '1' ? wild : std::string(1, c);
            }
            DovrelRun run(0.5F);
            run(changed);
            run("at(0, 0, 0, 0.5, 1e9) " + call);
        }
    }
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 60); // usually less than one
}

// Each alone is soon drawn and costs next to nothing at this zoom; a frame full of them would take seconds.
TEST(DovrelVerbs, ManyHugeThingsAreTooMuchForAFrame) {
    for (const std::string call : {"part('crates', 0, 0, 0, {scale = 10})", "part('parasol', 0, 0, 0, {w = 80})",
                                   "part('stairs', 0, 0, 0, {to = {1, 0, 9}, w = 9})",
                                   "part('stairs', 0, 0, 0, {to = {0.1, 0.1, 0}, w = 9, steps = 256})",
                                   "part('stairs', 0, 0, 0, {to = {0.1, 0, 0}, w = 90, steps = 256})",
                                   "cyl(0, 0, 0, 0.1, 40)",
                                   "tube({{0, 0}, {9, 0}, {0, 9}, {9, 9}}, 0.001)"}) {
        DovrelRun run(0.5F);
        run.context.zoom = 4;
        EXPECT_EQ(run(call), "nil") << call;
        EXPECT_TRUE(run("for i = 1, 390 do " + call + " end").contains("budget")) << call;
    }
}

// Shapes that every frame draws anew cost what is seen of them, not their corners nor what lies beyond the picture.
TEST(DovrelVerbs, LargeRoundPlatformsAndPondsFitAFrame) {
    for (const char* call : {"local p = {} for i = 1, 32 do p[i] = {5 * math.cos(i * math.pi / 16), "
                             "5 * math.sin(i * math.pi / 16)} end prism(p, 0, 0.4)",
                             "cyl(0, 0, 0, 0.1, 15)", "lathe(0, 0, 0, 0.1, {12, 15})", "ball(0, 0, -10, 12)"}) {
        DovrelRun run(0.5F);
        run.context.zoom = 24;
        EXPECT_EQ(run(call), "nil") << call;
        EXPECT_GT(run.drawn(), 20000) << call;
    }
}

TEST(DovrelVerbs, BoxesTurnWithTheirPlacement) {
    DovrelRun run;
    EXPECT_EQ(run("at(2, 0, 0, math.pi / 2, 2) box(0, 0, 0, 3, 1, 1) pop()"), "nil");
    EXPECT_NEAR(run.piece().box.min.x, 0, 1e-5);
    EXPECT_NEAR(run.piece().box.max.y, 6, 1e-5);
    EXPECT_NEAR(run.piece().box.max.z, 2, 1e-5);
    EXPECT_EQ(run("at(0, 0, 0, math.pi / 4) box(0, 0, 0, 1, 1, 1) pop()"), "nil");
    EXPECT_NEAR(run.piece().box.max.y, 1.41421, 1e-4);
    // So do the panels on their walls.
    EXPECT_EQ(run("at(0, 0, 0, math.pi / 2) panel('x', 3, 0, 2, 0, 1, nil, {peak = 0.5}) pop()"), "nil");
    EXPECT_NEAR(run.piece().box.max.y, 3.03, 1e-4);
    EXPECT_NEAR(run.piece().box.min.x, -2.03, 1e-4);
    EXPECT_NEAR(run.piece().box.max.z, 1.53, 1e-4);
}

TEST(DovrelVerbs, RoofsTurnWithTheirPlacement) {
    const auto draw = [](double yaw, std::string_view call) {
        DovrelRun run;
        EXPECT_EQ(run(text::format("at(0, 0, 0, {}) {} pop()", yaw, call)), "nil");
        return run.context.frame_colour;
    };
    const auto differing = [](const Canvas& a, const Canvas& b) {
        int count = 0;
        for (size_t i = 0; i < FRAME_PIXELS; ++i) count += a[i] != b[i];
        return count;
    };
    const double quarter = math::TURN / 4;
    const std::string_view gable = "roof(-2, -2, 2, 2, 1, 1.5, {180, 90, 60})";
    const std::string_view across = "roof(-2, -2, 2, 2, 1, 1.5, {180, 90, 60}, {along = 'x'})";
    EXPECT_LT(differing(draw(quarter, gable), draw(0, across)), 20);
    EXPECT_LT(differing(draw(-quarter, across), draw(0, gable)), 20);
    EXPECT_LT(differing(draw(2 * quarter, gable), draw(0, gable)), 20);

    // High toward the greater x at first, which is the greater y after a quarter.
    const std::string_view shed = "roof(-2, -2, 2, 2, 1, 1.5, {180, 90, 60}, {shape = 'shed'})";
    const std::string_view shed_across = "roof(-2, -2, 2, 2, 1, 1.5, {180, 90, 60}, {shape = 'shed', along = 'x'})";
    EXPECT_LT(differing(draw(quarter, shed), draw(0, shed_across)), 20);
    EXPECT_LT(differing(draw(3 * quarter, shed), draw(2 * quarter, shed_across)), 20);
    EXPECT_GT(differing(draw(2 * quarter, shed), draw(0, shed)), 500);

    const std::string_view glass = "glasshouse(-3, -1, 3, 1, 0, 1.5, {180, 90, 60})";
    EXPECT_LT(differing(draw(quarter, glass), draw(3 * quarter, glass)), 20);
    EXPECT_GT(differing(draw(quarter, glass), draw(0, "glasshouse(-1, -3, 1, 3, 0, 1.5, {180, 90, 60})")), 500);
}

TEST(DovrelVerbs, SomePiecesCarryNothing) {
    const struct {
        const char* call;
        bool carries_nothing;
    } cases[] = {
        {"ball(0, 0, 0, 1)", false},          {"ball(0, 0, 0, 1, nil, {fly = true})", true},
        {"part('bench', 0, 0, 0)", false},    {"part('lamp', 0, 0, 0)", true},
        {"creature('cat', 0, 0, 0)", false},  {"creature('bat', 0, 0, 0)", true},
        {"vehicle('car', 0, 0, 0)", false},   {"vehicle('broom', 0, 0, 0)", true},
        {"light(0, 0, 0)", true},
    };
    for (const auto& [call, carries_nothing] : cases) {
        DovrelRun run;
        EXPECT_EQ(run(call), "nil");
        EXPECT_EQ(run.piece().carries_nothing, carries_nothing) << call;
    }
}

TEST(DovrelVerbs, TreesHaveSeveralNames) {
    const auto picture = [](const char* call) {
        DovrelRun run;
        EXPECT_EQ(run(call), "nil");
        return std::vector<uint32_t>(&run.context.frame_colour[0], &run.context.frame_colour[0] + FRAME_PIXELS);
    };
    EXPECT_EQ(picture("tree('oak', 0, 0, 0)"), picture("tree('deciduous', 0, 0, 0, 1, {snow = true})"));
    EXPECT_NE(picture("tree('pine', 0, 0, 0)"), picture("tree('pine', 0, 0, 0, 1, {snow = true})"));
    EXPECT_NE(picture("tree('pine', 0, 0, 0)"), picture("tree('bare', 0, 0, 0)"));
}

TEST(DovrelVerbs, FiguresTellWhereTheirJointsAre) {
    DovrelRun run(0.25F);
    EXPECT_EQ(run("local names = '' for name in pairs(figure(3, 4, 0.5, 0, {walk = 1})) do "
                  "names = names .. name .. ' ' end return names"),
              "foot_l foot_r hand_l hand_r head hip yaw ");
    EXPECT_EQ(run("local j = figure(3, 4, 0.5) wear(j.head, 'witch', {40, 30, 60}) return j.head.z > j.hip.z and "
                  "j.hand_r.y > j.hand_l.y"),
              "true");
    EXPECT_EQ(run("return figure(0, 0, 0, 0, {arm_r = 1}).hand_r.x > figure(0, 0).hand_r.x"), "true");
}

TEST(DovrelVerbs, EffectsWaitForTheEndOfTheFrame) {
    DovrelRun run(0.5F);
    EXPECT_EQ(run("fx('smoke', 0, 0, 1, {count = 40, size = 0 / 0})"), "nil");
    EXPECT_EQ(run("fx('glint', 0, 0, 1, {n = 2, phase = 0.25})"), "nil");
    ASSERT_EQ(run.host->effects.size(), 2U);
    EXPECT_EQ(run.host->effects[0].count, 12U);
    EXPECT_EQ(run.host->effects[0].size, 1);
    EXPECT_EQ(run.host->effects[1].kind, SceneEffect::Kind::Twinkle);
    EXPECT_EQ(run.host->effects[1].phase, 1.25F);
    EXPECT_EQ(run.drawn(), 0);
}

TEST(DovrelVerbs, ShadowsAreNoPieces) {
    DovrelRun run;
    EXPECT_EQ(run("shadow(0, 0, 0, 1, {strength = 300})"), "nil");
    EXPECT_EQ(*std::ranges::max_element(run.context.shadow_mask), 255);
    EXPECT_TRUE(run.scene.bake_pieces.empty());
    EXPECT_GT(run.host->samples.total(), 0U);
    EXPECT_EQ(run("shadow(0, 0, 0, 1e6)").substr(0, 17), "bake: scene costs");
}

TEST(DovrelVerbs, SignsAreRememberedByTheBake) {
    DovrelRun run;
    EXPECT_EQ(run("group('market') sign('shop', 'x', 0, 0, 2, 0, 1, {shadow = {1, 2, 3}})"), "nil");
    ASSERT_EQ(run.scene.signs.size(), 1U);
    EXPECT_EQ(run.scene.signs[0].text, "BREAD");
    EXPECT_EQ(run.scene.signs[0].group, 1);
    EXPECT_EQ(run.scene.signs[0].shadow, (RGB{1, 2, 3}));
    EXPECT_FALSE(run.scene.signs[0].glyphs.empty());
    run.restart(0.0F);
    EXPECT_EQ(run("sign('shop', 'x', 0, 0, 2, 0, 1)"), "nil");
    EXPECT_EQ(run.scene.signs.size(), 1U);
}

} // namespace

#include "runner/bench/bench.h"

#include "runner/bench/play.h"
#include "runner/bench/score.h"
#include "tests/runner/toy_game.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include <unistd.h>

namespace {

BenchResult judge(ToyGame& game) { return bench::run_playtest("toy", game, false, 0, {.frames = 10}).value(); }

// The frames in which the button goes down.
std::vector<size_t> presses(const ToyGame& game, Button button) {
    std::vector<size_t> frames;
    for (size_t i = 0; i < game.seen.size(); ++i) {
        if (game.seen[i].pressed(button)) frames.push_back(i);
    }
    return frames;
}

BenchResult flawless() {
    BenchResult result;
    result.bake_ms = 4500;
    result.avg_frame_ms = 16.6;
    result.p95_frame_ms = 25;
    result.unique_colors = 12;
    result.dominant_color_pct = 91.9;
    result.max_input_diff_pct = 0.5;
    result.end_diff_pct = 0.2;
    result.select_ok = result.hud_changed = true;
    result.audio_rms = 0.98;
    return result;
}

std::string temporary_folder() {
    return file::fs::temp_directory_path() / text::format("keplow-bench-{}", ::getpid());
}

} // namespace

TEST(Playtest, PressesItsButtons) {
    ToyGame game;
    const BenchResult result = judge(game);
    EXPECT_EQ(result.frames_run, 120U);
    ASSERT_EQ(game.seen.size(), 120U);
    using Frames = std::vector<size_t>;
    EXPECT_EQ(presses(game, &HeldButtons::a), Frames({22, 34, 50, 70, 74, 87, 98}));
    EXPECT_EQ(presses(game, &HeldButtons::b), Frames({42, 56, 87, 118}));
    EXPECT_EQ(presses(game, &HeldButtons::x), Frames({60, 103}));
    EXPECT_EQ(presses(game, &HeldButtons::y), Frames({62, 115}));
    EXPECT_EQ(presses(game, &HeldButtons::right), Frames({50, 118})); // 70 frames are four quarters and two more
    EXPECT_EQ(presses(game, &HeldButtons::down), Frames({67}));
    EXPECT_EQ(presses(game, &HeldButtons::left), Frames({84}));
    EXPECT_EQ(presses(game, &HeldButtons::up), Frames({101}));
}

TEST(Playtest, KnowsALivingGame) {
    ToyGame game;
    const BenchResult result = judge(game);
    EXPECT_TRUE(result.pass);
    EXPECT_EQ(result.states, std::vector<std::string>({"moves=0", "moves=6", "moves=42", "moves=76"}));
    EXPECT_EQ(result.state_changed, true);
    EXPECT_EQ(result.idle_diff_pct, 0);
    EXPECT_GT(result.mid_diff_pct, 5);
    EXPECT_GE(result.unique_colors, 64U);
    EXPECT_TRUE(result.hud_changed);
    EXPECT_GT(result.audio_rms, 0.0005);
    EXPECT_EQ(result.render_engine, "Hesker");
}

TEST(Playtest, KnowsAFrozenGame) {
    ToyGame game;
    game.frozen = true;
    game.talks = false;
    game.mood = MusicMood::silence;
    const BenchResult result = judge(game);
    EXPECT_FALSE(result.pass);
    EXPECT_EQ(result.state_changed, std::nullopt);
    EXPECT_EQ(result.warnings, std::vector<std::string>({
                                   "frame appears frozen: < 0.05% pixel change across all scripted inputs",
                                   "minimal visual progression during active D-pad/action phase",
                                   "HUD state never changed during scripted gameplay probe",
                                   "procedural audio output was silent (rms < 0.0005)",
                               }));
}

TEST(Playtest, LooksForTheMenu) {
    struct Case {
        bool own_menu;
        bool frozen; // then the game's own menu can't be seen
        bool has_items;
        bool found;
    };
    const Case cases[] = {
        {false, false, true, true}, {false, false, false, false}, {true, false, false, true},
        {true, true, true, true},   {true, true, false, false},
    };
    for (const Case& expected : cases) {
        ToyGame game;
        game.own_menu = expected.own_menu;
        game.frozen = expected.frozen;
        game.has_items = expected.has_items;
        EXPECT_EQ(judge(game).select_ok, expected.found) << &expected - cases;
        EXPECT_FALSE(game.menu_open);
        EXPECT_EQ(game.seen.size(), expected.own_menu ? 125U : 120U);
    }
}

TEST(BenchScore, TakesPointsForEachFault) {
    struct Case {
        void (*spoil)(BenchResult&);
        uint32_t total;
        std::string_view grade;
        bool pass;
        std::string_view warning;
    };
    const Case cases[] = {
        {[](BenchResult&) {}, 100, "A+", true, ""},
        {[](BenchResult& r) { r.lint_issues = 2; }, 95, "A+", true, "cart lint reported 2 issue(s)"},
        {[](BenchResult& r) { r.lint_issues = 3; }, 90, "A", true, "cart lint reported 3 issues"},
        {[](BenchResult& r) { r.bake_ms = 8000; }, 95, "A+", true, "slow bake: 8000.0ms (> 4500ms)"},
        {[](BenchResult& r) { r.bake_ms = 8001; }, 90, "A", true, "very slow bake: 8001.0ms (> 8000ms)"},
        {[](BenchResult& r) { r.avg_frame_ms = 25; }, 95, "A+", true,
         "avg frame 25.00ms exceeds 60 FPS desktop budget"},
        {[](BenchResult& r) { r.avg_frame_ms = 26; }, 90, "A", true, "heavy frame time: avg 26.00ms"},
        {[](BenchResult& r) { r.unique_colors = 11; }, 90, "A", false,
         "low visual richness: 11 unique colors, 91.9% dominant color"},
        {[](BenchResult& r) { r.dominant_color_pct = 92; }, 90, "A", true,
         "low visual richness: 12 unique colors, 92.0% dominant color"},
        {[](BenchResult& r) { r.max_input_diff_pct = 0.05; }, 93, "A", true,
         "weak visual response to input (max diff 0.05%)"},
        {[](BenchResult& r) { r.max_input_diff_pct = 0.04; }, 85, "B", false,
         "frame appears frozen: < 0.05% pixel change across all scripted inputs"},
        {[](BenchResult& r) { r.hud_changed = false; }, 90, "A", true,
         "HUD state never changed during scripted gameplay probe"},
        {[](BenchResult& r) { r.hud_changed = false, r.start_diff_pct = 2, r.end_diff_pct = 1; }, 96, "A+", true,
         "HUD text/dots stayed static during scripted probe (world visuals still updated)"},
        {[](BenchResult& r) { r.audio_rms = 0.981; }, 90, "A", true, "audio output clipping/saturated (rms 0.981)"},
        {[](BenchResult& r) { r.p95_frame_ms = 25.5; }, 95, "A+", true, "frame spike: p95 25.50ms"},
        {[](BenchResult& r) { r.state_changed = false; }, 100, "A+", false,
         "game state_text() never changed during scripted inputs (input may not reach the game)"},
    };
    for (const Case& expected : cases) {
        BenchResult result = flawless();
        expected.spoil(result);
        bench::score(result);
        EXPECT_EQ(result.total, expected.total) << expected.warning;
        EXPECT_EQ(result.grade, expected.grade) << expected.warning;
        EXPECT_EQ(result.pass, expected.pass) << expected.warning;
        EXPECT_EQ(text::join(result.warnings, "\n"), expected.warning);
    }
}

TEST(BenchReport, IsTheSameInBothForms) {
    BenchResult result = flawless();
    result.target = "a\\b.json";
    result.game_id = "inn";
    result.title = "The \"Inn\"\n\x1B";
    result.render_engine = "Dovrel";
    result.is_cart = true;
    result.frames_run = 240;
    result.audio_rms = 0.12345678;
    bench::score(result);
    EXPECT_EQ(bench::report_json(result), R"({
  "target": "a\\b.json",
  "game_id": "inn",
  "title": "The \"Inn\"\n\u001b",
  "render_engine": "Dovrel",
  "is_cart": true,
  "lint_issues": 0,
  "bake_ms": 4500.00,
  "frames_run": 240,
  "avg_frame_ms": 16.600,
  "p95_frame_ms": 25.000,
  "max_frame_ms": 0.000,
  "unique_colors": 12,
  "dominant_color_pct": 91.90,
  "idle_diff_pct": 0.00,
  "start_diff_pct": 0.00,
  "play_mid_diff_pct": 0.00,
  "play_end_diff_pct": 0.20,
  "max_input_diff_pct": 0.50,
  "hud_changed": true,
  "state_changed": null,
  "states": [],
  "select_menu_ok": true,
  "audio_rms": 0.12346,
  "scores": { "build_health": 40, "visual_usability": 35, "runtime_audio": 25, "total": 100, "grade": "A+" },
  "pass": true,
  "warnings": [],
  "screenshots": []
})");

    result.title = "Inn";
    result.states = {"day", "night"};
    result.state_changed = true;
    result.warnings = {"dull"};
    testing::internal::CaptureStdout();
    bench::print_report(result);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "[playtest-bench] Inn (inn) [Dovrel] -> A+ 100/100 (BH:40/40 VU:35/35 RA:25/25) PASS\n"
              "  perf: bake=4500.0ms avg=16.60ms p95=25.00ms max=0.00ms | lint=0\n"
              "  visual: colors=12 dom=91.9% | diffs: idle=0.00% start=0.00% mid=0.00% end=0.20% (max=0.50%)\n"
              "  runtime: hud_changed=true state_changed=true select_ok=true audio_rms=0.1235\n"
              "  state[0]: day\n"
              "  state[1]: night\n"
              "  warn: dull\n");
    EXPECT_NE(bench::report_json(result).find(R"("states": ["day", "night"],)"), std::string::npos);
}

TEST(Playtest, JudgesACartFile) {
    const file::fs::path folder = temporary_folder();
    const std::string cart = folder / "cart"; // any file is a cart
    ASSERT_TRUE(file::write_atomic(cart, R"({"id": "plain", "auto_scene": false})"));
    testing::internal::CaptureStdout();
    const Result<bool> passed = bench::playtest_main(cart, {.out = folder / "new/out", .frames = 0, .json = true});
    const std::string printed = testing::internal::GetCapturedStdout();
    ASSERT_TRUE(passed) << passed.error();
    EXPECT_EQ(file::read(folder / "new/out/plain_bench_report.json").value() + "\n", printed);
    EXPECT_NE(printed.find("\"is_cart\": true"), std::string::npos);
    for (const char* name : {"01_initial", "02_after_start", "03_mid_action", "04_end_action"}) {
        const std::string path = folder / text::format("new/out/plain_{}.png", name);
        EXPECT_EQ(file::fs::file_size(path), 302768U);
        EXPECT_NE(printed.find(path), std::string::npos);
    }
    file::fs::remove_all(folder);
}

TEST(Playtest, LeavesThePlayersSavesAlone) {
    const file::fs::path folder = temporary_folder(), saves = folder / "saves";
    const std::string cart = folder / "cart";
    ASSERT_TRUE(file::write_atomic(cart, R"({"id": "run", "wave_mode": "survivor", "auto_scene": false})"));
    ::setenv("KEPLOW_SAVE_DIR", saves.c_str(), 1);
    testing::internal::CaptureStdout();
    const Result<bool> passed = bench::playtest_main(cart, {.frames = 0});
    testing::internal::GetCapturedStdout();
    EXPECT_TRUE(passed);
    EXPECT_FALSE(file::fs::exists(saves));
    EXPECT_EQ(std::getenv("KEPLOW_SAVE_DIR"), saves.string());
    ::unsetenv("KEPLOW_SAVE_DIR");
    file::fs::remove_all(folder);
}

TEST(Playtest, NamesWhatIsWrong) {
    const std::pair<std::string, std::string> cases[] = {
        {"/no/cart.json", "cannot read cart /no/cart.json: No such file or directory"},
        {"no-game", "unknown game id 'no-game'; available built-ins: "},
        {"/proc/self/limits", "CartGame parse failed for /proc/self/limits: "},
    };
    for (const auto& [target, error] : cases) {
        const Result<bool> passed = bench::playtest_main(target, {});
        ASSERT_FALSE(passed) << target;
        EXPECT_TRUE(passed.error().starts_with(error)) << passed.error();
    }
    ToyGame game;
    EXPECT_EQ(bench::run_playtest("toy", game, false, 0, {.out = "/dev/null/x", .frames = 0}).error(),
              "create_dir_all /dev/null/x: Not a directory");
}

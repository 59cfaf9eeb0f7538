// The playtest bench: plays a game without a screen, with buttons from a script, and judges from its pictures, texts
// and sounds whether it is alive.
#pragma once

#include "engine/base/file.h"
#include "engine/game/game.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct BenchResult {
    // --- Measured ---
    double bake_ms = 0;
    double avg_frame_ms = 0;
    double p95_frame_ms = 0;
    double max_frame_ms = 0;
    double dominant_color_pct = 0;
    double idle_diff_pct = 0;
    double start_diff_pct = 0;
    double mid_diff_pct = 0;
    double end_diff_pct = 0;
    double max_input_diff_pct = 0;
    double audio_rms = 0; // full scale is 1
    uint32_t lint_issues = 0;
    uint32_t frames_run = 0;
    uint32_t unique_colors = 0;
    std::vector<std::string> states;   // the game's own words on its state
    std::optional<bool> state_changed; // absent: the game gave none
    bool hud_changed = false;
    bool select_ok = false; // SELECT showed a menu

    // --- Judged ---
    std::string_view grade = "F";
    uint32_t build_health = 0;     // of 40
    uint32_t visual_usability = 0; // of 35
    uint32_t runtime_audio = 0;    // of 25
    uint32_t total = 0;
    bool pass = false;
    std::vector<std::string> warnings;

    // --- The game ---
    std::string target; // as the command line names it
    std::string game_id;
    std::string title;
    std::string_view render_engine;
    bool is_cart = false;
    std::vector<std::string> screenshots; // paths
};

namespace bench {

struct BenchOptions {
    std::optional<file::fs::path> out = {}; // where pictures and reports go
    uint32_t frames = 240;
    bool json = false;
};

// Judges the target and prints the reports. True when every game passed.
Result<bool> playtest_main(std::string_view target, const BenchOptions& options);
Result<BenchResult> run_playtest(std::string_view target, Game& game, bool is_cart, uint32_t lint_issues,
                                 const BenchOptions& options);

// --- Reports (report.cpp) ---
void print_report(const BenchResult& result);
std::string report_json(const BenchResult& result); // without a line break at its end

} // namespace bench

#include "runner/bench/score.h"

#include <algorithm>

namespace bench {

namespace {

struct Points {
    uint32_t points;
    std::string warning = {};
};

// --- The build ---

Points score_lint(const BenchResult& result) {
    const uint32_t issues = result.lint_issues;
    if (issues == 0) return {20};
    if (issues <= 2) return {15, text::format("cart lint reported {} issue(s)", issues)};
    return {10, text::format("cart lint reported {} issues", issues)};
}

Points score_bake(const BenchResult& result) {
    const double time = result.bake_ms;
    if (time <= 4500) return {10};
    if (time <= 8000) return {5, text::format("slow bake: {:.1}ms (> 4500ms)", time)};
    return {0, text::format("very slow bake: {:.1}ms (> 8000ms)", time)};
}

Points score_frame_time(const BenchResult& result) {
    const double time = result.avg_frame_ms;
    if (time <= 16.6) return {10};
    if (time <= 25) return {5, text::format("avg frame {:.2}ms exceeds 60 FPS desktop budget", time)};
    return {0, text::format("heavy frame time: avg {:.2}ms", time)};
}

// --- The picture ---

Points score_colors(const BenchResult& result) {
    if (result.unique_colors >= 12 && result.dominant_color_pct < 92) return {10};
    return {0, text::format("low visual richness: {} unique colors, {:.1}% dominant color", result.unique_colors,
                            result.dominant_color_pct)};
}

Points score_response(const BenchResult& result) {
    const double change = result.max_input_diff_pct;
    if (change >= 0.5) return {15};
    if (change >= 0.05) return {8, text::format("weak visual response to input (max diff {:.2}%)", change)};
    return {0, "frame appears frozen: < 0.05% pixel change across all scripted inputs"};
}

Points score_progress(const BenchResult& result) {
    if (result.mid_diff_pct >= 0.2 || result.end_diff_pct >= 0.2) return {5};
    return {0, "minimal visual progression during active D-pad/action phase"};
}

Points score_select(const BenchResult& result) {
    if (result.select_ok) return {5};
    return {0, "SELECT menu probe produced no visible menu or items"};
}

// --- The play ---

Points score_hud(const BenchResult& result) {
    if (result.hud_changed) return {10};
    if (result.start_diff_pct >= 2 && result.end_diff_pct >= 1) {
        return {6, "HUD text/dots stayed static during scripted probe (world visuals still updated)"};
    }
    return {0, "HUD state never changed during scripted gameplay probe"};
}

Points score_audio(const BenchResult& result) {
    if (result.audio_rms < 0.0005) return {0, "procedural audio output was silent (rms < 0.0005)"};
    if (result.audio_rms <= 0.98) return {10};
    return {0, text::format("audio output clipping/saturated (rms {:.3})", result.audio_rms)};
}

Points score_spikes(const BenchResult& result) {
    if (result.p95_frame_ms <= 25) return {5};
    return {0, text::format("frame spike: p95 {:.2}ms", result.p95_frame_ms)};
}

struct Test {
    uint32_t BenchResult::*part;
    Points (*run)(const BenchResult&);
};

constexpr Test TESTS[] = {
    {&BenchResult::build_health, score_lint},
    {&BenchResult::build_health, score_bake},
    {&BenchResult::build_health, score_frame_time},
    {&BenchResult::visual_usability, score_colors},
    {&BenchResult::visual_usability, score_response},
    {&BenchResult::visual_usability, score_progress},
    {&BenchResult::visual_usability, score_select},
    {&BenchResult::runtime_audio, score_hud},
    {&BenchResult::runtime_audio, score_audio},
    {&BenchResult::runtime_audio, score_spikes},
};

struct Grade {
    uint32_t from;
    std::string_view name;
};

constexpr Grade GRADES[] = {{95, "A+"}, {88, "A"}, {78, "B"}, {65, "C"}, {50, "D"}, {0, "F"}};

} // namespace

void score(BenchResult& result) {
    for (const Test& test : TESTS) {
        Points scored = test.run(result);
        result.*test.part += scored.points;
        result.total += scored.points;
        if (!scored.warning.empty()) result.warnings.push_back(std::move(scored.warning));
    }
    const bool state_stuck = result.state_changed == false;
    if (state_stuck) {
        result.warnings.emplace_back(
            "game state_text() never changed during scripted inputs (input may not reach the game)");
    }
    result.grade = std::ranges::find_if(GRADES, [&](const Grade& grade) { return result.total >= grade.from; })->name;
    result.pass = result.unique_colors >= 12 && result.total >= 75 && result.max_input_diff_pct >= 0.05 && !state_stuck;
}

} // namespace bench

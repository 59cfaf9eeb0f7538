#include "runner/bench/bench.h"

#include "engine/codec/json.h"

#include <cstdio>

namespace bench {

namespace {

std::string_view state_word(const BenchResult& result, std::string_view none) {
    if (!result.state_changed) return none;
    return *result.state_changed ? "true" : "false";
}

std::string json_text(std::string_view text) {
    std::string out;
    json::write_string(text, out);
    return out;
}

std::string json_list(const std::vector<std::string>& texts) {
    std::vector<std::string> items;
    for (const std::string& text : texts) items.push_back(json_text(text));
    return "[" + text::join(items, ", ") + "]";
}

std::string json_scores(const BenchResult& result) {
    return text::format(R"({{ "build_health": {}, "visual_usability": {}, "runtime_audio": {}, "total": {}, )"
                        R"("grade": "{}" }})",
                        result.build_health, result.visual_usability, result.runtime_audio, result.total, result.grade);
}

std::string text_report(const BenchResult& result) {
    std::string out = text::format(
        "[playtest-bench] {} ({}) [{}] -> {} {}/100 (BH:{}/40 VU:{}/35 RA:{}/25) {}\n", result.title, result.game_id,
        result.render_engine, result.grade, result.total, result.build_health, result.visual_usability,
        result.runtime_audio, result.pass ? "PASS" : "FAIL");
    text::append(out, "  perf: bake={:.1}ms avg={:.2}ms p95={:.2}ms max={:.2}ms | lint={}\n", result.bake_ms,
                 result.avg_frame_ms, result.p95_frame_ms, result.max_frame_ms, result.lint_issues);
    text::append(out,
                 "  visual: colors={} dom={:.1}% | diffs: idle={:.2}% start={:.2}% mid={:.2}% end={:.2}% "
                 "(max={:.2}%)\n",
                 result.unique_colors, result.dominant_color_pct, result.idle_diff_pct, result.start_diff_pct,
                 result.mid_diff_pct, result.end_diff_pct, result.max_input_diff_pct);
    text::append(out, "  runtime: hud_changed={} state_changed={} select_ok={} audio_rms={:.4}\n", result.hud_changed,
                 state_word(result, "n/a"), result.select_ok, result.audio_rms);
    for (size_t i = 0; i < result.states.size(); ++i) text::append(out, "  state[{}]: {}\n", i, result.states[i]);
    for (const std::string& warning : result.warnings) text::append(out, "  warn: {}\n", warning);
    return out;
}

} // namespace

void print_report(const BenchResult& result) {
    const std::string report = text_report(result);
    std::fwrite(report.data(), 1, report.size(), stdout);
}

std::string report_json(const BenchResult& result) {
    struct Field {
        std::string_view key;
        std::string value;
    };
    const Field fields[] = {
        {"target", json_text(result.target)},
        {"game_id", json_text(result.game_id)},
        {"title", json_text(result.title)},
        {"render_engine", json_text(result.render_engine)},
        {"is_cart", text::format("{}", result.is_cart)},
        {"lint_issues", text::format("{}", result.lint_issues)},
        {"bake_ms", text::number(result.bake_ms, 2)},
        {"frames_run", text::format("{}", result.frames_run)},
        {"avg_frame_ms", text::number(result.avg_frame_ms, 3)},
        {"p95_frame_ms", text::number(result.p95_frame_ms, 3)},
        {"max_frame_ms", text::number(result.max_frame_ms, 3)},
        {"unique_colors", text::format("{}", result.unique_colors)},
        {"dominant_color_pct", text::number(result.dominant_color_pct, 2)},
        {"idle_diff_pct", text::number(result.idle_diff_pct, 2)},
        {"start_diff_pct", text::number(result.start_diff_pct, 2)},
        {"play_mid_diff_pct", text::number(result.mid_diff_pct, 2)},
        {"play_end_diff_pct", text::number(result.end_diff_pct, 2)},
        {"max_input_diff_pct", text::number(result.max_input_diff_pct, 2)},
        {"hud_changed", text::format("{}", result.hud_changed)},
        {"state_changed", std::string(state_word(result, "null"))},
        {"states", json_list(result.states)},
        {"select_menu_ok", text::format("{}", result.select_ok)},
        {"audio_rms", text::number(result.audio_rms, 5)},
        {"scores", json_scores(result)},
        {"pass", text::format("{}", result.pass)},
        {"warnings", json_list(result.warnings)},
        {"screenshots", json_list(result.screenshots)},
    };
    std::string out = "{";
    for (const Field& field : fields) {
        text::append(out, "{}\n  \"{}\": {}", &field == fields ? "" : ",", field.key, field.value);
    }
    return out + "\n}";
}

} // namespace bench

#include "runner/bench/bench.h"

#include "app/export/png_file.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/read/lint.h"
#include "engine/codec/json.h"
#include "engine/scene/layered.h"
#include "games/native_games.h"
#include "runner/bench/play.h"
#include "runner/bench/score.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace bench {

namespace {

namespace fs = file::fs;

constexpr uint32_t MIN_FRAMES = 120;

// --- Files ---

// A failure names the file.
Result<> named(const Result<>& written, const fs::path& path) {
    if (written) return {};
    return fail("write {}: {}", path.string(), written.error());
}

Result<> write_files(const fs::path& folder, const Pictures& pictures, BenchResult& result) {
    if (const Result<> made = file::create_folders(folder); !made) {
        return fail("create_dir_all {}: {}", folder.string(), made.error());
    }

    const std::pair<const Canvas&, std::string_view> shots[] = {
        {pictures.waited, "_01_initial.png"},
        {pictures.started, "_02_after_start.png"},
        {pictures.middle, "_03_mid_action.png"},
        {pictures.end, "_04_end_action.png"},
    };
    for (const auto& [picture, name] : shots) {
        const fs::path path = folder / text::format("{}{}", result.game_id, name);
        TRY(named(exports::write_png_file(path, FRAME_WIDTH, FRAME_HEIGHT, picture), path));
        result.screenshots.push_back(path.string());
    }
    const fs::path path = folder / (result.game_id + "_bench_report.json");
    return named(file::write(path, report_json(result)), path);
}

// Games save while they are played. As long as this lives they do so in a folder of its own: the player's scores
// stay as they are, and every game starts as on a new device.
class OwnSaves {
public:
    OwnSaves() {
        if (const char* set = std::getenv(VARIABLE)) before_ = set;
        if (::mkdtemp(folder_.data()) == nullptr) std::perror("playtest-bench: no folder for saves");
        ::setenv(VARIABLE, folder_.c_str(), 1);
    }
    ~OwnSaves() {
        std::error_code ignored;
        fs::remove_all(folder_, ignored);
        if (before_) {
            ::setenv(VARIABLE, before_->c_str(), 1);
        } else {
            ::unsetenv(VARIABLE);
        }
    }
    OwnSaves(const OwnSaves&) = delete;

private:
    static constexpr const char* VARIABLE = "KEPLOW_SAVE_DIR";
    std::string folder_ = "/tmp/keplow-playing-XXXXXX";
    std::optional<std::string> before_;
};

// --- Targets ---

bool is_cart_file(std::string_view target) {
    std::error_code ignored;
    return target.ends_with(".json") || fs::is_regular_file(target, ignored);
}

Result<bool> report(const Result<BenchResult>& result, bool as_json) {
    if (!result) return fail("{}", result.error());
    if (as_json) {
        std::puts(report_json(*result).c_str());
    } else {
        print_report(*result);
    }
    return result->pass;
}

Result<bool> playtest_cart(std::string_view target, const BenchOptions& options) {
    const Result<std::string> text = file::read_text(target);
    if (!text) return fail("cannot read cart {}: {}", target, text.error());
    const JsonValue cart = json::parse(*text).value_or(nullptr);
    const LintMessages issues = cart::lint_cart(*text, json::get(cart, "prompt").text());
    const Result<std::unique_ptr<CartGame>> game = cart::game_from_json(*text);
    if (!game) return fail("CartGame parse failed for {}: {}", target, game.error());
    return report(run_playtest(target, **game, true, static_cast<uint32_t>(issues.size()), options), options.json);
}

Result<bool> playtest_native(std::string_view target, const BenchOptions& options) {
    std::vector<std::string> ids;
    for (const std::unique_ptr<Game>& game : games::native_games()) {
        if (game->id() == target) return report(run_playtest(target, *game, false, 0, options), options.json);
        ids.push_back(game->id());
    }
    return fail("unknown game id '{}'; available built-ins: {} (or pass a .json cart path or 'all-builtins')", target,
                text::join(ids, ", "));
}

Result<bool> playtest_all_natives(const BenchOptions& options) {
    std::vector<std::string> reports;
    bool pass = true;
    for (const std::unique_ptr<Game>& game : games::native_games()) {
        BenchOptions own = options;
        if (options.out) own.out = *options.out / game->id();
        const BenchResult result = TRY(run_playtest(game->id(), *game, false, 0, own));
        pass = pass && result.pass;
        if (options.json) {
            reports.push_back(report_json(result));
        } else {
            print_report(result);
        }
    }
    if (options.json) std::printf("[\n%s\n]\n", text::join(reports, ",\n").c_str());
    return pass;
}

} // namespace

Result<bool> playtest_main(std::string_view target, const BenchOptions& options) {
    const OwnSaves saves;
    if (target == "all-builtins") return playtest_all_natives(options);
    return is_cart_file(target) ? playtest_cart(target, options) : playtest_native(target, options);
}

Result<BenchResult> run_playtest(std::string_view target, Game& game, bool is_cart, uint32_t lint_issues,
                                 const BenchOptions& options) {
    BenchResult result;
    result.target = target;
    result.game_id = game.id();
    result.title = game.title();
    result.render_engine = ENGINE_NAMES[static_cast<size_t>(game.render_engine())];
    result.is_cart = is_cart;
    result.lint_issues = lint_issues;
    result.frames_run = std::max(options.frames, MIN_FRAMES);
    const Pictures pictures = play(game, result);
    score(result);
    if (options.out) TRY(write_files(*options.out, pictures, result));
    return result;
}

} // namespace bench

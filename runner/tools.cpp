#include "runner/tools.h"

#include "app/carts/catalogue.h"
#include "app/export/png_file.h"
#include "app/export/thumb.h"
#include "app/menus/settings_files.h"
#include "app/update/boot.h"
#include "engine/cart/read/lint.h"
#include "engine/codec/json.h"
#include "engine/render/render_context.h"
#include "engine/theme/pack/theme_cart.h"
#include "engine/theme/pack/writer.h"
#include "games/native_games.h"
#include "runner/bench/bench.h"
#include "runner/benchmark.h"
#include "runner/capture.h"
#include "runner/dump_creator.h"
#include "runner/dump_screenshots.h"
#include "version.h"

#include <algorithm>
#include <array>
#include <cstdio>

namespace runner {

namespace {

namespace fs = file::fs;

std::string_view word_or(Words words, size_t place, std::string_view missing) {
    return place < words.size() ? words[place] : missing;
}

// --- The program itself ---

Result<int> print_help(Words) {
    print(stdout, "Keplow Hub (pellago-engine v0.3)\n"
                  "Usage:\n"
                  "  keplow [--game <id>]\n"
                  "  keplow --benchmark [frames]\n"
                  "  keplow --playtest-bench <game-id|cart.json|all-builtins> [--out <dir>] [--frames <n>] [--json]\n"
                  "  keplow --dump-screenshots <dir>\n"
                  "  keplow --render-frames <cart.json> <dir>\n"
                  "  keplow --export-theme-packs <dir>\n"
                  "  keplow --dump-creator <dir> [cart.json ...]\n"
                  "  keplow --ai-test game|theme \"idea\"\n"
                  "  keplow --ai-edit cart.json change.txt\n");
    return 0;
}

Result<int> print_version(Words) {
    print(stdout, KEPLOW_VERSION "\n");
    return 0;
}

// For the launcher.
Result<int> install_update(Words) {
    TRY(ota::install_update(app::app_dir()));
    return 0;
}

// --- For the workshop ---

Result<int> measure_speed(Words words) {
    run_benchmark(games::native_games(), read_count(word_or(words, 0, "")).value_or(240));
    return 0;
}

Result<int> write_screenshots(Words words) {
    TRY(dump_screenshots(word_or(words, 0, "screenshots")));
    return 0;
}

Result<int> write_studio_screens(Words words) {
    TRY(dump_creator(word_or(words, 0, "creator-shots"), words.subspan(std::min<size_t>(words.size(), 1))));
    return 0;
}

// --- A cart, judged ---

Result<int> playtest(Words words) {
    bench::BenchOptions options;
    for (size_t i = 1; i < words.size(); ++i) {
        const bool has_value = i + 1 < words.size();
        if (words[i] == "--json") {
            options.json = true;
        } else if (words[i] == "--out" && has_value) {
            options.out = words[++i];
        } else if (words[i] == "--frames" && has_value) {
            const std::optional<uint32_t> frames = read_count(words[i + 1]);
            if (!frames) continue; // the word may be an option
            options.frames = *frames;
            ++i;
        }
    }
    const Result<bool> passed = bench::playtest_main(words[0], options);
    if (passed) return *passed ? 0 : 1;
    print(stderr, "playtest-bench error: {}\n", passed.error());
    return 2;
}

Result<int> lint_cart(Words words) {
    const std::string text = file::read_text(word_or(words, 0, "")).value_or("");
    const JsonValue cart = json::parse(text).value_or(nullptr);
    const LintMessages messages = cart::lint_cart(text, json::get(cart, "prompt").text());
    for (const std::string& message : messages) print(stderr, "{}\n", message);
    print(stdout, "{}\n", messages.size());
    return 0;
}

// --- A cart, drawn ---

Result<int> render_frames(Words words) {
    constexpr std::array<uint32_t, 3> GAPS = {12, 12, 12};
    const std::string cart = TRY(file::read_text(words[0]));
    const std::vector<Canvas> frames = TRY(thumb::render_cart_frames(cart, GAPS));
    const fs::path folder = words[1];
    TRY(file::create_folders(folder));
    for (size_t i = 0; i < frames.size(); ++i) TRY(write_frame(folder / text::format("f{}.png", i), frames[i]));
    return 0;
}

Result<int> write_thumb(Words words) {
    const std::string cart = TRY(file::read_text(words[0]));
    TRY(file::write(words[1], TRY(render_thumb(cart))));
    return 0;
}

Result<int> play_cart(Words words) {
    const std::string cart = TRY(file::read_text(words[0]));
    const std::vector<Shot> shots = TRY(play_moves(cart, words[2]));
    const fs::path folder = words[1];
    TRY(file::create_folders(folder));
    for (size_t i = 0; i < shots.size(); ++i) {
        TRY(write_frame(folder / text::format("s{}.png", i), shots[i].picture));
        print(stdout, "s{}: {}\n", i, shots[i].label);
    }
    return 0;
}

// --- The AI ---

Result<int> await_cart(Receiver<CreationReply> job) {
    TRY(job.wait().value_or(fail("no answer")));
    return 0;
}

Result<int> ask_for_cart(Words words) { return await_cart(ai_edit_cart(word_or(words, 1, "a tiny garden game"), {})); }

Result<int> ask_for_change(Words words) {
    std::array<std::string, 2> texts; // the cart, and what shall change
    for (size_t i = 0; i < texts.size(); ++i) {
        Result<std::string> text = file::read_text(words[i]);
        if (!text) {
            print(stderr, "{}: {}\n", words[i], text.error());
            return 1;
        }
        texts[i] = std::move(*text);
    }
    return await_cart(ai_edit_cart(texts[1], texts[0]));
}

// --- Pictures for the library ---

// Every game after a second and a half in which nobody plays.
Result<int> export_previews(Words words) {
    const fs::path folder = word_or(words, 0, "dist/previews");
    if (const Result<> made = file::create_folders(folder); !made) return fail(": {}", made.error());
    RenderContext context(0, 1.3F, -0.12F);
    Synth synth;
    for (const std::unique_ptr<Game>& game : catalogue::load_games()) {
        game->reset(context);
        for (int frame = 0; frame < 90; ++frame) game->update(context, {}, synth, 1 / 60.0F);
        game->render(context);
        const std::string path = folder / (game->id() + ".png");
        if (const Result<> written = write_frame(path, context.frame_colour); !written) {
            return fail(" {}: {}", path, written.error());
        }
        print(stdout, "exported {}\n", path);
    }
    return 0;
}

// --- Theme packs ---

Result<> export_pack(RenderContext& context, const ThemeDef& theme, const fs::path& folder) {
    print(stdout, "exported {}\n", TRY(theme_pack::write_theme_pack(context, theme, folder)).string());
    return {};
}

Result<int> export_theme_packs(Words words) {
    RenderContext context(0, 1.3F, -0.12F);
    for (const ThemeDef& theme : BUILT_IN_THEMES) {
        const Result<> written = export_pack(context, theme, word_or(words, 0, "dist/theme-packs"));
        if (!written) return fail("{}: {}", theme.title, written.error());
    }
    return 0;
}

Result<int> export_theme_cart(Words words) {
    const std::string cart = file::read_text(words[0]).value_or("");
    RenderContext context(0, 1.3F, -0.12F);
    TRY(export_pack(context, TRY(theme::theme_from_ai_cart(cart)), words[1]));
    return 0;
}

constexpr Tool TOOLS[] = {
    {.option = "-h", .run = print_help},
    {.option = "--help", .run = print_help},
    {.option = "--version", .run = print_version},
    {.option = "--install-update", .failure = "[ota] install: ", .run = install_update},
    {.option = "--benchmark", .run = measure_speed},
    {.option = "--playtest-bench",
     .needs = 1,
     .usage = "usage: keplow --playtest-bench <game-id|cart.json|all-builtins> [--out <dir>] [--frames <n>] [--json]",
     .run = playtest},
    {.option = "--dump-screenshots", .failure = "Error dumping screenshots: ", .run = write_screenshots},
    {.option = "--dump-creator", .failure = "Error dumping creator screens: ", .run = write_studio_screens},
    {.option = "--render-frames",
     .needs = 2,
     .usage = "usage: keplow --render-frames <cart.json> <dir>",
     .failure = "render-frames failed: ",
     .run = render_frames},
    {.option = "--render-thumb",
     .needs = 2,
     .usage = "usage: keplow --render-thumb <cart.json> <out.png>",
     .failure = "render-thumb failed: ",
     .run = write_thumb},
    {.option = "--play-moves",
     .needs = 3,
     .usage = "usage: keplow --play-moves <cart.json> <dir> \"<keys>:<frames> ... shot\"",
     .failure = "play-moves failed: ",
     .run = play_cart},
    {.option = "--ai-test", .failure = "failed: ", .run = ask_for_cart},
    {.option = "--ai-edit",
     .needs = 2,
     .usage = "usage: keplow --ai-edit cart.json change.txt",
     .failure = "failed: ",
     .run = ask_for_change},
    {.option = "--lint-cart", .run = lint_cart},
    {.option = "--export-previews", .failure = "export-previews", .run = export_previews},
    {.option = "--export-theme-packs", .failure = "export ", .run = export_theme_packs},
    {.option = "--export-theme-cart",
     .needs = 2,
     .usage = "usage: --export-theme-cart <theme.json> <dir>",
     .failure = "export: ",
     .run = export_theme_cart},
};

} // namespace

Result<> write_frame(const fs::path& path, const Canvas& frame) {
    return exports::write_png_file(path, FRAME_WIDTH, FRAME_HEIGHT, frame);
}

CommandLine read_command_line(Words words) {
    CommandLine line;
    for (size_t i = 0; i < words.size(); ++i) {
        const Tool* const tool = std::ranges::find(TOOLS, words[i], &Tool::option);
        if (tool != std::end(TOOLS)) {
            line.tool = tool;
            line.tool_words = words.subspan(i + 1);
            return line;
        }
        if (i + 1 == words.size()) break;
        if (words[i] == "--game") {
            line.game = words[++i];
        } else if (words[i] == "--frames") {
            const std::optional<uint64_t> frames = text::read_u64(words[i + 1]);
            if (!frames) continue; // the word may be an option
            line.frames = frames;
            ++i;
        }
    }
    return line;
}

int run_tool(const Tool& tool, Words words) {
    if (words.size() < tool.needs) {
        print(stderr, "{}\n", tool.usage);
        return 2;
    }
    const Result<int> code = tool.run(words);
    if (!code) {
        print(stderr, "{}{}\n", tool.failure, code.error());
        return 1;
    }
    // Results sent to a file may not have fitted on the card.
    if (std::fflush(stdout) != 0 || std::ferror(stdout)) {
        print(stderr, "keplow: the output can't be written\n");
        return 1;
    }
    return *code;
}

} // namespace runner

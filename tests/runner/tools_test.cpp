#include "runner/tools.h"

#include "engine/base/file.h"

#include <gtest/gtest.h>

#include <algorithm>

#include <unistd.h>

namespace {

struct Outcome {
    int code;
    std::string out;
    std::string error;

    bool operator==(const Outcome&) const = default;
};

void PrintTo(const Outcome& outcome, std::ostream* to) {
    *to << outcome.code << " out: " << outcome.out << " error: " << outcome.error;
}

Outcome run(std::string_view command) {
    const std::vector<std::string_view> words = text::words(command);
    const runner::CommandLine line = runner::read_command_line(words);
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    const int code = runner::run_tool(*line.tool, line.tool_words);
    std::string out = testing::internal::GetCapturedStdout();
    return {code, std::move(out), testing::internal::GetCapturedStderr()};
}

} // namespace

TEST(CommandLine, IsWalkedFromLeftToRight) {
    struct Case {
        std::string_view words;
        std::string_view tool;
        size_t tool_words;
        std::string_view game;
        std::optional<uint64_t> frames;
    };
    const Case cases[] = {
        {"", "", 0, "none", {}},
        {"--game x --benchmark", "--benchmark", 0, "x", {}},
        {"--benchmark 100 --game x", "--benchmark", 3, "none", {}},
        {"--game --version", "", 0, "--version", {}},
        {"--game a --game b --game", "", 0, "b", {}},
        {"--frames abc", "", 0, "none", {}},
        {"--frames --game x --frames +30", "", 0, "x", 30},
        {"--frames -3 --frames", "", 0, "none", {}},
        {"--frames 18446744073709551615", "", 0, "none", UINT64_MAX},
        {"-H --HELP what -h", "-h", 0, "none", {}},
    };
    for (const Case& expected : cases) {
        const std::vector<std::string_view> words = text::words(expected.words);
        const runner::CommandLine line = runner::read_command_line(words);
        EXPECT_EQ(line.tool ? line.tool->option : "", expected.tool) << expected.words;
        EXPECT_EQ(line.tool_words.size(), expected.tool_words) << expected.words;
        EXPECT_EQ(line.game.value_or("none"), expected.game) << expected.words;
        EXPECT_EQ(line.frames, expected.frames) << expected.words;
    }
}

TEST(Tools, SayWhatIsWrong) {
    const std::string notice = "failed: Make games on Keplow (beta) Desktop, Web, or Android\n";
    const std::string missing = "No such file or directory\n";
    const std::pair<const char*, Outcome> cases[] = {
        {"--version", {0, "0.1.5\n", ""}},
        {"--render-frames cart.json", {2, "", "usage: keplow --render-frames <cart.json> <dir>\n"}},
        {"--export-theme-cart x", {2, "", "usage: --export-theme-cart <theme.json> <dir>\n"}},
        {"--render-frames /no/cart /no/dir", {1, "", "render-frames failed: " + missing}},
        {"--render-thumb /no/cart /no/out", {1, "", "render-thumb failed: " + missing}},
        {"--play-moves /no/cart /no/dir shot", {1, "", "play-moves failed: " + missing}},
        {"--export-previews /dev/null/no", {1, "", "export-previews: Not a directory\n"}},
        {"--ai-test theme", {1, "", notice}},
        {"--ai-edit /dev/null /no/change", {1, "", "/no/change: " + missing}},
        {"--ai-edit /dev/null /dev/null", {1, "", notice}},
    };
    for (const auto& [command, outcome] : cases) EXPECT_EQ(run(command), outcome) << command;
}

TEST(Tools, LintCountsWhatItPrints) {
    const Outcome outcome = run("--lint-cart");
    EXPECT_EQ(outcome.code, 0);
    EXPECT_EQ(outcome.out, text::format("{}\n", std::ranges::count(outcome.error, '\n')));
    EXPECT_NE(outcome.out, "0\n");
}

TEST(Tools, FailWhenTheirOutputIsLost) {
    const std::vector<std::string_view> words = {"--version"};
    const runner::CommandLine line = runner::read_command_line(words);
    const auto print_to_full_card = [&] {
        if (std::freopen("/dev/full", "w", stdout)) std::exit(runner::run_tool(*line.tool, line.tool_words));
    };
    EXPECT_EXIT(print_to_full_card(), testing::ExitedWithCode(1), "the output can't be written");
}

TEST(Tools, DrawACart) {
    const file::fs::path folder = file::fs::temp_directory_path() / text::format("keplow-tools-{}", ::getpid());
    const std::string cart = folder / "cart.json";
    ASSERT_TRUE(file::write_atomic(cart, R"({"id": "plain", "auto_scene": false})"));
    EXPECT_EQ(run(text::format("--render-frames {} {}/new/folder", cart, folder.string())), Outcome(0, "", ""));
    EXPECT_EQ(file::fs::file_size(folder / "new/folder/f3.png"), 302768U);
    EXPECT_EQ(run(text::format("--render-thumb {} {}.png", cart, cart)), Outcome(0, "", ""));
    EXPECT_TRUE(file::read(cart + ".png")->starts_with("\x89PNG"));
    const Outcome played = run(text::format("--play-moves {} {} shot", cart, folder.string()));
    EXPECT_EQ(played, Outcome(0, "s0: Survive for 45 seconds\n", ""));
    EXPECT_EQ(file::fs::file_size(folder / "s0.png"), 302768U);
    file::fs::remove_all(folder);
}

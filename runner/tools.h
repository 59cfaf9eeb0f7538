// What keplow does from the command line, without a screen: one tool for each option.
#pragma once

#include "engine/base/file.h"
#include "engine/render/canvas.h"

#include <cstdint>
#include <cstdio>
#include <optional>
#include <span>
#include <string_view>

namespace runner {

using Words = std::span<const std::string_view>;

struct Tool {
    std::string_view option;
    size_t needs = 0;              // words that must follow
    std::string_view usage = {};   // shown when they don't
    std::string_view failure = {}; // stands before the text of a failure
    Result<int> (*run)(Words) = nullptr; // gives the exit code
};

// The first tool that the words name, or how to play.
struct CommandLine {
    const Tool* tool = nullptr;
    Words tool_words; // all that follow its option
    std::optional<std::string_view> game;
    std::optional<uint64_t> frames; // after which the program ends
};

CommandLine read_command_line(Words words);
// Runs the tool to its end and returns the program's exit code.
int run_tool(const Tool& tool, Words words);

// --- For the tools ---

// print(stderr, "{}: {}\n", path, error);
template <class... Args>
void print(std::FILE* out, text::Pattern<std::type_identity_t<Args>...> pattern, const Args&... args) {
    const std::string line = text::format(pattern, args...);
    std::fwrite(line.data(), 1, line.size(), out);
}
// As a PNG file.
Result<> write_frame(const file::fs::path& path, const Canvas& frame);

// A number of frames: digits, behind a "+" if need be.
inline std::optional<uint32_t> read_count(std::string_view word) {
    const std::optional<uint64_t> count = text::read_u64(word);
    if (!count || *count > UINT32_MAX) return std::nullopt;
    return static_cast<uint32_t>(*count);
}

} // namespace runner

/*
 * Writes random script text of one to three calls, and can take out the line that an error names.
 * Each choice comes from the Chooser handed along. A call gets up to nine arguments of whatever
 * kind, without regard to what the function takes.
 */
#include "tests/fuzz/calls.h"

#include "engine/base/result.h"
#include "engine/base/text.h"

namespace {

constexpr std::string_view NUMBERS[] = {"0",    "1",      "2.5",   "-3",  "0.001", "20",  "60",   "150",
                                        "1e-9", "-2048",  "2048",  "1e6", "-1e9",  "1e38", "1e300", "0/0"};
constexpr std::string_view OPTIONS[] = {"scale", "seed", "n",    "r2",     "phase", "walk",  "size", "sag",  "shape",
                                        "shade", "fly",  "pool", "height", "peak",  "count", "yaw",  "rise", "wall"};

std::string_view one_of(std::span<const std::string_view> list, Chooser& random) {
    return list[random.below(list.size())];
}

std::string number(Chooser& random) {
    if (random.below(3) == 0) return std::string(one_of(NUMBERS, random));
    // Gives -8 to 15. The cast comes before the subtraction, as an unsigned 3 - 8 would wrap to a
    // huge number.
    return text::format("{}", static_cast<int>(random.below(24)) - 8);
}

std::string argument(std::span<const std::string_view> words, Chooser& random) {
    // Of twelve outcomes seven give a number, two a word as it stands, and one each a table of up
    // to 69 triples, up to five numbers or up to five options.
    const size_t kind = random.below(12);
    if (kind < 7) return number(random);
    if (kind < 9) return std::string(one_of(words, random));
    std::string out = "{";
    for (size_t i = random.below(kind == 9 ? 70 : 6); i > 0; --i) {
        if (kind == 9) out += "{" + number(random) + "," + number(random) + "," + number(random) + "},";
        else if (kind == 10) out += number(random) + ",";
        else out += std::string(one_of(OPTIONS, random)) + "=" + number(random) + ",";
    }
    return out + "}";
}

} // namespace

std::string any_calls(std::span<const std::string_view> functions, std::span<const std::string_view> words,
                      Chooser& random) {
    std::string out;
    for (size_t i = 1 + random.below(3); i > 0; --i) {
        out += std::string(one_of(functions, random)) + "(";
        const size_t count = random.below(10);
        for (size_t k = 0; k < count; ++k) out += (k > 0 ? "," : "") + argument(words, random);
        out += ")\n";
    }
    return out;
}

std::optional<std::string> without_bad_line(std::string_view script, std::string_view error) {
    constexpr std::string_view LINE = "line ";
    if (!error.starts_with(LINE)) return std::nullopt;
    error.remove_prefix(LINE.size());
    const std::optional<uint64_t> line = text::read_u64(error.substr(0, error.find(':')));
    if (!line) return std::nullopt;
    std::vector<std::string_view> lines = text::split(script, '\n');
    if (*line < 1 || *line > lines.size()) stop_program("script: an error in a line that there isn't");
    lines.erase(lines.begin() + static_cast<ptrdiff_t>(*line - 1));
    return text::join({lines.begin(), lines.end()}, "\n");
}

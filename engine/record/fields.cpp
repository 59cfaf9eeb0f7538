/*
 * Reads texts, words, numbers, colours and places from a cart's JSON into plain values. Input that
 * does not fit yields a fallback, an empty result or nullopt, so callers can read on past a bad
 * field; only an upside-down range given by the caller stops the program. The larger readers rest
 * on the smaller ones, such as read_color on lenient_byte and grid_cells on read_cell. Nothing is
 * remembered between calls.
 */
#include "engine/record/fields.h"

#include "engine/record/record.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace cart {

// --- Texts ---

namespace {

// Line breaks and tabs count too, so a cleaned text is a single line.
bool is_control(char32_t c) { return c < 0x20 || (c >= 0x7F && c < 0xA0); }

} // namespace

std::string clean_text(std::string_view text, size_t max_chars) {
    std::string kept;
    // next_char moves `at` forward, by whole characters and not bytes.
    for (size_t at = 0; at < text.size();) {
        const char32_t c = text::next_char(text, at);
        if (!is_control(c)) text::append_char(kept, c);
    }
    // Control characters go first, then outer spaces, then the surplus, so neither of the first
    // two uses up max_chars. The result is copied because `kept` ends here.
    return std::string(text::first_chars(text::trim(kept), max_chars));
}

// The fallback is for values that are not strings. A string with nothing left after cleaning gives
// an empty text.
std::string clean_text(const JsonValue& value, size_t max_chars, std::string_view other) {
    return value.is_string() ? clean_text(value.text(), max_chars) : std::string(other);
}

std::vector<std::string> clean_lines(const JsonValue& list, size_t max_lines, size_t max_chars) {
    std::vector<std::string> lines;
    for (const JsonValue& item : list.items()) {
        // Counts the lines kept, so empty ones do not use up the limit.
        if (lines.size() == max_lines) break;
        std::string line = clean_text(item.text(), max_chars);
        if (!line.empty()) lines.push_back(std::move(line));
    }
    return lines;
}

// A run of other characters becomes one dash, and none stands at either end: "Hello,  World!"
// gives "hello-world". A text without letters or digits gets the fixed name.
std::string slug(std::string_view text) {
    constexpr size_t MAX_SIZE = 32;
    std::string out;
    for (const char c : text) {
        if (out.size() == MAX_SIZE) break;
        if (text::is_letter(c) || text::is_digit(c)) {
            out += text::lower(c);
        } else if (!out.empty() && out.back() != '-') {
            out += '-';
        }
    }
    if (out.ends_with('-')) out.pop_back();
    return out.empty() ? "ai-cart" : out;
}

std::string lines_text(const JsonValue& value) {
    if (!value.is_array()) return std::string(value.text());
    std::string out;
    for (const JsonValue& line : value.items()) {
        // Compares addresses to find the first line. Testing whether `out` is empty would lose the
        // break after an empty first line.
        if (&line != value.items().data()) out += '\n';
        out += line.text();
    }
    return out;
}

// Empty pieces are kept: "a,,b/" gives "a", "", "b" and "", and an empty text gives one empty
// piece. The pieces point into `text`, which must outlive them.
std::vector<std::string_view> split_list(std::string_view text) {
    std::vector<std::string_view> pieces;
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find_first_of(",|/", start), text.size());
        pieces.push_back(text.substr(start, end - start));
        start = end + 1;
    }
    return pieces;
}

// Dashes are replaced whatever `from` is.
std::string unify_separators(std::string_view text, char from, char to) {
    std::string out(text);
    std::ranges::replace_if(out, [from](char c) { return c == from || c == '-'; }, to);
    return out;
}

// --- Words ---

std::string keyword(const JsonValue& value) {
    // " Fire-Ball " and "fire ball" both become "fire_ball".
    return unify_separators(text::lower(text::trim(value.text())), ' ', '_');
}

// Compares whole words in a list separated by single spaces.
bool is_one_of(std::string_view word, std::string_view words) {
    while (!words.empty()) {
        const size_t end = std::min(words.find(' '), words.size());
        if (words.substr(0, end) == word) return true;
        // The last word has no space after it, so end + 1 would run past the end without the
        // limit.
        words.remove_prefix(std::min(end + 1, words.size()));
    }
    return false;
}

// Finds a word inside a longer one as well, unlike is_one_of: "starfish" contains "fish".
bool contains_any(std::string_view text, std::string_view words) {
    return std::ranges::any_of(text::words(words), [text](std::string_view word) { return text.contains(word); });
}

// --- Numbers, flags and colours ---

float lenient_f32(const JsonValue& value, float other, float min, float max) {
    // std::clamp needs min <= max. The negation also stops on a NaN bound.
    if (!(min <= max)) stop_program("cart: a number's range is upside down");
    const std::optional<double> number = json::lenient_f64(value);
    // The fallback is returned as given, even if it lies outside the range.
    if (!number || !std::isfinite(*number)) return other;
    return std::clamp(num::to_f32(*number), min, max);
}

std::optional<float> optional_f32(const JsonValue& value, float min, float max) {
    const std::optional<double> number = json::lenient_f64(value);
    // Only NaN is refused here, so an infinite number goes on to the clamp, where lenient_f32
    // would fall back.
    if (!number || std::isnan(*number)) return std::nullopt;
    return std::clamp(num::to_f32(*number), min, max);
}

std::optional<uint8_t> lenient_byte(const JsonValue& value) {
    const std::optional<double> number = json::lenient_f64(value);
    if (!number || !std::isfinite(*number)) return std::nullopt;
    // Clamped before the conversion, so 300 gives 255 and -5 gives 0 rather than wrapping round.
    return num::to_u8(std::round(std::clamp(num::to_f32(*number), 0.0F, 255.0F)));
}

std::optional<RGB> read_hex_color(std::string_view digits) {
    // Drops leading '#' signs. If nothing else follows, find_first_not_of returns npos, and the
    // limit leaves an empty text that fails the size test.
    digits.remove_prefix(std::min(digits.find_first_not_of('#'), digits.size()));
    if (digits.size() != 6) return std::nullopt;
    uint32_t packed = 0;
    for (const char digit : digits) {
        // A digit's position in this string is its value. "#ff8000" packs into 0xff8000 and comes
        // apart as 255, 128, 0.
        const size_t nibble = std::string_view("0123456789abcdef").find(text::lower(digit));
        if (nibble == std::string_view::npos) return std::nullopt;
        packed = packed << 4 | static_cast<uint32_t>(nibble);
    }
    return RGB{static_cast<uint8_t>(packed >> 16), static_cast<uint8_t>(packed >> 8), static_cast<uint8_t>(packed)};
}

// A bad string or a short list gives the whole fallback, while a single unreadable channel takes
// only that channel from it. Channels after the third are ignored.
RGB read_color(const JsonValue& value, RGB other) {
    if (value.is_string()) return read_hex_color(value.text()).value_or(other);
    const std::span<const JsonValue> channels = value.items();
    if (channels.size() < 3) return other;
    return {lenient_byte(channels[0]).value_or(other.r), lenient_byte(channels[1]).value_or(other.g),
            lenient_byte(channels[2]).value_or(other.b)};
}

// --- Places ---

namespace {

std::optional<GridCell> read_cell(const JsonValue& value, int32_t cols, int32_t rows) {
    if (value.items().size() < 2) return std::nullopt;
    // -1 stands for a coordinate that cannot be read, and the next test refuses it along with
    // cells outside the grid.
    const GridCell cell{lenient_int(value.items()[0], -1, -1, 20), lenient_int(value.items()[1], -1, -1, 20)};
    if (cell.x < 0 || cell.y < 0 || cell.x >= cols || cell.y >= rows) return std::nullopt;
    return cell;
}

} // namespace

std::optional<GridCell> grid_cell(const JsonValue& object, std::string_view key, int32_t cols, int32_t rows) {
    return read_cell(json::get(object, key), cols, rows);
}

std::vector<GridCell> grid_cells(const JsonValue& object, std::string_view key, size_t limit, int32_t cols,
                                 int32_t rows) {
    const std::span<const JsonValue> list = json::get(object, key).items();
    std::vector<GridCell> cells;
    // The limit counts entries read, not cells kept, so a bad entry uses up a place. Order and
    // duplicates stay as they are.
    for (const JsonValue& value : list.first(std::min(limit, list.size()))) {
        if (const std::optional<GridCell> cell = read_cell(value, cols, rows)) cells.push_back(*cell);
    }
    return cells;
}

// All four numbers are needed. The corners may come in either order: min [5, 1] and max [2, 3]
// give 2, 1, 5, 3.
std::optional<GroundBox> read_box(const JsonValue& value) {
    const JsonValue& min = json::get(value, "min");
    const JsonValue& max = json::get(value, "max");
    const std::optional<double> x0 = json::lenient_f64(json::at(min, 0));
    const std::optional<double> y0 = json::lenient_f64(json::at(min, 1));
    const std::optional<double> x1 = json::lenient_f64(json::at(max, 0));
    const std::optional<double> y1 = json::lenient_f64(json::at(max, 1));
    if (!x0 || !y0 || !x1 || !y1) return std::nullopt;
    const Vec2 a{num::to_f32(*x0), num::to_f32(*y0)};
    const Vec2 b{num::to_f32(*x1), num::to_f32(*y1)};
    return GroundBox{std::fmin(a.x, b.x), std::fmin(a.y, b.y), std::fmax(a.x, b.x), std::fmax(a.y, b.y)};
}

} // namespace cart

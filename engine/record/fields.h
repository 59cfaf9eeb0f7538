// Readers of single cart values. People and AIs write carts in a hurry, so no reader fails: what it can't use gives
// the caller's default.
//
//     record.speed = cart::lenient_f32(json::get(player, "speed"), 4.5F, 2, 9);
//     record.look = cart::read_word(json::get(player, "look"), LOOKS, Look::plain);
#pragma once

#include "engine/base/number.h"
#include "engine/codec/json.h"
#include "engine/render/colour.h"

#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum class MusicMood : uint8_t;
struct GridCell;

namespace cart {

// --- Texts ---

// Without control characters and outer blanks, cut to `max_chars` characters.
std::string clean_text(std::string_view text, size_t max_chars);
// The same of a text value; any other value gives `other` as it stands.
std::string clean_text(const JsonValue& value, size_t max_chars, std::string_view other);
// The cleaned texts of an array; empty ones don't count.
std::vector<std::string> clean_lines(const JsonValue& list, size_t max_lines, size_t max_chars);
// A name for files and addresses: 1 to 32 bytes of a-z, 0-9 and '-'.
std::string slug(std::string_view text);
// A text, or an array of lines; a line that is no text stays empty.
std::string lines_text(const JsonValue& value);
// The pieces between ',', '|' and '/', untrimmed.
std::vector<std::string_view> split_list(std::string_view text);
// Puts `to` in the place of every `from` and every '-'.
std::string unify_separators(std::string_view text, char from, char to);

// --- Words ---

// Trimmed, in lower case, with '_' for blanks and dashes; empty for anything but a text.
std::string keyword(const JsonValue& value);

// A value and the keywords that stand for it, with blanks between them. A table is an array of these:
//     constexpr Words<WeatherKind> WEATHERS[] = {{WeatherKind::rain, "rain drizzle"}, ...
template <class Value>
struct Words {
    Value value;
    std::string_view words;
};

bool is_one_of(std::string_view word, std::string_view words);
// Whether any of the words, with blanks between them, occurs anywhere in the text.
bool contains_any(std::string_view text, std::string_view words);

template <class Value, size_t Count>
std::optional<Value> find_word(std::string_view word, const Words<Value> (&table)[Count]) {
    for (const Words<Value>& row : table) {
        if (is_one_of(word, row.words)) return row.value;
    }
    return std::nullopt;
}

template <class Value, size_t Count>
Value read_word(const JsonValue& value, const Words<Value> (&table)[Count], Value other) {
    return find_word(keyword(value), table).value_or(other);
}

// The music that a keyword asks for.
MusicMood music_preset(std::string_view word);

// --- Numbers, flags and colours ---

// A number, or a text that holds one, within min..max. What is not finite gives the default, which may lie outside.
float lenient_f32(const JsonValue& value, float other, float min, float max);
// The same, cut to a whole number: lenient_int<uint32_t>(value, 3, 1, 9).
template <std::integral Int>
Int lenient_int(const JsonValue& value, Int other, Int min, Int max) {
    const auto as_float = [](Int number) { return static_cast<float>(number); };
    return num::to<Int>(lenient_f32(value, as_float(other), as_float(min), as_float(max)));
}
// A number that the cart may leave out.
std::optional<float> optional_f32(const JsonValue& value, float min, float max);
// A finite number, rounded and within 0..255.
std::optional<uint8_t> lenient_byte(const JsonValue& value);
using json::lenient_bool;
using json::is_true;
// Six digits, with or without '#'.
std::optional<RGB> read_hex_color(std::string_view digits);
// "#rrggbb" or [r, g, b].
RGB read_color(const JsonValue& value, RGB other);

// --- Places ---

// The cell [x, y] under a key, if the board has it.
std::optional<GridCell> grid_cell(const JsonValue& object, std::string_view key, int32_t cols, int32_t rows);
// Those of the list's first `limit` elements that the board has.
std::vector<GridCell> grid_cells(const JsonValue& object, std::string_view key, size_t limit, int32_t cols,
                                 int32_t rows);

// A rectangle on the ground, x0 <= x1 and y0 <= y1.
struct GroundBox {
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
};
// From the corners "min" and "max", in either order.
std::optional<GroundBox> read_box(const JsonValue& value);

} // namespace cart

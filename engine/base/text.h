// UTF-8 text. Characters are code points, sizes are bytes, and nothing depends on the locale.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace text {

// --- Characters ---

bool is_utf8(std::string_view text);
// Replaces every malformed sequence by U+FFFD.
std::string to_utf8(std::string_view bytes);
// The character at `position`, which moves behind it. The text must be UTF-8 and not at its end.
char32_t next_char(std::string_view text, size_t& position);
void append_char(std::string& text, char32_t character);
size_t char_count(std::string_view text);
// The first `count` characters, or all of a shorter text.
std::string_view first_chars(std::string_view text, size_t count);
// The longest start of the text that has at most `size` bytes and cuts no character.
std::string_view first_bytes(std::string_view text, size_t size);

// --- Blanks and letter case ---

// Unicode white space.
bool is_blank(char32_t character);
std::string_view trim(std::string_view text);
std::string_view trim_start(std::string_view text);
std::string_view trim_end(std::string_view text);

// ASCII letters only; every other character stays as it is.
constexpr char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }
constexpr char upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }
constexpr bool is_digit(char c) { return c >= '0' && c <= '9'; }
constexpr bool is_letter(char c) { return lower(c) >= 'a' && lower(c) <= 'z'; }
std::string lower(std::string_view text);
std::string upper(std::string_view text);
bool equal_ignoring_case(std::string_view a, std::string_view b);

// --- Pieces ---

std::vector<std::string_view> split(std::string_view text, char separator);
// Without their line ends ("\n" or "\r\n"); a final line end starts no further line.
std::vector<std::string_view> lines(std::string_view text);
std::vector<std::string_view> words(std::string_view text);
std::string join(const std::vector<std::string>& parts, std::string_view separator);
std::string replace_all(std::string_view text, std::string_view from, std::string_view to);

// --- Numbers ---

// Decimal: an optional sign, digits with an optional point, an optional exponent; also "inf", "infinity" and
// "nan" in any letter case. Too large gives an infinity, too small gives 0. The whole text must be the number.
std::optional<double> read_f64(std::string_view text);
std::optional<float> read_f32(std::string_view text);
// Decimal digits behind an optional sign; nothing when the value does not fit.
std::optional<uint64_t> read_u64(std::string_view text);

// The shortest digits that read back to the same value, never with an exponent; a whole number has no point.
std::string number(double value);
std::string number(float value);
// With exactly `decimals` digits behind the point, correctly rounded.
std::string number(double value, int decimals);

// --- Formatting ---

// One value to be put into a pattern.
struct Argument {
    enum class Kind : uint8_t { Text, Signed, Unsigned, F32, F64 };
    Kind kind = Kind::Text;
    std::string_view text;
    union {
        int64_t signed_value = 0;
        uint64_t unsigned_value;
        float f32;
        double f64;
    };

    Argument(std::string_view value) : text(value) {}
    Argument(const std::string& value) : text(value) {}
    Argument(const char* value) : text(value) {}
    Argument(bool value) : text(value ? "true" : "false") {}
    Argument(float value) : kind(Kind::F32), f32(value) {}
    Argument(double value) : kind(Kind::F64), f64(value) {}
    template <std::signed_integral Int>
    Argument(Int value) : kind(Kind::Signed), signed_value(value) {}
    template <std::unsigned_integral Int>
    Argument(Int value) : kind(Kind::Unsigned), unsigned_value(value) {}
    Argument(char) = delete; // a character or a number? Say std::string_view(&c, 1) or int{c}.
};

// A pattern with one {} for each argument, checked when the program is compiled. Inside the braces, behind a
// colon: '<' or '>' to align, a leading 0 to fill with zeros, a width, a point with the number of decimals, X
// for upper-case hexadecimal. Texts align left and numbers right. "{{" and "}}" are the braces themselves.
template <class... Args>
struct Pattern {
    std::string_view text;

    template <size_t Size>
    consteval Pattern(const char (&literal)[Size]) : text(literal, Size - 1) {
        size_t places = 0;
        for (size_t i = 0; i < text.size(); ++i) {
            if (text[i] != '{' && text[i] != '}') continue;
            if (i + 1 < text.size() && text[i + 1] == text[i]) {
                ++i;
                continue;
            }
            if (text[i] == '}') throw "a single } in a pattern";
            i = text.find('}', i);
            if (i == text.npos) throw "an open { in a pattern";
            ++places;
        }
        if (places != sizeof...(Args)) throw "a pattern needs one {} for each argument";
    }
};

void append_formatted(std::string& out, std::string_view pattern, const Argument* arguments);

// Appends to a text that is already there.
template <class... Args>
void append(std::string& out, Pattern<std::type_identity_t<Args>...> pattern, const Args&... args) {
    const std::array<Argument, sizeof...(Args) + 1> arguments{Argument(args)..., Argument("")};
    append_formatted(out, pattern.text, arguments.data());
}

template <class... Args>
std::string format(Pattern<std::type_identity_t<Args>...> pattern, const Args&... args) {
    std::string out;
    const std::array<Argument, sizeof...(Args) + 1> arguments{Argument(args)..., Argument("")};
    append_formatted(out, pattern.text, arguments.data());
    return out;
}

} // namespace text

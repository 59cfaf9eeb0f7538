/*
 * Checks, cuts and builds UTF-8 text, and turns numbers into text and back. Byte sequences are
 * judged in decode alone: is_utf8, to_utf8 and next_char wrap it, and trimming, first_chars and
 * words walk the text through next_char. Formatting starts in append_formatted, which finds the
 * places in a pattern, goes on to append_argument, which pads, and from there to digits_of and
 * number. Functions that return views give pieces of the caller's text, which must outlive them.
 * No state is kept between calls.
 */
#include "engine/base/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace text {

namespace {

// Lies above U+10FFFF, so no decoded character can equal it.
constexpr char32_t MALFORMED = 0xFFFFFFFF;

// Reads one character; a malformed sequence gives MALFORMED and moves over its longest valid start.
char32_t decode(std::string_view text, size_t& position) {
    const auto byte = [&](size_t i) { return static_cast<uint8_t>(text[i]); };
    // There is no check here: the caller makes sure that the position is inside the text.
    const uint8_t first = byte(position++);
    if (first < 0x80) return first;
    // 0x80 to 0xBF can only continue a character, 0xC0 and 0xC1 could only start overlong forms,
    // and from 0xF5 on the values would pass U+10FFFF.
    if (first < 0xC2 || first > 0xF4) return MALFORMED;

    const int more = first < 0xE0 ? 1 : first < 0xF0 ? 2 : 3;
    // The mask keeps the value bits of the first byte: 0x1F, 0x0F or 0x07 for one, two or three
    // more bytes. E2 82 AC starts with 2, grows to 0x82 and ends as 0x20AC.
    char32_t character = first & (0x3F >> more);
    for (int i = 0; i < more; ++i) {
        uint8_t low = 0x80, high = 0xBF;
        if (i == 0) { // the second byte rules out overlong forms, surrogates and values above U+10FFFF
            if (first == 0xE0) low = 0xA0;
            if (first == 0xED) high = 0x9F;
            if (first == 0xF0) low = 0x90;
            if (first == 0xF4) high = 0x8F;
        }
        // The byte that doesn't fit is not consumed, so it is read again as a start: E2 82 41
        // gives MALFORMED once and then 'A'.
        if (position >= text.size() || byte(position) < low || byte(position) > high) return MALFORMED;
        character = character << 6 | (byte(position++) & 0x3F);
    }
    return character;
}

// Steps back over continuation bytes to the start of the character that ends at `end`, which must
// not be 0.
size_t previous_char(std::string_view text, size_t end) {
    size_t start = end - 1;
    while (start > 0 && (static_cast<uint8_t>(text[start]) & 0xC0) == 0x80) --start;
    return start;
}

// std::from_chars knows no leading plus sign.
std::string_view without_plus(std::string_view text) {
    // "+5" becomes "5", but "+-5" keeps its plus, so that from_chars refuses it instead of reading
    // -5.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-' && text[1] != '+') text.remove_prefix(1);
    return text;
}

template <class Int>
std::optional<Int> read_integer(std::string_view text) {
    text = without_plus(text);
    Int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // The number must reach the end of the text: "12a" gives nothing, not 12.
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return value;
}

// Says whether a number that std::from_chars finds out of range is too large rather than too small.
bool is_huge(std::string_view text) {
    // Estimates the power of ten from the exponent and the place of the first digit that isn't 0.
    // "1e400" gives 400 + 1, which is huge; "0.001e-400" gives -400 - 3, which is tiny.
    const size_t mark = std::min(text.find_first_of("eE"), text.size());
    int64_t exponent = 0;
    if (mark < text.size()) {
        std::string_view digits = without_plus(text.substr(mark + 1));
        const bool negative = digits.starts_with('-');
        // An exponent that doesn't even fit 64 bits counts as a very large or very small one, by
        // its sign.
        exponent = read_integer<int64_t>(digits).value_or(negative ? INT32_MIN : INT32_MAX);
    }
    std::string_view mantissa = text.substr(0, mark);
    if (mantissa.starts_with('-')) mantissa.remove_prefix(1);
    const size_t point = std::min(mantissa.find('.'), mantissa.size());
    const size_t first = mantissa.find_first_of("123456789");
    // Behind the point this is one off, as the point itself is counted. That does no harm: numbers
    // out of range are dozens of powers of ten away from 1.
    const auto magnitude = static_cast<int64_t>(point) - static_cast<int64_t>(first);
    return exponent + magnitude > 0;
}

template <class Float>
std::optional<Float> read_float(std::string_view text) {
    text = without_plus(text);
    Float value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // Out of range is not refused here: from_chars still moves `end` behind the whole number, so
    // trailing text is noticed in that case too.
    if (end != text.data() + text.size() || error == std::errc::invalid_argument) return std::nullopt;
    if (text.find('(') != text.npos) return std::nullopt; // "nan(...)"
    if (error == std::errc::result_out_of_range) {
        // from_chars leaves the value untouched when it is out of range, so the result is set
        // here. The sign follows separately: "-1e400" gives -inf and "-1e-400" gives -0.
        value = is_huge(text) ? std::numeric_limits<Float>::infinity() : Float{0};
        if (text.starts_with('-')) value = -value;
    }
    return value;
}

template <class Float>
std::string shortest(Float value) {
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value < 0 ? "-inf" : "inf";

    // The scientific form gives the shortest digits; they are then set out in full.
    char buffer[40];
    const char* end = std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::scientific).ptr;
    std::string_view written(buffer, static_cast<size_t>(end - buffer));
    std::string out;
    if (written[0] == '-') {
        out = "-";
        written.remove_prefix(1);
    }
    const size_t mark = written.find('e');
    // The scientific form has an exponent each time, with a sign and at least two digits, so the
    // optional is never empty.
    const auto exponent = static_cast<int>(*read_integer<int64_t>(without_plus(written.substr(mark + 1))));
    std::string digits(1, written[0]);
    // A single digit, as in "5e+00", has its mark at 1 and no fraction; taking one from there
    // would read into the exponent.
    if (mark > 2) digits += written.substr(2, mark - 2);

    // How many digits stand before the point. 0.00125 is written "1.25e-03": digits "125" and -2,
    // so two zeros follow "0.". 1200 has digits "12" and 4, so two zeros are appended. 12.5 has
    // "125" and 2, so the point goes between.
    const int before_point = exponent + 1;
    const int count = static_cast<int>(digits.size());
    if (before_point <= 0) return out + "0." + std::string(static_cast<size_t>(-before_point), '0') + digits;
    if (before_point >= count) return out + digits + std::string(static_cast<size_t>(before_point - count), '0');
    return out + digits.substr(0, static_cast<size_t>(before_point)) + "." + digits.substr(static_cast<size_t>(before_point));
}

// What the braces ask for. An align of 0 leaves the side to the kind of argument, and decimals of
// -1 ask for the shortest digits.
struct Form {
    char align = 0;
    bool zeros = false;
    bool hex = false;
    size_t width = 0;
    int decimals = -1;
};

// Takes the parts in a fixed order, each of them optional: ">8.2" gives align '>', width 8 and two
// decimals.
Form read_form(std::string_view spec) {
    Form form;
    const auto digits = [&] {
        int value = 0;
        for (; !spec.empty() && is_digit(spec[0]); spec.remove_prefix(1)) value = value * 10 + (spec[0] - '0');
        return value;
    };
    if (spec.starts_with('<') || spec.starts_with('>')) {
        form.align = spec[0];
        spec.remove_prefix(1);
    }
    // The zero is only looked at, not removed: digits() then reads it as part of the width, so
    // "08" is width 8.
    form.zeros = spec.starts_with('0');
    form.width = static_cast<size_t>(digits());
    if (spec.starts_with('.')) {
        spec.remove_prefix(1);
        form.decimals = digits();
    }
    form.hex = spec.starts_with('X');
    return form;
}

std::string digits_of(const Argument& argument, const Form& form) {
    const auto integer = [&](auto value) {
        // The longest 64-bit integer in decimal takes 20 characters, its sign included.
        char buffer[24];
        const std::string digits(buffer, std::to_chars(buffer, buffer + sizeof buffer, value, form.hex ? 16 : 10).ptr);
        return form.hex ? upper(digits) : digits;
    };
    switch (argument.kind) {
    case Argument::Kind::Signed: return integer(argument.signed_value);
    case Argument::Kind::Unsigned: return integer(argument.unsigned_value);
    case Argument::Kind::F32:
        // Without decimals the float must not be widened first: 0.1f is "0.1" as a float, but its
        // shortest digits as a double are "0.10000000149011612".
        return form.decimals < 0 ? number(argument.f32) : number(double{argument.f32}, form.decimals);
    case Argument::Kind::F64:
        return form.decimals < 0 ? number(argument.f64) : number(argument.f64, form.decimals);
    case Argument::Kind::Text: break;
    }
    return std::string(argument.text);
}

void append_argument(std::string& out, const Argument& argument, std::string_view spec) {
    const bool is_text = argument.kind == Argument::Kind::Text;
    if (spec.empty() && is_text) {
        out += argument.text;
        return;
    }
    const Form form = read_form(spec);
    std::string written = digits_of(argument, form);
    // Widths count characters, not bytes, so that text beyond ASCII lines up too.
    const size_t length = char_count(written);
    const size_t fill = form.width > length ? form.width - length : 0;
    if (form.zeros && !is_text) {
        // Zeros go behind the sign: -5 with "04" becomes "-005". They take precedence over an
        // alignment.
        written.insert(written.starts_with('-') ? 1 : 0, fill, '0');
    } else if (form.align == '<' || (form.align == 0 && is_text)) {
        written.append(fill, ' ');
    } else {
        written.insert(0, fill, ' ');
    }
    out += written;
}

} // namespace

bool is_utf8(std::string_view text) {
    for (size_t position = 0; position < text.size();) {
        if (decode(text, position) == MALFORMED) return false;
    }
    return true;
}

std::string to_utf8(std::string_view bytes) {
    if (is_utf8(bytes)) return std::string(bytes);
    std::string out;
    for (size_t position = 0; position < bytes.size();) {
        const char32_t character = decode(bytes, position);
        // The text can grow here, since U+FFFD takes three bytes even where it replaces a single
        // one.
        append_char(out, character == MALFORMED ? 0xFFFD : character);
    }
    return out;
}

char32_t next_char(std::string_view text, size_t& position) {
    const char32_t character = decode(text, position);
    return character == MALFORMED ? 0xFFFD : character;
}

// Writes one to four bytes, the first of which tells the length; the others carry six bits each.
// The code point is not checked.
void append_char(std::string& text, char32_t character) {
    const auto put = [&](char32_t byte) { text.push_back(static_cast<char>(byte)); };
    if (character < 0x80) {
        put(character);
    } else if (character < 0x800) {
        put(0xC0 | character >> 6);
        put(0x80 | (character & 0x3F));
    } else if (character < 0x10000) {
        put(0xE0 | character >> 12);
        put(0x80 | (character >> 6 & 0x3F));
        put(0x80 | (character & 0x3F));
    } else {
        put(0xF0 | character >> 18);
        put(0x80 | (character >> 12 & 0x3F));
        put(0x80 | (character >> 6 & 0x3F));
        put(0x80 | (character & 0x3F));
    }
}

size_t char_count(std::string_view text) {
    // A character has exactly one byte that isn't of the form 10xxxxxx, so counting those needs no
    // decoding.
    return static_cast<size_t>(
        std::count_if(text.begin(), text.end(), [](char c) { return (static_cast<uint8_t>(c) & 0xC0) != 0x80; }));
}

std::string_view first_chars(std::string_view text, size_t count) {
    size_t position = 0;
    while (count-- > 0 && position < text.size()) next_char(text, position);
    return text.substr(0, position);
}

std::string_view first_bytes(std::string_view text, size_t size) {
    // Also keeps the loop below in bounds, which reads the first byte left out. If that byte
    // continues a character, the cut moves back: three bytes of "a€" give just "a".
    if (size >= text.size()) return text;
    while (size > 0 && (static_cast<uint8_t>(text[size]) & 0xC0) == 0x80) --size;
    return text.substr(0, size);
}

bool is_blank(char32_t c) {
    return c == ' ' || (c >= 0x09 && c <= 0x0D) || c == 0x85 || c == 0xA0 || c == 0x1680 || (c >= 0x2000 && c <= 0x200A) ||
           c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F || c == 0x3000;
}

std::string_view trim_start(std::string_view text) {
    for (size_t position = 0; position < text.size();) {
        const size_t start = position;
        if (!is_blank(next_char(text, position))) return text.substr(start);
    }
    return {};
}

std::string_view trim_end(std::string_view text) {
    while (!text.empty()) {
        const size_t start = previous_char(text, text.size());
        // next_char moves its position, while `start` is still needed for the cut.
        size_t position = start;
        if (!is_blank(next_char(text, position))) break;
        text = text.substr(0, start);
    }
    return text;
}

std::string_view trim(std::string_view text) { return trim_end(trim_start(text)); }

std::string lower(std::string_view text) {
    std::string out(text);
    for (char& c : out) c = lower(c);
    return out;
}

std::string upper(std::string_view text) {
    std::string out(text);
    for (char& c : out) c = upper(c);
    return out;
}

bool equal_ignoring_case(std::string_view a, std::string_view b) {
    // The sizes come first because std::equal reads as many characters from b as a has.
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) { return lower(x) == lower(y); });
}

std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (size_t start = 0;;) {
        const size_t end = text.find(separator, start);
        // At the last part `end` is npos, and substr shortens the too large length to what is
        // left. So there is at least one part: "a," gives "a" and "", and an empty text gives one
        // empty part.
        parts.push_back(text.substr(start, end - start));
        if (end == text.npos) return parts;
        start = end + 1;
    }
}

std::vector<std::string_view> lines(std::string_view text) {
    std::vector<std::string_view> found = split(text, '\n');
    // back() is allowed because split never returns an empty list. Only one part is dropped:
    // "a\n\n" still gives "a" and an empty line.
    if (found.back().empty()) found.pop_back();
    for (std::string_view& line : found) {
        if (line.ends_with('\r')) line.remove_suffix(1);
    }
    return found;
}

std::vector<std::string_view> words(std::string_view text) {
    std::vector<std::string_view> found;
    size_t start = 0;
    for (size_t position = 0; position < text.size();) {
        const size_t here = position;
        if (!is_blank(next_char(text, position))) continue;
        // Between neighbouring blanks nothing lies, so no empty word arises.
        if (here > start) found.push_back(text.substr(start, here - start));
        start = position;
    }
    if (start < text.size()) found.push_back(text.substr(start));
    return found;
}

std::string join(const std::vector<std::string>& parts, std::string_view separator) {
    std::string out;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (i > 0) out += separator;
        out += parts[i];
    }
    return out;
}

std::string replace_all(std::string_view text, std::string_view from, std::string_view to) {
    std::string out;
    size_t start = 0;
    // An empty `from` would match everywhere without moving on, so it leaves the text unchanged.
    // The search goes on behind each match in the original text, so what `to` brings in is not
    // replaced again.
    for (size_t at; !from.empty() && (at = text.find(from, start)) != text.npos; start = at + from.size()) {
        out += text.substr(start, at - start);
        out += to;
    }
    out += text.substr(start);
    return out;
}

std::optional<double> read_f64(std::string_view text) { return read_float<double>(text); }
std::optional<float> read_f32(std::string_view text) { return read_float<float>(text); }
std::optional<uint64_t> read_u64(std::string_view text) { return read_integer<uint64_t>(text); }

std::string number(double value) { return shortest(value); }
std::string number(float value) { return shortest(value); }

std::string number(double value, int decimals) {
    if (!std::isfinite(value)) return shortest(value);
    // The largest double has 309 digits before the point, which leaves room for a sign and the
    // point. `decimals` must not be negative; digits_of takes the other overload then.
    std::string buffer(330 + static_cast<size_t>(decimals), '\0');
    const char* end =
        std::to_chars(buffer.data(), buffer.data() + buffer.size(), value, std::chars_format::fixed, decimals).ptr;
    buffer.resize(static_cast<size_t>(end - buffer.data()));
    return buffer;
}

// Relies on the check in Pattern: each opened brace is closed, and there are as many places as
// arguments. Neither is tested again here.
void append_formatted(std::string& out, std::string_view pattern, const Argument* arguments) {
    for (size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] != '{' && pattern[i] != '}') {
            out += pattern[i];
        } else if (i + 1 < pattern.size() && pattern[i + 1] == pattern[i]) {
            // Moves over the second brace of the pair, so that it doesn't open a place.
            out += pattern[i++];
        } else {
            const size_t end = pattern.find('}', i);
            std::string_view spec = pattern.substr(i + 1, end - i - 1);
            if (spec.starts_with(':')) spec.remove_prefix(1);
            append_argument(out, *arguments++, spec);
            // The loop's own step then moves behind the closing brace.
            i = end;
        }
    }
}

} // namespace text

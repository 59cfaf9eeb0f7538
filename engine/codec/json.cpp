#include "engine/codec/json.h"

#include "engine/base/number.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

const JsonValue& shared_null() {
    // Never destroyed: worker threads may outlive main.
    static const JsonValue& null = *new JsonValue;
    return null;
}

} // namespace

bool JsonValue::boolean() const {
    const bool* value = std::get_if<bool>(&data_);
    return value && *value;
}

double JsonValue::number() const {
    const double* value = std::get_if<double>(&data_);
    return value ? *value : 0.0;
}

std::string_view JsonValue::text() const {
    const std::string* value = std::get_if<std::string>(&data_);
    return value ? std::string_view(*value) : std::string_view();
}

std::span<const JsonValue> JsonValue::items() const {
    const JsonArray* list = std::get_if<JsonArray>(&data_);
    return list ? std::span(*list) : std::span<const JsonValue>();
}

std::span<JsonValue> JsonValue::items() {
    JsonArray* list = std::get_if<JsonArray>(&data_);
    return list ? std::span(*list) : std::span<JsonValue>();
}

std::span<const JsonEntry> JsonValue::entries() const {
    const JsonObject* list = std::get_if<JsonObject>(&data_);
    return list ? std::span(*list) : std::span<const JsonEntry>();
}

std::span<JsonEntry> JsonValue::entries() {
    JsonObject* list = std::get_if<JsonObject>(&data_);
    return list ? std::span(*list) : std::span<JsonEntry>();
}

JsonArray& JsonValue::make_array() {
    if (!is_array()) data_ = JsonArray();
    return std::get<JsonArray>(data_);
}

JsonObject& JsonValue::make_object() {
    if (!is_object()) data_ = JsonObject();
    return std::get<JsonObject>(data_);
}

namespace json {

// --- Reader ---

namespace {

constexpr int MAX_DEPTH = 64;

struct JsonCursor {
    std::string_view text;
    size_t position = 0;
    int depth = 0;

    bool at_end() const { return position >= text.size(); }
    bool sees(char c) const { return !at_end() && text[position] == c; }
    bool take(char c) {
        if (!sees(c)) return false;
        ++position;
        return true;
    }
    std::unexpected<std::string> error(std::string_view message) const {
        return fail("{} at byte {}", message, position);
    }
};

Result<JsonValue> parse_value(JsonCursor& cursor);

void skip_blanks(JsonCursor& cursor) {
    const std::string_view text = cursor.text;
    size_t& position = cursor.position;
    for (; position < text.size(); ++position) {
        const char c = text[position];
        if (c == ' ' || c == '\t' || c == '\n' || c == '\r') continue;
        if (c != '/' || !text.substr(position).starts_with("//")) return;
        position = text.find('\n', position);
        if (position == text.npos) {
            position = text.size();
            return;
        }
    }
}

// Four hexadecimal digits behind "\u".
Result<uint32_t> parse_hex4(JsonCursor& cursor) {
    if (cursor.text.size() - cursor.position < 4) return cursor.error("bad \\u escape");
    const char* start = cursor.text.data() + cursor.position;
    cursor.position += 4;
    uint32_t unit = 0;
    const auto [end, error] = std::from_chars(start, start + 4, unit, 16);
    if (error != std::errc() || end != start + 4) return cursor.error("bad \\u escape");
    return unit;
}

Result<char32_t> parse_unicode_escape(JsonCursor& cursor) {
    char32_t character = TRY(parse_hex4(cursor));
    const bool high_surrogate = character >= 0xD800 && character < 0xDC00;
    if (high_surrogate && cursor.text.substr(cursor.position).starts_with("\\u")) {
        cursor.position += 2;
        const uint32_t low = TRY(parse_hex4(cursor));
        return 0x10000 + (character - 0xD800) * 0x400 + (low & 0x3FF);
    }
    const bool surrogate = character >= 0xD800 && character < 0xE000;
    return surrogate ? U'?' : character;
}

// Behind the backslash.
Result<> parse_escape(JsonCursor& cursor, std::string& out) {
    if (cursor.at_end()) return cursor.error("bad escape");
    const char letter = cursor.text[cursor.position++];
    switch (letter) {
    case 'n': out += '\n'; break;
    case 'r': out += '\r'; break;
    case 't': out += '\t'; break;
    case 'b':
    case 'f': break; // nothing on the screen for them
    case 'u': text::append_char(out, TRY(parse_unicode_escape(cursor))); break;
    default: out += letter;
    }
    return {};
}

Result<std::string> parse_string(JsonCursor& cursor) {
    ++cursor.position;
    std::string out;
    for (;;) {
        size_t end = cursor.position;
        while (end < cursor.text.size() && cursor.text[end] != '"' && cursor.text[end] != '\\') ++end;
        out += cursor.text.substr(cursor.position, end - cursor.position);
        cursor.position = end;
        if (cursor.at_end()) return cursor.error("unterminated string");
        if (cursor.take('"')) return out;
        ++cursor.position;
        TRY(parse_escape(cursor, out));
    }
}

Result<JsonValue> parse_number(JsonCursor& cursor) {
    const size_t start = cursor.position;
    cursor.position = std::min(cursor.text.find_first_not_of("0123456789+-.eE", start), cursor.text.size());
    const std::optional<double> number = text::read_f64(cursor.text.substr(start, cursor.position - start));
    if (!number) return cursor.error("bad number");
    return JsonValue(*number);
}

Result<JsonValue> parse_literal(JsonCursor& cursor, std::string_view word, JsonValue value) {
    if (!cursor.text.substr(cursor.position).starts_with(word)) return cursor.error("bad literal");
    cursor.position += word.size();
    return value;
}

// Steps over the opening bracket.
Result<> open_list(JsonCursor& cursor) {
    if (++cursor.depth > MAX_DEPTH) return cursor.error("JSON nested too deeply");
    ++cursor.position;
    return {};
}

// Steps over the closing bracket, if it is next.
bool close_list(JsonCursor& cursor, char bracket) {
    if (!cursor.take(bracket)) return false;
    --cursor.depth;
    return true;
}

// Behind an element: a comma, or the closing bracket, which stays.
Result<> parse_separator(JsonCursor& cursor, char bracket, std::string_view message) {
    skip_blanks(cursor);
    if (!cursor.take(',') && !cursor.sees(bracket)) return cursor.error(message);
    return {};
}

Result<JsonValue> parse_array(JsonCursor& cursor) {
    TRY(open_list(cursor));
    JsonArray items;
    for (;;) {
        skip_blanks(cursor);
        if (cursor.at_end()) return cursor.error("unterminated array");
        if (close_list(cursor, ']')) return JsonValue(std::move(items));
        items.push_back(TRY(parse_value(cursor)));
        TRY(parse_separator(cursor, ']', "expected , or ]"));
    }
}

Result<JsonValue> parse_object(JsonCursor& cursor) {
    TRY(open_list(cursor));
    JsonObject entries;
    for (;;) {
        skip_blanks(cursor);
        if (cursor.at_end()) return cursor.error("unterminated object");
        if (close_list(cursor, '}')) return JsonValue(std::move(entries));
        if (!cursor.sees('"')) return cursor.error("expected a \"key\"");
        JsonEntry& entry = entries.emplace_back();
        entry.key = TRY(parse_string(cursor));
        skip_blanks(cursor);
        if (!cursor.take(':')) return cursor.error("expected :");
        entry.value = TRY(parse_value(cursor));
        TRY(parse_separator(cursor, '}', "expected , or }"));
    }
}

Result<JsonValue> parse_value(JsonCursor& cursor) {
    skip_blanks(cursor);
    if (cursor.at_end()) return cursor.error("unexpected end of JSON");
    const char first = cursor.text[cursor.position];
    switch (first) {
    case '[': return parse_array(cursor);
    case '{': return parse_object(cursor);
    case '"': return parse_string(cursor);
    case 't': return parse_literal(cursor, "true", true);
    case 'f': return parse_literal(cursor, "false", false);
    case 'n': return parse_literal(cursor, "null", nullptr);
    }
    if (first == '-' || text::is_digit(first)) return parse_number(cursor);
    return cursor.error("unexpected character");
}

} // namespace

std::string_view cut_to_json(std::string_view text) {
    constexpr std::string_view BYTE_ORDER_MARK = "\xEF\xBB\xBF"; // with which some editors begin a text
    if (text.starts_with(BYTE_ORDER_MARK)) text.remove_prefix(BYTE_ORDER_MARK.size());
    text = text::trim(text);
    JsonCursor front{text};
    skip_blanks(front); // and comments: a brace in one begins nothing
    text.remove_prefix(front.position);
    if (text.starts_with('{') || text.starts_with('[')) {
        const size_t end = text.find_last_of("}]");
        return end == text.npos ? text : text.substr(0, end + 1);
    }
    const size_t start = text.find('{');
    const size_t end = text.rfind('}');
    if (start == text.npos || end == text.npos || end < start) return text;
    return text.substr(start, end + 1 - start);
}

Result<JsonValue> parse(std::string_view text) {
    JsonCursor cursor{cut_to_json(text)};
    JsonValue value = TRY(parse_value(cursor));
    skip_blanks(cursor);
    if (!cursor.at_end()) return cursor.error("unexpected text after JSON");
    return value;
}

// --- Look-up ---

const JsonValue& get(const JsonValue& value, std::string_view key) {
    for (const JsonEntry& entry : value.entries()) {
        if (text::equal_ignoring_case(entry.key, key)) return entry.value;
    }
    return shared_null();
}

const JsonValue& at(const JsonValue& value, size_t position) {
    const std::span<const JsonValue> items = value.items();
    return position < items.size() ? items[position] : shared_null();
}

std::optional<double> lenient_f64(const JsonValue& value) {
    if (value.is_number()) return value.number();
    if (value.is_string()) return text::read_f64(text::trim(value.text()));
    return std::nullopt;
}

std::optional<bool> lenient_bool(const JsonValue& value) {
    if (value.is_bool()) return value.boolean();
    if (value.is_number()) return value.number() != 0;
    const std::string word = text::lower(value.text());
    if (word == "true" || word == "yes" || word == "on") return true;
    if (word == "false" || word == "no" || word == "off") return false;
    return std::nullopt;
}

// --- Writer ---

namespace {

void write_number(double value, std::string& out) {
    if (!std::isfinite(value)) {
        out += "null";
    } else if (std::trunc(value) == value && std::fabs(value) < 1e15) {
        char digits[20];
        out.append(digits, std::to_chars(digits, digits + sizeof digits, num::to_i64(value)).ptr);
    } else {
        out += text::number(value);
    }
}

void write_array(std::span<const JsonValue> items, std::string& out) {
    out += '[';
    for (const JsonValue& item : items) {
        if (&item != items.data()) out += ',';
        write(item, out);
    }
    out += ']';
}

void write_object(std::span<const JsonEntry> entries, std::string& out) {
    out += '{';
    for (const JsonEntry& entry : entries) {
        if (&entry != entries.data()) out += ',';
        write_string(entry.key, out);
        out += ':';
        write(entry.value, out);
    }
    out += '}';
}

} // namespace

void write(const JsonValue& value, std::string& out) {
    switch (value.kind()) {
    case JsonValue::Kind::Null: out += "null"; break;
    case JsonValue::Kind::Boolean: out += value.boolean() ? "true" : "false"; break;
    case JsonValue::Kind::Number: write_number(value.number(), out); break;
    case JsonValue::Kind::String: write_string(value.text(), out); break;
    case JsonValue::Kind::Array: write_array(value.items(), out); break;
    case JsonValue::Kind::Object: write_object(value.entries(), out); break;
    }
}

std::string write(const JsonValue& value) {
    std::string out;
    write(value, out);
    return out;
}

void write_string(std::string_view text, std::string& out) {
    out += '"';
    size_t written = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const auto byte = static_cast<uint8_t>(text[i]);
        if (byte >= 0x20 && byte != '"' && byte != '\\') continue;
        out += text.substr(written, i - written);
        written = i + 1;
        switch (byte) {
        case '\t': out += "\\t"; break;
        case '\n': out += "\\n"; break;
        case '\r': out += "\\r"; break;
        case '"': out += "\\\""; break;
        case '\\': out += "\\\\"; break;
        default:
            out += byte < 0x10 ? "\\u000" : "\\u001";
            out += "0123456789abcdef"[byte & 15];
        }
    }
    out += text.substr(written);
    out += '"';
}

} // namespace json

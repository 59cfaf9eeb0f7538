// JSON as every cart, reply and settings object uses it: a forgiving reader and a compact writer.
//
//     const JsonValue cart = TRY(json::parse(text));
//     const std::string_view title = json::get(json::get(cart, "intro"), "title").text();
//     for (const JsonValue& prop : json::get(cart, "props").items()) ...
//
//     const JsonValue request = JsonObject{{"id", id}, {"tags", JsonArray{"race", "night"}}, {"stars", 5}};
//     const std::string body = json::write(request);
#pragma once

#include "engine/base/result.h"

#include <concepts>
#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

class JsonValue;
struct JsonEntry;
using JsonArray = std::vector<JsonValue>;
// Entries keep their order, and a key that occurs twice stays twice.
using JsonObject = std::vector<JsonEntry>;

class JsonValue {
public:
    enum class Kind : uint8_t { Null, Boolean, Number, String, Array, Object };

    JsonValue() = default;
    JsonValue(std::nullptr_t) {}
    template <std::same_as<bool> Bool>
    JsonValue(Bool value) : data_(value) {}
    template <class Number>
        requires(std::is_arithmetic_v<Number> && !std::same_as<Number, bool> && !std::same_as<Number, char>)
    JsonValue(Number value) : data_(static_cast<double>(value)) {}
    JsonValue(std::string value) : data_(std::move(value)) {}
    JsonValue(std::string_view value) : data_(std::string(value)) {}
    JsonValue(const char* value) : data_(std::string(value)) {}
    JsonValue(JsonArray items);
    JsonValue(JsonObject entries);

    Kind kind() const { return static_cast<Kind>(data_.index()); }
    bool is_null() const { return kind() == Kind::Null; }
    bool is_bool() const { return kind() == Kind::Boolean; }
    bool is_number() const { return kind() == Kind::Number; }
    bool is_string() const { return kind() == Kind::String; }
    bool is_array() const { return kind() == Kind::Array; }
    bool is_object() const { return kind() == Kind::Object; }

    // The payload; a value of another kind gives false, 0, an empty text or an empty list.
    bool boolean() const;
    double number() const;
    std::string_view text() const;
    std::span<const JsonValue> items() const;
    std::span<JsonValue> items();
    std::span<const JsonEntry> entries() const;
    std::span<JsonEntry> entries();

    // The whole list, to be changed in place; a value of another kind first becomes an empty one.
    JsonArray& make_array();
    JsonObject& make_object();

private:
    std::variant<std::monostate, bool, double, std::string, JsonArray, JsonObject> data_; // in the order of Kind
};

struct JsonEntry {
    std::string key;
    JsonValue value;
};

namespace json {

// Reads the one value in a UTF-8 text. An object may stand inside prose; line comments, trailing commas and
// unknown escapes are accepted. The failure is one line with a byte position in what cut_to_json leaves.
Result<JsonValue> parse(std::string_view text);
// Without what stands around the JSON: an answer often comes with a sentence before and after it.
std::string_view cut_to_json(std::string_view text);

// The first member with this key (ASCII letter case does not matter), or the shared null: look-ups can be chained.
const JsonValue& get(const JsonValue& value, std::string_view key);
// The element at a position of an array, or the shared null.
const JsonValue& at(const JsonValue& value, size_t position);

// A number, or a text that holds one.
std::optional<double> lenient_f64(const JsonValue& value);
// True or false, a number, or a word like "yes" and "off"; nothing when the value says neither.
std::optional<bool> lenient_bool(const JsonValue& value);
inline bool is_true(const JsonValue& value) { return lenient_bool(value).value_or(false); }

// Without any white space. A number that is not finite is written as null, which every reader takes.
void write(const JsonValue& value, std::string& out);
std::string write(const JsonValue& value);
// The text in quotes, escaped.
void write_string(std::string_view text, std::string& out);

} // namespace json

inline JsonValue::JsonValue(JsonArray items) : data_(std::move(items)) {}
inline JsonValue::JsonValue(JsonObject entries) : data_(std::move(entries)) {}

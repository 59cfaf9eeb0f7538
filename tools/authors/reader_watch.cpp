#include "tools/authors/reader_watch.h"

#include "engine/base/text.h"
#include "engine/render/colour.h"
#include "engine/script/value.h"

#include <cmath>

namespace {

constinit thread_local ReaderWatch* listener = nullptr;

} // namespace

ReaderWatch::ReaderWatch() { listener = this; }
ReaderWatch::~ReaderWatch() { stop(); }
void ReaderWatch::stop() { listener = nullptr; }

// The linker sends every call of F from another file to __wrap_F; __real_F is the function itself.
#define BEHIND(name) __asm__("__real_" name)
#define BEFORE(name) __asm__("__wrap_" name)
#define JSON_GET "_ZN4json3getERK9JsonValueSt17basic_string_viewIcSt11char_traitsIcEE"
#define JSON_TEXT "_ZNK9JsonValue4textEv"
#define JSON_ITEMS "_ZNK9JsonValue5itemsEv"
#define JSON_ENTRIES "_ZNK9JsonValue7entriesEv"
#define LENIENT_F32 "_ZN4cart11lenient_f32ERK9JsonValuefff"
#define OPTIONAL_F32 "_ZN4cart12optional_f32ERK9JsonValueff"
#define READ_COLOR "_ZN4cart10read_colorERK9JsonValue3RGB"
#define IS_ONE_OF "_ZN4cart9is_one_ofESt17basic_string_viewIcSt11char_traitsIcEES3_"
#define TABLE_GET "_ZN6script9table_getERK11ScriptTableSt17basic_string_viewIcSt11char_traitsIcEE"

const JsonValue& get_itself(const JsonValue&, std::string_view) BEHIND(JSON_GET);
const JsonValue& get_watched(const JsonValue&, std::string_view) BEFORE(JSON_GET);
std::string_view text_itself(const JsonValue&) BEHIND(JSON_TEXT);
std::string_view text_watched(const JsonValue&) BEFORE(JSON_TEXT);
std::span<const JsonValue> items_itself(const JsonValue&) BEHIND(JSON_ITEMS);
std::span<const JsonValue> items_watched(const JsonValue&) BEFORE(JSON_ITEMS);
std::span<const JsonEntry> entries_itself(const JsonValue&) BEHIND(JSON_ENTRIES);
std::span<const JsonEntry> entries_watched(const JsonValue&) BEFORE(JSON_ENTRIES);
float lenient_f32_itself(const JsonValue&, float, float, float) BEHIND(LENIENT_F32);
float lenient_f32_watched(const JsonValue&, float, float, float) BEFORE(LENIENT_F32);
std::optional<float> optional_f32_itself(const JsonValue&, float, float) BEHIND(OPTIONAL_F32);
std::optional<float> optional_f32_watched(const JsonValue&, float, float) BEFORE(OPTIONAL_F32);
RGB read_color_itself(const JsonValue&, RGB) BEHIND(READ_COLOR);
RGB read_color_watched(const JsonValue&, RGB) BEFORE(READ_COLOR);
bool is_one_of_itself(std::string_view, std::string_view) BEHIND(IS_ONE_OF);
bool is_one_of_watched(std::string_view, std::string_view) BEFORE(IS_ONE_OF);
ScriptValue table_get_itself(const ScriptTable&, std::string_view) BEHIND(TABLE_GET);
ScriptValue table_get_watched(const ScriptTable&, std::string_view) BEFORE(TABLE_GET);

const JsonValue& get_watched(const JsonValue& value, std::string_view key) {
    const JsonValue& found = get_itself(value, key);
    if (!listener) return found;
    listener->forms[&value].object = true;
    if (value.is_object()) {
        listener->last_key = &listener->objects[&value][text::lower(key)];
        listener->last_value = &found;
    }
    return found;
}

std::string_view text_watched(const JsonValue& value) {
    if (listener) listener->forms[&value].text = true;
    return text_itself(value);
}

std::span<const JsonValue> items_watched(const JsonValue& value) {
    if (listener) listener->forms[&value].list = true;
    return items_itself(value);
}

std::span<const JsonEntry> entries_watched(const JsonValue& value) {
    if (listener) listener->forms[&value].object = true;
    return entries_itself(value);
}

void note_limits(const JsonValue& value, const ReaderWatch::Limits& limits) {
    if (!listener || listener->last_value != &value) return;
    listener->last_key->limits.push_back(limits);
    listener->last_value = nullptr;
}

std::optional<float> optional_f32_watched(const JsonValue& value, float min, float max) {
    note_limits(value, {NAN, min, max});
    return optional_f32_itself(value, min, max);
}

float lenient_f32_watched(const JsonValue& value, float other, float min, float max) {
    note_limits(value, {other, min, max});
    return lenient_f32_itself(value, other, min, max);
}

RGB read_color_watched(const JsonValue& value, RGB other) {
    if (listener && listener->last_value == &value && !value.is_null()) {
        const RGB dark = read_color_itself(value, {0, 0, 0});
        listener->last_key->is_no_colour = dark != read_color_itself(value, {255, 255, 255});
    }
    return read_color_itself(value, other);
}

bool is_one_of_watched(std::string_view word, std::string_view words) {
    const bool known = is_one_of_itself(word, words);
    if (listener && !word.empty()) {
        for (const std::string_view other : text::words(words)) listener->words[std::string(word)].emplace(other);
        if (ReaderWatch::Key* const key = listener->last_key) {
            key->word = word;
            key->word_known |= known;
        }
    }
    return known;
}

ScriptValue table_get_watched(const ScriptTable& table, std::string_view name) {
    if (listener) listener->options.emplace(name);
    return table_get_itself(table, name);
}

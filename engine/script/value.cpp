#include "engine/script/value.h"

#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/script/program.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

// --- Numbers as text ---

// Writes a number with 4 decimals, or gives null for a large one and for one that lies too near to the middle between
// two results: then only all its digits can tell which is right. On the handheld they take ten times as long.
const char* write_quickly(double number, char* buffer) {
    const double magnitude = std::fabs(number);
    if (!(magnitude < 1e9)) return nullptr;
    const double whole = std::floor(magnitude);
    const double rounded = (magnitude - whole) * 10000 + 0.5;
    const double decimals = std::floor(rounded);
    const double past_middle = rounded - decimals;
    if (past_middle < 1e-6 || past_middle > 1 - 1e-6) return nullptr;

    const bool carries = decimals == 10000;
    const uint32_t behind = carries ? 0 : static_cast<uint32_t>(decimals);
    char* end = buffer;
    if (number < 0) *end++ = '-';
    end = std::to_chars(end, end + 12, static_cast<uint32_t>(whole) + (carries ? 1 : 0)).ptr;
    *end++ = '.';
    for (const uint32_t place : {1000, 100, 10, 1}) *end++ = static_cast<char>('0' + behind / place % 10);
    return end;
}

// --- Memory ---

// What a table counts for. It is smaller where addresses are, but a cart must reach the limit on every machine alike.
constexpr int64_t TABLE_BYTES = 112;
static_assert(sizeof(ScriptTable) <= TABLE_BYTES);

int64_t text_bytes(const ScriptText& text) { return static_cast<int64_t>(sizeof(ScriptText) + text.size); }

// A table may hold the last reference to another, and so on: a chain of any length is freed without recursion.
void free_table(ScriptTable& table) {
    script::ThreadState& state = script::thread_state;
    script::TableList::remove(table);
    table.next = std::exchange(state.dying, &table);
    if (state.freeing) return;
    state.freeing = true;
    while (ScriptTable* next = state.dying) {
        state.dying = next->next;
        delete next;
        script::count_bytes(-TABLE_BYTES);
    }
    state.freeing = false;
}

} // namespace

// --- Values ---

void ScriptValue::free_shared(uint64_t word) {
    ScriptShared* const last = shared(word);
    if (word >= tag(Kind::Function)) {
        delete static_cast<ScriptFunction*>(last);
    } else if (word >= tag(Kind::Table)) {
        free_table(*static_cast<ScriptTable*>(last));
    } else {
        script::count_bytes(-text_bytes(*static_cast<ScriptText*>(last)));
        ::operator delete(last);
    }
}

namespace script {

ScriptValue new_string(std::string_view text) { return join_texts(text, {}); }

ScriptValue join_texts(std::string_view a, std::string_view b) {
    const size_t size = a.size() + b.size();
    charge_text(size);
    auto* text = new (::operator new(sizeof(ScriptText) + size)) ScriptText;
    text->size = static_cast<uint32_t>(size);
    auto* bytes = reinterpret_cast<char*>(text + 1);
    std::copy(a.begin(), a.end(), bytes);
    std::copy(b.begin(), b.end(), bytes + a.size());
    count_bytes(text_bytes(*text));
    return ScriptValue(*text);
}

ScriptValue new_table(ScriptList array) {
    auto* table = new ScriptTable;
    table->array = std::move(array);
    count_bytes(TABLE_BYTES);
    if (thread_state.tables) thread_state.tables->add(*table);
    return ScriptValue(*table);
}

void release_value(ScriptValue& value) { value = {}; }

std::string_view type_name(const ScriptValue& value) {
    using enum ScriptValue::Kind;
    constexpr auto NAMES = table_by_kind<Function, std::string_view>({
        {Nil, "nil"}, {Boolean, "boolean"}, {Number, "number"}, {Native, "function"}, {String, "string"},
        {Table, "table"}, {Function, "function"},
    });
    return NAMES[static_cast<size_t>(value.kind())];
}

std::optional<double> to_number(const ScriptValue& value) {
    if (value.is_number()) return value.number();
    if (!value.is_string()) return std::nullopt;
    charge_steps(4 * value.text().size() / DIGITS_PER_STEP); // any may be a blank of some kind
    return text::read_f64(text::trim(value.text()));
}

std::string number_to_text(double number) {
    char buffer[340]; // the largest number has 309 digits before the point
    if (std::fabs(number) < 1e15 && number == std::trunc(number)) {
        return std::string(buffer, std::to_chars(buffer, buffer + sizeof buffer, static_cast<int64_t>(number)).ptr);
    }
    if (!std::isfinite(number)) return text::number(number);
    const char* end = write_quickly(number, buffer);
    if (!end) end = std::to_chars(buffer, buffer + sizeof buffer, number, std::chars_format::fixed, 4).ptr;
    charge_steps(static_cast<size_t>(end - buffer) / DIGITS_PER_STEP);
    std::string_view digits(buffer, static_cast<size_t>(end - buffer));
    digits = digits.substr(0, digits.find_last_not_of('0') + 1);
    return std::string(digits.substr(0, digits.find_last_not_of('.') + 1));
}

std::string to_display_string(const ScriptValue& value) {
    switch (value.kind()) {
    case ScriptValue::Kind::Boolean: return value.boolean() ? "true" : "false";
    case ScriptValue::Kind::Number: return number_to_text(value.number());
    case ScriptValue::Kind::String: charge_text(value.text().size()); return std::string(value.text());
    default: return std::string(type_name(value));
    }
}

std::string_view text_of(const ScriptValue& value, std::string& buffer) {
    return value.is_string() ? value.text() : buffer = to_display_string(value);
}

bool values_equal(const ScriptValue& a, const ScriptValue& b) {
    if (a.kind() != b.kind()) return false;
    switch (a.kind()) {
    case ScriptValue::Kind::Nil: return true;
    case ScriptValue::Kind::Boolean: return a.boolean() == b.boolean();
    case ScriptValue::Kind::Number: return a.number() == b.number();
    case ScriptValue::Kind::String: return same_text(*a.shared_text(), *b.shared_text());
    case ScriptValue::Kind::Table: return a.table() == b.table();
    case ScriptValue::Kind::Function: return a.function() == b.function();
    case ScriptValue::Kind::Native: return a.native_index() == b.native_index();
    }
    return false;
}

size_t char_count(const ScriptText& text) {
    if (text.char_count == UINT32_MAX) {
        charge_text(text.size);
        text.char_count = static_cast<uint32_t>(text::char_count(text.view()));
    }
    return text.char_count;
}

} // namespace script

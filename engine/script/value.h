// What cart scripts compute with: one kind of value, and tables.
//
//     const ScriptTable* options = arguments[2].table(); // null when it is none
//     const double radius = script::to_number(script::table_get(*options, "r")).value_or(1);
//
//     ScriptValue point = script::new_table({x, y});
//     TRY(script::table_set(*point.table(), "name", script::new_string("gate")));
#pragma once

#include "engine/base/result.h"
#include "engine/script/memory.h"

#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

struct ScriptFunction; // engine/script/program.h

// What several values refer to. The count is not atomic: values never leave the thread that made them.
struct ScriptShared {
    uint32_t references = 0;
};

// A UTF-8 text that never changes; its bytes follow the record.
struct ScriptText : ScriptShared {
    uint32_t size = 0;
    mutable uint32_t hash = 0;                // 0 until somebody asks
    mutable uint32_t char_count = UINT32_MAX; // likewise

    std::string_view view() const { return {reinterpret_cast<const char*>(this + 1), size}; }
};

class ScriptValue {
public:
    // The last three are shared. Native functions are the builtins from 0 on and the host's behind them.
    enum class Kind : uint8_t { Nil, Boolean, Number, Native, String, Table, Function };

    ScriptValue() = default; // nil
    template <std::same_as<bool> Bool>
    ScriptValue(Bool value) : kind_(Kind::Boolean) { payload_.boolean = value; }
    template <class Number>
        requires(std::is_arithmetic_v<Number> && !std::same_as<Number, bool> && !std::same_as<Number, char>)
    ScriptValue(Number value) : kind_(Kind::Number) { payload_.number = static_cast<double>(value); }
    // A further reference to what is shared.
    explicit ScriptValue(ScriptText& text) : ScriptValue(Kind::String, text) {}
    explicit ScriptValue(ScriptTable& table);
    explicit ScriptValue(ScriptFunction& function);
    static ScriptValue native(uint16_t index) {
        ScriptValue value;
        value.kind_ = Kind::Native;
        value.payload_.native = index;
        return value;
    }

    ScriptValue(const ScriptValue& other) : payload_(other.payload_), kind_(other.kind_) {
        if (is_shared(kind_)) ++payload_.shared->references;
    }
    ScriptValue(ScriptValue&& other) noexcept : payload_(other.payload_), kind_(std::exchange(other.kind_, Kind::Nil)) {}
    ~ScriptValue() { release(kind_, payload_); }

    // The old value goes last: it may own the place that the new one stood in.
    ScriptValue& operator=(const ScriptValue& other) {
        if (is_shared(other.kind_)) ++other.payload_.shared->references;
        return replace(other.kind_, other.payload_);
    }
    ScriptValue& operator=(ScriptValue&& other) noexcept {
        return replace(std::exchange(other.kind_, Kind::Nil), other.payload_);
    }

    Kind kind() const { return kind_; }
    bool is_nil() const { return kind_ == Kind::Nil; }
    bool is_number() const { return kind_ == Kind::Number; }
    bool is_string() const { return kind_ == Kind::String; }
    bool is_table() const { return kind_ == Kind::Table; }
    // Only nil and false are false.
    bool is_true() const { return kind_ > Kind::Boolean || (kind_ == Kind::Boolean && payload_.boolean); }

    // The payload; a value of another kind gives false, 0, an empty text or null.
    bool boolean() const { return kind_ == Kind::Boolean && payload_.boolean; }
    double number() const { return is_number() ? payload_.number : 0; }
    std::string_view text() const { return is_string() ? shared_text()->view() : std::string_view(); }
    ScriptText* shared_text() const { return is_string() ? static_cast<ScriptText*>(payload_.shared) : nullptr; }
    ScriptTable* table() const;
    ScriptFunction* function() const;
    std::optional<uint16_t> native_index() const {
        return kind_ == Kind::Native ? std::optional(payload_.native) : std::nullopt;
    }

private:
    ScriptValue(Kind kind, ScriptShared& shared) : kind_(kind) {
        payload_.shared = &shared;
        ++shared.references;
    }

    union Payload {
        bool boolean;
        double number;
        uint16_t native;
        ScriptShared* shared;
    };
    ScriptValue& replace(Kind kind, Payload payload) {
        const Kind old_kind = std::exchange(kind_, kind);
        const Payload old_payload = std::exchange(payload_, payload);
        release(old_kind, old_payload);
        return *this;
    }

    static bool is_shared(Kind kind) { return kind >= Kind::String; }
    static void release(Kind kind, Payload payload) {
        if (is_shared(kind) && --payload.shared->references == 0) free_shared(kind, *payload.shared);
    }
    static void free_shared(Kind kind, ScriptShared& shared);

    Payload payload_ = {};
    Kind kind_ = Kind::Nil;
};
static_assert(sizeof(ScriptValue) == 16);

using ScriptList = script::CountedList<ScriptValue>;

// --- Tables ---

// A value as the hash part of a table knows it: 2, 2.0 and 4 / 2 are one key. A table or a function is known by its
// running number and not kept alive.
class ScriptTableKey {
public:
    enum class Kind : uint8_t { Str, Int, Bits, Bool, Ptr };

    ScriptTableKey(Kind kind, uint64_t word);
    explicit ScriptTableKey(ScriptText& text);
    ScriptTableKey(const ScriptTableKey& other);
    ScriptTableKey(ScriptTableKey&& other) noexcept;
    ScriptTableKey& operator=(ScriptTableKey other) noexcept;
    ~ScriptTableKey() {
        if (kind_ == Kind::Str) drop_text();
    }

    Kind kind() const { return kind_; }
    uint32_t hash() const { return hash_; }
    // The integer, the bits of the float, the truth value or the running number.
    uint64_t word() const { return word_; }
    bool is(const ScriptText& text) const {
        return word_ == reinterpret_cast<uintptr_t>(&text) && kind_ == Kind::Str;
    }
    // Of a Str key only.
    ScriptText& text() const { return *reinterpret_cast<ScriptText*>(static_cast<uintptr_t>(word_)); }
    bool operator==(const ScriptTableKey& other) const;

private:
    void drop_text();

    uint64_t word_; // or where the text stands, to which the key then holds a reference
    uint32_t hash_;
    Kind kind_;
};

struct ScriptTableEntry {
    [[no_unique_address]] ScriptTableKey key;
    uint16_t next = 0; // of the same chain, counted from 1
    ScriptValue value; // never nil
};
static_assert(sizeof(ScriptTableEntry) == 32);

// Read it as you like; write with script::table_set.
struct ScriptTable : ScriptShared {
    static constexpr size_t MAX_ENTRIES = 20000; // of both parts together

    uint64_t identity = ++script::thread_state.last_identity;
    ScriptList array; // the keys 1 to n; nil may stand among them

    // Every other key. Their order means nothing, so looking at them may change it.
    mutable script::CountedList<ScriptTableEntry> entries;
    mutable script::CountedList<uint16_t> chains; // the first entry of each, counted from 1; none while there are few
    mutable bool in_order = true;                 // as a loop over pairs visits them

    // In the list of the program that made the table.
    ScriptTable* next = nullptr;
    ScriptTable** link = nullptr;

    size_t size() const { return array.size() + entries.size(); }
};

struct ScriptPair {
    ScriptValue key;
    ScriptValue value;
};
using ScriptPairs = script::CountedList<ScriptPair>;

namespace script {

ScriptValue new_string(std::string_view text);
ScriptValue join_texts(std::string_view a, std::string_view b);
ScriptValue new_table(ScriptList array = {});
void release_value(ScriptValue& value); // which is nil afterwards

std::string_view type_name(const ScriptValue& value);
// A number, or a text that holds a decimal one.
std::optional<double> to_number(const ScriptValue& value);
std::string to_display_string(const ScriptValue& value);
// The same, without copying a string; the buffer holds what is not one.
std::string_view text_of(const ScriptValue& value, std::string& buffer);
// A whole number without a point, anything else with up to 4 decimals.
std::string number_to_text(double number);
// The language's ==: by content, tables and functions by identity.
bool values_equal(const ScriptValue& a, const ScriptValue& b);
// In characters, as # and string.len count.
size_t char_count(const ScriptText& text);

// Nil for what isn't there, whatever the key.
ScriptValue table_get(const ScriptTable& table, const ScriptValue& key);
ScriptValue table_get(const ScriptTable& table, std::string_view name);
// As table_get, but the value stays where it is: only until the table changes.
const ScriptValue& table_peek(const ScriptTable& table, const ScriptValue& key);

// A nil value removes the entry. Fails for a key that is nil or NaN and for one entry too many; the table is then
// what it was.
Result<> table_set(ScriptTable& table, const ScriptValue& key, ScriptValue value);
Result<> table_set(ScriptTable& table, std::string_view name, ScriptValue value);
// Moves the entries from `position` on up by one; the position counts from 1 and is at most one behind the last.
Result<> table_insert(ScriptTable& table, size_t position, ScriptValue value);

// What a loop over pairs(table) visits, or over ipairs(table) without the hash part: first the array part, then the
// other keys ordered by their text. Tables and functions as keys are left out.
ScriptPairs table_pairs(const ScriptTable& table, bool include_hash);

// --- Short cuts for the interpreter, null when they don't lead there ---

// The value under a name, if it stands at this place in the hash part.
inline ScriptValue* field_at(ScriptTable& table, const ScriptText& name, uint32_t place);
// The same wherever it stands. `place` remembers that: tables that were made alike have it there too.
ScriptValue* find_field(ScriptTable& table, const ScriptText& name, uint32_t& place);
// The value in the array part.
inline ScriptValue* item_at(ScriptTable& table, double key);

// --- The hash part alone ---

Result<ScriptTableKey> table_key(const ScriptValue& value);
const ScriptValue* table_find(const ScriptTable& table, const ScriptTableKey& key);
std::optional<ScriptValue> table_remove_key(ScriptTable& table, const ScriptTableKey& key);

inline ScriptValue* field_at(ScriptTable& table, const ScriptText& name, uint32_t place) {
    if (place >= table.entries.size() || !table.entries[place].key.is(name)) return nullptr;
    return &table.entries[place].value;
}

inline ScriptValue* item_at(ScriptTable& table, double key) {
    if (!(key >= 1 && key <= static_cast<double>(table.array.size()))) return nullptr;
    const auto position = static_cast<uint32_t>(key);
    return static_cast<double>(position) == key ? &table.array[position - 1] : nullptr;
}

} // namespace script

inline ScriptValue::ScriptValue(ScriptTable& table) : ScriptValue(Kind::Table, table) {}
inline ScriptTable* ScriptValue::table() const {
    return is_table() ? static_cast<ScriptTable*>(payload_.shared) : nullptr;
}

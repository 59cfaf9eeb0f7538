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

#include <bit>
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

// One word of 64 bits. Numbers stand as they are; everything else is one of the patterns that no number needs, those of
// the odd NaNs: a kind in the upper 16 bits, and below it a truth value, an index or an address.
class ScriptValue {
public:
    // Native functions are the builtins from 0 on and the host's behind them. The last three kinds are shared.
    enum class Kind : uint8_t { Nil, Boolean, Number, Native, String, Table, Function };

    ScriptValue() = default; // nil
    template <std::same_as<bool> Bool>
    ScriptValue(Bool value) : word_(tag(Kind::Boolean) | value) {}
    template <class Number>
        requires(std::is_arithmetic_v<Number> && !std::same_as<Number, bool> && !std::same_as<Number, char>)
    ScriptValue(Number value) : word_(word_of(static_cast<double>(value))) {}
    // A further reference to what is shared.
    explicit ScriptValue(ScriptText& text) : ScriptValue(Kind::String, text) {}
    explicit ScriptValue(ScriptTable& table);
    explicit ScriptValue(ScriptFunction& function);
    static ScriptValue native(uint16_t index) { return from_word(tag(Kind::Native) | index); }

    ScriptValue(const ScriptValue& other) : word_(other.copy_word()) {}
    ScriptValue(ScriptValue&& other) noexcept : word_(other.take_word()) {}
    ~ScriptValue() { drop(word_); }
    // The old value goes last: it may own the place that the new one stood in.
    ScriptValue& operator=(const ScriptValue& other) {
        put_word(other.copy_word());
        return *this;
    }
    ScriptValue& operator=(ScriptValue&& other) noexcept {
        put_word(other.take_word());
        return *this;
    }

    Kind kind() const { return is_number() ? Kind::Number : static_cast<Kind>((word_ >> 48) - FIRST_TAG); }
    bool is_nil() const { return word_ == NIL; }
    bool is_number() const { return is_number(word_); }
    bool is_string() const { return is(Kind::String); }
    bool is_table() const { return is(Kind::Table); }
    bool is_function() const { return is(Kind::Function); }
    bool is_true() const { return is_true(word_); }

    // The payload; a value of another kind gives false, 0, an empty text or null.
    bool boolean() const { return word_ == (tag(Kind::Boolean) | 1); }
    double number() const { return is_number() ? std::bit_cast<double>(word_) : 0; }
    std::string_view text() const { return is_string() ? shared_text()->view() : std::string_view(); }
    ScriptText* shared_text() const { return is_string() ? static_cast<ScriptText*>(shared(word_)) : nullptr; }
    ScriptTable* table() const;
    ScriptFunction* function() const;
    std::optional<uint16_t> native_index() const {
        return is(Kind::Native) ? std::optional(static_cast<uint16_t>(word_)) : std::nullopt;
    }

    // --- Bare words, for the interpreter ---
    // The word of a shared value carries a reference, which whoever has the word must pass on or drop.

    static constexpr uint64_t FIRST_TAG = 0xFFF9;
    static constexpr uint64_t tag(Kind kind) { return (FIRST_TAG + static_cast<uint64_t>(kind)) << 48; }
    static constexpr uint64_t NIL = FIRST_TAG << 48;
    static constexpr uint64_t NO_VALUE = (FIRST_TAG + static_cast<uint64_t>(Kind::Number)) << 48; // numbers need no tag

    // A NaN from outside may look like anything.
    static uint64_t word_of(double number) {
        return number == number ? std::bit_cast<uint64_t>(number) : 0x7FF8'0000'0000'0000;
    }
    static bool is_number(uint64_t word) { return !reaches(word, NIL); }
    static bool is_true(uint64_t word) { return word != NIL && word != tag(Kind::Boolean); }

    // The same number, truth value or shared thing; two strings may still have the same text.
    bool is_identical(const ScriptValue& other) const { return word_ == other.word_; }
    // What a value of a shared kind refers to.
    ScriptShared& shared() const { return *shared(word_); }

    static ScriptValue from_word(uint64_t word) {
        ScriptValue value;
        value.word_ = word;
        return value;
    }
    uint64_t copy_word() const {
        if (is_shared(word_)) ++shared(word_)->references;
        return word_;
    }
    uint64_t take_word() { return std::exchange(word_, NIL); }
    void put_word(uint64_t word) { drop(std::exchange(word_, word)); }
    static void drop(uint64_t word) {
        if (is_shared(word) && --shared(word)->references == 0) free_shared(word);
    }

private:
    ScriptValue(Kind kind, ScriptShared& shared) : word_(tag(kind) | reinterpret_cast<uintptr_t>(&shared)) {
        ++shared.references;
    }
    bool is(Kind kind) const { return word_ >> 48 == tag(kind) >> 48; }
    // Where words are two registers the upper one tells the kinds apart.
    static bool reaches(uint64_t word, uint64_t tag) {
        return sizeof(void*) == sizeof(word) ? word >= tag : word >> 32 >= tag >> 32;
    }
    static bool is_shared(uint64_t word) { return reaches(word, tag(Kind::String)); }
    static ScriptShared* shared(uint64_t word) {
        return reinterpret_cast<ScriptShared*>(static_cast<uintptr_t>(word & 0xFFFF'FFFF'FFFF));
    }
    static void free_shared(uint64_t word);

    uint64_t word_ = NIL;
};
static_assert(sizeof(ScriptValue) == 8);

using ScriptList = script::CountedList<ScriptValue>;

// --- Tables ---

// A value as the hash part of a table knows it: 2, 2.0 and 4 / 2 are one key. A table or a function is known by its
// running number and not kept alive.
class ScriptTableKey {
public:
    enum class Kind : uint8_t { Str, Int, Bits, Bool, Ptr };

    explicit ScriptTableKey(ScriptValue value); // a string, a boolean or a number except NaN
    static ScriptTableKey of_identity(uint64_t identity);

    Kind kind() const;
    // What it was made from; not for Ptr keys.
    const ScriptValue& value() const { return value_; }
    uint32_t hash() const { return hash_; }
    bool operator==(const ScriptTableKey& other) const;

private:
    ScriptValue value_;
    uint32_t hash_;
};

struct ScriptTableEntry {
    [[no_unique_address]] ScriptTableKey key;
    uint16_t next = 0; // of the same chain, counted from 1
    ScriptValue value;
};
static_assert(sizeof(ScriptTableEntry) == 24);

// Read it as you like; write with script::table_set.
struct ScriptTable : ScriptShared {
    static constexpr size_t MAX_ENTRIES = 20000; // of both parts together

    uint32_t held = 0; // by how many of its program's tables; counted when rings are looked for
    uint64_t identity = ++script::thread_state.last_identity;
    ScriptList array; // the keys 1 to n; nil may stand among them

    // Every other key. Their order means nothing, so looking at them may change it. A removed key stays as a hole,
    // whose value is nil: it often comes back, and the others keep their order.
    mutable script::CountedList<ScriptTableEntry> entries;
    mutable uint32_t holes = 0;
    mutable uint32_t in_order = 0;                // the first ones, as a loop over pairs visits them
    mutable script::CountedList<uint16_t> chains; // the first entry of each, counted from 1; none while there are few

    // In the list of the program that made the table.
    ScriptTable* next = nullptr;
    ScriptTable** link = nullptr;

    size_t size() const { return array.size() + entries.size() - holes; }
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
bool same_text(const ScriptText& a, const ScriptText& b);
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

// The value under a name, if it stands at this place in the hash part. It may be nil.
inline ScriptValue* field_at(ScriptTable& table, const ScriptValue& name, uint32_t place);
// The same wherever it stands. `place` remembers that: tables that were made alike have it there too.
ScriptValue* find_field(ScriptTable& table, const ScriptValue& name, uint32_t& place);
// The value in the array part.
inline ScriptValue* item_at(ScriptTable& table, double key);

// --- The hash part alone ---

Result<ScriptTableKey> table_key(const ScriptValue& value);
const ScriptValue* table_find(const ScriptTable& table, const ScriptTableKey& key);
std::optional<ScriptValue> table_remove_key(ScriptTable& table, const ScriptTableKey& key);

inline ScriptValue* field_at(ScriptTable& table, const ScriptValue& name, uint32_t place) {
    // In bytes, since the number of entries would cost a division.
    const char* const first = reinterpret_cast<const char*>(table.entries.data());
    const char* const end = reinterpret_cast<const char*>(table.entries.data() + table.entries.size());
    if (place * sizeof(ScriptTableEntry) >= static_cast<size_t>(end - first)) return nullptr;
    ScriptTableEntry& entry = table.entries[place];
    return entry.key.value().is_identical(name) ? &entry.value : nullptr;
}

inline ScriptValue* item_at(ScriptTable& table, double key) {
    if (!(key >= 1 && key <= static_cast<double>(table.array.size()))) return nullptr;
    const auto position = static_cast<uint32_t>(key);
    return static_cast<double>(position) == key ? &table.array[position - 1] : nullptr;
}

} // namespace script

inline ScriptValue::ScriptValue(ScriptTable& table) : ScriptValue(Kind::Table, table) {}
inline ScriptTable* ScriptValue::table() const {
    return is_table() ? static_cast<ScriptTable*>(shared(word_)) : nullptr;
}

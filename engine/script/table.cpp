// Tables: an array part for the keys 1 to n, and a hash part for the others, which can list itself in order.
#include "engine/script/value.h"

#include "engine/base/random.h"
#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/script/program.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>

// The cheap tests come first, and the length is charged only when the characters are really
// compared.
bool script::same_text(const ScriptText& a, const ScriptText& b) {
    if (&a == &b) return true;
    if (a.size != b.size) return false;
    charge_text(a.size);
    return a.view() == b.view();
}

namespace {

using script::same_text;

// What table_peek refers to when there is no entry.
const ScriptValue NIL;

// --- Hashes ---

// Unknown outside the program: nobody can write a cart whose keys all meet in one chain.
const uint64_t HASH_SEED = random_u64();

// Depends on the seed, so a hash holds only within this run of the program and must not be saved
// or decide an order that scripts can see.
uint32_t hash_word(uint64_t word) { return static_cast<uint32_t>(mix_bits(word ^ HASH_SEED)); }

// Four words that stir each other, in 32 bits for the handheld's sake.
struct TextHash {
    uint32_t a = static_cast<uint32_t>(HASH_SEED);
    uint32_t b = static_cast<uint32_t>(HASH_SEED >> 32);
    uint32_t c = a ^ 0x6C796765;
    uint32_t d = b ^ 0x74656462;

    void stir() {
        a += b;
        b = std::rotl(b, 5) ^ a;
        a = std::rotl(a, 16);
        c += d;
        d = std::rotl(d, 8) ^ c;
        a += d;
        d = std::rotl(d, 7) ^ a;
        c += b;
        b = std::rotl(b, 13) ^ c;
        c = std::rotl(c, 16);
    }
    // The word goes in on both sides of the stirring, once before and once after.
    void add(uint32_t word) {
        d ^= word;
        stir();
        a ^= word;
    }
    uint32_t finish() {
        c ^= 0xFF;
        stir();
        stir();
        stir();
        return b ^ d;
    }
};

uint32_t hash_text(std::string_view text) {
    TextHash hash;
    size_t done = 0;
    for (; done + 4 <= text.size(); done += 4) {
        uint32_t word;
        std::memcpy(&word, text.data() + done, 4);
        hash.add(word);
    }
    // The last word holds the 0 to 3 characters that remain, with the low byte of the length on
    // top. On a little-endian machine "abcde" gives the word of "abcd" and then 0x05000065. The
    // length keeps texts apart that differ only in zeros at the end.
    auto rest = static_cast<uint32_t>(text.size()) << 24;
    std::memcpy(&rest, text.data() + done, text.size() - done);
    hash.add(rest);
    return std::max(hash.finish(), 1u); // 0 means that nobody has asked yet
}

uint32_t hash_of(const ScriptText& text) {
    // The hash is kept in the text, so a text pays for its length once, however often it serves as
    // a key.
    if (text.hash == 0) [[unlikely]] {
        script::charge_text(text.size);
        text.hash = hash_text(text.view());
    }
    return text.hash;
}

// --- The hash part ---

// Up to here a look through all entries is quicker than a chain.
constexpr size_t FEW_ENTRIES = 8;

// The entry whose key has this hash and passes the test, or null. It may be a hole.
template <class Test>
ScriptTableEntry* find_entry(const ScriptTable& table, uint32_t hash, Test test) {
    // No chains means a table with few entries. The hashes are compared before the test in both
    // ways, so texts are rarely compared in vain.
    if (table.chains.empty()) {
        for (ScriptTableEntry& entry : table.entries) {
            if (entry.key.hash() == hash && test(entry.key)) return &entry;
        }
        return nullptr;
    }
    // Chains hold positions that count from 1, and 0 ends them. The mask works because the number
    // of chains is a power of two.
    for (size_t at = table.chains[hash & (table.chains.size() - 1)]; at != 0;) {
        ScriptTableEntry& entry = table.entries[at - 1];
        if (entry.key.hash() == hash && test(entry.key)) return &entry;
        at = entry.next;
    }
    return nullptr;
}

ScriptTableEntry* find_entry(const ScriptTable& table, const ScriptText& text) {
    return find_entry(table, hash_of(text), [&](const ScriptTableKey& key) {
        return key.value().is_string() && same_text(*key.value().shared_text(), text);
    });
}

ScriptTableEntry* find_entry(const ScriptTable& table, const ScriptTableKey& wanted) {
    return find_entry(table, wanted.hash(), [&](const ScriptTableKey& key) { return key == wanted; });
}

// Puts the entry at the head of its chain. Positions are kept in 16 bits, so the entries, holes
// included, must not outnumber what these can hold.
void join_chain(const ScriptTable& table, size_t position) {
    ScriptTableEntry& entry = table.entries[position - 1];
    uint16_t& first = table.chains[entry.key.hash() & (table.chains.size() - 1)];
    entry.next = std::exchange(first, static_cast<uint16_t>(position));
}

void make_chains(const ScriptTable& table) {
    if (table.entries.size() <= FEW_ENTRIES) return;
    // Nine entries get 32 chains, as 9 is rounded up to 16 and doubled. add_entry builds them anew
    // at the 33rd entry, then 128, so there are never more entries than chains after it.
    table.chains.assign(std::bit_ceil(table.entries.size()) * 2, 0);
    for (size_t position = 1; position <= table.entries.size(); ++position) join_chain(table, position);
}

// The key must not be in the hash part yet, not even as a hole. The new entry stands behind
// in_order until put_in_order sorts it in.
void add_entry(ScriptTable& table, const ScriptTableKey& key, ScriptValue value) {
    table.entries.emplace_back(key, uint16_t{0}, std::move(value));
    if (table.entries.size() > std::max(FEW_ENTRIES, table.chains.size())) {
        make_chains(table);
    } else if (!table.chains.empty()) {
        join_chain(table, table.entries.size());
    }
}

// The others keep their order.
void remove_holes(const ScriptTable& table) {
    const auto is_hole = [](const ScriptTableEntry& entry) { return entry.value.is_nil(); };
    const auto end_of_order = table.entries.begin() + table.in_order;
    // Counted before the erasing, while the holes among the sorted entries can still be told from
    // those behind them.
    table.in_order -= static_cast<uint32_t>(std::count_if(table.entries.begin(), end_of_order, is_hole));
    std::erase_if(table.entries, is_hole);
    table.holes = 0;
    // Positions have changed, so the old chains are wrong. They must be cleared here, as
    // make_chains leaves a table with few entries untouched.
    table.chains.clear();
    make_chains(table);
}

// Turns the entry into a hole, which relies on the move leaving nil behind. The key stays, so
// chains and order remain valid. Holes are cleared out when there are more than 8 and they are
// over half: 9 among 17 entries are, 9 among 18 not yet. The reference to the entry may be dead
// afterwards.
ScriptValue take_entry(ScriptTable& table, ScriptTableEntry& entry) {
    ScriptValue value = std::move(entry.value);
    ++table.holes;
    if (table.holes > FEW_ENTRIES && table.holes * 2 > table.entries.size()) remove_holes(table);
    return value;
}

// Keys up to here are known as integers, others by the bits of the float.
bool is_whole(double number) { return std::fabs(number) < 9e15 && number == std::trunc(number); }

// --- The order of the hash part ---
// By the text that a key would have in a listing: Bits(…), Bool(…), Int(…), Str("…").

// Without these, what is in a text can't be seen.
bool is_invisible(char32_t c) {
    if (text::is_blank(c)) return c != ' ';
    constexpr std::pair<char32_t, char32_t> RANGES[] = {
        {0x00, 0x1F},     {0x7F, 0x9F},     {0xAD, 0xAD},     {0x600, 0x605},   {0x61C, 0x61C},
        {0x180E, 0x180E}, {0x200B, 0x200F}, {0x202A, 0x202E}, {0x2060, 0x206F}, {0xE000, 0xF8FF},
        {0xFEFF, 0xFEFF}, {0xFFF0, 0xFFFB}, {0xFFFE, 0xFFFF}, {0xE0000, 0xE00FF},
        {0xF0000, 0x10FFFF},
    };
    return std::any_of(std::begin(RANGES), std::end(RANGES),
                       [&](auto range) { return c >= range.first && c <= range.second; });
}

// The character at a position as the listing writes it, or the closing quote behind the last.
std::string listed_char(std::string_view text, size_t position) {
    // Both lists must keep the same order, as the place in one picks the letter in the other. The
    // length is given because the zero at the end would otherwise be cut off.
    constexpr std::string_view PLAIN("\t\r\n\\\"\0", 6), LETTERS("trn\\\"0");
    if (position == text.size()) return "\"";
    const size_t start = position;
    const char32_t character = text::next_char(text, position);
    const size_t escape = PLAIN.find(text[start]);
    if (escape != PLAIN.npos) return {'\\', LETTERS[escape]};
    if (!is_invisible(character)) return std::string(text.substr(start, position - start));
    char digits[8];
    char* end = std::to_chars(digits, digits + sizeof digits, static_cast<uint32_t>(character), 16).ptr;
    return "\\u{" + std::string(digits, end) + "}";
}

bool text_stands_before(std::string_view a, std::string_view b) {
    const size_t common = std::min(a.size(), b.size());
    size_t at = 0;
    while (at < common && a[at] == b[at]) ++at;
    script::charge_text(at);
    // Two plain characters are listed as they are, so their bytes decide. Otherwise the listed
    // forms do: "a b" stands before "a", because a space is less than the closing quote, and a
    // line break falls between "Z" and "a", because it is listed with a backslash.
    const auto is_plain = [at](std::string_view text) {
        return at < text.size() && text[at] > ' ' && text[at] < 0x7F && text[at] != '"' && text[at] != '\\';
    };
    if (is_plain(a) && is_plain(b)) return a[at] < b[at];
    // Texts may part in the middle of a character: é and è share their first byte. Going back to
    // its start lets listed_char read it whole.
    const auto continues = [&] { return at < common && (static_cast<uint8_t>(a[at]) & 0xC0) == 0x80; };
    while (at > 0 && continues()) --at;
    return listed_char(a, at) < listed_char(b, at);
}

// The digits of a number's key, in a buffer of 24 characters.
std::string_view decimal(const ScriptTableKey& key, char* buffer) {
    const double number = key.value().number();
    const auto written = key.kind() == ScriptTableKey::Kind::Int
                             ? std::to_chars(buffer, buffer + 24, static_cast<int64_t>(number))
                             : std::to_chars(buffer, buffer + 24, std::bit_cast<uint64_t>(number));
    return {buffer, static_cast<size_t>(written.ptr - buffer)};
}

bool key_stands_before(const ScriptTableKey& a, const ScriptTableKey& b) {
    using enum ScriptTableKey::Kind;
    // The names in alphabetical order, as they would begin the listed text. Ptr keys have no order
    // among themselves, and table_pairs leaves them out.
    constexpr auto PLACE = table_by_kind<Ptr, uint8_t>({{Str, 4}, {Int, 2}, {Bits, 0}, {Bool, 1}, {Ptr, 3}});
    const ScriptTableKey::Kind kind = a.kind();
    if (kind != b.kind()) return PLACE[static_cast<size_t>(kind)] < PLACE[static_cast<size_t>(b.kind())];
    if (kind == Str) return text_stands_before(a.value().text(), b.value().text());
    if (kind == Ptr) return false;
    if (kind == Bool) return !a.value().boolean() && b.value().boolean();
    char buffer_a[24], buffer_b[24];
    // Compared as text and not as numbers: 10 stands before 9, and negative numbers before the
    // others.
    return decimal(a, buffer_a) < decimal(b, buffer_b);
}

// Only what is new must be sorted.
void put_in_order(const ScriptTable& table) {
    if (table.in_order == table.entries.size()) return;
    // Must come before first_new is taken, since it moves entries and lowers in_order.
    if (table.holes > 0) remove_holes(table);
    const auto stands_before = [](const ScriptTableEntry& a, const ScriptTableEntry& b) {
        return key_stands_before(a.key, b.key);
    };
    const auto first_new = table.entries.begin() + table.in_order;
    std::sort(first_new, table.entries.end(), stands_before);
    // Both halves are sorted by now. With 100 entries in order and 3 new ones, only the 3 are
    // sorted and then merged in.
    std::inplace_merge(table.entries.begin(), first_new, table.entries.end(), stands_before);
    table.in_order = static_cast<uint32_t>(table.entries.size());
    // The chains hold positions, and these have just changed.
    table.chains.clear();
    make_chains(table);
}

// --- The array part ---

// The whole number from 1 to `highest` that a key is, or 0.
size_t array_position(const ScriptValue& key, size_t highest) {
    const double number = key.number();
    // Written as a negation so that NaN gives 0 as well. table_set asks with keys of any kind, so
    // number() of a key that isn't a number must not fall into the range.
    if (!(number >= 1 && number <= static_cast<double>(highest))) return 0;
    const auto position = static_cast<uint32_t>(number);
    return static_cast<double>(position) == number ? position : 0;
}

// Keys that follow the array part move over into it.
void lengthen_array(ScriptTable& table) {
    // Keeps the rule that the key right behind the array part never has a value in the hash part.
    // If the array ends at 2 and the hash part holds 3, 4 and 6, then 3 and 4 move over and 6
    // stays.
    while (!table.entries.empty()) {
        ScriptTableEntry* next = find_entry(table, ScriptTableKey(table.array.size() + 1));
        if (!next || next->value.is_nil()) return;
        table.array.push_back(take_entry(table, *next));
    }
}

} // namespace

// --- Keys ---

ScriptTableKey::ScriptTableKey(ScriptValue value)
    : value_(std::move(value)),
      hash_(value_.is_string() ? hash_of(*value_.shared_text()) : hash_word(value_.copy_word())) {}

// As a native function that no program has: functions proper are known by numbers.
ScriptTableKey ScriptTableKey::of_identity(uint64_t identity) {
    // The key holds only the number and not the table or function itself, so it doesn't keep it
    // alive, and the value can't be got back from it.
    return ScriptTableKey(ScriptValue::from_word(ScriptValue::tag(ScriptValue::Kind::Native) | identity));
}

ScriptTableKey::Kind ScriptTableKey::kind() const {
    if (value_.is_string()) return Kind::Str;
    if (value_.is_number()) return is_whole(value_.number()) ? Kind::Int : Kind::Bits;
    return value_.kind() == ScriptValue::Kind::Boolean ? Kind::Bool : Kind::Ptr;
}

bool ScriptTableKey::operator==(const ScriptTableKey& other) const {
    if (value_.is_identical(other.value_)) return true;
    return value_.is_string() && other.value_.is_string() &&
           same_text(*value_.shared_text(), *other.value_.shared_text());
}

namespace script {

// --- Tables ---

const ScriptValue& table_peek(const ScriptTable& table, const ScriptValue& key) {
    // The result refers into the table or to NIL, so it is good only until the table changes. An
    // entry that is a hole reads as nil by itself.
    const ScriptTableEntry* entry = nullptr;
    if (key.is_string()) {
        entry = find_entry(table, *key.shared_text());
    } else if (const size_t position = array_position(key, table.array.size())) {
        return table.array[position - 1];
    } else if (!table.entries.empty()) {
        // Reading with a nil or NaN key gives nil, while table_set fails for it.
        const Result<ScriptTableKey> hash_key = table_key(key);
        if (hash_key) entry = find_entry(table, *hash_key);
    }
    return entry ? entry->value : NIL;
}

ScriptValue table_get(const ScriptTable& table, const ScriptValue& key) { return table_peek(table, key); }

ScriptValue table_get(const ScriptTable& table, std::string_view name) {
    // Finds a name without making a string value of it. This works because hash_of also keeps what
    // hash_text gives.
    const ScriptTableEntry* entry = find_entry(table, hash_text(name), [&](const ScriptTableKey& key) {
        return key.value().is_string() && key.value().text() == name;
    });
    return entry ? entry->value : ScriptValue();
}

// `name` must be a string. `place` is a guess from an earlier search; field_at tries it first, and
// a full search corrects it. Holes count as not found, so the caller goes on to table_set, which
// keeps their number right.
ScriptValue* find_field(ScriptTable& table, const ScriptValue& name, uint32_t& place) {
    if (ScriptValue* known = field_at(table, name, place); known && !known->is_nil()) return known;
    ScriptTableEntry* entry = find_entry(table, *name.shared_text());
    if (!entry || entry->value.is_nil()) return nullptr;
    place = static_cast<uint32_t>(entry - table.entries.data());
    return &entry->value;
}

Result<> table_set(ScriptTable& table, const ScriptValue& key, ScriptValue value) {
    const size_t length = table.array.size();
    if (const size_t position = array_position(key, length)) {
        // Nil at the end shortens the array by one item. Elsewhere it stays inside as nil: with
        // three items, clearing the second leaves the length at 3.
        if (position == length && value.is_nil()) {
            table.array.pop_back();
        } else {
            table.array[position - 1] = std::move(value);
        }
        return {};
    }
    // The key right behind the end is appended, which may close the gap to keys in the hash part.
    if (!value.is_nil() && array_position(key, length + 1)) {
        if (table.size() >= ScriptTable::MAX_ENTRIES) return fail("table too big");
        table.array.push_back(std::move(value));
        lengthen_array(table);
        return {};
    }

    // Fails for a nil or NaN key even when the value is nil and there would be nothing to remove.
    const ScriptTableKey hash_key = TRY(table_key(key));
    ScriptTableEntry* entry = find_entry(table, hash_key);
    const bool is_there = entry && !entry->value.is_nil();
    if (value.is_nil()) {
        if (is_there) take_entry(table, *entry);
        return {};
    }
    if (!is_there && table.size() >= ScriptTable::MAX_ENTRIES) return fail("table too big");
    if (!entry) {
        add_entry(table, hash_key, std::move(value));
    } else {
        // A hole is filled again where it stands. Its key is the same, so neither chains nor order
        // change.
        if (!is_there) --table.holes;
        entry->value = std::move(value);
    }
    return {};
}

Result<> table_set(ScriptTable& table, std::string_view name, ScriptValue value) {
    return table_set(table, new_string(name), std::move(value));
}

// `position` counts from 1 and may be at most one more than the length; the items from there on
// move up by one.
Result<> table_insert(ScriptTable& table, size_t position, ScriptValue value) {
    if (table.size() >= ScriptTable::MAX_ENTRIES) return fail("table too big");
    table.array.insert(table.array.begin() + static_cast<ptrdiff_t>(position - 1), std::move(value));
    lengthen_array(table);
    return {};
}

ScriptPairs table_pairs(const ScriptTable& table, bool include_hash) {
    ScriptPairs pairs;
    pairs.reserve(include_hash ? table.size() : table.array.size());
    for (size_t i = 0; i < table.array.size(); ++i) pairs.emplace_back(ScriptValue(i + 1), table.array[i]);
    if (!include_hash) return pairs;

    put_in_order(table);
    for (const ScriptTableEntry& entry : table.entries) {
        // Holes may still be here, since put_in_order returns at once when no entry is new.
        if (entry.value.is_nil() || entry.key.kind() == ScriptTableKey::Kind::Ptr) continue;
        pairs.emplace_back(entry.key.value(), entry.value);
    }
    return pairs;
}

// Gives equal keys equal bits, which the hash of a number depends on. Native function 5 becomes
// the number -1000005 and so is listed among the integers, while tables and functions are known by
// identity and are not listed.
Result<ScriptTableKey> table_key(const ScriptValue& value) {
    switch (value.kind()) {
    case ScriptValue::Kind::Nil: return fail("table index is nil");
    case ScriptValue::Kind::Number:
        if (std::isnan(value.number())) return fail("table index is NaN");
        return ScriptTableKey(value.number() + 0.0); // -0 becomes 0
    case ScriptValue::Kind::Native: return ScriptTableKey(-1000000 - int{*value.native_index()});
    case ScriptValue::Kind::Table: return ScriptTableKey::of_identity(value.table()->identity);
    case ScriptValue::Kind::Function: return ScriptTableKey::of_identity(value.function()->identity);
    default: return ScriptTableKey(value);
    }
}

// Looks in the hash part alone; table_peek is the one that also knows the array part.
const ScriptValue* table_find(const ScriptTable& table, const ScriptTableKey& key) {
    const ScriptTableEntry* entry = find_entry(table, key);
    return entry && !entry->value.is_nil() ? &entry->value : nullptr;
}

std::optional<ScriptValue> table_remove_key(ScriptTable& table, const ScriptTableKey& key) {
    ScriptTableEntry* entry = find_entry(table, key);
    if (!entry || entry->value.is_nil()) return std::nullopt;
    // May clear out holes, so pointers to entries that were found before are not to be used
    // afterwards.
    return take_entry(table, *entry);
}

} // namespace script

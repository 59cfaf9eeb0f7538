// Tables that say which kind each row is for.
#pragma once

#include <array>
#include <cstddef>
#include <string_view>

template <class Kind, class Value> struct KindRow {
    Kind kind;
    Value value;
};

// Whether the enumeration has a name for this value: the compiler writes others as "(Kind)7".
template <auto KIND> consteval bool is_enumerator() {
    return !std::string_view(__PRETTY_FUNCTION__).contains("KIND = (");
}

// A table for the kinds from FIRST to LAST, one row for each. It doesn't compile while a kind is missing, or stands
// there twice or out of order.
template <auto FIRST, auto LAST, class Value, size_t ROWS>
consteval auto table_of_kinds(const KindRow<decltype(LAST), Value> (&rows)[ROWS]) {
    static_assert(ROWS == static_cast<size_t>(LAST) - static_cast<size_t>(FIRST) + 1, "not one row for each kind");
    std::array<Value, ROWS> table{};
    for (size_t i = 0; i < ROWS; ++i) {
        if (static_cast<size_t>(rows[i].kind) != static_cast<size_t>(FIRST) + i) {
            throw "a row stands in the place of another kind";
        }
        table[i] = rows[i].value;
    }
    return table;
}

// The same for all kinds from 0 (or FIRST) on. LAST must be the enumeration's last.
//   constexpr auto NAMES = table_by_kind<Side::right, std::string_view>({{Side::left, "LEFT"}, {Side::right, "RIGHT"}});
template <auto LAST, class Value, auto FIRST = decltype(LAST){}, size_t ROWS>
consteval auto table_by_kind(const KindRow<decltype(LAST), Value> (&rows)[ROWS]) {
    constexpr auto NEXT = static_cast<decltype(LAST)>(static_cast<size_t>(LAST) + 1);
    static_assert(!is_enumerator<NEXT>(), "a kind was added behind the last row");
    return table_of_kinds<FIRST, LAST, Value>(rows);
}

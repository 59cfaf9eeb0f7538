// Tables that say which kind each row is for.
#pragma once

#include <array>
#include <cstddef>

template <class Kind, class Value> struct KindRow {
    Kind kind;
    Value value;
};

// A table for the kinds from 0 to LAST, one row for each. It doesn't compile while a kind is missing, or stands there
// twice or out of order.
//   constexpr auto NAMES = table_by_kind<Side::right, std::string_view>({{Side::left, "LEFT"}, {Side::right, "RIGHT"}});
template <auto LAST, class Value>
consteval auto table_by_kind(const KindRow<decltype(LAST), Value> (&rows)[static_cast<size_t>(LAST) + 1]) {
    std::array<Value, static_cast<size_t>(LAST) + 1> table{};
    for (size_t i = 0; i < table.size(); ++i) {
        if (static_cast<size_t>(rows[i].kind) != i) throw "a row stands in the place of another kind";
        table[i] = rows[i].value;
    }
    return table;
}

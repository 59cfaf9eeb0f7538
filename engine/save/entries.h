// The text files of the save folder: lines of key=value. A line that does not read costs nothing but itself.
#pragma once

#include "engine/base/text.h"

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace save {

struct Entry {
    std::string_view key;
    std::string_view value;
};

// They point into the content.
std::vector<Entry> entries(std::string_view content);

// The file's content; nothing when it exists but cannot be read. Empty when there is no file, or when it is far too
// large: such a one is damaged, and would never let anything be stored again.
std::optional<std::string> read_if_there(const std::filesystem::path& path);

// Nothing when the value does not fit the type.
template <class Int>
std::optional<Int> read_number(std::string_view written) {
    const std::optional<uint64_t> value = text::read_u64(text::trim(written));
    if (!value || *value > std::numeric_limits<Int>::max()) return std::nullopt;
    return static_cast<Int>(*value);
}

// Numbers between commas into a list with a place for each. What does not read leaves its place as it is, and what is
// above `limit` gives that.
template <class List>
void read_numbers(std::string_view written, List& list,
                  typename List::value_type limit = std::numeric_limits<typename List::value_type>::max()) {
    size_t place = 0;
    for (const std::string_view item : text::split(written, ',')) {
        if (place == list.size()) return;
        if (const auto value = read_number<typename List::value_type>(item)) list[place] = std::min(*value, limit);
        ++place;
    }
}

template <class List>
std::string number_list(const List& list) {
    std::string out;
    for (const auto value : list) text::append(out, "{}{}", out.empty() ? "" : ",", value);
    return out;
}

} // namespace save

#pragma once

#include <algorithm>
#include <iterator>
#include <set>
#include <string>

using Names = std::set<std::string, std::less<>>;

inline Names without(const Names& names, const Names& others) {
    Names left;
    std::ranges::set_difference(names, others, std::inserter(left, left.end()));
    return left;
}

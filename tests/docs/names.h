// What a document lists, and what the console knows.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>
#include <set>
#include <string>

using Names = std::set<std::string, std::less<>>;

// set_difference needs both ranges sorted alike, which Names guarantees.
inline Names without(const Names& names, const Names& others) {
    Names left;
    std::ranges::set_difference(names, others, std::inserter(left, left.end()));
    return left;
}

// Compares in both directions instead of once for equality, so that a failure prints just the
// names that are missing or too many.
inline void expect_listed(const Names& listed, const Names& known, const std::string& what) {
    EXPECT_EQ(without(known, listed), Names()) << what << " without a row";
    EXPECT_EQ(without(listed, known), Names()) << "rows for " << what << " that the console doesn't know";
}

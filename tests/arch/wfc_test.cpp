#include "engine/arch/wfc.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace {

template <class Tile>
std::string digits(const std::vector<Tile>& tiles) {
    std::string text;
    for (const Tile tile : tiles) text += static_cast<char>('0' + static_cast<int>(tile));
    return text;
}

std::string facade(uint32_t cells, uint8_t style, uint64_t seed) {
    return digits(wfc::solve_facade_row(cells, style, cells / 2, seed));
}

TEST(WaveCollapse, GivesADoorTheNeighboursOfItsStyle) {
    std::set<std::string> rows;
    for (uint64_t seed = 1; seed <= 40; ++seed) {
        EXPECT_EQ(facade(4, 0, seed), "0250"); // nothing fits: the fixed row
        const std::string plain = facade(5, 1, seed);
        EXPECT_TRUE(plain == "01510" || plain == "01540") << plain;
        const std::string colonnade = facade(9, 0, seed);
        EXPECT_EQ(colonnade.substr(3, 2), "25");
        EXPECT_EQ(std::ranges::count(colonnade, '5'), 1);
        EXPECT_EQ(colonnade, facade(9, 0, seed));
        rows.insert(colonnade);
    }
    EXPECT_GT(rows.size(), 4u);
}

// Towns that players know are built from these.
TEST(WaveCollapse, AlwaysGivesTheSameForASeed) {
    EXPECT_EQ(facade(9, 0, 1337), "022252420");
    EXPECT_EQ(facade(9, 2, 1337), "012254620");
    EXPECT_EQ(digits(wfc::solve_market_grid(5, 4, 1337)), "41000" "00010" "00500" "02000");
}

TEST(WaveCollapse, KeepsTheLanesOfAMarketOpenAndItsStallsApart) {
    for (const auto& [columns, rows] : {std::pair{3u, 3u}, std::pair{4u, 3u}, std::pair{5u, 4u}}) {
        for (uint64_t seed = 0; seed < 20; ++seed) {
            const std::string grid = digits(wfc::solve_market_grid(columns, rows, seed));
            ASSERT_EQ(grid.size(), columns * rows);
            EXPECT_EQ(grid[rows / 2 * columns + columns / 2], '5');
            EXPECT_EQ(std::ranges::count(grid, '5'), 1);
            EXPECT_EQ(std::ranges::count(grid, '3'), 0);
            EXPECT_EQ(grid[columns / 2], '0');
            EXPECT_EQ(grid[rows / 2 * columns], '0');
            for (size_t i = 0; i + 1 < grid.size(); ++i) {
                EXPECT_FALSE((i + 1) % columns != 0 && grid[i] == '1' && grid[i + 1] == '1') << grid;
                EXPECT_FALSE(i + columns < grid.size() && grid[i] == '1' && grid[i + columns] == '1') << grid;
            }
        }
    }
    EXPECT_EQ(digits(wfc::market_pattern(5, 4)), "10001" "21012" "00500" "21012");
}

} // namespace

// Lays repeated elements out so that neighbours go together: the bays of a courtyard's edge and the cells of a market
// square. Each cell starts with every tile it may become; taking one away narrows its neighbours, until one is left.
#pragma once

#include "engine/arch/town.h"

enum class MarketTile : uint8_t { Open, Stall, Crates, Spare, Bench, Well };

namespace wfc {

// The tiles that a cell may still become: bit t stands for tile t.
using Cell = uint16_t;

// Takes away what no neighbour allows, until nothing changes. False when a cell has nothing left.
bool propagate_row(uint8_t style, std::vector<Cell>& cells);
bool propagate_grid(std::vector<Cell>& cells, uint32_t columns, uint32_t rows); // row by row

// A market square with its well in the middle of two lanes, row by row.
std::vector<MarketTile> solve_market_grid(uint32_t columns, uint32_t rows, uint64_t seed);
std::vector<MarketTile> market_pattern(uint32_t columns, uint32_t rows);

} // namespace wfc

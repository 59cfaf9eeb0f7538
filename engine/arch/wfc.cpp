#include "engine/arch/wfc.h"

#include "engine/base/random.h"

#include <bit>

namespace wfc {

namespace {

constexpr int ATTEMPTS = 6;

constexpr Cell tile(size_t number) { return static_cast<Cell>(1u << number); }

template <class... Numbers>
constexpr Cell tiles(Numbers... numbers) {
    return static_cast<Cell>((0u | ... | tile(static_cast<size_t>(numbers))));
}

// Which tiles may stand beside each tile.
template <size_t COUNT>
using Rules = std::array<Cell, COUNT>;

// The same rules seen from the other side.
template <size_t COUNT>
constexpr Rules<COUNT> mirrored(const Rules<COUNT>& rules) {
    Rules<COUNT> others{};
    for (size_t t = 0; t < COUNT; ++t) {
        for (size_t u = 0; u < COUNT; ++u) {
            if (rules[u] & tile(t)) others[t] |= tile(u);
        }
    }
    return others;
}

template <size_t COUNT>
struct Side {
    int32_t dx = 0;
    int32_t dy = 0;
    const Rules<COUNT>& rules;
};

template <size_t COUNT>
Cell allowed_beside(Cell cell, const Rules<COUNT>& rules) {
    Cell allowed = 0;
    for (size_t t = 0; t < COUNT; ++t) {
        if (cell & tile(t)) allowed |= rules[t];
    }
    return allowed;
}

template <size_t COUNT, size_t SIDES>
bool propagate(std::vector<Cell>& cells, int32_t columns, int32_t rows, const Side<COUNT> (&sides)[SIDES]) {
    std::vector<int32_t> changed;
    for (int32_t i = 0; i < columns * rows; ++i) changed.push_back(i);
    while (!changed.empty()) {
        const int32_t index = changed.back();
        changed.pop_back();
        const Cell cell = cells[static_cast<size_t>(index)];
        if (cell == 0) return false;
        for (const Side<COUNT>& side : sides) {
            const int32_t x = index % columns + side.dx;
            const int32_t y = index / columns + side.dy;
            if (x < 0 || x >= columns || y < 0 || y >= rows) continue;
            const int32_t beside = y * columns + x;
            Cell& neighbour = cells[static_cast<size_t>(beside)];
            const Cell narrowed = neighbour & allowed_beside(cell, side.rules);
            if (narrowed == 0) return false;
            if (narrowed == neighbour) continue;
            neighbour = narrowed;
            changed.push_back(beside);
        }
    }
    return true;
}

// The open cell with the fewest tiles, the first of equals; none when all are decided.
Cell* most_constrained(std::vector<Cell>& cells) {
    Cell* best = nullptr;
    for (Cell& cell : cells) {
        if (std::popcount(cell) > 1 && (!best || std::popcount(cell) < std::popcount(*best))) best = &cell;
    }
    return best;
}

// Draws one of the cell's tiles by weight. The last two tiles catch what is left over at the end.
template <size_t COUNT>
Cell pick(Cell cell, const std::array<float, COUNT>& weights, Random& random) {
    constexpr size_t LAST = COUNT - 1;
    float total = 0;
    for (size_t t = 0; t < COUNT; ++t) {
        if (cell & tile(t)) total += weights[t];
    }
    float rest = random.unit() * total;
    for (size_t t = 0; t < LAST - 1; ++t) {
        if (!(cell & tile(t))) continue;
        rest -= weights[t];
        if (rest <= 0) return tile(t);
    }
    if ((cell & tile(LAST - 1)) && rest <= weights[LAST - 1]) return tile(LAST - 1);
    if (cell & tile(LAST)) return tile(LAST);
    return std::bit_floor(cell);
}

// Decides cell after cell. False when a choice leaves a neighbour without a tile.
template <size_t COUNT, class Propagate>
bool collapse(std::vector<Cell>& cells, const std::array<float, COUNT>& weights, Random random, int steps,
              Propagate propagate) {
    for (int step = 0; step < steps; ++step) {
        Cell* cell = most_constrained(cells);
        if (!cell) return true;
        *cell = pick(*cell, weights, random);
        if (!propagate(cells)) return false;
    }
    return !most_constrained(cells);
}

constexpr Random attempt_stream(uint64_t seed, int attempt, uint64_t factor) {
    return {(seed ^ (static_cast<uint64_t>(attempt) * factor)) | 1};
}

template <class Tile>
std::vector<Tile> decided(const std::vector<Cell>& cells) {
    std::vector<Tile> result;
    for (const Cell cell : cells) result.push_back(static_cast<Tile>(std::countr_zero(cell)));
    return result;
}

// --- Courtyard edges ---

struct FacadeStyle {
    Cell start = 0; // of the cells between the corners
    std::array<float, 7> weights{};
    Rules<7> right{};
    std::array<uint8_t, 7> pattern{}; // from the second cell on
    Rules<7> left = mirrored(right);
};

constexpr FacadeStyle FACADE_STYLES[] = {
    {tiles(1, 2, 3, 4, 5),
     {0.5F, 1.2F, 4.2F, 1.0F, 2.0F, 0.8F, 0.05F},
     {tiles(1, 2, 4), tiles(0, 2, 3, 4), tiles(0, 2, 4, 5), tiles(0, 1, 4), tiles(0, 1, 2, 3), tiles(1, 2, 4),
      tiles(0, 1)},
     {2, 2, 4, 2, 2, 4, 2}},
    {tiles(1, 4, 5),
     {0.5F, 4.5F, 0.05F, 0.05F, 2.2F, 0.4F, 0.05F},
     {tiles(1, 4), tiles(0, 1, 4, 5), tiles(1, 4), tiles(1, 4), tiles(0, 1), tiles(1, 4), tiles(1, 4)},
     {1, 1, 4, 1, 1, 4, 1}},
    {tiles(1, 2, 4, 6),
     {0.6F, 1.8F, 2.8F, 0.05F, 1.6F, 0.05F, 2.4F},
     {tiles(1, 2, 6), tiles(0, 2, 4, 5, 6), tiles(0, 2, 4, 5, 6), tiles(1, 6), tiles(0, 1, 2, 5, 6), tiles(1, 2, 4),
      tiles(0, 1, 2, 4)},
     {2, 6, 4, 2, 2, 6, 2}},
};

const FacadeStyle& facade_style(uint8_t style) { return FACADE_STYLES[style < std::size(FACADE_STYLES) ? style : 0]; }

std::vector<Cell> start_row(uint32_t count, uint8_t style, uint32_t door) {
    constexpr Cell CORNER = tiles(FacadeTile::Corner);
    constexpr Cell DOOR = tiles(FacadeTile::Door);
    std::vector<Cell> cells(count, facade_style(style).start);
    if (door < count - 1) {
        for (Cell& cell : cells) cell = static_cast<Cell>(cell & ~DOOR);
        cells[door] = DOOR;
    }
    cells.front() = cells.back() = CORNER;
    return cells;
}

} // namespace

bool propagate_row(uint8_t style, std::vector<Cell>& cells) {
    const FacadeStyle& facade = facade_style(style);
    const Side<7> sides[] = {{1, 0, facade.right}, {-1, 0, facade.left}};
    return propagate(cells, static_cast<int32_t>(cells.size()), 1, sides);
}

std::vector<FacadeTile> solve_facade_row(uint32_t cells, uint8_t style, uint32_t door, uint64_t seed) {
    const auto narrow = [style](std::vector<Cell>& row) { return propagate_row(style, row); };
    for (int attempt = 0; attempt < ATTEMPTS; ++attempt) {
        std::vector<Cell> row = start_row(cells, style, door);
        const Random random = attempt_stream(seed, attempt, 0x9E3779B97F4A7C15);
        if (narrow(row) && collapse(row, facade_style(style).weights, random, 128, narrow)) {
            return decided<FacadeTile>(row);
        }
    }
    return facade_pattern(cells, style, door);
}

std::vector<FacadeTile> facade_pattern(uint32_t cells, uint8_t style, uint32_t door) {
    std::vector<FacadeTile> row(cells, FacadeTile::Corner);
    const auto& pattern = facade_style(style).pattern;
    for (uint32_t i = 1; i + 1 < cells; ++i) row[i] = static_cast<FacadeTile>(pattern[(i - 1) % pattern.size()]);
    if (door >= 2 && door <= 4 && door + 1 < cells) row[door] = FacadeTile::Door;
    return row;
}

// --- Market squares ---

namespace {

constexpr std::array<float, 6> MARKET_WEIGHTS{4.5F, 2.4F, 1.4F, 0.05F, 1.0F, 0.05F};
constexpr Rules<6> MARKET_RULES{tiles(0, 1, 2, 4, 5), tiles(0, 2, 4), tiles(0, 1), tiles(0), tiles(0, 1, 5),
                                tiles(0, 4)};

// Two lanes cross the square, open at their ends.
std::vector<Cell> start_grid(uint32_t columns, uint32_t rows) {
    constexpr Cell OPEN = tiles(MarketTile::Open);
    const uint32_t middle_column = columns / 2;
    const uint32_t middle_row = rows / 2;
    std::vector<Cell> cells(size_t{columns} * rows, tiles(0, 1, 2, 4));
    cells[middle_row * columns] = cells[middle_row * columns + columns - 1] = OPEN;
    cells[middle_column] = cells[(rows - 1) * columns + middle_column] = OPEN;
    if (columns >= 3 && rows >= 3) cells[middle_row * columns + middle_column] = tiles(MarketTile::Well);
    return cells;
}

} // namespace

bool propagate_grid(std::vector<Cell>& cells, uint32_t columns, uint32_t rows) {
    static constexpr Side<6> SIDES[] = {
        {-1, 0, MARKET_RULES}, {1, 0, MARKET_RULES}, {0, -1, MARKET_RULES}, {0, 1, MARKET_RULES}};
    return propagate(cells, static_cast<int32_t>(columns), static_cast<int32_t>(rows), SIDES);
}

std::vector<MarketTile> solve_market_grid(uint32_t columns, uint32_t rows, uint64_t seed) {
    const auto narrow = [=](std::vector<Cell>& grid) { return propagate_grid(grid, columns, rows); };
    for (int attempt = 0; attempt < ATTEMPTS; ++attempt) {
        std::vector<Cell> grid = start_grid(columns, rows);
        const Random random = attempt_stream(seed, attempt, 0xD6E8FEB86659FD93);
        if (narrow(grid) && collapse(grid, MARKET_WEIGHTS, random, 160, narrow)) return decided<MarketTile>(grid);
    }
    return market_pattern(columns, rows);
}

std::vector<MarketTile> market_pattern(uint32_t columns, uint32_t rows) {
    std::vector<MarketTile> grid;
    for (uint32_t row = 0; row < rows; ++row) {
        for (uint32_t column = 0; column < columns; ++column) {
            const bool in_lane = row == rows / 2 || column == columns / 2;
            const bool at_edge = column == 0 || column + 1 == columns;
            if (in_lane) {
                const bool at_crossing = row == rows / 2 && column == columns / 2;
                grid.push_back(at_crossing ? MarketTile::Well : MarketTile::Open);
            } else if ((row + column) % 2 == 0) {
                grid.push_back(MarketTile::Stall);
            } else {
                grid.push_back(at_edge ? MarketTile::Crates : MarketTile::Open);
            }
        }
    }
    return grid;
}

} // namespace wfc

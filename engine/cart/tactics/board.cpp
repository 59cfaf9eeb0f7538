#include "engine/cart/tactics/tactics.h"

#include <algorithm>

namespace tactics {

namespace {

constexpr float ROOFTOP = 2.65F;
constexpr float STAIRS = 1.272F;

bool holds(const std::vector<GridCell>& cells, int32_t col, int32_t row) {
    return std::ranges::find(cells, GridCell{col, row}) != cells.end();
}

} // namespace

std::array<float, 2> cell_centre(const TacticsSpec& board, int32_t col, int32_t row) {
    return {(static_cast<float>(col) - static_cast<float>(board.cols - 1) * 0.5F) * TACTICS_CELL,
            (static_cast<float>(row) - static_cast<float>(board.rows - 1) * 0.5F) * TACTICS_CELL};
}

float cell_height(const TacticsSpec& board, int32_t col, int32_t row) {
    if (holds(board.high_ground, col, row)) return ROOFTOP;
    return holds(board.stairs, col, row) ? STAIRS : 0;
}

} // namespace tactics

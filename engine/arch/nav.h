// Where a player can walk: the ground of a cart as a grid, flooded from the start. The town uses it to open the way to
// every goal.
#pragma once

#include "engine/arch/town.h"

struct WalkGrid {
    std::vector<uint8_t> reached; // row by row: 1 where a way leads from the start
    float cell = 0.75F;
    uint32_t cols = 0;
    uint32_t rows = 0;
    float origin_x = 0; // the middle of the first cell
    float origin_y = 0;

    Vec2 center(uint32_t col, uint32_t row) const {
        return {origin_x + cell * static_cast<float>(col), origin_y + cell * static_cast<float>(row)};
    }
};

namespace nav {

// Of the cart it reads the arena, the terrain and the water.
WalkGrid build_walk_grid(const CartRecord& cart, std::span<const CartProp> own_props,
                         std::span<const CartProp> generated, Vec2 start);
bool is_reached(const WalkGrid& grid, Vec2 at);
// Whether a way leads to the goal's cell or one beside it.
bool goal_reached(const WalkGrid& grid, Vec2 goal);

} // namespace nav

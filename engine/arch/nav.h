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
    Vec2 center(size_t index) const {
        return center(static_cast<uint32_t>(index % cols), static_cast<uint32_t>(index / cols));
    }
};

namespace nav {

// Of the cart it reads the arena, the terrain and the water.
WalkGrid build_walk_grid(const CartRecord& cart, std::span<const CartProp> own_props,
                         std::span<const CartProp> generated, Vec2 start);
bool is_reached(const WalkGrid& grid, Vec2 at);
// The middles of the goal's cell and those beside it, where a way leads to them.
std::vector<Vec2> reached_around(const WalkGrid& grid, Vec2 goal);
bool goal_reached(const WalkGrid& grid, Vec2 goal);
// Whoever comes there goes in.
bool is_at_door(std::span<const CartProp> props, Vec2 at);

// The stretches of ground between which no way leads. Nooks of a few cells don't count.
struct GroundPieces {
    WalkGrid grid;
    uint32_t count = 0;
    size_t largest = 0; // in cells
    std::vector<uint32_t> numbers; // of each cell, from 1; 0 where nobody can stand

    // Of the place's cell, else of one beside it.
    uint32_t at(Vec2 place) const;
};
GroundPieces find_pieces(const CartRecord& cart, std::span<const CartProp> props);

} // namespace nav

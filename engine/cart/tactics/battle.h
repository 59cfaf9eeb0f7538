// What the rules of the battle and its displays share.
#pragma once

#include "engine/cart/stage/stage.h"
#include "engine/cart/tactics/tactics.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace tactics {

// In the order in which the ways over the board are searched.
inline constexpr std::array<GridCell, 4> SIDES = {{{1, 0}, {-1, 0}, {0, 1}, {0, -1}}};

// These stop the program when there is no board, or no such unit.
const TacticsSpec& board_of(const CartGame& game);
inline void require_board(const CartGame& game) { (void)board_of(game); }
const CartEntity& entity_of(const CartGame& game, uint32_t unit);

inline GridCell cell_of(const Actor& unit) { return {unit.cell_col, unit.cell_row}; }
bool holds(const std::vector<GridCell>& cells, GridCell cell);
bool is_on_board(const TacticsSpec& board, GridCell cell);
// A standing wall or a barrel.
bool is_obstacle(const CartGame& game, GridCell cell);
std::optional<uint32_t> living_unit_at(const CartGame& game, GridCell cell);
// In steps that may be diagonal.
int32_t distance(GridCell a, GridCell b);

// Tells what the buttons do while nobody is picked.
void show_turn_hint(CartGame& game);

// The two letters on a unit's badge.
std::string short_name(const CartGame& game, uint32_t unit);
// How much of a health bar is filled, in whole pixels.
int health_width(const CartGame& game, uint32_t unit, int full_width);

} // namespace tactics

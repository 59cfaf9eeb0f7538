// The board and what its cells give: cover, reach and ways.
#include "engine/cart/tactics/battle.h"

#include "engine/base/result.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cstdlib>

namespace tactics {

namespace {

constexpr float ROOFTOP = 2.65F;
constexpr float STAIRS = 1.272F;

bool is_high(const CartGame& game, GridCell cell) { return is_high_ground(game, cell.x, cell.y); }

// Rooftops are entered and left by the stairs, where a board has any.
bool can_climb(const CartGame& game, GridCell from, GridCell to) {
    return is_high(game, from) == is_high(game, to) || board_of(game).stairs.empty() ||
           is_stairs(game, from.x, from.y) || is_stairs(game, to.x, to.y);
}

bool can_step(const CartGame& game, GridCell from, GridCell to) {
    return is_on_board(board_of(game), to) && !is_obstacle(game, to) && !living_unit_at(game, to) &&
           can_climb(game, from, to);
}

} // namespace

// --- Cells ---

const TacticsSpec& board_of(const CartGame& game) {
    if (!game.record.tactics || !game.tactics) stop_program("tactics cart");
    return *game.record.tactics;
}

bool holds(const std::vector<GridCell>& cells, GridCell cell) { return std::ranges::find(cells, cell) != cells.end(); }

bool is_on_board(const TacticsSpec& board, GridCell cell) {
    return cell.x >= 0 && cell.x < board.cols && cell.y >= 0 && cell.y < board.rows;
}

int32_t distance(GridCell a, GridCell b) { return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)); }

Vec2 cell_centre(const TacticsSpec& board, int32_t col, int32_t row) {
    return {(static_cast<float>(col) - static_cast<float>(board.cols - 1) * 0.5F) * TACTICS_CELL,
            (static_cast<float>(row) - static_cast<float>(board.rows - 1) * 0.5F) * TACTICS_CELL};
}

float cell_height(const TacticsSpec& board, int32_t col, int32_t row) {
    if (holds(board.high_ground, {col, row})) return ROOFTOP;
    return holds(board.stairs, {col, row}) ? STAIRS : 0;
}

bool is_high_ground(const CartGame& game, int32_t col, int32_t row) {
    return holds(board_of(game).high_ground, {col, row});
}

bool is_stairs(const CartGame& game, int32_t col, int32_t row) { return holds(board_of(game).stairs, {col, row}); }

bool is_obstacle(const CartGame& game, GridCell cell) {
    return holds(game.tactics->walls, cell) || holds(game.tactics->barrels, cell);
}

uint8_t cover_value(const CartGame& game, int32_t col, int32_t row) {
    const bool on_roof = is_high_ground(game, col, row);
    const auto covers = [&](GridCell side) {
        const GridCell beside{col + side.x, row + side.y};
        return is_obstacle(game, beside) || (!on_roof && is_high(game, beside));
    };
    const auto sides = std::ranges::count_if(SIDES, covers);
    return static_cast<uint8_t>(std::clamp<int64_t>(sides, on_roof ? 1 : 0, 2));
}

// --- Units ---

const CartEntity& entity_of(const CartGame& game, uint32_t unit) {
    if (unit >= game.actors.size() || game.actors[unit].entity >= game.record.entities.size()) {
        stop_program("tactics unit");
    }
    return game.record.entities[game.actors[unit].entity];
}

bool is_ally(const CartGame& game, uint32_t unit) { return entity_of(game, unit).role == EntityRole::unit; }

bool is_medic(const CartGame& game, uint32_t unit) {
    const std::string name = text::lower(entity_of(game, unit).name);
    return name.contains("med") || name.contains("eng") || name.contains("doc");
}

bool on_overwatch(const CartGame& game, uint32_t unit) {
    require_board(game);
    const std::vector<uint8_t>& flags = game.tactics->overwatch;
    return unit < flags.size() && flags[unit] != 0;
}

void set_overwatch(CartGame& game, uint32_t unit, bool on) {
    require_board(game);
    std::vector<uint8_t>& flags = game.tactics->overwatch;
    if (unit >= flags.size()) flags.resize(unit + 1); // units that came after the start of the stage
    flags[unit] = on;
}

std::optional<uint32_t> living_unit_at(const CartGame& game, GridCell cell) {
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        if (game.actors[i].alive && cell_of(game.actors[i]) == cell) return i;
    }
    return std::nullopt;
}

std::optional<uint32_t> unit_at(const CartGame& game, const std::vector<uint32_t>& units, int32_t col, int32_t row) {
    for (const uint32_t unit : units) {
        if (cell_of(game.actors.at(unit)) == GridCell{col, row}) return unit;
    }
    return std::nullopt;
}

std::optional<uint32_t> next_injured_neighbour(const CartGame& game, uint32_t start, int32_t col, int32_t row) {
    for (uint32_t i = start; i < game.actors.size(); ++i) {
        const Actor& unit = game.actors[i];
        const bool near = unit.alive && distance(cell_of(unit), {col, row}) <= 1;
        if (near && is_ally(game, i) && unit.hit_points < entity_of(game, i).hp) return i;
    }
    return std::nullopt;
}

// --- What a unit can do from a cell ---

int32_t attack_range(const CartGame& game, uint32_t unit, int32_t col, int32_t row) {
    const int32_t range = entity_of(game, unit).range;
    return range >= 2 && is_high_ground(game, col, row) ? range + 1 : range;
}

std::vector<GridCell> reachable_cells(const CartGame& game, uint32_t unit) {
    const int32_t steps = entity_of(game, unit).move_range;
    std::vector<GridCell> reached = {cell_of(game.actors[unit])};
    size_t next = 0;
    for (int32_t step = 0; step < steps; ++step) {
        const size_t end = reached.size();
        for (; next < end; ++next) {
            const GridCell from = reached[next];
            for (const GridCell side : SIDES) {
                const GridCell to{from.x + side.x, from.y + side.y};
                if (!holds(reached, to) && can_step(game, from, to)) reached.push_back(to);
            }
        }
    }
    return reached;
}

std::vector<uint32_t> targets_in_range(const CartGame& game, uint32_t unit, int32_t col, int32_t row) {
    const int32_t range = attack_range(game, unit, col, row);
    const bool ally = is_ally(game, unit);
    std::vector<uint32_t> targets;
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        const Actor& other = game.actors[i];
        const bool in_range = other.alive && distance(cell_of(other), {col, row}) <= range;
        if (in_range && is_ally(game, i) != ally) targets.push_back(i);
    }
    return targets;
}

std::vector<GridCell> barrels_in_range(const CartGame& game, uint32_t unit, int32_t col, int32_t row) {
    const int32_t range = attack_range(game, unit, col, row);
    std::vector<GridCell> barrels;
    std::ranges::copy_if(game.tactics->barrels, std::back_inserter(barrels),
                         [&](GridCell barrel) { return distance(barrel, {col, row}) <= range; });
    return barrels;
}

} // namespace tactics

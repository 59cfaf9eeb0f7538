// How a battle begins: everybody on a cell of their own.
#include "engine/cart/tactics/battle.h"

#include "engine/base/number.h"

#include <algorithm>
#include <cmath>

namespace tactics {

namespace {

using Cells = std::vector<GridCell>;

constexpr GridCell OFF_BOARD{-1, -1};

int32_t clamped_cell(float coordinate, int32_t count) {
    return num::to_i32(num::clamp(std::round(coordinate), 0.0F, static_cast<float>(count - 1)));
}

// Allies fill the board from the left and foes from the right, in each column from the middle row outward.
GridCell free_cell(const TacticsSpec& board, const Cells& occupied, bool ally, GridCell otherwise) {
    for (int32_t a = 0; a < board.cols; ++a) {
        for (int32_t j = 0; j < board.rows; ++j) {
            const int32_t offset = j % 2 == 1 ? -(j + 1) / 2 : j / 2;
            const int32_t row = (board.rows / 2 + offset + board.rows) % board.rows;
            const GridCell cell{ally ? a : board.cols - 1 - a, row};
            if (!holds(occupied, cell)) return cell;
        }
    }
    return otherwise;
}

void stand_on_cell(CartGame& game, Actor& actor, GridCell cell) {
    const TacticsSpec& board = *game.record.tactics;
    const CartEntity& entity = game.record.entities[actor.entity];
    const auto [x, y] = cell_centre(board, cell.x, cell.y);
    actor.cell_col = cell.x;
    actor.cell_row = cell.y;
    actor.at = {x, y};
    actor.height = cell_height(board, cell.x, cell.y);
    actor.hit_points = entity.hp;
    actor.moved = false;
    actor.alive = true;
    actor.walk_phase = 0;
    actor.walk_blend = 0;
    actor.look_angle = entity.role == EntityRole::foe ? math::PI : 0;
    actor.appear_timer = 0; // nothing counts it down in a battle
}

bool fights(const CartEntity& entity) { return entity.role == EntityRole::unit || entity.role == EntityRole::foe; }

void place_units(CartGame& game, Cells occupied) {
    const TacticsSpec& board = *game.record.tactics;
    std::vector<uint32_t> placed(game.record.entities.size(), 0); // by entity
    for (Actor& actor : game.actors) {
        const CartEntity& entity = game.record.entities[actor.entity];
        const uint32_t earlier = placed[actor.entity]++;
        if (!fights(entity)) {
            actor.alive = false;
            continue;
        }
        GridCell cell = OFF_BOARD;
        if (earlier < entity.positions.size()) {
            cell = {clamped_cell(actor.at.x, board.cols), clamped_cell(actor.at.y, board.rows)};
        }
        if (cell == OFF_BOARD || holds(occupied, cell)) {
            cell = free_cell(board, occupied, entity.role == EntityRole::unit, cell);
        }
        occupied.push_back(cell);
        stand_on_cell(game, actor, cell);
    }
}

} // namespace

void set_up(CartGame& game) {
    game.tactics.reset();
    if (!game.record.tactics) return;
    const TacticsSpec& board = *game.record.tactics;
    Cells occupied = board.walls;
    std::ranges::copy(board.barrels, std::back_inserter(occupied));
    place_units(game, std::move(occupied));

    TacticsTurn turn;
    turn.walls = board.walls;
    turn.barrels = board.barrels;
    turn.overwatch.assign(game.actors.size(), 0);
    const auto first = std::ranges::find_if(game.actors, [&](const Actor& actor) {
        return actor.alive && game.record.entities[actor.entity].role == EntityRole::unit;
    });
    if (first != game.actors.end()) {
        turn.cursor_col = first->cell_col;
        turn.cursor_row = first->cell_row;
    }
    game.tactics = std::move(turn);
    show_turn_hint(game);
}

void place_unit(CartGame& game, uint32_t index) {
    const TacticsSpec& board = *game.record.tactics;
    Actor& actor = game.actors[index];
    const CartEntity& entity = game.record.entities[actor.entity];
    if (!fights(entity)) {
        actor.alive = false;
        return;
    }
    Cells occupied = game.tactics->walls;
    std::ranges::copy(game.tactics->barrels, std::back_inserter(occupied));
    for (const Actor& other : game.actors) {
        if (&other != &actor && other.alive) occupied.push_back({other.cell_col, other.cell_row});
    }
    const auto nearest = [](float world, int32_t count) {
        return clamped_cell(world / TACTICS_CELL + static_cast<float>(count - 1) * 0.5F, count);
    };
    GridCell cell{nearest(actor.at.x, board.cols), nearest(actor.at.y, board.rows)};
    if (holds(occupied, cell)) cell = free_cell(board, occupied, entity.role == EntityRole::unit, cell);
    stand_on_cell(game, actor, cell);
    set_overwatch(game, index, false);
}

} // namespace tactics

/*
 * Lays a grid over the arena and finds ways on it. The constructor asks the game's collision which
 * cells are free and keeps no link to the game, so a changed stage or room needs a new Ways. flood
 * spreads from the goal cells and numbers the others by distance; the public questions look up the
 * start's number, and next_step follows falling numbers towards the goal.
 */
#include "tests/fuzz/play/ways.h"

#include "engine/base/number.h"
#include "engine/cart/stage/stage.h"
#include "engine/record/side_view.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float BODY = 0.45F;
constexpr float DOOR = 1.6F; // who comes nearer goes in

} // namespace

Ways::Ways(const CartGame& game, float cell) : cell_(cell) {
    const CartArena& arena = game.record.arena;
    origin_ = {-arena.half_w, -arena.half_h};
    // Both edges get a cell: a half width of 4 with cells of 0.5 gives 16 + 1 = 17 columns.
    cols_ = num::to_u32(2 * arena.half_w / cell_) + 1;
    rows_ = num::to_u32(2 * arena.half_h / cell_) + 1;
    if (cart::is_side_view(game.record)) { // one walks on a line
        origin_.y = 0;
        rows_ = 1;
    }
    free_.resize(cols_ * rows_);
    at_door_.resize(free_.size());
    for (size_t i = 0; i < free_.size(); ++i) {
        const Vec2 at = middle(i);
        free_[i] = cart::in_arena(game.record, at, BODY) && !cart::is_blocked(game.record, at, BODY);
        at_door_[i] = std::ranges::any_of(game.record.props, [&](const CartProp& prop) {
            const Vec2 door{prop.x, cart::depth_of(game.record, prop.y)};
            return prop.kind == PropKind::doorway && length(door - at) < DOOR;
        });
    }
}

Vec2 Ways::middle(size_t cell) const {
    // Cells count row by row: with 17 columns, cell 20 is column 3 of row 1.
    return origin_ + Vec2{static_cast<float>(cell % cols_), static_cast<float>(cell / cols_)} * cell_;
}

std::vector<size_t> Ways::cells_around(Vec2 at, float reach) const {
    std::vector<size_t> cells;
    for (size_t cell = 0; cell < free_.size(); ++cell) {
        if (free_[cell] && length(middle(cell) - at) <= reach) cells.push_back(cell);
    }
    return cells;
}

std::optional<size_t> Ways::cell_near(Vec2 at) const {
    const std::vector<size_t> cells = cells_around(at, 2 * cell_);
    const auto nearest = std::ranges::min_element(cells, {}, [&](size_t cell) { return length(middle(cell) - at); });
    return nearest == cells.end() ? std::nullopt : std::optional(*nearest);
}

Ways::Steps Ways::flood(const std::vector<size_t>& ends, bool through_doors) const {
    Steps steps(free_.size());
    std::vector<size_t> queue = ends;
    // The goal cells start at 1, since 0 means not reached.
    for (const size_t cell : ends) steps[cell] = 1;
    for (size_t next = 0; next < queue.size(); ++next) {
        const size_t cell = queue[next];
        const size_t col = cell % cols_;
        const auto visit = [&](bool exists, size_t beside) {
            // exists comes first, as beside may lie in another row or outside the grid.
            if (!exists || steps[beside] > 0 || !free_[beside]) return;
            // The flood runs from goal to start, so a goal at a doorway can still be left, while
            // one in the open doesn't spread into doorways.
            if (at_door_[beside] && !at_door_[cell] && !through_doors) return;
            steps[beside] = steps[cell] + 1;
            queue.push_back(beside);
        };
        visit(col > 0, cell - 1);
        visit(col + 1 < cols_, cell + 1);
        visit(cell >= cols_, cell - cols_);
        visit(cell + cols_ < free_.size(), cell + cols_);
    }
    return steps;
}

float Ways::part_reached(Vec2 from) const {
    const std::optional<size_t> start = cell_near(from);
    if (!start) return 0;
    const Steps steps = flood({*start}, true);
    const auto reached = static_cast<float>(steps.size()) - static_cast<float>(std::ranges::count(steps, 0U));
    // The start is itself a free cell, so this never divides by zero.
    return reached / static_cast<float>(std::ranges::count(free_, 1));
}

bool Ways::lead_to(Vec2 from, Vec2 to, float reach) const {
    const std::optional<size_t> start = cell_near(from);
    return start && flood(cells_around(to, reach), true)[*start] > 0;
}

std::optional<Vec2> Ways::next_step(Vec2 from, Vec2 to, float reach) const {
    const std::optional<size_t> start = cell_near(from);
    if (!start) return std::nullopt;
    const std::vector<size_t> ends = cells_around(to, reach);
    Steps steps = flood(ends, false);
    if (steps[*start] == 0) steps = flood(ends, true);
    if (steps[*start] == 0) return std::nullopt;
    size_t cell = *start;
    // From number 5 this goes to 4 and on to 3; on a goal cell nothing is nearer and it stays.
    for (int ahead = 0; ahead < 2; ++ahead) {
        const std::array<size_t, 4> around{cell - 1, cell + 1, cell - cols_, cell + cols_};
        const auto nearer = std::ranges::find_if(around, [&](size_t beside) {
            return beside < steps.size() && steps[beside] > 0 && steps[beside] < steps[cell];
        });
        if (nearer != around.end()) cell = *nearer;
    }
    // In a goal cell one heads for the place itself, not the middle of the cell.
    return steps[cell] == 1 ? to : middle(cell);
}

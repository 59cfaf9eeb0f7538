// The enemy's turn: one foe after the other picks the best cell that it reaches, and then strikes from there.
#include "engine/cart/tactics/battle.h"

#include <algorithm>
#include <compare>
#include <cstdlib>

namespace tactics {

namespace {

constexpr float AFTER_MOVE = 0.35F; // seconds
constexpr float AFTER_BLOW = 0.4F;
constexpr int32_t FAR = 99;

// How much a foe likes a cell: the smaller, the better.
struct EnemyMoveKey {
    int32_t rank = 0; // -1 takes the flag, 0 has an ally in reach, 1 closes in
    int32_t primary = 0;
    int32_t secondary = 0;

    auto operator<=>(const EnemyMoveKey&) const = default;
};

int32_t steps_between(GridCell a, GridCell b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y); }

std::vector<GridCell> ally_cells(const CartGame& game) {
    std::vector<GridCell> cells;
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        if (game.actors[i].alive && is_ally(game, i)) cells.push_back(cell_of(game.actors[i]));
    }
    return cells;
}

EnemyMoveKey score_cell(const CartGame& game, uint32_t foe, GridCell cell, const std::vector<GridCell>& allies) {
    const std::optional<GridCell>& flag = board_of(game).ally_flag;
    if (flag == cell) return {-1, 0, 0};

    int32_t nearest = FAR;
    int32_t way = flag ? steps_between(cell, *flag) : FAR;
    for (const GridCell ally : allies) {
        nearest = std::min(nearest, distance(cell, ally));
        way = std::min(way, steps_between(cell, ally));
    }
    const int32_t range = attack_range(game, foe, cell.x, cell.y);
    const int32_t cover = cover_value(game, cell.x, cell.y);
    const int32_t height = is_high_ground(game, cell.x, cell.y) ? -2 : 0;
    if (range >= nearest) return {0, height - cover, range - nearest};
    return {1, way, -cover};
}

// The first of the best: a foe stays unless another cell is better.
GridCell best_cell(const CartGame& game, uint32_t foe) {
    const std::vector<GridCell> allies = ally_cells(game);
    const std::vector<GridCell> cells = reachable_cells(game, foe);
    GridCell best = cells[0];
    EnemyMoveKey best_key = score_cell(game, foe, best, allies);
    for (const GridCell cell : cells) {
        const EnemyMoveKey key = score_cell(game, foe, cell, allies);
        if (key >= best_key) continue;
        best = cell;
        best_key = key;
    }
    return best;
}

std::optional<uint32_t> next_foe(const CartGame& game) {
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        if (game.actors[i].alive && !game.actors[i].moved && !is_ally(game, i)) return i;
    }
    return std::nullopt;
}

// A rule can bring a fallen foe back at once: that one has its own turn to come.
bool is_acting(const Actor& foe) { return foe.alive && foe.moved; }

// The allies on overwatch shoot at a foe that moved.
StageState fire_overwatch(CartGame& game, uint32_t foe, Synth& synth) {
    for (uint32_t i = 0; i < game.actors.size() && is_acting(game.actors[foe]); ++i) {
        const GridCell cell = cell_of(game.actors[i]);
        if (!game.actors[i].alive || !is_ally(game, i) || !on_overwatch(game, i)) continue;
        if (distance(cell, cell_of(game.actors[foe])) > attack_range(game, i, cell.x, cell.y)) continue;
        set_overwatch(game, i, false);
        const StageState state = resolve_attack(game, i, foe, {.overwatch = true}, synth);
        if (state != StageState::GoesOn) return state;
    }
    return StageState::GoesOn;
}

// Marks the weakest ally in reach, to be struck at the next step.
void mark_target(CartGame& game, uint32_t foe) {
    const auto [col, row] = cell_of(game.actors[foe]);
    const std::vector<uint32_t> targets = targets_in_range(game, foe, col, row);
    const auto weakest = std::ranges::min_element(
        targets, {}, [&](uint32_t target) { return game.actors[target].hit_points; });
    if (weakest != targets.end()) game.tactics->pending_attack = {foe, *weakest};
}

StageState move_foe(CartGame& game, uint32_t foe, Synth& synth) {
    const GridCell from = cell_of(game.actors[foe]);
    const GridCell to = best_cell(game, foe);
    game.actors[foe].moved = true;
    game.actors[foe].cell_col = to.x;
    game.actors[foe].cell_row = to.y;
    game.tactics->acting_enemy = foe;
    StageState state = check_flag(game, foe, synth);
    if (state == StageState::GoesOn && to != from) state = fire_overwatch(game, foe, synth);
    if (state != StageState::GoesOn) return state;
    const bool survived = is_acting(game.actors[foe]);
    if (survived) mark_target(game, foe);
    game.tactics->step_timer = survived ? AFTER_MOVE : AFTER_BLOW;
    return check_battle_end(game, synth);
}

StageState strike_marked(CartGame& game, Synth& synth) {
    const auto [attacker, target] = *game.tactics->pending_attack;
    game.tactics->pending_attack.reset();
    const StageState state = resolve_attack(game, attacker, target, {.counter = true}, synth);
    if (state != StageState::GoesOn) return state;
    game.tactics->step_timer = AFTER_BLOW;
    return check_battle_end(game, synth);
}

} // namespace

StageState update_enemy_turn(CartGame& game, Synth& synth, float dt, bool gliding) {
    TacticsTurn& turn = *game.tactics;
    turn.step_timer -= dt;
    if (turn.step_timer > 0 || gliding) return StageState::GoesOn;
    if (turn.pending_attack) return strike_marked(game, synth);
    const std::optional<uint32_t> foe = next_foe(game);
    return foe ? move_foe(game, *foe, synth) : start_player_turn(game, synth);
}

} // namespace tactics

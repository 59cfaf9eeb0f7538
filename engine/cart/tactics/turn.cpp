// The player's turn: pick a unit, pick where it moves, pick what it strikes.
#include "engine/cart/tactics/battle.h"

#include "engine/base/text.h"
#include "engine/base/vec.h"
#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <cmath>

namespace tactics {

namespace {

constexpr float PACE = 11.5F;
constexpr float ARRIVED = 0.01F;
constexpr float FIRST_REPEAT = 0.22F;
constexpr float NEXT_REPEAT = 0.085F;
constexpr float BEFORE_ENEMIES = 0.35F;
constexpr int32_t FIELD_HEAL = 6;

constexpr uint32_t GREEN = colour::pixel(118, 242, 154);

GridCell cursor_of(const TacticsTurn& turn) { return {turn.cursor_col, turn.cursor_row}; }

void put_cursor(TacticsTurn& turn, GridCell cell) {
    turn.cursor_col = cell.x;
    turn.cursor_row = cell.y;
}

// --- Walking ---

// True while the unit is on its way to its cell.
bool glide(const TacticsSpec& board, Actor& unit, float dt) {
    const auto [x, y] = cell_centre(board, unit.cell_col, unit.cell_row);
    num::count_down(unit.telegraph_timer, dt);
    num::count_down(unit.countdown, dt);
    unit.height += (cell_height(board, unit.cell_col, unit.cell_row) - unit.height) * eased(12, dt);

    const Vec2 way{x - unit.at.x, y - unit.at.y};
    const float left = length(way);
    const bool moves = left > ARRIVED;
    const Vec2 direction = moves ? way * (1 / left) : Vec2{};
    const float step = std::fmin(PACE * dt, left);
    unit.at = unit.at + direction * step;
    cart::walk_step(unit, dt, direction * PACE, PACE);
    return moves;
}

bool glide_units(CartGame& game, float dt) {
    bool any = false;
    for (Actor& unit : game.actors) {
        if (unit.alive && glide(board_of(game), unit, dt)) any = true;
    }
    return any;
}

// --- Directions ---

// The way in which a press, or a held direction from time to time, moves the cursor.
std::optional<GridCell> read_step(TacticsTurn& turn, const Buttons& buttons, float dt) {
    const HeldButtons& held = buttons.held;
    const GridCell step{int{held.right} - int{held.left}, int{held.down} - int{held.up}};
    const bool fresh = buttons.pressed(&HeldButtons::up) || buttons.pressed(&HeldButtons::down) ||
                       buttons.pressed(&HeldButtons::left) || buttons.pressed(&HeldButtons::right);
    turn.repeat_timer -= dt;
    if (step == GridCell{0, 0} || (!fresh && turn.repeat_timer > 0)) return std::nullopt;
    turn.repeat_timer = fresh ? FIRST_REPEAT : NEXT_REPEAT;
    return step;
}

// A direction means the one on the screen, whichever way the view is turned.
GridCell as_seen(const TacticsTurn& turn, GridCell step) {
    for (uint32_t i = 0; i < turn.view_turns; ++i) step = {step.y, -step.x};
    return step;
}

void move_cursor(CartGame& game, GridCell step, Synth& synth) {
    const TacticsSpec& board = board_of(game);
    TacticsTurn& turn = *game.tactics;
    put_cursor(turn, {std::clamp(turn.cursor_col + step.x, 0, board.cols - 1),
                      std::clamp(turn.cursor_row + step.y, 0, board.rows - 1)});
    synth.push_tone(ToneWave::Triangle, 520, 560, 0.02F, 0.03F);
}

// --- Ends of an action ---

void drop_selection(TacticsTurn& turn) {
    turn.selected.reset();
    turn.reachable.clear();
    turn.targets.clear();
    turn.barrels_in_range.clear();
    turn.phase = TacticsPhase::ChooseUnit;
}

bool has_ready_ally(const CartGame& game) {
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        if (game.actors[i].alive && !game.actors[i].moved && is_ally(game, i)) return true;
    }
    return false;
}

void finish_unit_action(CartGame& game, uint32_t unit) {
    require_board(game);
    drop_selection(*game.tactics);
    game.actors.at(unit).moved = true;
    if (!has_ready_ally(game)) end_turn(game);
}

// When the last ready ally has fallen, the turn goes on until the player ends it.
void tell_when_none_is_ready(CartGame& game) {
    if (!has_ready_ally(game)) game.message = "Nobody left to act · X end turn";
}

// After a blow or a blast, in which the unit itself can have fallen.
StageState end_strike(CartGame& game, uint32_t unit, Synth& synth) {
    if (const StageState state = check_battle_end(game, synth); state != StageState::GoesOn) return state;
    if (game.actors[unit].alive) {
        finish_unit_action(game, unit);
    } else {
        drop_selection(*game.tactics);
        tell_when_none_is_ready(game);
    }
    return StageState::GoesOn;
}

StageState strike_unit(CartGame& game, uint32_t unit, uint32_t target, Synth& synth) {
    const GridCell origin{game.tactics->origin_col, game.tactics->origin_row};
    const bool stayed = cell_of(game.actors[unit]) == origin;
    const bool melee = entity_of(game, unit).range == 1;
    const AttackRules rules{.counter = true, .double_strike = melee && stayed};
    const StageState state = resolve_attack(game, unit, target, rules, synth);
    return state == StageState::GoesOn ? end_strike(game, unit, synth) : state;
}

StageState strike_barrel(CartGame& game, uint32_t unit, GridCell barrel, Synth& synth) {
    const StageState state = detonate_barrel(game, unit, barrel.x, barrel.y, synth);
    return state == StageState::GoesOn ? end_strike(game, unit, synth) : state;
}

void wait(CartGame& game, uint32_t unit) {
    show_turn_hint(game);
    finish_unit_action(game, unit);
}

void go_on_overwatch(CartGame& game, uint32_t index) {
    const Actor& unit = game.actors[index];
    game.message = text::format("{} enters OVERWATCH (reacts on Enemy Turn!)", entity_of(game, index).name);
    set_overwatch(game, index, true);
    cart::push_popup(game, "OVERWATCH!", GOLD, unit.at, unit.height + 2.2F);
}

// --- Picking a unit ---

std::string describe_unit(const CartGame& game, uint32_t index) {
    const Actor& unit = game.actors[index];
    const CartEntity& entity = entity_of(game, index);
    const auto [col, row] = cell_of(unit);
    const uint32_t cover = cover_value(game, col, row);
    return text::format("{} HP {}/{} ATK {} RNG {}{}{}", entity.name, unit.hit_points, entity.hp, entity.attack,
                        attack_range(game, index, col, row), is_high_ground(game, col, row) ? " ROOF(+1R/+2A)" : "",
                        cover > 0 ? text::format(" CVR+{}", cover) : "");
}

// Nothing for plain ground.
std::string describe_cell(const CartGame& game, GridCell cell) {
    if (const auto unit = living_unit_at(game, cell)) return describe_unit(game, *unit);
    if (board_of(game).enemy_flag == cell) return "ENEMY FLAG: Step here with any ally to WIN!";
    if (holds(game.tactics->barrels, cell)) return "Oil Barrel: strike to detonate (6 AoE dmg!)";
    if (is_high_ground(game, cell.x, cell.y)) return "Building Rooftop: +1 Range, +2 ATK & Cover!";
    if (is_stairs(game, cell.x, cell.y)) return "Stone Stairs: climb up onto the building roof!";
    return "";
}

void find_targets(CartGame& game, uint32_t unit) {
    const auto [col, row] = cell_of(game.actors[unit]);
    game.tactics->targets = targets_in_range(game, unit, col, row);
    game.tactics->barrels_in_range = barrels_in_range(game, unit, col, row);
}

void select_unit(CartGame& game, uint32_t unit, Synth& synth) {
    TacticsTurn& turn = *game.tactics;
    turn.selected = unit;
    turn.origin_col = game.actors[unit].cell_col;
    turn.origin_row = game.actors[unit].cell_row;
    turn.reachable = reachable_cells(game, unit);
    find_targets(game, unit);
    turn.phase = TacticsPhase::ChooseMove;
    synth.push_tone(ToneWave::Triangle, 660, 760, 0.05F, 0.06F);
    if (entity_of(game, unit).range == 1 && !turn.targets.empty()) {
        game.message = "A on foe = 2x STRIKE (diagonals OK!) · Y Overwatch";
    } else if (is_medic(game, unit)) {
        game.message = "Move tile · Y Field Heal (+6 HP) or Overwatch";
    } else {
        game.message = "Move tile (shields = cover) · Y Overwatch · B back";
    }
}

void choose_unit(CartGame& game, const Buttons& buttons, Synth& synth) {
    if (buttons.pressed(&HeldButtons::a)) {
        const auto unit = living_unit_at(game, cursor_of(*game.tactics));
        if (unit && is_ally(game, *unit) && !game.actors[*unit].moved) {
            select_unit(game, *unit, synth);
        } else {
            tell_when_none_is_ready(game);
            synth.push_tone(ToneWave::Triangle, 180, 150, 0.05F, 0.05F);
        }
    } else if (buttons.pressed(&HeldButtons::x)) {
        end_turn(game);
    }
}

// --- Picking where it moves ---

// Nothing for what is out of reach, and for open ground.
std::string preview_move(const CartGame& game, GridCell cell) {
    if (!holds(game.tactics->reachable, cell)) return "";
    if (board_of(game).enemy_flag == cell) return "CAPTURE ENEMY FLAG! Press A to win!";
    if (is_high_ground(game, cell.x, cell.y)) return "BUILDING ROOF (+1 Rng / +2 Atk / Cover) · A move";
    const uint32_t cover = cover_value(game, cell.x, cell.y);
    return cover > 0 ? text::format("COVER +{} (-{} dmg) · A move · Y Overwatch", cover, cover) : "";
}

void heal(CartGame& game, uint32_t medic, uint32_t patient, Synth& synth) {
    Actor& unit = game.actors[patient];
    const CartEntity& entity = entity_of(game, patient);
    unit.hit_points = std::min(unit.hit_points + FIELD_HEAL, entity.hp);
    cart::push_popup(game, "HEAL +6 HP!", GREEN, unit.at, unit.height + 2.2F);
    game.message = text::format("{} patched up {} (+6 HP)!", entity_of(game, medic).name, entity.name);
    synth.push_tone(ToneWave::Triangle, 580, 960, 0.12F, 0.1F);
}

void heal_or_watch(CartGame& game, uint32_t unit, Synth& synth) {
    const auto [col, row] = cell_of(game.actors[unit]);
    const auto patient = is_medic(game, unit) ? next_injured_neighbour(game, 0, col, row) : std::nullopt;
    if (patient) {
        heal(game, unit, *patient, synth);
    } else {
        go_on_overwatch(game, unit);
        synth.push_tone(ToneWave::Square, 640, 880, 0.08F, 0.08F);
    }
    finish_unit_action(game, unit);
}

// What the chosen entry of the targets, and then of the barrels, stands on.
std::optional<GridCell> chosen_cell(const CartGame& game) {
    const TacticsTurn& turn = *game.tactics;
    const size_t index = turn.target_index;
    if (index < turn.targets.size()) return cell_of(game.actors[turn.targets[index]]);
    const size_t barrel = index - turn.targets.size();
    if (barrel < turn.barrels_in_range.size()) return turn.barrels_in_range[barrel];
    return std::nullopt;
}

StageState move_unit(CartGame& game, uint32_t index, GridCell cell, Synth& synth) {
    game.actors[index].cell_col = cell.x;
    game.actors[index].cell_row = cell.y;
    if (const StageState state = check_flag(game, index, synth); state != StageState::GoesOn) return state;

    TacticsTurn& turn = *game.tactics;
    turn.reachable.clear();
    find_targets(game, index);
    turn.target_index = 0;
    const std::optional<GridCell> first = chosen_cell(game);
    if (!first) {
        wait(game, index);
        return StageState::GoesOn;
    }
    put_cursor(turn, *first);
    turn.phase = TacticsPhase::ChooseTarget;
    const bool stayed = cell == GridCell{turn.origin_col, turn.origin_row};
    game.message = entity_of(game, index).range == 1 && stayed ? "A DOUBLE STRIKE! · Y Overwatch · B wait"
                                                               : "A attack (diagonals OK!) · Y Overwatch · B wait";
    return StageState::GoesOn;
}

StageState choose_move(CartGame& game, uint32_t unit, const Buttons& buttons, Synth& synth) {
    TacticsTurn& turn = *game.tactics;
    if (buttons.pressed(&HeldButtons::b)) {
        drop_selection(turn);
        show_turn_hint(game);
    } else if (buttons.pressed(&HeldButtons::y)) {
        heal_or_watch(game, unit, synth);
    } else if (buttons.pressed(&HeldButtons::a)) {
        const GridCell cursor = cursor_of(turn);
        const auto target = unit_at(game, turn.targets, cursor.x, cursor.y);
        if (target) return strike_unit(game, unit, *target, synth);
        if (holds(turn.barrels_in_range, cursor)) return strike_barrel(game, unit, cursor, synth);
        if (holds(turn.reachable, cursor)) return move_unit(game, unit, cursor, synth);
    }
    return StageState::GoesOn;
}

// --- Picking what it strikes ---

void cycle_target(TacticsTurn& turn, GridCell step) {
    const auto count = static_cast<uint32_t>(std::max<size_t>(turn.targets.size() + turn.barrels_in_range.size(), 1));
    const int32_t way = step.x + step.y;
    if (way > 0) turn.target_index = (turn.target_index + 1) % count;
    if (way < 0) turn.target_index = (turn.target_index + count - 1) % count;
}

StageState choose_target(CartGame& game, uint32_t unit, const Buttons& buttons, Synth& synth) {
    TacticsTurn& turn = *game.tactics;
    const std::optional<GridCell> chosen = chosen_cell(game);
    if (chosen) put_cursor(turn, *chosen);
    if (buttons.pressed(&HeldButtons::y)) {
        go_on_overwatch(game, unit);
        finish_unit_action(game, unit);
    } else if (buttons.pressed(&HeldButtons::a) && chosen) {
        return turn.target_index < turn.targets.size()
                   ? strike_unit(game, unit, turn.targets[turn.target_index], synth)
                   : strike_barrel(game, unit, *chosen, synth);
    } else if (buttons.pressed(&HeldButtons::b)) {
        wait(game, unit);
    }
    return StageState::GoesOn;
}

// --- The player's part of a frame ---

StageState update_player_turn(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    TacticsTurn& turn = *game.tactics;
    // The cart's script can defeat the picked unit between two frames.
    if (turn.phase != TacticsPhase::ChooseUnit && !(turn.selected && game.actors[*turn.selected].alive)) {
        drop_selection(turn);
    }
    const std::optional<GridCell> step = read_step(turn, buttons, dt);
    if (turn.phase == TacticsPhase::ChooseTarget) {
        if (step) cycle_target(turn, *step);
        return choose_target(game, *turn.selected, buttons, synth);
    }
    const bool picks_unit = turn.phase == TacticsPhase::ChooseUnit;
    if (step) {
        move_cursor(game, as_seen(turn, *step), synth);
        const GridCell cursor = cursor_of(turn);
        std::string hint = picks_unit ? describe_cell(game, cursor) : preview_move(game, cursor);
        if (!hint.empty()) game.message = std::move(hint);
    }
    if (!picks_unit) return choose_move(game, *turn.selected, buttons, synth);
    choose_unit(game, buttons, synth);
    return StageState::GoesOn;
}

} // namespace

void show_turn_hint(CartGame& game) {
    const uint32_t turn = game.tactics->turn;
    if (turn > 1) {
        game.message = text::format("Turn {} · A select · Y Overwatch/Heal · X end turn", turn);
    } else {
        game.message = text::format("A select · Y Overwatch/Heal · {}",
                                    board_of(game).enemy_flag ? "Capture RED Flag!" : "SELECT Roster");
    }
}

StageState update(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    require_board(game);
    const bool gliding = glide_units(game, dt);
    if (game.tactics->phase == TacticsPhase::EnemyTurn) return update_enemy_turn(game, synth, dt, gliding);
    return gliding ? StageState::GoesOn : update_player_turn(game, buttons, synth, dt);
}

void end_turn(CartGame& game) {
    require_board(game);
    TacticsTurn& turn = *game.tactics;
    drop_selection(turn);
    turn.acting_enemy.reset();
    for (Actor& unit : game.actors) unit.moved = false;
    turn.step_timer = BEFORE_ENEMIES;
    turn.phase = TacticsPhase::EnemyTurn;
    game.message = "Enemy turn (Overwatch allies stand ready!)";
}

StageState start_player_turn(CartGame& game, Synth& synth) {
    TacticsTurn& turn = *game.tactics;
    for (Actor& unit : game.actors) unit.moved = false;
    std::ranges::fill(turn.overwatch, 0);
    ++turn.turn;
    turn.acting_enemy.reset();
    turn.phase = TacticsPhase::ChooseUnit;
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        if (!game.actors[i].alive || !is_ally(game, i)) continue;
        put_cursor(turn, cell_of(game.actors[i]));
        break;
    }
    show_turn_hint(game);
    return check_battle_end(game, synth);
}

Vec2 focus_point(const CartGame& game) {
    const TacticsSpec& board = board_of(game);
    const TacticsTurn& turn = *game.tactics;
    const bool follows = turn.phase == TacticsPhase::EnemyTurn && turn.acting_enemy;
    if (!follows) return cell_centre(board, turn.cursor_col, turn.cursor_row);
    const Actor& foe = game.actors[*turn.acting_enemy];
    return foe.at;
}

} // namespace tactics

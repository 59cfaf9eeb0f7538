// The state that each mode begins a stage with.
#include "engine/cart/play/play.h"

#include "engine/base/number.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/save/files.h"
#include "engine/save/scores.h"

#include <algorithm>
#include <cmath>

namespace cart {

namespace {

// --- Tactics ---

using Cells = std::vector<GridCell>;

constexpr GridCell OFF_BOARD{-1, -1};

bool holds(const Cells& cells, GridCell cell) { return std::ranges::find(cells, cell) != cells.end(); }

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
    const auto [x, z] = tactics::cell_centre(board, cell.x, cell.y);
    actor.cell_col = cell.x;
    actor.cell_row = cell.y;
    actor.x = x;
    actor.z = z;
    actor.y = tactics::cell_height(board, cell.x, cell.y);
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
            cell = {clamped_cell(actor.x, board.cols), clamped_cell(actor.z, board.rows)};
        }
        if (cell == OFF_BOARD || holds(occupied, cell)) {
            cell = free_cell(board, occupied, entity.role == EntityRole::unit, cell);
        }
        occupied.push_back(cell);
        stand_on_cell(game, actor, cell);
    }
}

void set_up_tactics(CartGame& game) {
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
    game.message = text::format("A select · Y Overwatch/Heal · SELECT Roster{}",
                                board.enemy_flag ? " · Capture RED Flag!" : "");
}

// --- Waves and the survivor run ---

void set_up_waves(CartGame& game) {
    game.wave = 1;
    game.wave_state = WaveState{
        .spawns_left = game.record.wave_size,
        .spawn_timer = 0.55F,
        .wave_points = 100,
        .boss_timer = 2.2F,
        .upgrade_choices = {},
    };
    if (game.tactics) return; // its foes stand on the board, and no wave would bring them back
    dismiss_foes(game);
    game.message = game.record.wave_mode == WaveMode::survivor
                       ? text::format("{} · Wave 1", roguelike::act_title(game))
                       : text::format("WAVE 1 · Monsters approaching! ({} left)", game.record.wave_size);
}

void start_survivor_run(CartGame& game) {
    RogueRun run;
    // What could not be written stands only in memory, and what cannot be read now may be read again later.
    run.meta = game.survivor_run.meta;
    run.unsaved = game.survivor_run.unsaved;
    if (!run.unsaved) {
        if (const auto meta = save::read_rogue_progress(save::save_dir(), game.id())) run.meta = *meta;
    }
    run.hero = run.meta.heroes >> run.meta.selected_hero & 1 ? run.meta.selected_hero : 0;
    run.camp_cursor = run.hero;
    run.ability_dir = {1, 0};
    run.drop_timer = 11;
    run.elites_left = 1;
    game.survivor_run = std::move(run);
    game.wave_state.boss_timer = 2;
    roguelike::apply_hero(game);
    game.phase = CartPhase::Camp;
    game.message = "CAMPFIRE · Choose Hero · X Armory";
}

// --- Deliveries ---

void set_up_courier(CartGame& game) {
    CourierState state;
    state.boat_x = state.depot_x = game.record.player.x;
    state.boat_z = state.depot_z = game.record.player.y;
    game.courier_state = state;
    modes::pick_next_delivery(game);
}

} // namespace

void dismiss_foes(CartGame& game) {
    for (Actor& actor : game.actors) {
        if (game.record.entities[actor.entity].role != EntityRole::foe) continue;
        actor.alive = false;
        actor.respawn_timer = -1;
    }
}

void set_up_rooms(CartGame& game) {
    const size_t rooms = game.record.interiors.size();
    InteriorState state;
    state.outside_return_x = game.record.player.x;
    state.outside_return_z = game.record.player.y;
    state.room_removed_lists.resize(rooms);
    state.room_snuffed_lists.resize(rooms);
    state.room_rule_timers.resize(rooms);
    game.interior_state = std::move(state);
}

void set_up_modes(CartGame& game, bool keep_lives) {
    set_up_tactics(game);
    if (game.record.wave_mode != WaveMode::none) set_up_waves(game);
    if (game.record.wave_mode != WaveMode::survivor) {
        game.survivor_run.buff = Buff::None; // nothing would end it here
    } else if (!keep_lives || game.stages[game.stage - 1].wave_mode != WaveMode::survivor) {
        start_survivor_run(game);
    }

    set_up_rooms(game);
    switch (game.record.mode) {
    case CartMode::plain: break;
    case CartMode::boat: set_up_courier(game); break;
    case CartMode::heist: game.message = "Loot & doors · B snuff lantern · Gate banks score"; break;
    case CartMode::cricket: modes::set_up_cricket(game); break;
    }
}

void place_tactics_unit(CartGame& game, uint32_t index) {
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
    GridCell cell{nearest(actor.x, board.cols), nearest(actor.z, board.rows)};
    if (holds(occupied, cell)) cell = free_cell(board, occupied, entity.role == EntityRole::unit, cell);
    stand_on_cell(game, actor, cell);
    tactics::set_overwatch(game, index, false);
}

} // namespace cart

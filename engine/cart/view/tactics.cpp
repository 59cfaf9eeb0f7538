// What lies and stands on the board of a turn-based battle and may change in it: flags, barrels, walls, and the marks on
// its cells.
#include "engine/cart/tactics/battle.h"

#include "engine/base/result.h"
#include "engine/cart/view/ring.h"
#include "engine/cart/view/view.h"
#include "engine/kit/hangings.h"
#include "engine/kit/prefab.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"

#include <cmath>
#include <vector>

namespace {

Vec3 cell_surface(const TacticsSpec& board, GridCell cell) {
    const auto [x, y] = tactics::cell_centre(board, cell.x, cell.y);
    return {x, y, tactics::cell_height(board, cell.x, cell.y)};
}

// --- Things on the board ---

// A banner on its pole, with dots that turn around the foot.
void draw_flag(RenderContext& context, Vec3 foot, RGB colour, float time) {
    draw_ball_chain(context, colour::rgb(92, 86, 94), BallFinish::Solid, foot, foot + Vec3{0, 0, 3.1F}, 0.07F, 0.05F);
    kit::draw_hanging_cloth(context, kit::flag_cloth(foot + Vec3{0.72F, 0, 3.05F}, 1.45F, 0.88F, colour), time);
    cart_render::plot_ring(context, foot + Vec3{0, 0, 0.1F}, {14, 0.95F, 2.2F * time, colour::pixel(colour)});
}

// A red band marks it as dangerous.
void draw_oil_barrel(RenderContext& context, Vec3 foot, float time) {
    constexpr float BOTTOM = 0.46F, TOP = 0.42F;
    for_each_ball(foot, foot + Vec3{0, 0, 1.15F}, BOTTOM, TOP, [&](Vec3 centre, float radius) {
        const bool band = std::abs(centre.z - foot.z - 0.56F) <= 0.16F;
        context.draw_ball(band ? colour::rgb(226, 72, 54) : colour::rgb(138, 66, 48), BallFinish::Grain, centre.x,
                          centre.y, centre.z, radius);
    });
    context.draw_ball(colour::rgb(255, 212, 74), BallFinish::Gloss, foot.x, foot.y,
                      foot.z + 1.28F + 0.12F * std::sin(9 * time), 0.12F);
    const GroundScope ground(context, foot.z);
    context.cast_shadow_blob(1, foot.x, foot.y, 0.4F, 0.5F, 0.4F);
}

// Crates, a barrel or a block of stone.
void draw_wall(RenderContext& context, Vec3 foot, uint32_t number) {
    const auto& [x, y, z] = foot;
    const GroundScope ground(context, z);
    switch (number % 3) {
    case 0: return kit::draw_prefab(context, PropKind::crates, {x - 0.3F, y, z}, 1.5F, {}, number + 3);
    case 1: return kit::draw_prefab(context, PropKind::barrel, foot, 1.5F, {}, number + 3);
    default:
        context.draw_box(colour::rgb(154, 148, 138), x - 1, y - 0.8F, z, x + 1, y + 0.8F, z + 1.25F,
                         static_cast<float>(number));
    }
}

// Those that no blast has shattered yet. Each keeps its look, which comes from its place in the board's own list.
void draw_standing_walls(RenderContext& context, const TacticsSpec& board, const TacticsTurn& turn) {
    for (uint32_t i = 0; i < board.walls.size(); ++i) {
        if (tactics::holds(turn.walls, board.walls[i])) draw_wall(context, cell_surface(board, board.walls[i]), i);
    }
}

// --- Marks on the cells ---

struct CellPainter {
    const CartGame& game;
    RenderContext& context;

    void frame(GridCell cell, float lift, uint32_t pixel) const {
        tactics::paint_cell_overlay(game, context, cell.x, cell.y, lift, pixel, false);
    }
    void fill(GridCell cell, float lift, uint32_t pixel) const {
        tactics::paint_cell_overlay(game, context, cell.x, cell.y, lift, pixel, true);
    }
};

void paint_grid(const CellPainter& painter, const TacticsSpec& board, RGB colour) {
    const uint32_t shade = cached_shade_ramp(colour::rgb(colour))[1];
    for (int32_t row = 0; row < board.rows; ++row) {
        for (int32_t col = 0; col < board.cols; ++col) {
            if (!tactics::is_stairs(painter.game, col, row)) painter.fill({col, row}, 0.06F, shade);
        }
    }
}

void paint_allies_that_acted(const CellPainter& painter) {
    const std::vector<Actor>& actors = painter.game.actors;
    for (uint32_t i = 0; i < actors.size(); ++i) {
        if (!actors[i].alive || !actors[i].moved || !tactics::is_ally(painter.game, i)) continue;
        painter.frame(tactics::cell_of(actors[i]), 0.09F, colour::pixel(120, 116, 120));
    }
}

void paint_targets(const CellPainter& painter, const TacticsTurn& turn) {
    for (const uint32_t target : turn.targets) {
        if (target >= painter.game.actors.size()) stop_program("tactics unit");
        painter.frame(tactics::cell_of(painter.game.actors[target]), 0.1F, colour::pixel(226, 86, 72));
    }
    for (const GridCell barrel : turn.barrels_in_range) painter.frame(barrel, 0.1F, colour::pixel(244, 128, 52));
}

} // namespace

void tactics::draw_board_overlay(const CartGame& game, RenderContext& context) {
    const TacticsSpec& board = board_of(game);
    const TacticsTurn& turn = *game.tactics;
    const float time = game.clock;

    if (board.enemy_flag) draw_flag(context, cell_surface(board, *board.enemy_flag), {214, 62, 58}, time);
    if (board.ally_flag) draw_flag(context, cell_surface(board, *board.ally_flag), {56, 164, 218}, time);
    for (const GridCell barrel : turn.barrels) draw_oil_barrel(context, cell_surface(board, barrel), time);
    draw_standing_walls(context, board, turn);

    const CellPainter painter = {game, context};
    const bool aiming = turn.phase == TacticsPhase::ChooseMove || turn.phase == TacticsPhase::ChooseTarget;
    const bool players_turn = turn.phase != TacticsPhase::EnemyTurn;
    if (aiming) paint_grid(painter, board, game.record.arena.accent);
    for (const GridCell cell : turn.reachable) painter.frame(cell, 0.08F, colour::pixel(96, 170, 226));
    if (players_turn) paint_allies_that_acted(painter);
    paint_targets(painter, turn);
    if (players_turn) painter.fill({turn.cursor_col, turn.cursor_row}, 0.14F, cell_highlight_colours(game).first);
}

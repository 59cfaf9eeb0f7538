#include "engine/cart/read/load.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/cart/view/view.h"

#include <gtest/gtest.h>

namespace {

// A row of cells in the enemy's turn.
struct Board {
    CartGame game{cart::load_cart(R"({"auto_scene": false})").value()};
    RenderContext context{0, 0, 0};
    TacticsSpec& board = game.record.tactics.emplace();
    TacticsTurn& turn = game.tactics.emplace();

    explicit Board(int32_t cols) {
        game.actors.clear();
        board.cols = cols;
        board.rows = 1;
        turn.phase = TacticsPhase::EnemyTurn;
    }
    // What was drawn at a height above the middle of a cell.
    float depth_at(int32_t col, float height) {
        context.clear();
        tactics::draw_board_overlay(game, context);
        const auto [x, y] = tactics::cell_centre(board, col, 0);
        const Projected at = context.project(x, y, height);
        return context.frame_depth.at(num::round_to_i32(at.x), num::round_to_i32(at.y));
    }
    bool shows(int32_t col, float height) { return depth_at(col, height) > EMPTY_BELOW; }
};

} // namespace

TEST(TacticsBoard, ShatteredWallsAreGoneAndOthersKeepTheirLook) {
    Board row(5);
    row.board.walls = row.turn.walls = {{0, 0}, {2, 0}, {4, 0}};
    EXPECT_TRUE(row.shows(2, 0.6F));
    const float last = row.depth_at(4, 0.6F);
    row.turn.walls.erase(row.turn.walls.begin() + 1);
    EXPECT_FALSE(row.shows(2, 0.6F));
    EXPECT_EQ(row.depth_at(4, 0.6F), last);
}

TEST(TacticsBoard, FlagsStandOnTheSurfaceOfTheirCell) {
    Board row(3);
    EXPECT_FALSE(row.shows(1, 2.9F));
    row.board.ally_flag = GridCell{1, 0};
    EXPECT_TRUE(row.shows(1, 2.9F));
    EXPECT_FALSE(row.shows(1, 5.2F));
    row.board.high_ground = {{1, 0}};
    EXPECT_TRUE(row.shows(1, 5.2F));
}

TEST(TacticsBoard, TheGridLeavesOutStairsAndTheCursorHidesInTheEnemysTurn) {
    constexpr float GRID = 0.06F, CURSOR_ON_STAIRS = 1.272F + 0.14F;
    Board row(3);
    row.board.stairs = {{2, 0}};
    row.turn.cursor_col = 2;
    EXPECT_FALSE(row.shows(0, GRID));
    EXPECT_FALSE(row.shows(2, CURSOR_ON_STAIRS));
    row.turn.phase = TacticsPhase::ChooseUnit;
    EXPECT_FALSE(row.shows(0, GRID));
    EXPECT_TRUE(row.shows(2, CURSOR_ON_STAIRS));
    row.turn.phase = TacticsPhase::ChooseMove;
    row.turn.cursor_col = 1;
    EXPECT_TRUE(row.shows(0, GRID));
    EXPECT_FALSE(row.shows(2, 1.272F + GRID));
}

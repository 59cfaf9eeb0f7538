#include "engine/base/number.h"
#include "engine/cart/read/load.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/render/colour.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t FOE_BAR = colour::pixel(226, 86, 72);
constexpr uint32_t HALF_COVER = colour::pixel(104, 212, 224);
constexpr uint32_t FULL_COVER = colour::pixel(248, 206, 74);
constexpr uint32_t ROSTER = colour::pixel(34, 32, 42);
constexpr uint32_t CHIP_FRAME = colour::pixel(255, 222, 74);

struct Area {
    int left = FRAME_WIDTH;
    int top = FRAME_HEIGHT;
    int right = -1;
    int pixels = 0;
};

struct Display {
    CartGame game;
    RenderContext context{0, 0, 0};

    explicit Display(int allies, int foes, int hp = 20)
        : game(cart::load_cart(
                   R"({"auto_scene": false, "tactics": {"cols": 14, "rows": 10, "high_ground": [[5, 5]],
                       "walls": [[5, 4], [8, 8], [9, 7]]}, "entities": [)"
                   R"({"name": "Knight", "role": "unit", "at": [[0, 0]], "count": )" + std::to_string(allies) +
                   R"(}, {"name": "é", "role": "foe", "at": [[12, 0]], "count": )" + std::to_string(foes) +
                   R"(, "hp": )" + std::to_string(hp) + "}]}")
                   .value()) {
        game.phase = CartPhase::Play;
        context.yaw_cos = 1;
        context.yaw_sin = 0;
        context.zoom = 8;
    }
    void draw() {
        context.clear();
        tactics::draw_hud(game, context);
    }
    Area area(uint32_t colour) const {
        Area area;
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                if (context.frame_colour.at(x, y) != colour) continue;
                area = {std::min(area.left, x), std::min(area.top, y), std::max(area.right, x), area.pixels + 1};
            }
        }
        return area;
    }
};

} // namespace

TEST(TacticsHud, HealthBarsKeepOnePixel) {
    for (const auto& [left, full, width] : {std::array{20, 20, 16}, {10, 20, 8}, {1, 20, 1}, {50, 20, 16}, {0, 0, 1}}) {
        Display display(1, 1, full);
        display.game.actors[1].hit_points = left;
        display.draw();
        EXPECT_EQ(display.area(FOE_BAR).pixels, 2 * width) << left << " of " << full;
    }
}

TEST(TacticsHud, ShieldsShowTheCoverOfReachableCells) {
    Display display(1, 1);
    TacticsTurn& turn = *display.game.tactics;
    turn.reachable = {{5, 5}, {8, 7}, {2, 8}}; // a roof beside a wall, a corner between two walls, open ground
    display.draw();
    EXPECT_EQ(display.area(HALF_COVER).pixels + display.area(FULL_COVER).pixels, 0);

    turn.phase = TacticsPhase::ChooseMove;
    display.draw();
    EXPECT_EQ(display.area(HALF_COVER).pixels, 19 - 1); // all but the shine
    EXPECT_EQ(display.area(FULL_COVER).pixels, 19 - 2);

    const auto [x, z] = tactics::cell_centre(*display.game.record.tactics, 5, 5);
    const Projected roof = display.context.project(x, z, 3);
    EXPECT_EQ(display.area(HALF_COVER).top, num::round_to_i32(roof.y) - 2);
}

TEST(TacticsHud, TheCursorHidesWhileFoesAct) {
    Display display(2, 2);
    TacticsTurn& turn = *display.game.tactics;
    turn.cursor_col = 4;
    turn.cursor_row = 8;
    const uint32_t cursor = tactics::cell_highlight_colours(display.game).first;
    display.draw();
    EXPECT_GT(display.area(cursor).pixels, 50);
    EXPECT_EQ(display.area(CHIP_FRAME).pixels, 0);

    turn.phase = TacticsPhase::EnemyTurn;
    turn.acting_enemy = 3;
    display.draw();
    EXPECT_EQ(display.area(cursor).pixels, 0);
    EXPECT_EQ(display.area(CHIP_FRAME).left, (356 - 4 * 23) / 2 + 3 + 3 * 23);
}

TEST(TacticsHud, TheRosterStandsBetweenItsLimits) {
    struct Case {
        int allies, foes, left, right;
    };
    for (const auto& [allies, foes, left, right] : {Case{5, 4, 80, 290}, {6, 6, 80, 347}, {10, 9, 80, 349}}) {
        Display display(allies, foes);
        display.draw();
        const Area area = display.area(ROSTER);
        EXPECT_EQ(area.left, left);
        EXPECT_EQ(area.right, right);
    }
}

TEST(TacticsHud, LettersStayOnTheBadgesOfALargeArmy) {
    Display display(14, 14);
    display.draw();
    for (int gap = 90; gap < 330; gap += 9) {
        for (int y = 8; y < 18; ++y) ASSERT_EQ(display.context.frame_colour.at(gap, y), ROSTER) << gap << ", " << y;
    }
}

TEST(TacticsHud, UnitsMayComeLater) {
    Display display(1, 1);
    display.game.actors.push_back(display.game.actors[1]);
    display.game.actors.back().at.x = INFINITY;
    display.draw();
    EXPECT_EQ(display.area(ROSTER).left, (356 - 3 * 23) / 2);
}

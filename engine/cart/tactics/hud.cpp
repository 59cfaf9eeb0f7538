// What the player sees of the battle besides its world.
#include "engine/cart/tactics/battle.h"

#include "engine/base/number.h"
#include "engine/render/colour.h"
#include "engine/stack_engine/ground.h"

#include <cmath>

namespace tactics {

namespace {

constexpr float CELL_REACH = 1.196F; // of a marked cell's edge from its middle
constexpr float CELL_RIM = 1.036F;

uint32_t pulsing(float red, float green, float blue) {
    return colour::pixel(num::to_u8(red), num::to_u8(green), num::to_u8(blue));
}

// A checker of squares 0.2 wide.
bool is_checked(float a, float b) { return (num::to_i32(5 * a) + num::to_i32(5 * b)) % 2 == 0; }

} // namespace

std::pair<uint32_t, uint32_t> cell_highlight_colours(const CartGame& game) {
    const TacticsSpec& board = board_of(game);
    const GridCell cursor = {game.tactics->cursor_col, game.tactics->cursor_row};
    const float pulse = (std::sin(6 * game.clock) * 0.5F + 0.5F) * 35;
    if (const auto unit = living_unit_at(game, cursor)) {
        if (!is_ally(game, *unit)) return {pulsing(236 + 0.5F * pulse, 76, 68), colour::pixel(72, 20, 18)};
        if (game.actors[*unit].moved) return {colour::pixel(176, 196, 180), colour::pixel(38, 48, 42)};
        return {pulsing(84, 218 + pulse, 114), colour::pixel(20, 62, 32)};
    }
    if (holds(game.tactics->barrels, cursor) || board.enemy_flag == cursor) {
        return {pulsing(242 + 0.3F * pulse, 108, 56), colour::pixel(76, 26, 14)};
    }
    return {pulsing(255, 212 + pulse, 52), colour::pixel(58, 34, 16)};
}

void paint_cell_overlay(const CartGame& game, RenderContext& context, int32_t col, int32_t row, float base_height,
                        uint32_t colour, bool fill) {
    const TacticsSpec& board = board_of(game);
    const auto [x, y] = cell_centre(board, col, row);
    const float height = base_height + cell_height(board, col, row);
    for (float a = -CELL_REACH; a <= CELL_REACH; a += 0.09F) {
        for (float b = -CELL_REACH; b <= CELL_REACH; b += 0.09F) {
            const bool rim = std::fmax(std::abs(a), std::abs(b)) > CELL_RIM;
            if (rim || (fill && is_checked(a, b))) context.plot_point(colour, x + a, y + b, height);
        }
    }
}

std::array<Vec2, 4> cell_screen_quad(const CartGame& game, const StackCamera& camera, int32_t col, int32_t row,
                                     float scale, float lift) {
    constexpr float UNIT = 16; // of a sprite-stack world
    const auto [x, z] = cell_centre(board_of(game), col, row);
    const float half = scale * (TACTICS_CELL / 2);
    const auto corner = [&](float dx, float dz) { return camera.project(UNIT * (x + dx), UNIT * (z + dz), lift); };
    return {corner(-half, -half), corner(half, -half), corner(half, half), corner(-half, half)};
}

} // namespace tactics

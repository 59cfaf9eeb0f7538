// What the player sees of the battle besides its world.
#include "engine/cart/tactics/battle.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/cart/scales.h"
#include "engine/cart/stage/marks.h"
#include "engine/render/colour.h"
#include "engine/render/sample.h"
#include "engine/stack_engine/ground.h"
#include "engine/stack_engine/plot.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace tactics {

namespace {

uint32_t pulsing(float red, float green, float blue) {
    return colour::pixel(num::to_u8(red), num::to_u8(green), num::to_u8(blue));
}

// A checker of squares 0.2 wide.
constexpr bool is_checked(float a, float b) { return (num::to_i32(5 * a) + num::to_i32(5 * b)) % 2 == 0; }

// The points that mark a cell, from its middle. A whole board is marked in every frame, so they are listed once.
struct CellMarks {
    std::array<Vec2, 27 * 27> points{}; // the rim, then the checker inside it
    size_t rim = 0;
    size_t all = 0;
};

constexpr CellMarks CELL_MARKS = [] {
    constexpr float REACH = 1.196F;
    constexpr float RIM = 1.036F;
    CellMarks marks;
    const auto add = [&](bool on_rim) {
        for (float a = -REACH; a <= REACH; a += 0.09F) {
            for (float b = -REACH; b <= REACH; b += 0.09F) {
                const bool rim = std::max(std::abs(a), std::abs(b)) > RIM;
                if (rim == on_rim && (rim || is_checked(a, b))) marks.points[marks.all++] = {a, b};
            }
        }
    };
    add(true);
    marks.rim = marks.all;
    add(false);
    return marks;
}();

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
    const std::span marks(CELL_MARKS.points.data(), fill ? CELL_MARKS.all : CELL_MARKS.rim);
    with_projection(context, [&, x = x, y = y](auto project) {
        for (const auto [a, b] : marks) splat(context, project(x + a, y + b, height), [colour] { return colour; });
    });
}

std::array<Vec2, 4> cell_screen_quad(const CartGame& game, const StackCamera& camera, int32_t col, int32_t row,
                                     float scale, float lift) {
    const auto [x, y] = cell_centre(board_of(game), col, row);
    const float half = scale * (TACTICS_CELL / 2);
    const auto corner = [&](float dx, float dy) {
        return camera.project(cart::STACK_SCALE * (x + dx), cart::STACK_SCALE * (y + dy), lift);
    };
    return {corner(-half, -half), corner(half, -half), corner(half, half), corner(-half, half)};
}

std::string short_name(const CartGame& game, uint32_t unit) {
    return text::upper(text::first_chars(entity_of(game, unit).name, 2));
}

int health_width(const CartGame& game, uint32_t unit, int full_width) {
    const int64_t full = std::max(entity_of(game, unit).hp, 1);
    const int64_t left = std::max(game.actors[unit].hit_points, 0);
    return static_cast<int>(std::min<int64_t>(left * full_width / full, full_width));
}

// --- Over the finished frame ---

namespace {

using stack_engine::ScreenPoint;
using stack_engine::set_pixel;

// Things that stand far outside stay near enough to reckon with.
ScreenPoint near_frame(ScreenPoint at) {
    return {num::clamp(at.x, -FRAME_WIDTH, 2 * FRAME_WIDTH), num::clamp(at.y, -FRAME_HEIGHT, 2 * FRAME_HEIGHT)};
}

// The pixel `lift` above the surface of a cell, `aside` from its middle in both directions.
ScreenPoint pixel_over(const CartGame& game, const Camera& camera, GridCell cell, float lift, float aside = 0) {
    const TacticsSpec& board = board_of(game);
    const auto [x, y] = cell_centre(board, cell.x, cell.y);
    const Projected at = camera.project(x + aside, y + aside, cell_height(board, cell.x, cell.y) + lift);
    return near_frame(stack_engine::rounded({at.x, at.y}));
}

void set_neighbours(Canvas& canvas, ScreenPoint at, uint32_t colour) {
    set_pixel(canvas, at.x - 1, at.y, colour);
    set_pixel(canvas, at.x + 1, at.y, colour);
    set_pixel(canvas, at.x, at.y - 1, colour);
    set_pixel(canvas, at.x, at.y + 1, colour);
}

// A row of pixels from `reach` left of x to as far right of it.
void fill_row(Canvas& canvas, int x, int y, int reach, uint32_t colour) {
    ui::fill_rect_plain(canvas, x - reach, y, 2 * reach + 1, 1, colour);
}

// Half cover is blue, full cover golden.
void draw_shield(Canvas& canvas, ScreenPoint at, bool full) {
    constexpr uint32_t OUTLINE = colour::pixel(28, 36, 46);
    for (int row = 0; row < 7; ++row) {
        const int reach = std::min(3, 6 - row);
        const int y = at.y - 3 + row;
        fill_row(canvas, at.x, y, reach, OUTLINE);
        if (row == 0 || reach == 0) continue;
        fill_row(canvas, at.x, y, reach - 1, full ? colour::pixel(248, 206, 74) : colour::pixel(104, 212, 224));
    }
    if (full) {
        set_pixel(canvas, at.x - 1, at.y - 1, colour::pixel(255, 250, 224));
        set_pixel(canvas, at.x + 1, at.y - 1, colour::pixel(255, 250, 224));
    } else {
        set_pixel(canvas, at.x, at.y - 1, colour::pixel(244, 252, 255));
    }
}

void draw_cover(const CartGame& game, RenderContext& context) {
    if (game.tactics->phase != TacticsPhase::ChooseMove) return;
    for (const GridCell cell : game.tactics->reachable) {
        const uint8_t cover = cover_value(game, cell.x, cell.y);
        if (cover != 0) draw_shield(context.frame_colour, pixel_over(game, context, cell, 0.35F), cover == 2);
    }
}

// --- Cursor ---

// Calls visit(pixel, inward) for the arms at the corners of the rectangle between a and b; `inward` is the way in which
// they grow thicker.
template <class Visit>
void for_each_arm_pixel(ScreenPoint a, ScreenPoint b, Visit visit) {
    const auto inward = [](int32_t value, int32_t first, int32_t second) {
        return value == first ? 1 : value == second ? -1 : 0;
    };
    for (int32_t k = 0; k < 7; ++k) {
        const ScreenPoint arms[] = {{a.x + k, a.y}, {a.x, a.y + k}, {b.x - k, a.y}, {b.x, a.y + k},
                                    {a.x + k, b.y}, {a.x, b.y - k}, {b.x - k, b.y}, {b.x, b.y - k}};
        for (const ScreenPoint at : arms) visit(at, ScreenPoint{inward(at.x, a.x, b.x), inward(at.y, a.y, b.y)});
    }
}

void draw_cell_corners(Canvas& canvas, ScreenPoint a, ScreenPoint b, uint32_t colour, uint32_t rim) {
    for_each_arm_pixel(a, b, [&](ScreenPoint at, ScreenPoint) { set_neighbours(canvas, at, rim); });
    for_each_arm_pixel(a, b, [&](ScreenPoint at, ScreenPoint inward) {
        set_pixel(canvas, at.x, at.y, colour);
        set_pixel(canvas, at.x + inward.x, at.y + inward.y, colour);
    });
}

void draw_arrow(Canvas& canvas, ScreenPoint at, uint32_t colour, uint32_t rim) {
    constexpr int ROWS = 4;
    const int top = at.y - 3;
    for (int row = 0; row < ROWS; ++row) {
        const int reach = 3 - row;
        fill_row(canvas, at.x, top + row - 1, reach, rim);
        fill_row(canvas, at.x, top + row, reach + 1, rim);
        fill_row(canvas, at.x, top + row + 1, reach, rim);
    }
    for (int row = 0; row < ROWS; ++row) fill_row(canvas, at.x, top + row, 3 - row, colour);
}

void draw_cursor(const CartGame& game, RenderContext& context) {
    const TacticsTurn& turn = *game.tactics;
    if (turn.phase == TacticsPhase::EnemyTurn) return;
    const GridCell cell = {turn.cursor_col, turn.cursor_row};
    const auto [colour, rim] = cell_highlight_colours(game);
    draw_cell_corners(context.frame_colour, pixel_over(game, context, cell, 0.15F, -1.248F),
                      pixel_over(game, context, cell, 0.15F, 1.248F), colour, rim);

    const float lift = living_unit_at(game, cell) ? 3.3F : holds(turn.barrels, cell) ? 1.8F : 1.1F;
    ScreenPoint tip = pixel_over(game, context, cell, lift);
    tip.y += num::round_to_i32(2 * std::sin(6 * game.clock));
    draw_arrow(context.frame_colour, tip, colour, rim);
}

// --- Units ---

// The left end of the health bar is 8 pixels further left.
ScreenPoint over_head(const CartGame& game, const RenderContext& context, uint32_t unit) {
    const Actor& actor = game.actors[unit];
    const Projected head = context.project(actor.at.x, actor.at.y,
                                           actor.height + 3 * std::fmax(entity_of(game, unit).size, 0.6F));
    return near_frame({num::to_i32(head.x), num::to_i32(head.y)});
}

void draw_health(const CartGame& game, RenderContext& context, uint32_t unit) {
    constexpr int WIDTH = 16;
    const auto [x, y] = over_head(game, context, unit);
    const int left = std::max(health_width(game, unit, WIDTH), 1);
    Canvas& canvas = context.frame_colour;
    ui::fill_rect_plain(canvas, x - 8, y, WIDTH, 2, colour::pixel(46, 44, 50));
    ui::fill_rect_plain(canvas, x - 8, y, left, 2,
                        is_ally(game, unit) ? colour::pixel(92, 196, 120) : colour::pixel(226, 86, 72));
}

uint32_t chip_colour(const CartGame& game, uint32_t unit) {
    const bool moved = game.actors[unit].moved;
    if (on_overwatch(game, unit)) return colour::pixel(164, 134, 42);
    if (is_ally(game, unit)) return moved ? colour::pixel(64, 86, 74) : colour::pixel(54, 146, 88);
    const bool comes = game.tactics->phase == TacticsPhase::EnemyTurn && !moved;
    return comes ? colour::pixel(196, 68, 62) : colour::pixel(136, 56, 56);
}

void draw_chip(const CartGame& game, Canvas& canvas, uint32_t unit, int x, int width, bool highlighted) {
    const uint32_t border = highlighted ? colour::pixel(255, 222, 74) : colour::pixel(64, 60, 74);
    ui::fill_rect_plain(canvas, x, 7, width, 12, border);
    ui::fill_rect_plain(canvas, x + 1, 8, width - 2, 10, chip_colour(game, unit));
    const bool spent = game.actors[unit].moved && !on_overwatch(game, unit);
    const int letters = std::clamp((width + 1) / 6, 0, 2); // a large army's chips have room for one, or for none
    font::draw_text(canvas, x + (width - 6 * letters) / 2, 9, text::first_chars(short_name(game, unit), letters),
                    spent ? colour::pixel(170, 174, 172) : colour::pixel(250, 246, 232));
}

std::optional<uint32_t> highlighted_unit(const CartGame& game) {
    const TacticsTurn& turn = *game.tactics;
    if (turn.selected) return turn.selected;
    if (turn.phase == TacticsPhase::EnemyTurn) return turn.acting_enemy;
    return living_unit_at(game, {turn.cursor_col, turn.cursor_row});
}

// The allies, then the foes, between the turn's hearts and the right edge.
void draw_roster(const CartGame& game, Canvas& canvas) {
    const auto count = static_cast<int>(std::ranges::count_if(game.actors, &Actor::alive));
    if (count == 0) return;
    constexpr int LEFT = 80, RIGHT = 352;
    const int step = std::clamp((RIGHT - LEFT) / count, 3, 23);
    const int width = step * count;
    const int left = num::clamp((356 - width) / 2, LEFT, RIGHT - width);
    ui::fill_rect_plain(canvas, left, 5, width + 4, ROSTER_END - 5, colour::pixel(34, 32, 42));

    const std::optional<uint32_t> highlighted = highlighted_unit(game);
    int x = left + 3;
    for (const bool allies : {true, false}) {
        for (uint32_t unit = 0; unit < game.actors.size(); ++unit) {
            if (!game.actors[unit].alive || is_ally(game, unit) != allies) continue;
            draw_chip(game, canvas, unit, x, step - 2, highlighted == unit);
            x += step;
        }
    }
}

} // namespace

std::optional<Popup> unit_mark(const CartGame& game, uint32_t unit) {
    if (!game.actors[unit].alive || !on_overwatch(game, unit)) return std::nullopt;
    return Popup{.text = "OW", .colour = GOLD};
}

void write_unit_marks(const CartGame& game, const RenderContext& context, cart::WorldWords& words) {
    for (uint32_t unit = 0; unit < game.actors.size(); ++unit) {
        const std::optional<Popup> mark = unit_mark(game, unit);
        if (!mark) continue;
        const auto [x, y] = over_head(game, context, unit);
        words.write(*mark, {static_cast<float>(x), static_cast<float>(y - 9)});
    }
}

void draw_hud(const CartGame& game, RenderContext& context) {
    require_board(game);
    draw_cover(game, context);
    draw_cursor(game, context);
    for (uint32_t unit = 0; unit < game.actors.size(); ++unit) {
        if (game.actors[unit].alive) draw_health(game, context, unit);
    }
    draw_roster(game, context.frame_colour);
}

} // namespace tactics

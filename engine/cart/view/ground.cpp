#include "engine/cart/view/ground.h"

#include "engine/cart/tactics/tactics.h"
#include "engine/cart/view/ground_materials.h"
#include "engine/cart/view/view.h"
#include "engine/render/ground_trace.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/screen_passes.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace cart_render {

namespace {

// --- The ground ---

constexpr int TILE = 40; // pixels; what can colour the ground is looked up once for each tile
static_assert(FRAME_WIDTH % TILE == 0 && FRAME_HEIGHT % TILE == 0);

void paint_pixel(const CartRecord& record, const TileObjects& objects, const GroundPoint& point,
                 RenderContext& context) {
    uint8_t material = 0;
    uint32_t colour = ground_colour(record, point, material);
    if (colour == 0) return;
    colour = shade_ground(record, objects, point, colour, material);
    colour = finish_ground(objects, point, colour, material);

    const auto pixel = static_cast<size_t>(point.row * FRAME_WIDTH + point.column);
    context.material_ids[pixel] = material;
    context.frame_colour[pixel] = colour;
    context.receiver_mask[pixel] = 1;
    context.frame_depth[pixel] = context.elev_cos * (point.y * context.yaw_cos + point.x * context.yaw_sin);
}

void paint_tile(const CartRecord& record, RenderContext& context, int left, int top) {
    const TileObjects objects = tile_object_list(record, context, left, top, left + TILE, top + TILE);
    for (int row = top; row < top + TILE; ++row) {
        const GroundRow ground(context, row);
        const float* const randoms = math::hash_row(row);
        for (int column = left; column < left + TILE; ++column) {
            const Vec2 at = ground.at(column);
            paint_pixel(record, objects, {column, row, randoms[column], at.x, at.y}, context);
        }
    }
}

// --- The tactics board ---

constexpr float ROOF_HEIGHT = 2.65F;

struct Cell {
    const TacticsSpec& board;
    GridCell at;

    bool is_in(const std::vector<GridCell>& cells, int32_t dx, int32_t dy) const {
        return std::ranges::find(cells, GridCell{at.x + dx, at.y + dy}) != cells.end();
    }
    bool is_roof(int32_t dx, int32_t dy) const { return is_in(board.high_ground, dx, dy); }
    bool is_open(int32_t dx, int32_t dy) const { return !is_roof(dx, dy) && !is_in(board.stairs, dx, dy); }
};

// Along the sides where one could fall.
void draw_railings(RenderContext& context, const Cell& cell, float x0, float y0, float x1, float y1) {
    constexpr float THICK = 0.14F;
    constexpr float TOP = 2.97F;
    constexpr uint32_t FAR_COLOUR = colour::rgb(218, 204, 182);
    const auto rail = [&](uint32_t colour, float left, float back, float right, float front, float seed) {
        context.draw_box(colour, left, back, ROOF_HEIGHT, right, front, TOP, seed);
    };
    if (cell.is_open(0, 1)) rail(colour::rgb(224, 210, 188), x0, y1 - THICK, x1, y1, 2);
    if (cell.is_open(1, 0)) rail(colour::rgb(210, 196, 174), x1 - THICK, y0, x1, y1, 3);
    if (cell.is_open(0, -1)) rail(FAR_COLOUR, x0, y0, x1, y0 + THICK, 4);
    if (cell.is_open(-1, 0)) rail(FAR_COLOUR, x0, y0, x0 + THICK, y1, 5);
}

void draw_roof_cell(RenderContext& context, const Cell& cell) {
    constexpr float HALF = TACTICS_CELL / 2;
    const InkScope ink(context, kit::own_tag_or(context, 0xB8544A5D));
    const auto [x, y] = tactics::cell_centre(cell.board, cell.at.x, cell.at.y);
    const float x0 = x - HALF;
    const float y0 = y - HALF;
    const float x1 = x + HALF;
    const float y1 = y + HALF;
    context.draw_material_box(0, colour::rgb(218, 196, 168), 3, x0, y1, x1, y1, 0, ROOF_HEIGHT);
    context.draw_material_box(0, colour::rgb(202, 180, 154), 2, x1, y0, x1, y1, 0, ROOF_HEIGHT);
    context.draw_box(colour::rgb(196, 186, 170), x0, y0, 2.47F, x1, y1, ROOF_HEIGHT,
                     static_cast<float>(cell.at.x) * 7.0F + static_cast<float>(cell.at.y) * 13.0F);
    draw_railings(context, cell, x0, y0, x1, y1);
    context.draw_box(colour::rgb(72, 86, 108), x - 0.42F, y1 - 0.02F, 0.95F, x + 0.42F, y1 + 0.06F, 1.95F, 9);
    context.cast_shadow_blob(1, x, y, 1.325F, 1.2F, 0.4F);
}

// Stairs rise toward the first roof beside them.
GridCell way_up(const Cell& cell) {
    for (const GridCell way : {GridCell{1, 0}, GridCell{-1, 0}, GridCell{0, 1}}) {
        if (cell.is_roof(way.x, way.y)) return way;
    }
    return {0, -1};
}

void draw_cover_cell(RenderContext& context, const Cell& cell) {
    constexpr float HALF = 1.248F;
    constexpr float ACROSS = 0.72F * HALF;
    constexpr int STEPS = 7;
    const InkScope ink(context, kit::own_tag_or(context, 0xA6554452));
    const auto [x, y] = tactics::cell_centre(cell.board, cell.at.x, cell.at.y);
    const GridCell way = way_up(cell);
    const auto sign = static_cast<float>(way.x + way.y);
    for (int i = 0; i < STEPS; ++i) {
        const auto step = static_cast<float>(i);
        const float start = sign * (2.0F * HALF * step / STEPS - HALF);
        const float end = sign * (2.0F * HALF * (step + 1.0F) / STEPS - HALF);
        const float near = std::min(start, end);
        const float far = std::max(start, end);
        const float height = ROOF_HEIGHT * (step + 1.0F) / STEPS;
        constexpr uint32_t COLOUR = colour::rgb(196, 186, 168);
        if (way.x != 0) {
            context.draw_box(COLOUR, x + near, y - ACROSS, 0, x + far, y + ACROSS, height, step);
        } else {
            context.draw_box(COLOUR, x - ACROSS, y + near, 0, x + ACROSS, y + far, height, step);
        }
    }
}

// Walls can be shot to pieces, so the live frame draws them.
void draw_board(RenderContext& context, const TacticsSpec& board) {
    for (const GridCell& at : board.high_ground) draw_roof_cell(context, {board, at});
    for (const GridCell& at : board.stairs) draw_cover_cell(context, {board, at});
}

// --- The whole world ---

// The last frames of a large world reach beyond its picture, where nobody will see the ground.
void paint_ground(const CartRecord& record, RenderContext& context) {
    const WorldSize size = world_size(record.arena);
    const float right = context.centre_x + static_cast<float>(size.width / 2 + TILE_MARGIN);
    const float bottom = context.centre_y + static_cast<float>(size.height / 2 + TILE_MARGIN);
    for (int top = 0; top < FRAME_HEIGHT && static_cast<float>(top) < bottom; top += TILE) {
        for (int left = 0; left < FRAME_WIDTH && static_cast<float>(left) < right; left += TILE) {
            paint_tile(record, context, left, top);
        }
    }
}

void paint_world(const CartRecord& record, RenderContext& context) {
    paint_ground(record, context);
    context.scatter_glints();
    context.ground_depth = context.frame_depth; // whatever is drawn from here on hides the ground

    draw_world_object(record, context);
    if (record.tactics) draw_board(context, *record.tactics);

    context.apply_ambient_occlusion();
    context.baked_shadow_mask = context.shadow_mask;
    context.apply_ground_shadows();
    kit::apply_light_preset(static_cast<uint8_t>(record.weather), context);
    context.keep_baked_world();
}

} // namespace

WorldSize world_size(const CartArena& arena) {
    const float reach = (arena.half_w + arena.half_h) * 10.0F * 0.82F;
    const auto side = [](float pixels, int least) { return (std::max(num::to_i32(pixels), least) + 7) / 8 * 8; };
    return {side(2.0F * reach + 112.0F, 520), side(1.45F * reach + 144.0F, 400)};
}

void ground_pass(const CartGame& game, RenderContext& context) { paint_world(game.record, context); }

TilePainter paint_ground_job(CartRecord record) {
    return [record = std::move(record)](RenderContext& context) { paint_world(record, context); };
}

} // namespace cart_render

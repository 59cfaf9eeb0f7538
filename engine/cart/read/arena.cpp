// Where a cart takes place: its board or its arena.
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/entities.h"

#include <algorithm>

namespace cart {

// --- Tactics board ---

namespace {

// A room has no board, whoever is in it: nothing would play the turns.
bool is_tactics_cart(const CartReader& reader) {
    const auto is_unit = [](const JsonValue& entity) { return read_role(entity) == EntityRole::unit; };
    return reader.place != CartPlace::Interior &&
           std::ranges::any_of(json::get(reader.json, "entities").items(), is_unit);
}

TacticsSpec read_board(const JsonValue& value) {
    const int32_t cols = lenient_int(json::get(value, "cols"), 8, 5, 14);
    const int32_t rows = lenient_int(json::get(value, "rows"), 5, 3, 10);
    return {.cols = cols,
            .rows = rows,
            .walls = grid_cells(value, "walls", 24, cols, rows),
            .high_ground = grid_cells(value, "high_ground", 32, cols, rows),
            .stairs = grid_cells(value, "stairs", 12, cols, rows),
            .barrels = grid_cells(value, "barrels", 10, cols, rows),
            .enemy_flag = grid_cell(value, "enemy_flag", cols, rows),
            .ally_flag = grid_cell(value, "ally_flag", cols, rows)};
}

} // namespace

// --- Arena ---

namespace {

struct Ground {
    GroundKind kind = GroundKind::grass;
    RGB base;
    RGB accent;
};

constexpr Ground GRASS{GroundKind::grass, {82, 118, 54}, {214, 196, 132}};

constexpr Words<Ground> GROUNDS[] = {
    {{GroundKind::stone, {196, 190, 176}, {164, 158, 146}}, "stone cobble cobblestone"},
    {{GroundKind::sand, {232, 212, 164}, {212, 186, 132}}, "sand beach desert"},
    {{GroundKind::snow, {236, 240, 246}, {196, 210, 228}}, "snow ice"},
    {{GroundKind::wood, {176, 128, 84}, {140, 98, 62}}, "wood deck planks"},
    {{GroundKind::dirt, {156, 118, 84}, {128, 94, 66}}, "dirt soil mud"},
    {{GroundKind::checker, {226, 218, 200}, {92, 84, 96}}, "chess checker"},
    {{GroundKind::tile, {212, 206, 196}, {176, 168, 160}}, "tile tiles floor"},
};

void read_extent(const JsonValue& value, const std::optional<TacticsSpec>& board, CartArena& arena) {
    if (board) {
        arena.half_w = static_cast<float>(board->cols) * TACTICS_CELL * 0.5F + 1.8F;
        arena.half_h = static_cast<float>(board->rows) * TACTICS_CELL * 0.5F + 3.4F;
    } else {
        arena.half_w = lenient_f32(json::get(value, "half_w"), 10, 6, 64);
        arena.half_h = lenient_f32(json::get(value, "half_h"), 6.5F, 4, 48);
    }
}

void read_surface(const JsonValue& value, CartArena& arena) {
    const Ground ground = read_word(json::get(value, "ground"), GROUNDS, GRASS);
    arena.ground = ground.kind;
    arena.base = read_color(json::get(value, "base"), ground.base);
    arena.accent = read_color(json::get(value, "accent"), ground.accent);
    const JsonValue& edge = json::get(value, "edge");
    if (!edge.is_null()) arena.edge = read_color(edge, {});
}

} // namespace

void read_arena(CartReader& reader) {
    CartRecord& record = reader.record;
    CartArena& arena = record.arena;
    const JsonValue& value = reader.inherited("arena");
    if (is_tactics_cart(reader)) record.tactics = read_board(json::get(reader.json, "tactics"));
    read_extent(value, record.tactics, arena);
    const std::optional<bool> scrollable = lenient_bool(json::get(value, "scrollable"));
    arena.scrollable = scrollable ? *scrollable
                                  : lenient_bool(reader.inherited("scrollable")).value_or(arena.is_large());
    arena.round = !record.tactics && keyword(json::get(value, "shape")) == "round";
    read_surface(value, arena);
}

} // namespace cart

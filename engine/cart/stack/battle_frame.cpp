// One picture of a battle on the sprite-stack engine. All that moves is a function of the game's clock and of places in
// lists.
#include "engine/cart/stack/frame.h"

#include "engine/cart/tactics/battle.h"
#include "engine/render/math.h"
#include "engine/stack_engine/plot.h"
#include "engine/ui/draw.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace stack_cart {

using namespace stack_engine;

namespace {

struct Battle {
    const CartGame& game;
    const StackCart& cart;
    const TacticsSpec& board;
    const TacticsTurn& turn;
    const std::vector<CartProp>& props;
    Canvas& canvas;
    float time; // seconds

    bool is_choosing_cell() const {
        return turn.phase == TacticsPhase::ChooseMove || turn.phase == TacticsPhase::ChooseTarget;
    }
    bool is_roof(GridCell cell) const { return tactics::holds(board.high_ground, cell); }
    ScreenQuad quad(GridCell cell, float scale, float lift = 0) const {
        return tactics::cell_screen_quad(game, cart.camera, cell.x, cell.y, scale, lift);
    }
    // A point of the arena on the screen.
    Vec2 project(float x, float y, float lift = 0) const { return cart.camera.project(UNIT * x, UNIT * y, lift); }
};

// --- Light and water on the ground ---

struct Glow {
    int32_t radius = 0; // pixels; 0: none
    float strength = 0;
};

Glow glow_of(PropKind kind) {
    switch (kind) {
    case PropKind::house: return {36, 0.18F};
    case PropKind::tower: return {52, 0.3F};
    case PropKind::lamp:
    case PropKind::lantern_post:
    case PropKind::hanging_lantern: return {28, 0.3F};
    default: return {};
    }
}

void draw_beacon(const Battle& battle, const CartProp& tower) {
    const float angle = 0.75F * battle.time;
    const Vec2 at = battle.project(tower.x + 4.8F * std::cos(angle), tower.y + 4.8F * std::sin(angle));
    add_glow_ellipse(battle.canvas, num::to_i32(at.x), num::to_i32(at.y), battle.cart.light.glow * 0.22F, 38, 24,
                     colour::rgb(255, 232, 146));
}

void draw_glows(const Battle& battle) {
    const float night = battle.cart.light.glow;
    if (!(night > 0.18F)) return;
    for (size_t k = 0; k < battle.props.size(); ++k) {
        const CartProp& prop = battle.props[k];
        const Glow glow = glow_of(prop.kind);
        if (glow.radius == 0) continue;
        const auto i = static_cast<float>(k);
        const float flicker = 0.88F + 0.08F * std::sin(6.7F * battle.time + 1.9F * i) +
                              0.04F * std::cos(13.3F * battle.time + 3.1F * i);
        const Vec2 at = battle.project(prop.x, prop.y);
        const int32_t ry = num::to_i32(battle.cart.camera.squash * static_cast<float>(glow.radius));
        add_glow_ellipse(battle.canvas, num::to_i32(at.x), num::to_i32(at.y), night * glow.strength * flicker,
                         glow.radius, ry, colour::rgb(255, 202, 98));
        if (prop.kind == PropKind::tower) draw_beacon(battle, prop);
    }
}

// A ring on the water that spreads from every boat.
void draw_ripples(const Battle& battle) {
    constexpr int POINTS = 16;
    for (size_t i = 0; i < battle.props.size(); ++i) {
        const CartProp& prop = battle.props[i];
        if (prop.kind != PropKind::boat) continue;
        const float age = num::after_point(0.85F * battle.time + 0.43F * static_cast<float>(i));
        const float radius = 10 * age + 12;
        const uint32_t weight = num::to_u32(145 * (1 - age));
        const Vec2 centre = battle.project(prop.x, prop.y);
        for (int k = 0; k < POINTS; ++k) {
            const float angle = static_cast<float>(k) * 2 * math::PI / POINTS;
            const ScreenPoint at = rounded({centre.x + radius * std::cos(angle),
                                            centre.y + radius * battle.cart.camera.squash * std::sin(angle)});
            blend_pixel(battle.canvas, at.x, at.y, colour::rgb(224, 242, 248), weight);
        }
    }
}

// --- Marks on cells ---

constexpr float ROOF_LIFT = 24; // pixels
constexpr uint32_t MOVE_MARK = colour::pixel(72, 214, 248);
constexpr uint32_t ATTACK_MARK = colour::pixel(248, 78, 72);

void mark(const Battle& battle, const ScreenQuad& quad, uint32_t colour, uint32_t weight) {
    fill_quad(battle.canvas, quad, colour, weight);
    stroke_quad(battle.canvas, quad, colour);
}

void draw_grid(const Battle& battle) {
    constexpr float SCALE = 0.96F;
    if (!battle.is_choosing_cell()) return;
    for (int32_t row = 0; row < battle.board.rows; ++row) {
        for (int32_t col = 0; col < battle.board.cols; ++col) {
            const GridCell cell = {col, row};
            if (cell_lift(battle.board, cell) > 0) continue;
            blend_quad_outline(battle.canvas, battle.quad(cell, SCALE), colour::pixel(224, 218, 198), 72);
        }
    }
}

// Calls draw(cell) for what can be attacked on rooftops, or on all other cells: living units and barrels.
template <class Draw>
void for_each_target(const Battle& battle, bool on_roofs, Draw draw) {
    for (const uint32_t unit : battle.turn.targets) {
        if (unit >= battle.game.actors.size() || !battle.game.actors[unit].alive) continue;
        const GridCell cell = tactics::cell_of(battle.game.actors[unit]);
        if (battle.is_roof(cell) == on_roofs) draw(cell);
    }
    for (const GridCell cell : battle.turn.barrels_in_range) {
        if (battle.is_roof(cell) == on_roofs) draw(cell);
    }
}

void draw_floor_marks(const Battle& battle) {
    for (const GridCell cell : battle.turn.reachable) {
        if (!battle.is_roof(cell)) mark(battle, battle.quad(cell, 0.88F), MOVE_MARK, 92);
    }
    for_each_target(battle, false,
                    [&](GridCell cell) { mark(battle, battle.quad(cell, 0.9F), ATTACK_MARK, 118); });
}

void draw_roof_marks(const Battle& battle) {
    if (battle.is_choosing_cell()) {
        for (const GridCell cell : battle.board.high_ground) {
            blend_quad_outline(battle.canvas, battle.quad(cell, 0.9F, ROOF_LIFT), colour::pixel(232, 224, 202), 88);
        }
    }
    for (const GridCell cell : battle.turn.reachable) {
        if (battle.is_roof(cell)) mark(battle, battle.quad(cell, 0.84F, ROOF_LIFT), MOVE_MARK, 88);
    }
    for_each_target(battle, true,
                    [&](GridCell cell) { mark(battle, battle.quad(cell, 0.86F, ROOF_LIFT), ATTACK_MARK, 118); });
}

uint32_t cursor_colour(const Battle& battle, GridCell cell) {
    const std::optional<uint32_t> unit = tactics::living_unit_at(battle.game, cell);
    const bool ally = unit && tactics::is_ally(battle.game, *unit);
    if (ally && !battle.game.actors[*unit].moved) return colour::pixel(92, 242, 134);
    if ((unit && !ally) || tactics::holds(battle.turn.barrels, cell)) return colour::pixel(255, 86, 76);
    return colour::pixel(255, 224, 76);
}

void draw_cursor(const Battle& battle) {
    if (battle.turn.phase == TacticsPhase::EnemyTurn) return;
    const GridCell cell = {battle.turn.cursor_col, battle.turn.cursor_row};
    const uint32_t colour = cursor_colour(battle, cell);
    const float lift = cell_lift(battle.board, cell);
    stroke_quad(battle.canvas, battle.quad(cell, 0.94F, lift), colour);
    stroke_quad(battle.canvas, battle.quad(cell, 0.86F, lift), colour);

    const auto [x, y] = tactics::cell_centre(battle.board, cell.x, cell.y);
    const ScreenPoint tip = rounded(battle.project(x, y, lift + 26 + 2.5F * std::sin(6 * battle.time)));
    for (int k = 0; k < 3; ++k) {
        ui::fill_rect(battle.canvas, tip.x - 3 + k, tip.y - 4 + 2 * k, 7 - 2 * k, 2, colour);
    }
}

// --- Things and units ---

enum ItemKind : uint8_t {
    Wall, Roof, Stairs, Barrel, AllyFlag, EnemyFlag, House, Tower, Tree, Lamp, Crate, Rock, Boat, Unit, Nothing,
};

class ItemList {
public:
    explicit ItemList(const Battle& battle) : battle_(battle) { items_.reserve(140); }

    // At a point of the arena. `nearer` moves it in front of others on the same row.
    void add(ItemKind kind, float x, float y, float angle, float lift = 0, float nearer = 0, uint32_t index = 0,
             uint8_t pose = 0) {
        const Vec2 at = battle_.project(x, y);
        items_.push_back({at.y + nearer, at.x, at.y - lift, battle_.cart.camera.yaw + angle, kind, pose, index});
    }
    void add_on_cell(ItemKind kind, GridCell cell, float angle, float lift, float nearer, uint32_t index = 0) {
        const auto [x, y] = tactics::cell_centre(battle_.board, cell.x, cell.y);
        add(kind, x, y, angle, lift, nearer, index);
    }
    // Shows the last one as one of the cart's own models.
    void replace_last(uint32_t custom_model) {
        items_.back().kind = CUSTOM_ITEM;
        items_.back().angle += TO_VIEWER;
        items_.back().index = custom_model;
    }
    std::span<DrawItem> items() { return items_; }

private:
    const Battle& battle_;
    std::vector<DrawItem> items_;
};

uint32_t count_of(const std::vector<RotationSet>& variants) {
    return std::max(static_cast<uint32_t>(variants.size()), 1U);
}

void add_board(const Battle& battle, ItemList& list) {
    const TacticsSpec& board = battle.board;
    for (const GridCell cell : battle.turn.walls) {
        list.add_on_cell(Wall, cell, 0, 0, 0, static_cast<uint32_t>(std::abs(5 * cell.y + 3 * cell.x)));
    }
    for (uint32_t i = 0; i < board.high_ground.size(); ++i) {
        list.add_on_cell(Roof, board.high_ground[i], 0, 0, -2, i % count_of(battle.cart.roof_sprites));
    }
    for (const GridCell cell : board.stairs) list.add_on_cell(Stairs, cell, 0, 0, -1);
    for (const GridCell cell : battle.turn.barrels) {
        list.add_on_cell(Barrel, cell, 0, cell_lift(board, cell), 1.5F);
    }
    const auto add_flag = [&](ItemKind kind, const std::optional<GridCell>& cell, float pace) {
        if (!cell) return;
        list.add_on_cell(kind, *cell, 0.18F * std::sin(pace * battle.time), cell_lift(board, *cell), 1.5F);
    };
    add_flag(AllyFlag, board.ally_flag, 2.4F);
    add_flag(EnemyFlag, board.enemy_flag, 2.7F);
}

ItemKind item_kind(PropKind kind) {
    switch (kind) {
    case PropKind::house: return House;
    case PropKind::tower: return Tower;
    case PropKind::tree:
    case PropKind::pine:
    case PropKind::willow:
    case PropKind::banyan:
    case PropKind::palm: return Tree;
    case PropKind::lamp:
    case PropKind::lantern_post:
    case PropKind::hanging_lantern: return Lamp;
    case PropKind::box:
    case PropKind::crate:
    case PropKind::fence: return Crate;
    case PropKind::rock:
    case PropKind::pillar:
    case PropKind::wall: return Rock;
    case PropKind::boat: return Boat;
    default: return Nothing;
    }
}

void add_props(const Battle& battle, ItemList& list) {
    constexpr std::array<uint32_t, 7> HOUSES = {4, 1, 5, 0, 2, 5, 3};
    const uint32_t house_variants = std::max(count_of(battle.cart.house_sprites) - 1, 1U);
    const float time = battle.time;
    uint32_t houses = 0;
    uint32_t boats = 0;
    for (size_t i = 0; i < battle.props.size(); ++i) {
        const CartProp& prop = battle.props[i];
        const ItemKind kind = item_kind(prop.kind);
        switch (kind) {
        case Nothing: continue;
        case House:
            list.add(House, prop.x, prop.y, TO_VIEWER, 0, 0, HOUSES[houses++ % HOUSES.size()] % house_variants);
            break;
        case Tower: list.add(Tower, prop.x, prop.y, TO_VIEWER); break;
        case Tree: list.add(Tree, prop.x, prop.y, 0.04F * std::sin(prop.x + 1.3F * time)); break;
        case Boat:
            list.add(Boat, prop.x, prop.y, math::PI / 2 + 0.07F * std::sin(static_cast<float>(i) + 1.5F * time),
                     1.6F * std::sin(0.7F * prop.x + 2.4F * time), 0, boats++ % count_of(battle.cart.boat_sprites));
            break;
        default: list.add(kind, prop.x, prop.y, 0); break;
        }
        if (const auto model = custom_model_of(battle.cart, prop.kind)) list.replace_last(*model);
    }
}

// What stands around every battlefield: `x_side` and `y_side` half arenas from its middle, and a few steps further.
struct Scenery {
    float x_side;
    float x;
    float y_side;
    float y;
    ItemKind kind;
    uint32_t variant = 0;
};
constexpr Scenery SCENERY[] = {
    {0, -13.8F, -1, -2.2F, House, 2}, {0, -11.2F, -1, -2.2F, House, 5}, {0, -9.2F, -1, -2.2F, House, 0},
    {0, -6.8F, -1, -2.2F, House, 4},  {0, -1.8F, -1, -2.2F, House, 1},  {0, 0.4F, -1, -2.2F, House, 4},
    {0, 3.1F, -1, -2.2F, House, 0},   {0, 5.6F, -1, -2.2F, House, 5},   {1, 3.0F, 0, -7.2F, House, 6},
    {1, 3.8F, 0, -1.6F, Tree},        {1, 4.4F, 0, 3.8F, Tree},         {1, 2.8F, 0, 9.2F, Rock},
    {-1, -4.8F, 1, 3.8F, Rock},       {-1, -7.4F, 1, 4.0F, Rock},
};

void add_scenery(const Battle& battle, ItemList& list) {
    const CartArena& arena = battle.game.record.arena;
    float j = 0;
    for (const Scenery& piece : SCENERY) {
        float angle = 0;
        if (piece.kind == House) angle = TO_VIEWER;
        if (piece.kind == Tree) angle = 0.05F * std::sin(j + 1.4F * battle.time);
        list.add(piece.kind, piece.x_side * arena.half_w + piece.x, piece.y_side * arena.half_h + piece.y, angle, 0, 0,
                 piece.variant);
        ++j;
    }
}

void add_unit(const Battle& battle, ItemList& list, uint32_t index) {
    const Actor& unit = battle.game.actors[index];
    const GridCell cell = tactics::cell_of(unit);
    const auto [x, y] = tactics::cell_centre(battle.board, cell.x, cell.y);
    const bool moving = length(Vec2{unit.at.x - x, unit.at.y - y}) > 0.08F;
    const float lunge = unit.countdown; // seconds left of a strike
    const auto i = static_cast<float>(index);

    float ahead = 0; // world units
    float hop = 0;   // pixels
    if (lunge > 0) {
        const float effort = std::sin(math::PI * lunge / 0.48F);
        ahead = 4.5F * effort / UNIT;
        hop = 5.5F * effort;
    } else if (moving) {
        hop = std::fabs(std::sin(12 * battle.time + i)) * 2.2F;
    }
    const bool striding = lunge > 0.12F || std::sin(0.73F * i + (moving ? 9.5F : 2.4F) * battle.time) > 0.25F;
    const float lift = cell_lift(battle.board, cell);
    list.add(Unit, unit.at.x + ahead * std::cos(unit.look_angle), unit.at.y + ahead * std::sin(unit.look_angle),
             unit.look_angle + math::PI / 2, lift + hop, lift > 0 ? 4.5F : 2, index, striding);
}

const RotationSet* variant_of(const std::vector<RotationSet>& variants, uint32_t index) {
    return variants.empty() ? nullptr : &variants[index % variants.size()];
}

const RotationSet* sprites_of(const Battle& battle, const DrawItem& item) {
    const StackCart& cart = battle.cart;
    switch (item.kind) {
    case Wall: return variant_of(cart.wall_sprites, item.index);
    case Roof: return variant_of(cart.roof_sprites, item.index);
    case Stairs: return &cart.stairs_sprites;
    case Barrel: return &cart.barrel_sprites;
    case AllyFlag: return &cart.ally_flag_sprites;
    case EnemyFlag: return &cart.enemy_flag_sprites;
    case House: return variant_of(cart.house_sprites, item.index < cart.house_sprites.size() ? item.index : 0);
    case Tower: return &cart.tower_sprites;
    case Tree: return &cart.tree_sprites;
    case Lamp: return &cart.lamp_sprites;
    case Crate: return &cart.crate_sprites;
    case Rock: return &cart.rock_sprites;
    case Boat: return variant_of(cart.boat_sprites, item.index);
    case Unit: {
        const RotationSet* own = entity_model(cart, battle.game.actors[item.index].entity, item.pose != 0);
        return own ? own : &cart.npc_sprites;
    }
    default: return &cart.custom_sprites[item.index].sprites;
    }
}

void draw_things(const Battle& battle) {
    ItemList list(battle);
    add_board(battle, list);
    add_props(battle, list);
    add_scenery(battle, list);
    for (uint32_t i = 0; i < battle.game.actors.size(); ++i) {
        if (battle.game.actors[i].alive) add_unit(battle, list, i);
    }
    sort_draw_items(list.items());
    for (const DrawItem& item : list.items()) {
        const RotationSet* sprites = sprites_of(battle, item);
        if (sprites) draw_turned(battle.canvas, *sprites, item.angle, item.x, item.y, battle.cart.light.shadow_shade);
    }
}

// --- In the air ---

void blend_disc(Canvas& canvas, ScreenPoint at, int radius, uint32_t colour, uint32_t weight) {
    for (int dy = -radius; dy <= radius; ++dy) {
        for (int dx = -radius; dx <= radius; ++dx) {
            if (dx * dx + dy * dy <= radius * radius) blend_pixel(canvas, at.x + dx, at.y + dy, colour, weight);
        }
    }
}

void draw_smoke(const Battle& battle) {
    for (size_t i = 0; i < battle.props.size(); ++i) {
        const CartProp& prop = battle.props[i];
        if (prop.kind != PropKind::house && prop.kind != PropKind::smoke) continue;
        for (float k = 0; k < 3; ++k) {
            const float age = num::after_point(0.33F * k + 0.37F * static_cast<float>(i) + 0.48F * battle.time);
            const float x = UNIT * prop.x - 6 + 14 * age + 2.5F * std::sin(1.8F * battle.time + k);
            const float z = UNIT * prop.y - 3 + 5 * age;
            blend_disc(battle.canvas, rounded(battle.cart.camera.project(x, z, 54 + 22 * age)), age < 0.5F ? 2 : 3,
                       colour::rgb(226, 224, 218), num::to_u32(112 * (1 - age)));
        }
    }
}

void draw_birds(const Battle& battle) {
    constexpr uint32_t WING = colour::pixel(248, 246, 240);
    const float t = battle.time;
    for (float i = 0; i < 4; ++i) {
        const float angle = 1.57F * i + t * (0.05F * i + 0.28F);
        const ScreenPoint at =
            rounded(battle.project(std::cos(angle) * (11 + 3 * i), 8.5F * std::sin(angle) + 3, 82 + 5 * i));
        const int32_t tips = std::sin(6 * t + 1.4F * i) > 0 ? at.y - 1 : at.y + 1;
        set_pixel(battle.canvas, at.x, at.y, colour::pixel(140, 148, 164));
        for (const int32_t side : {-1, 1}) {
            set_pixel(battle.canvas, at.x + side, at.y, WING);
            set_pixel(battle.canvas, at.x + 2 * side, tips, WING);
        }
    }
}

} // namespace

} // namespace stack_cart

void StackCart::draw(const CartGame& game, Canvas& canvas) const {
    using namespace stack_cart;
    if (!game.record.tactics || !game.tactics) return;
    const Battle battle{game, *this, *game.record.tactics, *game.tactics, game.record.props, canvas, game.clock};
    ground.render(canvas, camera, game.clock, light);
    draw_glows(battle);
    draw_ripples(battle);
    draw_grid(battle);
    draw_floor_marks(battle);
    draw_things(battle);
    draw_smoke(battle);
    draw_birds(battle);
    draw_roof_marks(battle);
    draw_cursor(battle);
    draw_unit_bars(game, *this, canvas);
    draw_words(game, *this, canvas);
    for (const StackParticle& particle : particles) stack_engine::draw_particle(particle, canvas, camera);
    stack_engine::draw_weather(canvas, palette_style, game.clock);
    if (game.shows_words) draw_tactics_hud(game, canvas);
}

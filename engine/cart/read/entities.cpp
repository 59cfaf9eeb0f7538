// The player and everyone and everything that moves or can be taken.
#include "engine/cart/read/entities.h"

#include "engine/base/table.h"
#include "engine/cart/read/blocks.h"

#include <algorithm>
#include <iterator>
#include <ranges>

namespace cart {

// --- Figures ---

namespace {

constexpr RGB ACCENT{214, 76, 70};

constexpr Words<HatKind> HATS[] = {
    {HatKind::straw, "straw sunhat conical"}, {HatKind::cap, "cap"},
    {HatKind::turban, "turban pagri"},        {HatKind::helmet, "helmet"},
    {HatKind::scarf, "hood scarf dupatta"},   {HatKind::crown, "crown"},
    {HatKind::pointed, "witch wizard pointed"},
};

constexpr Words<HairStyle> HAIR_STYLES[] = {
    {HairStyle::long_hair, "long"}, {HairStyle::bun, "bun"},     {HairStyle::braid, "braid plait"},
    {HairStyle::bald, "bald"},      {HairStyle::beard, "beard"},
};

constexpr Words<Garment> GARMENTS[] = {
    {Garment::saree, "sari saree skirt dress"}, {Garment::robe, "robe coat kurta"}, {Garment::apron, "apron"},
    {Garment::cape, "cape cloak"},              {Garment::armor, "armor armour"},
};

} // namespace

FigurePalette read_palette(const JsonValue& value, const FigurePalette& other) {
    const JsonValue& shirt = json::get(value, "shirt");
    FigurePalette palette;
    palette.shirt = read_color(shirt, other.shirt);
    // Whoever only chooses a shirt gets a plain one.
    palette.stripe = read_color(json::get(value, "stripe"), shirt.is_null() ? other.stripe : palette.shirt);
    palette.legs = read_color(json::get(value, "legs"), other.legs);
    palette.hair = read_color(json::get(value, "hair"), other.hair);
    palette.skin = read_color(json::get(value, "skin"), other.skin);
    return palette;
}

Outfit read_outfit(const JsonValue& value) {
    return {.hair = read_word(json::get(value, "hair"), HAIR_STYLES, HairStyle::plain),
            .garment = read_word(json::get(value, "garment"), GARMENTS, Garment::plain),
            .hat = read_word(json::get(value, "hat"), HATS, HatKind::none),
            .accent = read_color(json::get(value, "accent"), ACCENT)};
}

// --- Player ---

namespace {

constexpr FigurePalette PLAYER_PALETTE{
    .shirt = {86, 140, 92}, .stripe = {232, 220, 170}, .legs = {70, 62, 54}, .hair = {214, 176, 92},
    .skin = {232, 186, 148}};

constexpr Words<PlayerAction> ACTIONS[] = {
    {PlayerAction::dash, "dash roll charge"},
    {PlayerAction::shoot, "fire cast shoot throw"},
    {PlayerAction::jump, "hop jump stomp"},
    {PlayerAction::swing, "bat hit kick swing sword strike racket"},
};

} // namespace

void read_player(CartReader& reader) {
    const CartArena& arena = reader.record.arena;
    const JsonValue& value = reader.inherited("player");
    CartPlayer& player = reader.record.player;
    player.action = read_word(json::get(value, "action"), ACTIONS, PlayerAction::none);
    const JsonValue& place = reader.open_air("player");
    player.x = lenient_f32(json::get(place, "x"), 0, 1 - arena.half_w, arena.half_w - 1);
    player.y = lenient_f32(json::get(place, "y"), arena.half_h * 0.5F, 1 - arena.half_h, arena.half_h - 1);
    player.speed = lenient_f32(json::get(value, "speed"), 4.5F, 2, 9);
    player.lives = lenient_int<uint32_t>(json::get(value, "lives"), 3, 1, 9);
    player.scale = lenient_f32(json::get(value, "scale"), 0.85F, 0.6F, 1.2F);
    player.palette = read_palette(json::get(value, "palette"), PLAYER_PALETTE);
    player.outfit = read_outfit(json::get(value, "outfit"));
    player.skin = read_skin(reader, value, {"player"}, player.palette.shirt);
}

// --- Entity words ---

namespace {

struct Look {
    EntityLook body;
    uint8_t variant = 0;

    constexpr Look(EntityLook look = EntityLook::gem) : body(look) {}
    constexpr Look(CreatureKind kind) : body(EntityLook::creature), variant(static_cast<uint8_t>(kind)) {}
    constexpr Look(ItemKind kind) : body(EntityLook::item), variant(static_cast<uint8_t>(kind)) {}
};

constexpr Words<Look> LOOKS[] = {
    {EntityLook::gem, "gem crystal diamond"},
    {EntityLook::coin, "coin"},
    {EntityLook::orb, "orb bubble"},
    {EntityLook::star, "star"},
    {EntityLook::box, "box cube cart crate block basket parcel package"},
    {EntityLook::blob, "blob slime"},
    {EntityLook::spike, "cone spike spikes"},
    {EntityLook::flag, "flag door banner portal"},
    {EntityLook::figure, "human figure person character"},
    {EntityLook::mushroom, "mushroom"},
    {EntityLook::heart, "heart"},
    {CreatureKind::dog, "dog fox wolf"},
    {CreatureKind::cat, "cat kitten"},
    {CreatureKind::boar, "pig boar bull bulldog"},
    {CreatureKind::crab, "crab scorpion"},
    {CreatureKind::beetle, "bug ant beetle spider"},
    {CreatureKind::bird, "bird crow pigeon"},
    {CreatureKind::bat, "bat"},
    {CreatureKind::snake, "snake worm"},
    {CreatureKind::ghost, "ghost spirit"},
    {ItemKind::key, "key"},
    {ItemKind::bottle, "bottle potion"},
    {ItemKind::chest, "chest treasure"},
    {ItemKind::scroll, "scroll letter"},
    {ItemKind::fruit, "fruit apple mango"},
    {ItemKind::mug, "mug cup chai"},
    {ItemKind::book, "book"},
    {ItemKind::ball, "ball"},
};

constexpr Words<EntityRole> ROLES[] = {
    {EntityRole::foe, "foe enemy monster"},
    {EntityRole::hazard, "trap hazard obstacle"},
    {EntityRole::goal, "goal exit door finish"},
    {EntityRole::npc, "npc friend character spectator"},
    {EntityRole::unit, "ally unit hero soldier"},
    {EntityRole::ball, "ball pitch delivery projectile"},
};

// What an entity is like when the cart only gives its role.
struct RoleDefaults {
    uint32_t count = 1;
    RGB color;
    Look look;
    uint32_t points = 0;
    uint32_t damage = 0;
};
constexpr auto ROLE_DEFAULTS = table_by_kind<EntityRole::ball, RoleDefaults>({
    {EntityRole::pickup, {8, {238, 196, 72}, EntityLook::gem, 10, 0}},
    {EntityRole::foe, {3, {196, 86, 96}, CreatureKind::beetle, 25, 1}},
    {EntityRole::hazard, {3, {120, 112, 126}, EntityLook::spike, 0, 1}},
    {EntityRole::goal, {1, {214, 70, 64}, EntityLook::flag, 0, 0}},
    {EntityRole::npc, {1, {150, 112, 168}, EntityLook::figure, 0, 0}},
    {EntityRole::unit, {1, {150, 112, 168}, EntityLook::figure, 0, 0}},
    {EntityRole::ball, {1, {196, 64, 56}, ItemKind::ball, 10, 1}},
});

constexpr Words<MoveKind> MOVES[] = {
    {MoveKind::still, "none still static"},      {MoveKind::wander, "roam wander random"},
    {MoveKind::chase, "hunt chase follow"},      {MoveKind::flee, "run flee escape"},
    {MoveKind::patrol, "pace patrol"},           {MoveKind::orbit, "orbit circle"},
    {MoveKind::bounce, "bounce zigzag"},         {MoveKind::flank, "flank flanker ambush"},
    {MoveKind::charge, "dash lunge charge"},     {MoveKind::hop, "hop leap hopper"},
    {MoveKind::shoot, "shoot shooter ranged archer"},
};

constexpr Words<AnimStyle> ANIM_STYLES[] = {
    {AnimStyle::bounce, "hop jump bounce"},
    {AnimStyle::floating, "fly float hover"},
    {AnimStyle::sway, "sway dance wobble"},
};

// By itself or by a rule.
bool is_worth_points(const CartRecord& place, const CartEntity& entity) {
    if (entity.points > 0) return true;
    const std::string_view event = entity.role == EntityRole::foe ? "defeat" : "collect";
    const std::string name = text::lower(entity.name);
    return std::ranges::any_of(place.rules, [&](const CartRule& rule) {
        return rule.answers(event, name) && gives_points(rule);
    });
}

} // namespace

EntityRole read_role(const JsonValue& entity) {
    return read_word(json::get(entity, "role"), ROLES, EntityRole::pickup);
}

bool is_look(std::string_view word) { return find_word(word, LOOKS).has_value(); }

bool has_role(const std::vector<CartEntity>& entities, EntityRole role) {
    return std::ranges::find(entities, role, &CartEntity::role) != entities.end();
}

bool can_be_jumped_on(const CartRecord& record, const CartEntity& foe) {
    return foe.stompable || record.wave_mode != WaveMode::none;
}

bool can_fall(const CartRecord& record, const CartEntity& entity) {
    const bool only_jumps = record.player.action == PlayerAction::jump && !record.tactics;
    return entity.role == EntityRole::foe && (!only_jumps || can_be_jumped_on(record, entity));
}

bool gives_points(const CartRecord& record, const CartEntity& entity) {
    return entity.role == EntityRole::pickup || entity.role == EntityRole::ball ||
           (record.player.action != PlayerAction::none && can_fall(record, entity));
}

bool gives_points(const CartRule& rule) { return is_one_of(rule.action, SCORE_WORDS) && rule.amount > 0; }

bool counts_for(GoalKind goal, const CartRecord& place, const CartEntity& entity) {
    if (entity.is_gift || !gives_points(place, entity)) return false;
    const bool is_foe = entity.role == EntityRole::foe;
    return (goal == GoalKind::score && is_worth_points(place, entity)) || (goal == GoalKind::defeat && is_foe) ||
           (goal == GoalKind::collect && !is_foe);
}

// --- One entity ---

namespace {

// Where the first ones stand: on the ground of the arena, or on cells of the board.
std::vector<Vec3> read_positions(const CartRecord& record, const JsonValue& value) {
    constexpr float LAST_COLUMN = 13;
    constexpr float LAST_ROW = 12;
    const bool on_board = record.tactics.has_value();
    const float end_x = on_board ? LAST_COLUMN : record.arena.half_w - 0.5F;
    const float end_y = on_board ? LAST_ROW : record.arena.half_h - 0.5F;
    const float start_x = on_board ? 0 : -end_x;
    const float start_y = on_board ? 0 : -end_y;
    const float height = lenient_f32(json::get(value, "z"), 0, 0, 14);

    std::vector<Vec3> positions;
    const std::span<const JsonValue> list = json::get(value, "at").items();
    for (const JsonValue& at : list.first(std::min<size_t>(24, list.size()))) {
        positions.push_back({lenient_f32(json::at(at, 0), 0, start_x, end_x),
                             lenient_f32(json::at(at, 1), 0, start_y, end_y),
                             lenient_f32(json::at(at, 2), height, 0, 14)});
    }
    return positions;
}

// A scripted cart may define entities that only its script brings into play.
uint32_t read_count(const CartReader& reader, const JsonValue& entity, uint32_t usual, size_t places) {
    const uint32_t least = reader.inherited("script").is_null() ? 1 : 0;
    return std::max(lenient_int<uint32_t>(json::get(entity, "count"), usual, least, 24), static_cast<uint32_t>(places));
}

float read_speed(const JsonValue& value, const CartEntity& entity) {
    if (entity.role == EntityRole::ball) return lenient_f32(value, 6, 3, 8);
    return lenient_f32(value, entity.move == MoveKind::still ? 0.0F : 2.0F, 0, 8);
}

void read_looks(CartReader& reader, const JsonValue& value, const RoleDefaults& usual, CartEntity& entity) {
    const std::string word = keyword(json::get(value, "look"));
    const Look look = find_word(word, LOOKS).value_or(usual.look);
    const bool is_figure = look.body == EntityLook::figure;
    entity.look = look.body;
    entity.variant = look.variant;
    entity.color = read_color(json::get(value, "color"), usual.color);
    entity.palette = read_palette(json::get(value, "palette"), PEOPLE_PALETTE);
    entity.outfit = read_outfit(json::get(value, "outfit"));
    entity.skin = read_skin(reader, value, {entity.name, word}, is_figure ? entity.palette.shirt : entity.color);
    entity.size = lenient_f32(json::get(value, "size"), is_figure ? 0.85F : 0.45F, 0.2F, 1.5F);
    entity.style = read_word(json::get(value, "style"), ANIM_STYLES, AnimStyle::normal);
}

void read_strength(const JsonValue& value, const RoleDefaults& usual, bool on_board, CartEntity& entity) {
    entity.points = lenient_int<uint32_t>(json::get(value, "points"), usual.points, 0, 100);
    entity.damage = lenient_int<uint32_t>(json::get(value, "damage"), usual.damage, 0, 3);
    entity.hp = lenient_int(json::get(value, "hp"), on_board ? 10 : 2, 1, 40);
    entity.attack = lenient_int(json::get(value, "attack"), 4, 1, 20);
    entity.move_range = lenient_int(json::get(value, "move_range"), 3, 1, 6);
    entity.range = lenient_int(json::get(value, "range"), 1, 1, 4);
}

CartEntity read_entity(CartReader& reader, const JsonValue& value) {
    CartEntity entity;
    entity.role = read_role(value);
    const RoleDefaults& usual = ROLE_DEFAULTS[static_cast<size_t>(entity.role)];
    const bool is_foe = entity.role == EntityRole::foe;

    entity.name = clean_text(json::get(value, "name"), 16, "Thing");
    entity.say = clean_text(json::get(value, "say"), 140, "");
    entity.positions = read_positions(reader.record, value);
    entity.count = read_count(reader, value, usual.count, entity.positions.size());
    entity.move = read_word(json::get(value, "move"), MOVES, is_foe ? MoveKind::wander : MoveKind::still);
    entity.speed = read_speed(json::get(value, "speed"), entity);
    entity.respawn = is_true(json::get(value, "respawn"));
    entity.stompable = lenient_bool(json::get(value, "stompable")).value_or(is_foe);
    read_looks(reader, value, usual, entity);
    read_strength(value, usual, reader.record.tactics.has_value(), entity);
    return entity;
}

// --- All entities ---

CartEntity board_entity(std::string_view name, EntityRole role, Look look, RGB color) {
    CartEntity entity;
    entity.name = name;
    entity.role = role;
    entity.look = look.body;
    entity.variant = look.variant;
    entity.color = color;
    entity.size = 0.85F;
    entity.count = 3;
    entity.points = 25;
    entity.hp = 10;
    entity.outfit.accent = ACCENT;
    entity.palette = PLAYER_PALETTE;
    return entity;
}

// Each side of a board needs someone.
void complete_sides(std::vector<CartEntity>& entities) {
    if (!has_role(entities, EntityRole::unit)) {
        entities.push_back(board_entity("Scout", EntityRole::unit, EntityLook::figure, {86, 140, 176}));
    }
    if (!has_role(entities, EntityRole::foe)) {
        entities.push_back(board_entity("Raider", EntityRole::foe, CreatureKind::beetle, {196, 86, 96}));
    }
}

// Takes one by one from the largest group, from the last of equals.
void keep_within_budget(std::vector<CartEntity>& entities, uint32_t budget) {
    uint32_t total = 0;
    for (const CartEntity& entity : entities) total += entity.count;
    for (; total > budget; --total) {
        CartEntity& largest = *std::ranges::max_element(entities | std::views::reverse, {}, &CartEntity::count);
        if (largest.count < 2) break;
        --largest.count;
        if (largest.positions.size() > largest.count) largest.positions.pop_back();
    }
}

} // namespace

void read_entities(CartReader& reader) {
    CartRecord& record = reader.record;
    const std::span<const JsonValue> list = json::get(reader.json, "entities").items();
    for (const JsonValue& value : list.first(std::min<size_t>(8, list.size()))) {
        record.entities.push_back(read_entity(reader, value));
    }
    if (record.tactics) complete_sides(record.entities);
    keep_within_budget(record.entities, record.arena.entity_limit());
}

} // namespace cart

// The things that stand in a cart's world.
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/prop_kinds.h"

#include <algorithm>

namespace cart {

namespace {

// --- Words ---

constexpr Words<RoofShape> ROOFS[] = {
    {RoofShape::flat, "flat terrace"},         {RoofShape::gable, "gable pitched"}, {RoofShape::hip, "hip pyramid"},
    {RoofShape::vault, "vault barrel curved"}, {RoofShape::dome, "dome onion"},     {RoofShape::cone, "cone spire"},
};

constexpr Words<MaterialKind> MATERIALS[] = {
    {MaterialKind::plaster, "plaster stucco"},    {MaterialKind::brick, "brick"},
    {MaterialKind::stone, "stone masonry"},       {MaterialKind::planks, "wood planks timber"},
    {MaterialKind::tile, "tile tiles"},           {MaterialKind::metal, "metal tin"},
    {MaterialKind::thatch, "thatch straw"},       {MaterialKind::marble, "marble"},
};

constexpr Words<BuildingStyle> STYLES[] = {
    {BuildingStyle::querlin, "querlin indian mohalla"},
    {BuildingStyle::fort, "fort jaipur haveli rajasthani"},
    {BuildingStyle::temple, "temple tibetan monastery himalayan"},
    {BuildingStyle::city, "city urban glass modern"},
    {BuildingStyle::kyoto, "kyoto shrine machiya japanese"},
};

constexpr Words<BuildingCondition> CONDITIONS[] = {
    {BuildingCondition::repaired, "repaired"},
    {BuildingCondition::ruined, "ruined"},
    {BuildingCondition::overgrown, "overgrown"},
};

// Whether the front faces east.
constexpr Words<bool> FACINGS[] = {
    {true, "right east nw se"},
    {false, "south front ne sw"},
};

constexpr struct {
    std::string_view key;
    bool CartProp::*field;
} FLAGS[] = {
    {"covered", &CartProp::covered},
    {"balcony", &CartProp::balcony},
    {"ivy", &CartProp::ivy},
    {"suppress_front", &CartProp::suppress_front},
    {"suppress_side", &CartProp::suppress_side},
    {"gable_along_y", &CartProp::gable_along_y},
    {"supports", &CartProp::supports},
    {"corner_quoins", &CartProp::corner_quoins},
    {"battlements", &CartProp::battlements},
    {"arch_styled", &CartProp::arch_styled},
};

// --- Values that a prop may go without ---

std::optional<RGB> read_optional_color(const JsonValue& value, RGB other) {
    if (value.is_null()) return std::nullopt;
    return read_color(value, other);
}

// --- One prop ---

// A little of it may stand outside the arena.
void read_place(const JsonValue& value, const CartArena& arena, CartProp& prop) {
    const float end_x = arena.half_w + 2;
    const float end_y = arena.half_h + 2;
    prop.x = lenient_f32(json::get(value, "x"), 0, -end_x, end_x);
    prop.y = lenient_f32(json::get(value, "y"), 0, -end_y, end_y);
    prop.z = lenient_f32(json::get(value, "z"), 0, 0, 14);
    prop.x2 = lenient_f32(json::get(value, "x2"), prop.x + 6, -end_x, end_x);
    prop.y2 = lenient_f32(json::get(value, "y2"), prop.y, -end_y, end_y);
}

void read_size(const JsonValue& value, const CartArena& arena, CartProp& prop) {
    const PropDefaults& defaults = defaults_of(prop.kind);
    prop.w = lenient_f32(json::get(value, "w"), defaults.w, 0.2F, 2 * arena.half_w);
    prop.d = lenient_f32(json::get(value, "d"), defaults.d, 0.2F, 2 * arena.half_h);
    prop.h = lenient_f32(json::get(value, "h"), defaults.h, 0.05F, 8);
    if (prop.kind == PropKind::tower) {
        prop.w = std::min(prop.w, 5.0F);
        prop.d = std::min(prop.d, 5.0F);
    }
}

uint8_t read_floors(const JsonValue& value, PropKind kind) {
    uint8_t floors = 2;
    if (kind != PropKind::tower) {
        const float h = lenient_f32(json::get(value, "h"), defaults_of(kind).h, 0.05F, 6);
        floors = std::max<uint8_t>(num::to_u8(std::round(h / 2.7F)), 1);
    }
    return lenient_int<uint8_t>(json::get(value, "floors"), floors, 1, 4);
}

MaterialKind usual_material(PropKind kind) {
    switch (kind) {
    case PropKind::tower:
    case PropKind::bridge:
    case PropKind::windmill:
    case PropKind::fountain: return MaterialKind::stone;
    default: return MaterialKind::plaster;
    }
}

// Buildings at the left side turn their front to the middle, except in the far corner.
bool usual_facing(const CartProp& prop, const CartArena& arena) {
    const bool is_building = prop.kind == PropKind::house || prop.kind == PropKind::tower;
    return is_building && prop.x < -0.52F * arena.half_w && prop.y > -0.55F * arena.half_h;
}

void read_building(const JsonValue& value, const CartArena& arena, CartProp& prop) {
    const RoofShape usual_roof = prop.kind == PropKind::tower ? RoofShape::cone : RoofShape::gable;
    prop.floors = read_floors(value, prop.kind);
    prop.roof = read_word(json::get(value, "roof"), ROOFS, usual_roof);
    prop.roof_color = read_color(json::get(value, "roof_color"), {168, 92, 70});
    prop.material = read_word(json::get(value, "material"), MATERIALS, usual_material(prop.kind));
    prop.style = read_word(json::get(value, "style"), STYLES, BuildingStyle::plain);
    prop.condition = read_word(json::get(value, "condition"), CONDITIONS, BuildingCondition::intact);
    prop.facing = read_word(json::get(value, "facing"), FACINGS, usual_facing(prop, arena));
    prop.awning = read_optional_color(json::get(value, "awning"), {196, 80, 70});
    prop.door_offset = optional_f32(json::get(value, "door_offset"), 0.15F, 0.85F);
    for (const auto& flag : FLAGS) prop.*flag.field = is_true(json::get(value, flag.key));
}

RGB read_body_color(const JsonValue& value, PropKind kind) {
    if (!is_kit_kind(kind)) return read_color(value, defaults_of(kind).color);
    if (value.is_null()) return {};
    const RGB color = read_color(value, defaults_of(kind).color);
    return color == RGB{} ? RGB{1, 1, 1} : color; // pure black means none
}

bool read_solid(const JsonValue& value, PropKind kind) {
    switch (kind) {
    case PropKind::house:
    case PropKind::tower:
    case PropKind::windmill:
    case PropKind::mountain:
    case PropKind::mine: return true;
    default: return lenient_bool(value).value_or(defaults_of(kind).solid);
    }
}

// Where a doorway leads that doesn't say it: into the first room, and out of every room.
uint32_t usual_room(CartPlace place) { return place == CartPlace::Interior ? UINT32_MAX : 0; }

CartProp read_prop(CartReader& reader, const JsonValue& value, std::string_view word) {
    const CartArena& arena = reader.record.arena;
    CartProp prop;
    prop.kind = prop_kind(word);
    read_place(value, arena, prop);
    read_size(value, arena, prop);
    read_building(value, arena, prop);
    prop.room = lenient_int<uint32_t>(json::get(value, "room"), usual_room(reader.place), 0, 8);
    prop.color = read_body_color(json::get(value, "color"), prop.kind);
    prop.skin = read_skin(reader, value, {word}, prop.color);
    prop.solid = read_solid(json::get(value, "solid"), prop.kind);
    prop.ink_color = read_optional_color(json::get(value, "ink_color"), {42, 34, 46});
    prop.ink_strength = optional_f32(json::get(value, "ink_strength"), 0, 1);
    return prop;
}

} // namespace

void read_props(CartReader& reader) {
    const std::span<const JsonValue> list = json::get(reader.json, "props").items();
    for (const JsonValue& value : list.first(std::min<size_t>(256, list.size()))) {
        const std::string word = keyword(json::get(value, "kind"));
        // People belong to the entities.
        if (is_one_of(word, "npc human figure person character")) continue;
        reader.record.props.push_back(read_prop(reader, value, word));
    }
}

} // namespace cart

#include "engine/arch/interiors.h"

#include "engine/arch/furniture.h"
#include "engine/arch/town_random.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cmath>

namespace arch {

void partition_wall(std::vector<CartProp>& props, const PartitionWall& wall) {
    const auto add = [&](PropKind kind, float from, float to, float length, float height) {
        CartProp prop = prop_of({kind, 0.56F, length, height, 0, kind == PropKind::wall}, {wall.x, (from + to) / 2},
                                {&wall.color, 1});
        prop.material = wall.material;
        prop.condition = wall.condition;
        prop.arch_styled = true;
        props.push_back(prop);
    };
    constexpr float LEAST = 0.7F; // shorter pieces are left out
    const float start = std::fmax(wall.opening - 1.25F, wall.y0 + 0.5F);
    const float end = std::fmin(wall.opening + 1.25F, wall.y1 - 0.5F);
    if (start - wall.y0 > LEAST) add(PropKind::wall, wall.y0, start, start - wall.y0, wall.h);
    add(PropKind::arch, start, end, std::fmax(end - start, 2.1F), std::fmin(wall.h, 2.3F));
    if (wall.y1 - end > LEAST) add(PropKind::wall, end, wall.y1, wall.y1 - end, std::fmax(0.75F * wall.h, 1.2F));
}

namespace {

// A room while it is being built. It spans x from -half_w to half_w and y from -half_h, the back, to half_h.
struct Room {
    const BuildingRecord& building;
    const InteriorPlace& place;
    const RoomStyle& style;
    MaterialKind wall;
    RoomPalette palette;
    float half_w = 0;
    float half_h = 0;
    Vec2 start{};
    std::vector<CartProp> props{};

    BuildingCondition condition() const { return static_cast<BuildingCondition>(building.condition); }
    Vec2 at(Place x, Place y) const { return {x.in(half_w), y.in(half_h)}; }
    CartProp& add(const Thing& thing, Place x, Place y) {
        return props.emplace_back(prop_of(thing, at(x, y), palette));
    }
};

float extent(const RoomExtent& extent, float size) {
    return num::clamp(extent.factor * size, extent.least, extent.most);
}

RoomPalette room_palette(const TownPalette& town, RGB accent, RGB wall) {
    RoomPalette palette;
    std::ranges::copy(town, palette.begin());
    palette[ACCENT] = accent;
    palette[ROOM_WALL] = wall;
    return palette;
}

Room measure(const BuildingRecord& building, const InteriorPlace& place, ArchStyle town, const TownPalette& palette) {
    const RoomStyle& style = room_style(building.room);
    const bool is_timber = building.room == RoomKind::inn && town == ArchStyle::timber;
    return {building, place, style, is_timber ? MaterialKind::planks : style.wall,
            room_palette(palette, building.accent, style.wall_color), extent(style.width, building.w),
            extent(style.depth, building.d)};
}

// --- The shell ---

void add_outer_wall(Room& room, Thing thing, Place x, Place y, BuildingCondition condition) {
    CartProp& wall = room.add(thing, x, y);
    wall.material = room.wall;
    wall.condition = condition;
    wall.arch_styled = true;
}

void add_walls(Room& room) {
    const float h = room.style.wall_height;
    add_outer_wall(room, {PropKind::wall, 2 * room.half_w - 0.6F, 0.72F, h, ROOM_WALL, SOLID}, 0.0F, back(0.45F),
                   room.condition());
    add_outer_wall(room, {PropKind::wall, 0.72F, 2 * room.half_h - 1.2F, h, ROOM_WALL, SOLID}, left(0.45F), -0.2F,
                   room.condition());
    // Low, or it would hide the room.
    add_outer_wall(room, {PropKind::wall, 0.55F, 1.45F * room.half_h, 0.95F, ROOM_WALL, SOLID}, right(0.35F), -0.8F,
                   BuildingCondition::intact);
}

constexpr RGB STAIR_DOOR{142, 212, 238};
constexpr Thing LANTERN{PropKind::lantern_post, 0.35F, 0.35F, 2.2F, {82, 74, 68}};

// With the door at their top or foot.
void add_stairs(Room& room, float depth, Place y, Place door_y, uint32_t other_floor) {
    CartProp& stairs = room.add({PropKind::stairs, 1.6F, depth, 2.2F, 9}, right(2.3F), y);
    stairs.material = room.wall == MaterialKind::stone ? MaterialKind::stone : MaterialKind::planks;
    CartProp& door = room.add({PropKind::doorway, 1.6F, 0.55F, 2.1F, 0}, right(2.3F), door_y);
    door.color = STAIR_DOOR;
    door.room = other_floor;
}

void add_upper_floor_way(Room& room) {
    add_stairs(room, 1.5F, back(2), back(3.35F), *room.place.below);
    room.add(LANTERN, left(1.5F), back(1.5F));
    room.start = room.at(right(4.2F), back(4.2F));
}

void add_ground_floor_way(Room& room) {
    room.add({PropKind::doorway, 1.8F, 0.6F, 2.2F, {238, 192, 86}}, -0.6F, front(0.9F)).room = room.place.index;
    if (room.place.upper) add_stairs(room, 1.7F, back(1.95F), back(3.3F), *room.place.upper);
    room.add(LANTERN, left(1.5F), back(1.5F));
    if (!room.place.upper) room.add(LANTERN, right(1.6F), back(1.5F));
    room.start = room.at(-0.6F, front(2.45F));
}

// --- What is in it ---

void add_partition(Room& room, const Partition& partition) {
    partition_wall(room.props, {partition.x, back(0.8F).in(room.half_h), front(partition.front).in(room.half_h),
                                partition.opening, partition.h, partition.material,
                                partition.paint.in(room.palette), room.condition()});
}

void furnish(Room& room) {
    uint32_t count = 0;
    const auto& partition = room.style.partition;
    for (const Furniture& piece : room.style.furniture) {
        if (partition && partition->after == count++) add_partition(room, *partition);
        room.add(piece.thing, piece.x, piece.y).z = piece.z;
    }
}

void add_pot(Room& room, uint64_t seed) {
    const uint64_t start =
        (uint64_t{room.place.index} + 0x1A7E0000) * 0xBF58476D1CE4E5B9 ^ seed ^ 0x9E3779B97F4A7C15;
    Random random = stream(start, room.building.name);
    if (random.unit() < 0.7F) {
        room.add({PropKind::pot, 0.55F, 0.55F, 0.7F, {186, 102, 74}}, left(1.6F), front(2));
    }
}

CartEntity keeper_entity(const Room& room, const Keeper& keeper) {
    const Vec2 at = room.at(keeper.x, keeper.y);
    const RGB color = keeper.paint.in(room.palette);
    CartEntity entity;
    entity.name = keeper.name;
    entity.say = keeper.greeting;
    entity.role = EntityRole::npc;
    entity.look = EntityLook::figure;
    entity.size = 0.85F;
    entity.positions = {{at.x, at.y, 0}};
    entity.palette = cart::PEOPLE_PALETTE;
    entity.color = entity.palette.shirt = entity.outfit.accent = color;
    return entity;
}

CartEntity gift_entity(const Room& room, const Gift& gift) {
    const Vec2 at = room.at(gift.x, gift.y);
    CartEntity entity;
    entity.name = gift.name;
    entity.role = EntityRole::pickup;
    entity.look = gift.look;
    entity.variant = gift.variant;
    entity.points = 10;
    entity.is_gift = true;
    entity.positions = {{at.x, at.y, 0}};
    entity.color = gift.color;
    return entity;
}

std::vector<CartEntity> room_entities(const Room& room) {
    std::vector<CartEntity> entities;
    const RoomKind kind = room.building.room;
    if (const Keeper* keeper = room_keeper(kind, room.place.below.has_value())) {
        entities.push_back(keeper_entity(room, *keeper));
    }
    entities.push_back(gift_entity(room, room_gift(kind)));
    return entities;
}

// --- The cart ---

// The outer cart's settings, without what lies outside. Fresh lists, as a cleared one would keep its memory.
CartRecord without_outside(const CartRecord& cart) {
    CartRecord record = cart;
    record.paths = std::vector<PathRibbon>();
    record.slabs = std::vector<PavedSlab>();
    record.waters = std::vector<WaterRibbon>();
    record.levels = std::vector<CartRecord>();
    record.interiors = std::vector<CartRecord>();
    record.terrain = CartTerrain();
    record.decor_count = 0;
    record.tactics.reset(); // a room has no board: nothing would play the turns
    return record;
}

void set_style(CartRecord& record, const Room& room) {
    const RoomStyle& style = room.style;
    CartArena& arena = record.arena;
    arena.half_w = room.half_w;
    arena.half_h = room.half_h;
    arena.round = false;
    arena.ground = style.ground;
    arena.base = style.ground_base;
    arena.accent = style.ground_accent;
    arena.edge = style.backdrop;
    record.weather = style.air;
    record.weather_amount = style.air_amount;
}

} // namespace

CartRecord build_interior(const BuildingRecord& building, const InteriorPlace& place, uint64_t seed, ArchStyle style,
                          const TownPalette& palette, const CartRecord& cart) {
    Room room = measure(building, place, style, palette);
    add_walls(room);
    place.below ? add_upper_floor_way(room) : add_ground_floor_way(room);
    furnish(room);
    add_pot(room, seed);

    CartRecord record = without_outside(cart);
    record.id = text::format("{}-room-{}", cart.id, place.index);
    record.title = place.below ? room.style.upper_title : room.style.title;
    set_style(record, room);
    record.player.x = room.start.x;
    record.player.y = room.start.y;
    record.entities = room_entities(room);
    nav::ensure_reachable(record, {}, record.entities, room.start, room.props);
    record.props = std::move(room.props);
    return record;
}

} // namespace arch

// How each kind of room is built and furnished, and who keeps it.
#pragma once

#include "engine/arch/thing.h"
#include "engine/record/world_plan.h"

#include <string_view>

namespace arch {

// A coordinate in a room of any size: from its middle, or from the wall at either end.
struct Place {
    int8_t end = 0; // -1 the left or back wall, 1 the right or front one
    float distance = 0;

    constexpr Place(float from_middle = 0) : distance(from_middle) {}
    constexpr Place(int8_t end, float distance) : end(end), distance(distance) {}
    constexpr float in(float half) const { return static_cast<float>(end) * half + distance; }
};
constexpr Place left(float distance) { return {-1, distance}; }
constexpr Place right(float distance) { return {1, -distance}; }
constexpr Place back(float distance) { return {-1, distance}; }
constexpr Place front(float distance) { return {1, -distance}; }

// Colours that a room adds to the town's palette.
inline constexpr int ACCENT = 16;    // the building's
inline constexpr int ROOM_WALL = 17;
using RoomPalette = std::array<RGB, 18>;

struct Furniture {
    Thing thing;
    Place x;
    Place y;
    float z = 0;
};

// A wall across the room with an opening.
struct Partition {
    float x = 0;
    float front = 0;   // where it ends: the distance from the front wall
    float opening = 0; // its middle
    float h = 0;
    Paint paint;
    MaterialKind material = MaterialKind::plaster;
    uint32_t after = 0; // how many pieces of furniture are put up before it
};

// Half the room along one axis: the building's size times the factor, within bounds.
struct RoomExtent {
    float factor = 0;
    float least = 0;
    float most = 0;
};

struct RoomStyle {
    std::string_view title;
    std::string_view upper_title;
    RoomExtent depth;
    RoomExtent width;
    float wall_height = 2.85F;

    RGB wall_color;
    MaterialKind wall = MaterialKind::plaster;
    GroundKind ground = GroundKind::wood;
    RGB ground_base;
    RGB ground_accent;
    RGB backdrop;
    WeatherKind air = WeatherKind::clear; // embers, fireflies or mist
    float air_amount = 0;

    std::optional<Partition> partition;
    std::span<const Furniture> furniture;
};

struct Keeper {
    std::string_view name;
    std::string_view greeting;
    Place x;
    Place y;
    Paint paint;
};

struct Gift {
    std::string_view name;
    Place x;
    Place y;
    EntityLook look = EntityLook::gem;
    uint8_t variant = 0;
    RGB color;
};

const RoomStyle& room_style(RoomKind kind);
const Gift& room_gift(RoomKind kind);
// None in rooms that nobody keeps.
const Keeper* room_keeper(RoomKind kind, bool upper_floor);

} // namespace arch

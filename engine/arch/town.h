// Builds the town of a cart's world plan: the same plan and cart always give the same town.
// The passes run in the order in which they stand here, and share the types above them.
#pragma once

#include "engine/arch/spatial.h"
#include "engine/record/record.h"

class JsonValue;

// What the cart reader adds to the cart.
struct TownResult {
    std::vector<CartProp> props;
    std::vector<PathRibbon> paths;
    std::vector<PavedSlab> slabs;
    std::vector<WaterRibbon> waters;
    std::vector<CartRecord> interiors; // a doorway's `room` counts these from 0
    Vec2 start;                        // of the player
};

// 0 to 3 walls, 4 to 6 roofs, 7 masonry, 8 leaves, 9 boards, 10 to 12 accents, 13 water, 14 paving, 15 pines.
using TownPalette = std::array<RGB, 16>;

// A building that can be entered.
struct BuildingRecord {
    std::string name;
    float w = 0; // of its main block
    float d = 0;
    Condition condition = Condition::intact;
    RoomKind room = RoomKind::inn;
    uint8_t floors = 1;
    RGB wall;
    RGB accent;
};

enum class AnchorKind : uint8_t { Entrance, Window, WallCorner, Gate, Mooring, TowerBase, Ruin };

// A place to be furnished. Its name seeds the choice of furniture.
struct DecorAnchor {
    std::string name;
    Vec2 at;
    Vec2 direction; // away from the wall
    Condition condition = Condition::intact;
    AnchorKind kind = AnchorKind::Entrance;
    BuildingPurpose purpose = BuildingPurpose::house;
};

// One bay of a courtyard's edge.
enum class FacadeTile : uint8_t { Corner, Wall, Arch, WallAlt, Pier, Door, Gap };

namespace arch {

// The plan of a cart's "world" object, complete whatever it holds; none for any other value. The arena's half extents
// bound it.
std::optional<WorldPlan> read_world_plan(const JsonValue& world, float half_w, float half_h);

// The cart has been read but for its town. Its props, entities and the player's start are places to keep clear, and
// the record is the pattern of the interiors.
TownResult build_town(const WorldPlan& plan, const CartRecord& cart);

// Where an interior stands among the town's; the others are counted the same way.
struct InteriorPlace {
    uint32_t index = 0;
    std::optional<uint32_t> upper; // the floor above, if it has one
    std::optional<uint32_t> below; // set on an upper floor
};
CartRecord build_interior(const BuildingRecord& building, const InteriorPlace& place, uint64_t seed, ArchStyle style,
                          const TownPalette& palette, const CartRecord& cart);

} // namespace arch

namespace wfc {

// Bays of a courtyard's edge, with the door at index `door`. Style: 0 colonnade, 1 plain, 2 ruined.
std::vector<FacadeTile> solve_facade_row(uint32_t cells, uint8_t style, uint32_t door, uint64_t seed);
std::vector<FacadeTile> facade_pattern(uint32_t cells, uint8_t style, uint32_t door);

} // namespace wfc

namespace decor {

void layout(const WorldPlan& plan, const CartRecord& cart, const TownPalette& palette,
            const std::vector<DecorAnchor>& anchors, const std::vector<PathRibbon>& routes,
            const spatial::ObstacleSet& obstacles, std::vector<CartProp>& props, spatial::SpatialIndex& index);

} // namespace decor

namespace nav {

// Clears the way from the start to every goal, and to foes where the cart asks to defeat them or for their points. Only the
// generated props change; of the cart it reads the arena, the terrain, the water, the kind of goal and the player's action.
// Gives the start back, or the nearest free place when the town stands on it.
Vec2 ensure_reachable(const CartRecord& cart, std::span<const CartProp> own_props,
                      std::span<const CartEntity> entities, Vec2 start, std::vector<CartProp>& generated);

} // namespace nav

// Turns a world plan into things on the ground: terrain and water, enclosures and districts, buildings, walls and
// courtyards, forests. Each thing looks for free ground and then takes it, so that later ones keep away.
#pragma once

#include "engine/arch/town.h"
#include "engine/base/random.h"

#include <string_view>

// One block of a building: its main block or a wing.
struct BuildingMass {
    std::string name;
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 0;
    float d = 0;
    std::optional<float> door; // how far along the front, when it was set toward a path
    std::optional<RGB> awning;
    bool tower = false;
    bool facing_east = false; // else the front faces south
    bool south_blocked = false;
    bool east_blocked = false;
    bool gable_along_y = false;
    bool balcony = false;
    bool ivy = false;
    bool supports = false;
    bool landmark = false;
    std::optional<Vec2> doorway; // of the main block of an enterable building
    Condition condition = Condition::intact;
    RoofShape roof = RoofShape::gable;
    MaterialKind material = MaterialKind::plaster;
    RoomKind room = RoomKind::inn;
    BuildingPurpose purpose = BuildingPurpose::house;
    uint8_t floors = 1;
    RGB wall_color;
    RGB roof_color;
};

namespace arch {

inline constexpr float STOREY = 3.3F;

// A place where a building can be entered.
struct Entrance {
    Vec2 at;
    BuildingRecord building;
    std::optional<RGB> accent; // else one of the palette
};

// The town while it is being built.
struct Site {
    const WorldPlan& plan;
    const TownPalette& palette;
    const std::vector<CartProp>& cart_props;
    const spatial::ObstacleSet& obstacles;
    float half_w = 0; // of the arena
    float half_h = 0;
    bool round = false;

    // Still to be built: the plan's own and what enclosures and districts add.
    std::vector<PlanBuilding> buildings = plan.buildings;
    std::vector<TownWall> walls = plan.walls;
    std::vector<Entrance> entrances{}; // of mines, windmills and lodges: houses have theirs first

    // Built
    spatial::SpatialIndex index{};
    std::vector<BuildingMass> masses{};
    std::vector<CartProp> props{};
    std::vector<PathRibbon> paths{};
    std::vector<PavedSlab> slabs{};
    std::vector<WaterRibbon> waters{};
    std::vector<DecorAnchor> anchors{};
    std::vector<BuildingRecord> records{};

    // No obstacle within r, and the square with half side q is free.
    bool is_clear(float x, float y, float r, float q) const {
        return !obstacles.blocks_disc(x, y, r) && !index.overlaps(x, y, q, q);
    }
    Random stream(uint64_t rule, std::string_view id) const;
};

Site realise_plan(const WorldPlan& plan, const TownPalette& palette, const std::vector<CartProp>& cart_props,
                  const spatial::ObstacleSet& obstacles, float half_w, float half_h, bool round = false);

// Its steps, in their order.
void build_mountains(Site& site);
void build_hills_and_fields(Site& site);
void build_paths(Site& site);
void build_waterways(Site& site);
void plan_enclosures(Site& site);
void plan_districts(Site& site);
void build_buildings(Site& site);
void build_walls(Site& site);
void build_courtyards(Site& site);
void plant_forests(Site& site);

// --- Shared by the steps ---

constexpr RGB hex(uint32_t rrggbb) {
    return {static_cast<uint8_t>(rrggbb >> 16), static_cast<uint8_t>(rrggbb >> 8), static_cast<uint8_t>(rrggbb)};
}

struct Size {
    float w = 1;
    float d = 1;
    float h = 1;
};

// What a prop of the town has unless its rule says otherwise.
CartProp town_prop(PropKind kind, float x, float y, Size size, RGB color);
CartProp solid_prop(PropKind kind, float x, float y, Size size, RGB color);

BuildingCondition prop_condition(Condition condition);

// Where two segments cross, as fractions of each; none when they are parallel.
struct Crossing {
    float first = 0;
    float second = 0;
};
std::optional<Crossing> cross_segments(Vec2 a, Vec2 b, Vec2 c, Vec2 d);

// Calls visit(path, a, b) for each segment of the plan's paths.
template <class Visit>
void for_each_path_segment(const WorldPlan& plan, Visit visit) {
    for (const TownPath& path : plan.paths) {
        for (size_t i = 1; i < path.points.size(); ++i) visit(path, path.points[i - 1], path.points[i]);
    }
}

// Puts one bay of a courtyard's edge around (x, y), `length` long.
void place_wall_feature(Site& site, FacadeTile tile, bool along_x, Condition condition, float x, float y, float length,
                        const std::string& name);

// The middle of a building's wing.
Vec2 wing_center(const PlanBuilding& building, const Wing& wing);

// Whether a box around (x, y) meets a wing of a building that is still to be built.
bool stands_in_wing(const Site& site, float x, float y, float w, float d);

// Where a doorway stands for a door at a fraction of the front.
Vec2 doorway_at(const BuildingMass& mass, float fraction);

// The room behind the doors of a building, unless its plan names another.
RoomKind usual_room(BuildingPurpose purpose);

// Puts a mass up, with what belongs to it.
void emit_mass(Site& site, const BuildingMass& mass);
// Adds the doorway and the building behind it; only a few buildings of a town get one.
void add_doorway(Site& site, const Entrance& entrance);

} // namespace arch

// From planned buildings to their masses: looks that the plan leaves open, wings, and doors toward the paths.
#include "engine/arch/grammar.h"
#include "engine/base/text.h"

#include <cmath>
#include <limits>

namespace arch {

namespace {

// --- Purposes that are things of their own ---

// Takes the ground, puts the thing there and marks its entrance.
void build_special(Site& site, const PlanBuilding& building, CartProp prop, float entrance) {
    prop.solid = true;
    site.index.insert(prop.x, prop.y, 0.48F * prop.w, 0.48F * prop.d, BoxTag::Building);
    site.anchors.push_back({building.id + "_ent", {prop.x, prop.y + entrance * prop.d}, {0, 1}, building.condition,
                            AnchorKind::Entrance, building.purpose});
    site.props.push_back(prop);
    if (!building.enterable) return;
    const RoomKind room = building.room.value_or(usual_room(building.purpose));
    site.entrances.push_back({{prop.x, prop.y + prop.d / 2 + 0.6F},
                              {building.id, prop.w, prop.d, building.condition, room, building.floors, prop.color, {}},
                              building.awning});
}

void build_mine(Site& site, const PlanBuilding& mine) {
    CartProp prop = town_prop(PropKind::mine, mine.x, mine.y,
                              {std::fmax(3.6F, mine.w), std::fmax(3.0F, mine.d), 3.1F},
                              mine.color.value_or(hex(0x7C766E)));
    prop.z = mine.z;
    build_special(site, mine, prop, 0.52F);
}

void build_windmill(Site& site, const PlanBuilding& mill) {
    CartProp prop = town_prop(PropKind::windmill, mill.x, mill.y,
                              {std::fmax(3.0F, mill.w), std::fmax(3.0F, mill.d), 5.2F},
                              mill.color.value_or(site.palette[0]));
    prop.z = mill.z;
    prop.roof_color = mill.roof_color.value_or(site.palette[4]);
    build_special(site, mill, prop, 0.52F);
}

// Tents around a fire.
void build_lodge(Site& site, const PlanBuilding& lodge) {
    const auto& obstacles = site.obstacles;
    const Size size{std::fmax(2.6F, lodge.w), std::fmax(2.2F, lodge.d), 2.1F};
    build_special(site, lodge, town_prop(PropKind::tent, lodge.x, lodge.y, size, lodge.color.value_or(hex(0xC4AE86))),
                  0.55F);
    const float tent_x = lodge.x + 2.8F;
    const float tent_y = lodge.y - 0.8F;
    if (!obstacles.blocks_box(tent_x, tent_y, 1.3F, 1.1F)) {
        site.index.insert(tent_x, tent_y, 1, 0.9F, BoxTag::Building);
        site.props.push_back(solid_prop(PropKind::tent, tent_x, tent_y, {2, 1.8F, 1.65F}, hex(0x9C8A6C)));
    }
    const float fire_x = lodge.x + 0.6F;
    const float fire_y = lodge.y + lodge.d / 2 + 1.5F;
    if (!obstacles.blocks_box(fire_x, fire_y, 0.9F, 0.9F)) {
        site.index.insert(fire_x, fire_y, 0.55F, 0.55F, BoxTag::Thing);
        site.props.push_back(
            solid_prop(PropKind::firewood, fire_x, fire_y, {0.85F, 0.85F, 0.55F}, hex(0x7A5230)));
        CartProp smoke = town_prop(PropKind::smoke, fire_x, fire_y, {0.55F, 0.55F, 0.85F}, hex(0xE0DAD0));
        smoke.z = 0.65F;
        site.props.push_back(smoke);
    }
}

// --- The looks of an ordinary building. What the plan gives is not drawn. ---

RGB wall_color(const Site& site, BuildingPurpose purpose, Random& random) {
    switch (purpose) {
    case BuildingPurpose::tower:
    case BuildingPurpose::manor:
    case BuildingPurpose::bathhouse: return site.palette[7];
    case BuildingPurpose::forge: return hex(0x9C948A);
    case BuildingPurpose::teahouse: return hex(0xE0C6BA);
    default: return site.palette[random.below(4)];
    }
}

RGB roof_color(const Site& site, BuildingPurpose purpose, Random& random) {
    switch (purpose) {
    case BuildingPurpose::cottage: return hex(0xBA985C);
    case BuildingPurpose::teahouse: return hex(0xA4363E);
    case BuildingPurpose::manor: return hex(0x606676);
    case BuildingPurpose::bathhouse: return hex(0x769098);
    default: return site.palette[4 + random.below(3)];
    }
}

RoofShape roof_shape(ArchStyle style, BuildingPurpose purpose, Random& random) {
    if (purpose == BuildingPurpose::tower) {
        return style == ArchStyle::harbor || style == ArchStyle::sandstone ? RoofShape::dome : RoofShape::cone;
    }
    if (purpose == BuildingPurpose::bathhouse) return RoofShape::dome;
    switch (style) {
    case ArchStyle::alpine:
    case ArchStyle::sandstone:
    case ArchStyle::mohalla:
    case ArchStyle::urban: return RoofShape::flat;
    case ArchStyle::kyoto: return random.unit() < 0.6F ? RoofShape::hip : RoofShape::gable;
    default: break;
    }
    if (purpose == BuildingPurpose::manor) return RoofShape::hip;
    if (purpose == BuildingPurpose::cottage) return RoofShape::gable;
    constexpr std::array ROOFS{RoofShape::gable, RoofShape::hip, RoofShape::gable, RoofShape::vault};
    return ROOFS[random.below(4)];
}

MaterialKind wall_material(ArchStyle style, BuildingPurpose purpose, Random& random) {
    switch (purpose) {
    case BuildingPurpose::tower:
    case BuildingPurpose::manor:
    case BuildingPurpose::forge:
    case BuildingPurpose::bathhouse:
    case BuildingPurpose::gatehouse: return MaterialKind::stone;
    case BuildingPurpose::mill:
    case BuildingPurpose::boathouse: return MaterialKind::planks;
    default: break;
    }
    if (style == ArchStyle::timber) return MaterialKind::planks;
    constexpr std::array URBAN{MaterialKind::plaster, MaterialKind::brick, MaterialKind::stone};
    constexpr std::array OTHERS{MaterialKind::plaster, MaterialKind::stone, MaterialKind::brick};
    const uint32_t pick = random.below(3);
    return style == ArchStyle::urban ? URBAN[pick] : OTHERS[pick];
}

std::optional<RGB> awning_color(const Site& site, BuildingPurpose purpose, Random& random) {
    switch (purpose) {
    case BuildingPurpose::teahouse: return hex(0xC03640);
    case BuildingPurpose::shop:
    case BuildingPurpose::inn:
    case BuildingPurpose::boathouse: return site.palette[4 + random.below(3)];
    default: return std::nullopt;
    }
}

bool has_balcony(const PlanBuilding& building) {
    if (building.condition == Condition::ruined) return false;
    if (building.floors < 2) return building.purpose == BuildingPurpose::teahouse;
    return building.purpose != BuildingPurpose::tower && building.purpose != BuildingPurpose::cottage;
}

BuildingMass main_block(const Site& site, const PlanBuilding& building, Random& random) {
    const ArchStyle style = site.plan.style;
    const BuildingPurpose purpose = building.purpose;
    BuildingMass mass;
    mass.name = building.id;
    mass.x = building.x;
    mass.y = building.y;
    mass.z = building.z;
    mass.w = building.w;
    mass.d = building.d;
    mass.tower = purpose == BuildingPurpose::tower;
    mass.landmark = building.landmark;
    mass.condition = building.condition;
    mass.room = building.room.value_or(usual_room(purpose));
    mass.purpose = purpose;
    mass.floors = building.floors;
    mass.wall_color = building.color ? *building.color : wall_color(site, purpose, random);
    mass.roof_color = building.roof_color ? *building.roof_color : roof_color(site, purpose, random);
    mass.roof = building.roof ? *building.roof : roof_shape(style, purpose, random);
    mass.material = building.material ? *building.material : wall_material(style, purpose, random);
    mass.awning = building.awning ? building.awning : awning_color(site, purpose, random);
    mass.facing_east =
        building.facing.value_or(building.x < -0.45F * site.half_w && building.y > -0.55F * site.half_h);
    mass.gable_along_y = mass.facing_east && building.d > 1.1F * building.w;
    mass.balcony = building.balcony.value_or(has_balcony(building));
    mass.ivy = building.condition == Condition::overgrown || random.unit() < 0.22F;
    mass.supports = building.z > 0.15F;
    return mass;
}

// --- Wings ---

enum class WingSide : uint8_t { east, west, south, north };

// A keyword has '_' for '-': "-x" arrives as "_x".
WingSide wing_side(std::string_view word) {
    if (word == "west" || word == "left" || word == "_x") return WingSide::west;
    if (word == "south" || word == "front" || word == "+y") return WingSide::south;
    if (word == "north" || word == "back" || word == "_y") return WingSide::north;
    return WingSide::east;
}

BuildingMass wing_mass(const BuildingMass& block, const Wing& wing, Vec2 center, size_t number, Random& random) {
    const WingSide side = wing_side(wing.side);
    const bool behind_or_before = side == WingSide::south || side == WingSide::north;
    BuildingMass mass = block;
    mass.name = text::format("{}_w{}", block.name, number);
    mass.x = center.x;
    mass.y = center.y;
    mass.w = wing.w;
    mass.d = wing.d;
    mass.floors = wing.floors;
    mass.condition = wing.condition.value_or(block.condition);
    mass.roof = wing.roof.value_or(block.roof == RoofShape::gable ? RoofShape::hip : block.roof);
    mass.awning.reset();
    mass.landmark = false;
    mass.gable_along_y = behind_or_before;
    mass.facing_east = behind_or_before && block.facing_east;
    mass.balcony = wing.floors >= 2 && random.unit() < 0.5F;
    return mass;
}

// --- Where masses touch ---

struct Joint {
    Vec2 at;
    float h = 0;
    MaterialKind material = MaterialKind::plaster;
    RGB color;
};

// Whether the spans, given by centre and size, share more than a corner.
bool run_together(float a, float a_size, float b, float b_size) {
    constexpr float SLACK = 0.35F;
    const float shared = std::fmin(a + a_size / 2, b + b_size / 2) - std::fmax(a - a_size / 2, b - b_size / 2);
    return shared + SLACK > 0.8F;
}

// Marks the fronts that stand against another mass.
std::vector<Joint> find_joints(std::vector<BuildingMass>& masses) {
    constexpr float TOUCHING = 0.35F;
    std::vector<Joint> joints;
    for (size_t i = 0; i < masses.size(); ++i) {
        BuildingMass& a = masses[i];
        for (size_t j = 0; j < masses.size(); ++j) {
            const BuildingMass& b = masses[j];
            if (i == j || a.tower || b.tower) continue;
            const float south = a.y + a.d / 2;
            const float east = a.x + a.w / 2;
            const float h = static_cast<float>(std::min(a.floors, b.floors)) * STOREY;
            if (std::fabs(b.y - b.d / 2 - south) <= TOUCHING && run_together(a.x, a.w, b.x, b.w)) {
                a.south_blocked = true;
                if (i < j) joints.push_back({{std::fmin(east, b.x + b.w / 2), south}, h, a.material, a.wall_color});
            }
            if (std::fabs(b.x - b.w / 2 - east) <= TOUCHING && run_together(a.y, a.d, b.y, b.d)) {
                a.east_blocked = true;
                if (i < j) joints.push_back({{east, std::fmin(south, b.y + b.d / 2)}, h, a.material, a.wall_color});
            }
        }
    }
    return joints;
}

// --- Doors ---

// The place on a path that a front looks at.
struct Served {
    float distance = std::numeric_limits<float>::max();
    float along = 0; // its coordinate along the front

    explicit operator bool() const { return distance <= 3.6F; }
    void offer(Vec2 probe, Vec2 nearest, float place, float center, float size) {
        const float apart = spatial::distance(nearest, probe);
        if (std::fabs(place - center) > 0.45F * size || !(apart < distance)) return;
        distance = apart;
        along = place;
    }
};

void turn_to_path(const WorldPlan& plan, BuildingMass& mass) {
    const Vec2 south_probe{mass.x, mass.y + mass.d / 2 + 0.7F};
    const Vec2 east_probe{mass.x + mass.w / 2 + 0.7F, mass.y};
    Served south;
    Served east;
    for_each_path_segment(plan, [&](const TownPath&, Vec2 a, Vec2 b) {
        const Vec2 before = nearest_on_segment(south_probe, a, b);
        south.offer(south_probe, before, before.x, mass.x, mass.w);
        const Vec2 beside = nearest_on_segment(east_probe, a, b);
        east.offer(east_probe, beside, beside.y, mass.y, mass.d);
    });
    const bool prefers_east = east && (!south || east.distance < south.distance - 0.4F);
    if (prefers_east && !mass.east_blocked) {
        mass.facing_east = true;
        mass.door = num::clamp((east.along - (mass.y - mass.d / 2)) / mass.d, 0.22F, 0.78F);
    } else if (south && !mass.south_blocked) {
        mass.facing_east = false;
        mass.door = num::clamp((south.along - (mass.x - mass.w / 2)) / mass.w, 0.22F, 0.78F);
    }
}

// Whether somebody can stand there: outside every mass, the water and the arena's edge.
bool is_open(const Site& site, Vec2 at) {
    constexpr float BODY = 0.36F;
    if (std::fabs(at.x) > site.half_w - BODY || std::fabs(at.y) > site.half_h - BODY) return false;
    return !site.index.overlaps(at.x, at.y, BODY, BODY) &&
           std::ranges::none_of(site.masses, [&](const BuildingMass& mass) {
               return std::fabs(at.x - mass.x) < mass.w / 2 + BODY && std::fabs(at.y - mass.y) < mass.d / 2 + BODY;
           });
}

// Looks for an open place before the front, at both visible sides of the mass.
std::optional<Vec2> find_doorway(const Site& site, BuildingMass& mass) {
    const auto opens = [&] {
        const bool blocked = mass.facing_east ? mass.east_blocked : mass.south_blocked;
        return !blocked && is_open(site, doorway_at(mass, mass.door.value_or(0.5F)));
    };
    if (opens()) return doorway_at(mass, mass.door.value_or(0.5F));
    const bool facing_east = mass.facing_east;
    const std::optional<float> door = mass.door;
    for (const float fraction : {0.5F, 0.78F, 0.22F}) {
        if (mass.tower && fraction != 0.5F) break; // a round wall
        for (const bool turned : {true, false}) {
            mass.facing_east = facing_east != turned;
            mass.door.reset();
            if (fraction != 0.5F) mass.door = fraction;
            if (opens()) return doorway_at(mass, fraction);
        }
    }
    mass.facing_east = facing_east;
    mass.door = door;
    return std::nullopt;
}

// The doorway lies before the main block, or before the first wing that has room for it.
void open_building(const Site& site, std::span<BuildingMass> masses) {
    BuildingMass& block = masses.front();
    for (BuildingMass& mass : masses) {
        block.doorway = find_doorway(site, mass);
        if (block.doorway) return;
    }
    block.doorway = doorway_at(block, block.door.value_or(0.5F));
}

} // namespace

Vec2 wing_center(const PlanBuilding& building, const Wing& wing) {
    constexpr float OVERLAP = 0.08F;
    const auto& [x, y, w, d] = std::array{building.x, building.y, building.w, building.d};
    switch (wing_side(wing.side)) {
    case WingSide::west: return {x - (w + wing.w) / 2 + OVERLAP, y - (d - wing.d) / 2};
    case WingSide::south: return {x - (w - wing.w) / 2, y + (d + wing.d) / 2 - OVERLAP};
    case WingSide::north: return {x + (w - wing.w) / 2, y - (d + wing.d) / 2 + OVERLAP};
    case WingSide::east: break;
    }
    return {x + (w + wing.w) / 2 - OVERLAP, y - (d - wing.d) / 2};
}

bool stands_in_wing(const Site& site, float x, float y, float w, float d) {
    return std::ranges::any_of(site.buildings, [&](const PlanBuilding& building) {
        return std::ranges::any_of(building.wings, [&](const Wing& wing) {
            const Vec2 center = wing_center(building, wing);
            return std::fabs(center.x - x) < (wing.w + w) / 2 && std::fabs(center.y - y) < (wing.d + d) / 2;
        });
    });
}

void build_buildings(Site& site) {
    struct Entered {
        size_t first = 0; // its main block and its wings
        size_t count = 0;
    };
    std::vector<Entered> entered;
    for (const PlanBuilding& building : site.buildings) {
        switch (building.purpose) {
        case BuildingPurpose::mine: build_mine(site, building); continue;
        case BuildingPurpose::windmill: build_windmill(site, building); continue;
        case BuildingPurpose::lodge: build_lodge(site, building); continue;
        default: break;
        }
        Random random = site.stream(0x9495BBF84DD799AC, building.id);
        const BuildingMass block = main_block(site, building, random);
        if (building.enterable) entered.push_back({site.masses.size(), 1 + building.wings.size()});
        site.masses.push_back(block);
        for (size_t i = 0; i < building.wings.size(); ++i) {
            const Wing& wing = building.wings[i];
            site.masses.push_back(wing_mass(block, wing, wing_center(building, wing), i, random));
        }
    }
    const std::vector<Joint> joints = find_joints(site.masses);
    for (BuildingMass& mass : site.masses) {
        if (!mass.tower) turn_to_path(site.plan, mass);
    }
    for (const auto& [first, count] : entered) open_building(site, std::span(site.masses).subspan(first, count));
    for (const BuildingMass& mass : site.masses) emit_mass(site, mass);
    for (const Entrance& entrance : site.entrances) add_doorway(site, entrance);
    for (const Joint& joint : joints) {
        CartProp pillar = town_prop(PropKind::pillar, joint.at.x, joint.at.y,
                                    {0.55F, 0.55F, std::fmin(joint.h, 6.6F)}, joint.color);
        pillar.material = joint.material;
        site.props.push_back(pillar);
    }
}

} // namespace arch

// Walls with gates where paths cross them, and courtyards.
#include "engine/arch/grammar.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cmath>

namespace arch {

namespace {

constexpr float STAIR = 1.6F; // of a slanted wall

float dot(Vec2 a, Vec2 b) { return a.x * b.x + a.y * b.y; }
bool runs_along_x(Vec2 way) { return std::fabs(way.x) >= std::fabs(way.y); }

struct WallLook {
    RGB color;
    MaterialKind material = MaterialKind::stone;
};

CartProp wall_prop(const TownWall& wall, const WallLook& look, CartProp prop) {
    prop.color = look.color;
    prop.material = look.material;
    prop.condition = prop_condition(wall.condition);
    return prop;
}

CartProp wall_pillar(const WallLook& look, Vec2 at, float width, float h) {
    CartProp prop = town_prop(PropKind::pillar, at.x, at.y, {width, width, h}, look.color);
    prop.material = look.material;
    return prop;
}

// How far the building at an end of the wall reaches toward it; nothing when none stands there.
struct EndBuilding {
    Vec2 center;
    float reach = 0;
};
std::optional<EndBuilding> building_at(const Site& site, Vec2 end) {
    for (const BuildingMass& mass : site.masses) {
        const float half = std::fmax(mass.w, mass.d) / 2;
        if (std::hypot(mass.x - end.x, mass.y - end.y) > half + 1.2F) continue;
        return EndBuilding{{mass.x, mass.y}, 0.88F * half};
    }
    return std::nullopt;
}

struct Gate {
    float at = 0;   // both as fractions of the segment
    float half = 0;
    bool path_along_x = false;
};

// Where paths and bridges lead through the wall.
std::vector<Gate> find_gates(const Site& site, Vec2 a, Vec2 b, float length) {
    std::vector<Gate> gates;
    const auto inside = [](float t) { return t >= -0.0001F && t <= 1.0001F; };
    const auto let_through = [&](float width, Vec2 from, Vec2 to) {
        const auto crossing = cross_segments(a, b, from, to);
        if (!crossing || !inside(crossing->first) || !inside(crossing->second)) return;
        const Gate gate{num::clamp(crossing->first, 0.0F, 1.0F),
                        std::fmin(0.45F, (width * 0.5F + 0.65F) / length), runs_along_x(to - from)};
        const bool taken = std::ranges::any_of(
            gates, [&](const Gate& other) { return std::fabs(other.at - gate.at) < 1.8F * gate.half; });
        if (!taken) gates.push_back(gate);
    };
    for (const CartProp& bridge : site.props) {
        if (bridge.kind != PropKind::bridge) continue;
        const float landing = 1 + STAIR;
        const Vec2 half = bridge.w > bridge.d ? Vec2{bridge.w / 2 + landing, 0} : Vec2{0, bridge.d / 2 + landing};
        let_through(std::fmin(bridge.w, bridge.d), Vec2{bridge.x, bridge.y} - half, Vec2{bridge.x, bridge.y} + half);
    }
    for_each_path_segment(site.plan, [&](const TownPath& path, Vec2 from, Vec2 to) {
        let_through(path.width, from, to);
    });
    std::ranges::stable_sort(gates, {}, &Gate::at);
    return gates;
}

void build_piece(Site& site, const TownWall& wall, const WallLook& look, Vec2 a, Vec2 b) {
    const Vec2 center = mix(a, b, 0.5F);
    const float w = std::fmax(std::fabs(b.x - a.x), wall.thickness);
    const float d = std::fmax(std::fabs(b.y - a.y), wall.thickness);
    site.index.insert(center.x, center.y, w / 2, d / 2, BoxTag::Wall);
    CartProp prop = wall_prop(wall, look, solid_prop(PropKind::wall, center.x, center.y, {w, d, wall.h}, {}));
    prop.battlements = wall.battlements;
    site.props.push_back(prop);
}

// A piece is a box along x or y; a slanted one would be a block as large as the ground between its ends.
bool is_slanted(const TownWall& wall, Vec2 way) {
    return std::fmin(std::fabs(way.x), std::fabs(way.y)) > wall.thickness;
}

// From a to b along x and y in turn.
void build_staircase(Site& site, const TownWall& wall, const WallLook& look, Vec2 a, Vec2 b) {
    const Vec2 way = b - a;
    if (!is_slanted(wall, way)) return build_piece(site, wall, look, a, b);
    const bool along_x = runs_along_x(way);
    const int stairs = std::max(num::round_to_i32(std::fabs(along_x ? way.y : way.x) / STAIR), 1);
    const Vec2 part = way * (1 / static_cast<float>(stairs));
    const Vec2 run = along_x ? Vec2{part.x, 0} : Vec2{0, part.y};
    const Vec2 rise = part - run;
    const Vec2 corner = rise * (wall.thickness / 2 / length(rise)); // the runs end in the middle of the rises
    Vec2 at = a;
    for (int i = 0; i < stairs; ++i) {
        const Vec2 foot = at + run * (i == 0 ? 0.5F : 1.0F);
        build_piece(site, wall, look, at, foot);
        build_piece(site, wall, look, foot - corner, foot + rise + corner);
        at = foot + rise;
    }
    build_piece(site, wall, look, at, b);
}

void build_gate(Site& site, const TownWall& wall, const WallLook& look, Vec2 at, bool along_x, float opening,
                const std::string& name) {
    const float length = num::clamp(opening, 2.2F, 3.6F);
    const float w = along_x ? length : wall.thickness;
    const float d = along_x ? wall.thickness : length;
    site.index.insert(at.x, at.y, w / 2, d / 2, BoxTag::Gate);
    const float h = num::clamp(wall.h, 2.0F, 3.2F);
    site.props.push_back(wall_prop(wall, look, town_prop(PropKind::arch, at.x, at.y, {w, d, h}, {})));
    // Beside the path and before the wall.
    const Vec2 out = along_x ? Vec2{0, 1} : Vec2{1, 0};
    const Vec2 axis = along_x ? Vec2{1, 0} : Vec2{0, 1};
    for (const float side : {-1.0F, 1.0F}) {
        site.anchors.push_back({name + (side < 0 ? "_l" : "_r"),
                                at + axis * (side * (opening / 2 + 0.35F)) + out * (wall.thickness / 2), out,
                                wall.condition, AnchorKind::Gate, BuildingPurpose::gatehouse});
    }
}

// The wall from a to b, open where paths cross it.
void build_stretch(Site& site, const TownWall& wall, const WallLook& look, Vec2 a, Vec2 b, const std::string& name) {
    const float size = length(b - a);
    const Vec2 along = (b - a) * (1 / size);
    const bool along_x = runs_along_x(b - a);
    const bool slanted = is_slanted(wall, b - a);
    const std::vector<Gate> gates = find_gates(site, a, b, size);
    const auto runs_on_x = [&](const Gate& gate) { return slanted ? !gate.path_along_x : along_x; };

    Vec2 done = a;
    const auto build_to = [&](Vec2 end) {
        if (dot(end - done, along) >= 0.75F) build_staircase(site, wall, look, done, end);
    };
    for (const Gate& gate : gates) {
        const Vec2 axis = !slanted ? along : runs_on_x(gate) ? Vec2{std::copysign(1.0F, along.x), 0}
                                                             : Vec2{0, std::copysign(1.0F, along.y)};
        const Vec2 half = axis * (gate.half * size);
        build_to(mix(a, b, gate.at) - half);
        done = mix(a, b, gate.at) + half;
    }
    build_to(b);
    for (size_t i = 0; i < gates.size(); ++i) {
        build_gate(site, wall, look, mix(a, b, gates[i].at), runs_on_x(gates[i]), size * 2 * gates[i].half,
                   text::format("{}{}", name, i));
    }
}

// Away from both segments that meet in a corner.
Vec2 out_of_corner(Vec2 before, Vec2 after) {
    const Vec2 out = before * (1 / length(before)) - after * (1 / length(after));
    if (length(out) > 0.1F) return out * (1 / length(out));
    return runs_along_x(after) ? Vec2{0, 1} : Vec2{1, 0};
}

bool is_on_path(const WorldPlan& plan, Vec2 at, float reach) {
    return std::ranges::any_of(plan.paths, [&](const TownPath& path) {
        return spatial::distance_to_polyline(at, path.points) < path.width / 2 + reach;
    });
}

void build_segment(Site& site, const TownWall& wall, const WallLook& look, size_t number) {
    const Vec2 corner = wall.points[number];
    Vec2 a = corner;
    Vec2 b = wall.points[number + 1];
    const float full = length(b - a);
    if (!(full >= 0.8F)) return;
    const Vec2 along = (b - a) * (1 / full);
    const auto from = building_at(site, a);
    const auto to = building_at(site, b);
    if (from) a = from->center + along * from->reach;
    if (to) b = to->center - along * to->reach;
    // Measured along the wall: between two ends in one building nothing is left.
    if ((from || to) && dot(b - a, along) < 0.9F) return;
    if (from) site.props.push_back(wall_pillar(look, a, 0.62F, wall.h + 0.25F));
    if (to) site.props.push_back(wall_pillar(look, b, 0.62F, wall.h + 0.25F));
    build_stretch(site, wall, look, a, b, text::format("{}_g{}_", wall.id, number));

    // Bushes and rubble lie before the wall.
    const float half = wall.thickness / 2;
    if (number > 0) {
        CartProp pillar = wall_pillar(look, corner, wall.thickness + 0.25F, wall.h + 0.2F);
        pillar.solid = true;
        if (!is_on_path(site.plan, corner, pillar.w / 2)) site.props.push_back(pillar); // else it blocks the gate
        const Vec2 out = out_of_corner(corner - wall.points[number - 1], along);
        site.anchors.push_back({text::format("{}_corner_{}", wall.id, number), corner + out * (half + 0.25F), out,
                                wall.condition, AnchorKind::WallCorner, BuildingPurpose::manor});
    }
    if (wall.condition == Condition::ruined) {
        const Vec2 out = runs_along_x(b - a) ? Vec2{0, 1} : Vec2{1, 0};
        const float aside = is_slanted(wall, b - a) ? half + STAIR / 2 : half;
        site.anchors.push_back({text::format("{}_ruin_{}", wall.id, number), mix(a, b, 0.5F) + out * aside, out,
                                Condition::ruined, AnchorKind::Ruin, BuildingPurpose::manor});
    }
}

// --- Courtyards ---

enum EdgeStyle : uint8_t { COLONNADE, PLAIN, RUINED };

// The bays of one edge; each has a door in the middle.
std::vector<FacadeTile> edge_bays(const Site& site, const Courtyard& yard, uint32_t count, uint64_t rule) {
    const uint8_t style = yard.condition == Condition::ruined ? RUINED : yard.colonnade ? COLONNADE : PLAIN;
    if (!site.plan.use_wfc) return wfc::facade_pattern(count, style, count / 2);
    return wfc::solve_facade_row(count, style, count / 2, site.stream(rule, yard.id).state);
}

void build_edges(Site& site, const Courtyard& yard) {
    const auto bays = [](float size, int32_t most) {
        return static_cast<uint32_t>(num::clamp(num::round_to_i32(size / 2.6F), 4, most));
    };
    const uint32_t across = bays(yard.w, 9);
    const uint32_t deep = bays(yard.d, 7);
    const float left = yard.x - yard.w / 2;
    const float back = yard.y - yard.d / 2;
    const std::vector<FacadeTile> north = edge_bays(site, yard, across, 0xA6FC6809429FA2E6);
    const std::vector<FacadeTile> west = edge_bays(site, yard, deep, 0xAED91374E7DADF8A);
    const float bay_w = yard.w / static_cast<float>(across);
    const float bay_d = yard.d / static_cast<float>(deep);
    for (uint32_t i = 0; i < north.size(); ++i) {
        place_wall_feature(site, north[i], true, yard.condition, left + (static_cast<float>(i) + 0.5F) * bay_w, back,
                           bay_w, text::format("{}_n{}", yard.id, i));
    }
    for (uint32_t i = 1; i < west.size(); ++i) { // the corner belongs to the north edge
        place_wall_feature(site, west[i], false, yard.condition, left, back + (static_cast<float>(i) + 0.5F) * bay_d,
                           bay_d, text::format("{}_w{}", yard.id, i));
    }
}

void build_low_walls(Site& site, const Courtyard& yard) {
    const float w = std::fmax(1.6F, 0.32F * yard.w);
    const float y = yard.y + yard.d / 2;
    for (const float side : {-1.0F, 1.0F}) {
        const float x = yard.x + side * (yard.w / 2 - w / 2);
        if (site.obstacles.blocks_box(x, y, w / 2, 0.45F)) continue;
        site.index.insert(x, y, w / 2, 0.35F, BoxTag::Wall);
        CartProp wall = solid_prop(PropKind::wall, x, y, {w, 0.65F, 0.9F}, site.palette[7]);
        wall.material = MaterialKind::stone;
        wall.condition = prop_condition(yard.condition);
        site.props.push_back(wall);
    }
}

struct Centerpiece {
    std::string_view word;
    PropKind kind;
    Size size;
    uint8_t slot; // of the palette
    Vec2 half;    // of the ground it takes
};
constexpr std::array<Centerpiece, 4> CENTERPIECES{{
    {"well", PropKind::well, {1.6F, 1.6F, 1.8F}, 7, {0.9F, 0.9F}},
    {"tree", PropKind::tree, {1.2F, 1.2F, 1.2F}, 8, {0.9F, 0.9F}},
    {"altar", PropKind::altar, {2, 1, 1.2F}, 1, {1.1F, 0.7F}},
    {"fountain", PropKind::fountain, {2.4F, 2.4F, 1.1F}, 7, {1.3F, 1.3F}},
}};

void build_centerpiece(Site& site, const Courtyard& yard) {
    if (yard.centerpiece == "none" || site.obstacles.blocks_box(yard.x, yard.y, 1.3F, 1.3F)) return;
    const auto* piece = std::ranges::find(CENTERPIECES, yard.centerpiece, &Centerpiece::word);
    if (piece == CENTERPIECES.end()) piece = &CENTERPIECES.back();
    site.index.insert(yard.x, yard.y, piece->half.x, piece->half.y, BoxTag::Thing);
    site.props.push_back(solid_prop(piece->kind, yard.x, yard.y, piece->size, site.palette[piece->slot]));
}

} // namespace

void build_walls(Site& site) {
    for (const TownWall& wall : site.walls) {
        const WallLook look{wall.color.value_or(site.palette[7]), wall.material.value_or(MaterialKind::stone)};
        for (size_t i = 0; i + 1 < wall.points.size(); ++i) build_segment(site, wall, look, i);
    }
}

void build_courtyards(Site& site) {
    for (const Courtyard& yard : site.plan.courtyards) {
        site.slabs.push_back({yard.x, yard.y, yard.w / 2, yard.d / 2, site.palette[14], 1, 1});
        build_edges(site, yard);
        build_low_walls(site, yard);
        build_centerpiece(site, yard);
    }
}

void place_wall_feature(Site& site, FacadeTile tile, bool along_x, Condition condition, float x, float y, float length,
                        const std::string& name) {
    constexpr float THICKNESS = 0.72F;
    const float w = along_x ? length : THICKNESS;
    const float d = along_x ? THICKNESS : length;
    const auto place = [&](CartProp prop, float taken_w, float taken_d, BoxTag tag) {
        site.index.insert(x, y, taken_w / 2, taken_d / 2, tag);
        prop.material = MaterialKind::stone;
        site.props.push_back(std::move(prop));
    };
    const auto stretch = [&](PropKind kind, float h) {
        CartProp prop = town_prop(kind, x, y, {w, d, h}, site.palette[7]);
        prop.condition = prop_condition(condition);
        prop.solid = kind == PropKind::wall;
        return prop;
    };
    switch (tile) {
    case FacadeTile::Corner:
    case FacadeTile::Pier:
        return place(solid_prop(PropKind::pillar, x, y, {0.92F, 0.92F, 2.75F}, site.palette[7]), 0.96F, 0.96F,
                     BoxTag::Wall);
    case FacadeTile::Wall:
    case FacadeTile::WallAlt: return place(stretch(PropKind::wall, 2.35F), w, d, BoxTag::Wall);
    case FacadeTile::Arch:
    case FacadeTile::Door: return place(stretch(PropKind::arch, 2.15F), w, d, BoxTag::Gate);
    case FacadeTile::Gap:
        site.anchors.push_back({name + "_ruingap", {x, y}, along_x ? Vec2{0, 1} : Vec2{1, 0}, Condition::ruined,
                                AnchorKind::Ruin, BuildingPurpose::temple});
        return;
    }
}

} // namespace arch

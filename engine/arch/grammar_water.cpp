// Ponds, rivers and canals, with their quays, boats and bridges.
#include "engine/arch/grammar.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cmath>

namespace arch {

namespace {

using spatial::distance;

// Where the water of one waterway is crossed.
struct Ford {
    Vec2 at;
    bool water_along_y = false;
    float slant = 1;   // the way across over the water's width: bridges run along x or y
    float landing = 0; // ground to keep free behind both ends; a path does that by itself
};

Ford ford_at(Vec2 at, Vec2 along) {
    const float x = std::fabs(along.x);
    const float y = std::fabs(along.y);
    return {at, y > x, length(along) / std::fmax(x, y), 0};
}

// The middle line of a water, and where it is crossed.
struct Bed {
    std::vector<Vec2> line;
    float half_width = 0;
    std::vector<Ford> fords{};
};

bool is_near_ford(const std::vector<Ford>& fords, Vec2 at, float reach) {
    return std::ranges::any_of(fords, [&](const Ford& ford) { return distance(ford.at, at) < reach; });
}

float bridge_span(const Ford& ford, float water_width) {
    return std::fmax(num::clamp(water_width + 3, 5.4F, 11.5F), water_width * ford.slant + 1);
}

// Adds the crossings of the plan's paths with a stretch of water.
void find_fords(const WorldPlan& plan, Vec2 a, Vec2 b, std::vector<Ford>& fords) {
    const auto inside = [](float t) { return t >= -0.0001F && t <= 1; };
    for_each_path_segment(plan, [&](const TownPath&, Vec2 from, Vec2 to) {
        const auto crossing = cross_segments(a, b, from, to);
        if (!crossing || !inside(crossing->first) || !inside(crossing->second)) return;
        const Vec2 at = mix(a, b, crossing->first);
        if (!is_near_ford(fords, at, 4)) fords.push_back(ford_at(at, b - a));
    });
}

// The crossing at that length of the way along the water.
Ford ford_along(const std::vector<Vec2>& line, float way) {
    for (size_t i = 1; i < line.size(); ++i) {
        const Vec2 along = line[i] - line[i - 1];
        const float size = length(along);
        if (size > 0 && way <= size) return ford_at(line[i - 1] + along * (way / size), along);
        way -= size;
    }
    return ford_at(line.back(), {1, 0});
}

bool is_in_water(const std::vector<Bed>& beds, Vec2 at, float reach) {
    return std::ranges::any_of(
        beds, [&](const Bed& bed) { return spatial::distance_to_polyline(at, bed.line) < bed.half_width + reach; });
}

// Whether one can step off a bridge there: neither into water nor before a house or a mountain.
bool is_bank(const Site& site, const std::vector<Bed>& beds, Vec2 at) {
    constexpr float ROOM = 0.5F;
    if (std::fabs(at.x) > site.half_w - ROOM || std::fabs(at.y) > site.half_h - ROOM) return false;
    if (is_in_water(beds, at, 0.2F)) return false;
    return !site.index.overlaps(at.x, at.y, ROOM, ROOM) &&
           std::ranges::none_of(site.buildings, [&](const PlanBuilding& building) {
               return std::fabs(at.x - building.x) < building.w / 2 + ROOM &&
                      std::fabs(at.y - building.y) < building.d / 2 + ROOM;
           }) && !stands_in_wing(site, at.x, at.y, 2 * ROOM, 2 * ROOM);
}

size_t count_crossings(const std::vector<Vec2>& line, Vec2 a, Vec2 b) {
    const auto inside = [](float t) { return t >= 0 && t <= 1; };
    size_t count = 0;
    for (size_t i = 1; i < line.size(); ++i) {
        const auto crossing = cross_segments(line[i - 1], line[i], a, b);
        count += crossing && inside(crossing->first) && inside(crossing->second);
    }
    return count;
}

// From the ford to the ground behind its bridge.
Vec2 way_to_bank(const Ford& ford, float half_width) {
    const float reach = bridge_span(ford, 2 * half_width) / 2 + 0.4F;
    return ford.water_along_y ? Vec2{reach, 0} : Vec2{0, reach};
}

// Whether its bridge leads over this water alone, from one bank to the other.
bool leads_across(const Site& site, const std::vector<Bed>& beds, const Ford& ford, float half_width) {
    const Vec2 bank = way_to_bank(ford, half_width);
    const Vec2 a = ford.at - bank, b = ford.at + bank;
    size_t crossings = 0; // more than one: around a bend and back, or into the corner between two waters
    for (const Bed& bed : beds) crossings += count_crossings(bed.line, a, b);
    return crossings == 1 && is_bank(site, beds, a) && is_bank(site, beds, b);
}

// Two bridges whose rails would block each other.
bool meets_bridge(const std::vector<Bed>& beds, const Ford& ford, float half_width) {
    constexpr float DECK = 2.6F;
    const auto reach_of = [](const Ford& one, float half) {
        const Vec2 way = way_to_bank(one, half);
        return Vec2{std::fmax(way.x, DECK / 2), std::fmax(way.y, DECK / 2)};
    };
    const Vec2 own = reach_of(ford, half_width);
    return std::ranges::any_of(beds, [&](const Bed& bed) {
        return std::ranges::any_of(bed.fords, [&](const Ford& other) {
            const Vec2 taken = own + reach_of(other, bed.half_width);
            return std::fabs(ford.at.x - other.at.x) < taken.x && std::fabs(ford.at.y - other.at.y) < taken.y;
        });
    });
}

// Where a line crosses the stretch from a to b, as parts of that stretch.
void find_cuts(const std::vector<Vec2>& line, Vec2 a, Vec2 b, std::vector<float>& cuts) {
    const auto inside = [](float t) { return t > 0 && t < 1; };
    for (size_t i = 1; i < line.size(); ++i) {
        const auto crossing = cross_segments(a, b, line[i - 1], line[i]);
        if (crossing && inside(crossing->first) && inside(crossing->second)) cuts.push_back(crossing->first);
    }
}

// The pieces of a water between those before it that cross it: each parts two banks of its own.
std::vector<std::vector<Vec2>> cut_at_crossings(const std::vector<Bed>& beds, size_t number) {
    const std::vector<Vec2>& line = beds[number].line;
    std::vector<std::vector<Vec2>> pieces = {{line.front()}};
    for (size_t i = 1; i < line.size(); ++i) {
        std::vector<float> cuts;
        for (size_t other = 0; other < number; ++other) find_cuts(beds[other].line, line[i - 1], line[i], cuts);
        std::ranges::sort(cuts);
        for (const float cut : cuts) {
            const Vec2 at = mix(line[i - 1], line[i], cut);
            pieces.back().push_back(at);
            pieces.push_back({at});
        }
        pieces.back().push_back(line[i]);
    }
    return pieces;
}

// Water from edge to edge, or to another water, cuts the arena in two where neither a path nor a bridge of the cart
// crosses it: it is crossed in the middle, or as near to it as there are two banks. A coast has only one.
void add_missing_ford(const Site& site, std::vector<Bed>& beds, size_t number, const std::vector<Vec2>& line) {
    const float half_width = beds[number].half_width;
    std::vector<Ford>& fords = beds[number].fords;
    const auto reaches_edge = [&](Vec2 end, float half) { // the water ends in a half circle
        return std::fabs(end.x) + half > site.half_w - 1 || std::fabs(end.y) + half > site.half_h - 1;
    };
    const auto ends_in = [&](const Bed& bed, Vec2 end) { // not in a lake, around which one can walk
        return &bed != &beds[number] && spatial::distance_to_polyline(end, bed.line) < bed.half_width + half_width &&
               (reaches_edge(bed.line.front(), bed.half_width) || reaches_edge(bed.line.back(), bed.half_width));
    };
    const auto parts_ground = [&](Vec2 end) {
        return reaches_edge(end, half_width) ||
               std::ranges::any_of(beds, [&](const Bed& bed) { return ends_in(bed, end); });
    };
    const auto crosses = [&](Vec2 at) { return spatial::distance_to_polyline(at, line) < half_width; };
    const bool bridged = std::ranges::any_of(fords, [&](const Ford& ford) {
        return crosses(ford.at) && leads_across(site, beds, ford, half_width);
    }) || std::ranges::any_of(site.cart_props, [&](const CartProp& prop) {
        return prop.kind == PropKind::bridge && crosses({prop.x, prop.y});
    });
    if (bridged || !parts_ground(line.front()) || !parts_ground(line.back())) return;

    float whole = 0;
    for (size_t i = 1; i < line.size(); ++i) whole += length(line[i] - line[i - 1]);
    for (float aside = 0; aside < whole / 2; aside = aside > 0 ? -aside : 1 - aside) {
        Ford ford = ford_along(line, whole / 2 + aside);
        if (!leads_across(site, beds, ford, half_width) || meets_bridge(beds, ford, half_width)) continue;
        ford.landing = 1.5F;
        fords.push_back(ford);
        return;
    }
}

void build_bridges(Site& site, const std::vector<Ford>& fords, float water_width) {
    // The rails of two bridges would block each other.
    const auto has_bridge = [&](Vec2 at) {
        return std::ranges::any_of(site.cart_props, [&](const CartProp& prop) {
            return prop.kind == PropKind::bridge && distance({prop.x, prop.y}, at) < 4;
        });
    };
    uint32_t count = 0;
    for (const Ford& ford : fords) {
        if (has_bridge(ford.at)) continue;
        const float span = bridge_span(ford, water_width);
        const float w = ford.water_along_y ? span : 2.6F;
        const float d = ford.water_along_y ? 2.6F : span;
        const Vec2 free = ford.water_along_y ? Vec2{ford.landing, 0} : Vec2{0, ford.landing};
        site.index.insert(ford.at.x, ford.at.y, w / 2 + free.x, d / 2 + free.y, BoxTag::bridge);
        CartProp bridge = town_prop(PropKind::bridge, ford.at.x, ford.at.y, {w, d, 1.15F}, site.palette[7]);
        bridge.material = count % 2 == 0 ? MaterialKind::stone : MaterialKind::planks;
        bridge.covered = count == 0 && site.plan.style == ArchStyle::harbor;
        site.props.push_back(bridge);
        ++count;
    }
}

struct Pond {
    Vec2 center;
    float w = 0;
    float d = 0;
    bool along_x = true;
};

Pond pond_of(const Waterway& water) {
    const float across = std::fabs(water.x1 - water.x0);
    const float deep = std::fabs(water.y1 - water.y0);
    const Vec2 center{(water.x0 + water.x1) * 0.5F, (water.y0 + water.y1) * 0.5F};
    if (across >= deep) return {center, std::fmax(across, 2.5F * water.width), water.width, true};
    return {center, water.width, std::fmax(deep, 2.5F * water.width), false};
}

void build_quays(Site& site, const Waterway& water, const Pond& pond) {
    const auto& [center, w, d, along_x] = pond;
    for (const float side : {-1.0F, 1.0F}) {
        if (!along_x) {
            site.slabs.push_back(
                {center.x + side * (w / 2 + 1.15F), center.y, 1.15F, 0.48F * d, site.palette[14], 1, 1});
            continue;
        }
        site.slabs.push_back({center.x, center.y + side * (d / 2 + 1.15F), 0.48F * w, 1.15F, site.palette[14], 1, 1});
        const int32_t count = num::clamp(num::to_i32(std::floor(w / 7.5F)), 2, 6);
        for (int32_t k = 0; k < count; ++k) {
            const float along = (static_cast<float>(k) + 0.5F) * 0.84F * w / static_cast<float>(count);
            site.anchors.push_back({text::format("{}_wf_{}_{}", water.id, side < 0 ? "n" : "s", k),
                                    {center.x - 0.42F * w + along, center.y + side * (d / 2 + 0.55F)},
                                    {0, side},
                                    Condition::intact,
                                    AnchorKind::mooring,
                                    BuildingPurpose::storehouse});
        }
    }
}

void build_pond_boats(Site& site, const Waterway& water, const Pond& pond, const std::vector<Ford>& fords) {
    Random random = site.stream(0x3C5F7C1B6F5499AC, water.id);
    const float length = std::fmax(pond.w, pond.d);
    const auto moor = [&](float fraction, RGB color) {
        const float across = (0.7F * random.unit() - 0.35F) * water.width;
        const float along = fraction * length;
        const Vec2 at = pond.center + (pond.along_x ? Vec2{along, across} : Vec2{across, along});
        if (is_near_ford(fords, at, 3.5F)) return;
        site.props.push_back(town_prop(PropKind::boat, at.x, at.y, {2.9F, 1.1F, 0.8F}, color));
    };
    if (length > 20) {
        moor(-0.28F, site.palette[10]);
        moor(0.26F, site.palette[11]);
    } else {
        moor(0.15F, site.palette[10]);
    }
}

void build_pond(Site& site, const Waterway& water, RGB color, const std::vector<Ford>& fords) {
    const Pond pond = pond_of(water);
    const auto& [center, w, d, along_x] = pond;
    site.index.insert(center.x, center.y, w / 2, d / 2, BoxTag::water);
    site.props.push_back(solid_prop(PropKind::pond, center.x, center.y, {w, d, 0.2F}, color));
    if (water.quay) {
        build_quays(site, water, pond);
        build_pond_boats(site, water, pond, fords);
    }
    build_bridges(site, fords, water.width);
}

// In short pieces: the box around a long slanted stretch would take half the town's ground.
void take_ground(Site& site, Vec2 a, Vec2 b, float half) {
    const auto count = static_cast<int>(std::fmax(std::ceil(length(b - a) / 3), 1.0F));
    for (int i = 0; i < count; ++i) {
        const Vec2 from = mix(a, b, static_cast<float>(i) / static_cast<float>(count));
        const Vec2 to = mix(a, b, static_cast<float>(i + 1) / static_cast<float>(count));
        site.index.insert({std::fmin(from.x, to.x) - half, std::fmin(from.y, to.y) - half,
                           std::fmax(from.x, to.x) + half, std::fmax(from.y, to.y) + half}, BoxTag::water);
    }
}

void build_river(Site& site, const Waterway& water, RGB color, const std::vector<Ford>& fords) {
    const float half = water.width * 0.5F;
    const std::vector<Vec2>& points = water.points;
    site.waters.push_back({points, half, color});
    for (size_t i = 1; i < points.size(); ++i) {
        const Vec2 a = points[i - 1];
        const Vec2 b = points[i];
        take_ground(site, a, b, half);
        const bool along_y = std::fabs(b.y - a.y) > std::fabs(b.x - a.x);
        const Vec2 reeds = mix(a, b, 0.5F) + (along_y ? Vec2{half + 0.45F, 0} : Vec2{0, half + 0.45F});
        if (!site.obstacles.blocks_disc(reeds.x, reeds.y, 0.6F)) {
            site.props.push_back(town_prop(PropKind::reeds, reeds.x, reeds.y, {0.6F, 0.6F, 0.9F}, hex(0x76864E)));
        }
    }
    const Vec2 boat = mix(points[points.size() / 2 - 1], points[points.size() / 2], 0.5F);
    if (!is_near_ford(fords, boat, 3.5F)) {
        site.props.push_back(town_prop(PropKind::boat, boat.x, boat.y, {2.8F, 1, 0.75F}, site.palette[10]));
    }
    build_bridges(site, fords, water.width);
}

// With the bridges of the plan's paths.
Bed bed_of(const WorldPlan& plan, const Waterway& water) {
    Bed bed{water.points, water.width / 2};
    for (size_t i = 1; i < bed.line.size(); ++i) find_fords(plan, bed.line[i - 1], bed.line[i], bed.fords);
    if (bed.line.size() >= 2) return bed;
    // A pond can lie across the whole arena: the paths need bridges here as well.
    const auto& [center, w, d, along_x] = pond_of(water);
    const Vec2 half = along_x ? Vec2{w / 2, 0} : Vec2{0, d / 2};
    find_fords(plan, center - half, center + half, bed.fords);
    const Vec2 end = half * (1 - water.width / std::fmax(w, d));
    bed.line = {center - end, center + end};
    return bed;
}

} // namespace

void build_waterways(Site& site) {
    std::vector<Bed> beds;
    for (const Waterway& water : site.plan.waterways) beds.push_back(bed_of(site.plan, water));
    for (size_t i = 0; i < beds.size(); ++i) {
        for (const std::vector<Vec2>& piece : cut_at_crossings(beds, i)) add_missing_ford(site, beds, i, piece);
    }
    for (size_t i = 0; i < beds.size(); ++i) {
        const Waterway& water = site.plan.waterways[i];
        const RGB color = water.color.value_or(site.palette[13]);
        if (water.points.size() < 2) build_pond(site, water, color, beds[i].fords);
        else build_river(site, water, color, beds[i].fords);
    }
}

} // namespace arch

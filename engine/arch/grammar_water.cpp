// Ponds, rivers and canals, with their quays, boats and bridges.
#include "engine/arch/grammar.h"
#include "engine/arch/nav.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace arch {

namespace {

using spatial::distance;

// --- Waters and where they are crossed ---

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

CartProp pond_prop(const Waterway& water, RGB color) {
    const Pond pond = pond_of(water);
    return solid_prop(PropKind::pond, pond.center.x, pond.center.y, {pond.w, pond.d, 0.2F}, color);
}

constexpr float BRIDGE_WIDTH = 2.6F;

// Where the water of one waterway is crossed.
struct Ford {
    Vec2 at; // the middle of its bridge
    bool water_along_y = false;
    float span = 0;    // of the bridge, which runs along x or y
    float landing = 0; // ground to keep free behind both ends; a path does that by itself

    // From its middle to one end.
    Vec2 half_bridge() const { return water_along_y ? Vec2{span / 2, 0} : Vec2{0, span / 2}; }
};

Ford ford_at(Vec2 at, Vec2 along, float water_width) {
    const float x = std::fabs(along.x);
    const float y = std::fabs(along.y);
    const float slant = length(along) / std::fmax(x, y);
    return {at, y > x, std::fmax(num::clamp(water_width + 3, 5.4F, 11.5F), water_width * slant + 1), 0};
}

// The middle line of a water, and where it is crossed.
struct Bed {
    std::vector<Vec2> line;
    float half_width = 0;
    std::vector<Ford> fords{};
    std::optional<Pond> pond{}; // else it is a river
};

bool is_near_ford(const std::vector<Ford>& fords, Vec2 at, float reach) {
    return std::ranges::any_of(fords, [&](const Ford& ford) { return distance(ford.at, at) < reach; });
}

// Adds the crossings of the plan's paths with a stretch of water.
void find_fords(const WorldPlan& plan, Vec2 a, Vec2 b, Bed& bed) {
    const auto inside = [](float t) { return t >= -0.0001F && t <= 1; };
    for_each_path_segment(plan, [&](const TownPath&, Vec2 from, Vec2 to) {
        const auto crossing = cross_segments(a, b, from, to);
        if (!crossing || !inside(crossing->first) || !inside(crossing->second)) return;
        const Vec2 at = mix(a, b, crossing->first);
        if (!is_near_ford(bed.fords, at, 4)) bed.fords.push_back(ford_at(at, b - a, 2 * bed.half_width));
    });
}

// The crossing at that length of the way along the water.
Ford ford_along(const Bed& bed, float way) {
    const std::vector<Vec2>& line = bed.line;
    for (size_t i = 1; i < line.size(); ++i) {
        const Vec2 along = line[i] - line[i - 1];
        const float size = length(along);
        if (size > 0 && way <= size) return ford_at(line[i - 1] + along * (way / size), along, 2 * bed.half_width);
        way -= size;
    }
    return ford_at(line.back(), {1, 0}, 2 * bed.half_width);
}

// To its edge; below 0 in the water. Only rivers have round ends.
float distance_to(const Bed& bed, Vec2 at) {
    if (!bed.pond) return spatial::distance_to_polyline(at, bed.line) - bed.half_width;
    const Vec2 off = at - bed.pond->center;
    return std::fmax(std::fabs(off.x) - bed.pond->w / 2, std::fabs(off.y) - bed.pond->d / 2);
}

bool is_in_water(const std::vector<Bed>& beds, Vec2 at) {
    return std::ranges::any_of(beds, [&](const Bed& bed) { return distance_to(bed, at) < 0; });
}

// Whether water is so near, or holds people off there: a pond does from 0.45 on, a river hardly.
bool is_at_water(const std::vector<Bed>& beds, Vec2 at, float reach) {
    const float pond_reach = std::fmax(reach, 0.455F);
    return std::ranges::any_of(
        beds, [&](const Bed& bed) { return distance_to(bed, at) < (bed.pond ? pond_reach : reach); });
}

// Whether one can step off a bridge there: neither into water nor before a house or a mountain.
bool is_bank(const Site& site, const std::vector<Bed>& beds, Vec2 at) {
    constexpr float ROOM = 0.5F;
    if (std::fabs(at.x) > site.half_w - ROOM || std::fabs(at.y) > site.half_h - ROOM) return false;
    if (is_at_water(beds, at, 0.2F)) return false;
    return !site.index.overlaps(at.x, at.y, ROOM, ROOM) &&
           std::ranges::none_of(site.buildings, [&](const PlanBuilding& building) {
               return std::fabs(at.x - building.x) < building.w / 2 + ROOM &&
                      std::fabs(at.y - building.y) < building.d / 2 + ROOM;
           }) && !stands_in_wing(site, at.x, at.y, 2 * ROOM, 2 * ROOM);
}

CartProp bridge_over(const Site& site, const Ford& ford) {
    const Size size = ford.water_along_y ? Size{ford.span, BRIDGE_WIDTH, 1.15F} : Size{BRIDGE_WIDTH, ford.span, 1.15F};
    return town_prop(PropKind::bridge, ford.at.x, ford.at.y, size, site.palette[7]);
}

// The rails of two bridges would block each other.
bool has_own_bridge(const Site& site, Vec2 at) {
    return std::ranges::any_of(site.cart_props, [&](const CartProp& prop) {
        return prop.kind == PropKind::bridge && distance(prop.at(), at) < 4;
    });
}

// One in the water or at its bank that comes so near to the bridge's middle line.
bool leads_into_house(const Site& site, const Ford& ford, float aside) {
    constexpr float LANDING = 0.45F;
    const Vec2 half = ford.half_bridge() + (ford.water_along_y ? Vec2{LANDING, aside} : Vec2{aside, LANDING});
    return std::ranges::any_of(site.buildings, [&](const PlanBuilding& house) {
        return std::fabs(house.x - ford.at.x) < house.w / 2 + half.x &&
               std::fabs(house.y - ford.at.y) < house.d / 2 + half.y;
    }) || stands_in_wing(site, ford.at.x, ford.at.y, 2 * half.x, 2 * half.y);
}

// --- Missing bridges ---

// The ground as the waters part it, and what joins it.
class Ground {
public:
    Ground(const Site& site, const std::vector<Bed>& beds) : site_(site), beds_(beds) {
        constexpr float GAP = 0.55F; // water that ends so near the edge ends there
        record_.arena.half_w = site.half_w - GAP;
        record_.arena.half_h = site.half_h - GAP;
        record_.arena.round = site.round;
        for (const Waterway& water : site.plan.waterways) {
            if (water.points.size() < 2) props_.push_back(pond_prop(water, {}));
            else record_.waters.push_back({water.points, water.width / 2, {}});
        }
        std::ranges::copy_if(site.cart_props, std::back_inserter(props_), is_bridge);
        for (const Bed& bed : beds) {
            for (const Ford& ford : bed.fords) {
                if (!has_own_bridge(site, ford.at)) props_.push_back(bridge_over(site, ford));
            }
        }
        pieces_ = nav::find_pieces(record_, props_);
    }

    // Whether that bridge would lead from one bank to another that nothing else leads to.
    bool is_missing(const Ford& ford) const {
        const auto past_end = [&](float side, float way) {
            return ford.at + ford.half_bridge() * (side * (1 + 2 * way / ford.span));
        };
        for (const float side : {-1.0F, 1.0F}) {
            if (is_at_water(beds_, past_end(side, 0), 0.2F) || !is_bank(site_, beds_, past_end(side, 0.4F)) ||
                is_in_water(beds_, past_end(side, ford.landing))) {
                return false;
            }
        }
        const uint32_t from = pieces_.at(past_end(-1, 0.4F)), to = pieces_.at(past_end(1, 0.4F));
        return from != 0 && to != 0 && from != to && !has_own_bridge(site_, ford.at) &&
               !meets_bridge(bridge_over(site_, ford)) && !leads_into_house(site_, ford, 0.45F);
    }

    // False when its own rails part as much ground as it joins.
    bool add_bridge(const Ford& ford) {
        props_.push_back(bridge_over(site_, ford));
        nav::GroundPieces joined = nav::find_pieces(record_, props_);
        if (joined.count < pieces_.count || joined.largest > pieces_.largest * 5 / 4) {
            pieces_ = std::move(joined);
            return true;
        }
        props_.pop_back();
        return false;
    }

private:
    static bool is_bridge(const CartProp& prop) { return prop.kind == PropKind::bridge; }

    // The rails of the two would block each other.
    bool meets_bridge(const CartProp& bridge) const {
        constexpr float ROOM = 0.8F;
        return std::ranges::any_of(props_, [&](const CartProp& other) {
            return is_bridge(other) && std::fabs(other.x - bridge.x) < (other.w + bridge.w) / 2 + ROOM &&
                   std::fabs(other.y - bridge.y) < (other.d + bridge.d) / 2 + ROOM;
        });
    }

    const Site& site_;
    const std::vector<Bed>& beds_;
    CartRecord record_;
    std::vector<CartProp> props_;
    nav::GroundPieces pieces_;
};

float way_along(const std::vector<Vec2>& line) {
    float whole = 0;
    for (size_t i = 1; i < line.size(); ++i) whole += length(line[i] - line[i - 1]);
    return whole;
}

// No longer than from bank to bank, but over all the water there (two can lie in each other), and over strips of ground
// without room for its landing.
Ford fitted(const std::vector<Bed>& beds, Ford ford) {
    constexpr float LONGEST = 20, STEP = 0.5F;
    const Vec2 way = ford.water_along_y ? Vec2{1, 0} : Vec2{0, 1};
    ford.span = 0;
    for (const float side : {-1.0F, 1.0F}) {
        const auto past_end = [&](float away) { return ford.at + (ford.half_bridge() + way * away) * side; };
        while (ford.span < LONGEST &&
               (is_at_water(beds, past_end(0), 0.4F) || is_at_water(beds, past_end(0.4F), 0.2F) ||
                is_in_water(beds, past_end(ford.landing)))) {
            ford.span += STEP;
            ford.at = ford.at + way * (side * STEP / 2);
        }
    }
    return ford;
}

// Whether a bridge already crosses there; the rails of a second one would only be in its way.
bool leads_over(const Ford& ford, const Ford& next) {
    const Vec2 end = ford.half_bridge();
    return ford.water_along_y == next.water_along_y &&
           spatial::distance_to_segment(next.at, ford.at - end, ford.at + end) < BRIDGE_WIDTH;
}

// Where two waters meet, a path's bridge over one doesn't end in the other: it leads over both, and the other's goes.
void join_fords(std::vector<Bed>& beds) {
    for (Bed& bed : beds) {
        for (Ford& ford : bed.fords) {
            const Vec2 end = ford.half_bridge();
            if (!is_in_water(beds, ford.at + end) && !is_in_water(beds, ford.at - end)) continue;
            const Ford longer = fitted(beds, ford);
            if (longer.span >= 2 * ford.span) continue; // it would lead along the other
            ford = longer;
            for (Bed& other : beds) {
                if (&other == &bed) continue;
                std::erase_if(other.fords, [&](const Ford& next) { return leads_over(longer, next); });
            }
        }
    }
}

// Water that parts the ground where no bridge leads across is crossed in its middle, or as near to it as there are two
// banks. A coast has only one.
void add_missing_fords(const Site& site, std::vector<Bed>& beds) {
    Ground ground(site, beds);
    constexpr float USUAL = 1.5F, NARROW = 0.5F, WIDE = 3; // units of ground behind a bridge's ends
    for (const float landing : {USUAL, NARROW, WIDE}) {
        for (Bed& bed : beds) {
            const float middle = way_along(bed.line) / 2;
            for (float aside = 0; aside < middle; aside = aside > 0 ? -aside : 1 - aside) {
                Ford ford = ford_along(bed, middle + aside);
                ford.landing = landing;
                if (landing != USUAL) ford = fitted(beds, ford);
                if (ground.is_missing(ford) && ground.add_bridge(ford)) bed.fords.push_back(ford);
            }
        }
    }
}

// --- Building ---

void build_bridges(Site& site, const Bed& bed) {
    uint32_t count = 0;
    for (const Ford& ford : bed.fords) {
        if (has_own_bridge(site, ford.at)) continue;
        CartProp bridge = bridge_over(site, ford);
        const Vec2 free = ford.water_along_y ? Vec2{ford.landing, 0} : Vec2{0, ford.landing};
        site.index.insert(bridge.x, bridge.y, bridge.w / 2 + free.x, bridge.d / 2 + free.y, BoxTag::Bridge);
        bridge.material = count % 2 == 0 ? MaterialKind::stone : MaterialKind::planks;
        bridge.covered = count == 0 && site.plan.style == ArchStyle::harbor;
        site.props.push_back(bridge);
        ++count;
    }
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
                                    AnchorKind::Mooring,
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

void build_pond(Site& site, const Waterway& water, RGB color, const Bed& bed) {
    const Pond pond = pond_of(water);
    site.index.insert(pond.center.x, pond.center.y, pond.w / 2, pond.d / 2, BoxTag::Water);
    site.props.push_back(pond_prop(water, color));
    if (water.quay) {
        build_quays(site, water, pond);
        build_pond_boats(site, water, pond, bed.fords);
    }
    build_bridges(site, bed);
}

// In short pieces: the box around a long slanted stretch would take half the town's ground.
void take_ground(Site& site, Vec2 a, Vec2 b, float half) {
    const auto count = static_cast<int>(std::fmax(std::ceil(length(b - a) / 3), 1.0F));
    for (int i = 0; i < count; ++i) {
        const Vec2 from = mix(a, b, static_cast<float>(i) / static_cast<float>(count));
        const Vec2 to = mix(a, b, static_cast<float>(i + 1) / static_cast<float>(count));
        site.index.insert({std::fmin(from.x, to.x) - half, std::fmin(from.y, to.y) - half,
                           std::fmax(from.x, to.x) + half, std::fmax(from.y, to.y) + half}, BoxTag::Water);
    }
}

void build_river(Site& site, const Waterway& water, RGB color, const Bed& bed) {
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
    if (!is_near_ford(bed.fords, boat, 3.5F)) {
        site.props.push_back(town_prop(PropKind::boat, boat.x, boat.y, {2.8F, 1, 0.75F}, site.palette[10]));
    }
    build_bridges(site, bed);
}

// With the bridges of the plan's paths.
Bed bed_of(const WorldPlan& plan, const Waterway& water) {
    Bed bed{water.points, water.width / 2};
    for (size_t i = 1; i < bed.line.size(); ++i) find_fords(plan, bed.line[i - 1], bed.line[i], bed);
    if (bed.line.size() >= 2) return bed;
    // A pond can lie across the whole arena: the paths need bridges here as well.
    bed.pond = pond_of(water);
    const auto& [center, w, d, along_x] = *bed.pond;
    const Vec2 half = along_x ? Vec2{w / 2, 0} : Vec2{0, d / 2};
    find_fords(plan, center - half, center + half, bed);
    const Vec2 end = half * (1 - water.width / std::fmax(w, d));
    bed.line = {center - end, center + end};
    return bed;
}

} // namespace

void build_waterways(Site& site) {
    std::vector<Bed> beds;
    for (const Waterway& water : site.plan.waterways) beds.push_back(bed_of(site.plan, water));
    join_fords(beds);
    // The way leads over another bridge then. A house that leaves a player's width in the middle only stands beside it.
    for (Bed& bed : beds) {
        std::erase_if(bed.fords, [&](const Ford& ford) { return leads_into_house(site, ford, 0.36F); });
    }
    if (!beds.empty()) add_missing_fords(site, beds);
    for (size_t i = 0; i < beds.size(); ++i) {
        const Waterway& water = site.plan.waterways[i];
        const RGB color = water.color.value_or(site.palette[13]);
        if (water.points.size() < 2) build_pond(site, water, color, beds[i]);
        else build_river(site, water, color, beds[i]);
    }
}

} // namespace arch

// Ponds, rivers and canals, with their quays, boats and bridges.
#include "engine/arch/grammar.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cmath>

namespace arch {

namespace {

float distance(Vec2 a, Vec2 b) { return std::hypot(a.x - b.x, a.y - b.y); }

// Where a path meets the water of one waterway.
struct Ford {
    Vec2 at;
    bool water_along_y = false;
};

bool is_near_ford(const std::vector<Ford>& fords, Vec2 at, float reach) {
    return std::ranges::any_of(fords, [&](const Ford& ford) { return distance(ford.at, at) < reach; });
}

// Adds the crossings of the plan's paths with a stretch of water.
void find_fords(const WorldPlan& plan, Vec2 a, Vec2 b, std::vector<Ford>& fords) {
    const bool along_y = std::fabs(b.y - a.y) > std::fabs(b.x - a.x);
    const auto inside = [](float t) { return t >= -0.0001F && t <= 1; };
    for_each_path_segment(plan, [&](const TownPath&, Vec2 from, Vec2 to) {
        const auto crossing = cross_segments(a, b, from, to);
        if (!crossing || !inside(crossing->first) || !inside(crossing->second)) return;
        const Vec2 at = mix(a, b, crossing->first);
        if (!is_near_ford(fords, at, 4)) fords.push_back({at, along_y});
    });
}

void build_bridges(Site& site, const std::vector<Ford>& fords, float water_width) {
    const float span = num::clamp(water_width + 3, 5.4F, 11.5F);
    // The rails of two bridges would block each other.
    const auto has_bridge = [&](Vec2 at) {
        return std::ranges::any_of(site.cart_props, [&](const CartProp& prop) {
            return prop.kind == PropKind::bridge && distance({prop.x, prop.y}, at) < 4;
        });
    };
    uint32_t count = 0;
    for (const Ford& ford : fords) {
        if (has_bridge(ford.at)) continue;
        const float w = ford.water_along_y ? span : 2.6F;
        const float d = ford.water_along_y ? 2.6F : span;
        site.index.insert(ford.at.x, ford.at.y, w / 2, d / 2, BoxTag::bridge);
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

void build_pond(Site& site, const Waterway& water, RGB color) {
    const Pond pond = pond_of(water);
    const auto& [center, w, d, along_x] = pond;
    site.index.insert(center.x, center.y, w / 2, d / 2, BoxTag::water);
    site.props.push_back(solid_prop(PropKind::pond, center.x, center.y, {w, d, 0.2F}, color));

    // A pond can lie across the whole arena: the paths need bridges here as well.
    const Vec2 half = along_x ? Vec2{w / 2, 0} : Vec2{0, d / 2};
    std::vector<Ford> fords;
    find_fords(site.plan, center - half, center + half, fords);
    if (water.quay) {
        build_quays(site, water, pond);
        build_pond_boats(site, water, pond, fords);
    }
    build_bridges(site, fords, water.width);
}

void build_river(Site& site, const Waterway& water, RGB color) {
    const float half = water.width * 0.5F;
    const std::vector<Vec2>& points = water.points;
    site.waters.push_back({points, half, color});
    std::vector<Ford> fords;
    for (size_t i = 1; i < points.size(); ++i) {
        const Vec2 a = points[i - 1];
        const Vec2 b = points[i];
        site.index.insert({std::fmin(a.x, b.x) - half, std::fmin(a.y, b.y) - half, std::fmax(a.x, b.x) + half,
                           std::fmax(a.y, b.y) + half}, BoxTag::water);
        const bool along_y = std::fabs(b.y - a.y) > std::fabs(b.x - a.x);
        const Vec2 reeds = mix(a, b, 0.5F) + (along_y ? Vec2{half + 0.45F, 0} : Vec2{0, half + 0.45F});
        if (!site.obstacles.blocks_disc(reeds.x, reeds.y, 0.6F)) {
            site.props.push_back(town_prop(PropKind::reeds, reeds.x, reeds.y, {0.6F, 0.6F, 0.9F}, hex(0x76864E)));
        }
        find_fords(site.plan, a, b, fords);
    }
    const Vec2 boat = mix(points[points.size() / 2 - 1], points[points.size() / 2], 0.5F);
    if (!is_near_ford(fords, boat, 3.5F)) {
        site.props.push_back(town_prop(PropKind::boat, boat.x, boat.y, {2.8F, 1, 0.75F}, site.palette[10]));
    }
    build_bridges(site, fords, water.width);
}

} // namespace

void build_waterways(Site& site) {
    for (const Waterway& water : site.plan.waterways) {
        const RGB color = water.color.value_or(site.palette[13]);
        if (water.points.size() < 2) build_pond(site, water, color);
        else build_river(site, water, color);
    }
}

} // namespace arch

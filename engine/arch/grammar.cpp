#include "engine/arch/grammar.h"

#include "engine/arch/town_random.h"

#include <cmath>

namespace arch {

namespace {

std::optional<BoxTag> tag_of(const CartProp& prop) {
    switch (prop.kind) {
    case PropKind::pond: return BoxTag::Water;
    case PropKind::bridge: return BoxTag::Bridge;
    case PropKind::arch: return BoxTag::Gate;
    case PropKind::doorway: return BoxTag::Doorway;
    default: break;
    }
    if (!prop.solid) return std::nullopt;
    if (prop.kind == PropKind::house || prop.kind == PropKind::tower) return BoxTag::Building;
    return prop.kind == PropKind::wall ? BoxTag::Wall : BoxTag::Thing;
}

} // namespace

Random Site::stream(uint64_t rule, std::string_view id) const { return arch::stream(plan.seed ^ rule, id); }

Site realise_plan(const WorldPlan& plan, const TownPalette& palette, const std::vector<CartProp>& cart_props,
                  const spatial::ObstacleSet& obstacles, float half_w, float half_h, bool round) {
    Site site{plan, palette, cart_props, obstacles, half_w, half_h, round};
    for (const CartProp& prop : cart_props) {
        if (const auto tag = tag_of(prop)) site.index.insert(prop.x, prop.y, prop.w / 2, prop.d / 2, *tag);
    }
    build_mountains(site);
    build_hills_and_fields(site);
    build_paths(site);
    build_waterways(site);
    plan_enclosures(site);
    plan_districts(site);
    build_buildings(site);
    build_walls(site);
    build_courtyards(site);
    plant_forests(site);
    return site;
}

CartProp town_prop(PropKind kind, float x, float y, Size size, RGB color) {
    CartProp prop;
    prop.kind = kind;
    prop.x = prop.x2 = x;
    prop.y = prop.y2 = y;
    prop.w = size.w;
    prop.d = size.d;
    prop.h = size.h;
    prop.color = color;
    prop.arch_styled = true;
    return prop;
}

CartProp solid_prop(PropKind kind, float x, float y, Size size, RGB color) {
    CartProp prop = town_prop(kind, x, y, size, color);
    prop.solid = true;
    return prop;
}

BuildingCondition prop_condition(Condition condition) { return static_cast<BuildingCondition>(condition); }

std::optional<Crossing> cross_segments(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    const Vec2 first = b - a;
    const Vec2 second = d - c;
    const float area = first.x * second.y - first.y * second.x;
    if (!(std::fabs(area) > 1e-6F)) return std::nullopt;
    const Vec2 apart = c - a;
    return Crossing{(apart.x * second.y - apart.y * second.x) / area, (apart.x * first.y - apart.y * first.x) / area};
}

void build_mountains(Site& site) {
    for (const Mountain& mountain : site.plan.mountains) {
        const auto& [id, x, y, w, d, h, snow, color] = mountain;
        site.index.insert(x, y, 0.44F * w, 0.44F * d, BoxTag::Wall);
        CartProp prop = solid_prop(PropKind::mountain, x, y, {w, d, h}, color.value_or(hex(0x807C76)));
        prop.covered = snow;
        site.props.push_back(prop);

        Random random = site.stream(0x3BC6217224D799AC, id);
        for (int attempt = 0; attempt < 2; ++attempt) {
            const float across = random.unit();
            const float beyond = random.unit();
            const float pine_x = x - 0.38F * w + 0.76F * w * across;
            const float pine_y = y + 0.46F * d + 0.2F + 1.2F * beyond;
            if (!site.is_clear(pine_x, pine_y, 0.9F, 0.8F)) continue;
            site.index.insert(pine_x, pine_y, 0.65F, 0.65F, BoxTag::Thing);
            const float height = 0.85F + 0.4F * random.unit();
            site.props.push_back(
                solid_prop(PropKind::pine, pine_x, pine_y, {1.1F, 1.1F, height}, site.palette[15]));
            if (attempt > 0) continue;
            site.props.push_back(
                town_prop(PropKind::rock, pine_x + 1, pine_y + 0.5F, {0.95F, 0.85F, 0.65F}, hex(0x88847C)));
        }
    }
}

void build_hills_and_fields(Site& site) {
    for (const Hill& hill : site.plan.hills) {
        site.props.push_back(
            town_prop(PropKind::hill, hill.x, hill.y, {hill.w, hill.d, hill.h}, hex(0x68944A)));
    }
    for (const WheatField& field : site.plan.wheat_fields) {
        site.props.push_back(
            town_prop(PropKind::wheat, field.x, field.y, {field.w, field.d, 0.8F}, hex(0xE2C05A)));
        const float x = field.x + field.w / 2 + 0.9F;
        const float y = field.y + field.d / 4;
        if (!site.is_clear(x, y, 0.8F, 0.7F)) continue;
        site.index.insert(x, y, 0.45F, 0.45F, BoxTag::Thing);
        site.props.push_back(town_prop(PropKind::sack, x, y, {0.6F, 0.6F, 0.75F}, hex(0xCEB88C)));
    }
}

void build_paths(Site& site) {
    const auto surface_color = [&](PathSurface surface) {
        switch (surface) {
        case 2: return hex(0xA48662);
        case 3: return hex(0xBAB2A4);
        case 4: return site.palette[9];
        default: return site.palette[14];
        }
    };
    for (const TownPath& path : site.plan.paths) {
        site.paths.push_back({path.points, path.width * 0.5F, path.surface <= 1, path.surface,
                              path.color.value_or(surface_color(path.surface))});
    }
}

} // namespace arch

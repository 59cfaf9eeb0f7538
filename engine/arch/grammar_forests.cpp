// Forests take the ground that everything else has left.
#include "engine/arch/grammar.h"

#include <algorithm>
#include <cmath>

namespace arch {

namespace {

constexpr std::array GREENS{hex(0x488642), hex(0x609246), hex(0x386C3E), hex(0x8E9444)};
constexpr std::array BLOSSOMS{hex(0xE4C65C), hex(0xDA7680), hex(0xA498E0)};

PropKind pick_tree(std::string_view species, Random& random) {
    if (species == "oak") return PropKind::tree;
    const float draw = random.unit();
    if (species == "pine") return draw < 0.8F ? PropKind::pine : PropKind::tree;
    if (species == "willow") return draw < 0.65F ? PropKind::willow : PropKind::tree;
    return draw < 0.56F ? PropKind::tree : draw < 0.88F ? PropKind::pine : PropKind::willow;
}

void plant_bush(Site& site, float x, float y, Random& random) {
    site.index.insert(x, y, 0.72F, 0.72F, BoxTag::Thing);
    const float w = 1.1F + 0.4F * random.unit();
    const float d = 1.1F + 0.4F * random.unit();
    const float h = 0.75F + 0.3F * random.unit();
    CartProp bush = solid_prop(PropKind::bush, x, y, {w, d, h}, GREENS[random.below(2)]);
    bush.roof_color = BLOSSOMS[random.below(3)];
    site.props.push_back(bush);
    if (random.unit() < 0.55F) {
        site.props.push_back(town_prop(PropKind::flower, x + 0.9F, y + 0.5F, {1.3F, 0.75F, 0.3F},
                                       BLOSSOMS[random.below(3)]));
    }
}

void plant_undergrowth(Site& site, float x, float y, Random& random) {
    const auto add = [&](PropKind kind, float dx, float dy, Size size, uint32_t color) -> CartProp& {
        return site.props.emplace_back(town_prop(kind, x + dx, y + dy, size, hex(color)));
    };
    const float draw = random.unit();
    if (draw < 0.24F) {
        add(PropKind::fern, 0.85F, 0.65F, {0.75F, 0.75F, 0.45F}, 0x4C8042);
    } else if (draw < 0.36F) {
        add(PropKind::bush, -0.95F, 0.75F, {1.05F, 1.05F, 0.75F}, 0x609246).roof_color = BLOSSOMS[random.below(3)];
    } else if (draw < 0.44F) {
        add(PropKind::firewood, 0.95F, 0.55F, {1.1F, 0.55F, 0.45F}, 0x76563A);
    } else if (draw < 0.5F) {
        add(PropKind::rock, -0.85F, 0.6F, {0.9F, 0.8F, 0.55F}, 0x8A8A80);
    }
}

void plant_tree(Site& site, std::string_view species, float x, float y, Random& random) {
    const PropKind kind = pick_tree(species, random);
    site.index.insert(x, y, 0.88F, 0.88F, BoxTag::Thing);
    const float h = 0.88F + 0.4F * random.unit();
    site.props.push_back(solid_prop(kind, x, y, {1.2F, 1.2F, h}, GREENS[random.below(4)]));
    plant_undergrowth(site, x, y, random);
}

bool has_room(const Site& site, const Forest& forest, float x, float y) {
    if (std::fabs(y) > site.half_h - 1.2F) return false;
    if (forest.clearing && std::hypot(x - forest.clearing->x, y - forest.clearing->y) < forest.clearing->r) {
        return false;
    }
    const bool on_path = std::ranges::any_of(site.paths, [&](const PathRibbon& path) {
        return spatial::distance_to_polyline({x, y}, path.points) < path.half_width + 1.35F;
    });
    return !on_path && site.is_clear(x, y, 1.1F, 1.2F);
}

// 0 at the forest's edge, 1 well inside.
float depth_inside(const Forest& forest, float x, float y) {
    const auto depth = [](float offset, float size) {
        return num::clamp((size / 2 - std::fabs(offset)) / (0.32F * size), 0.0F, 1.0F);
    };
    return std::fmin(depth(x - forest.x, forest.w), depth(y - forest.y, forest.d));
}

void plant_forest(Site& site, const Forest& forest) {
    Random random = site.stream(0x713ECE35742B99AC, forest.id);
    const float spacing = num::clamp(4.6F / std::sqrt(num::clamp(forest.density, 0.2F, 1.5F)), 3.2F, 6.0F);
    const int32_t columns = num::clamp(num::to_i32(std::floor(forest.w / spacing)), 2, 22);
    const int32_t rows = num::clamp(num::to_i32(std::floor(forest.d / spacing)), 2, 18);
    const float cell_w = forest.w / static_cast<float>(columns);
    const float cell_h = forest.d / static_cast<float>(rows);
    for (int32_t j = 0; j < rows; ++j) {
        for (int32_t i = 0; i < columns; ++i) {
            const float x = forest.x - forest.w / 2 + cell_w * (static_cast<float>(i) + 0.5F) - 0.34F * cell_w +
                            0.68F * cell_w * random.unit();
            if (std::fabs(x) > site.half_w - 1.2F) continue;
            const float y = forest.y - forest.d / 2 + cell_h * (static_cast<float>(j) + 0.5F) - 0.34F * cell_h +
                            0.68F * cell_h * random.unit();
            if (!has_room(site, forest, x, y)) continue;
            if (depth_inside(forest, x, y) < 0.22F && random.unit() < 0.45F) plant_bush(site, x, y, random);
            else plant_tree(site, forest.species, x, y, random);
        }
    }
}

} // namespace

void plant_forests(Site& site) {
    for (const Forest& forest : site.plan.forests) plant_forest(site, forest);
}

} // namespace arch

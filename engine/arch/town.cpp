#include "engine/arch/town.h"

#include "engine/arch/grammar.h"
#include "engine/base/table.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cmath>

namespace arch {

namespace {

// --- Palettes ---

struct PalettePreset {
    std::string_view name; // as a plan may ask for it
    std::array<uint32_t, 16> colors;
};
constexpr auto PALETTES = table_by_kind<ArchStyle::kyoto, PalettePreset>({
    {ArchStyle::plain,
     {"warm_stone", {0xE0CEB2, 0xD4C0A2, 0xC6B8A4, 0xE4C29E, 0xA45842, 0x747A86, 0x8E6048, 0xA8A298,
                     0xECE2CE, 0x845E3E, 0xC25240, 0xD6A248, 0x487E76, 0x427E8C, 0xB8AC96, 0x5C9048}}},
    {ArchStyle::harbor,
     {"harbor_pastel", {0xEACEAE, 0xDA947C, 0xE8E0CC, 0xB0C4C6, 0xB05E48, 0x9C5644, 0x60808A, 0xB8B2A8,
                        0xF2ECE0, 0x8A6244, 0xC64E42, 0x3E8684, 0xE2A84C, 0x387E90, 0xC6BEAE, 0x548C52}}},
    {ArchStyle::alpine,
     {"moss_ruin", {0xE2DCD0, 0xD6CEC2, 0xC6C0B4, 0xDCD4C4, 0x7C564A, 0x666E76, 0x90443A, 0x9E9A92,
                    0xECE4D6, 0x704C34, 0xA43632, 0xD8AE4A, 0x4A766C, 0x407686, 0xAEA89A, 0x4E8048}}},
    {ArchStyle::sandstone,
     {"sandstone", {0xD49C7C, 0xE0AE88, 0xC6886A, 0xE6C29A, 0xAE6046, 0xBA7C54, 0x905442, 0xC09072,
                    0xF0DEC2, 0x805638, 0xDA7638, 0xC2444E, 0x448682, 0x3A7A88, 0xC4A686, 0x588A4A}}},
    {ArchStyle::mohalla,
     {"", {0xE2C49A, 0xA4C4BC, 0xDA947E, 0xEAD6A4, 0xA85C46, 0x7E8086, 0x94684E, 0xAEA69C,
           0xF0E8D8, 0x7E5638, 0xD6603E, 0x44888E, 0xE4B044, 0x387880, 0xB0A492, 0x569048}}},
    {ArchStyle::timber,
     {"", {0xB0845C, 0xDACAB0, 0x9E744E, 0xC4A27C, 0x7E5C44, 0x6C746E, 0x9C6242, 0x98948C,
           0xE4D8C2, 0x745034, 0xBA5240, 0xD4A24C, 0x4C7A60, 0x3E7684, 0xA48E70, 0x528644}}},
    {ArchStyle::urban,
     {"urban_slate", {0xD4D6DA, 0xBAC0C6, 0xE0D8CE, 0xB09286, 0x5C626C, 0x747A84, 0x4E5662, 0xA4A8AE,
                      0xECEEF0, 0x86684E, 0xD85644, 0x3A92A4, 0xEAB242, 0x367692, 0x989CA2, 0x548A52}}},
    {ArchStyle::kyoto,
     {"kyoto_cedar", {0xE8E2D4, 0xC6BAA6, 0xE0DACE, 0x8E6A4E, 0x484E58, 0x565C64, 0x6C564A, 0x9A9892,
                      0xF0ECE2, 0x5E402C, 0xC23A30, 0xE2B248, 0x4A806C, 0x3A7A88, 0xB0AA9E, 0x52884C}}},
});

TownPalette choose_palette(const WorldPlan& plan) {
    const auto* preset = std::ranges::find(PALETTES, plan.palette, &PalettePreset::name);
    if (plan.palette.empty() || preset == PALETTES.end()) preset = &PALETTES[static_cast<size_t>(plan.style)];
    TownPalette palette;
    std::ranges::transform(preset->colors, palette.begin(), hex);
    return palette;
}

// --- Places to keep clear ---

float clearance(EntityRole role) {
    switch (role) {
    case EntityRole::pickup: return 1.35F;
    case EntityRole::foe: return 1.4F;
    case EntityRole::goal: return 2.1F;
    case EntityRole::npc: return 1.5F;
    default: return 1.2F;
    }
}

spatial::ObstacleSet find_obstacles(const WorldPlan& plan, const CartRecord& cart) {
    const Vec2 start{cart.player.x, cart.player.y};
    spatial::ObstacleSet obstacles;
    obstacles.discs.push_back({start, 2.2F});
    for (const CartEntity& entity : cart.entities) {
        for (const Vec3& at : entity.positions) {
            if (at.z <= 1) obstacles.discs.push_back({{at.x, at.y}, clearance(entity.role)});
        }
    }
    for (const TownPath& path : plan.paths) {
        obstacles.polylines.push_back({path.points, std::fmax(1.0F, path.width * 0.5F)});
    }
    if (plan.paths.empty()) {
        const auto goal = std::ranges::find_if(cart.entities, [](const CartEntity& entity) {
            return entity.role == EntityRole::goal && !entity.positions.empty();
        });
        if (goal != cart.entities.end() && goal->positions[0].z < 1) {
            obstacles.segments.push_back({start, {goal->positions[0].x, goal->positions[0].y}, 1.4F});
        }
    }
    if (cart.tactics) {
        const auto cells = static_cast<float>(std::max(cart.tactics->cols, cart.tactics->rows));
        obstacles.discs.push_back({{0, 0}, 1.1F * cells});
    }
    return obstacles;
}

// --- Interiors ---

RoomKind upper_room(RoomKind ground) {
    switch (ground) {
    case RoomKind::parlour: return RoomKind::parlour;
    case RoomKind::shop: return RoomKind::storage;
    case RoomKind::chapel: return RoomKind::study;
    default: return RoomKind::bedroom;
    }
}

// The ground floors in the order of their buildings, then the upper floors in the same order.
std::vector<CartRecord> build_interiors(const WorldPlan& plan, const std::vector<BuildingRecord>& buildings,
                                        const TownPalette& palette, const CartRecord& cart) {
    constexpr size_t MAX_INTERIORS = 8;
    std::vector<CartRecord> interiors;
    interiors.reserve(buildings.size() * 2);
    const auto build = [&](const BuildingRecord& building, const InteriorPlace& place) {
        interiors.push_back(build_interior(building, place, plan.seed, plan.style, palette, cart));
    };
    std::vector<uint32_t> with_upper;
    for (uint32_t i = 0; i < buildings.size(); ++i) {
        const size_t next = buildings.size() + with_upper.size();
        InteriorPlace place{i, {}, {}};
        if (buildings[i].floors >= 2 && next < MAX_INTERIORS) {
            place.upper = static_cast<uint32_t>(next);
            with_upper.push_back(i);
        }
        build(buildings[i], place);
    }
    for (const uint32_t below : with_upper) {
        BuildingRecord upper = buildings[below];
        upper.name += "_upper";
        upper.room = upper_room(upper.room);
        build(upper, {static_cast<uint32_t>(interiors.size()), {}, below});
    }
    return interiors;
}

} // namespace

TownResult build_town(const WorldPlan& plan, const CartRecord& cart) {
    const TownPalette palette = choose_palette(plan);
    const spatial::ObstacleSet obstacles = find_obstacles(plan, cart);
    const CartArena& arena = cart.arena;
    Site site = realise_plan(plan, palette, cart.props, obstacles, arena.half_w, arena.half_h, arena.round);
    std::vector<CartRecord> interiors = build_interiors(plan, site.records, palette, cart);
    decor::layout(plan, cart, palette, site.anchors, site.paths, obstacles, site.props, site.index);

    CartRecord ground; // with the town's water in place of the cart's
    ground.arena = cart.arena;
    ground.terrain = cart.terrain;
    ground.waters = site.waters;
    ground.player = cart.player;
    const bool foes_have_places = !cart.tactics && cart.wave_mode == WaveMode::none; // in battles these are cells
    if (foes_have_places) ground.goal_kind = cart.goal_kind;
    const Vec2 start =
        nav::ensure_reachable(ground, cart.props, cart.entities, {cart.player.x, cart.player.y}, site.props);
    return {std::move(site.props), std::move(site.paths), std::move(site.slabs), std::move(site.waters),
            std::move(interiors), start};
}

} // namespace arch

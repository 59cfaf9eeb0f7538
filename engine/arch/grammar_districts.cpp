// Enclosures and districts only plan: they add walls and buildings to those that are still to be built.
#include "engine/arch/grammar.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cmath>

namespace arch {

namespace {

struct Side {
    std::string_view word;
    std::string_view letter;
    Vec2 from; // corners: 0 for x0 or y0, 1 for x1 or y1
    Vec2 to;
};
constexpr std::array<Side, 4> SIDES{{
    {"north", "n", {0, 0}, {1, 0}},
    {"east", "e", {1, 0}, {1, 1}},
    {"south", "s", {0, 1}, {1, 1}},
    {"west", "w", {0, 0}, {0, 1}},
}};

struct Corner {
    std::string_view label;
    Vec2 at;
    std::array<uint8_t, 2> sides; // of the table above
    bool landmark;
};
constexpr std::array<Corner, 4> CORNERS{{
    {"nw", {0, 0}, {0, 3}, true},
    {"ne", {1, 0}, {0, 1}, false},
    {"se", {1, 1}, {2, 1}, true},
    {"sw", {0, 1}, {2, 3}, false},
}};

void plan_corner_tower(Site& site, const Enclosure& enclosure, const Corner& corner, Vec2 at) {
    const bool taken = std::ranges::any_of(site.buildings, [&](const PlanBuilding& building) {
        return std::hypot(building.x - at.x, building.y - at.y) < 2.2F;
    });
    if (taken || site.obstacles.blocks_box(at.x, at.y, 1.5F, 1.5F)) return;
    const bool domed = site.plan.style == ArchStyle::harbor || site.plan.style == ArchStyle::sandstone;
    PlanBuilding tower;
    tower.id = text::format("{}_t_{}", enclosure.id, corner.label);
    tower.purpose = BuildingPurpose::tower;
    tower.x = at.x;
    tower.y = at.y;
    tower.w = tower.d = 2.8F;
    tower.floors = enclosure.h >= 2.8F ? 3 : 2;
    tower.roof = domed ? RoofShape::dome : RoofShape::cone;
    tower.material = MaterialKind::stone;
    tower.landmark = corner.landmark;
    tower.condition = enclosure.condition;
    site.buildings.push_back(std::move(tower));
}

BuildingPurpose row_purpose(DistrictKind kind, uint32_t place) {
    switch (kind) {
    case DistrictKind::market: return place == 0 ? BuildingPurpose::shop : BuildingPurpose::house;
    case DistrictKind::harbor: return BuildingPurpose::storehouse;
    case DistrictKind::castle: return BuildingPurpose::workshop;
    case DistrictKind::monastery: return BuildingPurpose::library;
    default: return BuildingPurpose::house;
    }
}

bool is_free(const Site& site, float x, float y, float w, float d) {
    if (site.obstacles.blocks_box(x, y, w / 2 + 0.3F, d / 2 + 0.3F)) return false;
    if (site.index.overlaps(x, y, w / 2 + 0.2F, d / 2 + 0.2F)) return false;
    // Planned buildings have not taken their ground yet.
    return std::ranges::none_of(site.buildings, [&](const PlanBuilding& other) {
        return std::fabs(other.x - x) < (other.w + w) / 2 && std::fabs(other.y - y) < (other.d + d) / 2;
    });
}

// Houses along the north edge.
void plan_row(Site& site, const District& district) {
    Random random = site.stream(0xA6CD7D85D37E99AC, district.id);
    const float spacing = num::clamp(district.w / static_cast<float>(district.buildings), 3.8F, 6.2F);
    const float y = std::fmin(site.half_h - 3, std::fmax(2.6F - site.half_h, district.y - district.d / 2 - 1.6F));
    const float last_x = site.half_w - 2.8F;
    bool moves = false;
    for (uint32_t i = 0; i < district.buildings; ++i) {
        const float wider = random.unit();
        const float deeper = random.unit();
        float x = num::clamp(spacing * (static_cast<float>(i) + 0.5F) + district.x - district.w / 2, -last_x, last_x);
        const float w = std::fmin(3.6F + 1.2F * wider, spacing - 0.15F);
        const float d = 2.9F + 0.7F * deeper;
        const auto fits = [&] { return is_free(site, x, y, w, d) && !stands_in_wing(site, x, y, w, d); };
        // A house that would stand in a wing goes on to the next free place, and those behind it make room.
        moves |= stands_in_wing(site, x, y, w, d);
        while (moves && !fits() && x + 0.25F <= last_x) x += 0.25F;
        if (!fits()) continue;
        const bool market = district.kind == DistrictKind::market;
        PlanBuilding house;
        house.id = text::format("{}_auto_b{}", district.id, i);
        house.purpose = row_purpose(district.kind, i);
        house.facing = false;
        house.x = x;
        house.y = y;
        house.w = w;
        house.d = d;
        house.floors = i % 2 == 0 ? 2 : 1;
        house.balcony = i % 2 == 0;
        house.condition = district.condition;
        house.enterable = i == 0 && (market || district.kind == DistrictKind::monastery);
        if (i == 0 && market) house.awning = site.palette[10];
        site.buildings.push_back(std::move(house));
    }
}

} // namespace

void plan_enclosures(Site& site) {
    for (const Enclosure& enclosure : site.plan.enclosures) {
        const auto corner_at = [&](Vec2 corner) {
            return Vec2{corner.x > 0 ? enclosure.x1 : enclosure.x0, corner.y > 0 ? enclosure.y1 : enclosure.y0};
        };
        std::array<bool, SIDES.size()> walled{};
        for (size_t i = 0; i < SIDES.size(); ++i) {
            const Side& side = SIDES[i];
            walled[i] = std::ranges::none_of(enclosure.open_sides, [&](const std::string& open) {
                return open == side.word || open == side.letter;
            });
            if (!walled[i]) continue;
            site.walls.push_back({.id = text::format("{}_{}", enclosure.id, side.letter),
                                  .points = {corner_at(side.from), corner_at(side.to)},
                                  .h = enclosure.h,
                                  .thickness = 0.9F,
                                  .battlements = enclosure.battlements,
                                  .condition = enclosure.condition,
                                  .material = MaterialKind::stone});
        }
        if (!enclosure.corner_towers) continue;
        for (const Corner& corner : CORNERS) {
            if (!walled[corner.sides[0]] && !walled[corner.sides[1]]) continue;
            plan_corner_tower(site, enclosure, corner, corner_at(corner.at));
        }
    }
}

void plan_districts(Site& site) {
    for (const District& district : site.plan.districts) {
        const bool market = district.kind == DistrictKind::market;
        if (market || district.kind == DistrictKind::castle || district.kind == DistrictKind::monastery) {
            const uint8_t kind = market ? 0 : 1;
            site.slabs.push_back({district.x, district.y, 0.48F * district.w, 0.48F * district.d, site.palette[14],
                                  kind, 1});
        }
        if (district.buildings > 0) plan_row(site, district);
    }
}

} // namespace arch

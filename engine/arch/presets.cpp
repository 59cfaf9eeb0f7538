#include "engine/arch/presets.h"

#include "engine/record/fields.h"

#include <algorithm>

namespace arch {

namespace {

// The arena that a layout is stretched to.
struct TownSite {
    float half_w = 0;
    float half_h = 0;
    float sx = 1;
    float sy = 1;

    Vec2 at(float x, float y) const { return {x * sx, y * sy}; }
    Vec2 south_gate() const { return {0, half_h - 2}; }
};

constexpr PathSurface PAVING = 1;
constexpr PathSurface DIRT = 2;

void add_fortified_village(const TownSite& site, WorldPlan& plan) {
    const auto [half_w, half_h, sx, sy] = site;
    plan.paths.push_back({.id = "main_road",
                          .points = {site.south_gate(), site.at(0, 4), site.at(-9, -5)},
                          .width = 2.4F});
    plan.paths.push_back({.id = "east_lane",
                          .points = {site.at(0, 4), site.at(13, 4), site.at(13, -6)},
                          .width = 2,
                          .surface = DIRT});

    plan.walls.push_back({.id = "curtain_n",
                          .points = {site.at(-19, -13), site.at(19, -13)},
                          .h = 3.1F,
                          .thickness = 0.9F,
                          .battlements = true,
                          .material = MaterialKind::stone});
    plan.walls.push_back({.id = "curtain_s",
                          .points = {site.at(-19, 11), site.at(19, 11)},
                          .h = 2.2F,
                          .thickness = 0.85F,
                          .battlements = true,
                          .condition = Condition::mended,
                          .material = MaterialKind::stone});

    plan.buildings.push_back({.id = "watch_nw",
                              .purpose = BuildingPurpose::tower,
                              .x = -19 * sx, .y = -13 * sy, .w = 3.4F, .d = 3.4F,
                              .floors = 3,
                              .roof = RoofShape::cone,
                              .material = MaterialKind::stone,
                              .landmark = true,
                              .balcony = false});
    plan.buildings.push_back({.id = "watch_ne",
                              .purpose = BuildingPurpose::tower,
                              .x = 19 * sx, .y = -13 * sy, .w = 3.2F, .d = 3.2F,
                              .floors = 3,
                              .roof = RoofShape::cone,
                              .material = MaterialKind::stone,
                              .condition = Condition::overgrown,
                              .balcony = false});
    plan.buildings.push_back({.id = "hearth_inn",
                              .purpose = BuildingPurpose::inn,
                              .wings = {{.side = "east", .w = 3.4F, .d = 3, .floors = 1, .roof = RoofShape::hip}},
                              .facing = false,
                              .x = -9 * sx, .y = -7.5F * sy, .w = 5.8F, .d = 3.8F,
                              .floors = 2,
                              .roof = RoofShape::gable,
                              .material = MaterialKind::plaster,
                              .enterable = true,
                              .room = RoomKind::inn,
                              .balcony = true,
                              .awning = RGB{192, 82, 62}});

    plan.districts.push_back({.id = "market_sq",
                              .kind = DistrictKind::market,
                              .x = 6 * sx, .y = -sy, .w = 11.4F * sx, .d = 5.5F * sy,
                              .density = 0.8F,
                              .buildings = 2});
}

void add_canal_town(const TownSite& site, WorldPlan& plan) {
    const auto [half_w, half_h, sx, sy] = site;
    plan.waterways.push_back({.id = "main_canal", .x0 = -half_w, .y0 = 1.5F, .x1 = half_w, .y1 = 1.5F, .width = 4.8F});

    plan.paths.push_back({.id = "west_bridge_rd", .points = {site.at(-9, 13), site.at(-9, -9)}, .surface = PAVING});
    plan.paths.push_back({.id = "east_bridge_rd", .points = {site.at(9, 13), site.at(9, -9)}, .surface = PAVING});

    const bool narrow = sx < 0.65F; // then the market lies between the roads
    plan.districts.push_back({.id = "north_market",
                              .kind = DistrictKind::market,
                              .x = 0, .y = -8 * sy, .w = (narrow ? 14 : 22) * sx, .d = (narrow ? 7 : 9) * sy,
                              .density = 0.85F,
                              .buildings = 3});
    plan.districts.push_back({.id = "south_dock",
                              .kind = DistrictKind::harbor,
                              .x = 0, .y = 8.5F * sy, .w = 22 * sx, .d = 7 * sy,
                              .density = 0.8F});
    // On the quay, between the roads or west of them: in front of a bridge it would hide who crosses.
    const float between = 9 * sx - 4.1F;
    const PlanBuilding warehouse{.id = "dock_warehouse",
                                 .purpose = BuildingPurpose::storehouse,
                                 .facing = false,
                                 .x = between > 3.2F ? between : -9 * sx - 4.1F, .y = 6.2F, .w = 5.4F, .d = 3.6F,
                                 .floors = 2};
    if (half_w > 13 && half_h > 9) plan.buildings.push_back(warehouse);
}

void add_hillside_monastery(const TownSite& site, WorldPlan& plan) {
    const auto [half_w, half_h, sx, sy] = site;
    plan.paths.push_back({.id = "pilgrim_path",
                          .points = {site.south_gate(), site.at(0, 4.5F)},
                          .surface = PAVING});

    plan.courtyards.push_back({.id = "main_cloister",
                               .x = 0, .y = -1.5F * sy, .w = 16 * sx, .d = 12 * sy,
                               .centerpiece = "fountain",
                               .condition = Condition::overgrown});

    plan.buildings.push_back({.id = "abbey_sanctuary",
                              .purpose = BuildingPurpose::temple,
                              .wings = {{.side = "east", .w = 4.2F, .d = 3.4F, .floors = 1, .roof = RoofShape::flat,
                                         .condition = Condition::ruined}},
                              .facing = false,
                              .x = -6 * sx, .y = -11 * sy, .w = 6.4F, .d = 4.2F,
                              .floors = 2,
                              .roof = RoofShape::flat,
                              .material = MaterialKind::plaster,
                              .condition = Condition::overgrown,
                              .enterable = true,
                              .room = RoomKind::chapel,
                              .landmark = true,
                              .balcony = true});

    plan.districts.push_back({.id = "ruin_garden",
                              .kind = DistrictKind::ruins,
                              .x = 11 * sx, .y = 6 * sy, .w = 10 * sx, .d = 8 * sy,
                              .density = 0.75F,
                              .condition = Condition::ruined});
}

using Layout = void (*)(const TownSite&, WorldPlan&);
constexpr cart::Words<Layout> LAYOUTS[] = {
    {add_fortified_village, "fort village fortified_village"},
    {add_canal_town, "harbor canal_town canal_market"},
    {add_hillside_monastery, "monastery hillside_monastery"},
};

} // namespace

void apply_world_preset(std::string_view name, float half_w, float half_h, WorldPlan& plan) {
    const TownSite site{half_w, half_h, std::clamp(half_w / 30, 0.55F, 1.35F), std::clamp(half_h / 22, 0.55F, 1.35F)};
    if (const std::optional<Layout> add = cart::find_word(name, LAYOUTS)) (*add)(site, plan);
}

} // namespace arch

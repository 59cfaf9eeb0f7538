#include "engine/arch/town.h"

#include "engine/codec/json.h"

#include <gtest/gtest.h>

namespace {

std::optional<WorldPlan> read_plan(std::string_view json, float half_w = 30, float half_h = 22) {
    return arch::read_world_plan(json::parse(json).value(), half_w, half_h);
}

template <class Record>
std::vector<std::string> ids(const std::vector<Record>& records) {
    std::vector<std::string> ids;
    for (const Record& record : records) ids.push_back(record.id);
    return ids;
}

using Ids = std::vector<std::string>;

TEST(WorldPlan, NeedsAnObject) {
    EXPECT_FALSE(read_plan("[]"));
    EXPECT_FALSE(read_plan(R"("village")"));
    EXPECT_FALSE(read_plan("null"));
    const std::optional<WorldPlan> plan = read_plan("{}");
    ASSERT_TRUE(plan);
    EXPECT_EQ(plan->seed, 1337u);
    EXPECT_EQ(plan->density, 0.75F);
    EXPECT_TRUE(plan->use_wfc);
    EXPECT_EQ(plan->palette, "");
    EXPECT_TRUE(plan->buildings.empty() && plan->waterways.empty() && plan->districts.empty());
}

TEST(WorldPlan, ReadsAnySeed) {
    for (const auto& [json, seed] : std::initializer_list<std::pair<const char*, uint64_t>>{
             {R"({"seed": " 42 "})", 42}, {R"({"seed": 0})", 1}, {R"({"seed": -5})", 1}, {R"({"seed": "x"})", 1337},
             {R"({"seed": 1e30})", UINT64_MAX}, {R"({"seed": "nan"})", 1}, {R"({"seed": 7.9})", 7},
             {R"({"SEED": 3, "seed": 4})", 3}}) {
        EXPECT_EQ(read_plan(json)->seed, seed) << json;
    }
}

TEST(WorldPlan, DropsUnusableLinesAndNamesTheRestByTheirPlace) {
    std::string many = R"({"paths": [{"points": [[1, 2]]}, {"points": [["3", 99], 5]}, {"id": " Lane ", "points": [[], []]})";
    for (int i = 3; i < 20; ++i) many += R"(, {"points": [[0, 0], [1, 1]]})";
    many += R"(], "waterways": [1, 2, 3, 4, 5, 6, 7, 8, 9], "walls": [{}, {"id": "", "points": [[0, 0], [1, 1]]}]})";
    const WorldPlan plan = *read_plan(many);
    EXPECT_EQ(plan.paths.size(), 15u);
    EXPECT_EQ(plan.paths[0].id, "path_1");
    EXPECT_EQ(plan.paths[0].points[0].x, 3);
    EXPECT_EQ(plan.paths[0].points[0].y, 22);
    EXPECT_EQ(plan.paths[0].points[1].x, 0);
    EXPECT_EQ(plan.paths[1].id, " Lane ");
    EXPECT_EQ(plan.paths.back().id, "path_15");
    EXPECT_EQ(plan.waterways.size(), 8u);
    EXPECT_EQ(ids(plan.walls), Ids{"wall_1"});
}

TEST(WorldPlan, EndsWaterwaysAtTheirPointsOrTheArena) {
    const WorldPlan plan = *read_plan(R"({"waterways": [{}, {"points": [[1, 2], [50, 4]], "y0": 3}, {"y0": 5}]})");
    const auto ends = [&](size_t i) {
        const Waterway& water = plan.waterways[i];
        return std::array{water.x0, water.y0, water.x1, water.y1};
    };
    EXPECT_EQ(ends(0), (std::array{-30.0F, 0.0F, 30.0F, 0.0F}));
    EXPECT_EQ(ends(1), (std::array{1.0F, 3.0F, 34.0F, 4.0F}));
    EXPECT_EQ(ends(2), (std::array{-30.0F, 5.0F, 30.0F, 5.0F}));
    EXPECT_EQ(plan.waterways[0].width, 4.6F);
    EXPECT_TRUE(plan.waterways[0].quay);
}

TEST(WorldPlan, SizesBuildingsByTheirPurpose) {
    const WorldPlan plan = *read_plan(R"({"buildings": [
        {"purpose": "Lighthouse", "facing": "west", "wings": [{"condition": 3}, {}]},
        {"purpose": "lighthouse", "w": 40, "floors": 2.9, "facing_nw": "yes", "material": "Cobble", "balcony": false},
        {"purpose": "fort", "facing": "South", "facing_nw": true, "x": 99, "roof": "pyramid"}]})");
    const PlanBuilding& tower = plan.buildings[0];
    EXPECT_EQ(tower.w, 3.2F);
    EXPECT_EQ(tower.floors, 3);
    EXPECT_EQ(tower.facing, std::nullopt);
    EXPECT_EQ(tower.balcony, std::nullopt);
    EXPECT_EQ(tower.wings[0].condition, Condition::intact);
    EXPECT_EQ(tower.wings[1].condition, std::nullopt);
    const PlanBuilding& wide = plan.buildings[1];
    EXPECT_EQ(wide.w, 12);
    EXPECT_EQ(wide.floors, 2);
    EXPECT_EQ(wide.facing, true);
    EXPECT_EQ(wide.material, MaterialKind::stone);
    EXPECT_EQ(wide.balcony, false);
    const PlanBuilding& house = plan.buildings[2];
    EXPECT_EQ(house.purpose, BuildingPurpose::house);
    EXPECT_EQ(house.facing, false);
    EXPECT_EQ(house.x, 28.5F);
    EXPECT_EQ(house.roof, std::nullopt);
}

TEST(WorldPlan, ClampsWhatIsGivenButNoDefaults) {
    const WorldPlan plan = *read_plan(R"({"density": 0.1, "forests": [{}, {"density": 0.1, "clearing": [50, "x", 1]}],
                                          "enclosures": [{}, {"x0": -20, "open_sides": [" North ", "", 4]}]})",
                                      10, 8);
    EXPECT_EQ(plan.forests[0].density, 0.1F);
    EXPECT_EQ(plan.forests[1].density, 0.2F);
    EXPECT_EQ(plan.forests[1].clearing->x, 10);
    EXPECT_EQ(plan.forests[1].clearing->r, 2);
    EXPECT_EQ(plan.enclosures[0].x0, -16);
    EXPECT_EQ(plan.enclosures[1].x0, -9);
    EXPECT_EQ(plan.enclosures[1].open_sides, Ids{"north"});
}

TEST(WorldPlan, ReadsColoursFromArraysOnly) {
    const WorldPlan plan = *read_plan(R"({"mountains": [{"color": [300, -4, 127.5]}, {"color": [10, "x", "20", 5]},
                                                        {"color": [10, 20]}, {"color": "#102030"}]})");
    EXPECT_EQ(plan.mountains[0].color, (RGB{255, 0, 128}));
    EXPECT_EQ(plan.mountains[1].color, (RGB{10, 160, 20}));
    EXPECT_EQ(plan.mountains[2].color, std::nullopt);
    EXPECT_EQ(plan.mountains[3].color, std::nullopt);
    EXPECT_EQ(plan.mountains[0].y, -18);
}

TEST(WorldPresets, StretchToTheArena) {
    const WorldPlan small = *read_plan(R"({"preset": "Fortified-Village"})", 10, 8);
    EXPECT_EQ(ids(small.buildings), (Ids{"watch_nw", "watch_ne", "hearth_inn"}));
    EXPECT_FLOAT_EQ(small.walls[0].points[0].x, -10.45F);
    EXPECT_FLOAT_EQ(small.walls[0].points[0].y, -7.15F);
    EXPECT_EQ(small.paths[0].points[0].y, 6);
    const WorldPlan large = *read_plan(R"({"preset": "hillside monastery"})", 45, 33);
    EXPECT_FLOAT_EQ(large.courtyards[0].w, 16 * 1.35F);
    EXPECT_EQ(large.buildings[0].wings[0].condition, Condition::ruined);
}

TEST(WorldPresets, StandBackBehindTheCartsOwnTown) {
    EXPECT_EQ(ids(read_plan(R"({"preset": "harbor", "paths": [{"points": [[0, 0], [1, 1]]}]})")->paths),
              (Ids{"path_0", "west_bridge_rd", "east_bridge_rd"}));
    EXPECT_TRUE(read_plan(R"({"preset": "harbor", "buildings": [{}]})")->paths.empty());
    EXPECT_TRUE(read_plan(R"({"preset": "abbey"})")->paths.empty());
    // A wall without a line is none.
    EXPECT_FALSE(read_plan(R"({"preset": "harbor", "walls": [{}]})")->paths.empty());
}

} // namespace

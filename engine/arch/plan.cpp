#include "engine/arch/town.h"

#include "engine/arch/keywords.h"
#include "engine/arch/presets.h"
#include "engine/base/table.h"
#include "engine/record/fields.h"

#include <algorithm>

namespace arch {

namespace {

// What bounds the places of a plan, and what its lists fall back on.
struct PlanReader {
    float half_w = 0;
    float half_h = 0;
    float density = 0; // of the whole town
};

// --- Single values ---

float read_number(const JsonValue& value, std::string_view key, float other, float min, float max) {
    return cart::lenient_f32(json::get(value, key), other, min, max);
}

bool read_flag(const JsonValue& value, std::string_view key, bool other) {
    return cart::lenient_bool(json::get(value, key)).value_or(other);
}

std::string read_keyword(const JsonValue& value, std::string_view key) {
    return cart::keyword(json::get(value, key));
}

std::optional<RGB> read_color(const JsonValue& value, std::string_view key) {
    return read_plan_color(json::get(value, key));
}

uint8_t read_floors(const JsonValue& value, uint8_t other) {
    return cart::lenient_int<uint8_t>(json::get(value, "floors"), other, 1, 4);
}

Condition read_condition(const JsonValue& value) { return condition_from_keyword(read_keyword(value, "condition")); }

// A coordinate that may lie `beyond` the arena's edge, or has to keep off it when that is negative.
float read_x(const PlanReader& reader, const JsonValue& value, float other, float beyond) {
    const float end = reader.half_w + beyond;
    return cart::lenient_f32(value, other, -end, end);
}
float read_y(const PlanReader& reader, const JsonValue& value, float other, float beyond) {
    const float end = reader.half_h + beyond;
    return cart::lenient_f32(value, other, -end, end);
}

std::vector<Vec2> read_points(const PlanReader& reader, const JsonValue& value, float beyond) {
    const std::span<const JsonValue> list = json::get(value, "points").items();
    std::vector<Vec2> points;
    for (const JsonValue& pair : list.first(std::min<size_t>(16, list.size()))) {
        points.push_back({read_x(reader, json::at(pair, 0), 0, beyond), read_y(reader, json::at(pair, 1), 0, beyond)});
    }
    return points;
}

// --- Records ---

Waterway read_waterway(const PlanReader& reader, const JsonValue& value) {
    constexpr float BEYOND = 4;
    Waterway water;
    water.points = read_points(reader, value, BEYOND);
    const bool has_points = !water.points.empty();
    const Vec2 start = has_points ? water.points.front() : Vec2{-reader.half_w, 0};
    water.x0 = read_x(reader, json::get(value, "x0"), start.x, BEYOND);
    water.y0 = read_y(reader, json::get(value, "y0"), start.y, BEYOND);
    const Vec2 end = has_points ? water.points.back() : Vec2{reader.half_w, water.y0};
    water.x1 = read_x(reader, json::get(value, "x1"), end.x, BEYOND);
    water.y1 = read_y(reader, json::get(value, "y1"), end.y, BEYOND);
    water.width = read_number(value, "width", 4.6F, 2, 14);
    water.color = read_color(value, "color");
    water.quay = read_flag(value, "quay", true);
    return water;
}

TownPath read_path(const PlanReader& reader, const JsonValue& value) {
    return {.points = read_points(reader, value, 0),
            .width = read_number(value, "width", 2.2F, 1, 5),
            .surface = surface_from_keyword(read_keyword(value, "surface")),
            .color = read_color(value, "color")};
}

TownWall read_wall(const PlanReader& reader, const JsonValue& value) {
    return {.points = read_points(reader, value, 0),
            .h = read_number(value, "h", 2.8F, 0.8F, 5.5F),
            .thickness = read_number(value, "thickness", 0.85F, 0.4F, 1.6F),
            .battlements = read_flag(value, "battlements", false),
            .condition = read_condition(value),
            .material = material_from_keyword(read_keyword(value, "material")),
            .color = read_color(value, "color")};
}

Wing read_wing(const JsonValue& value) {
    Wing wing;
    wing.side = read_keyword(value, "side");
    wing.w = read_number(value, "w", 3.2F, 2, 8);
    wing.d = read_number(value, "d", 2.8F, 2, 8);
    wing.floors = read_floors(value, 1);
    wing.roof = roof_from_keyword(read_keyword(value, "roof"));
    if (!json::get(value, "condition").is_null()) wing.condition = read_condition(value);
    return wing;
}

std::vector<Wing> read_wings(const JsonValue& value) {
    const std::span<const JsonValue> list = json::get(value, "wings").items();
    std::vector<Wing> wings;
    for (const JsonValue& item : list.first(std::min<size_t>(4, list.size()))) wings.push_back(read_wing(item));
    return wings;
}

// True: the front faces east.
std::optional<bool> read_facing(const JsonValue& value) {
    constexpr cart::Words<bool> FACINGS[] = {{false, "ne south front"}, {true, "nw east right"}};
    const std::optional<bool> named = cart::find_word(read_keyword(value, "facing"), FACINGS);
    return named ? named : cart::lenient_bool(json::get(value, "facing_nw"));
}

struct BuildingSize {
    float w = 0;
    float d = 0;
    uint8_t floors = 1;
};

constexpr auto BUILDING_SIZES = table_by_kind<BuildingPurpose::gatehouse, BuildingSize>({
    {BuildingPurpose::house, {4.0F, 3.0F, 1}},
    {BuildingPurpose::cottage, {3.2F, 2.6F, 1}},
    {BuildingPurpose::shop, {4.4F, 3.4F, 1}},
    {BuildingPurpose::inn, {5.8F, 3.8F, 2}},
    {BuildingPurpose::teahouse, {5.8F, 3.8F, 2}},
    {BuildingPurpose::manor, {9.0F, 6.8F, 3}},
    {BuildingPurpose::tower, {3.2F, 3.2F, 3}},
    {BuildingPurpose::temple, {5.8F, 4.0F, 2}},
    {BuildingPurpose::library, {5.8F, 4.0F, 2}},
    {BuildingPurpose::workshop, {4.4F, 3.4F, 1}},
    {BuildingPurpose::forge, {4.4F, 3.4F, 1}},
    {BuildingPurpose::mine, {4.0F, 3.0F, 1}},
    {BuildingPurpose::mill, {4.6F, 3.6F, 2}},
    {BuildingPurpose::windmill, {3.0F, 3.0F, 2}},
    {BuildingPurpose::boathouse, {4.4F, 3.2F, 1}},
    {BuildingPurpose::bathhouse, {5.6F, 4.0F, 1}},
    {BuildingPurpose::lodge, {3.0F, 2.6F, 1}},
    {BuildingPurpose::storehouse, {5.4F, 3.6F, 2}},
    {BuildingPurpose::gatehouse, {4.6F, 3.0F, 2}},
});

PlanBuilding read_building(const PlanReader& reader, const JsonValue& value) {
    PlanBuilding building;
    building.purpose = purpose_from_keyword(read_keyword(value, "purpose"));
    const BuildingSize& usual = BUILDING_SIZES[static_cast<size_t>(building.purpose)];
    building.wings = read_wings(value);
    building.facing = read_facing(value);
    building.x = read_x(reader, json::get(value, "x"), 0, -1.5F);
    building.y = read_y(reader, json::get(value, "y"), 0, -1.5F);
    building.z = read_number(value, "z", 0, 0, 6);
    building.w = read_number(value, "w", usual.w, 2.2F, 12);
    building.d = read_number(value, "d", usual.d, 2.2F, 10);
    building.floors = read_floors(value, usual.floors);
    building.roof = roof_from_keyword(read_keyword(value, "roof"));
    building.material = material_from_keyword(read_keyword(value, "material"));
    building.color = read_color(value, "color");
    building.roof_color = read_color(value, "roof_color");
    building.condition = read_condition(value);
    building.enterable = read_flag(value, "enterable", false);
    building.room = room_from_keyword(read_keyword(value, "room"));
    building.landmark = read_flag(value, "landmark", false);
    building.balcony = cart::lenient_bool(json::get(value, "balcony"));
    building.awning = read_color(value, "awning");
    return building;
}

Courtyard read_courtyard(const PlanReader& reader, const JsonValue& value) {
    return {.x = read_x(reader, json::get(value, "x"), 0, -3),
            .y = read_y(reader, json::get(value, "y"), 0, -3),
            .w = read_number(value, "w", 12, 6, 26),
            .d = read_number(value, "d", 10, 6, 22),
            .colonnade = read_flag(value, "colonnade", true),
            .centerpiece = read_keyword(value, "centerpiece"),
            .condition = read_condition(value)};
}

District read_district(const PlanReader& reader, const JsonValue& value) {
    return {.kind = district_kind_from_keyword(read_keyword(value, "kind")),
            .x = read_x(reader, json::get(value, "x"), 0, -2),
            .y = read_y(reader, json::get(value, "y"), 0, -2),
            .w = read_number(value, "w", 14, 5, 36),
            .d = read_number(value, "d", 12, 5, 30),
            .density = read_number(value, "density", reader.density, 0, 1.5F),
            .buildings = cart::lenient_int<uint32_t>(json::get(value, "buildings"), 0, 0, 6),
            .condition = read_condition(value)};
}

std::vector<std::string> read_open_sides(const JsonValue& value) {
    std::vector<std::string> sides;
    for (const JsonValue& item : json::get(value, "open_sides").items()) {
        std::string side = cart::keyword(item);
        if (!side.empty()) sides.push_back(std::move(side));
    }
    return sides;
}

Enclosure read_enclosure(const PlanReader& reader, const JsonValue& value) {
    return {.open_sides = read_open_sides(value),
            .x0 = read_x(reader, json::get(value, "x0"), -16, -1),
            .y0 = read_y(reader, json::get(value, "y0"), -12, -1),
            .x1 = read_x(reader, json::get(value, "x1"), 16, -1),
            .y1 = read_y(reader, json::get(value, "y1"), 12, -1),
            .h = read_number(value, "h", 3, 1.2F, 5.2F),
            .battlements = read_flag(value, "battlements", true),
            .corner_towers = read_flag(value, "corner_towers", true),
            .condition = read_condition(value)};
}

Mountain read_mountain(const PlanReader& reader, const JsonValue& value) {
    return {.x = read_x(reader, json::get(value, "x"), 0, 2),
            .y = read_y(reader, json::get(value, "y"), 4 - reader.half_h, 2),
            .w = read_number(value, "w", 14, 4, 32),
            .d = read_number(value, "d", 9, 3.5F, 22),
            .h = read_number(value, "h", 6.5F, 2.2F, 12),
            .snow = read_flag(value, "snow", false),
            .color = read_color(value, "color")};
}

Hill read_hill(const PlanReader& reader, const JsonValue& value) {
    return {.x = read_x(reader, json::get(value, "x"), 0, -2),
            .y = read_y(reader, json::get(value, "y"), 0, -2),
            .w = read_number(value, "w", 8, 3.5F, 20),
            .d = read_number(value, "d", 6.5F, 3, 16),
            .h = read_number(value, "h", 1.3F, 0.5F, 2.8F)};
}

WheatField read_wheat_field(const PlanReader& reader, const JsonValue& value) {
    return {.x = read_x(reader, json::get(value, "x"), 0, -2),
            .y = read_y(reader, json::get(value, "y"), 0, -2),
            .w = read_number(value, "w", 10, 3.5F, 24),
            .d = read_number(value, "d", 7, 3, 18)};
}

std::optional<Clearing> read_clearing(const PlanReader& reader, const JsonValue& value) {
    const std::span<const JsonValue> numbers = value.items();
    if (numbers.size() < 3) return std::nullopt;
    return Clearing{.x = read_x(reader, numbers[0], 0, 0),
                    .y = read_y(reader, numbers[1], 0, 0),
                    .r = cart::lenient_f32(numbers[2], 4.5F, 2, 12)};
}

Forest read_forest(const PlanReader& reader, const JsonValue& value) {
    return {.clearing = read_clearing(reader, json::get(value, "clearing")),
            .x = read_x(reader, json::get(value, "x"), 0, -2),
            .y = read_y(reader, json::get(value, "y"), 0, -2),
            .w = read_number(value, "w", 20, 6, 52),
            .d = read_number(value, "d", 16, 6, 44),
            .density = read_number(value, "density", reader.density, 0.2F, 1.5F),
            .species = read_keyword(value, "species")};
}

// --- Lists ---

// Reads up to `limit` records. Those without an id are named by their place in the cart's list.
template <class Record>
std::vector<Record> read_list(const PlanReader& reader, const JsonValue& world, std::string_view key, size_t limit,
                              std::string_view prefix, Record (*read)(const PlanReader&, const JsonValue&)) {
    const std::span<const JsonValue> list = json::get(world, key).items();
    std::vector<Record> records;
    for (size_t i = 0; i < std::min(limit, list.size()); ++i) {
        const std::string_view id = json::get(list[i], "id").text();
        records.push_back(read(reader, list[i]));
        records.back().id = id.empty() ? text::format("{}_{}", prefix, i) : std::string(id);
    }
    return records;
}

constexpr auto is_no_line = [](const auto& record) { return record.points.size() < 2; };

uint64_t read_seed(const JsonValue& value) {
    const std::optional<double> number = json::lenient_f64(value);
    return number ? std::max<uint64_t>(num::to_u64(*number), 1) : 1337;
}

} // namespace

std::optional<WorldPlan> read_world_plan(const JsonValue& world, float half_w, float half_h) {
    if (!world.is_object()) return std::nullopt;
    WorldPlan plan;
    plan.seed = read_seed(json::get(world, "seed"));
    plan.style = style_from_keyword(read_keyword(world, "style"));
    plan.palette = read_keyword(world, "palette");
    plan.density = read_number(world, "density", 0.75F, 0, 1.5F);
    plan.use_wfc = read_flag(world, "use_wfc", true);

    const PlanReader reader{half_w, half_h, plan.density};
    plan.waterways = read_list(reader, world, "waterways", 8, "water", read_waterway);
    plan.paths = read_list(reader, world, "paths", 16, "path", read_path);
    plan.walls = read_list(reader, world, "walls", 16, "wall", read_wall);
    std::erase_if(plan.paths, is_no_line);
    std::erase_if(plan.walls, is_no_line);
    plan.buildings = read_list(reader, world, "buildings", 40, "bld", read_building);
    plan.courtyards = read_list(reader, world, "courtyards", 6, "court", read_courtyard);
    plan.districts = read_list(reader, world, "districts", 10, "dist", read_district);
    plan.enclosures = read_list(reader, world, "enclosures", 8, "enc", read_enclosure);
    plan.mountains = read_list(reader, world, "mountains", 16, "mtn", read_mountain);
    plan.hills = read_list(reader, world, "hills", 16, "hill", read_hill);
    plan.wheat_fields = read_list(reader, world, "wheat_fields", 16, "wheat", read_wheat_field);
    plan.forests = read_list(reader, world, "forests", 10, "forest", read_forest);

    // A cart that builds something itself has its own idea of the town.
    if (plan.buildings.empty() && plan.walls.empty() && plan.enclosures.empty()) {
        apply_world_preset(read_keyword(world, "preset"), half_w, half_h, plan);
    }
    return plan;
}

} // namespace arch

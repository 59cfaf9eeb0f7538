// The world plan of a cart: what its town is made of, before the generator builds it. Coordinates are world units on
// the ground: x across the arena, y along its depth.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/shapes.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

enum class ArchStyle : uint8_t { plain, harbor, alpine, sandstone, mohalla, timber, urban, kyoto };
enum class Condition : uint8_t { intact, mended, ruined, overgrown };
enum class DistrictKind : uint8_t { residential, market, harbor, garden, castle, monastery, ruins };
enum class BuildingPurpose : uint8_t {
    house, cottage, shop, inn, teahouse, manor, tower, temple, library, workshop,
    forge, mine, mill, windmill, boathouse, bathhouse, lodge, storehouse, gatehouse,
};
enum class RoomKind : uint8_t { inn, parlour, bedroom, kitchen, workshop, shop, study, chapel, storage };
using PathSurface = uint8_t; // 0 the generator's choice, 1 paving, 2 dirt, 3 gravel, 4 boards

// Fields have an initial value each, {} too, so that a record can be written down with only those that matter.

struct Waterway {
    std::string id{};
    std::vector<Vec2> points{}; // fewer than two: a pond
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
    float width = 4.6F;
    std::optional<RGB> color{};
    bool quay = true;
};

struct TownPath {
    std::string id{};
    std::vector<Vec2> points{};
    float width = 2.2F;
    PathSurface surface = 0;
    std::optional<RGB> color{};
};

struct TownWall {
    std::string id{};
    std::vector<Vec2> points{};
    float h = 2.8F;
    float thickness = 0.85F;
    bool battlements = false;
    Condition condition = Condition::intact;
    std::optional<MaterialKind> material{};
    std::optional<RGB> color{};
};

// An extra block attached to a building.
struct Wing {
    std::string side{};
    float w = 3.2F;
    float d = 2.8F;
    uint8_t floors = 1;
    std::optional<RoofShape> roof{};
    std::optional<Condition> condition{};
};

struct PlanBuilding {
    std::string id{};
    BuildingPurpose purpose = BuildingPurpose::house;
    std::vector<Wing> wings{};
    std::optional<bool> facing{}; // true: the front faces east
    float x = 0;
    float y = 0;
    float z = 0;
    float w = 4;
    float d = 3;
    uint8_t floors = 1;
    std::optional<RoofShape> roof{};
    std::optional<MaterialKind> material{};
    std::optional<RGB> color{};
    std::optional<RGB> roof_color{};
    Condition condition = Condition::intact;
    bool enterable = false;
    std::optional<RoomKind> room{};
    bool landmark = false;
    std::optional<bool> balcony{};
    std::optional<RGB> awning{};
};

struct Courtyard {
    std::string id{};
    float x = 0;
    float y = 0;
    float w = 12;
    float d = 10;
    bool colonnade = true;
    std::string centerpiece{};
    Condition condition = Condition::intact;
};

struct District {
    std::string id{};
    DistrictKind kind = DistrictKind::residential;
    float x = 0;
    float y = 0;
    float w = 14;
    float d = 12;
    float density = 0.75F;
    uint32_t buildings = 0;
    Condition condition = Condition::intact;
};

// A walled rectangle.
struct Enclosure {
    std::string id{};
    std::vector<std::string> open_sides{};
    float x0 = -16;
    float y0 = -12;
    float x1 = 16;
    float y1 = 12;
    float h = 3;
    bool battlements = true;
    bool corner_towers = true;
    Condition condition = Condition::intact;
};

struct Mountain {
    std::string id{};
    float x = 0;
    float y = 0;
    float w = 14;
    float d = 9;
    float h = 6.5F;
    bool snow = false;
    std::optional<RGB> color{};
};

struct Hill {
    std::string id{};
    float x = 0;
    float y = 0;
    float w = 8;
    float d = 6.5F;
    float h = 1.3F;
};

struct WheatField {
    std::string id{};
    float x = 0;
    float y = 0;
    float w = 10;
    float d = 7;
};

// An open circle inside a forest.
struct Clearing {
    float x = 0;
    float y = 0;
    float r = 4.5F;
};

struct Forest {
    std::string id{};
    std::optional<Clearing> clearing{};
    float x = 0;
    float y = 0;
    float w = 20;
    float d = 16;
    float density = 0.75F;
    std::string species{};
};

struct WorldPlan {
    uint64_t seed = 1337;
    ArchStyle style = ArchStyle::plain;
    std::string palette;
    float density = 0.75F;
    bool use_wfc = true;
    std::vector<Waterway> waterways;
    std::vector<TownPath> paths;
    std::vector<TownWall> walls;
    std::vector<PlanBuilding> buildings;
    std::vector<Courtyard> courtyards;
    std::vector<District> districts;
    std::vector<Enclosure> enclosures;
    std::vector<Mountain> mountains;
    std::vector<Hill> hills;
    std::vector<WheatField> wheat_fields;
    std::vector<Forest> forests;
};

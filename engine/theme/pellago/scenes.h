// What tells the six scenes with a ground apart. scene.cpp draws what they have in common.
//
// The ground is a square from -11.5 to 11.5 in x and y, seen from +x and +y.
#pragma once

#include "engine/theme/pellago/sky.h"
#include "engine/theme/theme.h"

#include <array>
#include <cstdint>

// Ties a scene style to the functions and colours that paint it. A row of SCENE_LOOKS names a
// ground function, which turns a position into a paint, and a function that draws the props into
// the context, beside the colours of the plinth and the sky. A finish function, where a row has
// one, reads depths already in the frame and paints over it, so it has to run after the ground,
// the props and the sky.
struct RenderContext;

namespace theme_pellago {

struct GroundPaint {
    uint32_t colour = 0;  // 24 bits, red lowest
    uint8_t material = 0; // MATERIAL_GRASS grows blades
};

// --- scenes_land.cpp ---
GroundPaint shrine_garden_ground(float x, float y);
GroundPaint snowy_shore_ground(float x, float y);
GroundPaint desert_road_ground(float x, float y);
void draw_shrine_garden(RenderContext& context);
void draw_snowy_shore(RenderContext& context);
void draw_desert_road(RenderContext& context);
void draw_aurora(RenderContext& context);

// --- scenes_town.cpp ---
GroundPaint night_street_ground(float x, float y);
GroundPaint lake_island_ground(float x, float y);
GroundPaint harbour_hill_ground(float x, float y);
void draw_night_street(RenderContext& context);
void draw_lake_island(RenderContext& context);
void draw_harbour_hill(RenderContext& context);
void draw_neon_reflections(RenderContext& context);

struct SceneLook {
    SceneStyle style = SceneStyle::ShrineGarden;
    GroundPaint (*ground)(float x, float y) = nullptr;
    void (*draw_props)(RenderContext& context) = nullptr;
    // Null in four of the six rows, so it must be tested before the call.
    void (*finish)(RenderContext& context) = nullptr; // over the sky; may be missing
    RGB plinth_front;
    RGB plinth_side;
    RGB sky_top;
    RGB sky_bottom;
    bool stars = false;
    SkyDisc disc;
};

// Rows are filled by position: a field added in the middle of SceneLook shifts what follows it.
// plinth_side is plinth_front times 0.8, truncated, so 84, 62, 48 gives 67, 49, 38. An empty disc
// leaves `present` false and the sky without sun or moon.
inline constexpr std::array<SceneLook, 6> SCENE_LOOKS = {{
    {SceneStyle::ShrineGarden, shrine_garden_ground, draw_shrine_garden, nullptr, {84, 62, 48}, {67, 49, 38},
     {44, 26, 28}, {20, 14, 18}, false, {true, 62, 46, 14, {248, 196, 120}}},
    {SceneStyle::SnowyShore, snowy_shore_ground, draw_snowy_shore, draw_aurora, {58, 62, 74}, {46, 49, 59},
     {10, 18, 40}, {18, 30, 56}, true, {}},
    {SceneStyle::DesertRoad, desert_road_ground, draw_desert_road, nullptr, {132, 66, 44}, {105, 52, 35},
     {62, 44, 104}, {244, 150, 96}, false, {true, 300, 70, 18, {255, 226, 160}}},
    {SceneStyle::NightStreet, night_street_ground, draw_night_street, draw_neon_reflections, {40, 36, 50}, {32, 28, 40},
     {26, 14, 40}, {60, 22, 70}, true, {}},
    {SceneStyle::LakeIsland, lake_island_ground, draw_lake_island, nullptr, {92, 78, 60}, {73, 62, 48},
     {150, 200, 238}, {236, 242, 246}, false, {true, 70, 50, 12, {255, 250, 220}}},
    {SceneStyle::HarbourHill, harbour_hill_ground, draw_harbour_hill, nullptr, {70, 64, 90}, {56, 51, 72},
     {26, 38, 92}, {214, 128, 140}, true, {true, 292, 52, 9, {250, 244, 220}}},
}};

} // namespace theme_pellago

// The sky orchard: one floating island, the same in every cart that asks for this biome.
#pragma once

#include "engine/render/render_context.h"

#include <cstdint>
#include <vector>

struct OrchardNav {
    std::vector<uint16_t> distance; // path cost from the goal cell; 65535: unreached
    std::vector<int8_t> cost;       // of entering a cell; -1: solid
    std::vector<uint8_t> step_mask; // bit k: the step in direction k is walkable
    int32_t goal_x = 0;
    int32_t goal_z = 0;
};

namespace sky_orchard {

// --- Ground (ground.cpp) ---
float ground_height(float x, float z);
// Grows toward the rim; about 1 at the outermost rocks.
float rim_distance(float x, float z);
// Inside the island's outline, by a margin.
bool on_island(float x, float z, float margin);
// How far inside the lake's shores a point lies; 0 or less on land.
float lake_depth(float x, float z);
bool on_plateau(float x, float z);
// The terrace on the plateau, with the windmill and the wheat.
bool on_hill(float x, float z);
bool in_stream(float x, float z);
bool is_blocked(float x, float z, float radius);

// --- Picture (terrain.cpp) ---
// Draws the island and bakes it into the static layers.
void paint_world(RenderContext& context);

// --- Ways (nav.cpp) ---
void build_nav_grids(OrchardNav& nav, float player_x, float player_z);

} // namespace sky_orchard

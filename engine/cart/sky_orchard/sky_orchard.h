// The sky orchard: one floating island, the same in every cart that asks for this biome.
#pragma once

#include "engine/base/number.h"
#include "engine/base/vec.h"
#include "engine/render/render_context.h"

#include <cmath>
#include <cstdint>
#include <vector>

class CartGame;

struct OrchardNav {
    std::vector<uint16_t> distance; // path cost from the goal cell; 65535: unreached
    std::vector<int8_t> cost;       // of entering a cell; -1: solid
    std::vector<uint8_t> step_mask; // bit k: the step in direction k is walkable
    int32_t goal_x = 0;
    int32_t goal_z = 0;
};

namespace sky_orchard {

// --- Ground (ground.cpp) ---
float ground_height(float x, float y);
// Grows toward the rim; about 1 at the outermost rocks.
float rim_distance(float x, float y);
// Inside the island's outline, by a margin.
bool on_island(float x, float y, float margin);
// How far inside the shores of the lake or of its stream a point lies; 0 or less on land.
float lake_depth(float x, float y);
float stream_depth(float x, float y);
bool on_plateau(float x, float y);
// The terrace on the plateau, with the windmill and the wheat.
bool on_hill(float x, float y);
bool in_stream(float x, float y);
bool is_blocked(float x, float y, float radius);

// --- Picture (terrain.cpp) ---
// Draws the island and bakes it into the static layers.
void paint_world(RenderContext& context);
inline constexpr int INK_SWEEPS = 2; // its outlines are drawn one over the other

// --- Ways (nav.cpp) ---

// The grids have a cell for each square unit, row by row along x.
inline constexpr int NAV_SIDE = 44;
inline constexpr float FIRST_CELL_CENTRE = -21.5F;

struct NavCell {
    int x = 0;
    int z = 0;

    constexpr bool on_grid() const { return x >= 0 && x < NAV_SIDE && z >= 0 && z < NAV_SIDE; }
    constexpr size_t index() const { return static_cast<size_t>(z * NAV_SIDE + x); }
    constexpr Vec2 centre() const {
        return {FIRST_CELL_CENTRE + static_cast<float>(x), FIRST_CELL_CENTRE + static_cast<float>(z)};
    }
};

// The nearest one for points beside the grid.
inline NavCell nav_cell_at(float x, float y) {
    const auto nearest = [](float v) {
        return num::to_i32(num::clamp(std::round(v - FIRST_CELL_CENTRE), 0.0F, static_cast<float>(NAV_SIDE - 1)));
    };
    return {nearest(x), nearest(y)};
}

// Brings the grids up to date for a player who stands there.
void build_nav_grids(OrchardNav& nav, float player_x, float player_y);
void find_ways(CartGame& game); // the same for a game and its player

} // namespace sky_orchard

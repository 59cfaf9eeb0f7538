// The shape of a cart's ground: flat plateaus, sloped ramps and elliptical hills. Movement, placement, navigation and
// the voxel world all ask these two functions, so the same point always has the same height.
#pragma once

#include <cstdint>
#include <vector>

struct TerrainPlateau {
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
    float h = 0;
};

struct TerrainRamp {
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
    float h0 = 0; // at the low side
    float h1 = 0;
    uint8_t direction = 0; // rises toward 0 +x, 1 -x, 2 +y, 3 -y
};

struct TerrainHill {
    float cx = 0;
    float cy = 0;
    float rx = 0;
    float ry = 0;
    float h = 0;
    bool steep = false;
    bool snow = false; // for the renderers
};

struct CartTerrain {
    std::vector<TerrainPlateau> plateaus;
    std::vector<TerrainRamp> ramps;
    std::vector<TerrainHill> hills;
};

namespace cart {

// Never below 0.
float terrain_height(const CartTerrain& terrain, float x, float y);
// Whether the ground around the point is too steep to stand on.
bool terrain_is_steep(const CartTerrain& terrain, float x, float y, float probe_radius);

} // namespace cart

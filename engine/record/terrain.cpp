#include "engine/record/terrain.h"

#include "engine/base/number.h"
#include "engine/base/vec.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cart {

namespace {

// Lets a number win over NaN.
float at_least(float value, float low) { return value > low ? value : low; }

bool is_inside(const auto& box, float x, float y) {
    return box.x0 <= x && x <= box.x1 && box.y0 <= y && y <= box.y1;
}

float ramp_height(const TerrainRamp& ramp, float x, float y) {
    const float length = at_least(ramp.direction < 2 ? ramp.x1 - ramp.x0 : ramp.y1 - ramp.y0, 0.01F);
    float way = 0;
    switch (ramp.direction) {
    case 0: way = x - ramp.x0; break;
    case 1: way = ramp.x1 - x; break;
    case 2: way = y - ramp.y0; break;
    default: way = ramp.y1 - y;
    }
    return mix(ramp.h0, ramp.h1, num::clamp(way / length, 0.0F, 1.0F));
}

// 0 to 1, always the same for a lattice point.
float lattice_value(uint32_t a, uint32_t b) {
    uint32_t k = a * 0x8DA6B343 ^ 0xE89B89C7 ^ b * 0xCB1AB31F;
    k ^= k >> 13;
    k *= 0x5BD1E995;
    k ^= k >> 15;
    return static_cast<float>(k & 0xFFFF) / 65535;
}

// Makes steep hills uneven: a factor of 0.88 to 1.12.
float roughness(float x, float y) {
    const float u = 0.55F * x;
    const float v = 0.55F * y;
    const int32_t column = num::to_i32(std::floor(u));
    const int32_t row = num::to_i32(std::floor(v));
    const float across = smoothstep(u - static_cast<float>(column));
    const float along = smoothstep(v - static_cast<float>(row));
    const uint32_t a = static_cast<uint32_t>(column);
    const uint32_t b = static_cast<uint32_t>(row);
    const float near = mix(lattice_value(a, b), lattice_value(a + 1, b), across);
    const float far = mix(lattice_value(a, b + 1), lattice_value(a + 1, b + 1), across);
    return mix(near, far, along) * 0.24F + 0.88F;
}

// 1 in the middle of the hill, 0 from its foot on.
float hill_cover(const TerrainHill& hill, float x, float y) {
    const float rx = at_least(hill.rx, 0.5F);
    const float ry = at_least(hill.ry, 0.5F);
    if (std::abs(x - hill.cx) >= rx || std::abs(y - hill.cy) >= ry) return 0; // saves the divisions
    const float dx = (x - hill.cx) / rx;
    const float dy = (y - hill.cy) / ry;
    return 1 - (dx * dx + dy * dy);
}

float hills_height(const std::vector<TerrainHill>& hills, float x, float y) {
    float height = 0;
    float rough = 0; // not asked for yet
    for (const TerrainHill& hill : hills) {
        const float w = hill_cover(hill, x, y);
        if (!(w > 0)) continue;
        if (hill.steep && rough == 0) rough = roughness(x, y);
        height = at_least((hill.steep ? rough * std::pow(w, 0.68F) : smoothstep(w)) * hill.h, height);
    }
    return height;
}

} // namespace

float terrain_height(const CartTerrain& terrain, float x, float y) {
    float height = hills_height(terrain.hills, x, y);
    for (const TerrainPlateau& plateau : terrain.plateaus) {
        if (is_inside(plateau, x, y)) height = at_least(plateau.h, height);
    }
    for (const TerrainRamp& ramp : terrain.ramps) {
        if (is_inside(ramp, x, y)) height = at_least(ramp_height(ramp, x, y), height);
    }
    return height;
}

bool terrain_is_steep(const CartTerrain& terrain, float x, float y, float r) {
    if (terrain.plateaus.empty() && terrain.ramps.empty() && terrain.hills.empty()) return false;
    const float here = terrain_height(terrain, x, y);
    const float d = 0.7F * r;
    const std::array<Vec2, 8> probes{{{r, 0}, {-r, 0}, {0, r}, {0, -r}, {d, d}, {-d, d}, {d, -d}, {-d, -d}}};
    return std::ranges::any_of(probes, [&](Vec2 probe) {
        return std::abs(terrain_height(terrain, x + probe.x, y + probe.y) - here) > 0.55F;
    });
}

} // namespace cart

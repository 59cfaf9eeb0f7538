// Hashes and noise: the grain of every surface. Pure functions of their arguments; tables and caches only make
// them quick. One rounding step moves every grain, so build with -ffp-contract=off.
#pragma once

#include "engine/base/number.h"
#include "engine/render/ramps.h"

#include <cmath>
#include <cstdint>
#include <limits>

// The surface pattern and tint of a material.
enum class MaterialKind : uint8_t { plaster, brick, stone, planks, tile, metal, thatch, marble };

namespace math {

// The ordered 4x4 dither matrix, by row and column (screen y & 3, x & 3).
inline constexpr uint8_t BAYER[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};

// The dither of a pixel as an offset between -0.5 and 0.5.
inline constexpr auto DITHER = [] {
    std::array<std::array<float, 4>, 4> offsets{};
    for (size_t y = 0; y < 4; ++y) {
        for (size_t x = 0; x < 4; ++x) offsets[y][x] = (BAYER[y][x] + 0.5F) * 0.0625F - 0.5F;
    }
    return offsets;
}();
constexpr float dither(int x, int y) { return DITHER[static_cast<size_t>(y & 3)][static_cast<size_t>(x & 3)]; }

// From 0 to 1. hash2(0, 0) is 0.
float hash2(float x, float y);
// The same for the pixels of a row of the frame, straight from the table.
const float* hash_row(int y);
inline float hash_pixel(int x, int y) { return hash_row(y)[x]; }
// Smooth, from 0 to 1.
float value_noise(float x, float y);

// value_noise along a line of constant x, for painters that sample in rows: neighbours share their corners.
class NoiseLine {
public:
    explicit NoiseLine(float x);
    float at(float y) {
        const float row = num::floor(y);
        if (row != row_) move_to(row);
        const float fraction = y - row;
        const float weight = fraction * fraction * (3.0F - 2.0F * fraction);
        return near_ + weight * (far_ - near_);
    }

private:
    void move_to(float row);

    float column_ = 0;
    float weight_ = 0; // of the right corners
    float row_ = std::numeric_limits<float>::quiet_NaN();
    float near_ = 0; // the blended corners of that row and of the next one
    float far_ = 0;
};

// 0, 1 or 2 from `weathering_pct`: below 16, below 56, full.
int detail_level();

struct BrickCell {
    int step = 0; // shade step
    bool accent = false;
};
// The brick or block under pattern point (u, v): rows per unit of v, bricks per unit of u.
BrickCell brick_cell(float u, float v, int detail, float rows, float bricks, float row_mortar, float joint_mortar);

// One shade for the point (u, v) of a surface, v running up it.
uint32_t material_pattern(MaterialKind kind, const Ramp& ramp, const Ramp& accent_ramp, int base, float u, float v);

} // namespace math

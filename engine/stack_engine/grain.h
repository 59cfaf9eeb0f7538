// The noise of voxel surfaces, 0 to 255.
#pragma once

#include <cstdint>

namespace grain {

constexpr uint32_t fine(uint32_t x, uint32_t y, uint32_t z, uint32_t seed = 0) {
    return (seed ^ z * 655287U ^ y * 475295U ^ x * 455773U) >> 12 & 0xFF;
}

// Halve the coordinates for blotches two voxels wide.
constexpr uint32_t coarse(uint32_t x, uint32_t y, uint32_t z, uint32_t seed = 0) {
    return (seed * 16631681U ^ z * 16777215U ^ y * 13953839U ^ x * 5662641U) >> 16 & 0xFF;
}

} // namespace grain

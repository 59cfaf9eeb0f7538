// A picture of any size, in the pixels of the canvas; 0 is transparent.
#pragma once

#include "engine/base/check.h"

#include <cstddef>
#include <cstdint>
#include <vector>

struct PackImage {
    std::vector<uint32_t> pixels; // row by row
    int width = 0;
    int height = 0;

    uint32_t& at(int x, int y) { return pixels[index(x, y)]; }
    uint32_t at(int x, int y) const { return pixels[index(x, y)]; }
    size_t index(int x, int y) const {
        KEPLOW_CHECK(inside(x, y));
        return static_cast<size_t>(y * width + x);
    }
    bool inside(int x, int y) const { return x >= 0 && x < width && y >= 0 && y < height; }
};

// A model cropped to its pixels, with a dark outline.
using IconSprite = PackImage;

namespace theme_pack {

inline PackImage blank_image(int width, int height) {
    return {std::vector<uint32_t>(static_cast<size_t>(width) * static_cast<size_t>(height)), width, height};
}

} // namespace theme_pack

// The painted skins that boxes, balls and people of a cart can wear.
#pragma once

#include "engine/render/ramps.h"

#include <cstdint>
#include <vector>

// A 32x32 picture of palette indices, row 0 at the top, shared by everything that wears it.
struct SkinTexture {
    std::vector<uint8_t> source;
    std::vector<uint8_t> texels; // 1024 indices into the palette
    std::vector<Ramp> palette;

    // u runs around the thing and wraps, v up it from 0 to 1.
    const Ramp& shades_at(float u, float v) const;
};

// The picture of a voxel world in one of its four rotations, and the colours that it is in.
#pragma once

#include "engine/render/colour.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

// At most 256 colours, each with its material. The first stands for an empty cell.
struct VoxelPalette {
    std::vector<RGB> colors{RGB{}};
    std::vector<uint8_t> materials{0};
};

struct VoxelViewCache {
    uint32_t width = 0;
    uint32_t height = 0;
    // Row by row.
    std::vector<uint8_t> value;  // place in the palette; 0 is an empty pixel
    std::vector<uint8_t> face;   // 0 the top, 1 the +x side, 2 the +z side
    std::vector<uint8_t> shade;  // bits 0 to 6; bit 7: in the sun
    std::vector<uint16_t> depth; // larger is nearer; 0 where nothing was drawn

    VoxelViewCache(uint32_t width, uint32_t height)
        : width(width), height(height), value(size()), face(size()), shade(size()), depth(size()) {}
    size_t size() const { return size_t{width} * height; }
};

struct VoxelView {
    std::optional<VoxelViewCache> cache;
    int32_t origin_x = 0; // where voxel (0, 0, 0) lies in the cache
    int32_t origin_y = 0;
    uint32_t drawn = 0; // voxels, at the last bake
    uint8_t rotation = 0;
};

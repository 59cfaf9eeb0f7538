// An isometric miniature world made of cubes of one palette colour each. x and z are the ground, y points up; the world
// is a grid of chunks of 16x16x16 cells, equal chunks stored once.
//
// During play the world is never drawn from its chunks: each of the four views is baked into a picture once, over many
// frames (bake.h), and a frame copies its window out of it (render.h).
#pragma once

#include "engine/voxel_engine/view_cache.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

struct SkinTexture;

inline constexpr int CHUNK = 16;
inline constexpr size_t CHUNK_CELLS = 4096;

// Palette indices by y * 256 + z * 16 + x; 0 is empty.
using ChunkCells = std::array<uint8_t, CHUNK_CELLS>;
constexpr size_t cell_index(int x, int y, int z) { return static_cast<size_t>(y * 256 + z * 16 + x); }

// Where a view finds the entries of a plane that is stored row by row, z after z.
struct TurnedPlane {
    int first;
    int along_x;
    int along_z;

    size_t at(int x, int z) const { return static_cast<size_t>(first + x * along_x + z * along_z); }
};
constexpr TurnedPlane turned_plane(int rotation, int width, int depth) {
    switch (rotation & 3) {
    case 0: return {0, 1, width};
    case 1: return {(depth - 1) * width, -width, 1};
    case 2: return {depth * width - 1, -1, -width};
    default: return {width - 1, width, -1};
    }
}

// What the renderer does with a colour; other materials are plain.
namespace voxel_material {
inline constexpr uint8_t STRIPES = 2;
inline constexpr uint8_t EMISSIVE = 3;
inline constexpr uint8_t SHIMMER = 4;
inline constexpr uint8_t SPARKLE = 5;
} // namespace voxel_material

// One cell of a turned chunk that can be seen.
struct VisibleVoxel {
    uint8_t x = 0;
    uint8_t y = 0;
    uint8_t z = 0;
    uint8_t value = 0;
    uint8_t faces = 0; // that are exposed: bit 0 top, bit 1 +x, bit 2 +z
    uint8_t shade = 0; // darker under neighbours

    static constexpr uint8_t AT_BORDER = 8; // in `faces`: the chunk's neighbours may cover them all
};

struct VoxelChunk {
    std::array<std::vector<VisibleVoxel>, 4> visible; // by quarter turns; each from the lowest up
    bool solid = false;                               // no empty cell
    uint8_t built = 0;                                // bit r: the list for r is current
};

struct VoxelVolume {
    // By grid cell: (layer * chunks_z + row) * chunks_x + column.
    std::vector<uint16_t> chunk_ids; // 0: empty, else the chunk's place plus one
    std::vector<uint8_t> rotations;  // quarter turns
    // By chunk.
    std::vector<ChunkCells> cells;
    std::vector<VoxelChunk> chunks;

    VoxelPalette palette;
    std::vector<uint16_t> heights; // by voxel column; a voxel that reaches its entry stands in the sun
    int chunks_x = 0;
    int chunks_y = 0;
    int chunks_z = 0;

    VoxelVolume(int chunks_x, int chunks_y, int chunks_z);
    // Returns the new chunk's id.
    uint16_t add_chunk(const ChunkCells& chunk);
    uint16_t store_chunk(const ChunkCells& chunk); // one that only bakes look at
    const std::vector<VisibleVoxel>& visible(uint16_t id, int rotation) const {
        return chunks.at(id - 1U).visible[static_cast<size_t>(rotation & 3)];
    }
};

// A world while it is built; cells outside it are dropped.
struct VoxelBuildGrid {
    std::vector<std::unique_ptr<ChunkCells>> chunks; // absent: all empty
    int width = 0;                                   // in voxels
    int height = 0;
    int depth = 0;

    VoxelBuildGrid(int chunks_x, int chunks_y, int chunks_z);
    void set(int x, int y, int z, uint8_t value);
    // Fills a column from the ground up; all of it must lie inside.
    void set_column(int x, int z, std::span<const uint8_t> values);
    uint8_t get(int x, int y, int z) const; // 0 outside
    void set_layers(int layers);            // of chunks; new ones are empty
};

namespace voxel_engine {

// The hash behind every choice among colours.
constexpr uint32_t mix_hash(uint32_t hash) {
    hash ^= hash >> 13;
    hash *= 0x5BD1E995;
    return hash ^ hash >> 15;
}
constexpr uint32_t salted(int x, int y, int z) {
    return static_cast<uint32_t>(y) * 0xD8163841 ^ static_cast<uint32_t>(z) * 0xCB1AB31F ^
           static_cast<uint32_t>(x) * 0x8DA6B343;
}
constexpr uint32_t cell_hash(int x, int y, int z) { return mix_hash(salted(x, y, z)); }
// The low half of a hash, from 0 to 1.
constexpr float hash_fraction(uint32_t hash) { return static_cast<float>(hash % 65536) / 65535; }
// Smooth from 0 to 1; each salt gives another landscape.
float value_noise(float x, float z, uint32_t salt);

// The colour's place in the palette; a full palette gives the nearest colour of the same material.
uint8_t intern(VoxelPalette& palette, RGB color, uint8_t material = 0);
// A darker one, the colour itself and a lighter one.
std::array<uint8_t, 3> intern_shades(VoxelPalette& palette, RGB color, uint8_t material = 0);
// Returns whether there was anything to do.
bool ensure_rotation(VoxelChunk& chunk, const ChunkCells& cells, int rotation);

} // namespace voxel_engine

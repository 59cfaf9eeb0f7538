// What voxel worlds are built from: boxes, pines, blobs, blocks and figures.
#pragma once

#include "engine/voxel_engine/voxel_engine.h"

#include <span>

struct VoxelPoint {
    int x = 0;
    int y = 0;
    int z = 0;
};

// Palette indices by position, three shades (dark, middle, light) for each colour.
struct VoxelShades {
    std::array<uint8_t, 64> at{};

    static constexpr size_t GROUND = 0;
    static constexpr size_t GROUND_PATCH = 3;
    static constexpr size_t TUFT = 6;
    static constexpr size_t EARTH = 9;
    static constexpr size_t BLOCK = 12;
    static constexpr size_t BLOCK_EDGE = 15;
    static constexpr size_t BLOCK_RIM = 18;
    static constexpr size_t BLOCK_CAP = 21;
    static constexpr size_t WATER = 24;
    static constexpr size_t WOOD = 27;
    static constexpr size_t PINE_TRUNK = 30; // and every other tree's
    static constexpr size_t LEAVES = 33;
    static constexpr size_t PINE_NEEDLES = 36;
    static constexpr size_t GLOW = 39; // this and the next three are single colours
    static constexpr size_t IRON = 40;
    static constexpr size_t PETALS = 41;
    static constexpr size_t FLOWER_HEART = 42;
    static constexpr size_t SNOW = 44;
    static constexpr size_t GRAVEL = 48;
    static constexpr size_t WHEAT = 52;
    static constexpr size_t BATH_WATER = 56;

    uint8_t pick(size_t first, uint32_t hash) const { return at[first + hash % 3]; }
};

namespace voxel_engine {

// Both corners belong to the box; the part outside the chunk is left out.
void fill_chunk_box(ChunkCells& cells, VoxelPoint low, VoxelPoint high, std::span<const uint8_t> colours);
// Smaller where the grid has no room for its height.
void write_pine(VoxelBuildGrid& grid, const VoxelShades& shades, int x, int y, int z, int height);
// An ellipsoid that stands on height y.
void write_blob(VoxelBuildGrid& grid, const std::array<uint8_t, 3>& colours, int x, int y, int z, float radius,
                float half_height, float roughness);
// A cube with its low corner at the point; `cap` covers some of its top.
void write_block(VoxelBuildGrid& grid, const VoxelShades& shades, int x, int y, int z, int size, float cap);

} // namespace voxel_engine

namespace voxel_cart {

// Torso, belt, legs, hair, head.
using VoxelFigureColours = std::array<RGB, 5>;

// A person who faces +x; a stride makes the stepping pose.
void build_figure_model(ChunkCells& cells, VoxelPalette& palette, const VoxelFigureColours& colours, bool stride,
                        const SkinTexture* skin);
// Paints a skin onto the cells of the target colours.
void wrap_skin(ChunkCells& cells, VoxelPalette& palette, const SkinTexture& skin, std::span<const uint8_t> targets,
               bool cylindrical);

} // namespace voxel_cart

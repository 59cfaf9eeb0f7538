// A cart's world while it is built of voxels. The passes run in the order of this header.
#pragma once

#include "engine/cart/scales.h"
#include "engine/record/record.h"
#include "engine/voxel_engine/bake.h"

struct VoxelColumn {
    int height = 0; // its highest filled voxel
    bool water = false;
    bool path = false;
    bool snow = false;
};

struct VoxelBuild {
    static constexpr int UNIT = cart::VOXEL_SCALE;
    static constexpr int MARGIN = 48;    // voxels around the arena
    static constexpr int MAX_LAYERS = 9; // of chunks

    const CartRecord& record;
    VoxelBuildGrid grid;
    VoxelPalette palette{};
    VoxelShades shades{};
    std::vector<VoxelColumn> columns{}; // row by row
    std::vector<const CartProp*> pools{};
    float half_w = 0; // of the arena as it is built
    float half_h = 0;

    // For the frames
    std::vector<Vec3> effect_points{};
    std::vector<VoxelPoint> windmill_hubs{};

    int column_x(float x) const { return num::to_i32((x + half_w) * UNIT) + MARGIN; }
    int column_z(float y) const { return num::to_i32((y + half_h) * UNIT) + MARGIN; }
    VoxelColumn& column(int x, int z) { return columns[static_cast<size_t>(z * grid.width + x)]; }
};

namespace voxel_cart {

// The empty grid, the colours and the pools (build.cpp).
VoxelBuild start_build(const CartRecord& record);
void write_ground(VoxelBuild& build); // ground.cpp
void write_props(VoxelBuild& build);  // props.cpp

// --- Models that move (models.cpp) ---
ChunkCells build_entity_model(VoxelPalette& palette, const CartEntity& entity,
                              const std::vector<std::shared_ptr<const SkinTexture>>& skins);
ChunkCells build_sail_model(VoxelPalette& palette, const VoxelShades& shades);

// The light of a time of day, and the picture behind the world (backdrop.cpp).
void set_light_preset(VoxelWorld& world);

} // namespace voxel_cart

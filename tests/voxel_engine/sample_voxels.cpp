#include "tests/voxel_engine/sample_voxels.h"

void bake_views(VoxelWorld& world) {
    world.rotation_queue = {0, 1, 2, 3};
    for (uint32_t i = 0; i < 10000 && !world.rotation_queue.empty(); ++i) world.bake_step(1 + i % 3);
}

VoxelWorld sample_voxel_world() {
    VoxelVolume volume(8, 3, 8);
    VoxelShades shades;
    const auto set = [&](size_t first, RGB colour) {
        for (uint8_t i = 0; i < 3; ++i) {
            const auto lighter = [&](uint8_t c) { return static_cast<uint8_t>(c * (9 + i) / 10); };
            const RGB shade{lighter(colour.r), lighter(colour.g), lighter(colour.b)};
            shades.at[first + i] = voxel_engine::intern(volume.palette, shade);
        }
    };
    set(VoxelShades::BLOCK, {162, 160, 164});
    set(VoxelShades::BLOCK_EDGE, {106, 104, 114});
    set(VoxelShades::BLOCK_RIM, {200, 198, 196});
    set(VoxelShades::BLOCK_CAP, {140, 180, 62});
    set(VoxelShades::PINE_TRUNK, {92, 64, 46});
    set(VoxelShades::PINE_NEEDLES, {44, 102, 72});

    VoxelBuildGrid grid(8, 3, 8);
    const std::array<uint8_t, 3> grass = {shades.at[21], shades.at[22], shades.at[23]};
    for (int z = 0; z < 128; ++z) {
        for (int x = 0; x < 128; ++x) grid.set(x, 0, z, grass[voxel_engine::cell_hash(x, 0, z) % 3]);
    }
    voxel_engine::write_blob(grid, grass, 40, 0, 90, 22, 5, 0.1F);
    voxel_engine::write_block(grid, shades, 84, 1, 40, 14, 0.6F);
    for (const VoxelPoint tree : {VoxelPoint{30, 1, 30}, {50, 1, 36}, {36, 9, 92}, {100, 1, 100}}) {
        voxel_engine::write_pine(grid, shades, tree.x, tree.y, tree.z, 30);
    }
    for (size_t i = 0; i < grid.chunks.size(); ++i) {
        if (grid.chunks[i]) volume.chunk_ids[i] = volume.add_chunk(*grid.chunks[i]);
    }
    ChunkCells person{};
    const voxel_cart::VoxelFigureColours clothes = {
        {{200, 80, 70}, {240, 220, 160}, {60, 60, 80}, {70, 50, 40}, {230, 190, 150}}};
    voxel_cart::build_figure_model(person, volume.palette, clothes, true, nullptr);
    VoxelWorld world(std::move(volume));
    world.player_model = world.volume.add_chunk(person);
    world.style = {{0.55F, 0.5F, 0.4F}, {0.55F, 0.58F, 0.68F}, 0.5F, {120, 170, 220}, {230, 235, 225}};
    return world;
}

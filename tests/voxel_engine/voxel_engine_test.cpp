#include "engine/voxel_engine/bake.h"

#include "engine/base/file.h"
#include "engine/codec/png_enc.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

ChunkCells cube(uint8_t value, VoxelPoint low, VoxelPoint high) {
    ChunkCells cells{};
    voxel_engine::fill_chunk_box(cells, low, high, {&value, 1});
    return cells;
}

void bake_all(VoxelWorld& world) {
    world.rotation_queue = {0, 1, 2, 3};
    for (int i = 0; i < 10000 && !world.rotation_queue.empty(); ++i) world.bake_step();
}

// A grove of pines, a hill, blocks and a person.
VoxelWorld sample_world() {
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
    voxel_cart::build_figure_model(person, volume.palette,
                                   {{{200, 80, 70}, {240, 220, 160}, {60, 60, 80}, {70, 50, 40}, {230, 190, 150}}}, true,
                                   nullptr);
    VoxelWorld world(std::move(volume));
    world.player_model = world.volume.add_chunk(person);
    world.style = {{0.55F, 0.5F, 0.4F}, {0.55F, 0.58F, 0.68F}, 0.5F, {120, 170, 220}, {230, 235, 225}};
    return world;
}

} // namespace

TEST(VoxelChunk, ListsOnlyWhatCanBeSeen) {
    VoxelVolume volume(1, 1, 1);
    const uint16_t full = volume.add_chunk(cube(1, {0, 0, 0}, {15, 15, 15}));
    EXPECT_TRUE(volume.chunks[full - 1U].solid);
    EXPECT_EQ(volume.visible(full, 0).size(), 256U + 15 * 31); // the top, then two sides
    const uint16_t single = volume.add_chunk(cube(1, {0, 3, 0}, {0, 3, 0}));
    const VisibleVoxel voxel = volume.visible(single, 0).at(0);
    EXPECT_EQ(voxel.faces, 7);
    EXPECT_EQ(voxel.shade, 127);
    voxel_engine::ensure_rotation(volume.chunks[single - 1U], volume.cells[single - 1U], 1);
    EXPECT_EQ(volume.visible(single, 5).at(0).x, 15);
}

TEST(VoxelPalette, AFullOneGivesTheNearestColourAndNeverTheEmptyOne) {
    VoxelPalette palette;
    for (int i = 0; i < 300; ++i) {
        voxel_engine::intern(palette, {static_cast<uint8_t>(i), static_cast<uint8_t>(i / 2 + 90), 200});
    }
    EXPECT_EQ(palette.colors.size(), 255U);
    EXPECT_NE(voxel_engine::intern(palette, {0, 0, 0}), 0);
}

TEST(VoxelBake, AViewBakedInStepsEqualsOneBakedAtOnce) {
    VoxelWorld world = sample_world();
    bake_all(world);
    EXPECT_TRUE(world.rotation_queue.empty());
    EXPECT_FALSE(world.volume.chunks[world.player_model - 1U].visible[0].empty());
    EXPECT_TRUE(world.volume.chunks[0].visible[0].empty()); // only bakes needed it

    for (int rotation = 0; rotation < 4; ++rotation) {
        const VoxelView& stepped = world.views[static_cast<size_t>(rotation)];
        VoxelWorld whole = sample_world();
        whole.create_view(rotation);
        whole.turn_chunks(rotation, 0, static_cast<uint32_t>(whole.volume.chunk_ids.size()));
        VoxelView& view = whole.views[static_cast<size_t>(rotation)];
        whole.bake_region(view, {0, 0, 9999, 9999});
        EXPECT_EQ(view.cache->value, stepped.cache->value) << rotation;
        EXPECT_EQ(view.cache->depth, stepped.cache->depth) << rotation;
    }
}

// With KEPLOW_PICTURES set to a folder, the four views are written there to be looked at.
TEST(VoxelRender, ShowsModelsInFrontAndClearsLastFramesLights) {
    VoxelWorld world = sample_world();
    bake_all(world);
    const char* folder = std::getenv("KEPLOW_PICTURES");
    Canvas plain;
    VoxelRenderStats stats;
    for (int rotation = 0; rotation < 4; ++rotation) {
        const VoxelView& view = world.views[static_cast<size_t>(rotation)];
        const int scroll_x = static_cast<int>(view.cache->width) / 2 - 180;
        const int scroll_y = static_cast<int>(view.cache->height) / 2 - 140;
        const VoxelObject person{64, 1, 64, world.player_model, static_cast<uint8_t>(rotation)};
        const VoxelLight lamp{70, 8, 70, {1, 0.8F, 0.4F}, 30};
        voxel::render_frame(stats, world.frame, world.volume, view, 0, scroll_x, scroll_y, {}, {}, world.style, nullptr,
                            plain);
        voxel::render_frame(stats, world.frame, world.volume, view, 0, scroll_x, scroll_y, {&person, 1}, {&lamp, 1},
                            world.style, nullptr, world.picture);
        EXPECT_FALSE(world.picture == plain);
        if (folder != nullptr) {
            (void)file::write(text::format("{}/voxel-{}.png", folder, rotation),
                              png::encode(FRAME_WIDTH, FRAME_HEIGHT, {world.picture.data(), FRAME_PIXELS}));
        }
        voxel::render_frame(stats, world.frame, world.volume, view, 0, scroll_x, scroll_y, {}, {}, world.style, nullptr,
                            world.picture);
        EXPECT_TRUE(world.picture == plain);
    }
}

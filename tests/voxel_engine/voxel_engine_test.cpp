#include "engine/base/file.h"
#include "engine/codec/png_enc.h"
#include "tests/voxel_engine/sample_voxels.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <set>

namespace {

ChunkCells cube(uint8_t value, VoxelPoint low, VoxelPoint high) {
    ChunkCells cells{};
    voxel_engine::fill_chunk_box(cells, low, high, {&value, 1});
    return cells;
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

TEST(VoxelShapes, MossHasNoStripes) {
    VoxelBuildGrid grid(1, 1, 1);
    VoxelShades shades;
    for (uint8_t i = 0; i < shades.at.size(); ++i) shades.at[i] = i;
    voxel_engine::write_block(grid, shades, 0, 0, 0, CHUNK, 1);
    for (int i = 1; i < CHUNK - 1; ++i) {
        std::array<std::set<uint8_t>, 2> rows; // along z and along x
        for (int j = 1; j < CHUNK - 1; ++j) {
            rows[0].insert(grid.get(i, CHUNK - 1, j));
            rows[1].insert(grid.get(j, CHUNK - 1, i));
        }
        for (const std::set<uint8_t>& row : rows) EXPECT_GT(row.size(), 1U) << i;
    }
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
    VoxelWorld world = sample_voxel_world();
    bake_views(world);
    EXPECT_TRUE(world.rotation_queue.empty());
    EXPECT_FALSE(world.volume.chunks[world.player_model - 1U].visible[0].empty());
    EXPECT_TRUE(world.volume.chunks[0].visible[0].empty()); // only bakes needed it
    EXPECT_EQ(world.volume.cells.capacity(), 0U);

    for (int rotation = 0; rotation < 4; ++rotation) {
        const VoxelView& stepped = world.views[static_cast<size_t>(rotation)];
        VoxelWorld whole = sample_voxel_world();
        whole.create_view(rotation);
        whole.turn_chunks(rotation, 0, static_cast<uint32_t>(whole.volume.chunk_ids.size()));
        VoxelView& view = whole.views[static_cast<size_t>(rotation)];
        whole.bake_region(view, {0, 0, 9999, 9999});
        EXPECT_EQ(view.cache->value, stepped.cache->value) << rotation;
        EXPECT_EQ(view.cache->depth, stepped.cache->depth) << rotation;
    }
}

TEST(VoxelRender, ColoursAPixelByItsMaterialFaceAndLight) {
    using namespace voxel_material;
    VoxelVolume volume(1, 1, 1);
    for (const uint8_t material : {uint8_t{0}, STRIPES, EMISSIVE, SHIMMER, SPARKLE}) {
        volume.palette.colors.push_back({201, 101, 51});
        volume.palette.materials.push_back(material);
    }
    VoxelView view;
    view.cache.emplace(FRAME_WIDTH, FRAME_HEIGHT);
    view.cache->depth[0] = 31; // the voxel (10, 10, 10)
    const VoxelStyle style{{0.5F, 0.5F, 0.5F}, {0.5F, 0.5F, 0.5F}, 0.5F, {}, {}};
    const VoxelLight lamp{10, 10, 10, {1, 1, 1}, 5};
    constexpr uint8_t SUN = 128;

    struct Case {
        uint8_t value, face;
        int shade;
        bool lamp;
        uint32_t colour;
    };
    VoxelFrame frame;
    for (const Case& c : {
             Case{1, 0, SUN | 127, false, colour::pixel(188, 94, 47)},
             {1, 1, 118, false, colour::pixel(92, 46, 23)},
             {1, 1, 118, true, colour::pixel(255, 146, 73)},
             {1, 2, SUN | 127, false, colour::pixel(150, 75, 37)},
             // The upper left corner has a glint of every kind at the start.
             {2, 0, SUN | 127, false, colour::pixel(216, 128, 87)},
             {3, 0, 46, false, colour::pixel(251, 126, 63)},
             {4, 1, 127, false, colour::pixel(159, 115, 88)},
             {5, 0, 46, false, colour::pixel(226, 158, 124)},
         }) {
        view.cache->value[0] = c.value;
        view.cache->face[0] = c.face;
        view.cache->shade[0] = static_cast<uint8_t>(c.shade);
        VoxelRenderStats stats;
        Canvas picture;
        voxel::render_frame(stats, frame, volume, view, 0, 0, 0, {}, {&lamp, c.lamp ? 1U : 0U}, style, nullptr,
                            picture);
        EXPECT_EQ(picture[0], c.colour) << int{c.value} << ' ' << int{c.face} << ' ' << std::hex << picture[0];
    }
}

TEST(VoxelRender, AStrongLampReachesEveryPixel) {
    VoxelVolume volume(1, 1, 1);
    volume.palette.colors.push_back({200, 200, 200});
    volume.palette.materials.push_back(0);
    VoxelView view;
    view.cache.emplace(FRAME_WIDTH, FRAME_HEIGHT);
    std::ranges::fill(view.cache->value, 1);
    const VoxelLight lamp{0, 0, 0, {1, 1, 1}, 2000};
    VoxelFrame frame;
    VoxelRenderStats stats;
    Canvas picture;
    voxel::render_frame(stats, frame, volume, view, 0, 0, 0, {}, {&lamp, 1}, {}, nullptr, picture);
    EXPECT_EQ(std::ranges::count(frame.light[0], 0), 0);
}

TEST(VoxelRender, TheDotsOfTheDitherStayOnTheGround) {
    constexpr std::array<uint32_t, 4> GREYS = {0x404040, 0x606060, 0x808080, 0xA0A0A0};
    const CorePalette greys = CorePalette::build(GREYS);
    VoxelWorld world = sample_voxel_world();
    bake_views(world);
    const VoxelView& view = world.views[0];
    const int x0 = static_cast<int>(view.cache->width) / 2 - 180, y0 = static_cast<int>(view.cache->height) / 2 - 140;
    const auto draw = [&](int scroll_x, int scroll_y) {
        VoxelRenderStats stats;
        Canvas picture;
        voxel::render_frame(stats, world.frame, world.volume, view, 0, scroll_x, scroll_y, {}, {}, world.style, &greys,
                            picture);
        return picture;
    };
    const Canvas before = draw(x0, y0), after = draw(x0 + 3, y0 + 1);
    for (int y = 130; y < 160; ++y) {
        for (int x = 150; x < 210; ++x) ASSERT_EQ(after.at(x, y), before.at(x + 3, y + 1)) << x << ' ' << y;
    }
}

// With KEPLOW_PICTURES set to a folder, the four views are written there to be looked at.
TEST(VoxelRender, ShowsModelsInFrontAndClearsLastFramesLights) {
    VoxelWorld world = sample_voxel_world();
    bake_views(world);
    const char* folder = std::getenv("KEPLOW_PICTURES");
    Canvas plain;
    Canvas picture;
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
                            world.style, nullptr, picture);
        EXPECT_FALSE(picture == plain);
        if (folder != nullptr) {
            (void)file::write(text::format("{}/voxel-{}.png", folder, rotation),
                              png::encode(FRAME_WIDTH, FRAME_HEIGHT, {picture.data(), FRAME_PIXELS}));
        }
        voxel::render_frame(stats, world.frame, world.volume, view, 0, scroll_x, scroll_y, {}, {}, world.style, nullptr,
                            picture);
        EXPECT_TRUE(picture == plain);
    }
}

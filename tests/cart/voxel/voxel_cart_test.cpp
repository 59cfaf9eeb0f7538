#include "engine/cart/play/play.h"
#include "engine/cart/voxel/voxel_cart.h"

#include <gtest/gtest.h>

TEST(VoxelCart, SeesAPointWhereTheViewTurnsIt) {
    CartRecord record;
    record.terrain.plateaus.push_back({1, -9, 9, 9, 2});
    const CartGame game(record);
    VoxelWorld world(VoxelVolume(14, 4, 14)); // 224 columns each way
    world.half_w = world.half_d = 5;

    struct Case {
        float x, y;
        uint8_t rotation;
        int column, row; // as the view turns them
        int height;      // voxels
    };
    for (const Case& c : {Case{0, 0, 0, 108, 108, 0}, {0, 0, 1, 115, 108, 0}, {0, 0, 2, 115, 115, 0},
                          {0, 0, 3, 108, 115, 0}, {2, -1, 1, 127, 132, 24}}) {
        world.rotation = c.rotation;
        world.create_view(c.rotation);
        const VoxelView& view = world.views[c.rotation];
        const ScreenPoint at = voxel_cart::project_to_screen(world, game, {7, 9}, c.x, c.y);
        EXPECT_EQ(at.x, view.origin_x + c.column - c.row - 7) << int{c.rotation};
        EXPECT_EQ(at.y, view.origin_y + (c.column + c.row) / 2 - c.height - 9 - 15) << int{c.rotation};
    }
}

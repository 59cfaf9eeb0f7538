#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/cart/play/play.h"
#include "engine/cart/voxel/voxel_cart.h"

#include <cmath>

namespace voxel_cart {

namespace {

constexpr float UNIT = 12;   // voxels
constexpr float MARGIN = 48; // voxels around the arena
constexpr float LIFT = 15;   // pixels

// The voxel column under a cart point, as the present view turns it.
Vec2 turned_column(const VoxelWorld& world, float x, float y) {
    const float column = std::trunc((x + world.half_w) * UNIT) + MARGIN;
    const float row = std::trunc((y + world.half_d) * UNIT) + MARGIN;
    const auto last_column = static_cast<float>(world.volume.chunks_x * CHUNK - 1);
    const auto last_row = static_cast<float>(world.volume.chunks_z * CHUNK - 1);
    switch (world.rotation) {
    case 0: return {column, row};
    case 1: return {last_row - row, column};
    case 2: return {last_column - column, last_row - row};
    default: return {row, last_column - column};
    }
}

} // namespace

ScreenPoint project_to_screen(const VoxelWorld& world, const CartGame& game, ScreenPoint scroll, float x, float y) {
    const VoxelView& view = world.views.at(world.rotation);
    if (!view.cache) stop_program("current view cache");
    const Vec2 at = turned_column(world, x, y);
    const float height = std::trunc(cart::ground_height(game, x, y) * UNIT);
    // Whole numbers all, in floats because a script's point may lie anywhere.
    const float across = at.x - at.y;
    const float down = std::trunc((at.x + at.y) * 0.5F) - height - LIFT;
    return {num::to_i32(static_cast<float>(view.origin_x - scroll.x) + across),
            num::to_i32(static_cast<float>(view.origin_y - scroll.y) + down)};
}

} // namespace voxel_cart

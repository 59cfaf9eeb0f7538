#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/cart/scales.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/voxel/voxel_cart.h"

#include <cmath>

namespace voxel_cart {

namespace {

constexpr float UNIT = cart::VOXEL_SCALE;
constexpr float MARGIN = 48; // voxels around the arena
constexpr float LIFT = 15;   // pixels

// The voxel column under a cart point, as the present view turns it.
Vec2 turned_column(const VoxelWorld& world, float x, float y) {
    return turned(world, column_at(world, x, y));
}

} // namespace

Vec2 picture_point(const VoxelWorld& world, Vec2 point) {
    const VoxelView& view = world.views.at(world.rotation);
    const Vec2 at = turned_column(world, point.x, point.y);
    return {at.x - at.y + static_cast<float>(view.origin_x), (at.x + at.y) / 2 + static_cast<float>(view.origin_y)};
}

Vec2 scroll_on_ground(const VoxelWorld& world, Vec2 scroll, float most) {
    const VoxelView& view = world.views.at(world.rotation);
    if (!view.cache) stop_program("current view cache");
    float left = std::numeric_limits<float>::infinity(), right = -left, bottom = -left;
    for (const float x : {-world.half_w - 0.6F, world.half_w + 0.6F}) {
        for (const float y : {-world.half_d - 0.6F, world.half_d + 0.6F}) {
            const Vec2 corner = picture_point(world, {x, y});
            left = std::fmin(left, corner.x);
            right = std::fmax(right, corner.x);
            bottom = std::fmax(bottom, corner.y - LIFT);
        }
    }
    const bool wide = right - left > 360;
    const float x = wide ? num::clamp(scroll.x, left, right - 360) : (left + right - 360) / 2;

    // The two lower edges of the ground cross the window's lower corners last.
    const auto origin_x = static_cast<float>(view.origin_x);
    const float foot = static_cast<float>(view.origin_y) - LIFT;
    const bool turned = world.rotation % 2 == 1;
    const auto left_edge = static_cast<float>(CHUNK * (turned ? world.volume.chunks_x : world.volume.chunks_z));
    const auto right_edge = static_cast<float>(CHUNK * (turned ? world.volume.chunks_z : world.volume.chunks_x));
    const float edge =
        std::fmin(foot + (x - origin_x) / 2 + left_edge, foot + right_edge - (x + 360 - origin_x) / 2);
    const float lowest = std::fmin(bottom - 280, edge - 270);
    return {x, std::fmax(std::fmax(scroll.y - most, std::fmin(scroll.y, lowest)), 0.0F)};
}

void look_at(VoxelWorld& world, Vec2 focus) {
    const Vec2 at = picture_point(world, focus);
    constexpr float ANY = std::numeric_limits<float>::infinity();
    const Vec2 scroll = scroll_on_ground(world, {at.x - 180, at.y - 25 - 151.2F}, ANY);
    world.camera_x = scroll.x;
    world.camera_y = scroll.y;
}

ScreenPoint project_to_screen(const VoxelWorld& world, const CartGame& game, ScreenPoint scroll, float x, float y) {
    const VoxelView& view = world.views.at(world.rotation);
    if (!view.cache) stop_program("current view cache");
    const Vec2 at = turned_column(world, x, y);
    const float height = std::trunc(cart::ground_height(game, {x, y}) * UNIT);
    // Whole numbers all, in floats because a script's point may lie anywhere.
    const float across = at.x - at.y;
    const float down = std::trunc((at.x + at.y) * 0.5F) - height - LIFT;
    return {num::to_i32(static_cast<float>(view.origin_x - scroll.x) + across),
            num::to_i32(static_cast<float>(view.origin_y - scroll.y) + down)};
}

Vec2 column_at(const VoxelWorld& world, float x, float y) {
    return {std::trunc((x + world.half_w) * UNIT) + MARGIN, std::trunc((y + world.half_d) * UNIT) + MARGIN};
}

Vec2 turned(const VoxelWorld& world, Vec2 column) {
    const auto last_x = static_cast<float>(world.volume.chunks_x * CHUNK - 1);
    const auto last_z = static_cast<float>(world.volume.chunks_z * CHUNK - 1);
    switch (world.rotation) {
    case 0: return column;
    case 1: return {last_z - column.y, column.x};
    case 2: return {last_x - column.x, last_z - column.y};
    default: return {column.y, last_x - column.x};
    }
}

} // namespace voxel_cart

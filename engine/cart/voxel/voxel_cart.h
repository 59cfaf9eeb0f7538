// A cart on the voxel engine.
#pragma once

#include "engine/render/canvas.h"
#include "engine/voxel_engine/bake.h"

class CartGame;
struct Buttons;
struct CartRecord;
struct RenderContext;
struct Synth;

struct ScreenPoint {
    int32_t x = 0;
    int32_t y = 0;
};

namespace voxel_cart {

VoxelWorld build_world(const CartRecord& record); // build.cpp
void update(VoxelWorld& world, const CartGame& game, const Buttons& buttons, Synth& synth, float dt);
// The voxel column under a point of the cart's ground, as x and z, and where the present view has a column.
Vec2 column_at(const VoxelWorld& world, float x, float y);
Vec2 turned(const VoxelWorld& world, Vec2 column);
// Where a point of the cart's ground is seen, a little above the ground itself. The scroll is the frame's.
ScreenPoint project_to_screen(const VoxelWorld& world, const CartGame& game, ScreenPoint scroll, float x, float y);
// Where the ground under a cart point, at height 0, is in the picture of the present view.
Vec2 picture_point(const VoxelWorld& world, Vec2 point);
// The scroll nearest to this one that shows no more than a rim of the emptiness around the ground. It goes up by `most`
// pixels at most.
Vec2 scroll_on_ground(const VoxelWorld& world, Vec2 scroll, float most);
// Shows this point of the ground at once, without leaving the world's picture where that is possible.
void look_at(VoxelWorld& world, Vec2 focus);
// The game's voxel world with everything in it (frame.cpp), and what is written over it (overlay.cpp).
void draw_frame(CartGame& game, RenderContext& context);
void draw_overlay(const CartGame& game, const VoxelWorld& world, ScreenPoint scroll, Canvas& canvas);

} // namespace voxel_cart

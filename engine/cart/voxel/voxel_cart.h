// A cart on the voxel engine.
#pragma once

struct Buttons;
struct Synth;

struct VoxelWorld {};

namespace voxel_cart {

void update(VoxelWorld& world, bool moving, const Buttons& buttons, Synth& synth, float dt, float x, float y,
            float height);

} // namespace voxel_cart

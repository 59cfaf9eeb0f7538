// A cart on the voxel engine.
#pragma once

#include "engine/voxel_engine/bake.h"

struct Buttons;
struct Synth;

namespace voxel_cart {

void update(VoxelWorld& world, bool moving, const Buttons& buttons, Synth& synth, float dt, float x, float y,
            float height);

} // namespace voxel_cart

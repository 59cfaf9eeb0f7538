// A cart on the voxel engine.
#pragma once

struct VoxelWorld {};

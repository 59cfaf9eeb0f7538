// A small voxel world: a grove of pines, a hill, a block and a person.
#pragma once

#include "engine/voxel_engine/bake.h"

VoxelWorld sample_voxel_world();
// All four, step by step.
void bake_views(VoxelWorld& world);

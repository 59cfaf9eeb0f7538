// How solids and stamped models get into the pictures of the world engines: as sprites of the sprite-stack engine, or
// as cells of the voxel engine.
#pragma once

#include "engine/scene/layered.h"
#include "engine/stack_engine/bake.h"

#include <cstdint>
#include <span>

namespace scene {

// --- Brolund and Galdrin ---

// Holds until the next one is baked.
struct StackSprite {
    std::span<const uint32_t> pixels; // 0 is empty
    BakeInfo info;
};

// As the scenes' worlds show things: from above at a slant, without a shadow.
StackSprite bake_stack_sprite(WorldTarget& target, const StackModel& model, float yaw);
// The middle of its foot lies at (x, y).
void put_stack_sprite(WorldTarget& target, const StackSprite& sprite, int32_t x, int32_t y, uint8_t layer,
                      float scale = 1);

// --- Hesker ---

// Where the cells of a turned thing lie, from its middle.
class VoxelTurn {
public:
    struct Place {
        int32_t column = 0;
        int32_t nearness = 0; // two to a row
    };
    VoxelTurn(float yaw, float scale);
    Place at(float x, float y) const;

private:
    float cosine_;
    float sine_;
};

struct VoxelCell {
    uint16_t depth = 0;
    uint8_t value = 0; // place in the palette
    uint8_t shade = 0;
    uint8_t face = 0; // of its upper half
    int32_t half_size = 1; // pixels
};

uint16_t voxel_depth(uint8_t layer, int32_t nearness);
// A square of pixels from (x, y) on; its lower half shows the cell's sides. What is nearer there stays.
void put_voxel_cell(WorldTarget& target, int32_t x, int32_t y, const VoxelCell& cell);

} // namespace scene

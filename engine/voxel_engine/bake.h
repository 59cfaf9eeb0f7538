// One voxel world and the baking of its four views, a little in every frame.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/weather.h"
#include "engine/voxel_engine/render.h"
#include "engine/voxel_engine/shapes.h"

#include <limits>

struct VoxelWorld {
    VoxelVolume volume;
    std::optional<CorePalette> palette; // finished pixels are reduced to it

    // Chunks of models that move, by id; they keep their lists of visible voxels.
    std::vector<uint16_t> entity_models;
    std::vector<uint16_t> entity_stride_models;
    uint16_t player_model = 0;
    uint16_t player_stride_model = 0;
    std::optional<uint16_t> sail_model;
    std::vector<Vec3> effect_points; // lamps and fountains
    std::vector<VoxelPoint> windmill_hubs;

    // The bake
    std::array<VoxelView, 4> views;
    std::vector<uint8_t> rotation_queue; // views to bake, the present one first
    uint32_t chunk_cursor = 0;           // grid cells turned for it
    uint32_t row_cursor = 0;             // rows of its picture that are done

    // The frame
    VoxelFrame frame;
    VoxelStyle style;
    float camera_x = std::numeric_limits<float>::quiet_NaN(); // NaN: jump to the target
    float camera_y = std::numeric_limits<float>::quiet_NaN();
    float half_w = 0; // of the arena, in cart units
    float half_d = 0;
    float walk_phase = 0;
    float turn_timer = 0;
    TimeOfDay time_of_day = TimeOfDay::day;
    uint8_t rotation = 0;    // of the view
    uint8_t turns_to_make = 0; // quarter turns that wait for their side

    explicit VoxelWorld(VoxelVolume world) : volume(std::move(world)) {}

    void forget_camera() { camera_x = camera_y = std::numeric_limits<float>::quiet_NaN(); }
    // From the first side, which the world's bake draws.
    void show_beginning() {
        forget_camera();
        walk_phase = turn_timer = 0;
        rotation = turns_to_make = 0;
    }
    // Several parts at once cost less than one after the other: each looks at all chunks that reach into its rows.
    void bake_step(uint32_t parts = 1);
    void bake_next(uint8_t side); // before all others; one that is half done starts anew
    // Bakes a whole view at once.
    void bake_view(int rotation);
    // Draws a part of a view anew and returns how many voxels that took.
    uint32_t bake_region(VoxelView& view, VoxelRect rect);
    void bake_rows(VoxelView& view, uint32_t from, uint32_t to); // on both cores
    // The view with its size and origin, still empty.
    void create_view(int rotation);
    // Turns the chunks of some grid cells for a view, `most` of them at most, and returns the cell that comes next.
    // Those that nobody can see stay as they are.
    uint32_t turn_chunks(int rotation, uint32_t from, uint32_t to, uint32_t most = UINT32_MAX);
    // Releases the lists of visible voxels that only a bake needed.
    void trim_chunk_copies();
};

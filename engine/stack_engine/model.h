// Voxel models of the sprite-stack engine: small boxes of voxels that painters fill and that are baked into sprites,
// one horizontal slice over another (bake.h).
//
// x runs across the model, y from front to back, z counts the slices from the ground up. Colours are in canvas order.
// Fill and carve in any order, then round_corners if wanted, then finalize; weather and dust_tops come last.
#pragma once

#include "engine/base/check.h"
#include "engine/base/vec.h"

#include <cstddef>
#include <cstdint>
#include <vector>

// The box around a slice's solid voxels, both ends included.
struct SliceBounds {
    int32_t x_min = 0;
    int32_t x_max = 0;
    int32_t y_min = 0;
    int32_t y_max = 0;
    bool empty = true;
};

// One end of a loft: a rectangle around a centre.
struct LoftSection {
    float cx = 0;
    float cy = 0;
    float hx = 0; // half sizes
    float hy = 0;
};

struct StackModel {
    // One value for each voxel, x running fastest, then y.
    std::vector<uint8_t> solid; // 0 or 1
    std::vector<uint32_t> color;
    std::vector<float> normal_x; // the surface's unit normal, from finalize
    std::vector<float> normal_y;
    std::vector<float> normal_z;
    std::vector<float> shade;      // ambient light, 0.42 to 1, from finalize
    std::vector<uint8_t> emissive; // not 0: a lamp, which glows by night
    std::vector<uint8_t> gloss;    // 0 none, 1 dull, 2 glossy, 3 metal or glass

    std::vector<SliceBounds> slices; // holds from finalize until the next fill or carve

    uint32_t width = 0;
    uint32_t depth = 0;
    uint32_t height = 0;
    uint32_t layer_stride = 0; // voxels in a slice

    uint8_t current_gloss = 0; // what the fills write into `gloss`

    StackModel() = default;
    StackModel(uint32_t width, uint32_t depth, uint32_t height);

    size_t index(uint32_t x, uint32_t y, uint32_t z) const {
        return size_t{z} * layer_stride + size_t{y} * width + x;
    }
    void set_voxel(uint32_t x, uint32_t y, uint32_t z, uint32_t colour, uint8_t emission = 0) {
        KEPLOW_CHECK(x < width && y < depth && z < height);
        set_voxel(index(x, y, z), colour, emission);
    }
    void set_voxel(size_t voxel, uint32_t colour, uint8_t emission);
    void clear_voxel(size_t voxel);

    // Ranges end before x1, y1 and z1, and are cut to the model; what is not positive in size does nothing.
    void fill_box(uint32_t x0, uint32_t y0, uint32_t z0, uint32_t x1, uint32_t y1, uint32_t z1, uint32_t colour,
                  uint8_t emission);
    void clear_box(uint32_t x0, uint32_t y0, uint32_t z0, uint32_t x1, uint32_t y1, uint32_t z1);
    void fill_ellipsoid(uint32_t colour, uint8_t emission, float cx, float cy, float cz, float rx, float ry, float rz);
    void fill_cylinder(uint32_t z0, uint32_t z1, uint32_t colour, float cx, float cy, float r, uint8_t emission);
    void fill_cone(uint32_t z0, uint32_t z1, uint32_t colour, float cx, float cy, float r_bottom, float r_top,
                   uint8_t emission);
    void fill_dome(uint32_t z0, uint32_t rise, uint32_t colour, float cx, float cy, float r, uint8_t emission);
    // A rectangle with rounded corners, the same in every slice.
    void fill_rounded_prism(uint32_t z0, uint32_t z1, uint32_t colour, float x0, float y0, float x1, float y1,
                            float radius, uint8_t emission);
    // From one rounded rectangle to another. `roundness`: 0 square, 1 as round as the section allows.
    void fill_loft(uint32_t z0, uint32_t z1, uint32_t colour, const LoftSection& bottom, const LoftSection& top,
                   float roundness, uint8_t emission);
    void fill_capsule(Vec3 p0, Vec3 p1, uint32_t colour, float r0, float r1, uint8_t emission);
    // A ragged clump of leaves: dark below, light on top.
    void fill_foliage(uint32_t dark, uint32_t mid, uint32_t light, float cx, float cy, float cz, float rx, float ry,
                      float rz, uint32_t seed);
    // Seams at every multiple of a period from the box's start; period 0 gives none. `factor` in 1/256.
    void darken_grid_lines(uint32_t x0, uint32_t y0, uint32_t z0, uint32_t x1, uint32_t y1, uint32_t z1,
                           uint32_t x_period, uint32_t y_period, uint32_t z_period, uint32_t factor);
    // Each half gets what only the other one has.
    void mirror_x();

    // Trims the upper corners, rounder with every pass up to 3.
    void round_corners(uint32_t passes);
    // Finds the slices' bounds, the normals and the shade: what baking reads.
    void finalize();
    // Stains and bleached specks, and moss around the foot. `strength` from 0 to 1.
    void weather(bool moss, float strength);
    // Covers what lies open to the sky: 1 snow, 2 grass, others frost; 0 nothing.
    void dust_tops(uint8_t kind);
};

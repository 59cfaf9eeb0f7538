/*
 * Builds voxel models out of simple solids. A shape works out which slices, rows and columns it
 * may touch, cuts them to the model, tests the voxels in them and writes those that pass, with
 * colour, emission and the gloss current at that moment. Shapes share the same arrays, so a later
 * one replaces what an earlier one left, and the order of calls is part of the design. Carving,
 * grid lines and mirroring work on what is already there and so come after the fills they are
 * meant for.
 */
#include "engine/stack_engine/model.h"

#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/stack_engine/grain.h"
#include "engine/stack_engine/tint.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Half open; a begin at or past the end is simply empty, and the loops over it do nothing.
struct Range {
    uint32_t begin = 0;
    uint32_t end = 0;
};

// The voxels from floor(from) up to, but without, `to`, as far as there are any.
Range voxels(float from, float to, uint32_t size) {
    // Only `from` is rounded here; callers round `to` up themselves. From 7.6 to 12 in a size of
    // 10 gives voxels 7, 8 and 9.
    return {num::to_u32(std::floor(from)), std::min(num::to_u32(to), size)};
}

// What lies within `r` around a line from a to b.
Range voxels_around(float a, float b, float r, uint32_t size) {
    // The ends may come in either order. The range is a little generous, since an exact test
    // follows: around 5 with r = 2 it gives voxels 3 to 7.
    return voxels(std::fmin(a, b) - r, std::ceil(std::fmax(a, b) + r) + 1.0F, size);
}

float square(float value) { return value * value; }

// How far up a range a slice is: 0 for the lowest, 1 for the highest.
float rise_of(uint32_t z, uint32_t z0, uint32_t z1) {
    // Slices 4 to 8 of a range 4 .. 9 give 0, 0.25, 0.5, 0.75 and 1. A single slice gives 0, the
    // divisor being kept at 1 or more. Cones and lofts pass an end already cut to the model's
    // height, so they reach their top shape in the last slice that fits.
    return static_cast<float>(z - z0) / static_cast<float>(std::max(z1 - z0 - 1, 1U));
}

// A rectangle with round corners, tested by distance: the rectangle is shrunk by the radius, and a
// voxel belongs if its centre lies within the radius of what remains. With centre 5, halves 5 and
// radius 2, voxel 0, 0 is 1.5 off on both axes, 2.12 in all, and is left out; voxel 1, 0 is at
// 1.58 and stays. The radius must not exceed the shorter half.
struct RoundedSection {
    LoftSection rectangle;
    float radius = 0;

    bool contains(uint32_t x, uint32_t y) const {
        const auto outside = [this](uint32_t voxel, float centre, float half) {
            return std::fabs(static_cast<float>(voxel) + 0.5F - centre) - std::fmax(half - radius, 0.0F);
        };
        const float qx = outside(x, rectangle.cx, rectangle.hx);
        const float qy = outside(y, rectangle.cy, rectangle.hy);
        const float corner = std::sqrt(square(std::fmax(qx, 0.0F)) + square(std::fmax(qy, 0.0F)));
        return corner + std::fmin(std::fmax(qx, qy), 0.0F) - radius <= 0.0F;
    }
};

void fill_section(StackModel& model, uint32_t z, const RoundedSection& section, Range columns, Range rows,
                  uint32_t colour, uint8_t emission) {
    for (uint32_t y = rows.begin; y < rows.end; ++y) {
        for (uint32_t x = columns.begin; x < columns.end; ++x) {
            if (section.contains(x, y)) model.set_voxel(x, y, z, colour, emission);
        }
    }
}

// Measures from the voxel's number, not from its middle as RoundedSection does: a whole cx centres
// the disc on a voxel, and 4.5 centres it in a width of 10. Radius 0 still sets the voxel at a
// whole centre. It does not compare z with the height, so callers cut that first.
void fill_disc(StackModel& model, uint32_t z, uint32_t colour, float cx, float cy, float r, uint8_t emission) {
    for (uint32_t y = 0; y < model.depth; ++y) {
        const float dy = square(static_cast<float>(y) - cy);
        for (uint32_t x = 0; x < model.width; ++x) {
            if (square(static_cast<float>(x) - cx) + dy <= r * r) model.set_voxel(x, y, z, colour, emission);
        }
    }
}

} // namespace

StackModel::StackModel(uint32_t w, uint32_t d, uint32_t h) : width(w), depth(d), height(h), layer_stride(w * d) {
    const uint64_t layer = uint64_t{w} * d;
    uint64_t count = 0;
    // `layer_stride` was multiplied in 32 bits, so a layer beyond them has to stop here: 65536 by
    // 65536 would have wrapped to 0. The other two tests keep the voxel count and the bytes of a
    // float array within their types.
    if (layer > std::numeric_limits<uint32_t>::max() || __builtin_mul_overflow(layer, uint64_t{h}, &count) ||
        count > std::numeric_limits<size_t>::max() / sizeof(float)) {
        stop_program("a stack model is too large");
    }
    const auto voxels = static_cast<size_t>(count);
    solid.assign(voxels, 0);
    color.assign(voxels, 0);
    normal_x.assign(voxels, 0.0F);
    normal_y.assign(voxels, 0.0F);
    // Until something else is set, a voxel faces straight up at full shade.
    normal_z.assign(voxels, 1.0F);
    shade.assign(voxels, 1.0F);
    emissive.assign(voxels, 0);
    gloss.assign(voxels, 0);
}

// Replaces whatever the voxel held, but leaves its normal and shade alone. Gloss comes from
// `current_gloss`, which must be set before the shape is filled. The index is taken as it is.
void StackModel::set_voxel(size_t voxel, uint32_t colour, uint8_t emission) {
    solid[voxel] = 1;
    color[voxel] = colour;
    emissive[voxel] = emission;
    gloss[voxel] = current_gloss;
}

void StackModel::clear_voxel(size_t voxel) {
    solid[voxel] = 0;
    color[voxel] = 0;
    emissive[voxel] = 0;
    gloss[voxel] = 0;
}

// The upper corner is exclusive: 2 to 5 fills columns 2, 3 and 4. The lower corner needs no
// cutting, because a start past the end leaves the loop empty.
void StackModel::fill_box(uint32_t x0, uint32_t y0, uint32_t z0, uint32_t x1, uint32_t y1, uint32_t z1,
                          uint32_t colour, uint8_t emission) {
    x1 = std::min(x1, width);
    y1 = std::min(y1, depth);
    z1 = std::min(z1, height);
    for (uint32_t z = z0; z < z1; ++z) {
        for (uint32_t y = y0; y < y1; ++y) {
            for (uint32_t x = x0; x < x1; ++x) set_voxel(x, y, z, colour, emission);
        }
    }
}

// Takes the same half-open corners as fill_box. Only what is there now is removed; a later shape
// can fill the hole again.
void StackModel::clear_box(uint32_t x0, uint32_t y0, uint32_t z0, uint32_t x1, uint32_t y1, uint32_t z1) {
    x1 = std::min(x1, width);
    y1 = std::min(y1, depth);
    z1 = std::min(z1, height);
    for (uint32_t z = z0; z < z1; ++z) {
        for (uint32_t y = y0; y < y1; ++y) {
            for (uint32_t x = x0; x < x1; ++x) clear_voxel(index(x, y, z));
        }
    }
}

void StackModel::fill_ellipsoid(uint32_t colour, uint8_t emission, float cx, float cy, float cz, float rx, float ry,
                                float rz) {
    // The radii are divisors below; the negated form also turns away values that are not numbers.
    if (!(rx > 0.0F && ry > 0.0F && rz > 0.0F)) return;
    for (uint32_t z = 0; z < height; ++z) {
        const float up = square((static_cast<float>(z) - cz) / rz);
        // A term above 1 already rules out the whole slice, and likewise the row below, without
        // looking at its voxels.
        if (up > 1.0F) continue;
        for (uint32_t y = 0; y < depth; ++y) {
            const float back = square((static_cast<float>(y) - cy) / ry);
            if (back > 1.0F) continue;
            for (uint32_t x = 0; x < width; ++x) {
                const float across = square((static_cast<float>(x) - cx) / rx);
                if (across + back + up <= 1.0F) set_voxel(x, y, z, colour, emission);
            }
        }
    }
}

void StackModel::fill_cylinder(uint32_t z0, uint32_t z1, uint32_t colour, float cx, float cy, float r,
                               uint8_t emission) {
    z1 = std::min(z1, height);
    for (uint32_t z = z0; z < z1; ++z) fill_disc(*this, z, colour, cx, cy, r, emission);
}

void StackModel::fill_cone(uint32_t z0, uint32_t z1, uint32_t colour, float cx, float cy, float r_bottom, float r_top,
                           uint8_t emission) {
    z1 = std::min(z1, height);
    for (uint32_t z = z0; z < z1; ++z) {
        // From 6 to 2 over five slices the radii are 6, 5, 4, 3 and 2. The floor at 0 matters
        // because fill_disc squares the radius, and -2 would draw the same disc as 2.
        const float r = std::fmax(mix(r_bottom, r_top, rise_of(z, z0, z1)), 0.0F);
        fill_disc(*this, z, colour, cx, cy, r, emission);
    }
}

void StackModel::fill_dome(uint32_t z0, uint32_t rise, uint32_t colour, float cx, float cy, float r,
                           uint8_t emission) {
    if (!(r > 0.0F)) return;
    // Added in 64 bits so that a huge rise cannot wrap round to a low end.
    const auto z1 = static_cast<uint32_t>(std::min(uint64_t{z0} + rise, uint64_t{height}));
    for (uint32_t z = z0; z < z1; ++z) {
        // Takes each slice at its middle: a rise of 4 gives u = 0.125, 0.375, 0.625 and 0.875, and
        // a radius of 10 shrinks to about 9.9, 9.3, 7.8 and 4.8. It divides by the full rise, so a
        // dome taller than the model is cut off flat, not squeezed.
        const float u = (static_cast<float>(z - z0) + 0.5F) / static_cast<float>(std::max(rise, 1U));
        if (u < 1.0F) fill_disc(*this, z, colour, cx, cy, r * std::sqrt(std::fmax(1.0F - u * u, 0.0F)), emission);
    }
}

// Takes edges, not voxel numbers: 2 to 5 has its centre at 3.5 and half 1.5, and fills voxels 2, 3
// and 4, whose middles lie inside. An empty or reversed rectangle draws nothing.
void StackModel::fill_rounded_prism(uint32_t z0, uint32_t z1, uint32_t colour, float x0, float y0, float x1, float y1,
                                    float radius, uint8_t emission) {
    if (!(x1 > x0 && y1 > y0)) return;
    // A half of at least 0.5 makes the section one voxel wide or more, so a thin plate does not
    // slip between voxel middles.
    RoundedSection section{{(x0 + x1) / 2, (y0 + y1) / 2, std::fmax((x1 - x0) / 2, 0.5F),
                            std::fmax((y1 - y0) / 2, 0.5F)}};
    // Held to the shorter half, as RoundedSection requires.
    section.radius = std::fmin(std::fmax(radius, 0.0F), std::fmin(section.rectangle.hx, section.rectangle.hy));
    const Range columns = voxels(x0, std::ceil(x1), width);
    const Range rows = voxels(y0, std::ceil(y1), depth);
    z1 = std::min(z1, height);
    for (uint32_t z = z0; z < z1; ++z) fill_section(*this, z, section, columns, rows, colour, emission);
}

// Slides centre and halves in a straight line from the bottom section to the top one. Roundness is
// a share of the shorter half, taken anew in each slice: halves 4 and 2 with 0.5 give a radius of
// 1.
void StackModel::fill_loft(uint32_t z0, uint32_t z1, uint32_t colour, const LoftSection& bottom,
                           const LoftSection& top, float roundness, uint8_t emission) {
    roundness = num::clamp(roundness, 0.0F, 1.0F);
    z1 = std::min(z1, height);
    for (uint32_t z = z0; z < z1; ++z) {
        const float t = rise_of(z, z0, z1);
        const LoftSection at{mix(bottom.cx, top.cx, t), mix(bottom.cy, top.cy, t),
                             std::fmax(mix(bottom.hx, top.hx, t), 0.25F), std::fmax(mix(bottom.hy, top.hy, t), 0.25F)};
        const Range columns = voxels_around(at.cx, at.cx, at.hx, width);
        const Range rows = voxels_around(at.cy, at.cy, at.hy, depth);
        fill_section(*this, z, {at, roundness * std::fmin(at.hx, at.hy)}, columns, rows, colour, emission);
    }
}

// Finds for each voxel middle the nearest point on the line from p0 to p1 and compares the
// distance with the radius there. With p0 at x = 2, p1 at x = 10 and radii 4 and 2, voxel 7 has t
// = 5.5 / 8 = 0.69 and a radius of about 2.6.
void StackModel::fill_capsule(Vec3 p0, Vec3 p1, uint32_t colour, float r0, float r1, uint8_t emission) {
    const float reach = std::fmax(std::fmax(r0, r1), 0.5F);
    const Range columns = voxels_around(p0.x, p1.x, reach, width);
    const Range rows = voxels_around(p0.y, p1.y, reach, depth);
    const Range levels = voxels_around(p0.z, p1.z, reach, height);
    const auto dot = [](Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; };
    const Vec3 axis = p1 - p0;
    // Keeps the division finite when both ends are the same point; t is then 0 and a ball of
    // radius r0 remains.
    const float length_squared = std::fmax(dot(axis, axis), 0.00001F);
    for (uint32_t z = levels.begin; z < levels.end; ++z) {
        for (uint32_t y = rows.begin; y < rows.end; ++y) {
            for (uint32_t x = columns.begin; x < columns.end; ++x) {
                const Vec3 centre{static_cast<float>(x) + 0.5F, static_cast<float>(y) + 0.5F,
                                  static_cast<float>(z) + 0.5F};
                // Holding t to 0 .. 1 is what rounds the ends off.
                const float t = num::clamp(dot(centre - p0, axis) / length_squared, 0.0F, 1.0F);
                const Vec3 away = centre - (p0 + axis * t);
                if (dot(away, away) <= square(mix(r0, r1, t))) set_voxel(x, y, z, colour, emission);
            }
        }
    }
}

// An ellipsoid with a ragged edge. The noise depends only on voxel position and seed, so the same
// call gives the same leaves, while a moved centre gives others.
void StackModel::fill_foliage(uint32_t dark, uint32_t mid, uint32_t light, float cx, float cy, float cz, float rx,
                              float ry, float rz, uint32_t seed) {
    if (!(rx > 0.2F && ry > 0.2F && rz > 0.2F)) return;
    const auto reach = [](float centre, float r, uint32_t size) {
        return voxels(centre - r - 1.5F, std::ceil(centre + r + 2.0F), size);
    };
    const Range columns = reach(cx, rx, width);
    const Range rows = reach(cy, ry, depth);
    const Range levels = reach(cz, rz, height);
    // The limit tested below is at most 0.78 + 0.44 + 0.07 = 1.29, so this must be raised if those
    // weights grow past it.
    constexpr float FARTHEST = 1.45F; // squared: no noise fills a voxel beyond it
    for (uint32_t z = levels.begin; z < levels.end; ++z) {
        const float u = (static_cast<float>(z) - cz) / rz;
        if (u * u > FARTHEST) continue;
        for (uint32_t y = rows.begin; y < rows.end; ++y) {
            const float wy = square((static_cast<float>(y) - cy) / ry);
            if (u * u + wy > FARTHEST) continue;
            for (uint32_t x = columns.begin; x < columns.end; ++x) {
                const float coarse = static_cast<float>(grain::coarse(x >> 1, y >> 1, z >> 1, seed)) / 255.0F;
                const float fine = static_cast<float>(grain::fine(x, y, z, seed)) / 255.0F;
                const float distance = u * u + wy + square((static_cast<float>(x) - cx) / rx);
                // The limit is never under 0.71, so the core is solid and only the shell between
                // 0.71 and 1.29 is left to the noise.
                if (!(distance <= 0.78F + 0.44F * coarse + 0.14F * (fine - 0.5F))) continue;
                // Light on top, dark underneath. The noise shifts this by at most 0.21, so at the
                // centre's height, where u is 0, the leaves are all `mid`, and the borders above
                // and below it come out blotchy.
                const float k = 0.65F * u + 0.42F * (coarse - 0.5F);
                set_voxel(x, y, z, k < -0.22F ? dark : k > 0.28F ? light : mid, 0);
            }
        }
    }
}

void StackModel::darken_grid_lines(uint32_t x0, uint32_t y0, uint32_t z0, uint32_t x1, uint32_t y1, uint32_t z1,
                                   uint32_t x_period, uint32_t y_period, uint32_t z_period, uint32_t factor) {
    // Keeps a line visible, yet never black.
    factor = std::clamp(factor, 120U, 248U);
    x1 = std::min(x1, width);
    y1 = std::min(y1, depth);
    z1 = std::min(z1, height);
    // A period of 0 means no lines on that axis and must be caught before the remainder. Lines
    // count from the box's corner: from 3 with period 4 they fall on 3, 7 and 11.
    const auto on_line = [](uint32_t offset, uint32_t period) { return period != 0 && offset % period == 0; };
    for (uint32_t z = z0; z < z1; ++z) {
        for (uint32_t y = y0; y < y1; ++y) {
            const bool whole_row = on_line(z - z0, z_period) || on_line(y - y0, y_period);
            for (uint32_t x = x0; x < x1; ++x) {
                const size_t voxel = index(x, y, z);
                // Glowing voxels keep their full colour. A voxel where lines cross is dimmed once,
                // but a second call over it dims it again.
                if (!(whole_row || on_line(x - x0, x_period)) || !solid[voxel] || emissive[voxel]) continue;
                color[voxel] = tint::dimmed(color[voxel], factor);
            }
        }
    }
}

// Fills in whichever side of a pair is empty; where both are solid, each keeps its own colour. A
// hole carved on one side only is filled again from the other, so carve such holes afterwards.
// Normals and shade are not copied.
void StackModel::mirror_x() {
    const auto copy = [this](size_t from, size_t to) {
        solid[to] = solid[from];
        color[to] = color[from];
        emissive[to] = emissive[from];
        gloss[to] = gloss[from];
    };
    for (uint32_t z = 0; z < height; ++z) {
        for (uint32_t y = 0; y < depth; ++y) {
            // An odd width leaves the middle column alone: with 7, columns 0 to 2 pair with 6 to
            // 4.
            for (uint32_t x = 0; x < width / 2; ++x) {
                const size_t left = index(x, y, z);
                const size_t right = index(width - 1 - x, y, z);
                if (solid[left] && !solid[right]) copy(left, right);
                if (solid[right] && !solid[left]) copy(right, left);
            }
        }
    }
}

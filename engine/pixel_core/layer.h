// Planes as wide as the world that are painted once and shown under every frame, each with its own parallax.
#pragma once

#include "engine/base/number.h"
#include "engine/base/vec.h"
#include "engine/render/canvas.h"

#include <cmath>
#include <cstdint>
#include <span>
#include <vector>

// What the lit 2-D engine knows of a pixel before it is lit.
struct GPixel {
    uint32_t albedo = 0;     // 0xFFRRGGBB; 0 in a layer where nothing is
    uint8_t layer = 255;     // the depth: smaller is nearer, 255 is the sky
    int8_t normal_x = 0;     // the surface's direction in units of 1/127
    int8_t normal_y = 0;     // negative faces up
    uint8_t emission = 0;    // how much it shines by itself
    uint8_t material = 0;    // index into the materials, by the low 5 bits
    uint8_t ao = 255;        // share of the surrounding light that reaches it
    uint8_t occluder = 0;    // not 0: it casts shadows
    uint8_t scroll_slot = 0; // what it moves with: 0 the screen, 1 the world, from 2 a layer

    bool operator==(const GPixel&) const = default;
};
static_assert(sizeof(GPixel) == 12, "the layers of a wide world take 32 MB as it is");

// How the surface of a shape bends.
enum class BevelProfile : uint8_t {
    Flat,
    Framed,     // a raised edge around a flat middle
    Horizontal, // round from left to right
    Vertical,   // round from top to bottom
    Dome,
    Roof, // rectangles of layers only
};

struct BranchPoint {
    float x = 0;
    float y = 0;
    float width = 0;
};

// Colours are 0xRRGGBB. Shapes are clipped at the edges, and whatever is nearer than a shape stays.
struct CoreLayer {
    std::vector<GPixel> pixels;     // row by row
    std::vector<uint8_t> row_dirty; // 1 where something was written into the row
    uint32_t width = 0;
    uint32_t height = 0;
    float parallax = 1;   // how fast it scrolls: 1 is with the world, 0 not at all
    float parallax_y = 1;
    float scale = 1;
    uint8_t base_layer = 0;  // the depth that its owner paints at
    uint8_t min_layer = 255; // the nearest depth written so far

    CoreLayer(uint32_t width, uint8_t base_layer, float parallax, float parallax_y, uint32_t height = FRAME_HEIGHT);

    void fill_rect(int32_t x, int32_t y, int32_t w, int32_t h, uint32_t colour, BevelProfile profile, int32_t bevel,
                   uint8_t layer, uint8_t emission, uint8_t material, uint8_t occluder);
    // Whole, or only from its top down to a row.
    void fill_ellipse(int32_t cx, int32_t cy, int32_t rx, int32_t ry, uint32_t colour, BevelProfile profile,
                      uint8_t layer, uint8_t occluder, int32_t last_row = INT32_MAX);
    void stroke_line(uint32_t colour, uint8_t layer, uint8_t material, float x0, float y0, float x1, float y1,
                     float radius);
    // A rope that sags by so many pixels in its middle, with pegs here and there.
    void hang_line(uint32_t colour, uint8_t layer, uint8_t material, float x0, float y0, float x1, float y1, float sag,
                   uint32_t peg_colour, uint32_t seed);
    // A clump of leaves. The ramp runs from dark to light.
    void fill_foliage(int32_t cx, int32_t cy, int32_t rx, int32_t ry, std::span<const uint32_t> ramp, uint8_t layer,
                      uint8_t material, uint32_t seed);
    // A trunk or bough along at least two points, with tufts of moss if wished.
    void stroke_branch(std::span<const BranchPoint> points, uint8_t occluder, bool tufts, uint32_t seed);
    // Stones in courses of the given heights, which repeat.
    void fill_masonry(int32_t x, int32_t y, int32_t w, int32_t h, std::span<const int32_t> course_heights,
                      uint32_t block_length, int32_t jitter, std::span<const uint32_t> colours, uint32_t mortar,
                      uint8_t layer, uint8_t occluder, uint32_t seed);
    // Darkens what stands close behind something nearer.
    void bake_occlusion(float strength);

    // One pixel of a painter's own. Only the light share (`ao`) and the scroll slot stay as they are.
    void plot(int32_t x, int32_t y, const GPixel& pixel) {
        if (!contains(x, y)) return;
        const GPixel& old = at(x, y);
        if (old.albedo == 0 || pixel.layer <= old.layer) write(x, y, pixel);
    }
    // The same, whatever stands there.
    void plot_over(int32_t x, int32_t y, const GPixel& pixel) {
        if (contains(x, y)) write(x, y, pixel);
    }

    bool contains(int32_t x, int32_t y) const {
        return static_cast<uint32_t>(x) < width && static_cast<uint32_t>(y) < height;
    }
    GPixel& at(int32_t x, int32_t y) { return pixels[static_cast<size_t>(y) * width + static_cast<size_t>(x)]; }
    const GPixel& at(int32_t x, int32_t y) const {
        return pixels[static_cast<size_t>(y) * width + static_cast<size_t>(x)];
    }

private:
    void write(int32_t x, int32_t y, const GPixel& pixel) {
        GPixel& place = at(x, y);
        const uint8_t ao = place.ao;
        const uint8_t slot = place.scroll_slot;
        place = pixel;
        place.ao = ao;
        place.scroll_slot = slot;
        row_dirty[static_cast<size_t>(y)] = 1;
        if (pixel.layer < min_layer) min_layer = pixel.layer;
    }
};

namespace pixel_core {

// The materials that every renderer begins with; 0 is plain.
inline constexpr uint8_t SHINY = 1;  // metal, glass, whatever is wet
inline constexpr uint8_t LEAFY = 2;  // the sun shines through
inline constexpr uint8_t WATERY = 3; // mirrors what stands above it
inline constexpr uint8_t UNLIT = 4;

// All seeded variation of painted layers comes from here.
constexpr uint32_t hash32(uint32_t value) {
    value ^= value >> 16;
    value *= 0x7FEB352D;
    value ^= value >> 15;
    value *= 0x846CA68B;
    return value ^ value >> 16;
}

struct Bend {
    int8_t x = 0;
    int8_t y = 0;
};
// The direction of a rectangle's surface in one of its columns and rows.
Bend bend(BevelProfile profile, int32_t bevel, int32_t column, int32_t row, int32_t width, int32_t height);

// Whole steps, and never more than a frame has time for, whatever the line's ends.
inline int32_t line_steps(float steps) { return num::to_i32(std::fmin(std::ceil(steps), 65536.0F)); }
// Calls plot(x, y) for the pixels of a line, for some of them twice.
template <class Plot>
void walk_line(Vec2 from, Vec2 to, Plot plot) {
    const int32_t steps = line_steps(std::fmax(length(to - from), 1.0F) * 1.5F);
    for (int32_t step = 0; step <= steps; ++step) {
        const Vec2 point = mix(from, to, static_cast<float>(step) / static_cast<float>(steps));
        plot(num::round_to_i32(point.x), num::round_to_i32(point.y));
    }
}

// A float as a part of a normal: truncated, at most 127 either way.
constexpr int8_t to_normal(float value) { return static_cast<int8_t>(num::to_i32(num::clamp(value, -127.0F, 127.0F))); }

} // namespace pixel_core

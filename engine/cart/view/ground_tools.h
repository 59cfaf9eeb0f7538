// What the files that colour the ground share: tones, blocks and boards, and the grounds that have a file of their own.
#pragma once

#include "engine/base/number.h"
#include "engine/cart/view/ground_materials.h"
#include "engine/render/math.h"

#include <limits>

namespace cart_render {

inline constexpr float ENDLESS = std::numeric_limits<float>::infinity();

inline constexpr uint8_t MATERIAL_STONE = 0;
inline constexpr uint8_t MATERIAL_PAVED = 1;
inline constexpr uint8_t MATERIAL_LOOSE = 2;

inline float dither(const GroundPoint& p, float strength) { return math::dither(p.column, p.row) * strength; }
// From a brightness of 0 to 1 to a place in a ramp.
constexpr float tone(float brightness) { return brightness * 3.0F + 1.0F; }
constexpr bool is_odd(float whole) { return (num::to_i32(whole) & 1) != 0; }

struct BlockPattern {
    float length = 1;
    float depth = 1; // of a course
    float shift = 0; // of odd courses, in blocks
    float end_joint = 0;    // in blocks
    float course_joint = 0; // in courses
};

struct Block {
    float index = 0; // along its course
    float course = 0;
    bool joint = false;

    float random() const { return math::hash2(index, course); }
};

inline Block block_at(const BlockPattern& pattern, float along, float across) {
    const float b = across / pattern.depth;
    const float course = num::floor(b);
    const float a = along / pattern.length + (is_odd(course) ? pattern.shift : 0.0F);
    const float index = num::floor(a);
    return {index, course, a - index < pattern.end_joint || b - course < pattern.course_joint};
}

// A value from 0 to 1 for the board at x; the boards of neighbouring rows end at different places.
inline float board_random(float row, float x, float length) {
    return math::hash2(row, num::floor(x / length + 0.37F * row));
}

// From the middle of a path or a waterway (ground_stone.cpp).
float distance_to(const GroundRibbon& ribbon, const GroundPoint& p);
// Rough stone of this colour: large slabs, and smaller stones that lie on them (ground_stone.cpp).
uint32_t pebble_shade(uint32_t colour, float x, float y);
// What was laid on top: the last path, else the last slab (ground_stone.cpp). 0 where there is none.
uint32_t laid_colour(const TileObjects& objects, const GroundPoint& p);

// A cricket match's field (ground_cricket.cpp). 0 where the arena's own surface shows.
uint32_t cricket_field(const CartArena& arena, const GroundPoint& p, uint8_t& material);
// The championship is played in a street: brick pavements run along two sides, with doorsteps. 0 on the field.
uint32_t cricket_street(const GroundPoint& p, uint8_t& material);

} // namespace cart_render

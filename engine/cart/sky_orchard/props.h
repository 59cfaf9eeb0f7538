// What was placed on the island by hand. Positions are world units, z up; colours are 24-bit, red lowest. Each thing
// is outlined in an ink of its own unless the caller has set a tag.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/colour.h"
#include "engine/render/render_context.h"

#include <cstdint>
#include <optional>
#include <span>

namespace sky_orchard {

inline constexpr uint32_t TAN = colour::rgb(216, 180, 136);
inline constexpr uint32_t LIGHT_TAN = colour::rgb(228, 194, 154);
inline constexpr uint32_t SAND = colour::rgb(234, 208, 160);
inline constexpr uint32_t WOOD = colour::rgb(164, 108, 64);

// --- All of them, in place (placement.cpp) ---
void paint_props(RenderContext& context);

// --- Rock and stone (props.cpp) ---
void paint_hanging_rock(RenderContext& context, float x, float y, float top, float bottom, float radius, float seed);
void paint_islet(RenderContext& context, float x, float y, float z, float size, float seed);
void paint_outfall_arch(RenderContext& context, uint32_t stone);

// Whether what stands at a place between two heights, and reaches `margin` pixels from there at most, can't show in
// this tile of the picture.
bool is_outside_tile(const RenderContext& context, Vec2 place, float lowest, float highest, float margin);

// --- Ways and their borders (props.cpp) ---
void paint_path(RenderContext& context, Vec2 from, Vec2 to, float bottom, float top, float half_width);
// From x0 to x1, going down along y.
struct Stairs {
    int steps = 0;
    float x0 = 0;
    float x1 = 0;
    float y_high = 0;
    float y_low = 0;
    float top = 0;
    float bottom = 0;
};
void paint_stairs(RenderContext& context, const Stairs& stairs, uint32_t colour);
void paint_low_wall(RenderContext& context, std::span<const Vec2> points, uint32_t post_colour, float z);
void paint_fence(RenderContext& context, Vec2 start, Vec2 along, int segments, float z, uint32_t rail_colour);

// --- Farm and garden ---
void paint_windmill_platform(RenderContext& context, float x, float y); // windmill.cpp
void paint_windmill(RenderContext& context, float x, float y, uint32_t wall, uint32_t roof, uint32_t trim);
void paint_fruit_box(RenderContext& context, float x, float y, float z, float size, std::optional<uint32_t> fruit);
void paint_bush(RenderContext& context, float x, float y, float z, float size, float seed, uint32_t leaves,
                std::optional<uint32_t> flowers);

} // namespace sky_orchard

// What stands in theme scenes more than once. Everything casts a soft shadow; colours have 24 bits, red lowest.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

struct RenderContext;

namespace theme_pellago {

// The shadow of something tall, from its foot on.
void cast_long_shadow(RenderContext& context, uint8_t intensity, float x, float y, float height, float radius,
                      float softness);

// Both trees leave the context's ink tag at 0.
void draw_leafy_tree(RenderContext& context, const std::array<uint32_t, 3>& leaves, float x, float y, float size,
                     float seed);
// The accent is snow on the branches.
void draw_conifer(RenderContext& context, uint32_t leaves, std::optional<uint32_t> accent, float x, float y,
                  float size);
// A red hall on stilts; the corners are those of its walls.
void draw_hall(RenderContext& context, float x0, float y0, float x1, float y1);
void draw_tower_block(RenderContext& context, uint32_t colour, float x, float y, float half_width, float height);

} // namespace theme_pellago

// Hills, mountains and the mouths of mines.
#pragma once

#include "engine/render/render_context.h"

#include <cstdint>
#include <optional>

namespace cart_render {

enum class LandformKind : uint8_t { Hill, Mountain };

// A height field over a rectangle of the ground.
struct Landform {
    LandformKind kind = LandformKind::Hill;
    float x = 0; // its middle
    float y = 0;
    float half_width = 0;
    float half_depth = 0;
    float height = 0; // about that of the peak
    float seed = 0;
};

// The heights at (u, v), which run from -1 to 1 over the rectangle; 0 outside the landform. The noises, from 0 to 1,
// fray its rim and its peak.
float hill_shape(const Landform& hill, float u, float v, float rim_noise);
float mountain_shape(const Landform& mountain, float u, float v, float rim_noise, float peak_noise);

// The sides show strata of their colour; gentle slopes are covered by the top colour, if there is one.
void draw_mound(RenderContext& context, const Landform& landform, uint32_t side, std::optional<uint32_t> top);

// The timber frame around the mouth, which looks toward +y, and the rails that lead out of it.
void draw_mine_portal(RenderContext& context, float x, float y, float z, uint32_t timber, uint32_t rail);

} // namespace cart_render

// Turned solids from a list of radii, and gable roofs.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/sample_count.h"
#include "engine/render/math.h"

#include <cstdint>
#include <optional>
#include <span>

struct RenderContext;

namespace kit {

// The radius at t, from 0 at the foot to 1 at the top, of evenly spaced radii with straight lines between them.
float profile_at(std::span<const float> radii, float t);

struct LatheStyle {
    uint32_t colour = 0;
    std::optional<MaterialKind> material; // none: plain
    float ink = 0;                        // strength of the outline
};
void draw_lathe(RenderContext& context, SampleCount& samples, const LatheStyle& style, std::span<const float> radii,
                Vec3 foot, float height);

// A roof whose ridge runs along y, with the wall below its eaves at x1; or along x, with the wall at y1.
struct GableRoof {
    float x0 = 0; // x0 <= x1, y0 <= y1
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;
    float z = 0;    // the foot of the wall
    float wall = 0; // its height
    float rise = 0; // of the ridge above the wall
    uint32_t near_slope = 0; // toward the wall, and the wall
    uint32_t far_slope = 0;
    uint32_t seam = 0;
    bool along_x = false;
};
void draw_gable_roof(RenderContext& context, SampleCount& samples, const GableRoof& roof);

} // namespace kit

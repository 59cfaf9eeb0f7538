// Shapes that the prefab kit, the scenes and the houses of a cart share.
#pragma once

#include "engine/base/function_ref.h"
#include "engine/render/math.h"

#include <cstdint>
#include <optional>

struct RenderContext;

enum class RoofShape : uint8_t { flat, gable, hip, vault, dome, cone };

struct RoofSpec {
    float height = 0; // of the ridge or the tip
    RoofShape shape = RoofShape::flat;
    bool swap = false; // the ridge runs along y instead of x
};

namespace kit {

// A value from 0 to 1 that is always the same for a seed and a salt.
float hash_noise2(uint32_t seed, uint32_t salt);

// The height above the eaves at a point of the footprint, whose sides lie at -1 and 1; none outside the roof.
std::optional<float> roof_height(const RoofSpec& roof, float u, float v);

// Fills a height field over a rectangle of the ground: roofs, mounds, shrubs, rocks. `height` is asked as above, also a
// little beyond the footprint.
void draw_dome(RenderContext& context, MaterialKind material, uint32_t colour, float x0, float y0, float x1, float y1,
               float base_z, FunctionRef<std::optional<float>(float u, float v)> height);

// The bulge of a small cask, for lathes.
float bulge_radius(float t);

} // namespace kit

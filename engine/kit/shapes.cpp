#include "engine/kit/shapes.h"

#include "engine/base/number.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace kit {

float hash_noise2(uint32_t seed, uint32_t salt) {
    const auto a = static_cast<float>(seed);
    const auto b = static_cast<float>(salt);
    return math::hash2(a * 0.37F + b * 1.13F, b * 0.71F + 2.0F);
}

std::optional<float> roof_height(const RoofSpec& roof, float u, float v) {
    if (std::abs(u) > 1.0F || std::abs(v) > 1.0F) return {};
    const float across = roof.swap ? u : v; // the ridge
    const float squared = u * u + v * v;
    switch (roof.shape) {
    case RoofShape::flat: return 0.0F;
    case RoofShape::gable: return roof.height * (1.0F - std::abs(across));
    case RoofShape::hip: return roof.height * (1.0F - std::max(std::abs(u), std::abs(v)));
    case RoofShape::vault: return roof.height * std::sqrt(1.0F - across * across);
    case RoofShape::dome: break;
    case RoofShape::cone: break;
    }
    if (squared > 1.0F) return {};
    return roof.height * (roof.shape == RoofShape::dome ? std::sqrt(1.0F - squared) : 1.0F - std::sqrt(squared));
}

namespace {

// Light from above and in front, with some from behind so that no slope is black.
int slope_shade(float dx, float dy) {
    const float nz = 1.0F / std::sqrt(dx * dx + dy * dy + 1.0F);
    const float nx = -dx * nz;
    const float ny = -dy * nz;
    return num::to_i32(std::round(3.5F * nz + 2.6F * std::fmax(ny, 0.0F) + 1.3F * std::fmax(nx, 0.0F) +
                                  1.6F * std::fmax(-ny, 0.0F)));
}

} // namespace

void draw_dome(RenderContext& context, MaterialKind material, uint32_t colour, float x0, float y0, float x1, float y1,
               float base_z, FunctionRef<std::optional<float>(float u, float v)> height) {
    const Ramp ramp = cached_shade_ramp(colour);
    const Ramp accent = material_shade_ramp(static_cast<uint8_t>(material), colour);
    const float step = sample_step(context, 0.08F);
    const float half_width = std::fmax((x1 - x0) / 2.0F, 0.05F);
    const float half_depth = std::fmax((y1 - y0) / 2.0F, 0.05F);
    const float centre_x = (x0 + x1) / 2.0F;
    const float centre_y = (y0 + y1) / 2.0F;
    const Steps xs(x0, x1, step);
    const Steps ys(y0, y1, step);
    const auto slope = [&](float z, float u, float v) { return (height(u, v).value_or(0.0F) - z) / step; };
    with_projection(context, [&](auto project) {
        for (float x = xs.start; x <= xs.end; x += step) {
            for (float y = ys.start; y <= ys.end; y += step) {
                const float u = (x - centre_x) / half_width;
                const float v = (y - centre_y) / half_depth;
                const std::optional<float> surface = height(u, v);
                if (!surface) continue;
                const float z = *surface;
                const float dx = slope(z, u + step / half_width, v);
                const float dy = slope(z, u, v + step / half_depth);
                uint32_t pixel = 0; // worked out when it is seen
                const auto shade = [&] {
                    if (pixel == 0) {
                        pixel = math::material_pattern(material, ramp, accent, slope_shade(dx, dy), x + 0.3F * y,
                                                       0.05F * x + 0.4F * y + 1.1F * z);
                    }
                    return pixel;
                };
                // A column down to the neighbours closes the gaps of a slope.
                const float column = std::fmin(step * std::fmax(std::abs(dx), std::abs(dy)), 1.6F);
                for (float down = 0; down <= column; down += step) {
                    splat(context, project(x, y, base_z + z - down), shade);
                }
                if (column > 0.4F * step) splat(context, project(x, y, base_z + z - column), shade);
            }
        }
    });
}

float bulge_radius(float t) { return 0.24F + 0.05F * std::sin(math::PI * t); }

} // namespace kit

#include "engine/kit/solids.h"

#include "engine/base/number.h"
#include "engine/render/ink_tag.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace kit {

float profile_at(std::span<const float> radii, float t) {
    if (radii.empty()) return 0;
    if (radii.size() == 1) return radii.front();
    const float place = num::clamp(t, 0.0F, 1.0F) * static_cast<float>(radii.size() - 1);
    const size_t below = std::min<size_t>(num::to_u32(place), radii.size() - 2);
    const float part = place - static_cast<float>(below);
    return (1 - part) * radii[below] + part * radii[below + 1];
}

void draw_lathe(RenderContext& context, SampleCount& samples, const LatheStyle& style, std::span<const float> radii,
                Vec3 foot, float height) {
    float widest = 0.05F;
    for (const float radius : radii) widest = std::fmax(widest, radius);
    const float lid = widest / sample_step(context, 0.08F);
    const float side = context.zoom * context.zoom * std::fmax(height, 0.1F) * (2 * widest) * 1.6F;
    if (!samples.pay(side, math::PI * lid * lid)) return;
    const InkScope ink(context, material_ink_tag(context, style.colour, style.ink));
    const uint8_t material = style.material ? static_cast<uint8_t>(*style.material) : NO_MATERIAL;
    context.draw_lathe(style.colour, material, [&](float t) { return profile_at(radii, t); }, foot.x, foot.y, foot.z,
                       height);
}

void draw_gable_roof(RenderContext& context, SampleCount& samples, const GableRoof& roof) {
    const float step = context.perspective > 0 ? 0.026F : 0.036F;
    const float eaves = roof.z + roof.wall;
    // Across the ridge and along it.
    const Vec2 from = roof.along_x ? Vec2{roof.y0, roof.x0} : Vec2{roof.x0, roof.y0};
    const Vec2 to = roof.along_x ? Vec2{roof.y1, roof.x1} : Vec2{roof.x1, roof.y1};
    const Steps xs(from.x, to.x, step), ys(from.y, to.y, step), zs(roof.z, eaves, step);
    if (!samples.admit(static_cast<uint64_t>(ys.count() * (xs.count() + zs.count())))) return;

    const InkScope ink(context, INK_NEVER);
    const Camera camera = context;
    const auto sample = [&](float x, float y, float z, auto shade) {
        const Projected at = roof.along_x ? camera.project(y, x, z) : camera.project(x, y, z);
        splat(context, at, [&] { return shade() | colour::OPAQUE; });
        ++samples.plotted;
    };
    const auto on_seam = [&](float y) { // they run up the slopes, evenly spaced along the ridge
        const float place = (y - from.y) / 0.95F;
        return place - num::floor(place) < 0.08F;
    };
    const float ridge = (from.x + to.x) / 2, half = std::fmax((to.x - from.x) / 2, 0.1F);
    for (float x = xs.start; x <= xs.end; x += step) {
        const float out = std::fmin(std::fabs(x - ridge) / half, 1.0F); // 0 at the ridge, 1 at the eaves
        const bool banded = out < 0.08F || out > 0.92F;
        const uint32_t slope = x > ridge ? roof.near_slope : roof.far_slope;
        for (float y = ys.start; y <= ys.end; y += step) {
            sample(x, y, eaves + roof.rise * (1 - out), [&] { return banded || on_seam(y) ? roof.seam : slope; });
        }
    }
    for (float y = ys.start; y <= ys.end; y += step) {
        const uint32_t colour = on_seam(y) ? roof.seam : roof.near_slope;
        for (float z = zs.start; z <= zs.end; z += step) sample(to.x, y, z, [&] { return colour; });
    }
}

} // namespace kit

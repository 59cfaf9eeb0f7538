#include "engine/render/wind.h"

#include "engine/base/number.h"

#include <algorithm>
#include <cmath>

namespace {

int nearest(float value) { return num::to_i32(std::round(value)); }

bool bare_ground(const RenderContext& context, size_t pixel) {
    const uint8_t material = context.material_ids[pixel];
    return (material == 0 || material == MATERIAL_GRASS) &&
           context.frame_depth[pixel] == context.ground_depth[pixel];
}

} // namespace

void wind::draw_blade(RenderContext& context, const Glint& blade, int x, int y, const Ramp& ramp, float time,
                      float strength) {
    const float gust = strength * (std::sin(0.8F * time + blade.phase) +
                                   0.5F * std::sin(2.1F * time + 2.3F * blade.phase)) +
                       (strength - 1) * 0.8F;
    const float lean = 0.95F * gust;
    const int shade = blade.shade + (gust > 1 ? 1 : 0);
    for (int i = 1; i <= blade.length; ++i) {
        const int column = x + nearest(lean * static_cast<float>(i) / 3);
        const int row = y - i;
        if (!inside_frame(column, row)) continue;
        const size_t pixel = static_cast<size_t>(row * FRAME_WIDTH + column);
        if (!bare_ground(context, pixel)) continue;
        const bool tip = i == blade.length && blade.tip_colour != 0;
        context.frame_colour[pixel] = tip ? blade.tip_colour : shade_of(ramp, std::max(i + shade, 1));
    }
}

wind::Sway wind::sway_of(const AnimatedSprite& sprite, float time, float strength) {
    const float seed = static_cast<float>(sprite.seed);
    // High leaves move more. A height that is no number counts as low.
    const float reach = std::fmin(std::fmax((sprite.z - 2.5F) / 3, 0.3F), 1.0F);
    const float breeze = std::sin(0.9F * time + 0.5F * sprite.x + 0.7F * sprite.z) +
                         0.55F * std::sin(2.3F * time + 1.7F * seed);
    const float lean = reach * ((strength - 1) * 0.7F + strength * breeze);
    const float bob = std::sin(1.3F * time + sprite.y + seed) * reach * 0.45F;
    return {lean, nearest(0.9F * lean), nearest(bob)};
}

void wind::draw_fragments(RenderContext& context, const AnimatedSprite& sprite, int dx, int dy, bool tagged) {
    for (const Fragment& fragment : sprite.fragments) {
        const int x = fragment.x + dx;
        const int y = fragment.y + dy;
        if (!inside_frame(x, y)) continue;
        const size_t pixel = static_cast<size_t>(y * FRAME_WIDTH + x);
        if (!(fragment.depth > context.frame_depth[pixel])) continue;
        context.frame_depth[pixel] = fragment.depth;
        context.frame_colour[pixel] = fragment.colour;
        if (tagged) context.frame_tags[pixel] = INK_NEVER;
    }
}

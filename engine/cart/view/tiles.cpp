// Worlds larger than the screen: where things stand in their pictures, and how the orchard island is painted.
#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/cart/view/view.h"
#include "engine/render/world_canvas.h"

namespace cart_render {

Vec2 project(int width, int height, const RenderContext& context, float x, float y, float z) {
    constexpr float SCALE = 10; // pixels to the unit
    const float across = x * context.yaw_cos - y * context.yaw_sin;
    const float along = y * context.yaw_cos + x * context.yaw_sin;
    return {static_cast<float>(width) * 0.5F + SCALE * across,
            static_cast<float>(height) * 0.5F + SCALE * (context.elev_sin * along - context.elev_cos * z)};
}

void render_bands(WorldCanvas& canvas, RenderContext& context) {
    canvas.ink_sweeps = sky_orchard::INK_SWEEPS;
    world_canvas::render_tiles(canvas, context, sky_orchard::paint_world, true);
}

} // namespace cart_render

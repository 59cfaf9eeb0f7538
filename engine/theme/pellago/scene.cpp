#include "engine/theme/pellago/scene.h"

#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "engine/render/render_settings.h"
#include "engine/theme/pellago/panorama.h"
#include "engine/theme/pellago/scenes.h"
#include "engine/theme/pellago/sky.h"

#include <algorithm>

namespace theme_pellago {

namespace {

constexpr float GROUND_EDGE = 11.5F;
constexpr float GROUND_STEP = 0.07F; // less than a pixel

void place_camera(RenderContext& context) {
    static_cast<Camera&>(context) = {.centre_x = 180, .centre_y = 150};
    context.shadow_dx = 1.15F;
    context.shadow_dy = 0.2F;
}

void draw_ground_sample(RenderContext& context, const SceneLook& look, float x, float y) {
    const Projected at = context.project(x, y, 0);
    const int column = num::to_i32(at.x);
    const int row = num::to_i32(at.y);
    if (!inside_frame(column, row)) return;
    const auto pixel = static_cast<size_t>(row * FRAME_WIDTH + column);
    if (at.depth < context.frame_depth[pixel]) return;

    const GroundPaint paint = look.ground(x, y);
    const float grain = (math::value_noise(0.45F * x, 0.45F * y) - 0.5F) * 1.4F;
    const float shade = grain + 2 + math::dither(column, row) * 0.55F;
    context.frame_colour[pixel] = shade_at(cached_shade_ramp(paint.colour), shade);
    context.frame_depth[pixel] = at.depth;
    context.ground_depth[pixel] = at.depth;
    context.receiver_mask[pixel] = 1;
    context.material_ids[pixel] = paint.material;
}

void draw_ground(RenderContext& context, const SceneLook& look) {
    for (float y = -GROUND_EDGE; y <= GROUND_EDGE; y += GROUND_STEP) {
        for (float x = -GROUND_EDGE; x <= GROUND_EDGE; x += GROUND_STEP) draw_ground_sample(context, look, x, y);
    }
}

// The two sides of the earth under the ground.
void draw_plinth(RenderContext& context, const SceneLook& look) {
    context.draw_box(colour::rgb(look.plinth_front), -11.6F, 11.2F, -1.5F, 11.6F, 11.6F, 0, 1.1F);
    context.draw_box(colour::rgb(look.plinth_side), 11.2F, -11.6F, -1.5F, 11.6F, 11.6F, 0, 1.2F);
}

void draw_scene(RenderContext& context, const SceneLook& look) {
    draw_ground(context, look);
    draw_plinth(context, look);
    look.draw_props(context);

    context.apply_ambient_occlusion();
    context.apply_ground_shadows();
    context.scatter_glints();
    context.draw_glints(0);
    if (RENDER_SETTINGS.ink_pct == 0) context.apply_rim_and_ink(); // only the rim; the bake inks

    fill_sky_gradient(context, look.sky_top, look.sky_bottom, look.stars, look.disc);
    if (look.finish) look.finish(context);
}

} // namespace

void render(RenderContext& context, const ThemeDef& theme) {
    place_camera(context);
    context.clear_colour = colour::pixel(theme.palette.bg);
    context.clear();

    const auto* const look = std::ranges::find(SCENE_LOOKS, theme.scene_style, &SceneLook::style);
    if (look != SCENE_LOOKS.end()) {
        draw_scene(context, *look);
    } else {
        panorama::draw_panorama(context.frame_colour, static_cast<uint8_t>(theme.scene_style));
    }
    context.keep_baked_world();
}

} // namespace theme_pellago

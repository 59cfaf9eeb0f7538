// Night falls over the ground, and only lanterns that still burn light it up.
#include "engine/cart/modes/modes.h"
#include "engine/cart/view/view.h"
#include "engine/render/colour.h"

#include <cmath>

namespace {

// Only the ground: what stands on it keeps its colour.
void dim_ground(RenderContext& context) {
    for (size_t pixel = 0; pixel < FRAME_PIXELS; ++pixel) {
        if (context.receiver_mask[pixel] == 0) continue;
        if (!(std::abs(context.frame_depth[pixel] - context.ground_depth[pixel]) <= 0.25F)) continue;
        uint32_t& shade = context.frame_colour[pixel];
        shade = colour::pixel(colour::red(shade) * 168 >> 8, colour::green(shade) * 176 >> 8,
                              colour::blue(shade) * 204 >> 8);
    }
}

} // namespace

void modes::draw_lantern_lights(const CartGame& game, RenderContext& context) {
    dim_ground(context);
    for (uint32_t i = 0; i < game.record.props.size(); ++i) {
        const CartProp& prop = game.record.props[i];
        if (prop.kind == PropKind::doorway) context.draw_glow_pool(prop.x, prop.y, 1.6F);
        if (prop.kind != PropKind::lamp && prop.kind != PropKind::lantern_post) continue;
        if (!lantern_is_lit(game, i)) continue;
        context.draw_glow_pool(prop.x, prop.y, 3.45F);
        context.draw_ball(colour::rgb(255, 224, 118), BallFinish::Gloss, prop.x, prop.y, prop.z + prop.h, 0.24F);
    }
}

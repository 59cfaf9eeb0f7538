#include "engine/cart/view/view.h"

#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

namespace {

void draw_stroke(RenderContext& context, uint32_t colour, Vec3 a, Vec3 b, float radius_a, float radius_b) {
    draw_shadowed_chain(context, [colour](float) { return colour; }, a, b, radius_a, radius_b);
}

} // namespace

namespace cart_render {

void draw_weapon_grip(RenderContext& context, Vec3 a, Vec3 b, float radius_a, float radius_b) {
    draw_stroke(context, colour::rgb(48, 54, 66), a, b, radius_a, radius_b);
}

void draw_weapon_blade(RenderContext& context, Vec3 a, Vec3 b, float radius_a, float radius_b) {
    draw_stroke(context, colour::rgb(208, 170, 112), a, b, radius_a, radius_b);
}

void plot_marks(Canvas& canvas, const std::array<std::array<int32_t, 2>, 5>& marks) {
    for (const auto [x, y] : marks) {
        if (inside_frame(x, y)) canvas.at(x, y) = colour::pixel(255, 252, 224);
    }
}

} // namespace cart_render

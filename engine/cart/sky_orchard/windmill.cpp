// The windmill without its sails, which turn, and the round platform that it stands on.
#include "engine/cart/sky_orchard/props.h"
#include "engine/render/ball_chain.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"

#include <cmath>

namespace sky_orchard {

namespace {

constexpr float GROUND = 5.33F;

void paint_tower(RenderContext& context, float x, float y, uint32_t wall) {
    const auto radius = [](float t) { return 2.08F - 0.58F * t; };
    context.draw_turned_band(wall, static_cast<uint8_t>(MaterialKind::stone), radius, x, y, GROUND, 5.4F);
}

void paint_dome(RenderContext& context, float x, float y, uint32_t roof) {
    const auto radius = [](float t) { return 1.62F * std::sqrt(std::fmax(1 - 0.92F * t * t, 0.0F)); };
    context.draw_disc(roof | colour::OPAQUE, x, y, 10.73F, 1.5F);
    context.draw_turned_band(roof, static_cast<uint8_t>(MaterialKind::tile), radius, x, y, 10.63F, 1.68F);
    context.draw_disc(roof | colour::OPAQUE, x, y, 11.95F, 0.9F); // behind the gaps between the topmost rings
    context.draw_disc(roof | colour::OPAQUE, x, y, 12.31F, 0.458F);
}

void paint_door(RenderContext& context, float x, float y, uint32_t trim) {
    constexpr uint32_t DOOR = colour::rgb(118, 72, 42);
    constexpr float TOP = 6.5F;
    context.draw_box(DOOR, x - 0.44F, y + 1.55F, GROUND, x + 0.44F, y + 2, TOP, 75);
    context.draw_ball(DOOR, BallFinish::Matte, x, y + 1.76F, TOP, 0.44F);
    for (const float side : {-0.48F, 0.48F}) {
        const Vec3 foot = {x + side, y + 1.94F, GROUND};
        draw_ball_chain(context, trim, BallFinish::Matte, foot, foot + Vec3{0, 0, 1.18F}, 0.1F, 0.1F);
    }
}

} // namespace

void paint_windmill_platform(RenderContext& context, float x, float y) {
    constexpr float RADIUS = 3.05F;
    constexpr float BOTTOM = 5.19F;
    constexpr float TOP = 5.35F;
    const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
    context.draw_turned_band(SAND, NO_MATERIAL, [](float) { return RADIUS; }, x, y, BOTTOM, TOP - BOTTOM);
    context.draw_disc(SAND | colour::OPAQUE, x, y, TOP, RADIUS);
    context.draw_box(SAND, x - 1.9F, y + 2, BOTTOM, x + 1.9F, y + 3.5F, TOP, 60);
}

void paint_windmill(RenderContext& context, float x, float y, uint32_t wall, uint32_t roof, uint32_t trim) {
    const InkScope ink(context, kit::own_or_tinted_tag(context, wall, 0xB3));
    paint_tower(context, x, y, wall);
    paint_dome(context, x, y, roof);
    paint_door(context, x, y, trim);
    context.draw_ball(colour::rgb(255, 224, 114), BallFinish::Solid, x, y + 1.74F, 8.2F, 0.3F); // a lit window

    constexpr float AXLE_START = 0.9898F; // toward the viewer
    constexpr float AXLE_END = 1.65438F;
    constexpr float AXLE_HEIGHT = 9.57F;
    draw_ball_chain(context, colour::rgb(132, 76, 44), BallFinish::Matte,
                    {x + AXLE_START, y + AXLE_START, AXLE_HEIGHT}, {x + AXLE_END, y + AXLE_END, AXLE_HEIGHT}, 0.24F,
                    0.18F);
}

} // namespace sky_orchard

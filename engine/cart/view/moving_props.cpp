// Props that move in the wind or by themselves are not part of the baked world: each frame draws those in view.
#include "engine/cart/view/frame.h"

#include "engine/base/table.h"
#include "engine/kit/hangings.h"
#include "engine/kit/live_props.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <array>

namespace {

constexpr int MAX_MOVING_PROPS = 24; // in one frame
constexpr float STILL_TIME = 0.8F;   // a moment that suits them all
constexpr RGB CREAM{244, 236, 220};

struct MovingProp {
    RenderContext& context;
    const CartProp& prop;
    float time;
    float wind;

    uint32_t colour() const { return colour::rgb(prop.color); }
    bool along_x() const { return prop.w >= prop.d; }
    // A line from end to end of the prop, at its top.
    kit::HangingLine line(float sag) const {
        const Vec3 middle{prop.x, prop.y, prop.z + prop.h};
        const Vec3 half = along_x() ? Vec3{prop.w / 2, 0, 0} : Vec3{0, prop.d / 2, 0};
        return {middle - half, middle + half, sag};
    }
};

void draw_banner(const MovingProp& it) {
    const CartProp& prop = it.prop;
    kit::draw_hanging_cloth(it.context,
                            {.x = prop.x,
                             .y = prop.y,
                             .z = prop.z + prop.h,
                             .width = std::min(prop.w, 3.0F),
                             .height = std::min(0.8F * prop.h, 4.0F),
                             .wind = 0.4F * it.wind,
                             .colour = prop.color,
                             .shape = ClothShape::PointedHem,
                             .along_x = it.along_x()},
                            it.time);
}

void draw_flag(const MovingProp& it) {
    const CartProp& prop = it.prop;
    const float width = num::clamp(prop.w, 0.5F, 2.4F);
    const Vec3 top = {prop.x + width / 2, prop.y, prop.z + prop.h - 0.04F};
    const float height = num::clamp(0.6F * prop.w, 0.4F, 1.4F);
    kit::draw_hanging_cloth(it.context, kit::flag_cloth(top, width, height, prop.color, it.wind), it.time);
}

void draw_bunting(const MovingProp& it) {
    const auto [r, g, b] = it.prop.color;
    const std::array<RGB, 4> colours = {{{r, g, b}, CREAM, {b, r, g}, {g, b, r}}};
    kit::draw_bunting(it.context, it.line(0.35F), colours, it.time);
}

void draw_laundry(const MovingProp& it) {
    const auto [r, g, b] = it.prop.color;
    const std::array<RGB, 4> colours = {{{r, g, b}, CREAM, {g, b, r}, {226, 214, 188}}};
    kit::draw_laundry_line(it.context, it.line(0.25F), colours, it.time, it.wind);
}

void draw_boat(const MovingProp& it) {
    kit::draw_bobbing_boat(it.context, it.colour(), {it.prop.x, it.prop.y}, num::clamp(it.prop.w, 1.2F, 5.0F), it.time);
}

void draw_waterwheel(const MovingProp& it) {
    kit::draw_waterwheel(it.context, it.prop.w > it.prop.d, it.colour(), {it.prop.x, it.prop.y},
                         num::clamp(0.5F * it.prop.h, 0.6F, 1.8F), it.time);
}

void draw_windmill(const MovingProp& it) {
    const CartProp& prop = it.prop;
    kit::draw_turning_blades(it.context, {.hub = {prop.x, prop.y + prop.d / 2 + 0.08F, prop.z + 0.93F * prop.h},
                                          .along_x = true,
                                          .count = 4,
                                          .length = num::clamp(0.56F * prop.h, 1.2F, 3.2F),
                                          .angle = 0.75F * it.time,
                                          .cloth_width = 0.34F,
                                          .spar_colour = colour::rgb(116, 86, 62),
                                          .cloth_colour = colour::rgb(232, 222, 198)});
}

void draw_lantern(const MovingProp& it) {
    kit::draw_hanging_lantern(it.context, it.colour(), {it.prop.x, it.prop.y, it.prop.z + it.prop.h}, it.wind, it.time);
}

void draw_smoke(const MovingProp& it) {
    kit::draw_smoke_plume(it.context, {it.prop.x, it.prop.y, it.prop.z}, it.wind, it.time);
}

void draw_fountain(const MovingProp& it) {
    kit::draw_fountain_spray(it.context, {it.prop.x, it.prop.y, it.prop.z + 1.5F * it.prop.h}, it.time);
}

constexpr auto DRAWERS = table_of_kinds<PropKind::banner, PropKind::fountain, void (*)(const MovingProp&)>({
    {PropKind::banner, draw_banner}, {PropKind::flag, draw_flag}, {PropKind::bunting, draw_bunting},
    {PropKind::laundry, draw_laundry}, {PropKind::boat, draw_boat}, {PropKind::waterwheel, draw_waterwheel},
    {PropKind::windmill, draw_windmill}, {PropKind::hanging_lantern, draw_lantern}, {PropKind::smoke, draw_smoke},
    {PropKind::fountain, draw_fountain},
});

float prop_wind(WeatherKind weather) {
    switch (weather) {
    case WeatherKind::rain:
    case WeatherKind::snow: return 1.3F;
    case WeatherKind::storm: return 2;
    default: return 0.9F;
    }
}

} // namespace

void cart_render::draw_moving_props(const CartGame& game, RenderContext& context) {
    const float time = context.freeze_motion ? STILL_TIME : game.clock;
    const float wind = prop_wind(game.record.weather);
    int left = MAX_MOVING_PROPS;
    for (const CartProp& prop : game.record.props) {
        if (!is_moving(prop.kind) || !object_on_screen(context, prop)) continue;
        DRAWERS[static_cast<size_t>(prop.kind) - static_cast<size_t>(PropKind::banner)]({context, prop, time, wind});
        if (--left == 0) return;
    }
}

// The drum of a round tower, with its windows.
#include "engine/cart/houses/building.h"
#include "engine/cart/houses/turned_body.h"
#include "engine/render/math.h"

#include <cmath>

namespace cart_render {
namespace {

struct Drum {
    float x = 0;
    float y = 0;
    float top = 0;
    float radius = 0;
};

void draw_masonry(RenderContext& context, const BuildingSpec& spec, const Drum& drum) {
    const Ramp ramp = cached_shade_ramp(spec.wall_colour);
    const Ramp accent = material_shade_ramp(static_cast<uint8_t>(spec.material), spec.wall_colour);
    const auto radius = [&](float) { return drum.radius; };
    paint_turned_body(context, {drum.x, drum.y, spec.base}, drum.top - spec.base, radius,
                      [&](int light, float angle, float rise) {
                          return math::material_pattern(spec.material, ramp, accent, light,
                                                        drum.x + drum.y + drum.radius * angle, spec.base + rise);
                      });
}

void draw_broken_merlons(RenderContext& context, const BuildingSpec& spec, const Drum& drum) {
    constexpr float HALF = 0.22F;
    context.draw_disc(cached_shade_ramp(spec.wall_colour)[1], drum.x, drum.y, drum.top, drum.radius); // rubble
    for (int k = 0; k < 7; ++k) {
        const auto place = static_cast<float>(k);
        const float height = 0.25F + 0.55F * building_hash(spec, 100 + place);
        if (!(height > 0.36F)) continue;
        const float even_angle = 2 * math::PI * place / 7;
        const float angle = even_angle + 0.2F * building_hash(spec, 90 + place);
        const float x = drum.x + (drum.radius - 0.16F) * std::cos(angle);
        const float y = drum.y + (drum.radius - 0.16F) * std::sin(angle);
        const float foot = drum.top - 0.05F;
        context.draw_box(spec.wall_colour, x - HALF, y - HALF, foot, x + HALF, y + HALF, foot + height, even_angle);
    }
}

// A wall plane that touches the drum where the unit normal points.
FacadeFrame tangent_frame(const Drum& drum, float out_x, float out_y) {
    return {drum.x + out_x * drum.radius, drum.y + out_y * drum.radius, -out_y, out_x, out_x, out_y};
}

void draw_windows(RenderContext& context, const BuildingSpec& spec, const Drum& drum) {
    const FacadeFrame right = tangent_frame(drum, 0.939373F, 0.342898F);
    const FacadeFrame left = tangent_frame(drum, -0.198669F, 0.980067F);
    const uint32_t floors = spec.floors - (spec.condition == BuildingCondition::ruined ? 1U : 0U);
    for (uint32_t i = 0; i < floors; ++i) {
        const float sill = spec.base + FLOOR_HEIGHT * static_cast<float>(i) + 0.9F;
        draw_window_bay(context, right, spec, 3 * i, 0, sill);
        draw_window_bay(context, left, spec, 3 * i + 1, 0, sill);
    }
}

} // namespace

void draw_round_tower(RenderContext& context, const BuildingSpec& spec, float x, float y, float top, float radius) {
    const Drum drum = {x, y, top, radius};
    draw_masonry(context, spec, drum);
    if (spec.condition == BuildingCondition::ruined) {
        draw_broken_merlons(context, spec, drum);
    } else {
        context.draw_lathe(spec.trim_colour, NO_MATERIAL, [&](float) { return radius + 0.1F; }, x, y, top - 0.05F,
                           0.22F);
    }
    draw_windows(context, spec, drum);
}

void cast_tower_shadow(RenderContext& context, Vec2 at, float height, float radius) {
    for (const float part : {1 / 6.0F, 1 / 3.0F, 1 / 2.0F}) {
        context.cast_shadow_blob(2, at.x, at.y, part * height, radius, 0.3F);
    }
}

} // namespace cart_render

/*
 * Draws a domed pavilion in two separate calls, one for everything up to the drum and one for the
 * dome with its finial. Both recompute the same heights from the base and the clamped scale, so
 * the halves meet without sharing any state. The lower parts and the finial go to the context as
 * radius functions, while the dome shell is sampled point by point here so that its ribs can be
 * shaded apart.
 */
#include "engine/cart/houses/chhatri.h"

#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace cart_render {

namespace {

constexpr auto BRICK = static_cast<uint8_t>(MaterialKind::stone); // large blocks
constexpr uint32_t GOLD = colour::rgb(218, 174, 72);

struct Dimensions {
    float scale = 1;
    float columns_z = 0;
    float columns_height = 0;
    float columns_top = 0;
    float drum_z = 0;
    float dome_z = 0;
    float dome_height = 0;
};

// Height 1 on base 0 gives columns from 0.4 to 1.85, the drum at 1.97 and the dome from 2.21 to
// 3.33. The 0.4 is the sum of the two plinth courses, 0.28 and 0.12, in draw_chhatri_base, so they
// must change together.
Dimensions dimensions(const Chhatri& chhatri) {
    Dimensions d;
    d.scale = std::fmin(std::fmax(chhatri.height, 0.65F), 1.5F);
    d.columns_z = chhatri.base + 0.4F * d.scale;
    d.columns_height = 1.45F * d.scale;
    d.columns_top = d.columns_z + d.columns_height;
    d.drum_z = d.columns_top + 0.12F * d.scale;
    d.dome_z = d.drum_z + 0.24F * d.scale;
    d.dome_height = 1.12F * d.scale;
    return d;
}

// Of a column, wider at its foot and at its capital.
float column_radius(float t) { return t < 0.14F || t > 0.86F ? 0.075F * 1.38F : 0.075F; }

// Needs t within 0 to 1, as a larger t would raise a negative number to a fraction. At t = 0 it
// gives 0.82, the drum's radius; the sine swells the middle, and the floor of 0.03 keeps the tip
// from closing.
float dome_radius(float t) {
    const float profile = std::pow(1.0F - std::pow(t, 1.35F), 0.58F);
    return std::fmax(0.03F, 0.82F * profile * (1.0F + 0.14F * std::sin(math::PI * t)));
}

// Two bulbs and a spike.
float finial_radius(float t) {
    // The lower limits leave necks of 0.035 and 0.018 between the bulbs, where the sine falls to
    // zero.
    if (t < 0.35F) return 0.14F * std::fmax(0.25F, std::sin(math::PI * t / 0.35F));
    if (t < 0.65F) return 0.09F * std::fmax(0.2F, std::sin(math::PI * (t - 0.35F) / 0.3F));
    return 0.035F * (1.0F - (t - 0.65F) / 0.35F);
}

void draw_dome_shell(RenderContext& context, const Chhatri& chhatri, const Dimensions& d) {
    const Ramp ramp = cached_shade_ramp(chhatri.dome_colour);
    const Ramp rib_ramp = material_shade_ramp(BRICK, chhatri.dome_colour);
    constexpr float STEP = 0.055F;
    with_projection(context, [&](auto project) {
        for (float h = 0; h <= d.dome_height; h += STEP) {
            const float t = h / d.dome_height;
            const float radius = d.scale * dome_radius(t);
            // Keeps samples about STEP apart along the circle: a radius of 0.82 turns by 0.067,
            // while the tip is capped at 0.35.
            const float turn = std::min(0.35F, STEP / std::max(radius, 0.08F));
            // The arc is centred on 45 degrees, between +x and +y, and covers a little over half a
            // turn.
            for (float angle = -1.1F; angle <= 2.670354F; angle += turn) {
                const float cos = std::cos(angle);
                const float sin = std::sin(angle);
                splat(context, project(chhatri.x + radius * cos, chhatri.y + radius * sin, d.dome_z + h), [&] {
                    if (t > 0.86F) return ramp[4];
                    const int shade = num::round_to_i32(0.6F * t + 1.1F * sin + 2.3F - 0.7F * cos);
                    // Makes eight ribs to a full turn, each about 11 degrees wide, centred midway
                    // between the columns.
                    const bool rib = std::cos(8.0F * angle) > 0.72F;
                    return rib ? shade_of(rib_ramp, shade + 1) : shade_of(ramp, shade);
                });
            }
        }
    });
}

} // namespace

void draw_chhatri_base(RenderContext& context, const Chhatri& chhatri) {
    const Dimensions d = dimensions(chhatri);
    const float s = d.scale;
    const uint32_t dark = colour::scaled(chhatri.colour, 0.78F);
    const uint32_t light = colour::scaled(chhatri.colour, 1.12F);
    // Of bricks, narrowing from the lower radius to the upper one.
    const auto course = [&](uint32_t colour, float z, float height, float lower, float upper) {
        const auto radius = [&](float t) { return (lower - (lower - upper) * t) * s; };
        context.draw_lathe(colour, BRICK, radius, chhatri.x, chhatri.y, z, height * s);
    };
    course(dark, chhatri.base, 0.28F, 1.18F, 1.1F);
    course(light, chhatri.base + 0.28F * s, 0.12F, 1.08F, 1.08F);
    for (int k = 0; k < 8; ++k) {
        const float angle = (22.5F + 45.0F * static_cast<float>(k)) * (math::PI / 180.0F);
        context.draw_lathe(chhatri.colour, NO_MATERIAL, [&](float t) { return column_radius(t) * s; },
                           chhatri.x + 0.84F * s * std::cos(angle), chhatri.y + 0.84F * s * std::sin(angle),
                           d.columns_z, d.columns_height);
    }
    course(chhatri.colour, d.columns_top - 0.12F * s, 0.16F, 0.94F, 0.94F);
    // Ends 0.12 above the column tops, which is exactly drum_z.
    course(light, d.columns_top - 0.16F * s, 0.28F, 1.32F, 0.92F);
    course(dark, d.drum_z, 0.24F, 0.82F, 0.82F);
}

void draw_chhatri_dome(RenderContext& context, const Chhatri& chhatri) {
    const Dimensions d = dimensions(chhatri);
    draw_dome_shell(context, chhatri, d);
    // Starts slightly inside the dome so that no gap shows at its tip.
    context.draw_turned_band(GOLD, NO_MATERIAL, [&](float t) { return finial_radius(t) * d.scale; }, chhatri.x,
                             chhatri.y, d.dome_z + d.dome_height - 0.04F * d.scale, 0.42F * d.scale);
}

} // namespace cart_render

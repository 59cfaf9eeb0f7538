#include "engine/cart/view/object_parts.h"

#include "engine/cart/houses/arch.h"
#include "engine/cart/view/field_props.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace cart_render {

namespace {

// A sunnier version of a leaf's colour.
uint32_t sunlit(uint32_t leaf) {
    const auto channel = [](uint32_t value, float factor, float offset) {
        return num::to_u8(static_cast<float>(value) * factor + offset);
    };
    return colour::rgb(channel(colour::red(leaf), 1.18F, 16), channel(colour::green(leaf), 1.15F, 14),
                       channel(colour::blue(leaf), 0.92F, 0));
}

void draw_flower(RenderContext& context, uint32_t colour, float x, float y) {
    const float z = 0.42F + 0.26F * math::hash2(x, y);
    context.draw_ball(colour, BallFinish::Solid, x, y, z, 0.15F);
    context.draw_ball(colour::rgb(255, 233, 142), BallFinish::Solid, x, y, z + 0.12F, 0.07F);
}

void draw_sagging_cable(RenderContext& context, Vec2 start, Vec2 end, float z) {
    constexpr uint32_t CABLE = colour::pixel(44, 42, 48);
    const int segments = std::max(num::to_i32(length(end - start) / line_step(context, 0.07F)), 4);
    for (int i = 0; i <= segments; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(segments);
        const Vec2 at = mix(start, end, t);
        context.plot_point(CABLE, at.x, at.y, z - 3.6F * t * (1.0F - t));
    }
}

} // namespace

void draw_archway(RenderContext& context, uint32_t colour, float x, float y, float half_width, float height) {
    constexpr float HALF = 0.28F; // of the thickness of jambs and arch
    const auto block = [&](float middle, float half, float top, float grain_seed) {
        context.draw_box(colour, middle - half, y - half, 0, middle + half, y + half, top, grain_seed);
    };
    block(x - half_width, HALF, height, 10);
    block(x - half_width, HALF + 0.08F, 0.3F, 3);
    block(x + half_width, HALF, height, 12);
    block(x + half_width, HALF + 0.08F, 0.3F, 3);
    draw_stone_ring(context, {
        .x = x,
        .y = y,
        .springing = height,
        .half_span = half_width,
        .half_thickness = HALF,
        .keystone_rise = 0.08F,
        .stone = cached_shade_ramp(colour),
        .weathered = material_shade_ramp(static_cast<uint8_t>(MaterialKind::stone), colour),
    });
    context.cast_shadow_blob(1, x, y, height / 2, half_width, 0.4F);
}

void draw_mountain_body(RenderContext& context, const Landform& mountain, uint32_t colour,
                        std::optional<uint32_t> cap) {
    const InkScope ink(context, kit::own_or_tinted_tag(context, colour, 0x8D));
    draw_mound(context, mountain, colour, cap);
}

void draw_leafy_bush(RenderContext& context, const LeafyBush& bush) {
    std::optional<Ramp> accent;
    if (bush.accent) accent = cached_shade_ramp(*bush.accent);
    {
        const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
        const BushShape shape = {
            .foot = {bush.x, bush.y, bush.z},
            .width = bush.width,
            .height = bush.height,
            .clusters = std::clamp(num::to_i32(11.0F * bush.width), 10, 28),
            .seed = static_cast<float>(bush.seed) * 2.17F,
        };
        draw_bush_clusters(context, shape, cached_shade_ramp(bush.leaf), cached_shade_ramp(sunlit(bush.leaf)), accent);
    }
    context.cast_shadow_blob(1, bush.x, bush.y, bush.z + 0.35F * bush.height, 0.52F * bush.width, 0.38F);
}

void draw_flower_bed(RenderContext& context, int clumps, const CartProp& prop, uint32_t index) {
    const uint32_t blossom = colour::rgb(prop.color);
    for (int k = 0; k < clumps; ++k) {
        const float place = (static_cast<float>(k) + 0.5F) / static_cast<float>(clumps) - 0.5F;
        const float x = prop.x + place * prop.w;
        const float y = prop.y + (math::hash2(x, prop.y) - 0.5F) * 0.45F * prop.d;
        draw_leafy_bush(context, {
            .x = x,
            .y = y,
            .width = 0.85F,
            .height = 0.54F,
            .leaf = colour::rgb(58, 118, 53),
            .accent = blossom,
            .seed = 37 * index + static_cast<uint32_t>(k),
        });
        for (int j = 0; j < 4; ++j) {
            const auto salt = static_cast<float>(j);
            draw_flower(context, blossom, x + (math::hash2(x, salt) - 0.5F) * 0.65F,
                        y + (math::hash2(y, salt) - 0.5F) * 0.62F);
        }
    }
}

void draw_outgoing_cables(RenderContext& context, const CartProp& prop, Vec2 direction, float top) {
    const Vec2 across = {-direction.y, direction.x};
    const Vec2 onward = direction * 45.0F;
    for (const float offset : {-0.36F, 0.36F}) {
        const Vec2 first = Vec2{prop.x, prop.y} + across * offset;
        const Vec2 second = Vec2{prop.x2, prop.y2} + across * offset;
        draw_sagging_cable(context, first, first - onward, top - 0.08F);
        draw_sagging_cable(context, second, second + onward, top - 0.08F);
    }
}

} // namespace cart_render

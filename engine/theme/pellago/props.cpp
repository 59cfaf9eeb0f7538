#include "engine/theme/pellago/props.h"

#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/theme/pellago/kit.h"

#include <algorithm>
#include <cmath>

namespace theme_pellago {

namespace {

constexpr uint32_t BARK = colour::rgb(92, 74, 60);
constexpr uint32_t BARK_INK = 0x5B261C2B;

// From here on foliage is drawn, which is never outlined.
void begin_foliage(RenderContext& context) { context.ink_tag = INK_NEVER; }

void end_tree(RenderContext& context, float x, float y, float height, float radius) {
    context.ink_tag = INK_FROM_PIXEL;
    cast_long_shadow(context, 2, x, y, height, radius, 0.35F);
}

// In units of the tree's size.
struct ConiferTier {
    float bottom;
    float top;
    float radius;
    float snow_height;
    float snow_radius;
};
constexpr ConiferTier CONIFER_TIERS[] = {
    {0.6F, 2.1F, 1.15F, 1.6F, 0.5175F},
    {1.6F, 3.1F, 0.9F, 2.7F, 0.405F},
    {2.5F, 4.0F, 0.62F, 3.7F, 0.279F},
};
constexpr float CONIFER_TIP_RADIUS = 0.06F; // whatever the tree's size

void draw_hall_roof(RenderContext& context, float x0, float y0, float x1, float y1) {
    constexpr uint32_t TILES = colour::rgb(44, 36, 40);
    constexpr uint32_t SNOWY_RIDGE = colour::rgb(236, 242, 246);
    const float middle = (y0 + y1) / 2;
    const float eaves = (y1 - y0) / 2 + 0.25F;
    for (int step = 0; step < 4; ++step) {
        const auto k = static_cast<float>(step);
        const float half_depth = eaves - 0.253F * k;
        draw_kit_box(context, step == 3 ? SNOWY_RIDGE : TILES, x0 - 0.2F, middle - half_depth, 2.4F + 0.22F * k,
                     x1 + 0.2F, middle + half_depth, 2.62F + 0.22F * k);
    }
}

} // namespace

void cast_long_shadow(RenderContext& context, uint8_t intensity, float x, float y, float height, float radius,
                      float softness) {
    const float blobs = std::ceil(1.5F * height / radius); // at most a radius apart
    for (float blob = 0; blob <= blobs; ++blob) {
        context.cast_shadow_blob(intensity, x, y, height * blob / blobs, radius, softness);
    }
}

void draw_leafy_tree(RenderContext& context, const std::array<uint32_t, 3>& leaves, float x, float y, float size,
                     float seed) {
    context.ink_tag = kit::own_tag_or(context, BARK_INK);
    draw_ball_chain(context, BARK, BallFinish::Grain, {x, y, 0}, {x + 0.2F * size, y, 2 * size}, 0.3F * size,
                    0.18F * size);
    begin_foliage(context);
    for (int i = 0; i < 14; ++i) {
        const auto hash = [leaf = seed + static_cast<float>(i)](float k) { return math::hash2(leaf, k); };
        const float angle = 6.283F * hash(1);
        const float reach = 1.2F * size * std::sqrt(hash(2));
        const auto colour = num::to<size_t>(2.99F * hash(4));
        context.draw_ball(leaves[colour], BallFinish::Grain, x + std::cos(angle) * reach, y + std::sin(angle) * reach,
                          size * (2.4F + 1.4F * hash(3)), size * (0.55F + 0.35F * hash(5)));
    }
    end_tree(context, x, y, 3 * size, 1.6F * size);
}

void draw_conifer(RenderContext& context, uint32_t leaves, std::optional<uint32_t> accent, float x, float y,
                  float size) {
    context.ink_tag = kit::own_tag_or(context, BARK_INK);
    draw_kit_parts(context, {chain(BARK, {x, y, 0}, 0.18F * size, {x, y, 0.9F * size}, 0.18F * size)});
    begin_foliage(context);
    for (const ConiferTier& tier : CONIFER_TIERS) {
        draw_kit_parts(context, {chain(leaves, {x, y, tier.bottom * size}, tier.radius * size,
                                       {x, y, tier.top * size}, CONIFER_TIP_RADIUS, BallFinish::Grain)});
        if (!accent) continue;
        const Vec3 snow = {x - 0.12F * size, y - 0.12F * size, tier.snow_height * size};
        draw_kit_parts(context, {ball(*accent, snow, tier.snow_radius * size)});
    }
    end_tree(context, x, y, 2 * size, size);
}

void draw_hall(RenderContext& context, float x0, float y0, float x1, float y1) {
    constexpr uint32_t POST = colour::rgb(60, 48, 40);
    constexpr uint32_t LIT_WINDOW = colour::rgb(255, 214, 120);
    const auto post = [](float x, float y) {
        return box(POST, {x - 0.12F, y - 0.12F, -0.3F}, {x + 0.12F, y + 0.12F, 0.6F});
    };
    draw_kit_parts(context, {
        post(x0, y1), post(x1, y1), post(x0, y0), post(x1, y0),
        box(colour::rgb(176, 40, 38), {x0, y0, 0.6F}, {x1, y1, 2.4F}),
    });
    draw_hall_roof(context, x0, y0, x1, y1);
    const float middle_x = (x0 + x1) / 2;
    const float front = y1 + 0.04F;
    draw_kit_parts(context, {
        box(LIT_WINDOW, {x0 + 0.45F, y1, 1.2F}, {x0 + 0.85F, front, 1.7F}),
        box(LIT_WINDOW, {x1 - 0.85F, y1, 1.2F}, {x1 - 0.45F, front, 1.7F}),
        box(colour::rgb(70, 30, 28), {middle_x - 0.25F, y1, 0.6F}, {middle_x + 0.25F, front, 1.6F}),
    });
    cast_long_shadow(context, 2, middle_x, (y0 + y1) / 2, 2.5F, 1.6F, 0.3F);
}

void draw_tower_block(RenderContext& context, uint32_t colour, float x, float y, float half_width, float height) {
    // A slab around the tower's axis, its half sizes in half widths of the tower.
    const auto slab = [&](uint32_t slab_colour, float half_x, float half_y, float bottom, float top) {
        half_x *= half_width;
        half_y *= half_width;
        draw_kit_box(context, slab_colour, x - half_x, y - half_y, bottom, x + half_x, y + half_y, top);
    };
    slab(colour::scaled(colour, 0.95F), 1.25F, 1.25F, 0, 0.18F * height);
    slab(colour, 0.95F, 0.95F, 0.18F * height, 0.32F * height);
    const uint32_t dark_floor = colour::scaled(colour, 0.88F);
    bool dark = false;
    for (float z = 0.32F * height; z < height; z += 0.5F) {
        slab(dark ? dark_floor : colour, 0.7F, 0.6F, z, std::min(z + 0.5F, height));
        dark = !dark;
    }
    cast_long_shadow(context, 2, x, y, 0.8F * height, 1.4F * half_width, 0.3F);
}

} // namespace theme_pellago

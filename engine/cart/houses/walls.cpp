// Free-standing walls and pillars, and the flat painting of wall faces.
#include "engine/cart/houses/walls.h"

#include "engine/cart/houses/building.h"
#include "engine/cart/houses/facade.h"
#include "engine/kit/shapes.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <cmath>

namespace {

struct Masonry : cart_render::BlockSides {
    uint32_t trim = 0;
    uint32_t seed = 0;
};

// A box around the body that stands out by `margin`.
void draw_collar(RenderContext& context, const Masonry& body, uint32_t colour, float margin, float low, float high,
                 uint32_t grain) {
    context.draw_box(colour, body.x0 - margin, body.y0 - margin, low, body.x1 + margin, body.y1 + margin, high,
                     static_cast<float>(grain));
}

// --- Walls ---

struct Wall : Masonry {
    bool along_x = true; // the longer side
    float length = 0;

    float start() const { return along_x ? x0 : y0; }
    float end() const { return along_x ? x1 : y1; }
};

// A stretch of the wall from `from` to `to` along its longer side, standing out across it.
struct Stretch {
    float from = 0;
    float to = 0;
    float out_low = 0;
    float out_high = 0;
    float bottom = 0;
    float top = 0;
};

void draw_stretch(RenderContext& context, const Wall& wall, uint32_t colour, const Stretch& part, uint32_t grain) {
    const auto seed = static_cast<float>(grain);
    if (wall.along_x) {
        context.draw_box(colour, part.from, wall.y0 - part.out_low, part.bottom, part.to, wall.y1 + part.out_high,
                         part.top, seed);
    } else {
        context.draw_box(colour, wall.x0 - part.out_low, part.from, part.bottom, wall.x1 + part.out_high, part.to,
                         part.top, seed);
    }
}

void draw_broken_stubs(RenderContext& context, const Wall& wall) {
    const auto slots = std::max(2U, num::to_u32(std::ceil(wall.length / 0.65F)));
    const float slot = (wall.end() - wall.start()) / static_cast<float>(slots);
    for (uint32_t k = 0; k < slots; ++k) {
        if (!(kit::hash_noise2(wall.seed, k + 17) > 0.32F)) continue;
        const float from = wall.start() + slot * static_cast<float>(k);
        const float rise = 0.18F + 0.42F * kit::hash_noise2(wall.seed, k + 41);
        draw_stretch(context, wall, wall.colour, {from, from + slot - 0.06F, 0, 0, wall.top - 0.05F, wall.top + rise},
                     k);
    }
}

void draw_battlements(RenderContext& context, const Wall& wall) {
    const auto merlons = std::max(1U, num::to_u32(wall.length / 0.85F));
    for (uint32_t k = 0; k < merlons; ++k) {
        const float place = (static_cast<float>(k) + 0.5F) / static_cast<float>(merlons);
        const float centre = wall.start() + 0.18F + (wall.end() - wall.start() - 0.36F) * place;
        draw_stretch(context, wall, wall.colour,
                     {centre - 0.22F, centre + 0.22F, 0.02F, 0.04F, wall.top + 0.06F, wall.top + 0.48F}, k + wall.seed);
        draw_stretch(context, wall, wall.trim,
                     {centre - 0.24F, centre + 0.24F, 0.04F, 0.06F, wall.top + 0.46F, wall.top + 0.54F}, k + 3);
    }
}

void draw_patch(RenderContext& context, const Wall& wall) {
    constexpr float HALF = 0.32F;
    const float x = (wall.x0 + wall.x1) * 0.5F;
    const float y = (wall.y0 + wall.y1) * 0.5F;
    const float top = 0.78F * wall.top;
    if (!(top > wall.base)) return; // the wall stands high above the ground
    context.draw_box(colour::rgb(122, 88, 60), x - HALF, y - HALF, wall.base, x + HALF, y + HALF, top,
                     static_cast<float>(wall.seed + 9));
}

Wall wall_of(const CartProp& prop, uint32_t index) {
    Wall wall;
    wall.x0 = prop.x - prop.w * 0.5F;
    wall.y0 = prop.y - prop.d * 0.5F;
    wall.x1 = prop.x + prop.w * 0.5F;
    wall.y1 = prop.y + prop.d * 0.5F;
    wall.base = prop.z;
    wall.top = prop.z + prop.h;
    if (prop.condition == BuildingCondition::ruined) wall.top = std::max(wall.top - 0.35F, wall.base + 0.55F);
    wall.material = prop.material;
    wall.colour = colour::rgb(prop.color);
    wall.trim = colour::scaled(wall.colour, 1.09F);
    wall.seed = index * 23 + 7;
    const float width = std::max(wall.x1 - wall.x0, 0.2F);
    const float depth = std::max(wall.y1 - wall.y0, 0.2F);
    wall.along_x = width >= depth;
    wall.length = std::max(width, depth);
    return wall;
}

} // namespace

namespace cart_render {

void draw_wall_segment(RenderContext& context, const CartProp& prop, uint32_t index) {
    const Wall wall = wall_of(prop, index);
    draw_block_sides(context, wall);
    if (prop.condition == BuildingCondition::ruined) {
        draw_broken_stubs(context, wall);
        return;
    }
    draw_collar(context, wall, wall.trim, 0.05F, wall.top - 0.08F, wall.top + 0.08F, wall.seed);
    if (prop.battlements && prop.h >= 1.4F) draw_battlements(context, wall);
    if (prop.condition == BuildingCondition::repaired) draw_patch(context, wall);
}

void draw_pillar(RenderContext& context, const CartProp& prop, uint32_t index) {
    constexpr float HALF = 0.26F;
    const uint32_t colour = colour::rgb(prop.color);
    const Masonry shaft{{prop.x - HALF, prop.y - HALF, prop.x + HALF, prop.y + HALF, prop.z, prop.z + prop.h,
                         prop.material, colour},
                        colour::scaled(colour, 1.08F), index * 13 + 5};

    draw_block_sides(context, shaft);
    draw_collar(context, shaft, shaft.trim, 0.06F, shaft.base, shaft.base + 0.28F, shaft.seed);
    draw_collar(context, shaft, shaft.trim, 0.06F, shaft.top - 0.08F, shaft.top + 0.14F, shaft.seed + 1);
    if (prop.h > 1.8F && prop.material == MaterialKind::planks) {
        const float band = shaft.base + 0.52F * prop.h;
        draw_collar(context, shaft, colour::rgb(110, 76, 50), 0.09F, band, band + 0.16F, shaft.seed + 2);
    }
}

void plot_wall_face(RenderContext& context, const FacadeFrame& frame, uint32_t pixel, float u0, float u1, float z0,
                    float z1, float offset) {
    paint_wall_area(context, frame, {}, {u0, u1, z0, z1}, offset, [pixel](float, float) { return pixel; });
}

void draw_balcony_rail(RenderContext& context, const FacadeFrame& frame, float centre, float half_width, float base,
                       float offset, uint32_t pixel) {
    constexpr uint32_t DARK = colour::pixel(49, 39, 55);
    constexpr uint32_t LIT = colour::pixel(244, 179, 92);
    const float left = centre - half_width;
    const float right = centre + half_width;
    for (int k = 0; k <= 5; ++k) {
        const float u = left + 2 * half_width / 5 * static_cast<float>(k);
        plot_wall_face(context, frame, DARK, u - 0.065F, u + 0.065F, base, base + 0.81F, offset);
    }
    plot_wall_face(context, frame, pixel, left, right, base, base + 0.14F, offset);
    plot_wall_face(context, frame, DARK, left, right, base + 0.68F, base + 0.84F, offset);
    plot_wall_face(context, frame, LIT, left, right, base + 0.84F, base + 0.91F, offset);
}

} // namespace cart_render

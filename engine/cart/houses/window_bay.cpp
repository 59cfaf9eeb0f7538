// One window of a house or tower: surround, glazing and sill, and what the building's style adds.
#include "engine/cart/houses/building.h"
#include "engine/cart/houses/facade.h"
#include "engine/kit/shapes.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"

#include <cmath>

namespace {

// Anchors are the middle of the window at the height of its sill.

constexpr WallPanel SILL[] = {
    {{-0.48F, 0.48F, -0.14F, -0.08F}, 0.06F, trim_paint(2)},
    {{-0.48F, 0.48F, -0.14F, -0.08F}, 0.13F, trim_paint(2)},
    {{-0.48F, 0.48F, -0.14F, -0.08F}, 0.2F, trim_paint(2)},
};

constexpr WallPanel hood_step(float j, int shade) {
    return {{-0.54F, 0.54F, 1.26F - 0.0144F * j, 1.34F - 0.0144F * j}, 0.08F * j, paint(196, 190, 178, shade)};
}
constexpr WallPanel STONE_HOOD[] = {hood_step(1, 3), hood_step(2, 3), hood_step(3, 2), hood_step(4, 2)};

constexpr WallPanel CANOPY_ON_CORBELS[] = {
    {{-0.52F, 0.52F, 1.24F, 1.4F}, 0.15F, trim_paint(4)},
    {{-0.44F, -0.3F, -0.32F, -0.14F}, 0.16F, trim_paint(2)},
    {{0.3F, 0.44F, -0.32F, -0.14F}, 0.16F, trim_paint(2)},
};

constexpr WallPanel RED_LINTEL[] = {
    {{-0.56F, 0.56F, 1.18F, 1.42F}, 0.11F, paint(54, 40, 34, 1)},
    {{-0.5F, 0.5F, 1.24F, 1.36F}, 0.14F, paint(148, 44, 42)},
};

constexpr WallPanel MODERN_FRAME[] = {
    {{-0.54F, 0.54F, -0.08F, 1.24F}, 0.06F, paint(62, 68, 78, 1)},
    {{-0.46F, 0.46F, 0, 1.14F}, 0.09F, paint(142, 186, 212, 2)},
    {{-0.36F, -0.14F, 0.25F, 1.02F}, 0.1F, paint(142, 186, 212, 4)},
};

constexpr WallPanel PAPER_SCREEN_FRAME[] = {{{-0.46F, 0.46F, -0.04F, 1.14F}, 0.06F, paint(68, 48, 36, 1)}};
constexpr WallPanel PAPER[] = {{{-0.36F, 0.36F, 0.04F, 1.04F}, 0.09F, paint(226, 218, 198)}};
constexpr WallPanel LIT_PAPER[] = {{{-0.36F, 0.36F, 0.04F, 1.04F}, 0.09F, paint(248, 216, 134)}};
constexpr WallPanel PAPER_SCREEN_BARS[] = {
    {{-0.36F, 0.36F, 0.5F, 0.56F}, 0.1F, paint(68, 48, 36, 2)},
    {{-0.03F, 0.03F, 0.04F, 1.04F}, 0.1F, paint(68, 48, 36, 2)},
    {{-0.56F, 0.56F, 1.14F, 1.28F}, 0.18F, paint(68, 48, 36, 2)}, // a small hood
};

using Window = cart_render::FacadePart;

void draw_opening(const Window& window) {
    constexpr float FOOT = 0.08F; // of the surround, below the sill height
    constexpr WallArea SURROUND{-0.43F, 0.43F, 0, 1.36F};
    constexpr WallArea GLAZING{-0.34F, 0.34F, 0, 1.2F};

    const Ramp trim = cached_shade_ramp(window.spec.trim_colour);
    const Ramp glass =
        cached_shade_ramp(window.spec.second_glazing ? colour::rgb(236, 190, 110) : colour::rgb(66, 78, 96));
    const bool arched = cart_render::building_hash(window.spec, 40) > 0.5F;

    const Vec2 foot = {window.anchor.x, window.anchor.y - FOOT};
    cart_render::paint_wall_area(window.context, window.frame, foot, SURROUND, 0.04F, [&](float u, float h) {
        return arched && !cart_render::under_arch(u, h, 0.93F, 0.43F) ? 0 : trim[3];
    });
    cart_render::paint_wall_area(window.context, window.frame, window.anchor, GLAZING, 0.07F, [&](float u, float h) {
        if (arched && !cart_render::under_arch(u, h, 0.86F, 0.34F)) return uint32_t{0};
        if (std::fabs(u) < 0.03F || std::fabs(h - 0.55F) < 0.03F) return trim[2];
        const float diagonal = u + 0.3F * h;
        if (diagonal > 0.28F && diagonal < 0.4F) return glass[4]; // a glint
        return h > 0.7F ? glass[1] : glass[2];
    });
}

void draw_shutters(const Window& window) {
    constexpr WallArea SHUTTER{-0.17F, 0.17F, 0, 1.2F};
    const uint32_t roof = window.spec.roof_colour;
    const Ramp ramp = cached_shade_ramp(
        colour::rgb(40 + colour::red(roof) / 2, 60 + colour::green(roof) / 2, 60 + colour::blue(roof) / 2));
    for (const float side : {-0.62F, 0.62F}) {
        const Vec2 anchor = {window.anchor.x + side, window.anchor.y};
        cart_render::paint_wall_area(window.context, window.frame, anchor, SHUTTER, 0.09F, [&](float, float h) {
            const float slat = 8 * h;
            return slat - num::floor(slat) < 0.3F ? ramp[1] : ramp[3];
        });
    }
}

void draw_flower_box(const Window& window, float hue) {
    constexpr WallPanel BOX[] = {{{-0.42F, 0.42F, -0.08F, 0.04F}, 0.24F, paint(150, 96, 66, 2)}};
    constexpr int PLANTS = 13;
    window.draw(BOX);

    const uint32_t blossom = cached_shade_ramp(colour::rgb(226, 104 + num::to_u32(200 * hue), 112))[4];
    const Ramp green = cached_shade_ramp(colour::rgb(100, 126, 78));
    for (int k = 0; k < PLANTS; ++k) {
        const auto place = static_cast<float>(k);
        const float u = window.anchor.x - 0.42F + 0.07F * place;
        const float rise = 0.14F * math::hash2(place, 3);
        const bool blooms = math::hash2(place, 9) > 0.55F;
        const Vec3 head = window.frame.point(u, window.anchor.y + 0.16F + rise, 0.27F);
        window.context.plot_point(blooms ? blossom : green[3], head.x, head.y, head.z);
        const Vec3 stalk = window.frame.point(u, window.anchor.y + 0.08F, 0.27F);
        window.context.plot_point(green[2], stalk.x, stalk.y, stalk.z);
    }
}

void decorate(const Window& window, uint32_t window_seed) {
    switch (window.spec.style) {
    case BuildingStyle::plain: {
        const float choice = kit::hash_noise2(window.spec.seed, window_seed);
        if (choice > 0.62F) draw_shutters(window);
        if (choice < 0.3F) draw_flower_box(window, choice);
        break;
    }
    case BuildingStyle::querlin: window.draw(STONE_HOOD); break;
    case BuildingStyle::fort: window.draw(CANOPY_ON_CORBELS); break;
    case BuildingStyle::temple: window.draw(RED_LINTEL); break;
    case BuildingStyle::city: window.draw(MODERN_FRAME); break;
    case BuildingStyle::kyoto:
        window.draw(PAPER_SCREEN_FRAME);
        window.draw(window.spec.second_glazing ? LIT_PAPER : PAPER);
        window.draw(PAPER_SCREEN_BARS);
        break;
    }
}

} // namespace

void cart_render::draw_window_bay(RenderContext& context, const FacadeFrame& frame, const BuildingSpec& spec,
                                  uint32_t window_seed, float u, float s) {
    const Window window{context, frame, spec, {u, s}};
    draw_opening(window);
    window.draw(SILL);
    decorate(window, window_seed);
}

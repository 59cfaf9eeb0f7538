#include "engine/cart/houses/balcony.h"

#include "engine/cart/houses/facade.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"

#include <cmath>
#include <span>

namespace {

// Anchors are the middle of the balcony at the height of its floor.

struct Balcony : cart_render::FacadePart {
    using FacadePart::draw;
    void draw(const WallPanel& panel) const { draw(std::span(&panel, 1)); }

    // Layers from the wall outward, which make a solid; the two outermost may have a paint of their own.
    void draw_slab(const WallArea& area, int layers, const Paint& paint, const Paint& edge) const {
        for (int k = 0; k < layers; ++k) {
            draw(WallPanel{area, FACADE_STEP * static_cast<float>(k), k < layers - 2 ? paint : edge});
        }
    }
    void draw_slab(const WallArea& area, int layers, const Paint& paint) const {
        draw_slab(area, layers, paint, paint);
    }
};

void draw_balustrade(const Balcony& balcony) {
    constexpr int COLUMNS = 29;
    constexpr int ROWS = 15;
    const Ramp iron = cached_shade_ramp(colour::rgb(70, 70, 78));
    for (int column = 0; column < COLUMNS; ++column) {
        const float u = balcony.anchor.x - 0.85F + 0.06F * static_cast<float>(column);
        for (int row = 0; row < ROWS; ++row) {
            const float height = 0.05F * static_cast<float>(row);
            const bool top_rail = height > 0.66F;
            const bool middle_rail = std::fabs(height - 0.36F) < 0.03F;
            if (column % 3 != 0 && !top_rail && !middle_rail) continue;
            const Vec3 at = balcony.frame.point(u, balcony.anchor.y + height, 0.62F);
            balcony.context.plot_point(iron[top_rail ? 3 : 1], at.x, at.y, at.z);
        }
    }
}

void draw_plain(const Balcony& balcony) {
    balcony.draw_slab({-0.85F, 0.85F, -0.06F, 0}, 11, trim_paint(3), trim_paint(2));
    draw_balustrade(balcony);
}

void draw_cricket_rail(const Balcony& balcony, float half_width, float depth) {
    const InkScope ink(balcony.context, kit::own_tag_or(balcony.context, INK_NEVER));
    cart_render::draw_balcony_rail(balcony.context, balcony.frame, balcony.anchor.x, half_width, balcony.anchor.y,
                                   depth, cart_render::pixel_of(balcony.spec, wall_paint(4)));
}

void draw_timber_gallery(const Balcony& balcony) {
    constexpr WallPanel FRONT[] = {
        {{-1.1F, 1.1F, 0, 0.62F}, 0.72F, wall_paint(3)},
        {{-0.96F, 0.96F, 0.2F, 0.46F}, 0.75F, trim_paint(2)},
        {{-1.14F, 1.14F, 0.62F, 0.72F}, 0.72F, paint(124, 82, 54)},
        {{-1.14F, 1.14F, 0.66F, 0.72F}, 0.76F, paint(124, 82, 54, 4)},
    };
    const bool wide = balcony.spec.cricket_cart;
    const float half_width = wide ? 1.46F : 1.1F;
    const int layers = wide ? 20 : 13;
    balcony.draw_slab({-half_width, half_width, -0.08F, 0.02F}, layers, wall_paint(3), wall_paint(2));
    for (const float cheek : {-half_width, half_width}) {
        balcony.draw_slab({cheek - 0.04F, cheek + 0.04F, 0, 0.68F}, layers, wall_paint(2));
    }
    if (wide) {
        draw_cricket_rail(balcony, half_width, 1.14F);
    } else {
        balcony.draw(FRONT);
    }
}

void draw_oriel(const Balcony& balcony) {
    constexpr WallPanel PARAPET[] = {
        {{-0.92F, 0.92F, 0, 0.56F}, 0.68F, wall_paint(3)},
        {{-0.92F, 0.92F, 0.54F, 0.62F}, 0.71F, trim_paint(4)},
        {{-0.9F, -0.78F, 0.56F, 1.52F}, 0.68F, trim_paint(3)},
        {{0.78F, 0.9F, 0.56F, 1.52F}, 0.68F, trim_paint(3)},
    };
    for (const float corbel : {-0.65F, 0.0F, 0.65F}) {
        balcony.draw({{corbel - 0.09F, corbel + 0.09F, -0.34F, 0}, 0.25F, wall_paint(1)});
        balcony.draw({{corbel - 0.07F, corbel + 0.07F, -0.22F, 0}, 0.48F, wall_paint(2)});
    }
    balcony.draw_slab({-0.92F, 0.92F, -0.06F, 0.02F}, 12, trim_paint(3));
    balcony.draw(PARAPET);
    for (int j = 0; j < 12; ++j) { // a hood that slopes outward
        const auto strip = static_cast<float>(j);
        const float fall = 0.0175F * strip;
        balcony.draw({{-1, 1, 1.5F - fall, 1.6F - fall}, 0.07F * strip, trim_paint(4)});
    }
}

void draw_red_and_gold(const Balcony& balcony) {
    constexpr WallPanel FRONT[] = {
        {{-0.95F, 0.95F, 0, 0.56F}, 0.62F, paint(146, 46, 42, 2)},
        {{-0.95F, 0.95F, 0.54F, 0.64F}, 0.65F, paint(224, 182, 74)},
    };
    balcony.draw_slab({-0.95F, 0.95F, -0.06F, 0.02F}, 11, paint(96, 62, 42, 2));
    balcony.draw(FRONT);
}

void draw_glass_front(const Balcony& balcony) {
    constexpr WallPanel FRONT[] = {
        {{-1.12F, 1.12F, 0.04F, 0.56F}, 0.66F, paint(116, 162, 186, 2)},
        {{-1.12F, 1.12F, 0.56F, 0.64F}, 0.68F, paint(64, 70, 78)},
    };
    balcony.draw_slab({-1.12F, 1.12F, -0.08F, 0.04F}, 12, paint(188, 192, 196));
    balcony.draw(FRONT);
}

void draw_lacquer_rail(const Balcony& balcony) {
    constexpr WallPanel FRONT[] = {
        {{-1.02F, 1.02F, 0.02F, 0.52F}, 0.62F, paint(78, 54, 40, 1)},
        {{-1.06F, 1.06F, 0.52F, 0.62F}, 0.64F, paint(178, 56, 46)},
    };
    balcony.draw_slab({-1.02F, 1.02F, -0.06F, 0.02F}, 11, paint(78, 54, 40, 2));
    balcony.draw(FRONT);
}

} // namespace

void cart_render::draw_balcony(RenderContext& context, const FacadeFrame& frame, const BuildingSpec& spec,
                               float centre, float floor) {
    const Balcony balcony{{context, frame, spec, {centre, floor}}};
    switch (spec.style) {
    case BuildingStyle::plain: draw_plain(balcony); break;
    case BuildingStyle::querlin: draw_timber_gallery(balcony); break;
    case BuildingStyle::fort: draw_oriel(balcony); break;
    case BuildingStyle::temple: draw_red_and_gold(balcony); break;
    case BuildingStyle::city: draw_glass_front(balcony); break;
    case BuildingStyle::kyoto: draw_lacquer_rail(balcony); break;
    }
}

#include "engine/cart/core/prop_painter.h"

#include <algorithm>
#include <cmath>

namespace core_cart {
namespace {

// Dark, middling, the prop's own, and light.
using Stones = std::array<uint32_t, 4>;

constexpr int32_t WALKWAY_ROW = 189;

struct Bridge {
    int32_t left = 0;
    int32_t span = 0;
    int32_t arch = 0; // half the width of its opening
    Stones planks{};
};

void paint_bridge_column(PropPainter& painter, const Bridge& bridge, int32_t i) {
    const int32_t x = bridge.left + i;
    const int32_t d = x - painter.x;
    const float off_middle = to_f32(d) / (to_f32(bridge.span) / 2);
    const int32_t top = num::to_i32(213.0F - 5.0F * std::max(1.0F - off_middle * off_middle, 0.0F));
    const int32_t open = bridge.arch * bridge.arch - d * d;
    const int32_t bottom = open > 0 ? 222 - 3 * num::to_i32(std::sqrt(to_f32(open))) / 4 : 230;
    const auto plot = [&](int32_t y, uint32_t colour, uint8_t layer, int8_t normal_y, uint8_t occluder) {
        painter.layer.plot(x, y,
                           {.albedo = colour::OPAQUE | colour,
                            .layer = layer,
                            .normal_y = normal_y,
                            .occluder = occluder});
    };
    const auto& [dark, mid, plain, light] = bridge.planks;
    for (int32_t y = top; y < std::min(bottom, 228); ++y) {
        const uint32_t plank = static_cast<uint32_t>(x / 7) + painter.seed + static_cast<uint32_t>(y / 5);
        if (y < top + 3) {
            plot(y, light, 125, -95, 1);
        } else if (open > 0 && y >= bottom - 3) {
            plot(y, plain, 125, 75, 1);
        } else {
            plot(y, bridge.planks[plank % 4], 125, 0, 1);
        }
    }
    plot(top - 2, light, 124, -90, 0);
    plot(top - 7, mid, 124, 40, 0);
    if (i <= 3 || i == bridge.span - 1 || i % 10 < 2) painter.rect(x, top - 6, 2, 6, plain, {.layer = 124});
}

} // namespace

void paint_rock(PropPainter& painter) {
    const int32_t w = painter.width(13, 12, 26);
    const int32_t h = painter.height(11, 9, 20);
    const uint32_t c = painter.colour;
    const auto boulder = [&](int32_t x, int32_t y, int32_t rx, int32_t ry, uint32_t colour, uint8_t layer) {
        painter.layer.fill_ellipse(x, y, rx, ry, colour, BevelProfile::Dome, layer, 1);
    };
    const int32_t x = painter.x;
    boulder(x - 86 * w / 256, 218 - 86 * h / 256, w / 2, h / 2, colour::scaled(c, 0.58F), 127);
    boulder(x + w / 4, 218 - h / 4, 86 * w / 256, 86 * h / 256, c, 126);
    boulder(x - 1, 219 - h / 2, 104 * w / 256, 104 * h / 256, lifted(c, 0.75F, 54, 55, 53), 126);
    constexpr uint32_t MOSS[] = {0x264428, 0x3E6838, 0x5C8C48};
    painter.layer.fill_foliage(x - 2, 221 - h, 86 * w / 256, 3, MOSS, 125, LEAFY, painter.seed);
}

void paint_pillar(PropPainter& painter) {
    const int32_t w = painter.width(12, 10, 18);
    const int32_t h = painter.height(20, 32, 74);
    const int32_t left = painter.x - w / 2;
    const uint32_t c = painter.colour;
    painter.rect(left - 2, 213, w + 4, 7, colour::scaled(c, 0.72F), {.layer = 130, .occluder = 1});
    painter.rect(left, 222 - h, w, h - 9, c, {.layer = 130, .profile = BevelProfile::Horizontal, .occluder = 1});
    painter.rect(left - 3, 218 - h, w + 6, 5, lifted(c, 0.78F, 49.28F, 47.52F, 44), {.layer = 129, .occluder = 1});
}

void paint_wall(PropPainter& painter) {
    const int32_t w = painter.width(18, 24, 88);
    const int32_t h = painter.height(18, 18, 52);
    const int32_t left = painter.x - w / 2;
    const uint32_t c = painter.colour;
    const uint32_t cap = lifted(c, 0.78F, 49.28F, 47.52F, 44);
    constexpr int32_t COURSES[] = {7, 6, 8};
    painter.masonry(left, 218 - h, w, h + 2, COURSES, 11, 2,
                    Stones{colour::scaled(c, 0.72F), colour::scaled(c, 0.9F), c, cap}, 131);
    painter.rect(left - 1, 216 - h, w + 2, 3, cap, {.layer = 130, .occluder = 1});
    if (painter.prop.battlements) painter.merlons(left, left + w - 3, 211 - h, 5, 130);
}

void paint_bridge(PropPainter& painter) {
    const int32_t span = painter.width(20, 58, 128);
    const int32_t left = painter.x - span / 2;
    const uint32_t c = painter.colour;
    const Stones planks{colour::scaled(c, 0.7F), colour::scaled(c, 0.9F), c, lifted(c, 0.75F, 56, 53.5F, 48.5F)};
    const Bridge bridge{left, span, std::min(171 * span / 512, 34), planks};
    for (int32_t i = 0; i < span; ++i) paint_bridge_column(painter, bridge, i);

    constexpr int32_t COURSES[] = {6};
    painter.masonry(left - 2, 201, 6, 22, COURSES, 6, 0, planks, 123);
    painter.masonry(left + span - 4, 201, 6, 22, COURSES, 6, 0, planks, 123);
    if (!painter.prop.covered) return;
    painter.rect(left, WALKWAY_ROW, span, 5, 0x56322C, {.layer = 124, .profile = BevelProfile::Roof, .occluder = 1});
    painter.cart.ledges.push_back(
        {left, WALKWAY_ROW + 5, left + span, WALKWAY_ROW + 5, left, left + span, WALKWAY_ROW, GROUND_ROW});
}

void paint_arch(PropPainter& painter) {
    const int32_t w = painter.width(18, 40, 68);
    const int32_t h = painter.height(20, 46, 76);
    const int32_t left = painter.x - w / 2;
    const uint32_t c = painter.colour;
    const Stones stones{colour::scaled(c, 0.72F), colour::scaled(c, 0.9F), c, lifted(c, 0.76F, 52.8F, 50.88F, 47.04F)};
    constexpr int32_t COURSES[] = {8, 7, 9};
    painter.masonry(left, 218 - h, w, h + 2, COURSES, 12, 3, stones, 132);

    constexpr uint32_t DARKNESS = 0x12141A;
    const int32_t open_w = std::min(w / 2, 30);
    const int32_t open_h = std::min(342 * h / 512, 42);
    const int32_t curve = 86 * open_w / 256;
    const int32_t curve_row = 218 - open_h + curve;
    painter.rect(painter.x - open_w / 2, curve_row, open_w, open_h - curve + 2, DARKNESS,
                 {.layer = 131, .profile = BevelProfile::Flat});
    painter.layer.fill_ellipse(painter.x, curve_row, open_w / 2, curve, DARKNESS, BevelProfile::Flat, 131, 0);
    painter.merlons(left, left + w - 3, 212 - h, 6, 131);
    painter.cart.ledges.push_back({left, 220 - h, left + w, 220 - h, left, left + w, 214 - h, GROUND_ROW});
}

void paint_windmill(PropPainter& painter) {
    const int32_t h = painter.height(22, 52, 88);
    const int32_t x = painter.x;
    const uint32_t c = painter.colour;
    const std::array<uint32_t, 3> colours{colour::scaled(c, 0.72F), c, lifted(c, 0.76F, 55.68F, 53.52F, 48)};
    for (int32_t row = 0; row < h; ++row) {
        const int32_t reach = num::to_i32(to_f32(row) / to_f32(h) * 9.0F + 11.0F);
        painter.rect(x - reach, 218 - h + row, 2 * reach + 1, 1, colours[static_cast<size_t>(row / 6 % 3)],
                     {.layer = 133, .profile = BevelProfile::Horizontal, .occluder = 1});
    }
    constexpr int32_t COURSES[] = {7};
    painter.masonry(x - 14, 196, 28, 24, COURSES, 10, 2, colours, 132);
    painter.layer.fill_ellipse(x, 220 - h, 13, 10, 0x52342C, BevelProfile::Dome, 131, 1);
    painter.cart.wheels.push_back({to_f32(x), to_f32(painter.base + 16 - h), 26, true});
}

void paint_fountain(PropPainter& painter) {
    const int32_t x = painter.x;
    const uint32_t c = painter.colour;
    const uint32_t light = lifted(c, 0.72F, 64.96F, 63.84F, 60.48F);
    constexpr int32_t COURSES[] = {5};
    painter.masonry(x - 18, 209, 36, 11, COURSES, 10, 2, std::array{colour::scaled(c, 0.7F), c, light}, 126);
    painter.rect(x - 16, 208, 32, 3, 0x266272, {.layer = 125, .profile = BevelProfile::Flat, .material = WATERY});
    painter.rect(x - 3, 196, 6, 13, c, {.layer = 125, .profile = BevelProfile::Horizontal, .occluder = 1});
    painter.rect(x - 9, 194, 18, 3, light, {.layer = 124, .occluder = 1});
    painter.cart.fountain_points.push_back({to_f32(x), to_f32(painter.base - 24)});
}

} // namespace core_cart

// The sprites and quads that the frames of all sprite-stack carts are drawn with.
#include "engine/cart/stack/frame.h"

#include "engine/cart/read/prop_kinds.h"
#include "engine/stack_engine/plot.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace stack_cart {

using namespace stack_engine;

// --- Sprites ---

void sort_draw_items(std::span<DrawItem> items) {
    // The bits of a float, turned so that they sort like all floats do, -0 before +0.
    const auto order = [](const DrawItem& item) {
        const auto bits = std::bit_cast<int32_t>(item.depth);
        return bits < 0 ? bits ^ 0x7FFFFFFF : bits;
    };
    std::ranges::stable_sort(items, {}, order);
}

void draw_turned(Canvas& canvas, const RotationSet& sprites, float angle, float x, float y, uint32_t shade) {
    if (!sprites.frames.empty()) sprites.facing(angle).draw(canvas, num::round_to_i32(x), num::round_to_i32(y), shade);
}

std::optional<uint32_t> custom_model_of(const StackCart& cart, PropKind kind) {
    const auto found = std::ranges::find(cart.custom_sprites, cart::name_of(kind), &CustomSprites::name);
    if (found == cart.custom_sprites.end()) return std::nullopt;
    return static_cast<uint32_t>(found - cart.custom_sprites.begin());
}

const RotationSet* entity_model(const StackCart& cart, uint32_t entity, bool stride) {
    if (entity >= cart.entity_sprites.size()) return nullptr;
    const auto& [standing, striding] = cart.entity_sprites[entity];
    if (standing.frames.empty()) return nullptr;
    return stride && !striding.frames.empty() ? &striding : &standing;
}

// --- Quads ---

namespace {

template <class Draw>
void walk_edges(const ScreenQuad& quad, Draw draw) {
    for (size_t i = 0; i < quad.size(); ++i) {
        const Vec2 from = quad[i];
        const Vec2 way = quad[(i + 1) % quad.size()] - from;
        const float steps = std::fmax(std::ceil(std::fmax(std::fabs(way.x), std::fabs(way.y))), 1.0F);
        for (float k = 0; k <= steps; ++k) {
            draw(num::round_to_i32(from.x + way.x * k / steps), num::round_to_i32(from.y + way.y * k / steps));
        }
    }
}

} // namespace

void blend_quad_outline(Canvas& canvas, const ScreenQuad& quad, uint32_t colour, uint32_t weight) {
    walk_edges(quad, [&](int32_t x, int32_t y) { blend_pixel(canvas, x, y, colour, weight); });
}

void stroke_quad(Canvas& canvas, const ScreenQuad& quad, uint32_t colour) {
    walk_edges(quad, [&](int32_t x, int32_t y) { set_pixel(canvas, x, y, colour); });
}

void fill_quad(Canvas& canvas, const ScreenQuad& quad, uint32_t colour, uint32_t weight) {
    const auto [left, right] = std::ranges::minmax(quad, {}, &Vec2::x);
    const auto [top, bottom] = std::ranges::minmax(quad, {}, &Vec2::y);
    const Span columns = visible(left.x, right.x, FRAME_WIDTH);
    const Span rows = visible(top.y, bottom.y, FRAME_HEIGHT);
    ScreenQuad ways; // along the edges
    for (size_t i = 0; i < quad.size(); ++i) ways[i] = quad[(i + 1) % quad.size()] - quad[i];
    // Which sign the edges' cross products have inside.
    const Vec2 falling = quad[2] - quad[0], rising = quad[3] - quad[1];
    const float sign = falling.x * rising.y < falling.y * rising.x ? -1.0F : 1.0F;

    for (int32_t y = rows.first; y <= rows.last; ++y) {
        std::array<float, 4> across; // the part of the cross products that holds for the row
        Span run = columns;          // what lies inside is one run
        for (size_t i = 0; i < quad.size(); ++i) {
            across[i] = ways[i].x * (static_cast<float>(y) + 0.5F - quad[i].y);
            const float end = across[i] + ways[i].y * (quad[i].x - 0.5F);
            run = narrowed(run, sign * ways[i].y, -INFINITY, sign * end);
        }
        const auto is_inside = [&](int32_t x) {
            bool left_of_all = true, right_of_all = true;
            for (size_t i = 0; i < quad.size(); ++i) {
                const float cross = across[i] - ways[i].y * (static_cast<float>(x) + 0.5F - quad[i].x);
                left_of_all &= cross >= 0;
                right_of_all &= cross <= 0;
            }
            return left_of_all || right_of_all;
        };
        while (run.first <= run.last && !is_inside(run.first)) ++run.first;
        while (run.first <= run.last && !is_inside(run.last)) --run.last;
        uint32_t* row = canvas.data() + y * FRAME_WIDTH;
        for (int32_t x = run.first; x <= run.last; ++x) row[x] = colour::blend(row[x], colour, weight);
    }
}

} // namespace stack_cart

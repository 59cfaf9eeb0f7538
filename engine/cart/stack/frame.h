// What the two kinds of sprite-stack frames share: sprites sorted from far to near, and cells marked on the ground.
#pragma once

#include "engine/cart/stack/stack_cart.h"

#include <array>
#include <span>

struct DrawItem {
    float depth = 0;
    const BakedSprite* sprite = nullptr;
    float x = 0; // world
    float z = 0;
    float height = 0; // screen pixels above the ground
    uint32_t flash = 0;
};

namespace stack_cart {

using ScreenQuad = std::array<Vec2, 4>;

// From far to near; equal depths keep their order.
void sort_draw_items(std::span<DrawItem> items);
// Weights are of 256.
void blend_quad_outline(Canvas& canvas, const ScreenQuad& quad, uint32_t colour, uint32_t weight);
void fill_quad(Canvas& canvas, const ScreenQuad& quad, uint32_t colour, uint32_t weight);
void stroke_quad(Canvas& canvas, const ScreenQuad& quad, uint32_t colour);

// The display of a battle (hud.cpp).
void draw_tactics_hud(const CartGame& game, const StackCart& cart, Canvas& canvas);

} // namespace stack_cart

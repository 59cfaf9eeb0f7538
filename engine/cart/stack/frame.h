// What the two kinds of sprite-stack frames share: sprites sorted from far to near, cells marked on the ground, and the
// panel that ends a game.
#pragma once

#include "engine/cart/scales.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/render/math.h"
#include "engine/record/record.h"

#include <array>
#include <optional>
#include <span>
#include <string_view>

// A sprite on its way into a frame.
struct DrawItem {
    float depth = 0; // the screen row of the ground below it, or a little more; what is larger stands in front
    float x = 0;     // on the screen
    float y = 0;
    float angle = 0;    // radians; from where it is seen
    uint8_t kind = 0;   // which sprites: each frame has its own kinds
    uint8_t pose = 0;   // 1 in mid-stride
    uint32_t index = 0; // variant, or place in the list that it comes from
};

namespace stack_cart {

inline constexpr float UNIT = cart::STACK_SCALE;

// The fronts of buildings and of the cart's own models are at low y, the far side of the unturned view. They are shown
// turned by this much, and baked with the sun turned back.
inline constexpr float TO_VIEWER = math::PI;

// --- Sprites ---

// From far to near; equal depths keep their order.
void sort_draw_items(std::span<DrawItem> items);
// Draws the frame that shows the model from this angle; nothing when there is none yet.
void draw_turned(Canvas& canvas, const RotationSet& sprites, float angle, float x, float y, uint32_t shade);

// The kind of items that show one of the cart's own models, in every frame.
inline constexpr uint8_t CUSTOM_ITEM = 255;
// The cart's own model that is named like this kind of prop, and so stands in its place.
std::optional<uint32_t> custom_model_of(const StackCart& cart, PropKind kind);
// The sprites of an entity's own model; nullptr when it has none.
const RotationSet* entity_model(const StackCart& cart, uint32_t entity, bool stride);

// --- Quads; weights are of 256 ---

using ScreenQuad = std::array<Vec2, 4>;

void blend_quad_outline(Canvas& canvas, const ScreenQuad& quad, uint32_t colour, uint32_t weight);
void fill_quad(Canvas& canvas, const ScreenQuad& quad, uint32_t colour, uint32_t weight);
void stroke_quad(Canvas& canvas, const ScreenQuad& quad, uint32_t colour);

// --- Display (hud.cpp) ---

// In pixels, of what stands on the cell.
float cell_lift(const TacticsSpec& board, GridCell cell);
// Over the world of a battle.
void draw_unit_bars(const CartGame& game, const StackCart& cart, Canvas& canvas);
// Over every world: popups and the words of doors.
void draw_words(const CartGame& game, const StackCart& cart, Canvas& canvas);
// Over everything: badges of the units, and how the battle ended.
void draw_tactics_hud(const CartGame& game, Canvas& canvas);
// Only when the game is won or lost.
void draw_end_panel(const CartGame& game, Canvas& canvas, std::string_view lost_title);

} // namespace stack_cart

// The palette styles of the lit 2-D carts, and how their sprites are coloured.
#pragma once

#include "engine/cart/core/core_cart.h"
#include "engine/render/colour.h"

#include <span>
#include <string_view>

struct SkinTexture;

struct ItemLook {
    const CoreSprite* sprite = nullptr;
    std::array<uint32_t, 5> colours{}; // outline, shade, colour, highlight, glint
    std::array<uint8_t, 5> emissions{};
};

namespace core_cart {

std::vector<uint32_t> build_palette(const CartRecord& record, TimeOfDay style);
void apply_style(PixelCore& core, TimeOfDay style, uint32_t world_width, bool has_water);
// The cart's own art for an entity, if it has any.
const ArtEntry* find_entity_art(std::span<const ArtEntry> art, std::string_view name, uint8_t look_kind,
                                uint8_t sub_kind);
ItemLook item_look(std::span<const CoreSprite> sprites, uint8_t look_kind, uint8_t sub_kind, RGB colour);
// Wraps a skin over the pixels of the given colours, which run from dark to light.
PaintedSprite paint_sprite(const CoreSprite& sprite, std::span<const uint32_t> colours,
                           std::span<const uint8_t> emissions, std::span<const uint8_t> keys, const SkinTexture& skin,
                           bool sphere);
// Whether one prop is painted before another.
bool prop_order(const CartRecord& record, uint32_t a, uint32_t b);

} // namespace core_cart

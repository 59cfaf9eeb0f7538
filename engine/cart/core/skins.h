// The cart's own pixel art, and sprites that wear skins: coloured once, at the bake.
#pragma once

#include "engine/cart/core/core_cart.h"

namespace core_cart {

std::vector<ArtEntry> build_custom_art(const CartRecord& record);
std::vector<std::optional<PaintedSprite>> build_entity_sprites(const CartRecord& record, const CoreCart& cart);
std::optional<std::array<PaintedSprite, 3>> build_player_frames(const CartRecord& record, const CoreCart& cart);

} // namespace core_cart

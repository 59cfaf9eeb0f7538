// The cart's own pixel art, sprites that wear skins (coloured once, at the bake), and the colours of those that don't.
#pragma once

#include "engine/cart/core/core_cart.h"
#include "engine/cart/core/sprite_art.h"
#include "engine/render/colour.h"

#include <array>

enum class EntityLook : uint8_t;

namespace core_cart {

std::vector<ArtEntry> build_custom_art(const CartRecord& record);
std::vector<std::optional<PaintedSprite>> build_entity_sprites(const CartRecord& record, const CoreCart& cart);
std::optional<std::array<PaintedSprite, 3>> build_player_frames(const CartRecord& record, const CoreCart& cart);

// For the letters of CREATURE_KEY, FIGURE_KEY and PLAYER_KEY, from the colour of a body or its clothes.
std::array<uint32_t, 6> creature_colours(RGB body);
std::array<uint32_t, 8> figure_colours(RGB clothes);
std::array<uint32_t, 8> player_colours(RGB shirt); // leaves skin, hair, legs and stripe at 0
inline constexpr std::array<uint8_t, 6> CREATURE_EMISSIONS = {0, 0, 12, 24, 90, 210};
inline constexpr std::array<uint8_t, 8> PERSON_EMISSIONS{};

// How a foe or hazard looks. Bats have their wings up.
art::Index creature_art(EntityLook look, uint8_t variant);
// Art with the name "player" stands for the player.
const ArtEntry* find_player_art(const CoreCart& cart);

} // namespace core_cart

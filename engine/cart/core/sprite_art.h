// The engine's own pixel art for lit 2-D carts, as letters.
#pragma once

#include "engine/pixel_core/sprite.h"

#include <cstdint>
#include <string_view>
#include <vector>

namespace core_cart {

// Each letter of a key is a colour that whoever draws the sprite brings.
inline constexpr std::string_view PLAYER_KEY = "#dclshpf"; // outline, shirt in three shades, skin, hair, legs, stripe
inline constexpr std::string_view FIGURE_KEY = "dmclskh#"; // clothes in four shades, skin, its shade, hair, outline
inline constexpr std::string_view ITEM_KEY = "#dclg";      // outline, shade, colour, highlight, glint
inline constexpr std::string_view CREATURE_KEY = "#dclge"; // the same and the eyes

namespace art {

// Where each sprite stands in the list.
enum Index : uint8_t {
    PlayerStand, PlayerStepA, PlayerStepB, Figure, Gem, Coin, Orb, Star, Heart, Chest, Flag, Mushroom, Slime, Spikes,
    Monster, BatWingsUp, BatWingsDown, Crab, Bird, Beast, Snake, Ghost, Key, Potion, Scroll, Disc,
    COUNT
};

} // namespace art

std::vector<CoreSprite> built_in_sprites();

} // namespace core_cart

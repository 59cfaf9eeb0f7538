// How people are dressed in a cart, and what an entity is for.
#pragma once

#include "engine/codec/json.h"
#include "engine/record/record.h"

namespace cart {

// What people who aren't the player look like unless the cart says otherwise.
inline constexpr FigurePalette PEOPLE_PALETTE{
    .shirt = {150, 112, 168}, .stripe = {236, 226, 206}, .legs = {74, 68, 80}, .hair = {226, 222, 214},
    .skin = {216, 168, 132}};

FigurePalette read_palette(const JsonValue& value, const FigurePalette& other);
Outfit read_outfit(const JsonValue& value);

// One unit among a cart's entities makes it a tactics cart.
EntityRole read_role(const JsonValue& entity);
bool has_role(const std::vector<CartEntity>& entities, EntityRole role);

} // namespace cart

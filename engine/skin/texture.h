// The textures that props, entities and the player of a cart wear.
#pragma once

#include "engine/codec/json.h"
#include "engine/render/colour.h"
#include "engine/render/skin_texture.h"

#include <initializer_list>
#include <memory>
#include <string_view>
#include <vector>

// At most 24; equal textures share an entry.
using SkinList = std::vector<std::shared_ptr<const SkinTexture>>;

namespace skin {

// Finds the skin of one holder, paints it, and gives its place in the list, counted from 1; 0 for none. The skin is the
// holder's own value, or else the entry of the cart's "skins" under the first of the names that has one. A skin without
// a base colour has the holder's.
uint8_t build_skins(SkinList& skins, const JsonValue& own, const JsonValue& cart_skins,
                    std::initializer_list<std::string_view> names, RGB holder_colour);

} // namespace skin

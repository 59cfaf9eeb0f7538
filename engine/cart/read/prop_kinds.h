// The words that carts use for props, and what a prop of each kind is like when the cart doesn't say.
#pragma once

#include "engine/kit/prefab.h"
#include "engine/render/colour.h"

#include <string_view>

namespace cart {

struct PropDefaults {
    RGB color;
    float w = 1;
    float d = 1;
    float h = 1;
    bool solid = false;
};
const PropDefaults& defaults_of(PropKind kind);
// Empty for a kind that no cart can ask for.
std::string_view name_of(PropKind kind);

bool is_kind_name(std::string_view word);

// The kind that a keyword means; a box when it means none.
PropKind prop_kind(std::string_view word);

} // namespace cart

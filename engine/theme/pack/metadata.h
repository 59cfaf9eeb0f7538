// The texts of a theme pack.
#pragma once

#include "engine/render/colour.h"

#include <string>
#include <string_view>

namespace theme_pack {

// For use between the quotes of a JSON string.
std::string json_escape(std::string_view text);
// "#F3F8F6"
std::string colour_text(RGB colour);

} // namespace theme_pack

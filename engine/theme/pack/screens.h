// The pictures that fill the screen while the firmware starts or sleeps.
#pragma once

#include "engine/theme/pack_image.h"
#include "engine/theme/theme.h"

#include <string_view>

namespace theme_pack {

// Two lines of text on a panel over the background, which is darkened by a factor below 1.
PackImage text_screen(const PackImage& bg_upright, float factor, std::string_view large, std::string_view small,
                      const ThemeDef& theme);

} // namespace theme_pack

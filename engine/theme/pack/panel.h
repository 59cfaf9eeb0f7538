// The frames of a theme pack: panels with a hard shadow of 4 pixels, and the bars at the top and bottom of the screen.
#pragma once

#include "engine/theme/pack_image.h"
#include "engine/theme/theme.h"

#include <cstdint>

namespace theme_pellago {

// The size is that of the panel with its shadow; colours are pixels.
PackImage panel_image(int width, int height, uint32_t fill, uint32_t border, uint32_t shadow);
// 640 pixels wide.
PackImage bar_image(int rows, bool top, const ThemeDef& theme);

} // namespace theme_pellago

// The background of a theme's menus.
#pragma once

#include "engine/render/canvas.h"
#include "engine/theme/pack_image.h"
#include "engine/theme/theme.h"

namespace theme_pack {

// 640 x 480: the middle of the scene at twice its size, tinted where the menus stand.
PackImage upright_background(const Canvas& scene, const ThemeDef& theme);

} // namespace theme_pack

// Miniatures of game consoles, named by the folders in which the firmware keeps their games.
#pragma once

#include "engine/theme/pack_image.h"

#include <string_view>

struct RenderContext;

namespace theme_consoles {

// Draws the model with the context's camera; a plain console for a tag that is not known.
void draw_console_model(RenderContext& context, std::string_view tag);
// The model as a picture, at the present kit_scale.
IconSprite render_console_icon(RenderContext& context, std::string_view tag);

} // namespace theme_consoles

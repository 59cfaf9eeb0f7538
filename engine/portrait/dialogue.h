// The speech box over a running game, and a screen that shows off the portraits.
#pragma once

#include "engine/portrait/portrait.h"
#include "engine/render/canvas.h"

#include <string_view>

namespace portrait {

// Whether a line has typed itself out after this many seconds.
bool is_typed(std::string_view line, float seconds);
// The box stands at the bottom of the frame. The line types itself out while the portrait speaks.
void draw_dialogue(Canvas& canvas, const DialogueView& view);
void draw_gallery(Canvas& canvas);

} // namespace portrait

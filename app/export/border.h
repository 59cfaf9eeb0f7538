// What a picture is framed in when it is larger than its scene.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>

namespace wallpaper {

// The most frequent colour along the frame's border, opaque; among equals the one that was first met last.
uint32_t border_colour(const Canvas& frame);

} // namespace wallpaper

// The two scenes that are flat pictures: a bay at night, and a train under a snowy peak.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>

namespace panorama {

// Style 0 is the night, any other the day. Paints the whole canvas.
void draw_panorama(Canvas& canvas, uint8_t style);

} // namespace panorama

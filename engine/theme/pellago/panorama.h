// The two scenes that are flat pictures: a bay at night, and a train under a snowy peak.
#pragma once

#include "engine/base/number.h"
#include "engine/render/canvas.h"
#include "engine/render/math.h"

#include <cstdint>

namespace panorama {

// A number from 0 to below the count: always the same for one key, and unlike that of its neighbours.
inline int pick(int key, int count) {
    const auto range = static_cast<float>(count);
    return num::to_i32(range * math::hash2(static_cast<float>(key), range));
}

// Style 0 is the night, any other the day. Paints the whole canvas.
void draw_panorama(Canvas& canvas, uint8_t style);

} // namespace panorama

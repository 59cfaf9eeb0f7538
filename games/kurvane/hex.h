// Canvas pixels from colours written as 0xRRGGBB.
#pragma once

#include "engine/render/colour.h"

namespace kurvane_drift {

constexpr uint32_t hex(uint32_t rrggbb) { return colour::swap_red_blue(rrggbb) | colour::OPAQUE; }

} // namespace kurvane_drift

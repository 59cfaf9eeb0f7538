// Pictures of a cart after a short stretch of play, made without a screen.
#pragma once

#include "engine/base/result.h"
#include "engine/render/canvas.h"

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace thumb {

// One frame, then one more after each of the first three gaps, which count steps without buttons.
Result<std::vector<Canvas>> render_cart_frames(std::string_view json, std::span<const uint32_t> gaps);
Result<Canvas> render_cart_thumbnail(std::string_view json);

} // namespace thumb

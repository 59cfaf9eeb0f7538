// The animated sign with the program's name, on top of the home menu and of the loading screen.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>

enum class SignStyle : uint8_t { Plaza, Blocks, Hillside, Signboard };

// The square on the sign that is left for the animated logo.
struct LogoSlot {
    int32_t x = 0;
    int32_t y = 0;
    int32_t size = 0;
};

namespace title_sign {

// `top` is the row of the sign's upper edge. The animation repeats every 4 seconds.
LogoSlot draw(Canvas& canvas, SignStyle style, float seconds, int32_t top);

} // namespace title_sign

// Flat lines of text on the picture, straight or arched. What doesn't fit isn't drawn.
#pragma once

#include "engine/scene/layered.h"

#include <cstdint>
#include <string_view>

struct RenderContext;

struct SceneLine {
    std::string_view text;
    int32_t x = 0; // its middle, in pixels
    int32_t y = 0;
    int32_t scale = 1;
    float rise = 0; // of the middle above the ends

    int32_t width() const;
    int32_t height() const { return 8 * scale; }
    // Whether all of it lies inside the picture.
    bool fits() const;
};

namespace scene {

void put_line(WorldTarget& target, const SceneLine& line, uint8_t layer, const LayeredPaint& paint);
// On the render context, at the depth of the point where it hangs; never outlined.
void put_line(RenderContext& context, const SceneLine& line, float depth, uint32_t color);

} // namespace scene

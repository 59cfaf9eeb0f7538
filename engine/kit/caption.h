// Lettering that stands upright in the world.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/sample_count.h"

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

struct RenderContext;

namespace kit {

// Where the text stands: a little in front of a plane of constant x (`along_y`) or y. With `to` below `from` it runs
// the other way.
struct CaptionPlace {
    bool along_y = false;
    float plane = 0;
    float from = 0;
    float to = 0;
    float bottom = 0;
    float top = 0;
};

struct CaptionLayout {
    std::vector<Vec3> cells; // the middle of every lit pixel of the letters
    float glyph_width = 0;   // on the screen
    float glyph_height = 0;
};

// Only the letters; the board behind them is the caller's. The letters are capitals.
CaptionLayout draw_caption_3d(RenderContext& context, SampleCount& samples, const CaptionPlace& place,
                              std::string_view text, uint32_t colour, std::optional<uint32_t> shadow);

} // namespace kit

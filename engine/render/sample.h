// One sample of a surface becomes one pixel. For painters whose shade is dear: it is worked out only for samples
// that are seen.
#pragma once

#include "engine/render/render_context.h"

// Where a projected point falls: truncated toward zero, so that up to a pixel left of or above the frame counts.
struct SamplePixel {
    int x = 0;
    int y = 0;
    size_t index = 0;
    bool nearer = false; // inside the frame, and in front of what it holds
};

inline SamplePixel sample_pixel(const RenderContext& context, Projected at) {
    bool inside = at.x > -1.0F && at.x < float{FRAME_WIDTH} && at.y > -1.0F && at.y < float{FRAME_HEIGHT};
    if (!inside) return {}; // NaN too
    int x = static_cast<int>(at.x);
    int y = static_cast<int>(at.y);
    auto index = static_cast<size_t>(y * FRAME_WIDTH + x);
    return {x, y, index, at.depth > context.frame_depth[index]};
}

// `shade` gives the pixel's colour.
template <class Shade>
void splat(RenderContext& context, Projected at, Shade shade) {
    SamplePixel pixel = sample_pixel(context, at);
    if (!pixel.nearer) return;
    context.frame_depth[pixel.index] = at.depth;
    context.frame_colour[pixel.index] = shade();
    context.frame_tags[pixel.index] = context.ink_tag;
}

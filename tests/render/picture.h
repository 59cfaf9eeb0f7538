// What a painter left in the frame, for tests that look at the picture.
#pragma once

#include "engine/base/vec.h"
#include "engine/render/render_context.h"

#include <vector>

struct DrawnPixel {
    uint32_t colour = 0;
    uint32_t tag = 0;
    Vec3 world; // where the sample lay, to within a pixel
};

// The depth of a pixel tells which of the points on its line of sight was drawn. For cameras without perspective.
inline std::vector<DrawnPixel> drawn_pixels(const RenderContext& context) {
    std::vector<DrawnPixel> pixels;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            float depth = context.frame_depth.at(x, y);
            if (depth < EMPTY_BELOW) continue;
            float across = (static_cast<float>(x) + 0.5F - context.centre_x) / context.zoom;
            float down = (static_cast<float>(y) + 0.5F - context.centre_y) / context.zoom;
            float along = context.elev_sin * down + context.elev_cos * depth;
            Vec3 world = {context.yaw_cos * across + context.yaw_sin * along,
                          context.yaw_cos * along - context.yaw_sin * across,
                          context.elev_sin * depth - context.elev_cos * down};
            pixels.push_back({context.frame_colour.at(x, y), context.frame_tags.at(x, y), world});
        }
    }
    return pixels;
}

// Flat painting: the sky behind a scene, and discs.
#pragma once

#include "engine/render/canvas.h"
#include "engine/render/colour.h"

#include <cstdint>

struct RenderContext;

// A sun or moon in the sky of a scene, in pixels of the frame.
struct SkyDisc {
    bool present = false;
    float x = 0;
    float y = 0;
    float radius = 0;
    RGB colour;
};

namespace theme_pellago {

// Paints every pixel that nothing covers.
void fill_sky_gradient(RenderContext& context, RGB top, RGB bottom, bool stars, const SkyDisc& disc);

} // namespace theme_pellago

namespace panorama {

void fill_disc(Canvas& canvas, int centre_x, int centre_y, int radius, uint32_t colour);

} // namespace panorama

// Flat painting: the sky behind a scene, and discs.
#pragma once

#include "engine/base/number.h"
#include "engine/base/vec.h"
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

// The colour at fraction t of the way, each channel truncated.
constexpr RGB mixed(RGB from, RGB to, float t) {
    const auto channel = [t](uint8_t a, uint8_t b) {
        return num::to_u8(mix(static_cast<float>(a), static_cast<float>(b), t));
    };
    return {channel(from.r, to.r), channel(from.g, to.g), channel(from.b, to.b)};
}

// A negative radius draws nothing, 0 a single pixel. The colour has 24 bits.
void fill_disc(Canvas& canvas, int centre_x, int centre_y, int radius, uint32_t colour);

} // namespace panorama

/*
 * Fills the pixels that no solid thing covers with a dithered gradient, then a disc with its halo,
 * then stars. It finds them by depth, so the scene must be drawn first. It leaves the depths
 * alone, and a later pass can find the sky by the same test.
 */
#include "engine/theme/pellago/sky.h"

#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "engine/ui/draw.h"

#include <array>
#include <cmath>
#include <optional>

namespace theme_pellago {

namespace {

constexpr int SHADES = 7; // from top to bottom, dithered into each other
constexpr int LAST_STAR_ROW = 185;

using SkyShades = std::array<RGB, SHADES>;

SkyShades shades_between(RGB top, RGB bottom) {
    SkyShades shades;
    for (size_t i = 0; i < SHADES; ++i) {
        shades[i] = panorama::mixed(top, bottom, static_cast<float>(i) / (SHADES - 1));
    }
    return shades;
}

RGB gradient_at(const SkyShades& shades, int x, int y) {
    // Halfway down the level is 3: a dither of -0.25 picks shade 2 and one of 0.25 shade 3. In the
    // top row a negative dither gives -1, which the clamp brings back to 0 before it becomes an
    // index.
    const float level = static_cast<float>((SHADES - 1) * y) / FRAME_HEIGHT + math::dither(x, y);
    return shades[static_cast<size_t>(num::clamp(num::to_i32(num::floor(level)), 0, SHADES - 1))];
}

// The disc, and a halo that thins out around it.
RGB with_disc(RGB sky, const SkyDisc& disc, int x, int y) {
    const float distance = length(Vec2{static_cast<float>(x) - disc.x, static_cast<float>(y) - disc.y});
    if (distance < disc.radius) return disc.colour;
    const float threshold = math::dither(x, y) + 0.5F;
    // With a radius of 10, a pixel at distance 12 needs a threshold above 0.19 and one at 16 above
    // 0.56, so the halo thins outward. The first test also keeps a radius of 0 away from the
    // division.
    const bool halo = distance < 2.2F * disc.radius &&
                      (distance - disc.radius) / (1.2F * disc.radius) < 0.9F * threshold;
    return halo ? panorama::mixed(sky, disc.colour, 0.35F) : sky;
}

std::optional<RGB> star_at(int x, int y) {
    if (y > LAST_STAR_ROW) return std::nullopt;
    if (!(math::hash2(1.7F * static_cast<float>(x), 3.1F * static_cast<float>(y)) > 0.993F)) return std::nullopt;
    return math::hash_pixel(x, y) > 0.6F ? RGB{255, 246, 214} : RGB{190, 206, 236};
}

} // namespace

void fill_sky_gradient(RenderContext& context, RGB top, RGB bottom, bool stars, const SkyDisc& disc) {
    const SkyShades shades = shades_between(top, bottom);
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (context.frame_depth.at(x, y) > EMPTY_BELOW) continue;
            RGB sky = gradient_at(shades, x, y);
            if (disc.present) sky = with_disc(sky, disc, x, y);
            // Last, so a star replaces whatever is there, the disc included.
            if (stars) sky = star_at(x, y).value_or(sky);
            context.frame_colour.at(x, y) = colour::pixel(sky);
        }
    }
}

} // namespace theme_pellago

namespace panorama {

void fill_disc(Canvas& canvas, int centre_x, int centre_y, int radius, uint32_t colour) {
    for (int dy = -radius; dy <= radius; ++dy) {
        // Half the chord of the circle. For radius 5 and dy = 3 it is sqrt(2 * 8) = 4, a row of 9
        // pixels.
        const int half = num::to_i32(std::sqrt(static_cast<float>((radius - dy) * (radius + dy))));
        ui::fill_rect_plain(canvas, centre_x - half, centre_y + dy, 2 * half + 1, 1, colour | colour::OPAQUE);
    }
}

} // namespace panorama

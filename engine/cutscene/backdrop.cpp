#include "engine/cutscene/backdrop.h"

#include "engine/base/number.h"
#include "engine/base/vec.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"

#include <algorithm>
#include <cmath>

namespace cutscene {

namespace {

constexpr int HORIZON = 162; // first row of the ground
constexpr int HILLS_TOP = 144;

struct Scene {
    RGB sky_top;
    RGB horizon;
    uint32_t dark_ground = 0;
    uint32_t light_ground = 0;
};

constexpr Scene SCENES[] = {
    {{108, 178, 224}, {212, 232, 246}, colour::pixel(48, 96, 52), colour::pixel(78, 146, 68)},
    {{62, 76, 118}, {124, 134, 172}, colour::pixel(96, 100, 112), colour::pixel(138, 142, 150)},
    {{98, 162, 206}, {212, 232, 246}, colour::pixel(48, 96, 52), colour::pixel(78, 146, 68)},
    {{108, 178, 224}, {212, 232, 246}, colour::pixel(138, 104, 66), colour::pixel(186, 162, 114)},
};

float threshold(int x, int y) { return math::dither(x, y) + 0.5F; }

struct SkyShades {
    uint32_t light = 0;
    uint32_t dark = 0;
};

SkyShades sky_shades(const Scene& scene, float u) {
    const auto channel = [u](uint8_t top, uint8_t horizon) {
        return num::to_u8(mix(static_cast<float>(top), static_cast<float>(horizon), u));
    };
    const uint32_t red = channel(scene.sky_top.r, scene.horizon.r);
    const uint32_t green = channel(scene.sky_top.g, scene.horizon.g);
    const uint32_t blue = channel(scene.sky_top.b, scene.horizon.b);
    const auto less = [](uint32_t value, uint32_t by) { return value - std::min(value, by); };
    return {colour::pixel(red, green, blue), colour::pixel(less(red, 12), less(green, 10), less(blue, 6))};
}

// Six bands, each of them fading from dark to light.
void paint_sky(Canvas& canvas, int left, int right, const Scene& scene) {
    for (int y = BACKDROP_TOP; y < HORIZON; ++y) {
        const float u = static_cast<float>(y - BACKDROP_TOP) / 128;
        const SkyShades shades = sky_shades(scene, u);
        const float band = 6 * u - num::floor(6 * u);
        for (int x = left; x < right; ++x) canvas.at(x, y) = band > threshold(x, y) ? shades.light : shades.dark;
    }
}

void paint_hills(Canvas& canvas, int left, int right, int shake, float time) {
    const float passed = num::floor(8 * time);
    for (int x = left; x < right; ++x) {
        const float p = static_cast<float>(x + shake) + passed;
        const float height = 4 * std::cos(0.092F * p) + 14 * (0.5F * std::sin(0.04F * p) + 0.5F);
        const int top = std::max(HORIZON - std::max(num::to_i32(height), 0), HILLS_TOP);
        for (int y = top; y < HORIZON; ++y) canvas.at(x, y) = colour::pixel(86, 116, 136);
    }
}

// A strip of grass, then a checker of cells of 6 x 4 pixels that darkens toward the viewer.
void paint_ground(Canvas& canvas, int left, int right, const Scene& scene, int shake) {
    for (int y = HORIZON; y < BACKDROP_END; ++y) {
        const float u = static_cast<float>(y - HORIZON) / 94;
        if (u < 0.14F) {
            std::fill(&canvas.at(left, y), &canvas.at(left, y) + (right - left), colour::pixel(112, 174, 82));
            continue;
        }
        for (int x = left; x < right; ++x) {
            const int column = (x + shake + 12) / 6; // two cells more keep it above 0
            const float darkness = (column + y / 4) % 2 == 0 ? u : u + 0.12F;
            canvas.at(x, y) = darkness > threshold(x, y) ? scene.dark_ground : scene.light_ground;
        }
    }
}

} // namespace

void paint_backdrop(Canvas& canvas, int left, int right, uint8_t scene, int shake, float time) {
    const Scene& colours = SCENES[scene < std::size(SCENES) ? scene : 0];
    paint_sky(canvas, left, right, colours);
    paint_hills(canvas, left, right, shake, time);
    paint_ground(canvas, left, right, colours, shake);
}

} // namespace cutscene

#include "engine/pixel_core/lights.h"

#include "engine/pixel_core/shade.h"
#include "engine/pixel_core/stages.h"

#include <algorithm>
#include <cmath>

namespace pixel_core {
namespace {

// A light as this frame sees it.
struct PlacedLight {
    Vec2 at; // on the screen
    float radius = 0;
    float squash_back = 0; // undoes the squash of its ellipse
    LightColour colour;    // with the intensity of the moment
    int x0 = 0;            // the pixels that it may reach, both ends included
    int y0 = 0;
    int x1 = 0;
    int y1 = 0;
    uint8_t min_layer = 0;
    uint8_t max_layer = 0;
    bool is_square = false;
    bool shadows = false;
    float intensity = 0;
};

std::vector<PlacedLight> place_lights(const PixelCore& core, LightLevel level) {
    const float clock = num::floor(core.time * 10.0F) * 0.1F * 2.4F;
    const int cell = 1 << cell_shift(level);
    std::vector<PlacedLight> placed;
    for (const PointLight& light : core.lights) {
        PlacedLight now;
        now.radius = std::fmax(light.radius, 4.0F);
        const float reach_y = std::fmax(now.radius * light.squash, 4.0F);
        now.at = {light.x - num::floor(core.camera_x), light.y};
        const auto first = [cell](float edge) {
            return (std::max(num::to_i32(num::floor(edge)), 0) + cell - 1) & -cell;
        };
        const auto last = [](float edge, int size) { return std::min(num::to_i32(std::ceil(edge)), size - 1); };
        now.x1 = last(now.at.x + now.radius, FRAME_WIDTH);
        now.y1 = last(now.at.y + reach_y, FRAME_HEIGHT);
        if (now.at.x - now.radius >= FRAME_WIDTH || now.at.y - reach_y >= FRAME_HEIGHT) continue;
        now.x0 = first(now.at.x - now.radius);
        now.y0 = first(now.at.y - reach_y);
        if (now.x0 > now.x1 || now.y0 > now.y1) continue;
        now.squash_back = 1.0F / std::fmax(light.squash, 0.2F);
        now.colour = {light.r, light.g, light.b};
        now.intensity = light.intensity * (1.0F + light.flicker * std::sin(clock + light.phase));
        now.min_layer = light.min_layer;
        now.max_layer = std::min<uint8_t>(light.max_layer, 254); // never the sky
        now.is_square = light.falloff != 0;
        now.shadows = light.shadows != 0 && level != LightLevel::Simple;
        placed.push_back(now);
    }
    return placed;
}

// From 1 at the light to 0 at its reach.
float falloff(const PlacedLight& light, float distance) {
    if (light.is_square) {
        const float wide = 2.2F * distance;
        const float a = 1.0F / (wide * wide + 1.0F);
        return (1.0F - distance) * std::max(a * std::sqrt(a) - 0.08F, 0.0F);
    }
    const float wide = 2.8F * distance;
    return (1.0F - distance * distance) / (1.0F + wide + wide * wide * 0.5F + 0.16F * wide * wide * wide);
}

// Halves go away from zero, so that -0.5 lies outside of the screen. All that is outside there is just negative.
int nearest_pixel(float place) { return num::to_i32(place + 0.5F) - (place <= -0.5F); }

// The share of the light that gets past what stands between. `way` goes from the pixel to the light.
float unshadowed(const PixelCore& core, const GPixel& pixel, int x, int y, Vec2 way, float distance) {
    constexpr std::array<float, 4> LEFT = {1.0F, 0.68F, 0.36F, 0.15F};
    const int samples = num::clamp(num::to_i32(0.26F * distance), 2, 14);
    const Vec2 step{way.x / static_cast<float>(samples), way.y / static_cast<float>(samples)};
    const int farthest = pixel.layer + 5;
    bool is_free = pixel.occluder == 0; // a ray first has to leave the thing that it starts on
    size_t hits = 0;
    for (int k = 1; k < samples && hits < 3; ++k) {
        const auto at = static_cast<float>(k);
        const int sample_x = nearest_pixel(static_cast<float>(x) + at * step.x);
        const int sample_y = nearest_pixel(static_cast<float>(y) + at * step.y);
        if (!inside_frame(sample_x, sample_y)) continue;
        const GPixel& other = core.gbuf.at(sample_x, sample_y);
        const bool hit = other.occluder != 0 && other.layer <= farthest;
        if (!hit) {
            is_free = true;
        } else if (is_free || k > 2) {
            ++hits;
        }
    }
    return LEFT[hits];
}

// What the light gives to the pixel.
float light_on(const PixelCore& core, const PlacedLight& light, int x, int y) {
    const Vec2 way{light.at.x - static_cast<float>(x), light.at.y - static_cast<float>(y)};
    const float down = way.y * light.squash_back;
    const float square = way.x * way.x + down * down;
    if (!(square < light.radius * light.radius)) return 0;
    const GPixel& pixel = core.gbuf.at(x, y);
    if (pixel.layer < light.min_layer || pixel.layer > light.max_layer) return 0;
    const float distance = std::sqrt(square);
    const float strength = falloff(light, distance / light.radius);
    if (!(strength > 0.004F)) return 0;
    const float facing = (way.x * unit_normal(pixel.normal_x) + way.y * unit_normal(pixel.normal_y)) /
                         std::max(distance, 1.0F);
    const float lambert = 0.72F + 0.42F * num::clamp(facing, -0.6F, 1.0F);
    const float open = light.shadows && distance > 6.0F ? unshadowed(core, pixel, x, y, way, distance) : 1.0F;
    return DEPTH_FADE[pixel.layer] * open * strength * light.intensity * lambert;
}

} // namespace

void light_points(PixelCore& core, LightLevel level) {
    const int shift = cell_shift(level);
    const int width = FRAME_WIDTH >> shift;
    const auto cells = static_cast<size_t>(width) * (FRAME_HEIGHT >> shift);
    std::fill_n(core.light_r.begin(), cells, 0.0F);
    std::fill_n(core.light_g.begin(), cells, 0.0F);
    std::fill_n(core.light_b.begin(), cells, 0.0F);
    std::fill_n(core.light_mask.begin(), cells, uint8_t{0});
    if (core.lights.empty()) return;
    const std::vector<PlacedLight> lights = place_lights(core, level);
    share_cells(level, [&](int first, int last) {
        for (const PlacedLight& light : lights) {
            for (int row = std::max(first, light.y0 >> shift); row < last && row << shift <= light.y1; ++row) {
                for (int column = light.x0 >> shift; column << shift <= light.x1; ++column) {
                    const float share = light_on(core, light, column << shift, row << shift);
                    if (share == 0) continue;
                    const auto cell = static_cast<size_t>(row * width + column);
                    core.light_r[cell] += light.colour.r * share;
                    core.light_g[cell] += light.colour.g * share;
                    core.light_b[cell] += light.colour.b * share;
                    if (share > 0.08F) core.light_mask[cell] = 1;
                }
            }
        }
    });
}

} // namespace pixel_core

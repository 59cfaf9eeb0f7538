// What is seen behind a voxel world: the sky, two ridges and two rows of conifers, with haze between them.
#include "engine/cart/voxel/build.h"

#include <algorithm>
#include <cmath>

namespace voxel_cart {

namespace {

// Heights are rows of the picture.
struct Ridge {
    float base;
    float amplitude;
    float cap_depth;
    RGB body;
    RGB cap; // snow, or the last sun
    uint32_t seed;
};

struct ConiferRow {
    float base;
    float height;
    int spacing; // pixels
    RGB colour;
    uint32_t seed;
};

struct LightPreset {
    std::array<float, 3> sun;
    std::array<float, 3> ambient;
    RGB sky_top;
    RGB sky_bottom;
    // From far to near: a ridge or a row of conifers, and a band of haze over it.
    std::array<Ridge, 2> ridges;
    std::array<ConiferRow, 2> conifers;
    std::array<SkyBand, 4> haze;
};

constexpr LightPreset DAY = {
    .sun = {0.9F, 0.87F, 0.8F},
    .ambient = {0.5F, 0.54F, 0.6F},
    .sky_top = {0xAA, 0xC0, 0xD6},
    .sky_bottom = {0xDE, 0xE4, 0xE8},
    .ridges = {{{70, 54, 14, {0x96, 0xA0, 0xB2}, {0xF0, 0xF2, 0xF8}, 3},
                {100, 30, 5, {0x76, 0x84, 0x96}, {0xD6, 0xDE, 0xE8}, 8}}},
    .conifers = {{{124, 34, 6, {0x58, 0x70, 0x6C}, 4}, {150, 46, 9, {0x3C, 0x5C, 0x50}, 6}}},
    .haze = {{{80, 18, {0xE4, 0xE8, 0xEC}, 0.55F},
              {110, 16, {0xE2, 0xE6, 0xEA}, 0.7F},
              {132, 16, {0xE0, 0xE6, 0xE8}, 0.6F},
              {160, 22, {0xDE, 0xE4, 0xE6}, 0.45F}}},
};

constexpr LightPreset SUNSET = {
    .sun = {1.0F, 0.66F, 0.42F},
    .ambient = {0.42F, 0.36F, 0.48F},
    .sky_top = {0x5C, 0x54, 0x8C},
    .sky_bottom = {0xF0, 0xA8, 0x78},
    .ridges = {{{80, 56, 10, {0x7A, 0x5C, 0x80}, {0xF6, 0xC4, 0xAA}, 3},
                {110, 30, 4, {0x5C, 0x46, 0x68}, {0xC8, 0x96, 0x96}, 8}}},
    .conifers = {{{132, 34, 6, {0x46, 0x34, 0x50}, 4}, {156, 46, 9, {0x30, 0x24, 0x3A}, 6}}},
    .haze = {{{92, 16, {0xF0, 0xB0, 0x8C}, 0.45F},
              {120, 14, {0xEC, 0xA8, 0x88}, 0.55F},
              {140, 14, {0xDC, 0x96, 0x82}, 0.5F},
              {166, 20, {0xC8, 0x82, 0x78}, 0.4F}}},
};

constexpr LightPreset NIGHT = {
    .sun = {0.2F, 0.24F, 0.38F},
    .ambient = {0.16F, 0.18F, 0.3F},
    .sky_top = {0x0C, 0x10, 0x22},
    .sky_bottom = {0x28, 0x30, 0x54},
    .ridges = {{{80, 56, 10, {0x22, 0x28, 0x46}, {0x78, 0x82, 0xAA}, 3},
                {110, 30, 4, {0x1A, 0x1E, 0x38}, {0x46, 0x50, 0x78}, 8}}},
    .conifers = {{{132, 34, 6, {0x14, 0x1A, 0x2C}, 4}, {156, 46, 9, {0x0E, 0x12, 0x20}, 6}}},
    .haze = {{{92, 16, {0x32, 0x3C, 0x60}, 0.4F},
              {120, 14, {0x2C, 0x34, 0x56}, 0.45F},
              {140, 14, {0x24, 0x2C, 0x4A}, 0.4F},
              {166, 20, {0x1E, 0x24, 0x40}, 0.35F}}},
};

const LightPreset& preset_of(TimeOfDay time) {
    return time == TimeOfDay::day ? DAY : time == TimeOfDay::sunset ? SUNSET : NIGHT;
}

// --- The picture: three floats for each pixel, from 0 to 255 ---

using Picture = std::vector<float>;

std::array<float, 3> channels(RGB colour) {
    return {static_cast<float>(colour.r), static_cast<float>(colour.g), static_cast<float>(colour.b)};
}

void set_pixel(Picture& picture, int x, int y, RGB colour, float light = 1) {
    float* pixel = &picture[static_cast<size_t>(y * FRAME_WIDTH + x) * 3];
    for (const float channel : channels(colour)) *pixel++ = channel * light;
}

Picture paint_sky(RGB top, RGB bottom) {
    Picture picture;
    picture.reserve(FRAME_PIXELS * 3);
    const std::array<float, 3> from = channels(top);
    const std::array<float, 3> to = channels(bottom);
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        std::array<float, 3> colour{};
        for (size_t i = 0; i < 3; ++i) {
            colour[i] = from[i] + (to[i] - from[i]) * static_cast<float>(y) / (FRAME_HEIGHT - 1);
        }
        for (int x = 0; x < FRAME_WIDTH; ++x) picture.insert(picture.end(), colour.begin(), colour.end());
    }
    return picture;
}

// The noises of one layer differ by their number.
float layer_noise(float x, uint32_t seed, uint32_t number) {
    return voxel_engine::value_noise(x, 0, voxel_engine::mix_hash(seed * 0x9E3779B9 + number));
}

void paint_ridge(Picture& picture, const Ridge& ridge) {
    for (int x = 0; x < FRAME_WIDTH; ++x) {
        const auto at = static_cast<float>(x);
        const float crest = 0.65F * layer_noise(at / 46, ridge.seed, 0) + 0.1F * layer_noise(at / 4, ridge.seed, 1) +
                            0.25F * layer_noise(at / 13, ridge.seed, 2);
        const float line = ridge.base - ridge.amplitude * crest;
        const float cap = crest > 0.45F ? ridge.cap_depth * (0.8F * layer_noise(at / 7, ridge.seed, 1) + 0.6F) : 0;
        for (int y = num::to_i32(std::ceil(std::fmax(line, 0.0F))); y < FRAME_HEIGHT; ++y) {
            const float below = static_cast<float>(y) - line;
            const bool hatched = num::to_i32(0.7F * at + 0.9F * below) % 9 < 4;
            if (below < cap) set_pixel(picture, x, y, ridge.cap);
            else set_pixel(picture, x, y, ridge.body, hatched ? 0.92F : 1.0F);
        }
    }
}

void paint_conifer(Picture& picture, float centre, float tip, float foot, RGB colour) {
    const int last = std::min(num::to_i32(foot), FRAME_HEIGHT - 1);
    for (int y = num::to_i32(std::ceil(std::fmax(tip, 0.0F))); y <= last; ++y) {
        const float branches = y % 4 >= 2 ? 0.8F : 1.0F;
        const float half = std::fmax(0.28F * (static_cast<float>(y) - tip), 0.6F) * branches;
        const int right = std::min(num::to_i32(std::floor(centre + half)), FRAME_WIDTH - 1);
        for (int x = std::max(num::to_i32(std::ceil(centre - half)), 0); x <= right; ++x) {
            set_pixel(picture, x, y, colour);
        }
    }
}

void paint_conifers(Picture& picture, const ConiferRow& row) {
    for (int x = -row.spacing; x < FRAME_WIDTH + row.spacing; x += row.spacing) {
        const uint32_t hash = voxel_engine::cell_hash(x, static_cast<int>(row.seed), 0);
        const float foot = row.base + 6 * static_cast<float>(hash % 100) / 100;
        const float height = row.height * (0.6F * layer_noise(0.37F * static_cast<float>(x), row.seed, 0) + 0.65F);
        const auto shift = static_cast<int>((hash >> 16) % static_cast<uint32_t>(row.spacing));
        paint_conifer(picture, static_cast<float>(x + shift), foot - height, foot, row.colour);
    }
}

Canvas paint_backdrop(const LightPreset& preset) {
    Picture picture = paint_sky(preset.sky_top, preset.sky_bottom);
    paint_ridge(picture, preset.ridges[0]);
    paint_sky_band(picture, preset.haze[0]);
    paint_ridge(picture, preset.ridges[1]);
    paint_sky_band(picture, preset.haze[1]);
    paint_conifers(picture, preset.conifers[0]);
    paint_sky_band(picture, preset.haze[2]);
    paint_conifers(picture, preset.conifers[1]);
    paint_sky_band(picture, preset.haze[3]);

    Canvas canvas;
    const float* from = picture.data();
    for (uint32_t& pixel : canvas) {
        pixel = colour::pixel(num::to_u8(from[0]), num::to_u8(from[1]), num::to_u8(from[2]));
        from += 3;
    }
    return canvas;
}

} // namespace

void set_light_preset(VoxelWorld& world) {
    const LightPreset& preset = preset_of(world.time_of_day);
    world.style = {.sun = preset.sun,
                   .ambient = preset.ambient,
                   .dither = 0.5F,
                   .sky_top = preset.sky_top,
                   .sky_bottom = preset.sky_bottom};
    world.frame.background = paint_backdrop(preset);
}

} // namespace voxel_cart

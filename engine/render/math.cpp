#include "engine/render/math.h"

#include "engine/base/number.h"
#include "engine/render/canvas.h"
#include "engine/render/render_settings.h"

#include <bit>
#include <cmath>
#include <vector>

namespace math {

namespace {

float computed_hash(float x, float y) {
    const double wave = std::sin(127.1 * double{x} + 311.7 * double{y}) * 43758.5453;
    return num::to_f32(wave - std::floor(wave));
}

// The hashes of all pixels. Threads that are never joined read them, so they are never freed.
const float* pixel_hashes() {
    static const float* const shared = [] {
        auto* const table = new float[FRAME_PIXELS];
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                table[y * FRAME_WIDTH + x] = computed_hash(static_cast<float>(x), static_cast<float>(y));
            }
        }
        return table;
    }();
    return shared;
}

struct Corner {
    uint32_t y = 0; // the bits of the coordinates
    uint32_t x = 0;
    float value = 0; // hash2(0, 0) is 0: the empty entry is a true one
};

float corner_hash(float x, float y) {
    thread_local std::array<Corner, 64> cache;
    const uint32_t slot = (static_cast<uint32_t>(num::to_i32(y)) ^ 7U * static_cast<uint32_t>(num::to_i32(x))) & 63U;
    const auto x_bits = std::bit_cast<uint32_t>(x);
    const auto y_bits = std::bit_cast<uint32_t>(y);
    Corner& entry = cache[slot];
    if (entry.x != x_bits || entry.y != y_bits) entry = {y_bits, x_bits, hash2(x, y)};
    return entry.value;
}

struct Pattern {
    int step = 0;
    bool accent = false;
};

Pattern from_brick(const BrickCell& cell) { return {cell.step, cell.accent}; }

Pattern plaster(float u, float v, int detail) {
    if (detail == 0) return {};
    const float wear = value_noise(0.42F * u + 1.7F, 0.48F * v + 3.1F) +
                       (value_noise(1.6F * u, 1.8F * v) - 0.5F) * 0.16F;
    const float threshold = detail == 2 ? 0.67F : 0.78F;
    if (wear > threshold) return {brick_cell(u, v, detail, 2.1F, 1.35F, 0.16F, 0.11F).step - 1, true};
    if (detail == 2 && wear > threshold - 0.035F) return {-1, false}; // a dark rim around the bare patches
    const int stain = num::to_i32(std::round((value_noise(1.4F * u + 3.0F, 1.4F * v) - 0.5F) * 2.0F));
    const bool speck = hash2(std::floor(11.0F * u), std::floor(11.0F * v)) > 0.94F;
    return {stain - speck, false};
}

Pattern brick(float u, float v, int detail) { return from_brick(brick_cell(u, v, detail, 3.4F, 1.7F, 0.22F, 0.13F)); }
Pattern stone(float u, float v, int detail) { return from_brick(brick_cell(u, v, detail, 1.7F, 1.15F, 0.14F, 0.09F)); }
Pattern tile(float u, float v, int detail) { return from_brick(brick_cell(u, v, detail, 3.0F, 2.2F, 0.24F, 0.1F)); }

Pattern planks(float u, float v, int detail) {
    const float across = 2.6F * u;
    const float board = std::floor(across);
    const bool dark = detail > 0 && hash2(board, std::floor(2.0F * v)) > 0.93F;
    const bool accent = detail > 0 && hash2(board + 5.0F, 11.0F) > 0.58F;
    if (across - board < 0.16F || dark) return {-1, accent};
    return {hash2(board, 7.0F) > 0.66F ? 1 : 0, accent};
}

Pattern metal(float u, float, int) {
    const float across = 3.0F * u;
    return {std::abs(across - std::trunc(across)) < 0.2F ? 1 : 0, false}; // a bright seam every third of a unit
}

Pattern thatch(float u, float v, int) {
    const float row = 2.2F * v;
    const float straw = hash2(std::floor(9.0F * u), std::floor(row));
    return {(straw > 0.68F) - (straw < 0.3F) - (row - std::trunc(row) < 0.18F), false};
}

Pattern marble(float u, float v, int) {
    const float cloud = value_noise(0.9F * u, 0.9F * v);
    if (std::abs(std::sin((1.3F * u + 0.8F * v + 4.0F * cloud) * 3.0F)) < 0.08F) return {-1, true}; // a vein
    return {value_noise(2.0F * u, 2.0F * v) > 0.62F ? 1 : 0, false};
}

constexpr Pattern (*PATTERNS[])(float u, float v, int detail) = {plaster, brick, stone, planks,
                                                                 tile,    metal, thatch, marble};

} // namespace

float hash2(float x, float y) {
    if (x >= 0.0F && x < float{FRAME_WIDTH} && y >= 0.0F && y < float{FRAME_HEIGHT}) {
        const int xi = static_cast<int>(x);
        const int yi = static_cast<int>(y);
        if (static_cast<float>(xi) == x && static_cast<float>(yi) == y) return hash_pixel(xi, yi);
    }
    return computed_hash(x, y);
}

float hash_pixel(int x, int y) { return pixel_hashes()[y * FRAME_WIDTH + x]; }

float value_noise(float x, float y) { return NoiseLine(x).at(y); }

NoiseLine::NoiseLine(float x) : column_(std::floor(x)) {
    const float fraction = x - column_;
    weight_ = fraction * fraction * (3.0F - 2.0F * fraction);
}

void NoiseLine::move_to(float row) {
    near_ = row == row_ + 1.0F ? far_ : blend(row);
    far_ = blend(row + 1.0F);
    row_ = row;
}

float NoiseLine::blend(float row) const {
    const float left = corner_hash(column_, row);
    const float right = corner_hash(column_ + 1.0F, row);
    return left + weight_ * (right - left);
}

int detail_level() {
    const uint8_t weathering = RENDER_SETTINGS.weathering_pct;
    return weathering < 16 ? 0 : weathering < 56 ? 1 : 2;
}

BrickCell brick_cell(float u, float v, int detail, float rows, float bricks, float row_mortar, float joint_mortar) {
    const float along_v = v * rows;
    const float row = std::floor(along_v);
    const float in_row = along_v - row;
    const bool odd = (num::to_i32(row) & 1) != 0;
    const float along_u = odd ? u * bricks + 0.5F : u * bricks;
    const float brick = std::floor(along_u);
    const float in_brick = along_u - brick;
    if (in_row < row_mortar || in_brick < joint_mortar) return {-1, false};
    if (detail == 0) return {0, false};
    const float tone = hash2(brick, row);
    const bool accent = hash2(brick + 19.0F, 1.7F * row + 3.0F) > 0.56F;
    const int step = tone > 0.74F ? 1 : tone < 0.22F ? -1 : 0;
    const bool lit_lip = detail == 2 && in_row > 0.86F && in_brick > 1.5F * joint_mortar;
    return {step + lit_lip, accent};
}

uint32_t material_pattern(MaterialKind kind, const Ramp& ramp, const Ramp& accent_ramp, int base, float u, float v) {
    const Pattern pattern = PATTERNS[static_cast<size_t>(kind)](u, v, detail_level());
    return shade_of(pattern.accent ? accent_ramp : ramp, base + pattern.step);
}

} // namespace math

// What is bright or shines by itself spreads into its surroundings. The full lighting level works with floats on three
// scales, the others with 16-bit numbers on two.
#include "engine/pixel_core/planes.h"
#include "engine/pixel_core/stages.h"
#include "engine/render/render_settings.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace pixel_core {
namespace {

constexpr int HALF_WIDTH = FRAME_WIDTH / 2;
constexpr int HALF_HEIGHT = FRAME_HEIGHT / 2;
constexpr int HALF = HALF_WIDTH * HALF_HEIGHT;
constexpr int QUARTER_WIDTH = FRAME_WIDTH / 4;
constexpr int QUARTER_HEIGHT = FRAME_HEIGHT / 4;
constexpr int QUARTER = QUARTER_WIDTH * QUARTER_HEIGHT;
constexpr int EIGHTH_WIDTH = FRAME_WIDTH / 8;
constexpr int EIGHTH_HEIGHT = FRAME_HEIGHT / 8;
constexpr int EIGHTH = EIGHTH_WIDTH * EIGHTH_HEIGHT;
static_assert(HALF + 2 * QUARTER + 2 * EIGHTH <= BLOOM_SCRATCH);
static_assert(2 * 3 * (HALF + QUARTER) <= BLOOM_SCRATCH16);

// How much of its light a cell gives away; 0 for most. The comparisons are such that a NaN counts as a limit.
float glow(const PixelCore& core, const GPixel& pixel, LightColour lit) {
    const float luma = 0.2126F * lit.r + 0.7152F * lit.g + 0.0722F * lit.b;
    float bright = luma - core.bloom_threshold;
    if (!(bright > 0)) {
        if (pixel.emission == 0) return 0;
        bright = 0;
    }
    float share = static_cast<float>(pixel.emission) * (1.0F / 255.0F) * 0.52F + bright * 0.72F;
    if (!(share < 1.45F)) share = 1.45F;
    if (pixel.layer == 255) share *= 0.08F;
    return share > 0.001F ? share : 0.0F;
}

LightColour lit_at(const PixelCore& core, size_t cell) {
    return {core.lit_r[cell], core.lit_g[cell], core.lit_b[cell]};
}

LightColour capped(LightColour lit) {
    const auto cap = [](float value) { return value < 2.0F ? value : 2.0F; };
    return {cap(lit.r), cap(lit.g), cap(lit.b)};
}

// --- Full ---

void take_glow(const PixelCore& core, float* r, float* g, float* b) {
    for (int y = 0; y < HALF_HEIGHT; ++y) {
        for (int x = 0; x < HALF_WIDTH; ++x) {
            LightColour sum;
            for (const int corner : {0, 1, FRAME_WIDTH, FRAME_WIDTH + 1}) {
                const auto pixel = static_cast<size_t>(2 * y * FRAME_WIDTH + 2 * x + corner);
                const LightColour lit = lit_at(core, pixel);
                const float share = glow(core, core.gbuf[pixel], lit);
                if (share > 0) sum += capped(lit) * share;
            }
            *r++ = 0.25F * sum.r;
            *g++ = 0.25F * sum.g;
            *b++ = 0.25F * sum.b;
        }
    }
}

// The plane at half its size.
void reduce(const float* from, int width, int height, float* to) {
    for (int y = 0; y + 1 < height; y += 2) {
        const float* row = from + y * width;
        for (int x = 0; x + 1 < width; x += 2) {
            *to++ = (row[x] + row[x + 1] + row[x + width] + row[x + width + 1]) * 0.25F;
        }
    }
}

void spread(float* plane, float* scratch, float far_share) {
    float* quarter = scratch + HALF;
    float* quarter_scratch = quarter + QUARTER;
    float* eighth = quarter_scratch + QUARTER;
    blur(plane, scratch, HALF_WIDTH, HALF_HEIGHT, 1);
    reduce(plane, HALF_WIDTH, HALF_HEIGHT, quarter);
    blur(quarter, quarter_scratch, QUARTER_WIDTH, QUARTER_HEIGHT, 2);
    if (far_share > 0.01F) {
        reduce(quarter, QUARTER_WIDTH, QUARTER_HEIGHT, eighth);
        blur(eighth, eighth + EIGHTH, EIGHTH_WIDTH, EIGHTH_HEIGHT, 3);
        for (int i = 0; i < QUARTER; ++i) {
            const int x = i % QUARTER_WIDTH;
            const int y = i / QUARTER_WIDTH;
            quarter[i] += far_share * eighth[(y >> 1) * EIGHTH_WIDTH + (x >> 1)];
        }
    }
    for (int y = 0; y < HALF_HEIGHT; ++y) {
        for (int x = 0; x < HALF_WIDTH; ++x) {
            float& value = plane[y * HALF_WIDTH + x];
            value = 0.62F * value + 0.55F * quarter[(y >> 1) * QUARTER_WIDTH + (x >> 1)];
        }
    }
}

void bloom_full(PixelCore& core) {
    take_glow(core, core.bloom_r.data(), core.bloom_g.data(), core.bloom_b.data());
    for (auto* plane : {&core.bloom_r, &core.bloom_g, &core.bloom_b}) {
        spread(plane->data(), core.bloom_scratch.data(), core.bloom_spread);
    }
}

// --- Normal and simple: 4096 is 1.0 ---

using Fixed = uint16_t;
constexpr float ONE = 4096.0F;

using Lanes16 = Fixed __attribute__((vector_size(16)));
constexpr int LANES = 8;

Lanes16 load(const Fixed* from) {
    Lanes16 values;
    std::memcpy(&values, from, sizeof values);
    return values;
}

// Every value of a stretch becomes the rounded mean of those `stride` apart around it.
template <int RADIUS>
void average(const Fixed* from, Fixed* to, int count, int stride) {
    constexpr Fixed ROUNDING = RADIUS;
    constexpr Fixed VALUES = 2 * RADIUS + 1;
    for (int start = 0; start < count; start += LANES) {
        const int i = std::min(start, count - LANES);
        Lanes16 sum = load(from + i - RADIUS * stride) + ROUNDING;
        for (int k = 1 - RADIUS; k <= RADIUS; ++k) sum += load(from + i + k * stride);
        sum /= VALUES;
        std::memcpy(to + i, &sum, sizeof sum);
    }
}

// The same for one value of a line of them, whose ends are repeated.
template <int RADIUS>
void average_at(const Fixed* line, Fixed* to, int at, int length, int stride) {
    uint32_t sum = RADIUS;
    for (int k = at - RADIUS; k <= at + RADIUS; ++k) sum += line[num::clamp(k, 0, length - 1) * stride];
    to[at * stride] = static_cast<Fixed>(sum / (2 * RADIUS + 1));
}

template <int RADIUS>
void blur16(Fixed* plane, Fixed* scratch, int width, int height) {
    // Rows run into each other at first; their ends are put right afterwards.
    average<RADIUS>(plane + RADIUS, scratch + RADIUS, width * height - 2 * RADIUS, 1);
    for (int y = 0; y < height; ++y) {
        for (int i = 0; i < RADIUS; ++i) {
            average_at<RADIUS>(plane + y * width, scratch + y * width, i, width, 1);
            average_at<RADIUS>(plane + y * width, scratch + y * width, width - 1 - i, width, 1);
        }
    }
    average<RADIUS>(scratch + RADIUS * width, plane + RADIUS * width, (height - 2 * RADIUS) * width, width);
    for (int x = 0; x < width; ++x) {
        for (int i = 0; i < RADIUS; ++i) {
            average_at<RADIUS>(scratch + x, plane + x, i, height, width);
            average_at<RADIUS>(scratch + x, plane + x, height - 1 - i, height, width);
        }
    }
}

void reduce16(const Fixed* from, Fixed* to) {
    for (int y = 0; y < QUARTER_HEIGHT; ++y, from += 2 * HALF_WIDTH) {
        for (int x = 0; x < QUARTER_WIDTH; ++x) {
            const Fixed* cell = from + 2 * x;
            *to++ = static_cast<Fixed>((cell[0] + cell[1] + cell[HALF_WIDTH] + cell[HALF_WIDTH + 1] + 2) >> 2);
        }
    }
}

// Whether a cell's first pixel, which stands for all of them, is the only one that shines. A spark would give four
// times its light there, and none a pixel further.
bool is_spark(const PixelCore& core, int x, int y, int side) {
    if (core.gbuf.at(x, y).emission == 0) return false;
    int shining = 0;
    for (int row = y; row < y + side; ++row) {
        for (int column = x; column < x + side; ++column) shining += core.gbuf.at(column, row).emission != 0;
    }
    return shining == 1;
}

// The first row's glow of cells that are 2^shift pixels wide, into three planes of `plane_size`.
void take_glow16(const PixelCore& core, int shift, int row, Fixed* out, int plane_size) {
    const int width = FRAME_WIDTH >> shift;
    for (int x = 0; x < width; ++x) {
        const int cell = row * width + x;
        const LightColour lit = lit_at(core, static_cast<size_t>(cell));
        const float share = glow(core, core.gbuf.at(x << shift, row << shift), lit);
        LightColour given;
        if (share > 0 && !is_spark(core, x << shift, row << shift, 1 << shift)) given = capped(lit) * (share * ONE);
        out[cell] = num::to<Fixed>(given.r + 0.5F);
        out[cell + plane_size] = num::to<Fixed>(given.g + 0.5F);
        out[cell + 2 * plane_size] = num::to<Fixed>(given.b + 0.5F);
    }
}

// Green on the other core while this one does red; then blue.
void share_channels(FunctionRef<void(int channel)> blur_channel) {
    share_work([&] { blur_channel(0); }, [&] { blur_channel(1); });
    blur_channel(2);
}

float mixed(uint32_t sharp, uint32_t soft) {
    constexpr float UNIT = 1.0F / (1024.0F * ONE);
    return static_cast<float>(635 * sharp + 563 * soft) * UNIT;
}

std::array<float*, 3> results(PixelCore& core) {
    return {core.bloom_r.data(), core.bloom_g.data(), core.bloom_b.data()};
}

void bloom_normal(PixelCore& core) {
    Fixed* half = core.bloom_scratch16.data();
    Fixed* half_scratch = half + 3 * HALF;
    Fixed* quarter = half_scratch + 3 * HALF;
    Fixed* quarter_scratch = quarter + 3 * QUARTER;
    share_rows(1, [&](int first, int last) {
        for (int y = first; y < last; ++y) take_glow16(core, 1, y, half, HALF);
    });
    share_channels([&](int channel) {
        blur16<1>(half + channel * HALF, half_scratch + channel * HALF, HALF_WIDTH, HALF_HEIGHT);
        reduce16(half + channel * HALF, quarter + channel * QUARTER);
        blur16<2>(quarter + channel * QUARTER, quarter_scratch + channel * QUARTER, QUARTER_WIDTH, QUARTER_HEIGHT);
    });
    share_rows(1, [&](int first, int last) {
        for (int channel = 0; channel < 3; ++channel) {
            float* out = results(core)[static_cast<size_t>(channel)];
            for (int y = first; y < last; ++y) {
                const Fixed* sharp = half + channel * HALF + y * HALF_WIDTH;
                const Fixed* soft = quarter + channel * QUARTER + (y >> 1) * QUARTER_WIDTH;
                for (int x = 0; x < HALF_WIDTH; ++x) out[y * HALF_WIDTH + x] = mixed(sharp[x], soft[x >> 1]);
            }
        }
    });
}

void bloom_simple(PixelCore& core) {
    Fixed* sharp = core.bloom_scratch16.data();
    Fixed* soft = sharp + 3 * QUARTER;
    Fixed* scratch = soft + 3 * QUARTER;
    for (int y = 0; y < QUARTER_HEIGHT; ++y) take_glow16(core, 2, y, sharp, QUARTER);
    std::copy_n(sharp, 3 * QUARTER, soft);
    share_channels([&](int channel) {
        blur16<2>(soft + channel * QUARTER, scratch + channel * QUARTER, QUARTER_WIDTH, QUARTER_HEIGHT);
    });
    share_rows(1, [&](int first, int last) {
        for (int channel = 0; channel < 3; ++channel) {
            float* out = results(core)[static_cast<size_t>(channel)];
            for (int y = first; y < last; ++y) {
                const int row = channel * QUARTER + (y >> 1) * QUARTER_WIDTH;
                for (int x = 0; x < HALF_WIDTH; ++x) {
                    out[y * HALF_WIDTH + x] = mixed(sharp[row + (x >> 1)], soft[row + (x >> 1)]);
                }
            }
        }
    });
}

} // namespace
} // namespace pixel_core

void PixelCore::bloom() {
    if (bloom_strength <= 0.001F || RENDER_SETTINGS.glow == 0) return;
    switch (pixel_core::LightLevel{static_cast<uint8_t>(RENDER_SETTINGS.lighting & 3)}) {
    case pixel_core::LightLevel::Full: return pixel_core::bloom_full(*this);
    case pixel_core::LightLevel::Normal: return pixel_core::bloom_normal(*this);
    case pixel_core::LightLevel::Simple: return pixel_core::bloom_simple(*this);
    case pixel_core::LightLevel::Off: return;
    }
}

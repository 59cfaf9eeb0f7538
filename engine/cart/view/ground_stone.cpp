// Rough stone, paving and paths.
#include "engine/cart/view/ground_tools.h"
#include "engine/render/ramps.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>

namespace cart_render {

using math::value_noise;

// --- Rough stone ---

namespace {

// Every cell of the ground has one stone somewhere in it.
struct Stone {
    float x = 0; // of its middle, from the corner of the cell that is looked at
    float y = 0;
    float value = 0; // 0 to 1
};
using Stones = std::array<Stone, 9>; // of a cell and its neighbours

constexpr int STONE_PERIOD = 256; // in cells

Stones stones_around(int column, int row) {
    const auto random = [](int x, int y) { return math::hash_pixel(x & (STONE_PERIOD - 1), y & (STONE_PERIOD - 1)); };
    Stones stones;
    for (int i = 0; i < 9; ++i) {
        const int dx = i % 3 - 1;
        const int dy = i / 3 - 1;
        const int x = column + dx;
        const int y = row + dy;
        stones[static_cast<size_t>(i)] = {static_cast<float>(dx) + 0.12F + 0.76F * random(x, y),
                                          static_cast<float>(dy) + 0.12F + 0.76F * random(x + 71, y + 29),
                                          random(x + 137, y + 83)};
    }
    return stones;
}

// Neighbouring pixels mostly lie in the same cell: each thread keeps the latest ones.
const Stones& cached_stones(int column, int row) {
    struct Entry {
        int key = -1;
        Stones stones{};
    };
    thread_local constinit std::array<Entry, 16> cache;
    const int key = row * STONE_PERIOD + column;
    Entry& entry = cache[static_cast<size_t>((row & 3) << 2 | (column & 3))];
    if (entry.key != key) entry = {key, stones_around(column, row)};
    return entry.stones;
}

struct CellNoise {
    float nearest = 0; // distance to the nearest stone's middle, in cells
    float gap = 0;     // how much farther the second nearest is
    float value = 0;   // of the nearest stone
    float offset = 0;  // along y from its middle
};

// `size` is that of a cell.
CellNoise cell_noise(float x, float y, float size) {
    const float column = num::floor(x / size);
    const float row = num::floor(y / size);
    const float in_x = x / size - column;
    const float in_y = y / size - row;
    float nearest = ENDLESS; // squared
    float second = ENDLESS;
    CellNoise noise;
    for (const Stone& stone : cached_stones(num::to_i32(column) & (STONE_PERIOD - 1),
                                            num::to_i32(row) & (STONE_PERIOD - 1))) {
        const float dx = in_x - stone.x;
        const float dy = in_y - stone.y;
        const float distance = dx * dx + dy * dy * (1.18F * 1.18F);
        if (distance < nearest) {
            second = nearest;
            nearest = distance;
            noise.value = stone.value;
            noise.offset = dy;
        } else if (distance < second) {
            second = distance;
        }
    }
    noise.nearest = std::sqrt(nearest);
    noise.gap = std::sqrt(second) - noise.nearest;
    return noise;
}

int stone_shade(const CellNoise& cell, bool near_middle, float x, float y) {
    if (math::detail_level() > 0) {
        if (cell.gap < 0.085F) return 1; // the seam
        if (cell.offset < -0.1F && near_middle) return 4; // the lit top
        if (cell.value > 0.68F) return 3;
        if (cell.value < 0.24F) return 2;
    }
    return value_noise(0.35F * x + 2.0F, 0.35F * y + 4.0F) > 0.62F ? 3 : 2;
}

} // namespace

uint32_t pebble_shade(uint32_t colour, float x, float y) {
    const CellNoise small = cell_noise(x, y, 2.35F);
    const CellNoise large = cell_noise(x, y, 4.6F);
    const CellNoise& cell = small.nearest < 0.4F ? small : large;
    const auto cooler = [](uint32_t channel, float factor, float more) {
        return uint32_t{num::to_u8(static_cast<float>(channel) * factor + more)};
    };
    const uint32_t stone = cell.value > 0.55F ? colour::rgb(cooler(colour::red(colour), 0.88F, 0),
                                                            cooler(colour::green(colour), 0.9F, 0),
                                                            cooler(colour::blue(colour), 0.98F, 8))
                                              : colour;
    const bool near_middle = small.nearest < 0.36F || large.nearest < 0.34F;
    return shade_of(cached_shade_ramp(stone), stone_shade(cell, near_middle, x, y));
}

// --- Paving and paths ---

float distance_to(const GroundRibbon& ribbon, const GroundPoint& p) {
    float nearest = ENDLESS; // squared
    for (const auto& [from, to] : ribbon.legs) {
        const Vec2 run = to - from;
        const Vec2 way = Vec2{p.x, p.y} - from;
        const float squared = run.x * run.x + run.y * run.y;
        const float t = squared > 0 ? num::clamp((way.x * run.x + way.y * run.y) / squared, 0.0F, 1.0F) : 0.0F;
        const Vec2 rest = way - run * t;
        nearest = std::fmin(nearest, rest.x * rest.x + rest.y * rest.y);
    }
    return std::sqrt(nearest);
}

namespace {

using Paving = uint32_t (*)(const GroundPoint& p, const Ramp& ramp, float dither);

// Never the darkest shade.
uint32_t paved_shade(const Ramp& ramp, float shade) { return shade_at(ramp, std::fmax(shade, 1.0F)); }

uint32_t setts(const GroundPoint& p, const Ramp& ramp, float dither) {
    const Block block = block_at({0.72F, 0.72F, 0.5F, 0.11F, 0.11F}, p.x, p.y);
    if (block.joint) return ramp[1];
    return paved_shade(ramp, tone((block.random() - 0.5F) * 0.45F + 0.52F + 0.35F * dither));
}

uint32_t slabs(const GroundPoint& p, const Ramp& ramp, float dither) {
    const Block block = block_at({1.25F, 1.25F, 0.45F, 0.06F, 0.06F}, p.x, p.y);
    if (block.joint) return ramp[1];
    const float cloud = (value_noise(p.x, p.y) - 0.5F) * 0.2F;
    return paved_shade(ramp, tone((block.random() - 0.5F) * 0.35F + 0.55F + cloud + 0.3F * dither));
}

uint32_t earth(const GroundPoint& p, const Ramp& ramp, float dither) {
    const float cloud = (value_noise(0.85F * p.x, 0.85F * p.y) - 0.5F) * 0.42F;
    return paved_shade(ramp, tone(cloud + 0.5F + (p.random - 0.5F) * 0.25F + 0.25F * dither));
}

uint32_t gravel(const GroundPoint& p, const Ramp& ramp, float) {
    const float cloud = (value_noise(1.6F * p.x, 1.6F * p.y) - 0.5F) * 0.35F;
    return paved_shade(ramp, tone(cloud + 0.48F + (p.random - 0.5F) * 0.45F));
}

uint32_t boardwalk(const GroundPoint& p, const Ramp& ramp, float dither) {
    const float b = p.y / 0.65F;
    const float row = num::floor(b);
    if (b - row < 0.08F) return ramp[0];
    return paved_shade(ramp, tone((board_random(row, p.x, 2.2F) - 0.5F) * 0.38F + 0.52F) + 0.3F * dither);
}

constexpr Paving PAVINGS[] = {setts, slabs, earth, gravel, boardwalk};

uint32_t shade_by_kind(uint8_t kind, const Ramp& ramp, const GroundPoint& p) {
    return PAVINGS[std::min<size_t>(kind, std::size(PAVINGS) - 1)](p, ramp, dither(p, 0.4F));
}

// A border in two alternating shades.
uint32_t dashes(const Ramp& ramp, const GroundPoint& p, float density) {
    return ramp[is_odd(num::floor((p.x + p.y) * density)) ? 2 : 1];
}

// 0 outside.
uint32_t slab_colour(const PavedSlab& slab, const GroundPoint& p) {
    const float inside = std::fmin(slab.half_x - std::fabs(p.x - slab.x), slab.half_y - std::fabs(p.y - slab.y));
    const bool covers = inside >= 0 || (inside >= -0.15F && p.random <= (inside + 0.15F) / 0.15F);
    if (!covers) return 0;
    const Ramp ramp = cached_shade_ramp(colour::rgb(slab.color));
    if (inside < 0.22F && (slab.flag & 1) != 0) return dashes(ramp, p, 2);
    return shade_by_kind(slab.kind, ramp, p);
}

uint32_t path_colour(const GroundRibbon& path, const GroundPoint& p, float wobble) {
    const float distance = distance_to(path, p) + wobble;
    if (!(path.half_width >= distance)) return 0;
    const Ramp ramp = cached_shade_ramp(path.colour);
    if (distance > path.half_width - 0.18F && path.border) return dashes(ramp, p, 2.4F);
    return shade_by_kind(path.surface, ramp, p);
}

} // namespace

uint32_t laid_colour(const TileObjects& objects, const GroundPoint& p) {
    if (!objects.paths.empty()) {
        const float wobble = (value_noise(1.1F * p.x, 1.1F * p.y) - 0.5F) * 0.24F;
        for (const GroundRibbon& path : objects.paths | std::views::reverse) {
            if (const uint32_t colour = path_colour(path, p, wobble)) return colour;
        }
    }
    for (const PavedSlab& slab : objects.slabs | std::views::reverse) {
        if (const uint32_t colour = slab_colour(slab, p)) return colour;
    }
    return 0;
}

} // namespace cart_render

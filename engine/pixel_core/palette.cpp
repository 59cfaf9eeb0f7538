#include "engine/pixel_core/palette.h"

#include "engine/base/core_worker.h"
#include "engine/base/number.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <cmath>

namespace pixel_core {
namespace {

constexpr size_t MAX_COLOURS = 256;
constexpr size_t LEVELS = 32; // of each channel of the table's cells

OkLab operator-(OkLab a, OkLab b) { return {a.lightness - b.lightness, a.a - b.a, a.b - b.b}; }
OkLab along(OkLab from, OkLab way, float part) {
    return {from.lightness + way.lightness * part, from.a + way.a * part, from.b + way.b * part};
}
float dot(OkLab a, OkLab b) { return a.lightness * b.lightness + a.a * b.a + a.b * b.b; }

OkLab linear_to_oklab(float r, float g, float b) {
    const auto root = [](float value) { return std::cbrt(std::fmax(value, 0.0F)); };
    const float l = root(0.4122214708F * r + 0.5363325363F * g + 0.0514459929F * b);
    const float m = root(0.2119034982F * r + 0.6806995451F * g + 0.1073969566F * b);
    const float s = root(0.0883024619F * r + 0.2817188376F * g + 0.6299787005F * b);
    return {0.2104542553F * l + 0.7936177850F * m - 0.0040720468F * s,
            1.9779984951F * l - 2.4285922050F * m + 0.4505937099F * s,
            0.0259040371F * l + 0.7827717662F * m - 0.8086757660F * s};
}

uint32_t to_byte(float linear) { return num::to_u8(linear_to_srgb(num::clamp(linear, 0.0F, 1.0F)) * 255.0F + 0.5F); }

// For each colour the others that are near enough to be mixed with it without looking grainy. Hue counts more here.
std::vector<std::vector<uint8_t>> find_neighbours(std::span<const OkLab> colours) {
    constexpr float HUE_WEIGHT = 3.5F;
    constexpr float REACH = 0.0784F;
    std::vector<std::vector<uint8_t>> neighbours(colours.size());
    for (size_t i = 0; i < colours.size(); ++i) {
        for (size_t j = 0; j < colours.size(); ++j) {
            OkLab way = colours[i] - colours[j];
            way.a *= HUE_WEIGHT;
            way.b *= HUE_WEIGHT;
            if (j != i && dot(way, way) <= REACH) neighbours[i].push_back(static_cast<uint8_t>(j));
        }
    }
    return neighbours;
}

// A palette from dark to light: a search can end where the lightness alone is too far off.
struct SortedColour {
    OkLab colour;
    size_t index = 0; // in the palette
};

std::vector<SortedColour> sorted_by_lightness(std::span<const OkLab> palette) {
    std::vector<SortedColour> sorted;
    for (size_t i = 0; i < palette.size(); ++i) sorted.push_back({palette[i], i});
    std::ranges::stable_sort(sorted, {}, [](const SortedColour& entry) { return entry.colour.lightness; });
    return sorted;
}

// The place among the sorted colours; of those that are equally near, the first of the palette. The search goes out
// from a guess: a good one saves most of the work.
size_t find_nearest(OkLab colour, std::span<const SortedColour> sorted, size_t guess) {
    const OkLab to_guess = colour - sorted[guess].colour;
    float nearest = dot(to_guess, to_guess);
    size_t best = guess;
    const auto try_entry = [&](size_t i) {
        const OkLab way = colour - sorted[i].colour;
        if (way.lightness * way.lightness > nearest) return false; // and so is all that lies beyond
        const float distance = dot(way, way);
        if (distance < nearest || (distance == nearest && sorted[i].index < sorted[best].index)) {
            nearest = distance;
            best = i;
        }
        return true;
    };
    for (size_t i = guess; i > 0 && try_entry(i - 1); --i) {}
    for (size_t i = guess + 1; i < sorted.size() && try_entry(i); ++i) {}
    return best;
}

// The nearest colour, and the neighbour of it for which the colour lies best between the two.
PaletteMatch match(OkLab colour, std::span<const OkLab> palette, std::span<const std::vector<uint8_t>> neighbours,
                   size_t nearest) {
    const OkLab from = palette[nearest];
    float best_distance = dot(colour - from, colour - from);
    float best_part = 0;
    size_t second = nearest;
    for (const uint8_t neighbour : neighbours[nearest]) {
        const OkLab way = palette[neighbour] - from;
        const float length = dot(way, way);
        if (length < 0.000001F) continue; // the same colour again
        const float part = num::clamp(dot(colour - from, way) / length, 0.0F, 0.5F);
        if (part <= 0.08F) continue;
        const OkLab miss = along(from, way, part) - colour;
        const float distance = dot(miss, miss);
        if (distance < best_distance) {
            best_distance = distance;
            best_part = part;
            second = neighbour;
        }
    }
    const float mix = std::min(2.0F * best_part, 1.0F) * 255.0F + 0.5F;
    return {static_cast<uint8_t>(nearest), static_cast<uint8_t>(second), num::to_u8(mix), 0};
}

// The nearest entry of a list for a position from 0 to 1.
OkLab pick(std::span<const uint32_t> colours, float position) {
    const size_t last = colours.size() - 1;
    const auto index = static_cast<size_t>(num::round_to_i32(position * static_cast<float>(last)));
    return srgb_to_oklab(colours[std::min(index, last)]);
}

} // namespace

float srgb_to_linear(float value) {
    return value <= 0.04045F ? value / 12.92F : std::pow((value + 0.055F) / 1.055F, 2.4F);
}

float linear_to_srgb(float value) {
    return value <= 0.0031308F ? 12.92F * value : 1.055F * std::pow(value, 1.0F / 2.4F) - 0.055F;
}

OkLab srgb_to_oklab(uint32_t colour) {
    const auto linear = [](uint32_t byte) { return srgb_to_linear(static_cast<float>(byte & 0xFF) * (1.0F / 255.0F)); };
    return linear_to_oklab(linear(colour >> 16), linear(colour >> 8), linear(colour));
}

uint32_t oklab_to_srgb(OkLab colour) {
    const auto cube = [](float value) { return value * value * value; };
    const float l = cube(colour.lightness + 0.3963377774F * colour.a + 0.2158037573F * colour.b);
    const float m = cube(colour.lightness - 0.1055613458F * colour.a - 0.0638541728F * colour.b);
    const float s = cube(colour.lightness - 0.0894841775F * colour.a - 1.2914855480F * colour.b);
    const uint32_t r = to_byte(4.0767416621F * l - 3.3077115913F * m + 0.2309699292F * s);
    const uint32_t g = to_byte(-1.2684380046F * l + 2.6097574011F * m - 0.3413193965F * s);
    const uint32_t b = to_byte(-0.0041960863F * l - 0.7034186147F * m + 1.7076147010F * s);
    return r << 16 | g << 8 | b;
}

std::vector<uint32_t> oklab_ramp(std::span<const uint32_t> keys, uint32_t count) {
    std::vector<uint32_t> ramp(count);
    const auto last_key = static_cast<float>(keys.size() - 1);
    for (uint32_t i = 0; i < count; ++i) {
        const float position = static_cast<float>(i) / static_cast<float>(count - 1) * last_key;
        const size_t key = std::min<size_t>(num::to_u32(position), keys.size() - 2);
        const OkLab from = srgb_to_oklab(keys[key]);
        const OkLab way = srgb_to_oklab(keys[key + 1]) - from;
        ramp[i] = oklab_to_srgb(along(from, way, position - static_cast<float>(key)));
    }
    return ramp;
}

std::vector<uint32_t> blend_palettes(std::span<const uint32_t> a, std::span<const uint32_t> b, float mix,
                                     uint32_t count) {
    if (a.empty() || b.empty()) return {};
    std::vector<uint32_t> blend(count);
    for (uint32_t i = 0; i < count; ++i) {
        const float position = static_cast<float>(i) / static_cast<float>(count - 1);
        const OkLab from = pick(a, position);
        blend[i] = oklab_to_srgb(along(from, pick(b, position) - from, num::clamp(mix, 0.0F, 1.0F)));
    }
    return blend;
}

std::vector<uint32_t> merge_palette(std::span<const std::vector<uint32_t>> lists, std::span<const uint32_t> extras) {
    std::vector<uint32_t> merged;
    const auto add = [&](std::span<const uint32_t> colours) {
        for (uint32_t colour : colours) {
            colour &= 0xFFFFFF;
            if (merged.size() < MAX_COLOURS && std::ranges::find(merged, colour) == merged.end()) {
                merged.push_back(colour);
            }
        }
    };
    for (const auto& list : lists) add(list);
    add(extras);
    if (merged.empty()) merged = {0x000000, 0xFFFFFF};
    return merged;
}

} // namespace pixel_core

CorePalette CorePalette::build(std::span<const uint32_t> colours) {
    using namespace pixel_core;
    constexpr uint32_t FALLBACK[] = {0x101218, 0xF4EEE4};
    if (colours.empty()) colours = FALLBACK;
    CorePalette palette;
    std::vector<OkLab> labs;
    for (const uint32_t colour : colours.first(std::min(colours.size(), MAX_COLOURS))) {
        palette.rgb_colors.push_back(colour & 0xFFFFFF);
        palette.canvas_colors.push_back(colour::swap_red_blue(colour | colour::OPAQUE));
        labs.push_back(srgb_to_oklab(colour));
    }

    std::array<float, LEVELS> linear;
    for (uint32_t level = 0; level < LEVELS; ++level) {
        linear[level] = srgb_to_linear(static_cast<float>((level * 255 + 15) / 31) * (1.0F / 255.0F));
    }
    const auto neighbours = find_neighbours(labs);
    palette.nearest_table.resize(LEVELS * LEVELS * LEVELS);
    const std::vector<SortedColour> sorted = sorted_by_lightness(labs);
    const auto fill = [&](size_t first_red, size_t last_red) {
        PaletteMatch* cell = &palette.nearest_table[first_red * LEVELS * LEVELS];
        size_t nearest = 0; // the next cell's is much the same
        for (size_t r = first_red; r < last_red; ++r) {
            for (const float g : linear) {
                for (const float b : linear) {
                    const OkLab colour = linear_to_oklab(linear[r], g, b);
                    nearest = find_nearest(colour, sorted, nearest);
                    *cell++ = match(colour, labs, neighbours, sorted[nearest].index);
                }
            }
        }
    };
    share_work([&] { fill(0, LEVELS / 2); }, [&] { fill(LEVELS / 2, LEVELS); });
    return palette;
}

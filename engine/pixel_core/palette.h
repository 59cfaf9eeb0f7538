// The fixed palette that every lit 2-D frame ends in, and the tools that make palettes. Colours are 0xRRGGBB here.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// What stands for the colours of one cell: `nearest`, or now and then `second`. `mix` is the share of `second`: 0 is
// none, 255 is half.
struct PaletteMatch {
    uint8_t nearest = 0;
    uint8_t second = 0;
    uint8_t mix = 0;
    uint8_t unused = 0;

    bool operator==(const PaletteMatch&) const = default;
};

struct CorePalette {
    std::vector<uint32_t> canvas_colors;     // opaque, red in the lowest byte
    std::vector<uint32_t> rgb_colors;        // the same colours as 0xRRGGBB
    std::vector<PaletteMatch> nearest_table; // by red * 1024 + green * 32 + blue, each from 0 to 31

    // Takes the first 256 colours. This is slow: do it when a game starts, not in a frame. It shares its work.
    static CorePalette build(std::span<const uint32_t> colours);
};

namespace pixel_core {

// A colour by lightness and two axes of hue: equal distances look equally far apart.
struct OkLab {
    float lightness = 0;
    float a = 0;
    float b = 0;
};

float srgb_to_linear(float value);
float linear_to_srgb(float value);
OkLab srgb_to_oklab(uint32_t colour);
uint32_t oklab_to_srgb(OkLab colour);

// `count` colours, two at least, spread evenly from the first key to the last.
std::vector<uint32_t> oklab_ramp(std::span<const uint32_t> keys, uint32_t count);
// `count` colours on the way from list `a` (`mix` 0) to list `b` (`mix` 1).
std::vector<uint32_t> blend_palettes(std::span<const uint32_t> a, std::span<const uint32_t> b, float mix,
                                     uint32_t count);
// Every colour once, in the order of first sight, 256 at most.
std::vector<uint32_t> merge_palette(std::span<const std::vector<uint32_t>> lists, std::span<const uint32_t> extras);

} // namespace pixel_core

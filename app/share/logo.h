// The animated emblem: four variants of a loop of two seconds.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>
#include <span>
#include <vector>

// Cells of 64 x 64 pixels: a column for each of the 24 frames, a row for each of the 4 variants.
struct LogoSheet {
    uint32_t width = 1536;
    std::vector<uint32_t> pixels; // 0 is transparent
};

namespace logo {

inline constexpr uint32_t CELL = 64;
inline constexpr uint32_t FRAMES = 24;
inline constexpr uint32_t VARIANTS = 4;

// Unpacked on the first call; any thread may ask.
const LogoSheet& sheet();
// Scaled into a square of `size` pixels with its top left corner at (x, y), and clipped to the frame.
void draw(Canvas& canvas, uint32_t x, uint32_t y, float seconds, uint32_t size, uint32_t variant);

// --- The artwork (logo_data.cpp) ---

extern const std::span<const uint8_t> PACKED_SHEET;   // raw deflate; one byte for each pixel, 0 transparent
extern const std::span<const uint32_t> SHEET_COLOURS; // 256 of them, 0xRRGGBB

} // namespace logo

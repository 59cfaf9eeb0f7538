// What the PNG reader and the writers share.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>

namespace png {

inline constexpr std::string_view SIGNATURE = "\x89PNG\r\n\x1A\n";

enum class ColorType : uint8_t { Grey = 0, Truecolor = 2, Palette = 3, GreyAlpha = 4, TruecolorAlpha = 6 };

// How a row's bytes are foretold; the file holds the differences.
enum class Filter : uint8_t { None, Left, Up, Average, Paeth };

// The one of the bytes to the left, above, and above left that is nearest to left + above - corner.
constexpr uint8_t paeth(uint8_t left, uint8_t above, uint8_t corner) {
    const int off_left = std::abs(above - corner);
    const int off_above = std::abs(left - corner);
    const int off_corner = std::abs(left + above - 2 * corner);
    if (off_left <= off_above && off_left <= off_corner) return left;
    return off_above <= off_corner ? above : corner;
}

// A whole file with 8 bits for each channel; `stream` is the zlib stream of the filtered rows.
std::string write_file(uint32_t width, uint32_t height, ColorType type, std::string_view palette,
                       std::string_view stream);

} // namespace png

// Writes PNG pictures. Pixels are packed with red in the lowest byte, then green, blue and alpha; rows from the top.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace png {

// Without alpha; as a palette picture when there are at most 256 colours.
std::string encode(uint32_t width, uint32_t height, std::span<const uint32_t> pixels);
std::string encode_truecolor(uint32_t width, uint32_t height, std::span<const uint32_t> pixels, bool keep_alpha);

// One chunk of a PNG file; its type has four letters.
void write_chunk(std::string& out, std::string_view type, std::string_view data);

} // namespace png

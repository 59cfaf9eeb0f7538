// Reads PNG pictures with 8 bits a channel that are not interlaced.
#pragma once

#include "engine/base/result.h"

#include <cstdint>
#include <filesystem>
#include <string_view>
#include <vector>

struct DecodedImage {
    uint32_t width = 0;
    uint32_t height = 0;
    std::vector<uint8_t> pixels; // red, green, blue, alpha; rows from the top
};

namespace png {

Result<DecodedImage> decode(std::string_view file);

} // namespace png

namespace png_dec {

Result<DecodedImage> load_file(const std::filesystem::path& path);

} // namespace png_dec

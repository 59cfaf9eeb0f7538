// Animated GIF files that loop for ever.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace wallpaper {

// Every frame holds width x height pixels as in a Canvas; their alpha is left out. Each pixel becomes a square of
// `scale` (1 or 2), and a frame lasts `delay` hundredths of a second.
std::string encode_gif(std::span<const std::vector<uint32_t>> frames, uint32_t width, uint32_t height, uint32_t scale,
                       uint16_t delay);

} // namespace wallpaper

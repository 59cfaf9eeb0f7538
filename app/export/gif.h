// Animated GIF files that loop for ever.
#pragma once

#include "engine/base/function_ref.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace wallpaper {

// Makes the frames of an animation one at a time, so that nobody has to keep them all. It is asked for each of them in
// order, and then for all once more: the first time to choose the colours.
using FrameSource = FunctionRef<const std::vector<uint32_t>&(size_t frame)>;

// Every frame holds width x height pixels as in a Canvas; their alpha is left out. Each pixel becomes a square of
// `scale` (1 or 2), and a frame lasts `delay` hundredths of a second.
std::string encode_gif(FrameSource source, size_t frames, uint32_t width, uint32_t height, uint32_t scale,
                       uint16_t delay);
std::string encode_gif(std::span<const std::vector<uint32_t>> frames, uint32_t width, uint32_t height, uint32_t scale,
                       uint16_t delay);

} // namespace wallpaper

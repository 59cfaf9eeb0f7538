// Chooses the colours of an animated GIF, whose frames share one palette.
#pragma once

#include "app/export/gif.h"

namespace wallpaper {

struct IndexedFrames {
    std::vector<uint32_t> palette; // at most 255 colours of 24 bits
    std::vector<std::vector<uint8_t>> frames;
};

// Exact when the frames have few colours. Alpha is left out.
IndexedFrames index_frames(FrameSource source, size_t frames);

} // namespace wallpaper

// Sounds as WAV files.
#pragma once

#include "engine/base/result.h"

#include <cstdint>
#include <filesystem>
#include <span>

namespace theme_pack {

// Left and right samples in turn, 44100 pairs a second. Creates missing folders.
Result<> write_wav(const std::filesystem::path& path, std::span<const int16_t> samples);

} // namespace theme_pack

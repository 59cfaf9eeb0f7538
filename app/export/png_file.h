// Pictures as the command-line tools write them: PNG files without compression.
#pragma once

#include "engine/base/file.h"
#include "engine/render/canvas.h"

#include <cstdint>
#include <span>

namespace exports {

// Pixels as in a Canvas, row by row; their alpha is left out.
Result<> write_png_file(const file::fs::path& path, uint32_t width, uint32_t height, std::span<const uint32_t> pixels);

} // namespace exports

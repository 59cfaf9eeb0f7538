// Unpacks raw DEFLATE data (RFC 1951), as PNG pictures, zip files and the built-in logo sheet hold it.
#pragma once

#include "engine/base/result.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace png {

// With a limit, only that many bytes are unpacked, and whatever follows them in the data does not matter.
Result<std::string> inflate(std::string_view bytes, size_t limit = SIZE_MAX);

} // namespace png

// The checksums of PNG, zlib and zip.
#pragma once

#include <cstdint>
#include <string_view>

namespace checksum {

// `before` is the checksum of the bytes that stand before these.
uint32_t crc32(std::string_view bytes, uint32_t before = 0);
uint32_t adler32(std::string_view bytes);

} // namespace checksum

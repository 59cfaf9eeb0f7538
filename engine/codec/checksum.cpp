#include "engine/codec/checksum.h"

#include <algorithm>
#include <array>

namespace checksum {

namespace {

constexpr std::array<uint32_t, 256> CRC_OF_BYTE = [] {
    std::array<uint32_t, 256> table{};
    for (uint32_t byte = 0; byte < 256; ++byte) {
        uint32_t crc = byte;
        for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
        table[byte] = crc;
    }
    return table;
}();

} // namespace

uint32_t crc32(std::string_view bytes, uint32_t before) {
    uint32_t crc = ~before;
    for (const char c : bytes) crc = crc >> 8 ^ CRC_OF_BYTE[(crc ^ static_cast<uint8_t>(c)) & 0xFF];
    return ~crc;
}

uint32_t adler32(std::string_view bytes) {
    constexpr uint32_t MODULUS = 65521;
    constexpr size_t BLOCK = 5552; // as many bytes as the sums can take in 32 bits
    uint32_t a = 1, b = 0;
    while (!bytes.empty()) {
        for (const char c : bytes.substr(0, BLOCK)) {
            a += static_cast<uint8_t>(c);
            b += a;
        }
        a %= MODULUS;
        b %= MODULUS;
        bytes = bytes.substr(std::min(BLOCK, bytes.size()));
    }
    return b << 16 | a;
}

} // namespace checksum

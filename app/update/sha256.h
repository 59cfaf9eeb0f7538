// SHA-256 (FIPS 180-4).
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace sha256 {

std::array<uint8_t, 32> digest(std::string_view data);

} // namespace sha256

// Checks Ed25519 signatures (RFC 8032), with the SHA-512 that they need.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace ed25519 {

bool verify(const std::array<uint8_t, 32>& public_key, std::string_view message,
            const std::array<uint8_t, 64>& signature);

std::array<uint8_t, 64> sha512(std::string_view message);

} // namespace ed25519

// The algorithm that SHA-256 and SHA-512 share (FIPS 180-4): the one works on words of 32 bits, the other of 64.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace sha2 {

template <class Word>
using Digest = std::array<uint8_t, 8 * sizeof(Word)>;

// For uint32_t and uint64_t. Nothing of the message is copied but its last block.
template <class Word>
Digest<Word> digest(std::string_view message);

} // namespace sha2

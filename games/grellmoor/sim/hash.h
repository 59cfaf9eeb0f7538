// The hashes from which the kingdom takes everything that looks like chance and must be the same each time.
#pragma once

#include "engine/pixel_core/layer.h"

#include <cstdint>

namespace grellmoor {

using pixel_core::hash32;

// The second half of hash32.
constexpr uint32_t mix32(uint32_t value) {
    value ^= value >> 15;
    value *= 0x846CA68B;
    return value ^ value >> 16;
}

// From 0 to 1, both included.
constexpr float unit(uint32_t hash) { return static_cast<float>(hash & 0xFFFF) / 65535.0F; }
constexpr float unit_hash(uint32_t value) { return unit(hash32(value)); }

} // namespace grellmoor

// The random streams of the town: one for each rule and thing, so that a thing added or renamed changes no other.
#pragma once

#include "engine/base/random.h"

#include <string_view>

namespace arch {

// `start` is the plan's seed with the rule's own constant folded in (XOR); the name is the thing's id.
constexpr uint64_t stream_seed(uint64_t start, std::string_view name) {
    for (const char c : name) start = start * 0x1000000001B3ull + static_cast<uint8_t>(c);
    return mix_bits(start);
}

constexpr Random stream(uint64_t start, std::string_view name) { return {stream_seed(start, name) | 1}; }

} // namespace arch

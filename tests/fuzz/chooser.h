// The random choices that make one input: the same from the same seed.
#pragma once

#include <cstddef>
#include <cstdint>

struct Chooser {
    uint64_t state;

    uint64_t next() {
        uint64_t x = state += 0x9E3779B97F4A7C15;
        x = (x ^ x >> 30) * 0xBF58476D1CE4E5B9;
        x = (x ^ x >> 27) * 0x94D049BB133111EB;
        return x ^ x >> 31;
    }
    // 0 to `end` - 1; 0 when there is nothing to choose from.
    size_t below(size_t end) { return end == 0 ? 0 : static_cast<size_t>(next() % end); }
};

// Random numbers from a seed: the same sequence on every machine.
#pragma once

#include <cstdint>

// xorshift64*: the state must not be 0.
struct Random {
    uint64_t state = 1;

    constexpr void step() {
        state ^= state >> 12;
        state ^= state << 25;
        state ^= state >> 27;
    }
    constexpr uint64_t next() {
        step();
        return state * 0x2545F4914F6CDD1Dull;
    }
    // In [0, 1), with 24 bits.
    constexpr float unit() { return static_cast<float>(next() >> 40) * (1.0f / 16777216.0f); }
    // In [0, count); count must not be 0.
    constexpr uint32_t below(uint32_t count) { return static_cast<uint32_t>(next()) % count; }

    bool operator==(const Random&) const = default;
};

// To start from: of the system, or for want of that the time. Never the same twice.
uint64_t random_u64();

// Spreads every bit of the value over the whole result (the last half of SplitMix64).
constexpr uint64_t mix_bits(uint64_t value) {
    value = (value ^ (value >> 30)) * 0xBF58476D1CE4E5B9ull;
    value = (value ^ (value >> 27)) * 0x94D049BB133111EBull;
    return value ^ (value >> 31);
}

// The first output of SplitMix64 started from `seed`.
constexpr uint64_t split_mix(uint64_t seed) { return mix_bits(seed + 0x9E3779B97F4A7C15ull); }

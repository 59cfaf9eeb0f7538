// Conversions between numbers that mean the same on every machine.
#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

namespace num {

// Truncates toward zero; a value out of range gives the nearest limit, NaN gives 0.
template <std::integral Int, std::floating_point Float>
constexpr Int to(Float value) {
    // 2^digits is exact in both float types, while the largest Int may not be.
    constexpr Float above = static_cast<Float>(Int{1} << (std::numeric_limits<Int>::digits - 1)) * Float{2};
    if (value >= above) return std::numeric_limits<Int>::max();
    if constexpr (std::signed_integral<Int>) {
        if (value <= -above) return std::numeric_limits<Int>::min();
    } else {
        if (value <= Float{0}) return 0;
    }
    if (value != value) return 0;
    return static_cast<Int>(value);
}

template <std::floating_point Float> constexpr int32_t to_i32(Float value) { return to<int32_t>(value); }
template <std::floating_point Float> constexpr int64_t to_i64(Float value) { return to<int64_t>(value); }
template <std::floating_point Float> constexpr uint32_t to_u32(Float value) { return to<uint32_t>(value); }
template <std::floating_point Float> constexpr uint64_t to_u64(Float value) { return to<uint64_t>(value); }
template <std::floating_point Float> constexpr uint8_t to_u8(Float value) { return to<uint8_t>(value); }

// The nearest f32 of an f64; what is too large becomes an infinity.
constexpr float to_f32(double value) { return static_cast<float>(value); }

// max(low, min(value, high)): with low above high the lower end wins; NaN stays NaN.
template <class Number>
constexpr Number clamp(Number value, Number low, Number high) {
    if (value > high) value = high;
    if (value < low) value = low;
    return value;
}

// Sums that stop at the largest value.
constexpr uint64_t add_saturating(uint64_t a, uint64_t b) {
    return a > std::numeric_limits<uint64_t>::max() - b ? std::numeric_limits<uint64_t>::max() : a + b;
}

} // namespace num

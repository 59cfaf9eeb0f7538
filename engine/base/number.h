// Conversions between numbers that mean the same on every machine.
#pragma once

#include <bit>
#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

namespace num {

// Truncates toward zero; a value out of range gives the nearest limit, NaN gives 0.
template <std::integral Int, std::floating_point Float>
constexpr Int to(Float value) {
    // 2^digits is exact in both float types, while the largest Int may not be.
    constexpr Float ABOVE = static_cast<Float>(Int{1} << (std::numeric_limits<Int>::digits - 1)) * Float{2};
    constexpr Float BELOW = std::signed_integral<Int> ? -ABOVE : Float{-1};
    if (value > BELOW && value < ABOVE) [[likely]] return static_cast<Int>(value);
    if (value != value) return 0;
    return value > Float{0} ? std::numeric_limits<Int>::max() : std::numeric_limits<Int>::min();
}

template <std::floating_point Float> constexpr int32_t to_i32(Float value) { return to<int32_t>(value); }
// Painters convert every sample, and processors have an instruction for it.
constexpr int32_t to_i32(float value) {
    if consteval { return to<int32_t>(value); }
#if defined(__ARM_FP)
    float bits = 0;
    asm("vcvt.s32.f32 %0, %1" : "=t"(bits) : "t"(value));
    return std::bit_cast<int32_t>(bits);
#elif defined(__SSE2__)
    int32_t whole = 0;
    asm("cvttss2si %1, %0" : "=r"(whole) : "x"(value));
    if (whole != std::numeric_limits<int32_t>::min()) [[likely]] return whole; // it stands for all that is out of range
#endif
    return to<int32_t>(value);
}
template <std::floating_point Float> constexpr int64_t to_i64(Float value) { return to<int64_t>(value); }
template <std::floating_point Float> constexpr uint32_t to_u32(Float value) { return to<uint32_t>(value); }
template <std::floating_point Float> constexpr uint64_t to_u64(Float value) { return to<uint64_t>(value); }
template <std::floating_point Float> constexpr uint8_t to_u8(Float value) { return to<uint8_t>(value); }
constexpr uint8_t to_u8(float value) {
    const int32_t whole = to_i32(value);
    return static_cast<uint8_t>(whole < 0 ? 0 : whole > 255 ? 255 : whole);
}

// The mathematical floor. Painters call it for every sample, and the handheld has no instruction for std::floor.
constexpr float floor(float value) {
    if (!(__builtin_fabsf(value) < 0x1p23F)) return value; // whole already, or NaN
    const auto whole = static_cast<float>(static_cast<int32_t>(value));
    return whole > value ? whole - 1.0F : whole;
}

// The part above the floor, 0 to 1.
constexpr float fraction(float value) { return value - floor(value); }
// What stands after the point: below 0 for a number below 0.
constexpr float after_point(float value) { return value - __builtin_truncf(value); }

// The nearest integer, halves away from zero: std::round without the call. The number added is the largest below a
// half: with a half itself, what lies just below one would be rounded up.
constexpr int32_t round_to_i32(float value) { return to_i32(value + __builtin_copysignf(0x1.fffffep-2F, value)); }

// The nearest f32 of an f64; what is too large becomes an infinity.
constexpr float to_f32(double value) { return static_cast<float>(value); }

// max(low, min(value, high)): with low above high the lower end wins; NaN stays NaN.
template <class Number>
constexpr Number clamp(Number value, Number low, Number high) {
    if (value > high) value = high;
    if (value < low) value = low;
    return value;
}

// Timers count seconds down to 0.
constexpr void count_down(float& timer, float dt) { timer = timer - dt > 0 ? timer - dt : 0.0F; }

// Sums that stop at the largest value.
constexpr uint64_t add_saturating(uint64_t a, uint64_t b) {
    return a > std::numeric_limits<uint64_t>::max() - b ? std::numeric_limits<uint64_t>::max() : a + b;
}

} // namespace num

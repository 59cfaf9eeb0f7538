// Four floats worked on at once.
//
// gcc makes NEON out of plain vector arithmetic only when it may also reorder sums, which would change results from
// machine to machine. So the handheld's build asks for the instructions by name.
#pragma once

#include <cstdint>

#ifdef __ARM_NEON
#include <arm_neon.h>
#endif

struct Lanes {
    using Floats = float __attribute__((vector_size(16)));
    using Ints = int32_t __attribute__((vector_size(16)));

    Floats values;

    Lanes(Floats all) : values(all) {}
    Lanes(float same) : values{same, same, same, same} {}
    Lanes(float a, float b, float c, float d) : values{a, b, c, d} {}

    // `from` and `to` need no alignment.
    static Lanes load(const float* from) { return *reinterpret_cast<const Loose*>(from); }
    void store(float* to) const { *reinterpret_cast<Loose*>(to) = values; }

    float operator[](uint32_t index) const {
        float copies[4]; // indexing the values themselves would keep them out of the registers
        store(copies);
        return copies[index];
    }

private:
    using Loose = float __attribute__((vector_size(16), aligned(4), may_alias));
};

#ifdef __ARM_NEON

inline Lanes operator+(Lanes a, Lanes b) { return vaddq_f32(a.values, b.values); }
inline Lanes operator-(Lanes a, Lanes b) { return vsubq_f32(a.values, b.values); }
inline Lanes operator*(Lanes a, Lanes b) { return vmulq_f32(a.values, b.values); }
// NEON divides by way of an estimate; two corrections bring it to within a unit of the last place or so.
inline Lanes operator/(Lanes a, Lanes b) {
    float32x4_t inverse = vrecpeq_f32(b.values);
    inverse = vmulq_f32(inverse, vrecpsq_f32(b.values, inverse));
    inverse = vmulq_f32(inverse, vrecpsq_f32(b.values, inverse));
    return vmulq_f32(a.values, inverse);
}
inline Lanes abs(Lanes a) { return vabsq_f32(a.values); }
inline Lanes min(Lanes a, Lanes b) { return vminq_f32(a.values, b.values); }
inline Lanes max(Lanes a, Lanes b) { return vmaxq_f32(a.values, b.values); }
// Toward zero; the values must fit.
inline Lanes::Ints to_ints(Lanes a) { return vcvtq_s32_f32(a.values); }
inline Lanes from_ints(Lanes::Ints a) { return vcvtq_f32_s32(a); }

#else

inline Lanes operator+(Lanes a, Lanes b) { return a.values + b.values; }
inline Lanes operator-(Lanes a, Lanes b) { return a.values - b.values; }
inline Lanes operator*(Lanes a, Lanes b) { return a.values * b.values; }
inline Lanes operator/(Lanes a, Lanes b) { return a.values / b.values; }
inline Lanes min(Lanes a, Lanes b) { return a.values < b.values ? a.values : b.values; }
inline Lanes max(Lanes a, Lanes b) { return a.values > b.values ? a.values : b.values; }
inline Lanes abs(Lanes a) {
    return reinterpret_cast<Lanes::Floats>(reinterpret_cast<Lanes::Ints>(a.values) & INT32_MAX);
}
// Toward zero; the values must fit.
inline Lanes::Ints to_ints(Lanes a) { return __builtin_convertvector(a.values, Lanes::Ints); }
inline Lanes from_ints(Lanes::Ints a) { return __builtin_convertvector(a, Lanes::Floats); }

#endif

inline Lanes& operator+=(Lanes& a, Lanes b) { return a = a + b; }
inline Lanes& operator*=(Lanes& a, Lanes b) { return a = a * b; }

// Without what stands behind the point.
inline Lanes whole(Lanes a) { return from_ints(to_ints(a)); }
inline Lanes fraction(Lanes a) { return a - whole(a); }

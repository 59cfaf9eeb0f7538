// Points and directions in 32-bit floats.
#pragma once

#include <cmath>

struct Vec2 {
    float x = 0;
    float y = 0;
};

struct Vec3 {
    float x = 0;
    float y = 0;
    float z = 0;
};

constexpr Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vec2 operator*(Vec2 a, float k) { return {a.x * k, a.y * k}; }

constexpr Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vec3 operator*(Vec3 a, float k) { return {a.x * k, a.y * k, a.z * k}; }

inline float length(Vec2 a) { return std::sqrt(a.x * a.x + a.y * a.y); }
inline float length(Vec3 a) { return std::sqrt(a.x * a.x + a.y * a.y + a.z * a.z); }
// The same direction one unit long; nearly nothing stays so.
inline Vec3 unit(Vec3 a) { return a * (1 / std::fmax(length(a), 0.0001F)); }

// The point at fraction t of the way from a to b.
constexpr float mix(float a, float b, float t) { return a + (b - a) * t; }
constexpr Vec2 mix(Vec2 a, Vec2 b, float t) { return a + (b - a) * t; }
constexpr Vec3 mix(Vec3 a, Vec3 b, float t) { return a + (b - a) * t; }

// An angle in radians, brought into [-pi, pi].
inline float wrap_angle(float angle) {
    constexpr float HALF_TURN = 3.14159265F;
    angle = std::fmod(angle, 2 * HALF_TURN);
    if (angle > HALF_TURN) return angle - 2 * HALF_TURN;
    return angle < -HALF_TURN ? angle + 2 * HALF_TURN : angle;
}

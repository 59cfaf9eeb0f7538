// Points and directions in 32-bit floats.
#pragma once

#include "engine/base/number.h"

#include <cmath>

namespace math {

inline constexpr float PI = 3.14159265358979F;
inline constexpr float TURN = 2 * PI; // a full one, in radians

} // namespace math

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

// From 0 to 1 with a soft start and end.
constexpr float smoothstep(float t) { return t * t * (3 - 2 * t); }
// What follows its target goes this fraction of the rest in `dt` seconds: the higher the rate, the closer it keeps.
constexpr float eased(float rate, float dt) { return rate * dt < 1 ? rate * dt : 1.0F; }

// An angle in radians, brought into [-pi, pi].
inline float wrap_angle(float angle) {
    angle = std::fmod(angle, math::TURN);
    if (angle > math::PI) return angle - math::TURN;
    return angle < -math::PI ? angle + math::TURN : angle;
}
// The same from 0 up to a full turn.
inline float positive_angle(float angle) {
    angle = std::fmod(angle, math::TURN);
    return angle < 0 ? angle + math::TURN : angle;
}

// The point of the line from a to b that is nearest to `point`.
constexpr Vec2 nearest_on_segment(Vec2 point, Vec2 a, Vec2 b) {
    const Vec2 along = b - a;
    const float squared = along.x * along.x + along.y * along.y;
    if (squared < 1e-8F) return a;
    return a + along * num::clamp(((point.x - a.x) * along.x + (point.y - a.y) * along.y) / squared, 0.0F, 1.0F);
}

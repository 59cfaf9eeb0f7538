// Lamps, torches and glowing things of a lit 2-D frame.
#pragma once

#include <cstdint>

// Linear light, 1 for white.
struct LightColour {
    float r = 0;
    float g = 0;
    float b = 0;
};

constexpr LightColour operator+(LightColour a, LightColour b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }
constexpr LightColour operator-(LightColour a, LightColour b) { return {a.r - b.r, a.g - b.g, a.b - b.b}; }
constexpr LightColour operator*(LightColour a, LightColour b) { return {a.r * b.r, a.g * b.g, a.b * b.b}; }
constexpr LightColour operator*(LightColour a, float k) { return {a.r * k, a.g * k, a.b * k}; }
constexpr LightColour& operator+=(LightColour& a, LightColour b) { return a = a + b; }

struct PointLight {
    float x = 0; // world pixels
    float y = 0;
    float r = 1; // linear, of any scale
    float g = 1;
    float b = 1;
    float radius = 4; // reach in pixels, at least 4
    float intensity = 1;
    float squash = 1;  // height of its ellipse; 1 is a circle
    float flicker = 0; // 0 is steady
    float phase = 0;   // of the flicker, in radians
    uint8_t min_layer = 0; // it lights what lies between these depths
    uint8_t max_layer = 254;
    uint8_t falloff = 0; // 0 fades smoothly, anything else with the square of the distance
    uint8_t shadows = 0; // not 0: things cast shadows in its light
};

// Names and numbers of the arcade modes that their play, menus and pictures share.
#pragma once

#include "engine/render/colour.h"

#include <array>
#include <string_view>

// --- Street cricket ---

struct BatterProfile {
    std::string_view name;
    std::string_view style;
    float power;
    float tolerance; // seconds of timing
    float run_speed;
    RGB colour;
};

inline constexpr std::array<BatterProfile, 5> BATTERS = {{
    {"ROHAN", "POWER", 1.22F, 0.015F, 5.5F, {218, 92, 72}},
    {"KABIR", "TIMING", 1.06F, 0.055F, 5.8F, {74, 148, 206}},
    {"MEERA", "SWIFT", 0.98F, 0.03F, 7.2F, {232, 178, 66}},
    {"DEV", "ANCHOR", 1.08F, 0.045F, 5.6F, {88, 166, 114}},
    {"TINKU", "SLOGGER", 1.32F, 0.0F, 6.0F, {176, 102, 186}},
}};

struct DeliveryKind {
    std::string_view name;
    float speed;
    float bounce_at; // fraction of the flight
    float rebound;
    float ideal; // timing of a stroke, as a fraction of the flight
};

inline constexpr std::array<DeliveryKind, 4> DELIVERIES = {{
    {"FULL TOSS", 0.84F, 0.96F, 0.45F, 0.95F},
    {"GOOD LENGTH", 0.92F, 0.64F, 0.6F, 0.98F},
    {"BOUNCER", 1.0F, 0.44F, 0.9F, 1.03F},
    {"YORKER", 1.06F, 0.9F, 0.25F, 0.92F},
}};

// --- Canal courier ---

struct Parcel {
    std::string_view name;
    uint32_t colour; // of the particles when it is delivered
};

inline constexpr std::array<Parcel, 5> PARCELS = {{
    {"DAWN LOAVES", 0xFF60B8EA},
    {"MURANO GLASS", 0xFFF2DA8A},
    {"VIOLIN STRINGS", 0xFF5486E2},
    {"CARNIVAL MASK", 0xFFE080D8},
    {"FESTIVAL LANTERN", 0xFF56DAFC},
}};
inline constexpr uint32_t ERRANDS = PARCELS.size(); // one with each
static_assert(ERRANDS == 5, "the goal's text and the documents name them in words");
inline constexpr uint8_t FRAGILE_PARCEL = 1;

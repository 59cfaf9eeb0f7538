// The waves of a survivor run that end in a boss.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

inline constexpr uint32_t ACT_WAVES = 8;
inline constexpr uint32_t LAST_WAVE = 24;  // of the last act
inline constexpr uint32_t FINAL_SEAL = 25; // what waits behind it

struct RogueBoss {
    uint32_t wave;
    std::string_view name;
    int32_t hit_points;
    uint32_t kind; // which of the cart's foes it is made of
};

inline constexpr std::array<RogueBoss, 4> BOSSES = {{
    {8, "SUNSTONE BEHEMOTH", 120, 1},
    {16, "LOTUS HYDRA", 280, 3},
    {LAST_WAVE, "AEGEAN LEVIATHAN", 520, 2},
    {FINAL_SEAL, "THE ECLIPSE HEART", 820, 4},
}};

// Null on a wave without a boss.
constexpr const RogueBoss* boss_of(uint32_t wave) {
    for (const RogueBoss& boss : BOSSES) {
        if (boss.wave == wave) return &boss;
    }
    return nullptr;
}

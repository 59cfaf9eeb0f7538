// The waves of a survivor run that end in a boss.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

inline constexpr uint32_t ACT_WAVES = 8;
inline constexpr uint32_t LAST_WAVE = 24;  // of the last act
inline constexpr uint32_t FINAL_SEAL = 25; // what waits behind it

struct BossAttack {
    float spread; // between the bolts of a fan aimed at the player; 0: a ring
    float spin;   // of a ring, radians a second
    std::array<uint32_t, 2> bolts; // calm and enraged, as are the pauses
    std::array<float, 2> pause;
    float speed;
    float life;
};

struct RogueBoss {
    uint32_t wave;
    std::string_view name;
    int32_t hit_points;
    uint32_t kind; // which of the cart's foes it is made of
    BossAttack attack;
};

inline constexpr std::array<RogueBoss, 4> BOSSES = {{
    {8, "SUNSTONE BEHEMOTH", 120, 1, {0, 0.5F, {8, 10}, {2.4F, 1.85F}, 6, 2.5F}},
    {16, "LOTUS HYDRA", 280, 3, {0.21F, 0, {5, 7}, {2, 1.55F}, 7.2F, 2.4F}},
    {LAST_WAVE, "AEGEAN LEVIATHAN", 520, 2, {0.24F, 0, {6, 8}, {1.75F, 1.35F}, 7.8F, 2.5F}},
    {FINAL_SEAL, "THE ECLIPSE HEART", 820, 4, {0, 1.2F, {10, 12}, {1.55F, 1.25F}, 7.2F, 2.7F}},
}};

// Null on a wave without a boss.
constexpr const RogueBoss* boss_of(uint32_t wave) {
    for (const RogueBoss& boss : BOSSES) {
        if (boss.wave == wave) return &boss;
    }
    return nullptr;
}

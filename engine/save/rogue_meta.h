// What a survivor cart keeps from run to run.
#pragma once

#include <array>
#include <cstdint>

inline constexpr int CARD_COUNT = 16;
inline constexpr uint8_t CARD_LEVEL_LIMIT = 5;

struct RogueMeta {
    std::array<uint8_t, CARD_COUNT> card_levels{}; // camp level of each card, 0 to 5
    uint32_t coins = 0;
    uint32_t cards = 5119; // in the pool, one bit for each
    uint32_t seen_cards = 0;
    uint8_t heroes = 1;        // owned, one bit for each
    uint8_t selected_hero = 0; // 0 to 3
    uint8_t flames = 0;        // heroes that have conquered the last act
    bool true_ending = false;
};

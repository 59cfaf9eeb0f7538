// What the music sounds like.
#pragma once

#include <cstdint>

// The menus take turns between Hub, Dawn, Lofi and Stars.
enum class MusicMood : uint8_t {
    Silence, Hub, Waltz, Balkan, Storm, Groove, Bossa, Heist, Quest,
    Raga, Barcarolle, Battle, Chant, Street, Synthwave, Dawn, Lofi, Stars,
};
constexpr uint8_t MOOD_COUNT = 18;

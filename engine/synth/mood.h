// What the music sounds like.
#pragma once

#include <cstdint>

// The menus take turns between Hub, Dawn, Lofi and Stars.
enum class MusicMood : uint8_t {
    silence, hub, waltz, balkan, storm, groove, bossa, heist, quest,
    raga, barcarolle, battle, chant, street, synthwave, dawn, lofi, stars,
};
constexpr uint8_t MOOD_COUNT = 18;

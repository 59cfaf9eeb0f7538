// The Studio's own sounds, beside those of all menus. Moving a cursor is menu_sounds::MOVE_UP in both directions, and
// menu_sounds::CONFIRM goes with what was chosen.
//
//     menu_sounds::play(synth, studio::SUCCESS_TONE);
#pragma once

#include "app/menus/menu_sounds.h"

#include <array>

namespace studio {

// --- Buttons ---
inline constexpr MenuSound TOGGLE_TONE{ToneWave::Triangle, 520, 680, 0.05F, 0.07F};
inline constexpr MenuSound KEY_TONE{ToneWave::Square, 700, 760, 0.02F, 0.04F};
inline constexpr MenuSound REFUSAL_TONE{ToneWave::Sine, 240, 180, 0.08F, 0.08F};
inline constexpr MenuSound MAKE_TONE{ToneWave::Triangle, 520, 880, 0.12F, 0.1F};

// --- Replies ---
inline constexpr MenuSound SUCCESS_TONE{ToneWave::Triangle, 660, 990, 0.1F, 0.09F};
inline constexpr MenuSound ERROR_TONE{ToneWave::Saw, 240, 160, 0.12F, 0.08F};
inline constexpr MenuSound CREATION_ERROR_TONE{ToneWave::Saw, 220, 140, 0.15F, 0.09F};

struct Chime {
    std::array<float, 3> notes; // Hz
    float step;                 // seconds from one note to the next
    float seconds;
    float volume;
};
inline constexpr Chime READY_CHIME{{523, 659, 784}, 0.1F, 0.14F, 0.1F};
inline constexpr Chime SHARED_CHIME{{659, 784, 1046}, 0.08F, 0.12F, 0.09F};

inline void play(Synth& synth, const Chime& chime) {
    float delay = 0;
    for (const float note : chime.notes) {
        synth.push_tone_at(ToneWave::Square, note, note, chime.seconds, chime.volume, delay);
        delay += chime.step;
    }
}

// A creation is on the device.
inline void play_ready_chime(Synth& synth) { play(synth, READY_CHIME); }

} // namespace studio

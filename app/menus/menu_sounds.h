// The sounds that the menus share.
#pragma once

#include "engine/synth/synth.h"

struct MenuSound {
    ToneWave wave;
    float from; // Hz
    float to;
    float seconds;
    float volume;
};

namespace menu_sounds {

inline constexpr MenuSound MOVE_UP{ToneWave::Triangle, 420, 520, 0.04F, 0.06F};
inline constexpr MenuSound MOVE_DOWN{ToneWave::Triangle, 520, 420, 0.04F, 0.06F};
inline constexpr MenuSound CHANGE{ToneWave::Sine, 540, 720, 0.05F, 0.08F};
inline constexpr MenuSound CONFIRM{ToneWave::Triangle, 520, 780, 0.07F, 0.10F};
inline constexpr MenuSound SAVED{ToneWave::Triangle, 660, 880, 0.08F, 0.09F};
inline constexpr MenuSound FAILED{ToneWave::Saw, 220, 140, 0.10F, 0.09F};

inline void play(Synth& synth, const MenuSound& sound) {
    synth.push_tone(sound.wave, sound.from, sound.to, sound.seconds, sound.volume);
}

} // namespace menu_sounds

// The named sound effects. Those that a game repeats draw their pitch anew each time, also while muted, so that the
// random sequence doesn't depend on the mute switch.
#include "engine/synth/synth.h"

using enum ToneWave;
using enum NoiseFilter;

namespace {

// A factor between low and low + width.
float draw_pitch(Random& rng, float low, float width) { return low + width * rng.unit(); }

// Times in samples.
void tone(Synth& synth, float f0, float f1, uint32_t samples, float volume, uint32_t delay = 0) {
    synth.push_note(synth::make_tone(Sine, f0, f1, samples, volume, delay));
}

} // namespace

void Synth::sfx_ui_click(bool confirm) {
    if (confirm) {
        tone(*this, 523.25f, 523.25f, 3969, 0.068f);
        tone(*this, 783.99f, 783.99f, 5733, 0.068f, 1985);
    } else {
        tone(*this, 392, 340, 1411, 0.055f);
        push_noise_burst(BandPass, 1400, 1.8f, 0.045f, 0.022f);
    }
}

void Synth::sfx_jingle(bool major) {
    constexpr std::array<float, 4> major_chord{523.25f, 659.25f, 783.99f, 1046.5f};
    constexpr std::array<float, 4> minor_chord{440, 523.25f, 659.25f, 880};
    for (uint32_t i = 0; i < 4; ++i) {
        const float f = major ? major_chord[i] : minor_chord[i];
        const float delay = 0.065f * static_cast<float>(i);
        push_tone_at(Sine, f, 1.005f * f, 0.22f, 0.065f, delay);
        push_tone_at(Sine, 2 * f, 2.005f * f, 0.12f, 0.022f, delay);
    }
}

void Synth::sfx_hit(bool heavy) {
    const float k = draw_pitch(rng, 0.92f, 0.16f);
    const float volume = heavy ? 0.17f : 0.11f;
    const float seconds = heavy ? 0.075f : 0.048f;
    push_tone(Sine, (heavy ? 145 : 172) * k, 46, seconds, volume);
    push_noise_burst(BandPass, 680 * k, 1.1f, 0.85f * volume, 0.9f * seconds);
}

void Synth::sfx_arrow() {
    if (muted || arrow_cooldown > 0) return;
    arrow_cooldown = 5071;
    const float start = draw_pitch(rng, 112, 58);
    const float rush = draw_pitch(rng, 780, 710);
    const float rush_volume = draw_pitch(rng, 0.052f, 0.044f);
    tone(*this, start, 65, 1235, 0.038f);
    push_noise_burst(LowPass, 580, 0.78f, 0.029f, 0.062f);
    push_noise_burst(BandPass, rush, 0.72f, rush_volume, 0.043f, 0.006f);
}

void Synth::sfx_boom() {
    tone(*this, 118, 28, 11466, 0.24f);
    push_noise_burst(LowPass, 390, 0.85f, 0.24f, 0.3f);
    push_noise_burst(BandPass, 1180, 0.95f, 0.13f, 0.16f, 0.02f);
}

void Synth::sfx_coin() {
    const float k = draw_pitch(rng, 0.97f, 0.06f);
    tone(*this, 2093 * k, 2093 * k, 4851, 0.055f);
    tone(*this, 2637 * k, 2637 * k, 6174, 0.058f, 1235);
    tone(*this, 3951 * k, 3951 * k, 3969, 0.024f, 1235);
}

void Synth::sfx_chime() {
    const float k = draw_pitch(rng, 0.95f, 0.1f);
    tone(*this, 587.3f * k, 659.2f * k, 4851, 0.068f);
    tone(*this, 880 * k, 1174.6f * k, 5292, 0.042f, 529);
    push_noise_burst(HighPass, 3100, 1.1f, 0.085f, 0.075f);
}

void Synth::sfx_thump() {
    const float k = draw_pitch(rng, 0.94f, 0.12f);
    tone(*this, 198 * k, 52, 5292, 0.2f);
    push_note(synth::make_tone(Triangle, 340 * k, 145, 2426, 0.065f));
    push_noise_burst(LowPass, 520, 0.85f, 0.18f, 0.14f, 0.005f);
}

void Synth::sfx_hurt() {
    tone(*this, 138, 42, 6174, 0.2f);
    push_noise_burst(LowPass, 580, 0.9f, 0.16f, 0.11f);
}

void Synth::sfx_slash(bool heavy) {
    const float k = draw_pitch(rng, 0.93f, 0.14f);
    push_noise_burst(BandPass, 820 * k, 0.85f, 0.16f, 0.13f);
    push_noise_burst(BandPass, 2100 * k, 1.25f, 0.11f, 0.095f, 0.014f);
    tone(*this, 2180 * k, 1940 * k, 3749, 0.028f);
    if (!heavy) return;
    tone(*this, 162 * k, 46, 2867, 0.16f);
    tone(*this, 3120 * k, 2890, 3969, 0.032f, 353);
    push_noise_burst(LowPass, 720, 0.9f, 0.14f, 0.075f, 0.005f);
}

void Synth::sfx_named(std::string_view word) {
    struct Sound {
        std::string_view word;
        void (*play)(Synth& synth);
    };
    constexpr std::array<Sound, 11> sounds{{
        {"hit", [](Synth& synth) { synth.sfx_hit(false); }},
        {"win", [](Synth& synth) { synth.sfx_jingle(true); }},
        {"fanfare", [](Synth& synth) { synth.sfx_jingle(true); }},
        {"coin", [](Synth& synth) { synth.sfx_coin(); }},
        {"pickup", [](Synth& synth) { synth.sfx_coin(); }},
        {"boom", [](Synth& synth) { synth.sfx_boom(); }},
        {"explosion", [](Synth& synth) { synth.sfx_boom(); }},
        {"hurt", [](Synth& synth) { synth.sfx_hurt(); }},
        {"arrow", [](Synth& synth) { synth.sfx_arrow(); }},
        {"slash", [](Synth& synth) { synth.sfx_slash(false); }},
        {"jump", [](Synth& synth) { synth.push_tone(Square, 420, 760, 0.12f, 0.08f); }},
    }};
    for (const Sound& sound : sounds) {
        if (sound.word == word) return sound.play(*this);
    }
    push_tone(Triangle, 640, 820, 0.06f, 0.07f);
}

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
        tone(*this, 523.25F, 523.25F, 3969, 0.068F);
        tone(*this, 783.99F, 783.99F, 5733, 0.068F, 1985);
    } else {
        tone(*this, 392, 340, 1411, 0.055F);
        push_noise_burst(BandPass, 1400, 1.8F, 0.045F, 0.022F);
    }
}

void Synth::sfx_jingle(bool major) {
    constexpr std::array<float, 4> MAJOR_CHORD{523.25F, 659.25F, 783.99F, 1046.5F};
    constexpr std::array<float, 4> MINOR_CHORD{440, 523.25F, 659.25F, 880};
    for (uint32_t i = 0; i < 4; ++i) {
        const float f = major ? MAJOR_CHORD[i] : MINOR_CHORD[i];
        const float delay = 0.065F * static_cast<float>(i);
        push_tone_at(Sine, f, 1.005F * f, 0.22F, 0.065F, delay);
        push_tone_at(Sine, 2 * f, 2.005F * f, 0.12F, 0.022F, delay);
    }
}

void Synth::sfx_hit(bool heavy) {
    const float k = draw_pitch(rng, 0.92F, 0.16F);
    const float volume = heavy ? 0.17F : 0.11F;
    const float seconds = heavy ? 0.075F : 0.048F;
    push_tone(Sine, (heavy ? 145 : 172) * k, 46, seconds, volume);
    push_noise_burst(BandPass, 680 * k, 1.1F, 0.85F * volume, 0.9F * seconds);
}

void Synth::sfx_arrow() {
    if (muted || arrow_cooldown > 0) return;
    arrow_cooldown = 5071;
    const float start = draw_pitch(rng, 112, 58);
    const float rush = draw_pitch(rng, 780, 710);
    const float rush_volume = draw_pitch(rng, 0.052F, 0.044F);
    tone(*this, start, 65, 1235, 0.038F);
    push_noise_burst(LowPass, 580, 0.78F, 0.029F, 0.062F);
    push_noise_burst(BandPass, rush, 0.72F, rush_volume, 0.043F, 0.006F);
}

void Synth::sfx_boom() {
    tone(*this, 118, 28, 11466, 0.24F);
    push_noise_burst(LowPass, 390, 0.85F, 0.24F, 0.3F);
    push_noise_burst(BandPass, 1180, 0.95F, 0.13F, 0.16F, 0.02F);
}

void Synth::sfx_coin() {
    const float k = draw_pitch(rng, 0.97F, 0.06F);
    tone(*this, 2093 * k, 2093 * k, 4851, 0.055F);
    tone(*this, 2637 * k, 2637 * k, 6174, 0.058F, 1235);
    tone(*this, 3951 * k, 3951 * k, 3969, 0.024F, 1235);
}

void Synth::sfx_chime() {
    const float k = draw_pitch(rng, 0.95F, 0.1F);
    tone(*this, 587.3F * k, 659.2F * k, 4851, 0.068F);
    tone(*this, 880 * k, 1174.6F * k, 5292, 0.042F, 529);
    push_noise_burst(HighPass, 3100, 1.1F, 0.085F, 0.075F);
}

void Synth::sfx_thump() {
    const float k = draw_pitch(rng, 0.94F, 0.12F);
    tone(*this, 198 * k, 52, 5292, 0.2F);
    push_note(synth::make_tone(Triangle, 340 * k, 145, 2426, 0.065F));
    push_noise_burst(LowPass, 520, 0.85F, 0.18F, 0.14F, 0.005F);
}

void Synth::sfx_hurt() {
    tone(*this, 138, 42, 6174, 0.2F);
    push_noise_burst(LowPass, 580, 0.9F, 0.16F, 0.11F);
}

void Synth::sfx_slash(bool heavy) {
    const float k = draw_pitch(rng, 0.93F, 0.14F);
    push_noise_burst(BandPass, 820 * k, 0.85F, 0.16F, 0.13F);
    push_noise_burst(BandPass, 2100 * k, 1.25F, 0.11F, 0.095F, 0.014F);
    tone(*this, 2180 * k, 1940 * k, 3749, 0.028F);
    if (!heavy) return;
    tone(*this, 162 * k, 46, 2867, 0.16F);
    tone(*this, 3120 * k, 2890, 3969, 0.032F, 353);
    push_noise_burst(LowPass, 720, 0.9F, 0.14F, 0.075F, 0.005F);
}

void Synth::sfx_named(std::string_view word) {
    struct Sound {
        std::string_view word;
        void (*play)(Synth& synth);
    };
    constexpr std::array<Sound, 11> SOUNDS{{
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
        {"jump", [](Synth& synth) { synth.push_tone(Square, 420, 760, 0.12F, 0.08F); }},
    }};
    for (const Sound& sound : SOUNDS) {
        if (sound.word == word) return sound.play(*this);
    }
    push_tone(Triangle, 640, 820, 0.06F, 0.07F);
}

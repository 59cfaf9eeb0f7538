#include "engine/synth/synth.h"

#include "engine/base/number.h"
#include "engine/synth/music.h"

#include <cmath>
#include <numbers>
#include <utility>

namespace {

struct Noise {
    std::array<float, synth::NOISE_SIZE> values;
    Random after{0xA0D105E312345678};

    Noise() {
        for (float& value : values) value = 2 * after.unit() - 1;
    }
};

const Noise& noise() {
    static const Noise& made = *new Noise; // never destroyed: the audio thread reads it to the last
    return made;
}

// At least one; the longest possible for an endless time.
uint32_t samples_in(float seconds) { return std::max(num::to_u32(std::round(seconds * synth::SAMPLE_RATE)), 1u); }

uint32_t delay_samples(float seconds) {
    return num::to_u32(std::round(std::fmax(seconds, 0.0F) * synth::SAMPLE_RATE));
}

// The factor that takes an amplitude from `volume` to 0.0005 in `samples` steps.
float decay_over(uint32_t samples, float volume) {
    return std::pow(0.0005F / std::max(volume, 0.0006F), 1.0F / static_cast<float>(samples));
}

bool is_heard(float volume, float seconds) { return volume > 0.0001F && seconds > 0.001F; }

Biquad make_filter(NoiseFilter kind, float freq, float q) {
    const float w = 2 * std::numbers::pi_v<float> * std::fmin(std::fmax(freq, 20.0F), 19845.0F) / synth::SAMPLE_RATE;
    const float alpha = std::sin(w) / (2 * std::fmax(q, 0.1F));
    const float c = std::cos(w);
    const float a0 = 1 + alpha;

    Biquad filter;
    switch (kind) {
    case NoiseFilter::LowPass:
        filter.b1 = 1 - c;
        filter.b0 = filter.b2 = filter.b1 / 2;
        break;
    case NoiseFilter::HighPass:
        filter.b1 = -(1 + c);
        filter.b0 = filter.b2 = (1 + c) / 2;
        break;
    default:
        filter.b0 = alpha;
        filter.b2 = -alpha;
    }
    filter.a1 = -2 * c;
    filter.a2 = 1 - alpha;
    for (float* factor : {&filter.b0, &filter.b1, &filter.b2, &filter.a1, &filter.a2}) *factor /= a0;
    return filter;
}

} // namespace

Synth::Synth() : rng(noise().after), noise_table(noise().values) {
    constexpr float FLAT = 0.70710678F; // the q without a resonance
    bed_low.filter = make_filter(NoiseFilter::LowPass, 420, FLAT);
    bed_high.filter = make_filter(NoiseFilter::HighPass, 1500, FLAT);
    bed_high.pos = 29400;
    synth::switch_mood(music, music.mood);
}

// --- Sounds ---

void Synth::push_note(const ToneNote& note) {
    if (!muted) tones.push(note);
}

void Synth::push_tone(ToneWave wave, float f0, float f1, float seconds, float volume) {
    push_tone_at(wave, f0, f1, seconds, volume, 0);
}

void Synth::push_tone_at(ToneWave wave, float f0, float f1, float seconds, float volume, float delay) {
    if (!is_heard(volume, seconds)) return;
    push_note(synth::make_tone(wave, f0, f1, samples_in(seconds), volume, delay_samples(delay)));
}

void Synth::push_noise_burst(NoiseFilter kind, float freq, float q, float volume, float seconds, float delay) {
    if (muted || !is_heard(volume, seconds)) return;
    NoiseBurst burst;
    burst.filter = make_filter(kind, freq, q);
    burst.amp = volume;
    burst.samples_left = samples_in(seconds);
    burst.decay = decay_over(burst.samples_left, volume);
    burst.delay = delay_samples(delay);
    burst.pos = rng.below(synth::NOISE_SIZE);
    noise_bursts.push(burst);
}

void Synth::pluck(float freq, float amp, float decay) {
    if (muted) return;
    synth::excite_pluck(plucks[pluck_next], rng, freq, amp, decay);
    pluck_next = (pluck_next + 1) % 3;
}

ToneNote synth::make_tone(ToneWave wave, float f0, float f1, uint32_t samples, float volume, uint32_t delay) {
    ToneNote note;
    note.wave = wave;
    note.freq = std::fmax(f0, 1.0F);
    note.glide = std::pow(std::fmax(f1, 1.0F) / note.freq, 1.0F / static_cast<float>(samples));
    note.amp = volume;
    note.decay = decay_over(samples, volume);
    note.samples_left = samples;
    note.delay = delay;
    return note;
}

void synth::excite_pluck(PluckVoice& voice, Random& rng, float freq, float amp, float decay) {
    voice.amp = amp;
    voice.prev = 0;
    voice.decay = num::clamp(decay, 0.92F, 0.9985F);
    voice.period = num::to_u32(std::round(SAMPLE_RATE / std::fmin(std::fmax(freq, 55.0F), 2600.0F)));
    voice.pos = 0;
    float value = 0;
    for (uint32_t i = 0; i < voice.period; ++i) {
        value += (2 * rng.unit() - 1 - value) * 0.42F;
        voice.line[i] = value;
    }
    voice.samples_left = 48510;
}

// --- Music ---

void Synth::play_hub_music() {
    if (music.hub_music && synth::is_hub_mood(music.mood)) return;
    const MusicMood mood = synth::draw_hub_mood(music.rng);
    if (mood != music.mood) synth::switch_mood(music, mood);
    music.hub_music = true;
}

void Synth::cut_ambience() {
    ambience_cut = true;
    for (AmbienceBed* bed : {&bed_low, &bed_high}) bed->level = bed->target = 0;
}

void Synth::play_game_music(MusicMood mood) {
    cut_ambience();
    music.hub_music = false;
    if (mood != music.mood) synth::switch_mood(music, mood);
}

// --- From the app's side to the audio thread's ---

void synth::send_commands(Synth& app, Synth& sounding, uint32_t rendered) {
    if (app.reseed_request) reseed(sounding.music, *std::exchange(app.reseed_request, std::nullopt));

    if (app.music.hub_music) {
        sounding.play_hub_music();
    } else {
        sounding.music.hub_music = false;
        if (sounding.music.mood != app.music.mood) switch_mood(sounding.music, app.music.mood);
    }

    sounding.muted = app.muted;
    sounding.music_on = app.music_on;
    if (std::exchange(app.ambience_cut, false)) sounding.bed_low.level = sounding.bed_high.level = 0;
    sounding.bed_low.target = app.bed_low.target;
    sounding.bed_high.target = app.bed_high.target;

    for (const ToneNote& note : app.tones) sounding.tones.push(note);
    app.tones.clear();
    for (const NoiseBurst& burst : app.noise_bursts) sounding.noise_bursts.push(burst);
    app.noise_bursts.clear();
    for (size_t i = 0; i < app.plucks.size(); ++i) {
        if (app.plucks[i].samples_left == 0) continue;
        sounding.plucks[i] = app.plucks[i];
        app.plucks[i].samples_left = 0;
    }

    app.arrow_cooldown -= std::min(app.arrow_cooldown, rendered);
}

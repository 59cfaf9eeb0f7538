// From the state of a Synth to samples: every voice in turn adds a short block of frames to the mix.
#include "engine/base/number.h"
#include "engine/synth/music.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t block_size = 128;

// The music has two channels, the effects stand in the middle.
struct Mix {
    uint32_t count; // frames in use
    std::array<float, block_size> left{};
    std::array<float, block_size> right{};
    std::array<float, block_size> effects{};
};

constexpr float per_sample(float hz) { return hz / synth::sample_rate; }

// The sine of a phase, where 1 is a full turn: within 7e-6, and the same on every machine.
float sine(float phase) {
    constexpr float to_integer = 12582912; // 1.5 * 2^23: no fraction is left in a sum with it
    const float x = phase - ((phase + to_integer) - to_integer);
    const float xx = x * x;
    return x * (0.25f - xx) * (25.132169f + xx * (-64.792739f + xx * (66.238876f - xx * 32.609167f)));
}

float triangle(float phase) { return 1 - 4 * std::fabs(phase - 0.5f); }

void advance(float& phase, float step) {
    phase += step;
    if (phase >= 1) [[unlikely]] phase -= std::floor(phase);
}

float filtered(Biquad& f, float x) {
    const float y = f.b0 * x + f.b1 * f.x1 + f.b2 * f.x2 - f.a1 * f.y1 - f.a2 * f.y2;
    f.x2 = f.x1;
    f.x1 = x;
    f.y2 = f.y1;
    f.y1 = y;
    return y;
}

float next_noise(const Synth& synth, uint32_t& pos) {
    const float value = synth.noise_table[pos];
    if (++pos == synth::noise_size) pos = 0;
    return value;
}

float next_of_string(PluckVoice& voice) {
    const float out = voice.line[voice.pos];
    voice.line[voice.pos] = voice.decay * 0.5f * (out + voice.prev);
    voice.prev = out;
    if (++voice.pos == voice.period) voice.pos = 0;
    --voice.samples_left;
    return voice.amp * out;
}

// --- Music ---

void add_lead(MusicState& music, Mix& mix) {
    for (uint32_t i = 0; i < mix.count; ++i) {
        advance(music.vibrato_phase, per_sample(5.2f));
        if (music.lead_level <= 0.0002f) continue;
        const float vibrato = 1 + 0.0032f * sine(music.vibrato_phase);
        constexpr float turn = 0.15915494f; // a radian
        const float bend = music.lead_mod_index * turn * sine(music.lead_mod_phase);
        const float wave = 0.78f * sine(music.lead_phase + bend) + 0.22f * triangle(music.lead_phase);
        if (music.lead_on) {
            mix.left[i] += 0.88f * music.lead_level * wave;
            mix.right[i] += 1.12f * music.lead_level * wave;
        }
        const float step = music.lead_inc * music.transpose * vibrato;
        advance(music.lead_phase, step);
        advance(music.lead_mod_phase, 2 * step);
        music.lead_mod_index *= 0.99935f;
        music.lead_level *= music.lead_decay;
    }
}

void add_arp(MusicState& music, Mix& mix) {
    if (!music.arp_on) return;
    for (uint32_t i = 0; i < mix.count && music.arp.samples_left > 0; ++i) {
        const float out = next_of_string(music.arp);
        mix.left[i] += 1.14f * out;
        mix.right[i] += 0.84f * out;
    }
}

void add_pad(MusicState& music, Mix& mix) {
    const auto wave = [](float phase) { return 0.35f * (2 * phase - 1) + 0.65f * triangle(phase); };
    for (uint32_t i = 0; i < mix.count; ++i) {
        music.pad_level += (music.pad_target - music.pad_level) * 0.0008f;
        advance(music.pad_lfo_phase, per_sample(0.19f));
        if (music.pad_level <= 0.0002f) continue;
        float a = 0;
        float b = 0;
        for (size_t voice = 0; voice < 3; ++voice) {
            a += wave(music.pad_phase_a[voice]);
            b += wave(music.pad_phase_b[voice]);
            const float step = music.pad_inc[voice] * music.transpose;
            advance(music.pad_phase_a[voice], step * 0.9968f);
            advance(music.pad_phase_b[voice], step * 1.0032f);
        }
        const float sweep = 0.055f + 0.065f * (0.5f + 0.5f * sine(music.pad_lfo_phase));
        music.pad_filter_a += (music.pad_level * a - music.pad_filter_a) * sweep;
        music.pad_filter_b += (music.pad_level * b - music.pad_filter_b) * sweep;
        if (music.pad_on) {
            mix.left[i] += music.pad_filter_a;
            mix.right[i] += music.pad_filter_b;
        }
    }
}

void add_bass(MusicState& music, Mix& mix) {
    for (uint32_t i = 0; i < mix.count && music.bass_level > 0.0002f; ++i) {
        const float octave = 2 * music.bass_phase;
        const float wave = 0.82f * sine(music.bass_phase) + 0.28f * triangle(octave >= 1 ? octave - 1 : octave);
        music.bass_filter += (music.bass_level * wave - music.bass_filter) * 0.14f;
        advance(music.bass_phase, music.bass_inc * music.transpose);
        music.bass_level *= music.bass_decay;
        if (music.bass_on) {
            mix.left[i] += music.bass_filter;
            mix.right[i] += music.bass_filter;
        }
    }
}

void add_drums(MusicState& music, Mix& mix, const std::array<float, block_size>& noise) {
    const float heard = music.drums_on ? 1 : 0;
    for (uint32_t i = 0; i < mix.count && music.kick_level > 0.0003f; ++i) {
        const float out = heard * music.kick_level * sine(music.kick_phase);
        mix.left[i] += out;
        mix.right[i] += out;
        advance(music.kick_phase, per_sample(music.kick_freq));
        music.kick_freq = std::fmax(music.kick_freq * 0.9982f, 44.0f);
        music.kick_level *= 0.9993f;
    }
    for (uint32_t i = 0; i < mix.count; ++i) {
        const float edge = noise[i] - music.last_noise;
        music.last_noise = noise[i];
        if (music.snare_level > 0.0003f) {
            const float out = heard * music.snare_level * (0.55f * edge + 0.45f * sine(music.snare_phase));
            mix.left[i] += 0.95f * out;
            mix.right[i] += 1.05f * out;
            advance(music.snare_phase, per_sample(195));
            music.snare_level *= 0.9988f;
        }
        if (music.hat_level > 0.0002f) {
            const float out = heard * 0.65f * edge * music.hat_level;
            mix.left[i] += 1.08f * out;
            mix.right[i] += 0.92f * out;
            music.hat_level *= music.hat_decay;
        }
    }
}

void add_echo(MusicState& music, Mix& mix) {
    for (uint32_t i = 0; i < mix.count; ++i) {
        float& left = music.echo_left[music.echo_left_pos];
        float& right = music.echo_right[music.echo_right_pos];
        const float a = left;
        const float b = right;
        music.echo_left_damped += (a - music.echo_left_damped) * 0.36f;
        music.echo_right_damped += (b - music.echo_right_damped) * 0.36f;
        left = mix.left[i] + 0.44f * music.echo_right_damped;
        right = mix.right[i] + 0.44f * music.echo_left_damped;
        if (++music.echo_left_pos == music.echo_left.size()) music.echo_left_pos = 0;
        if (++music.echo_right_pos == music.echo_right.size()) music.echo_right_pos = 0;
        mix.left[i] += 0.28f * a;
        mix.right[i] += 0.28f * b;

        music.music_level += (music.music_target - music.music_level) * 0.00004f;
        mix.left[i] *= music.music_level;
        mix.right[i] *= music.music_level;
    }
}

void add_music(Synth& synth, Mix& mix) {
    MusicState& music = synth.music;
    std::array<float, block_size> noise;
    for (uint32_t i = 0; i < mix.count; ++i) noise[i] = next_noise(synth, synth.music_noise_pos);
    if (music.mood == MusicMood::Silence) return;
    add_lead(music, mix);
    add_arp(music, mix);
    add_pad(music, mix);
    add_bass(music, mix);
    add_drums(music, mix, noise);
    add_echo(music, mix);
}

// --- Effects ---

// Counts down the delay; gives the frame at which a voice that isn't finished sounds.
template <class Voice>
uint32_t start_of(Voice& voice, uint32_t count) {
    const uint32_t start = std::min(voice.delay, count);
    voice.delay -= start;
    return start;
}

template <class Wave>
void add_tone(ToneNote& note, Mix& mix, Wave wave) {
    const uint32_t start = start_of(note, mix.count);
    const uint32_t end = start + std::min(note.samples_left, mix.count - start);
    for (uint32_t i = start; i < end; ++i) {
        mix.effects[i] += note.amp * wave(note.phase);
        advance(note.phase, per_sample(note.freq));
        note.amp *= note.decay;
        note.freq *= note.glide;
    }
    note.samples_left -= end - start;
}

void add_tone(ToneNote& note, Mix& mix) {
    switch (note.wave) {
    case ToneWave::Sine: return add_tone(note, mix, sine);
    case ToneWave::Square: return add_tone(note, mix, [](float phase) { return phase < 0.5f ? 1.0f : -1.0f; });
    case ToneWave::Triangle: return add_tone(note, mix, triangle);
    case ToneWave::Saw: return add_tone(note, mix, [](float phase) { return 2 * phase - 1; });
    }
}

void add_burst(const Synth& synth, NoiseBurst& burst, Mix& mix) {
    const uint32_t start = start_of(burst, mix.count);
    const uint32_t end = start + std::min(burst.samples_left, mix.count - start);
    for (uint32_t i = start; i < end; ++i) {
        mix.effects[i] += burst.amp * filtered(burst.filter, next_noise(synth, burst.pos));
        burst.amp *= burst.decay;
    }
    burst.samples_left -= end - start;
}

// `rate`: how much of the way to its target the level goes in a sample.
void add_bed(const Synth& synth, AmbienceBed& bed, Mix& mix, float rate) {
    for (uint32_t i = 0; i < mix.count; ++i) {
        bed.level += (bed.target - bed.level) * rate;
        if (bed.level > 0.0002f) mix.effects[i] += bed.level * filtered(bed.filter, next_noise(synth, bed.pos));
    }
}

void add_effects(Synth& synth, Mix& mix) {
    for (PluckVoice& voice : synth.plucks) {
        for (uint32_t i = 0; i < mix.count && voice.samples_left > 0; ++i) mix.effects[i] += next_of_string(voice);
    }
    for (ToneNote& note : synth.tones) add_tone(note, mix);
    for (NoiseBurst& burst : synth.noise_bursts) add_burst(synth, burst, mix);
    add_bed(synth, synth.bed_low, mix, 1.0f / 1764);
    add_bed(synth, synth.bed_high, mix, 1.0f / 13230);
}

// --- Samples ---

int16_t to_sample(float x) {
    const float soft = x / (1 + 0.18f * std::fabs(x));
    return num::to<int16_t>(num::clamp(soft, -0.98f, 0.98f) * 32000);
}

// Takes the step of the music that is due, if one is; gives the number of frames, up to `most`, until the next.
uint32_t run_clock(MusicState& music, uint32_t most) {
    if (music.sample_in_step + 1 < music.samples_per_step) {
        const uint32_t count = std::min(most, music.samples_per_step - 1 - music.sample_in_step);
        music.sample_in_step += count;
        return count;
    }
    synth::next_step(music);
    const uint32_t count = std::min(most, music.samples_per_step);
    music.sample_in_step = count - 1; // the step's own frame is number 0
    return count;
}

} // namespace

void Synth::render(int16_t* samples, uint32_t count) {
    uint32_t frames = count / 2;
    arrow_cooldown -= std::min(arrow_cooldown, frames);
    if (muted) {
        std::fill_n(samples, count, int16_t{0});
        tones.clear();
        noise_bursts.clear();
        return;
    }
    while (frames > 0) {
        Mix mix{.count = std::min(frames, block_size)};
        if (music_on) {
            if (music.mood != MusicMood::Silence) mix.count = run_clock(music, mix.count);
            add_music(*this, mix);
        }
        add_effects(*this, mix);
        for (uint32_t i = 0; i < mix.count; ++i) {
            *samples++ = to_sample(mix.left[i] + mix.effects[i]);
            *samples++ = to_sample(mix.right[i] + mix.effects[i]);
        }
        frames -= mix.count;
    }
    const auto finished = [](const auto& voice) { return voice.samples_left == 0 && voice.delay == 0; };
    tones.remove_if(finished);
    noise_bursts.remove_if(finished);
}

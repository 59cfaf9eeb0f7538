// From the state of a Synth to samples. Every voice in turn adds a short block to the mix, four frames at a time: the
// handheld's processor would wait long for the result of each single sum.
#include "engine/base/lanes.h"
#include "engine/synth/music.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr uint32_t BLOCK_SIZE = 128;

// With room behind the block, as most voices write whole fours.
using Frames = std::array<float, BLOCK_SIZE + 4>;

// The music has two channels, the effects stand in the middle.
struct Mix {
    uint32_t count; // frames in use, at least one
    Frames left{};
    Frames right{};
    Frames effects{};
};

constexpr float per_sample(float hz) { return hz / synth::SAMPLE_RATE; }

void add(Frames& frames, uint32_t at, Lanes values) { (Lanes::load(&frames[at]) + values).store(&frames[at]); }

// The first `count` of four.
void add_first(Frames& frames, uint32_t at, Lanes values, uint32_t count) {
    if (count >= 4) return add(frames, at, values);
    for (uint32_t i = 0; i < count; ++i) frames[at + i] += values[i];
}

// --- Waves of a phase from 0 to 1 ---

Lanes triangle(Lanes phase) { return 1 - 4 * abs(phase - 0.5F); }
Lanes saw(Lanes phase) { return 2 * phase - 1; }
// Within 7e-6, and the same on every machine.
Lanes sine(Lanes phase) {
    const Lanes x = phase - 0.5F;
    const Lanes xx = x * x;
    return x * (xx - 0.25F) * (25.132169F + xx * (-64.792739F + xx * (66.238876F - xx * 32.609167F)));
}

// --- Values of four frames in a row ---

// Calls `body` with the first frame of every four, and moves the values on by four, though never past `count`: in
// the end lane count % 4 holds the value that comes next.
template <class Body, class... Values>
void in_fours(uint32_t count, Body body, Values&... values) {
    for (uint32_t i = 0; i < count; i += 4) {
        body(i);
        if (i + 4 <= count) (values.advance(), ...);
    }
}

// A phase with a steady pitch.
struct Phase {
    Lanes now;
    float stride;

    Phase(float start, float step) : now(fraction(start + step * Lanes(0, 1, 2, 3))), stride(4 * step) {}
    void advance() { now = fraction(now + stride); }
};

// Takes the same factor after every frame.
struct Fade {
    Lanes now;
    float stride;

    Fade(float start, float factor)
        : now(start * Lanes(1, factor, factor * factor, factor * factor * factor)),
          stride(factor * factor * (factor * factor)) {}
    void advance() { now *= stride; }
};

// Ends a fade before its numbers get so small that they slow the processor down.
float settled(float value) { return std::fabs(value) < 1e-9F ? 0 : value; }

// A phase whose step takes the same factor after every frame.
struct Sweep {
    Lanes now;
    Fade step;
    float steps_in_stride;

    Sweep(float start, float first_step, float glide)
        : now(fraction(start + first_step * Lanes(0, 1, 1 + glide, 1 + glide + glide * glide))),
          step(first_step, glide), steps_in_stride(1 + glide + glide * glide + glide * glide * glide) {}
    void advance() {
        now = fraction(now + step.now * steps_in_stride);
        step.advance();
    }
};

// --- Recursions, frame by frame ---

// Moves a level a part of the way to its target at every frame.
void glide_level(float& level, float target, float part, uint32_t count, Frames& levels) {
    Fade distance((level - target) * (1 - part), 1 - part);
    in_fours(count, [&](uint32_t i) { (target + distance.now).store(&levels[i]); }, distance);
    level = levels[count - 1];
}

// Moves the sound a part of the way to its input at every frame.
void low_pass(float& sound, float part, uint32_t count, Frames& frames) {
    for (uint32_t i = 0; i < count; ++i) frames[i] = sound += (frames[i] - sound) * part;
}

// --- Rings: the noise table and the echo lines ---

void read_ring(std::span<const float> ring, uint32_t pos, uint32_t count, float* out) {
    const uint32_t first = std::min(count, static_cast<uint32_t>(ring.size()) - pos);
    std::copy_n(&ring[pos], first, out);
    std::copy_n(ring.data(), count - first, out + first);
}

void write_ring(std::span<float> ring, uint32_t pos, uint32_t count, const float* in) {
    const uint32_t first = std::min(count, static_cast<uint32_t>(ring.size()) - pos);
    std::copy_n(in, first, &ring[pos]);
    std::copy_n(in + first, count - first, ring.data());
}

void turn_ring(uint32_t& pos, uint32_t count, size_t size) {
    pos += count;
    if (pos >= size) pos -= static_cast<uint32_t>(size);
}

// --- Strings ---

float next_of_string(PluckVoice& voice) {
    const float out = voice.line[voice.pos];
    voice.line[voice.pos] = voice.decay * 0.5F * (out + voice.prev);
    voice.prev = out;
    if (++voice.pos == voice.period) voice.pos = 0;
    --voice.samples_left;
    return voice.amp * out;
}

// --- Music: a voice that is too soft to hear when a block begins is left out of it ---

// A slow wave moves so little in a block that the value at its middle does for all frames.
float swing(float& phase, float hz, uint32_t count) {
    const float half = per_sample(hz) * static_cast<float>(count) / 2;
    const Lanes middle = sine(fraction(phase + half));
    phase = fraction(phase + 2 * half)[0];
    return middle[0];
}

void add_lead(MusicState& music, Mix& mix) {
    const float vibrato = 1 + 0.0032F * swing(music.vibrato_phase, 5.2F, mix.count);
    if (music.lead_level <= 0.0002F) return;

    constexpr float RADIAN = 0.15915494F;
    const float heard = music.lead_on ? 1 : 0;
    const float step = music.lead_inc * music.transpose * vibrato;
    Phase phase(music.lead_phase, step);
    Phase modulator(music.lead_mod_phase, 2 * step);
    Fade index(music.lead_mod_index, 0.99935F);
    Fade index_rise(music.lead_mod_rise, 0.99F);
    Fade level(music.lead_level, music.lead_decay);
    Fade level_rise(music.lead_rise, 0.99F);
    in_fours(mix.count, [&](uint32_t i) {
        const Lanes bend = RADIAN * (index.now - index_rise.now) * sine(modulator.now);
        const Lanes wave = 0.78F * sine(fraction(phase.now + bend + 1)) + 0.22F * triangle(phase.now);
        const Lanes out = heard * (level.now - level_rise.now) * wave;
        add(mix.left, i, 0.88F * out);
        add(mix.right, i, 1.12F * out);
    }, phase, modulator, index, index_rise, level, level_rise);

    const uint32_t next = mix.count % 4;
    music.lead_phase = phase.now[next];
    music.lead_mod_phase = modulator.now[next];
    music.lead_mod_index = index.now[next];
    music.lead_level = level.now[next];
    music.lead_mod_rise = settled(index_rise.now[next]);
    music.lead_rise = settled(level_rise.now[next]);
}

void add_arp(MusicState& music, Mix& mix) {
    if (!music.arp_on) return;
    for (uint32_t i = 0; i < mix.count && music.arp.samples_left > 0; ++i) {
        const float out = next_of_string(music.arp);
        mix.left[i] += 1.14F * out;
        mix.right[i] += 0.84F * out;
    }
}

// Three notes, each something between a saw and a triangle.
void play_chord(std::array<float, 3>& phases, const std::array<float, 3>& incs, float pitch, uint32_t count,
                const Frames& levels, Frames& out) {
    Phase a(phases[0], incs[0] * pitch);
    Phase b(phases[1], incs[1] * pitch);
    Phase c(phases[2], incs[2] * pitch);
    in_fours(count, [&](uint32_t i) {
        const Lanes saws = saw(a.now) + saw(b.now) + saw(c.now);
        const Lanes triangles = triangle(a.now) + triangle(b.now) + triangle(c.now);
        (Lanes::load(&levels[i]) * (0.35F * saws + 0.65F * triangles)).store(&out[i]);
    }, a, b, c);
    phases = {a.now[count % 4], b.now[count % 4], c.now[count % 4]};
}

void add_pad(MusicState& music, Mix& mix) {
    const float sweep = 0.055F + 0.065F * (0.5F + 0.5F * swing(music.pad_lfo_phase, 0.19F, mix.count));
    Frames levels;
    glide_level(music.pad_level, music.pad_target, 0.0008F, mix.count, levels);
    if (std::max(music.pad_level, music.pad_target) <= 0.0002F) return;

    // Two chords a little out of tune with each other, one for each ear.
    Frames left, right;
    play_chord(music.pad_phase_a, music.pad_inc, music.transpose * 0.9968F, mix.count, levels, left);
    play_chord(music.pad_phase_b, music.pad_inc, music.transpose * 1.0032F, mix.count, levels, right);
    low_pass(music.pad_filter_a, sweep, mix.count, left);
    low_pass(music.pad_filter_b, sweep, mix.count, right);
    if (!music.pad_on) return;
    for (uint32_t i = 0; i < mix.count; i += 4) {
        add(mix.left, i, Lanes::load(&left[i]));
        add(mix.right, i, Lanes::load(&right[i]));
    }
}

void add_bass(MusicState& music, Mix& mix) {
    if (music.bass_level <= 0.0002F) return;
    Frames out;
    Phase phase(music.bass_phase, music.bass_inc * music.transpose);
    Fade level(music.bass_level, music.bass_decay);
    in_fours(mix.count, [&](uint32_t i) {
        const Lanes wave = 0.82F * sine(phase.now) + 0.28F * triangle(fraction(2 * phase.now));
        (level.now * wave).store(&out[i]);
    }, phase, level);
    music.bass_phase = phase.now[mix.count % 4];
    music.bass_level = level.now[mix.count % 4];

    low_pass(music.bass_filter, 0.14F, mix.count, out);
    if (!music.bass_on) return;
    for (uint32_t i = 0; i < mix.count; i += 4) {
        add(mix.left, i, Lanes::load(&out[i]));
        add(mix.right, i, Lanes::load(&out[i]));
    }
}

void add_kick(MusicState& music, Mix& mix) {
    if (music.kick_level <= 0.0003F) return;
    constexpr float LOWEST = 44;
    const float heard = music.drums_on ? 1 : 0;
    Sweep phase(music.kick_phase, per_sample(music.kick_freq), music.kick_freq > LOWEST ? 0.9982F : 1);
    Fade level(music.kick_level, 0.9993F);
    in_fours(mix.count, [&](uint32_t i) {
        phase.step.now = max(phase.step.now, per_sample(LOWEST));
        const Lanes out = heard * level.now * sine(phase.now);
        add(mix.left, i, out);
        add(mix.right, i, out);
    }, phase, level);
    music.kick_phase = phase.now[mix.count % 4];
    music.kick_freq = std::max(phase.step.now[mix.count % 4] * synth::SAMPLE_RATE, LOWEST);
    music.kick_level = level.now[mix.count % 4];
}

// `edges`: the differences between neighbours in the noise, which leave out its low part.
void add_snare(MusicState& music, Mix& mix, const Frames& edges) {
    if (music.snare_level <= 0.0003F) return;
    const float heard = music.drums_on ? 1 : 0;
    Phase phase(music.snare_phase, per_sample(195));
    Fade level(music.snare_level, 0.9988F);
    in_fours(mix.count, [&](uint32_t i) {
        const Lanes out = heard * level.now * (0.55F * Lanes::load(&edges[i]) + 0.45F * sine(phase.now));
        add(mix.left, i, 0.95F * out);
        add(mix.right, i, 1.05F * out);
    }, phase, level);
    music.snare_phase = phase.now[mix.count % 4];
    music.snare_level = level.now[mix.count % 4];
}

void add_hat(MusicState& music, Mix& mix, const Frames& edges) {
    if (music.hat_level <= 0.0002F) return;
    const float heard = music.drums_on ? 0.65F : 0;
    Fade level(music.hat_level, music.hat_decay);
    in_fours(mix.count, [&](uint32_t i) {
        const Lanes out = heard * level.now * Lanes::load(&edges[i]);
        add(mix.left, i, 1.08F * out);
        add(mix.right, i, 0.92F * out);
    }, level);
    music.hat_level = level.now[mix.count % 4];
}

void add_echo(MusicState& music, Mix& mix) {
    Frames left, right;
    read_ring(music.echo_left, music.echo_left_pos, mix.count, left.data());
    read_ring(music.echo_right, music.echo_right_pos, mix.count, right.data());
    Frames left_damped = left;
    Frames right_damped = right;
    low_pass(music.echo_left_damped, 0.36F, mix.count, left_damped);
    low_pass(music.echo_right_damped, 0.36F, mix.count, right_damped);

    Frames levels;
    glide_level(music.music_level, music.music_target, 0.00004F, mix.count, levels);
    for (uint32_t i = 0; i < mix.count; i += 4) {
        const Lanes level = Lanes::load(&levels[i]);
        const Lanes dry_left = Lanes::load(&mix.left[i]);
        const Lanes dry_right = Lanes::load(&mix.right[i]);
        (level * (dry_left + 0.28F * Lanes::load(&left[i]))).store(&mix.left[i]);
        (level * (dry_right + 0.28F * Lanes::load(&right[i]))).store(&mix.right[i]);
        // Each side goes on in the other one.
        (dry_left + 0.44F * Lanes::load(&right_damped[i])).store(&left[i]);
        (dry_right + 0.44F * Lanes::load(&left_damped[i])).store(&right[i]);
    }
    write_ring(music.echo_left, music.echo_left_pos, mix.count, left.data());
    write_ring(music.echo_right, music.echo_right_pos, mix.count, right.data());
    turn_ring(music.echo_left_pos, mix.count, music.echo_left.size());
    turn_ring(music.echo_right_pos, mix.count, music.echo_right.size());
}

void add_music(Synth& synth, Mix& mix) {
    MusicState& music = synth.music;
    Frames noise;
    noise[0] = music.last_noise;
    read_ring(synth.noise_table, synth.music_noise_pos, mix.count, &noise[1]);
    turn_ring(synth.music_noise_pos, mix.count, synth::NOISE_SIZE);
    if (music.mood == MusicMood::silence) return;
    music.last_noise = noise[mix.count];
    Frames edges;
    for (uint32_t i = 0; i < mix.count; i += 4) (Lanes::load(&noise[i + 1]) - Lanes::load(&noise[i])).store(&edges[i]);

    add_lead(music, mix);
    add_arp(music, mix);
    add_pad(music, mix);
    add_bass(music, mix);
    add_kick(music, mix);
    add_snare(music, mix, edges);
    add_hat(music, mix, edges);
    add_echo(music, mix);
}

// --- Effects ---

// The frames of a block in which a voice sounds; counts its delay and its length down.
struct Span {
    uint32_t start;
    uint32_t count;

    template <class Voice>
    Span(Voice& voice, uint32_t most)
        : start(std::min(voice.delay, most)), count(std::min(voice.samples_left, most - start)) {
        voice.delay -= start;
        voice.samples_left -= count;
    }
};

template <class Wave>
void add_tone(ToneNote& note, Mix& mix, Wave wave) {
    const Span span(note, mix.count);
    if (span.count == 0) return;
    Sweep phase(note.phase, per_sample(note.freq), note.glide);
    Fade amp(note.amp, note.decay);
    in_fours(span.count, [&](uint32_t i) {
        add_first(mix.effects, span.start + i, amp.now * wave(phase.now), span.count - i);
    }, phase, amp);
    note.phase = phase.now[span.count % 4];
    note.freq = phase.step.now[span.count % 4] * synth::SAMPLE_RATE;
    note.amp = amp.now[span.count % 4];
}

void add_tone(ToneNote& note, Mix& mix) {
    switch (note.wave) {
    case ToneWave::Sine: return add_tone(note, mix, [](Lanes phase) { return sine(phase); });
    case ToneWave::Square: return add_tone(note, mix, [](Lanes phase) { return 1 - 2 * whole(2 * phase); });
    case ToneWave::Triangle: return add_tone(note, mix, triangle);
    case ToneWave::Saw: return add_tone(note, mix, saw);
    }
}

// The next noise behind a filter.
void filter_noise(const Synth& synth, uint32_t& pos, Biquad& filter, uint32_t count, Frames& out) {
    Biquad f = filter; // a copy of its own can stay in registers
    std::array<float, BLOCK_SIZE + 6> noise;
    noise[0] = f.x2;
    noise[1] = f.x1;
    read_ring(synth.noise_table, pos, count, &noise[2]);
    turn_ring(pos, count, synth::NOISE_SIZE);
    for (uint32_t i = 0; i < count; i += 4) {
        const float* from = &noise[i];
        (f.b0 * Lanes::load(from + 2) + f.b1 * Lanes::load(from + 1) + f.b2 * Lanes::load(from)).store(&out[i]);
    }
    f.x2 = noise[count];
    f.x1 = noise[count + 1];

    for (uint32_t i = 0; i < count; ++i) {
        const float y = out[i] - f.a2 * f.y2 - f.a1 * f.y1;
        f.y2 = f.y1;
        out[i] = f.y1 = y;
    }
    filter = f;
}

void add_burst(const Synth& synth, NoiseBurst& burst, Mix& mix) {
    const Span span(burst, mix.count);
    if (span.count == 0) return;
    Frames noise;
    filter_noise(synth, burst.pos, burst.filter, span.count, noise);
    Fade amp(burst.amp, burst.decay);
    in_fours(span.count, [&](uint32_t i) {
        add_first(mix.effects, span.start + i, amp.now * Lanes::load(&noise[i]), span.count - i);
    }, amp);
    burst.amp = amp.now[span.count % 4];
}

// `part`: of the way to its target that the level goes at every frame.
void add_bed(const Synth& synth, AmbienceBed& bed, Mix& mix, float part) {
    constexpr float SOFTEST = 0.0002F;
    if (bed.level <= SOFTEST && bed.target <= SOFTEST) {
        bed.level = bed.target;
        return;
    }
    Frames levels, noise;
    glide_level(bed.level, bed.target, part, mix.count, levels);
    filter_noise(synth, bed.pos, bed.filter, mix.count, noise);
    for (uint32_t i = 0; i < mix.count; i += 4) add(mix.effects, i, Lanes::load(&levels[i]) * Lanes::load(&noise[i]));
}

void add_effects(Synth& synth, Mix& mix) {
    for (PluckVoice& voice : synth.plucks) {
        for (uint32_t i = 0; i < mix.count && voice.samples_left > 0; ++i) mix.effects[i] += next_of_string(voice);
    }
    for (ToneNote& note : synth.tones) add_tone(note, mix);
    for (NoiseBurst& burst : synth.noise_bursts) add_burst(synth, burst, mix);
    add_bed(synth, synth.bed_low, mix, 1.0F / 1764);
    add_bed(synth, synth.bed_high, mix, 1.0F / 13230);
}

// --- Samples ---

// A soft limit, then a hard one. What is not a number ends as 0 in the lower half.
Lanes::Ints to_samples(Lanes x) {
    const Lanes soft = x / (1 + 0.18F * abs(x));
    return to_ints(32000 * min(0.98F, max(-0.98F, soft)));
}

void write_samples(const Mix& mix, int16_t* samples) {
    std::array<Lanes::Ints, BLOCK_SIZE / 4> frames;
    for (uint32_t i = 0; i < mix.count; i += 4) {
        const Lanes effects = Lanes::load(&mix.effects[i]);
        const Lanes::Ints left = to_samples(Lanes::load(&mix.left[i]) + effects);
        const Lanes::Ints right = to_samples(Lanes::load(&mix.right[i]) + effects);
        frames[i / 4] = (right << 16) | (left & 0xFFFF);
    }
    std::memcpy(samples, frames.data(), mix.count * 2 * sizeof(int16_t));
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
        Mix mix{.count = std::min(frames, BLOCK_SIZE)};
        if (music_on) {
            if (music.mood != MusicMood::silence) mix.count = run_clock(music, mix.count);
            add_music(*this, mix);
        }
        add_effects(*this, mix);
        write_samples(mix, samples);
        samples += 2 * mix.count;
        frames -= mix.count;
    }
    const auto finished = [](const auto& voice) { return voice.samples_left == 0 && voice.delay == 0; };
    tones.remove_if(finished);
    noise_bursts.remove_if(finished);
}

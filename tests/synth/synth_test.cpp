#include "engine/synth/synth.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <limits>
#include <vector>

namespace {

constexpr float NONE = std::numeric_limits<float>::quiet_NaN();

Synth silent_synth() {
    Synth synth;
    synth.music_on = false;
    return synth;
}

std::vector<int16_t> render(Synth& synth, uint32_t frames) {
    std::vector<int16_t> samples(2 * frames);
    synth.render(samples.data(), 2 * frames);
    return samples;
}

// --- Queues ---

TEST(Synth, QueuesTonesThatCanBeHeard) {
    const struct {
        float f0, f1, seconds, volume;
        uint32_t samples; // 0: not queued
        float freq;
    } cases[] = {
        {440, 880, 0.002F, 0.1F, 88, 440}, {440, 440, 1e9F, 0.1F, UINT32_MAX, 440},
        {0, 100, 0.1F, 0.1F, 4410, 1},     {NONE, NONE, 0.1F, 0.1F, 4410, 1},
        {440, 440, 0.001F, 0.1F, 0, 0},    {440, 440, 0.1F, 0.0001F, 0, 0},
        {440, 440, NONE, 0.1F, 0, 0},      {440, 440, 0.1F, NONE, 0, 0},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(testing::Message() << row.f0 << " Hz, " << row.seconds << " s, volume " << row.volume);
        Synth synth;
        synth.push_tone(ToneWave::Sine, row.f0, row.f1, row.seconds, row.volume);
        ASSERT_EQ(synth.tones.size(), row.samples > 0 ? 1u : 0u);
        if (row.samples == 0) continue;
        const ToneNote& note = synth.tones[0];
        EXPECT_EQ(note.samples_left, row.samples);
        EXPECT_EQ(note.freq, row.freq);
        if (row.samples > 10'000) continue;
        // It reaches the end frequency and a level of 0.0005 with its last sample.
        const float count = static_cast<float>(note.samples_left);
        EXPECT_NEAR(note.freq * std::pow(note.glide, count), std::fmax(row.f1, 1.0F), 0.5F);
        EXPECT_NEAR(note.amp * std::pow(note.decay, count), 0.0005F, 0.00001F);
    }
}

TEST(Synth, FullQueuesDropTheirOldest) {
    Synth synth;
    for (int i = 0; i < 25; ++i) synth.push_tone(ToneWave::Sine, 100 + static_cast<float>(i), 100, 0.1F, 0.1F);
    EXPECT_EQ(synth.tones.size(), 24u);
    EXPECT_EQ(synth.tones[0].freq, 101);
    EXPECT_EQ(synth.tones.back().freq, 124);

    synth.muted = true;
    synth.push_tone(ToneWave::Sine, 440, 440, 0.1F, 0.1F);
    synth.push_note({});
    synth.push_noise_burst(NoiseFilter::LowPass, 440, 1, 0.1F, 0.1F);
    synth.pluck(440, 0.1F, 0.99F);
    EXPECT_EQ(synth.tones.back().freq, 124);
    EXPECT_EQ(synth.noise_bursts.size(), 0u);
    EXPECT_EQ(synth.plucks[0].samples_left, 0u);
}

TEST(Synth, KeepsFiltersAndStringsInTheirRange) {
    const auto filter = [](NoiseFilter kind, float freq, float q) {
        Synth synth;
        synth.push_noise_burst(kind, freq, q, 0.1F, 0.1F);
        const Biquad& f = synth.noise_bursts[0].filter;
        return std::array{f.b0, f.b1, f.b2, f.a1, f.a2};
    };
    EXPECT_EQ(filter(NoiseFilter::LowPass, 25'000, 1), filter(NoiseFilter::LowPass, 19'845, 1));
    EXPECT_EQ(filter(NoiseFilter::HighPass, 5, 0), filter(NoiseFilter::HighPass, 20, 0.1F));
    EXPECT_EQ(filter(NoiseFilter::BandPass, 900, NONE), filter(NoiseFilter::BandPass, 900, 0.1F));
    const Synth fresh;
    EXPECT_NEAR(fresh.bed_low.filter.a1, -1.915421F, 1e-6F);
    EXPECT_NEAR(fresh.bed_high.filter.b0, 0.8596957F, 1e-6F);

    Synth synth;
    synth.pluck(20, 0.1F, 0.999F);
    synth.pluck(5000, 0.1F, 0.5F);
    EXPECT_EQ(synth.plucks[0].period, 802u);
    EXPECT_EQ(synth.plucks[0].decay, 0.9985F);
    EXPECT_EQ(synth.plucks[1].period, 17u);
    EXPECT_EQ(synth.plucks[1].decay, 0.92F);
    synth.pluck(440, 0.1F, 0.99F);
    synth.pluck(441, 0.1F, 0.99F);
    EXPECT_EQ(synth.plucks[0].period, 100u); // the fourth takes the first string again
}

TEST(Synth, SendsTheAppsCommandsToTheSideThatSounds) {
    Synth app, sounding;
    for (int i = 0; i < 10; ++i) sounding.push_tone(ToneWave::Sine, 200 + static_cast<float>(i), 100, 0.1F, 0.1F);
    for (int i = 0; i < 20; ++i) app.push_tone(ToneWave::Sine, 300 + static_cast<float>(i), 100, 0.1F, 0.1F);
    app.pluck(441, 0.1F, 0.99F);
    app.arrow_cooldown = 300;
    app.reseed_request = 7;
    app.play_game_music(MusicMood::waltz);
    sounding.bed_low.level = 0.1F;
    app.bed_low.target = 0.2F;
    app.music_on = false;
    synth::send_commands(app, sounding, 256);

    EXPECT_EQ(sounding.tones.size(), 24u);
    EXPECT_EQ(sounding.tones[0].freq, 206);
    EXPECT_EQ(sounding.tones[4].freq, 300);
    EXPECT_TRUE(app.tones.empty());
    EXPECT_EQ(sounding.plucks[0].period, 100u);
    EXPECT_GT(sounding.plucks[0].samples_left, 0u);
    EXPECT_EQ(app.plucks[0].samples_left, 0u);
    EXPECT_EQ(app.arrow_cooldown, 44u);
    EXPECT_EQ(sounding.bed_low.level, 0);
    EXPECT_EQ(sounding.bed_low.target, 0.2F);
    EXPECT_FALSE(sounding.music_on);
    EXPECT_EQ(sounding.music.mood, MusicMood::waltz);
    EXPECT_EQ(sounding.music.song_seed, split_mix(7));
    EXPECT_FALSE(app.reseed_request);

    sounding.music.step = 5;
    synth::send_commands(app, sounding, 256); // nothing new: the song goes on
    EXPECT_EQ(sounding.music.step, 5u);
    EXPECT_EQ(app.arrow_cooldown, 0u);
}

// --- Samples ---

TEST(SynthRender, LimitsSoftlyThenHard) {
    const struct {
        float amp;
        int16_t sample;
    } cases[] = {{0.1F, 3143}, {1, 27118}, {100, 31360}, {-100, -31360}, {NONE, 0}};
    for (const auto& row : cases) {
        Synth synth = silent_synth();
        synth.push_note({.amp = row.amp, .samples_left = 9, .wave = ToneWave::Square});
        EXPECT_EQ(render(synth, 1), (std::vector<int16_t>{row.sample, row.sample}));
    }
}

TEST(SynthRender, PlaysANoteForItsExactTime) {
    Synth synth = silent_synth();
    synth.push_note({.amp = 0.5F, .samples_left = 301, .delay = 999, .wave = ToneWave::Square});
    synth.push_tone_at(ToneWave::Saw, 100, 100, 0.1F, 0.1F, 0.5F);
    const std::vector<int16_t> samples = render(synth, 22'051);
    for (uint32_t i = 0; i < 22'050; ++i) ASSERT_EQ(samples[2 * i] != 0, i >= 999 && i < 1300) << i;
    EXPECT_LT(samples[2 * 22'050], 0); // a saw begins at its lowest
    EXPECT_EQ(synth.tones.size(), 1u);
}

TEST(SynthRender, CountsValuesNotFrames) {
    Synth synth;
    std::array<int16_t, 6> samples;
    samples.fill(12345);
    synth.arrow_cooldown = 100;
    synth.muted = false;
    synth.render(samples.data(), 5);
    EXPECT_NE(samples[3], 12345);
    EXPECT_EQ(samples[4], 12345);
    EXPECT_EQ(synth.arrow_cooldown, 98u);
    EXPECT_EQ(synth.music.sample_in_step, 2u);
}

TEST(SynthRender, MutedIsSilentAndForgetsItsQueues) {
    Synth synth;
    synth.sfx_boom();
    synth.arrow_cooldown = 100;
    synth.muted = true;
    EXPECT_EQ(render(synth, 60), std::vector<int16_t>(120));
    EXPECT_TRUE(synth.tones.empty() && synth.noise_bursts.empty());
    EXPECT_EQ(synth.arrow_cooldown, 40u);
    EXPECT_EQ(synth.music.sample_in_step, 0u);
}

TEST(SynthRender, SoundsTheSameInPiecesOfAnySize) {
    Synth whole, pieces;
    for (Synth* synth : {&whole, &pieces}) {
        synth::switch_mood(synth->music, MusicMood::battle);
        synth->music.arp_on = true;
        synth->sfx_slash(true);
        synth->sfx_jingle(true);
        synth->pluck(300, 0.1F, 0.99F);
        synth->bed_high.level = synth->bed_high.target = 0.05F;
    }
    constexpr uint32_t FRAMES = 22'050;
    const std::vector<int16_t> expected = render(whole, FRAMES);
    double difference = 0;
    double loudness = 0;
    for (uint32_t done = 0, size = 1; done < FRAMES; done += size, size = size % 300 + 7) {
        size = std::min(size, FRAMES - done);
        const std::vector<int16_t> piece = render(pieces, size);
        for (uint32_t i = 0; i < 2 * size; ++i) {
            difference += std::abs(piece[i] - expected[2 * done + i]);
            loudness += std::abs(piece[i]);
        }
    }
    EXPECT_EQ(pieces.music.step, 4u); // 22050 frames of 5071 a step
    EXPECT_GT(loudness / FRAMES, 500);
    EXPECT_LT(difference / FRAMES, 8); // rounding alone
}

// --- Presets ---

TEST(SynthPresets, QueueTheirNotesAndBursts) {
    const struct {
        const char* name;
        void (*play)(Synth& synth);
        size_t tones, bursts;
    } cases[] = {
        {"move", [](Synth& s) { s.sfx_ui_click(false); }, 1, 1},
        {"confirm", [](Synth& s) { s.sfx_ui_click(true); }, 2, 0},
        {"jingle", [](Synth& s) { s.sfx_jingle(false); }, 8, 0},
        {"hit", [](Synth& s) { s.sfx_hit(true); }, 1, 1},
        {"two arrows", [](Synth& s) { s.sfx_arrow(), s.sfx_arrow(); }, 1, 2},
        {"boom", [](Synth& s) { s.sfx_boom(); }, 1, 2},
        {"coin", [](Synth& s) { s.sfx_coin(); }, 3, 0},
        {"chime", [](Synth& s) { s.sfx_chime(); }, 2, 1},
        {"thump", [](Synth& s) { s.sfx_thump(); }, 2, 1},
        {"hurt", [](Synth& s) { s.sfx_hurt(); }, 1, 1},
        {"slash", [](Synth& s) { s.sfx_slash(false); }, 1, 2},
        {"heavy slash", [](Synth& s) { s.sfx_slash(true); }, 3, 3},
        {"the word pickup", [](Synth& s) { s.sfx_named("pickup"); }, 3, 0},
        {"an unknown word", [](Synth& s) { s.sfx_named("Coin"); }, 1, 0},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        Synth synth;
        row.play(synth);
        EXPECT_EQ(synth.tones.size(), row.tones);
        EXPECT_EQ(synth.noise_bursts.size(), row.bursts);
    }
    Synth synth;
    synth.sfx_jingle(false);
    EXPECT_EQ(synth.tones[0].delay, 0u);
    EXPECT_EQ(synth.tones[6].freq, 880);
    EXPECT_NEAR(synth.tones[6].delay, 8599.5, 1);
}

TEST(SynthPresets, MutedOnesStillDrawTheirPitch) {
    Synth synth;
    synth.muted = true;
    const Random before = synth.rng;
    synth.sfx_arrow();
    EXPECT_EQ(synth.rng, before);
    EXPECT_EQ(synth.arrow_cooldown, 0u);
    synth.sfx_coin();
    EXPECT_NE(synth.rng, before);
    EXPECT_TRUE(synth.tones.empty());
}

} // namespace

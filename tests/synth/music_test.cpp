#include "engine/synth/music.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

MusicState music_of(MusicMood mood) {
    MusicState music;
    synth::switch_mood(music, mood);
    return music;
}

uint32_t steps_of(const MusicState& music) {
    uint32_t bars = 0;
    for (const SongSection& section : music.sections) bars += section.bars;
    return bars * synth::mood_of(music).steps_per_bar;
}

TEST(SynthMusic, PlansSongsOfThreeMinutes) {
    for (uint8_t number = 0; number < MOOD_COUNT; ++number) {
        SCOPED_TRACE(int{number});
        MusicState music = music_of(MusicMood{number});
        for (uint64_t song = 0; song < 20; ++song) {
            music.songs_played = song;
            synth::plan_song(music);
            const auto plan = music.sections;
            EXPECT_GE(plan.size(), 9u);
            const float seconds = static_cast<float>(steps_of(music) * music.samples_per_step) / synth::SAMPLE_RATE;
            EXPECT_GE(seconds, 175);
            EXPECT_LE(seconds, 230);

            synth::plan_song(music);
            EXPECT_TRUE(std::ranges::equal(plan, music.sections));
            ++music.songs_played;
            synth::plan_song(music);
            EXPECT_FALSE(std::ranges::equal(plan, music.sections));
        }
    }
    EXPECT_EQ(music_of(MusicMood::hub).sections[0].bars, 4u);
    EXPECT_EQ(music_of(MusicMood::synthwave).sections[0].bars, 8u);
}

// Two whole songs in every mood: the tables are read at every place, in every section and variation.
TEST(SynthMusic, KeepsItsVoicesInRange) {
    for (uint8_t number = 1; number < MOOD_COUNT; ++number) {
        SCOPED_TRACE(int{number});
        MusicState music = music_of(MusicMood{number});
        music.arp_on = true;
        uint32_t new_notes = 0;
        while (music.songs_played < 2) {
            music.lead_level = music.bass_level = music.kick_level = music.snare_level = music.hat_level = 0;
            synth::next_step(music);
            const float lead = music.lead_inc * synth::SAMPLE_RATE;
            ASSERT_TRUE(lead > 100 && lead < 3000) << lead << " Hz in step " << music.step;
            const float bass = music.bass_inc * synth::SAMPLE_RATE;
            ASSERT_TRUE(bass > 25 && bass < 300) << bass << " Hz in step " << music.step;
            for (const float level : {music.lead_level, music.bass_level, music.kick_level, music.snare_level,
                                      music.hat_level, music.pad_target}) {
                ASSERT_TRUE(level >= 0 && level < 0.15F) << level << " in step " << music.step;
            }
            new_notes += music.lead_level > 0;
        }
        EXPECT_GT(new_notes, music.step / 10);
    }
}

// A level that jumps is heard as a click.
TEST(SynthMusic, NoNoteOfATuneStartsAtOnce) {
    for (uint8_t number = 1; number < MOOD_COUNT; ++number) {
        MusicState music = music_of(MusicMood{number});
        for (int i = 0; i < 500; ++i) {
            const float heard = music.lead_level - music.lead_rise;
            synth::next_step(music);
            ASSERT_NEAR(music.lead_level - music.lead_rise, heard, 0.00001F) << int{number} << " in step " << i;
        }
    }
}

TEST(SynthMusic, ATuneRunsSmoothlyThroughTheStartsOfItsNotes) {
    Synth synth;
    synth::switch_mood(synth.music, MusicMood::battle);
    synth.music.pad_on = synth.music.bass_on = synth.music.drums_on = false;
    std::array<int16_t, 2 * synth::SAMPLE_RATE> second;
    synth.render(second.data(), second.size());
    int sharpest = 0; // by how much the wave changes its course between two samples
    for (size_t i = 4; i < second.size(); i += 2) {
        sharpest = std::max(sharpest, std::abs(second[i] - 2 * second[i - 2] + second[i - 4]));
    }
    EXPECT_GT(sharpest, 50);
    EXPECT_LT(sharpest, 300);
}

TEST(SynthMusic, NoTunePlaysAMinorThirdOverAMajorChord) {
    const auto tone_of = [](float inc) { // 0 to 11
        return static_cast<int>(std::lround(69 + 12 * std::log2(inc * synth::SAMPLE_RATE / 440))) % 12;
    };
    for (uint8_t number = 1; number < MOOD_COUNT; ++number) {
        MusicState music = music_of(MusicMood{number});
        while (music.songs_played < 1) {
            music.lead_level = 0;
            synth::next_step(music);
            if (music.lead_level <= 0) continue;
            const auto chord_has = [&](int above) {
                return std::ranges::any_of(music.pad_inc, [&](float inc) {
                    return tone_of(inc) == (tone_of(music.lead_inc) + above + 12) % 12;
                });
            };
            ASSERT_FALSE(chord_has(-3) && chord_has(1)) << int{number} << " in step " << music.step;
        }
    }
}

TEST(SynthMusic, FindsTheTonesOfAChord) {
    const MusicState music; // C major
    const auto tones = synth::chord_tones_in_range(music, 60, 72);
    EXPECT_TRUE(std::ranges::equal(tones, std::array{60, 64, 67, 72}));
}

TEST(SynthMusic, StartsInTheTempoOfItsMood) {
    const Synth synth;
    EXPECT_EQ(synth.music.samples_per_step, synth::mood_of(synth.music).samples_per_step);
}

TEST(SynthMusic, RotatesThroughTheMenusMoods) {
    Synth synth;
    synth::switch_mood(synth.music, MusicMood::heist);
    synth.play_hub_music();
    EXPECT_TRUE(synth.music.hub_music);
    EXPECT_NE(synth.music.mood, MusicMood::heist);

    const uint32_t steps = steps_of(synth.music);
    const MusicMood first = synth.music.mood;
    for (uint32_t i = 1; i < steps; ++i) synth::next_step(synth.music);
    synth.play_hub_music(); // plays already
    EXPECT_EQ(synth.music.mood, first);
    EXPECT_EQ(synth.music.songs_played, 0u);
    synth::next_step(synth.music);
    EXPECT_NE(synth.music.mood, first);
    EXPECT_EQ(synth.music.songs_played, 1u);
    EXPECT_EQ(synth.music.samples_per_step, synth::mood_of(synth.music).samples_per_step);
    EXPECT_EQ(synth.music.step, 0u);
}

TEST(SynthMusic, SilenceStopsTheClock) {
    Synth synth;
    synth.play_game_music(MusicMood::silence);
    const std::array<int16_t, 512> silence{};
    std::array<int16_t, 512> samples;
    for (int i = 0; i < 100; ++i) synth.render(samples.data(), samples.size());
    EXPECT_EQ(samples, silence);
    EXPECT_EQ(synth.music.sample_in_step, 0u);
    EXPECT_EQ(synth.music_noise_pos, 25'600u); // the noise runs on
}

} // namespace

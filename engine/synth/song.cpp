// The plan of a song: an intro, groups of three sections for three minutes, and an ending.
#include "engine/synth/music.h"

#include "engine/base/number.h"

#include <cmath>

namespace synth {

namespace {

// Semitones that a song may move to between its groups of sections.
constexpr std::array<int8_t, 7> GENTLE_KEYS{0, 0, 5, -2, 2, -5, 3};
constexpr std::array<int8_t, 8> LIVELY_KEYS{0, 2, 5, -2, 3, -3, 7, -5};

struct Planner {
    MusicState& music;
    const Mood& mood;
    Random rng;
    float bar_seconds;
    uint32_t short_bars; // of the intro, the outro and breaks
    float seconds;       // the length planned so far

    void add(const SongSection& section) { music.sections.push(section); }
};

Planner start_plan(MusicState& music) {
    const Mood& mood = mood_of(music);
    const uint64_t number = static_cast<uint64_t>(music.mood) + 1;
    uint64_t seed = split_mix(music.songs_played);
    seed = split_mix(seed ^ ((number << 44) + number * 435));
    seed = split_mix(seed ^ music.song_seed);

    const float bar = std::fmax(static_cast<float>(mood.steps_per_bar * music.samples_per_step) / SAMPLE_RATE, 0.2F);
    const uint32_t short_bars = bar < 1.1F ? 8 : 4;
    return {music, mood, {seed | 1}, bar, short_bars, static_cast<float>(16 + 2 * short_bars) * bar};
}

void add_intro(Planner& plan) {
    const bool silent_lead = plan.rng.unit() < 0.5F;
    plan.add({.bars = plan.short_bars, .level = 0.8F, .drum_mode = DrumMode::Hushed,
              .variation = silent_lead ? LeadVariation::Rest : LeadVariation::Sparse, .counter_plucks = true});
}

int32_t next_key(Planner& plan, int32_t previous) {
    const auto draw = [&]() -> int32_t {
        if (plan.mood.gentle) return GENTLE_KEYS[plan.rng.below(GENTLE_KEYS.size())];
        return LIVELY_KEYS[plan.rng.below(LIVELY_KEYS.size())];
    };
    const int32_t key = draw();
    return key == previous && plan.rng.unit() < 0.6F ? draw() : key;
}

void add_verse(Planner& plan, int32_t key, bool first) {
    SongSection section{.key = key};
    if (!first) {
        constexpr std::array<LeadVariation, 4> VARIATIONS{LeadVariation::Composed, LeadVariation::Harmony,
                                                          LeadVariation::Sparse, LeadVariation::Improvised};
        plan.rng.step();
        section.variation = VARIATIONS[plan.rng.state & 3];
        section.counter_plucks = plan.rng.unit() < 0.6F;
        section.ornament = 0.18F;
    }
    section.seed = plan.rng.next();
    plan.add(section);
}

void add_chorus(Planner& plan, int32_t key, float ornament, bool octave_up) {
    plan.add({.seed = plan.rng.next(), .bar_offset = plan.mood.second_offset, .key = key, .ornament = ornament,
              .drum_mode = DrumMode::Full,
              .variation = octave_up ? LeadVariation::OctaveUp : LeadVariation::Composed, .counter_plucks = true,
              .fill = true});
}

void add_bridge(Planner& plan, int32_t key) {
    SongSection section{.key = key};
    switch (plan.rng.below(3)) {
    case 0: // a solo
        section.bar_offset = plan.rng.unit() < 0.5F ? 0 : plan.mood.second_offset;
        section.seed = plan.rng.next();
        section.drum_mode = DrumMode::Full;
        section.variation = LeadVariation::Improvised;
        section.counter_plucks = true;
        break;
    case 1: // a quiet solo
        section.seed = plan.rng.next();
        section.level = 0.85F;
        section.drum_mode = DrumMode::Hushed;
        section.variation = LeadVariation::Improvised;
        break;
    default: // a break without a tune
        section.bars = plan.short_bars;
        section.bar_offset = plan.mood.second_offset;
        section.level = 0.9F;
        section.variation = LeadVariation::Rest;
        section.counter_plucks = true;
        section.fill = true;
    }
    plan.add(section);
    plan.seconds += static_cast<float>(section.bars) * plan.bar_seconds;
}

void add_ending(Planner& plan, int32_t last_key) {
    const int32_t key = num::clamp(last_key + (plan.mood.gentle ? 0 : 2), -5, 7);
    plan.add({.seed = plan.rng.next(), .key = key, .ornament = 0.1F, .drum_mode = DrumMode::Full,
              .counter_plucks = true});
    add_chorus(plan, key, 0, true);
    plan.add({.bars = plan.short_bars, .level = 0.75F, .drum_mode = DrumMode::Hushed,
              .variation = LeadVariation::Sparse, .counter_plucks = true});
}

} // namespace

void plan_song(MusicState& music) {
    constexpr float FULL_LENGTH = 180; // seconds
    constexpr uint32_t MOST_GROUPS = 25;

    music.sections.clear();
    music.section_index = music.step_in_section = 0;

    Planner plan = start_plan(music);
    add_intro(plan);
    int32_t key = 0;
    for (uint32_t group = 0; group < MOST_GROUPS && (group < 2 || plan.seconds < FULL_LENGTH); ++group) {
        const bool first = group == 0;
        if (!first) key = next_key(plan, key);
        add_verse(plan, key, first);
        add_chorus(plan, key, 0.12F, group % 2 == 1);
        plan.seconds += 16 * plan.bar_seconds;
        if (!first && plan.seconds >= FULL_LENGTH) break;
        add_bridge(plan, key);
    }
    add_ending(plan, key);
}

} // namespace synth

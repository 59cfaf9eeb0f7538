#include "engine/synth/music.h"

#include "engine/base/number.h"

#include <cmath>
#include <optional>

namespace synth {

// --- Pitches ---

float note_hz(int32_t note) {
    // MIDI 0 to 11: the same on every machine, and exact octaves above.
    constexpr std::array<float, 12> LOWEST{8.175798916F, 8.661957218F, 9.177023997F, 9.722718241F,
                                           10.30086115F, 10.91338223F, 11.56232571F, 12.24985737F,
                                           12.97827180F, 13.75F,       14.56761755F, 15.43385316F};
    return LOWEST[static_cast<size_t>(note % 12)] * static_cast<float>(1u << (note / 12));
}

int32_t note_of(float hz, int32_t otherwise) {
    return hz > 1 ? num::to_i32(std::round(12 * std::log2(hz / 440) + 69)) : otherwise;
}

BoundedList<int32_t, 32> chord_tones_in_range(const MusicState& music, int32_t low, int32_t high) {
    std::array<bool, 12> in_chord{};
    for (const float inc : music.pad_inc) in_chord[static_cast<size_t>(note_of(inc * SAMPLE_RATE, 0) % 12)] = true;

    BoundedList<int32_t, 32> tones;
    for (int32_t note = low; note <= high && tones.size() < 32; ++note) {
        if (in_chord[static_cast<size_t>(note % 12)]) tones.push(note);
    }
    return tones;
}

// --- Moods ---

constexpr std::array<MusicMood, 4> HUB_MOODS{MusicMood::hub, MusicMood::dawn, MusicMood::lofi, MusicMood::stars};

bool is_hub_mood(MusicMood mood) { return std::ranges::find(HUB_MOODS, mood) != HUB_MOODS.end(); }

MusicMood draw_hub_mood(Random& rng) {
    rng.step();
    return HUB_MOODS[rng.state & 3];
}

void switch_mood(MusicState& music, MusicMood mood) {
    music.mood = mood;
    music.songs_played = 0;
    music.step = 0;
    music.sample_in_step = 0;
    music.samples_per_step = mood_of(music).samples_per_step;
    plan_song(music);
    sequencer_step(music);
}

void reseed(MusicState& music, uint64_t seed) {
    music.song_seed = split_mix(seed);
    music.rng.state = split_mix(seed ^ 0xC0FFEE00) | 1;
    music.songs_played = 0;
    plan_song(music);
}

// --- One step ---

namespace {

float semitones(int32_t count) { return note_hz(69 + count) / 440; }

// The levels and pitches that a section may put back after the mood's program has run.
struct Before {
    float lead_inc, lead_level, lead_mod_index, bass_inc, bass_level, snare_level, hat_level, kick_level;

    explicit Before(const MusicState& music)
        : lead_inc(music.lead_inc), lead_level(music.lead_level), lead_mod_index(music.lead_mod_index),
          bass_inc(music.bass_inc), bass_level(music.bass_level), snare_level(music.snare_level),
          hat_level(music.hat_level), kick_level(music.kick_level) {}
};

// Where a step stands in its section.
struct Place {
    const SongSection& section;
    uint32_t bar;
    uint32_t pos; // step in the bar
    uint32_t steps_per_bar;
    Random choices; // the same every time the section is played

    bool last_bar() const { return bar + 1 == section.bars; }
    bool off_beat() const { return pos % 2 == 1; }
};

void add_accents(MusicState& music, const Mood& mood, uint32_t step, bool new_lead) {
    if (mood.accents == Accents::None) return;
    if (new_lead) {
        music.lead_mod_index = 1.35F;
        const float hz = music.pad_inc[step % 3] * SAMPLE_RATE;
        if (step % 2 == 0 && hz > 80) pluck_arp(music, hz, 0.048F, 0.995F);
    }
    if (mood.accents == Accents::Lead) return;
    if (step % 4 == 0) strike_kick(music, 128, 0.11F);
    if (mood.accents == Accents::LeadKickSnare && step % 8 == 4) strike_snare(music, 0.052F);
}

void play_lead(MusicState& music, int32_t note, float level) {
    strike_lead(music, note, level);
    music.lead_mod_index = 1.3F;
}

// A walk over the chord's tones; true when it strikes a note.
bool improvise(MusicState& music, const Mood& mood, Place& place) {
    if (place.pos == 0 && place.bar % 2 == 0) {
        music.melody_pos = static_cast<uint32_t>(place.section.seed % 3) + (place.bar % 4 == 0 ? 2 : 3);
    }
    if (place.bar % 4 == 3 && place.pos > place.steps_per_bar / 2) return false;
    const float chance = mood.gentle ? 0.32F : 0.45F;
    if (place.pos != 0 && place.choices.unit() >= chance) return false;

    const auto tones = chord_tones_in_range(music, 64, 88);
    const int32_t last = static_cast<int32_t>(tones.size()) - 1;
    const std::array<int32_t, 5> moves{-2, -1, place.bar & 2 ? -1 : 1, 1, 2};
    int32_t pos = static_cast<int32_t>(music.melody_pos) + moves[place.choices.below(5)];
    pos = std::abs(pos);
    if (pos > last) pos = std::max(2 * last - pos, 0);
    music.melody_pos = static_cast<uint32_t>(pos);

    const float touch = 0.9F + 0.002F * static_cast<float>(place.choices.below(100));
    play_lead(music, tones[music.melody_pos], (place.pos == 0 ? 0.062F : 0.05F) * touch);
    return true;
}

// A short note near the last one, where the tune leaves room.
bool add_ornament(MusicState& music, Place& place) {
    if (!place.off_beat() || place.choices.unit() >= place.section.ornament) return false;
    auto tones = chord_tones_in_range(music, music.lead_note - 5, music.lead_note + 5);
    tones.remove_if([&](int32_t note) { return note == music.lead_note; });
    if (tones.empty()) return false;
    play_lead(music, tones[place.choices.below(static_cast<uint32_t>(tones.size()))], 0.034F);
    return true;
}

// `new_lead`: the mood's program struck a note. Returns whether one sounds after the section has had its say.
bool vary_lead(MusicState& music, const Mood& mood, Place& place, const Before& before, bool new_lead) {
    const auto keep_old = [&] {
        music.lead_inc = before.lead_inc;
        music.lead_level = before.lead_level;
        return false;
    };
    const int32_t note = note_of(music.lead_inc * SAMPLE_RATE, 60);

    switch (place.section.variation) {
    case LeadVariation::Composed:
        return new_lead || add_ornament(music, place);
    case LeadVariation::OctaveUp:
        if (!new_lead) return add_ornament(music, place);
        if (note <= 79) {
            music.lead_inc *= 2;
            music.lead_level *= 0.85F;
        }
        return true;
    case LeadVariation::Sparse:
        return place.pos == 0 || place.pos == place.steps_per_bar / 2 ? new_lead : keep_old();
    case LeadVariation::Harmony:
        if (!new_lead) return false;
        if (const auto below = chord_tones_in_range(music, note - 9, note - 1); !below.empty()) {
            play_lead(music, below.back(), music.lead_level * 0.92F);
        }
        return true;
    case LeadVariation::Improvised:
        keep_old();
        return improvise(music, mood, place);
    case LeadVariation::Rest:
        return keep_old();
    }
    return new_lead;
}

void vary_drums(MusicState& music, const Mood& mood, const Place& place, const Before& before) {
    switch (place.section.drum_mode) {
    case DrumMode::Hushed:
        music.snare_level = before.snare_level;
        music.kick_level = before.kick_level;
        if (music.hat_level > before.hat_level) music.hat_level *= 0.4F;
        return;
    case DrumMode::Composed:
        if (!mood.driving) break;
        if (music.kick_level > before.kick_level) music.kick_level *= 0.7F;
        if (music.snare_level > before.snare_level) music.snare_level *= 0.7F;
        break;
    case DrumMode::Full:
        if (!mood.driving && (place.pos == 0 || (!mood.gentle && place.pos == place.steps_per_bar / 2))) {
            strike_kick(music, 120, mood.gentle ? 0.055F : 0.085F);
        }
        if (place.off_beat() && music.hat_level <= before.hat_level) music.hat_level = 0.011F;
        break;
    }
    if (place.section.fill && place.last_bar() && place.pos + 3 >= place.steps_per_bar) {
        const float rise = static_cast<float>(place.pos + 3 - place.steps_per_bar);
        strike_snare(music, (rise * 0.012F + 0.024F) * (mood.gentle ? 0.6F : 1.0F));
    }
}

void add_counter_pluck(MusicState& music, const Place& place) {
    if (!place.section.counter_plucks || !place.off_beat() || music.mood == MusicMood::battle) return;
    const auto tones = chord_tones_in_range(music, 57, 81);
    const size_t index = (place.pos / 2 + 2 * place.bar) % tones.size();
    const int32_t note = place.bar % 2 == 1 ? tones[tones.size() - 1 - index] : tones[index];
    pluck_arp(music, note_hz(note), 0.034F, 0.996F);
}

void treat_step(MusicState& music, const Mood& mood, Place& place, const Before& before, bool new_lead) {
    if (vary_lead(music, mood, place, before, new_lead)) {
        music.lead_note = note_of(music.lead_inc * SAMPLE_RATE, 60);
    }
    if (!place.section.bass_follow) {
        music.bass_inc = before.bass_inc;
        music.bass_level = before.bass_level;
    }
    vary_drums(music, mood, place, before);
    add_counter_pluck(music, place);

    music.music_target = place.section.level;
    if (music.section_index + 1 == music.sections.size()) {
        const float played = static_cast<float>(music.step_in_section) /
                             static_cast<float>(place.section.bars * place.steps_per_bar);
        music.music_target *= 1 - 0.45F * played;
    }
}

void end_song(MusicState& music) {
    ++music.songs_played;
    if (music.hub_music && is_hub_mood(music.mood)) {
        const uint64_t played = music.songs_played;
        MusicMood next = music.mood;
        while (next == music.mood) next = draw_hub_mood(music.rng);
        switch_mood(music, next);
        music.songs_played = played; // the rotation goes on: not the new mood's first song
    }
    plan_song(music);
}

} // namespace

void sequencer_step(MusicState& music) {
    if (music.mood == MusicMood::silence) {
        music.bass_level = music.pad_target = music.lead_level = music.lead_rise = 0;
        music.snare_level = music.hat_level = music.kick_level = 0;
        return;
    }
    const Mood& mood = mood_of(music);
    const Before before(music);
    std::optional<Place> place;
    uint32_t step = music.step;
    if (music.section_index < music.sections.size()) {
        const SongSection& section = music.sections[music.section_index];
        const uint32_t in_section = music.step_in_section;
        place.emplace(section, in_section / mood.steps_per_bar, in_section % mood.steps_per_bar, mood.steps_per_bar,
                      Random{split_mix(section.seed ^ split_mix(in_section)) | 1});
        step = in_section + mood.steps_per_bar * section.bar_offset;
        music.transpose = semitones(section.key);
    }

    mood.program(music, step);
    const bool new_lead = music.lead_level > before.lead_level + 0.005F;
    add_accents(music, mood, step, new_lead);
    if (place) treat_step(music, mood, *place, before, new_lead);
    music.lead_rise += music.lead_level - before.lead_level;
    music.lead_mod_rise += music.lead_mod_index - before.lead_mod_index;
}

void next_step(MusicState& music) {
    ++music.step;
    if (!music.sections.empty()) {
        ++music.step_in_section;
        if (music.step_in_section >= music.sections[music.section_index].bars * mood_of(music).steps_per_bar) {
            ++music.section_index;
            music.step_in_section = 0;
        }
        if (music.section_index >= music.sections.size()) end_song(music);
    }
    sequencer_step(music);
}

} // namespace synth

// What each mood plays at every step. A voice that a step does not strike rings on.
#include "engine/synth/music.h"

#include "engine/base/table.h"

#include <algorithm>

namespace synth {

// --- Voices ---

namespace {

float inc_of(int32_t note) { return note_hz(note) / SAMPLE_RATE; }

bool is_one_of(uint32_t value, std::initializer_list<uint32_t> list) {
    return std::ranges::find(list, value) != list.end();
}

// A root with its fifth and octave.
constexpr Chord drone(uint8_t root) {
    return {root, static_cast<uint8_t>(root + 12), static_cast<uint8_t>(root + 19), static_cast<uint8_t>(root + 24)};
}

} // namespace

void set_pad(MusicState& music, const Chord& chord, float target) {
    for (size_t i = 0; i < 3; ++i) music.pad_inc[i] = inc_of(chord[i + 1]);
    music.pad_target = target;
}

void strike_bass(MusicState& music, int32_t note, float level) {
    music.bass_inc = inc_of(note);
    music.bass_level = level;
}

void strike_lead(MusicState& music, int32_t note, float level) {
    music.lead_inc = inc_of(note);
    music.lead_level = level;
}

void strike_kick(MusicState& music, float hz, float level) {
    music.kick_phase = 0;
    music.kick_freq = hz;
    music.kick_level = level;
}

void strike_snare(MusicState& music, float level) {
    music.snare_phase = 0;
    music.snare_level = level;
}

void pluck_arp(MusicState& music, float hz, float amp, float decay) {
    if (music.arp_on) excite_pluck(music.arp, music.rng, hz * music.transpose, amp, decay);
}

// --- The menus' moods ---

void apply_chord(MusicState& music, uint32_t step, const Chords<16>& chords, const Melody<16>& melody,
                 float lead_level, float arp_level, float pad_target) {
    const uint32_t bar = (step >> 3) & 15;
    const uint32_t beat = step & 7;
    const Chord& chord = chords[bar];
    set_pad(music, chord, pad_target);

    const int32_t root = chord[0] > 47 ? chord[0] - 12 : chord[0];
    if (beat == 0) strike_bass(music, root, 0.07F);
    if (beat == 4) strike_bass(music, root + 7, 0.045F);
    if (beat == 6 && bar % 2 == 1) strike_bass(music, root + 12, 0.032F);

    if (const int32_t note = melody[bar][beat]; note > 0) {
        strike_lead(music, note, beat == 0 ? lead_level : lead_level * 0.82F);
        music.lead_mod_index = 1.2F;
    }

    constexpr std::array<uint8_t, 8> ARP{1, 2, 3, 2, 1, 2, 3, 2};
    const bool high = beat == 2 || beat == 6;
    const float arp_amp = beat % 4 == 0 ? arp_level : arp_level * 0.7F;
    pluck_arp(music, note_hz(chord[ARP[beat]] + (high ? 12 : 0)), arp_amp, 0.9955F);
    if (high) music.hat_level = std::max(music.hat_level, 0.008F);
}

namespace {

void play_hub(MusicState& music, uint32_t step) {
    apply_chord(music, step, HUB_CHORDS, HUB_MELODY, 0.058F, 0.034F, 0.022F);
}

void play_dawn(MusicState& music, uint32_t step) {
    apply_chord(music, step, DAWN_CHORDS, DAWN_MELODY, 0.06F, 0.04F, 0.02F);
}

void play_lofi(MusicState& music, uint32_t step) {
    apply_chord(music, step, LOFI_CHORDS, LOFI_MELODY, 0.052F, 0.03F, 0.024F);
    const uint32_t beat = step & 7;
    if (beat == 0) strike_kick(music, 112, 0.085F);
    if (beat == 5) strike_kick(music, 112, 0.06F);
    if (beat == 4) strike_snare(music, 0.032F);
    if (beat % 2 == 1) music.hat_level = 0.014F;
}

void play_stars(MusicState& music, uint32_t step) {
    apply_chord(music, step, STARS_CHORDS, STARS_MELODY, 0.05F, 0.036F, 0.026F);
}

// --- The games' moods ---

void play_waltz(MusicState& music, uint32_t step) {
    struct Tone {
        uint8_t voice; // of the chord
        uint8_t up;    // semitones
    };
    constexpr std::array<std::array<Tone, 6>, 4> FIGURES{{
        {{{3, 0}, {2, 0}, {3, 2}, {3, 0}, {2, 0}, {1, 0}}},
        {{{1, 12}, {3, 0}, {2, 0}, {3, 0}, {2, 0}, {1, 0}}},
        {{{3, 5}, {3, 4}, {3, 2}, {3, 0}, {2, 0}, {3, 0}}},
        {{{3, 2}, {3, 0}, {2, 0}, {1, 0}, {2, 0}, {3, 0}}},
    }};
    const uint32_t bar = step / 6;
    const uint32_t pos = step % 6;
    const uint32_t figure = bar / 4 % 4;
    const Chord& chord = WALTZ_CHORDS[bar % 16];
    const bool after_beat = pos == 2 || pos == 4;

    set_pad(music, chord, after_beat ? 0.028F : 0.012F);
    if (pos == 0) strike_bass(music, chord[0] - 12, 0.075F);
    if (pos == 3) strike_bass(music, chord[0] - 5, 0.05F);
    if (pos != 1 || figure == 2) {
        const Tone tone = FIGURES[figure][pos];
        strike_lead(music, chord[tone.voice] + tone.up, pos == 0 ? 0.062F : 0.042F);
    }
    if (after_beat || (pos == 5 && bar % 4 == 3)) music.hat_level = 0.018F;
}

void play_balkan(MusicState& music, uint32_t step) {
    constexpr std::array<uint8_t, 4> ROOTS{50, 50, 55, 57};
    constexpr std::array<uint8_t, 8> SCALE{62, 63, 66, 67, 69, 70, 72, 74};
    const uint32_t bar = step / 7;
    const uint32_t pos = step % 7;
    const uint8_t root = ROOTS[bar % 4];

    set_pad(music, drone(root), 0.018F);
    if (pos == 0) strike_bass(music, root - 12, 0.075F);
    if (pos == 2 || pos == 4) strike_bass(music, root - 5, 0.05F);
    strike_lead(music, SCALE[(bar % 4 + 2 * pos) % 8], pos == 0 || pos == 4 ? 0.062F : 0.036F);
    if (pos == 0 || pos == 2 || pos == 4) music.hat_level = 0.016F;
}

void play_storm(MusicState& music, uint32_t step) {
    constexpr std::array<uint8_t, 8> VOICES{0, 2, 1, 3, 2, 3, 1, 2};
    const Chord& chord = STORM_CHORDS[step / 8 % 4];

    set_pad(music, chord, 0.015F);
    if (step % 2 == 0) {
        strike_bass(music, chord[0] - (step & 2 ? 5 : 12), 0.065F);
    } else {
        music.hat_level = 0.015F;
    }
    strike_lead(music, chord[VOICES[step % 8]] + 12, 0.048F);
}

void play_groove(MusicState& music, uint32_t step) {
    const uint32_t beat = step % 8;
    const Chord& chord = GROOVE_CHORDS[step / 8 % 4];

    set_pad(music, chord, 0.02F);
    if (beat == 0) strike_bass(music, chord[0] - 12, 0.072F);
    if (beat == 3 || beat == 6) strike_bass(music, chord[0] - 5, 0.072F);
    if (beat != 2 && beat != 5) strike_lead(music, chord[(step + step / 8) % 4] + 12, 0.052F);
    if (step % 2 == 1) music.hat_level = 0.02F;
}

void play_bossa(MusicState& music, uint32_t step) {
    const uint32_t beat = step % 8;
    const Chord& chord = BOSSA_CHORDS[step / 8 % 4];

    set_pad(music, chord, is_one_of(beat, {0, 3, 6}) ? 0.028F : 0.01F);
    if (beat == 0) strike_bass(music, chord[0] - 12, 0.075F);
    if (beat == 4) strike_bass(music, chord[0] - 5, 0.075F);
    if (is_one_of(beat, {0, 2, 3, 5, 6})) strike_lead(music, chord[step % 4] + 12, 0.05F);
    music.hat_level = step % 2 == 1 ? 0.022F : 0.01F;
}

void play_heist(MusicState& music, uint32_t step) {
    constexpr std::array<uint8_t, 16> WALK{40, 43, 45, 46, 47, 46, 45, 43, 45, 48, 50, 51, 52, 50, 48, 47};
    const uint32_t pos = step % 16;

    set_pad(music, pos < 8 ? Chord{0, 64, 67, 74} : Chord{0, 69, 72, 76}, pos == 2 || pos == 10 ? 0.026F : 0.008F);
    if (step % 2 == 0) strike_bass(music, WALK[pos], 0.082F);
    if (pos == 0) strike_lead(music, 76, 0.048F);
    if (pos == 3) strike_lead(music, 79, 0.048F);
    if (pos == 6) strike_lead(music, 78, 0.048F);
    if (pos == 12) strike_lead(music, 76, 0.048F);
    if (step % 4 == 2) music.hat_level = 0.018F;
}

void play_quest(MusicState& music, uint32_t step) {
    const uint32_t beat = step % 8;
    const uint32_t bar = step / 8 % 8;
    const Chord& chord = QUEST_CHORDS[bar];

    set_pad(music, chord, is_one_of(beat, {0, 3, 6}) ? 0.028F : 0.014F);
    if (beat == 0) strike_bass(music, chord[0], 0.085F);
    if (is_one_of(beat, {3, 4, 6})) strike_bass(music, chord[0] + 7, 0.055F);
    if (const int32_t note = QUEST_MELODY[bar][beat]) strike_lead(music, note, beat == 0 ? 0.072F : 0.054F);
    if (beat == 0) music.hat_level = 0.022F;
    if (is_one_of(beat, {3, 4, 6})) music.hat_level = 0.014F;
}

void play_raga(MusicState& music, uint32_t step) {
    constexpr std::array<uint8_t, 8> SCALE{62, 63, 66, 67, 69, 70, 73, 74};
    constexpr std::array<uint8_t, 32> LINE{0, 2, 3, 4, 3, 2, 1, 0, 4, 5, 6, 7, 6, 4, 3, 2,
                                           2, 3, 4, 5, 4, 3, 2, 1, 7, 6, 4, 3, 2, 1, 0, 4};
    const uint32_t beat = step % 8;

    set_pad(music, {38, 50, 57, 62}, 0.02F);
    if (beat == 0) strike_bass(music, 38, 0.08F);
    if (beat == 3) strike_bass(music, 45, 0.055F);
    if (beat == 6) strike_bass(music, 43, 0.055F);
    strike_lead(music, SCALE[LINE[step % 32]], step % 2 == 0 ? 0.062F : 0.044F);
    if (beat == 1 || beat == 5) music.hat_level = 0.013F;
    if (beat == 2 || beat == 7) music.hat_level = 0.022F;
}

void play_barcarolle(MusicState& music, uint32_t step) {
    struct Tone {
        uint8_t voice;
        uint8_t up;
    };
    constexpr std::array<std::array<Tone, 6>, 4> FIGURES{{
        {{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {2, 0}, {1, 0}}},
        {{{1, 0}, {2, 0}, {3, 0}, {2, 12}, {3, 0}, {1, 0}}},
        {{{3, 12}, {2, 0}, {1, 0}, {2, 0}, {3, 12}, {2, 0}}},
        {{{0, 0}, {2, 0}, {3, 12}, {1, 0}, {2, 0}, {3, 0}}},
    }};
    const uint32_t bar = step / 6;
    const uint32_t pos = step % 6;
    const Chord& chord = BARCAROLLE_CHORDS[bar % 16];
    const bool stressed = pos == 0 || pos == 3;

    set_pad(music, chord, stressed ? 0.025F : 0.013F);
    if (pos == 0) strike_bass(music, chord[0] - 12, 0.07F);
    if (pos == 3) strike_bass(music, chord[0] - 5, 0.046F);
    const Tone tone = FIGURES[bar / 4 % 4][pos];
    strike_lead(music, chord[tone.voice] + tone.up, stressed ? 0.056F : 0.036F);
    if (pos == 2 || pos == 5) music.hat_level = 0.01F;
}

void play_battle(MusicState& music, uint32_t step) {
    constexpr std::array<uint8_t, 8> VOICES{0, 1, 2, 3, 2, 3, 1, 2};
    const uint32_t beat = step % 8;
    const uint32_t bar = step / 8 % 16;
    const bool stressed = step % 4 == 0;
    const Chord& chord = BATTLE_CHORDS[bar];

    set_pad(music, chord, (step & 96) == 64 ? 0.036F : 0.028F);
    if (beat == 0) strike_bass(music, chord[0] - 12, 0.095F);
    if (beat == 4) strike_bass(music, chord[0] - 12, 0.075F);
    if (beat == 3 || beat == 6) strike_bass(music, chord[0] - 5, 0.052F);
    const bool high = beat == 3 || beat == 5;
    pluck_arp(music, note_hz(chord[VOICES[beat]] + (high ? 12 : 0)), stressed ? 0.085F : 0.058F, 0.9965F);
    if (const int32_t note = BATTLE_MELODY[bar][beat]) {
        strike_lead(music, note, stressed ? 0.084F : 0.064F);
        music.lead_mod_index = 1.65F;
    }

    if (beat == 0) strike_kick(music, 132, 0.14F);
    if (beat == 4 || (beat == 3 && bar % 2 == 1)) strike_kick(music, 132, 0.1F);
    if (beat == 2 || beat == 6) strike_snare(music, 0.068F);
    if (step % 32 == 31) strike_snare(music, 0.045F);
    if (step % 2 == 1) music.hat_level = 0.022F;
    if (stressed) music.hat_level = 0.012F;
}

void play_chant(MusicState& music, uint32_t step) {
    constexpr std::array<uint8_t, 16> ROOTS{42, 42, 45, 42, 47, 45, 42, 42, 49, 47, 45, 42, 45, 47, 49, 42};
    const uint32_t beat = step % 8;
    const uint32_t bar = step / 8 % 16;
    const uint8_t root = ROOTS[bar];

    set_pad(music, drone(root), (step & 96) == 64 ? 0.028F : 0.021F);
    if (beat == 0) strike_bass(music, root, 0.072F);
    if (beat == 4 && bar % 2 == 1) strike_bass(music, root + 7, 0.044F);
    if (const int32_t note = CHANT_MELODY[bar][beat]) strike_lead(music, note, beat == 0 ? 0.058F : 0.044F);
    if (beat == 4 || step % 32 == 30) music.hat_level = 0.009F;
}

void play_street(MusicState& music, uint32_t step) {
    const uint32_t beat = step % 8;
    const uint32_t bar = step / 8 % 16;
    const Chord& chord = STREET_CHORDS[bar];

    set_pad(music, chord, beat == 2 || beat == 6 ? 0.025F : 0.011F);
    if (beat == 0) strike_bass(music, chord[0] - 12, 0.082F);
    if (is_one_of(beat, {3, 4, 6})) strike_bass(music, chord[0] - 5, 0.056F);
    if (const int32_t note = STREET_MELODY[bar][beat]) strike_lead(music, note, step % 4 == 0 ? 0.066F : 0.048F);
    if (beat == 1 || beat == 5 || step % 32 == 30) music.hat_level = 0.014F;
    if (beat == 2 || beat == 7) music.hat_level = 0.024F;
}

void play_synthwave(MusicState& music, uint32_t step) {
    const uint32_t beat = step % 8;
    const uint32_t bar = step / 8 % 16;
    const bool stressed = step % 4 == 0;
    const Chord& chord = SYNTHWAVE_CHORDS[bar];

    set_pad(music, chord, stressed ? 0.032F : 0.014F);
    if (step % 2 == 0) {
        strike_bass(music, chord[0] - 12, 0.088F);
    } else {
        strike_bass(music, chord[0], 0.058F);
    }
    if (const int32_t note = SYNTHWAVE_MELODY[bar][beat]) strike_lead(music, note, stressed ? 0.072F : 0.054F);
    if (beat == 2 || beat == 6) music.hat_level = 0.026F;
    if (beat == 7 || (bar % 4 == 3 && (beat == 4 || beat == 5))) music.hat_level = 0.014F;
}

void play_silence(MusicState&, uint32_t) {}

using enum Accents;

constexpr auto MOODS = table_by_kind<MusicMood::stars, Mood>({
    // samples per step, steps per bar, second sections from bar, gentle, driving
    {MusicMood::silence, {8820, 8, 2, false, false, None, play_silence}},
    {MusicMood::hub, {7938, 8, 8, true, false, None, play_hub}},
    {MusicMood::waltz, {7056, 6, 8, true, false, Lead, play_waltz}},
    {MusicMood::balkan, {6174, 7, 2, false, false, Lead, play_balkan}},
    {MusicMood::storm, {5512, 8, 2, false, false, Lead, play_storm}},
    {MusicMood::groove, {5953, 8, 2, false, true, LeadKickSnare, play_groove}},
    {MusicMood::bossa, {6394, 8, 2, false, false, Lead, play_bossa}},
    {MusicMood::heist, {6615, 8, 1, false, false, Lead, play_heist}},
    {MusicMood::quest, {5733, 8, 4, false, true, LeadKick, play_quest}},
    {MusicMood::raga, {5292, 8, 2, false, true, LeadKick, play_raga}},
    {MusicMood::barcarolle, {6835, 6, 8, true, false, Lead, play_barcarolle}},
    {MusicMood::battle, {5071, 8, 8, false, true, None, play_battle}},
    {MusicMood::chant, {8379, 8, 8, true, false, Lead, play_chant}},
    {MusicMood::street, {5292, 8, 8, false, true, LeadKickSnare, play_street}},
    {MusicMood::synthwave, {4940, 8, 8, false, true, LeadKickSnare, play_synthwave}},
    {MusicMood::dawn, {7276, 8, 8, true, false, None, play_dawn}},
    {MusicMood::lofi, {6615, 8, 8, false, true, None, play_lofi}},
    {MusicMood::stars, {8820, 8, 8, true, false, None, play_stars}},
});

} // namespace

const Mood& mood_of(const MusicState& music) { return MOODS[static_cast<size_t>(music.mood)]; }

} // namespace synth

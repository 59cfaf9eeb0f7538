// How the music is made: what a mood is like, and the pieces that its tune is put together from.
#pragma once

#include "engine/base/bounded_list.h"
#include "engine/synth/music_tables.h"
#include "engine/synth/synth.h"

namespace synth {

// Drums and plucks that come on top of what a mood composes.
enum class Accents : uint8_t { None, Lead, LeadKick, LeadKickSnare };

struct Mood {
    uint32_t samples_per_step;
    uint32_t steps_per_bar;
    uint32_t second_offset; // the bar of its patterns at which a song's second sections start
    bool gentle;            // softer drums, calmer tunes, closer keys
    bool driving;           // its own drums carry it
    Accents accents;
    void (*program)(MusicState& music, uint32_t step);
};

const Mood& mood_of(const MusicState& music);

// The calm moods that the menus take turns between.
bool is_hub_mood(MusicMood mood);
MusicMood draw_hub_mood(Random& rng);

// Moves on to the next step, through the sections of the song and from song to song.
void next_step(MusicState& music);

// --- Pitches ---

float note_hz(int32_t note);
// The nearest MIDI number, or `otherwise` below 1 Hz.
int32_t note_of(float hz, int32_t otherwise);
// The notes from low to high that belong to the current chord.
BoundedList<int32_t, 32> chord_tones_in_range(const MusicState& music, int32_t low, int32_t high);

// --- Voices ---

void set_pad(MusicState& music, const Chord& chord, float target);
void strike_bass(MusicState& music, int32_t note, float level);
void strike_lead(MusicState& music, int32_t note, float level);
void strike_kick(MusicState& music, float hz, float level);
void strike_snare(MusicState& music, float level);
void pluck_arp(MusicState& music, float hz, float amp, float decay);

// What the menus' moods have in common: a chord and a bar of tune for each of 16 bars.
void apply_chord(MusicState& music, uint32_t step, const Chords<16>& chords, const Melody<16>& melody,
                 float lead_level, float arp_level, float pad_target);

} // namespace synth

// The synthesiser: procedural music and short sound effects, 44100 stereo frames a second.
//
// The app owns one Synth that never sounds: games and screens push effects into it and ask for music. Once a frame
// synth::send_commands moves all that into a second one, from which the audio thread renders.
#pragma once

#include "engine/base/bounded_list.h"
#include "engine/base/random.h"
#include "engine/synth/mood.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace synth {

constexpr uint32_t SAMPLE_RATE = 44100;
constexpr uint32_t NOISE_SIZE = 2 * SAMPLE_RATE;

} // namespace synth

enum class ToneWave : uint8_t { Sine, Square, Triangle, Saw };
enum class NoiseFilter : uint8_t { LowPass, HighPass, BandPass };

// --- Voices ---

// A queued note. Frequency and amplitude take their factor after every sample.
struct ToneNote {
    float freq = 440; // Hz
    float glide = 1;
    float amp = 0;
    float decay = 1;
    float phase = 0; // 0..1
    uint32_t samples_left = 0;
    uint32_t delay = 0; // samples before it starts
    ToneWave wave = ToneWave::Sine;
};

// Second-order filter, divided by a0, with its last two inputs and outputs.
struct Biquad {
    float b0 = 0, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
    float x1 = 0, x2 = 0, y1 = 0, y2 = 0;
};

// Filtered noise that dies away.
struct NoiseBurst {
    Biquad filter;
    float amp = 0;
    float decay = 1;
    uint32_t samples_left = 0;
    uint32_t delay = 0;
    uint32_t pos = 0; // in the noise table
};

// Filtered noise without an end: wind, rain, crickets.
struct AmbienceBed {
    Biquad filter;
    float level = 0;
    float target = 0; // the level that `level` moves towards
    uint32_t pos = 0; // in the noise table
};

// A plucked string: noise that runs round a delay line and loses its edge on every pass.
struct PluckVoice {
    std::array<float, 1024> line{};
    uint32_t period = 128; // the used length of the line
    uint32_t pos = 0;
    float prev = 0;
    float decay = 0.996F;
    float amp = 0;
    uint32_t samples_left = 0; // 0: idle
};

// --- Music ---

enum class DrumMode : uint8_t { Hushed, Composed, Full };

// What a section does with the tune that its mood composes.
enum class LeadVariation : uint8_t {
    Composed,
    OctaveUp,
    Sparse,    // only the bar's first and middle notes
    Harmony,   // a chord tone below the tune
    Improvised,
    Rest,
};

// A few bars of a song.
struct SongSection {
    uint64_t seed = 0;
    uint32_t bars = 8;
    uint32_t bar_offset = 0; // the bar of the mood's patterns at which it starts
    int32_t key = 0;         // semitones
    float ornament = 0;      // chance of a grace note on an off-beat
    float level = 1;
    DrumMode drum_mode = DrumMode::Composed;
    LeadVariation variation = LeadVariation::Composed;
    bool bass_follow = true;
    bool counter_plucks = false;
    bool fill = false;

    bool operator==(const SongSection&) const = default;
};

// The sequencer sets pitches and levels at every step; the render lets them swing and fade until the next one.
// An "inc" is a frequency divided by the sample rate, a phase runs from 0 to 1.
struct MusicState {
    // The song.
    MusicMood mood = MusicMood::hub;
    bool hub_music = false; // the menus' rotation of calm moods
    Random rng{0x51A7C0DE98765432};
    uint64_t song_seed = 0x7A1E5EED00000001;
    uint64_t songs_played = 0; // in this mood
    BoundedList<SongSection, 79> sections;
    uint32_t section_index = 0;
    uint32_t step_in_section = 0;

    // The clock.
    uint32_t samples_per_step = 6615;
    uint32_t sample_in_step = 0;
    uint32_t step = 0; // since the mood started

    // Which voices are heard.
    bool lead_on = true;
    bool arp_on = false;
    bool pad_on = true;
    bool bass_on = true;
    bool drums_on = true;

    float music_level = 1;
    float music_target = 1;
    float transpose = 1; // factor on the pitches of lead, pad and bass

    float lead_inc = 440.0F / synth::SAMPLE_RATE;
    float lead_phase = 0;
    float lead_mod_phase = 0;
    float lead_mod_index = 0;
    float lead_level = 0;
    float lead_decay = 0.99986F;
    // What a new note's level and modulation still lack, so that it starts without a click.
    float lead_rise = 0;
    float lead_mod_rise = 0;
    float vibrato_phase = 0;
    int32_t lead_note = 72;  // the last one, as a MIDI number
    uint32_t melody_pos = 3; // of an improvised lead, in its list of chord tones

    PluckVoice arp;

    std::array<float, 3> pad_inc{261.63F / synth::SAMPLE_RATE, 329.63F / synth::SAMPLE_RATE,
                                 392.0F / synth::SAMPLE_RATE};
    std::array<float, 3> pad_phase_a{};
    std::array<float, 3> pad_phase_b{0.17F, 0.43F, 0.71F};
    float pad_level = 0;
    float pad_target = 0.025F;
    float pad_filter_a = 0;
    float pad_filter_b = 0;
    float pad_lfo_phase = 0;

    float bass_inc = 110.0F / synth::SAMPLE_RATE;
    float bass_phase = 0;
    float bass_level = 0;
    float bass_decay = 0.99982F;
    float bass_filter = 0;

    float kick_phase = 0;
    float kick_freq = 130; // Hz
    float kick_level = 0;
    float snare_phase = 0;
    float snare_level = 0;
    float hat_level = 0;
    float hat_decay = 0.9985F;
    float last_noise = 0;

    std::array<float, 1861> echo_left{};
    std::array<float, 2579> echo_right{};
    uint32_t echo_left_pos = 0;
    uint32_t echo_right_pos = 0;
    float echo_left_damped = 0;
    float echo_right_damped = 0;
};

// --- The synthesiser ---

struct Synth {
    // Plans the first song.
    Synth();

    // --- Sounds: nothing is queued while muted ---

    // Seconds, and volumes up to 1; the pitch glides from f0 to f1 Hz while the note dies away.
    void push_tone(ToneWave wave, float f0, float f1, float seconds, float volume);
    void push_tone_at(ToneWave wave, float f0, float f1, float seconds, float volume, float delay);
    void push_noise_burst(NoiseFilter kind, float freq, float q, float volume, float seconds, float delay = 0);
    // A note with a fade of its own.
    void push_note(const ToneNote& note);
    // Plucks the next of three strings; decay 0.92 (dull) to 0.9985 (ringing).
    void pluck(float freq, float amp, float decay);

    void sfx_ui_click(bool confirm);
    void sfx_jingle(bool major);
    void sfx_hit(bool heavy);
    void sfx_arrow();
    void sfx_boom();
    void sfx_coin();
    void sfx_chime();
    void sfx_thump();
    void sfx_hurt();
    void sfx_slash(bool heavy);
    // The sound words of cart scripts; an unknown word gives a plain blip.
    void sfx_named(std::string_view word);

    // --- Music ---

    // Starts the menus' music, or leaves it playing.
    void play_hub_music();
    // For a game that starts: ends the menus' music and the ambience, and changes the mood unless it plays already.
    void play_game_music(MusicMood mood);
    // Wind, rain and the like fall silent at once.
    void cut_ambience();

    // --- Samples ---

    // Fills `count` values, left and right in turn (an odd last one stays as it is), and moves on by count / 2 frames.
    void render(int16_t* samples, uint32_t count);

    // Requests from the app's side.
    std::optional<uint64_t> reseed_request;
    bool muted = false;
    bool music_on = true; // effects sound either way
    bool ambience_cut = false;

    MusicState music;

    // Effects that wait or sound, oldest first.
    BoundedList<ToneNote, 24> tones;
    BoundedList<NoiseBurst, 32> noise_bursts;
    std::array<PluckVoice, 3> plucks;
    uint32_t pluck_next = 0;
    uint32_t arrow_cooldown = 0; // samples before the next arrow may sound
    AmbienceBed bed_low;
    AmbienceBed bed_high;

    Random rng;
    // White noise in [-1, 1), the same for all; every noisy voice reads it at a place of its own.
    std::span<const float, synth::NOISE_SIZE> noise_table;
    uint32_t music_noise_pos = 0;
};

namespace synth {

// Moves what the app's side asked for into the side that sounds. `rendered`: frames rendered since the last call.
void send_commands(Synth& app, Synth& sounding, uint32_t rendered);

// Restarts the music in another mood.
void switch_mood(MusicState& music, MusicMood mood);
// Other songs from now on.
void reseed(MusicState& music, uint64_t seed);

// A new plan for the mood, the seed and the number of songs played.
void plan_song(MusicState& music);
// Sets the voices for the current step.
void sequencer_step(MusicState& music);

// The note that Synth::push_tone queues, with its times in samples.
ToneNote make_tone(ToneWave wave, float f0, float f1, uint32_t samples, float volume, uint32_t delay = 0);
// Fills a string with noise and lets it ring for 1.1 s.
void excite_pluck(PluckVoice& voice, Random& rng, float freq, float amp, float decay);

} // namespace synth

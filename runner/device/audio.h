// Sound on the handheld: a second synthesiser, which a thread renders from, and the audio bridge, a program of its own
// that plays what it reads: 16-bit samples, left and right in turn, 44,100 pairs a second.
//
// Without the bridge the program stays silent, and nobody is told.
#pragma once

#include "engine/synth/synth.h"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <sys/types.h>
#include <thread>

// Between the main thread and the audio thread; guarded by the lock.
struct SharedSynth {
    std::mutex lock;
    Synth synth;
    uint32_t rendered_frames = 0; // since the last sync_audio
};

struct AudioOutput {
    pid_t child = -1; // leads a process group of its own; -1: none
    int input = -1;   // the bridge's, until the thread has it
    std::shared_ptr<SharedSynth> shared = std::make_shared<SharedSynth>();
    std::thread thread; // started by the first sync_audio
};

namespace miyoo {

// Starts "keplow-audio.sh", which stands beside the program.
AudioOutput start_audio(const std::filesystem::path& program_folder);
// Once a frame: moves what the App has asked for to the synthesiser that sounds.
void sync_audio(AudioOutput& audio, Synth& app);
// Renders and writes until the reader is gone; never more than 4096 frames ahead of the clock.
void audio_thread(std::shared_ptr<SharedSynth> shared, int output);
// Ends the bridge, and with it the thread.
void stop_audio(AudioOutput& audio);

} // namespace miyoo

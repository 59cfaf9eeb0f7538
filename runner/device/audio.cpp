#include "runner/device/audio.h"

#include "engine/base/process.h"
#include "runner/device/thread.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <string>
#include <utility>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace miyoo {

namespace {

using Clock = std::chrono::steady_clock;

constexpr uint32_t BLOCK_FRAMES = 256;
constexpr uint32_t MOST_FRAMES_AHEAD = 4096;
constexpr int PIPE_SIZE = 4096; // bytes

using Block = std::array<int16_t, size_t{2} * BLOCK_FRAMES>;

// --- The thread ---

// False: the reader is gone.
Result<bool> write_block(int output, const Block& block) {
    const auto* bytes = reinterpret_cast<const char*>(block.data());
    size_t left = sizeof block;
    while (left > 0) {
        const ssize_t written = ::write(output, bytes, left);
        if (written < 0 && errno == EINTR) continue;
        if (written < 0 && errno == EPIPE) return false;
        if (written < 0) return fail("{}", std::strerror(errno));
        if (written == 0) return fail("failed to write whole buffer");
        bytes += written;
        left -= static_cast<size_t>(written);
    }
    return true;
}

Clock::duration render_block(SharedSynth& shared, Block& block) {
    const Clock::time_point start = Clock::now();
    const std::lock_guard guard(shared.lock);
    shared.synth.render(block.data(), block.size());
    shared.rendered_frames += BLOCK_FRAMES;
    return Clock::now() - start;
}

// Of ten seconds, or a little more.
struct Period {
    Clock::time_point start = Clock::now();
    uint32_t frames = 0;
    Clock::duration worst_mix{};
};

// The time in the period at which the clock has come near enough to what is written.
std::chrono::duration<double> next_write(const Period& period) {
    const uint32_t ahead = period.frames - std::min(period.frames, MOST_FRAMES_AHEAD);
    return std::chrono::duration<double>(static_cast<double>(ahead) / synth::SAMPLE_RATE);
}

void report(const Period& period, std::chrono::duration<double> elapsed) {
    const auto worst = std::chrono::duration_cast<std::chrono::microseconds>(period.worst_mix);
    const std::string line = text::format("[audio] frames/s={:.0} worst_mix_us={}\n", period.frames / elapsed.count(),
                                          int64_t{worst.count()});
    std::fputs(line.c_str(), stderr);
}

} // namespace

AudioOutput start_audio(const std::filesystem::path& program_folder) {
    AudioOutput audio;
    int ends[2];
    if (program_folder.empty() || ::pipe2(ends, O_CLOEXEC) != 0) return audio;
    audio.child = spawn_program(program_folder / "keplow-audio.sh", {}, {ends[0], -1, STDERR_FILENO}, ProcessGroup::Own)
                      .value_or(-1);
    ::close(ends[0]);
    if (audio.child < 0) {
        ::close(ends[1]);
    } else {
        audio.input = ends[1];
    }
    return audio;
}

void sync_audio(AudioOutput& audio, Synth& app) {
    if (audio.child < 0) return;
    {
        const std::lock_guard guard(audio.shared->lock);
        synth::send_commands(app, audio.shared->synth, std::exchange(audio.shared->rendered_frames, 0));
    }
    if (audio.input < 0) return;
    const int output = std::exchange(audio.input, -1);
    ::fcntl(output, F_SETPIPE_SZ, PIPE_SIZE);
    audio.thread = start_thread([shared = audio.shared, output] { audio_thread(shared, output); });
}

void audio_thread(std::shared_ptr<SharedSynth> shared, int output) {
    Block block{};
    Period period;
    Result<bool> written = true;
    while (true) {
        period.worst_mix = std::max(period.worst_mix, render_block(*shared, block));
        written = write_block(output, block);
        if (!written || !*written) break;
        period.frames += BLOCK_FRAMES;

        const std::chrono::duration<double> elapsed = Clock::now() - period.start;
        const std::chrono::duration<double> next = next_write(period);
        if (next > elapsed) std::this_thread::sleep_for(next - elapsed);
        if (elapsed >= std::chrono::seconds(10)) {
            report(period, elapsed);
            period = {};
        }
    }
    ::close(output);
    if (!written) std::fputs(text::format("[audio] output stopped: {}\n", written.error()).c_str(), stderr);
}

void stop_audio(AudioOutput& audio) {
    if (audio.child >= 0) {
        ::kill(-audio.child, SIGKILL);
        while (::waitpid(audio.child, nullptr, 0) < 0 && errno == EINTR) {
        }
    }
    if (audio.input >= 0) ::close(audio.input);
    if (audio.thread.joinable()) audio.thread.join();
    audio.child = audio.input = -1;
    audio.shared.reset();
}

} // namespace miyoo

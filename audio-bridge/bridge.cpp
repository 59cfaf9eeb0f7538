#include "audio-bridge/bridge.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <ctime>

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/prctl.h>
#include <unistd.h>

namespace bridge {

namespace {

volatile std::sig_atomic_t stopped = 0;

void catch_signals() {
    struct sigaction action {};
    action.sa_handler = [](int) { stopped = 1; }; // without SA_RESTART: a signal ends a wait
    sigemptyset(&action.sa_mask);
    for (const int signal : {SIGTERM, SIGINT, SIGPIPE}) sigaction(signal, &action, nullptr);
}

int64_t now_us() {
    timespec now{};
    clock_gettime(CLOCK_MONOTONIC, &now);
    return int64_t{now.tv_sec} * 1'000'000 + now.tv_nsec / 1000;
}

// Positive when the file is ready, 0 when the time is over, negative after a signal.
int wait_for(int file, short event, int milliseconds) {
    pollfd waiting{file, event, 0};
    return poll(&waiting, 1, milliseconds);
}

// --- Connecting ---

struct Files {
    int samples = -1;
    int requests = -1;
    int responses = -1;

    Files() = default;
    Files(const Files&) = delete;
    Files& operator=(const Files&) = delete;
    ~Files() {
        for (const int file : {samples, requests, responses}) {
            if (file >= 0) close(file);
        }
    }
};

// One setting in the words of the OSS interface: the number of its request, and its value.
bool settle(const Files& files, uint32_t number, uint32_t value) {
    const std::array<uint32_t, 6> request{number, value, 0, 0, 0, sizeof value};
    if (write(files.requests, request.data(), sizeof request) != sizeof request) return false;

    std::array<uint32_t, 7> response{};
    pollfd answer{files.responses, POLLIN, 0};
    if (poll(&answer, 1, 500) <= 0 || !(answer.revents & POLLIN)) return false;
    return read(files.responses, response.data(), sizeof response) == sizeof response && response[0] == 0;
}

bool settle_format(const Files& files) {
    return settle(files, 0xC0045005, 16)        // signed 16-bit samples, little-endian
           && settle(files, 0xC0045006, 2)      // channels
           && settle(files, 0xC0045002, 44100); // frames a second
}

bool connect(const Server& server, Files& files) {
    for (const char* path : {server.samples, server.requests, server.responses}) {
        if (access(path, F_OK) != 0) return false;
    }
    // Also for reading: then no open waits for the server, and no write fails while it restarts.
    files.samples = open(server.samples, O_RDWR | O_CLOEXEC);
    files.requests = open(server.requests, O_RDWR | O_CLOEXEC);
    files.responses = open(server.responses, O_RDWR | O_CLOEXEC);
    if (files.samples < 0) return false;

    // Without its control pipes the server still plays what it gets.
    const bool settles = files.requests >= 0 && files.responses >= 0;
    if (settles) {
        fcntl(files.samples, F_SETPIPE_SZ, 8192); // 46 ms of sound: more would only come later
        if (!settle_format(files)) return false;
    }
    fcntl(files.samples, F_SETFL, fcntl(files.samples, F_GETFL) | O_NONBLOCK);
    if (settles) std::fputs("[audio] Connected to onion_audioserver_fifo (44100 Hz stereo)\n", stderr);
    return true;
}

// --- Streaming ---

// Times in microseconds.
struct Statistics {
    int64_t since = 0;
    int64_t bytes = 0;
    unsigned dry_waits = 0; // the server ran out of samples while there was no input
    int64_t longest_wait = 0;

    void count_wait(int64_t wait, int samples) {
        longest_wait = std::max(longest_wait, wait);
        int held = 0;
        if (wait > 8000 && ioctl(samples, FIONREAD, &held) == 0 && held == 0) ++dry_waits;
    }
    void report(int64_t now) {
        std::fprintf(stderr, "[audio] fifo_frames/s=%lld dry_waits=%u max_wait_us=%lld\n",
                     static_cast<long long>(bytes * 250'000 / (now - since)), dry_waits,
                     static_cast<long long>(longest_wait));
        *this = {};
        since = now;
    }
};

// Gives the number of bytes written; what an error leaves over is lost.
size_t write_block(int samples, const char* block, size_t size) {
    size_t written = 0;
    while (written < size && !stopped) {
        const ssize_t count = write(samples, block + written, size - written);
        if (count > 0) {
            written += static_cast<size_t>(count);
        } else if (count < 0 && errno == EAGAIN) {
            if (wait_for(samples, POLLOUT, 200) < 0) break;
        } else if (count == 0 || errno != EINTR) {
            break;
        }
    }
    return written;
}

void stream(int samples, int64_t report_period) {
    std::array<char, 1024> block; // 256 frames
    Statistics statistics;
    int64_t asked = now_us();
    while (!stopped) {
        // The wait has an end because a signal may come just before it begins.
        if (wait_for(STDIN_FILENO, POLLIN, 200) <= 0) continue;
        const ssize_t size = read(STDIN_FILENO, block.data(), block.size());
        if (size < 0 && errno == EINTR) continue;
        if (size <= 0) return;

        const int64_t now = now_us();
        if (statistics.since == 0) {
            statistics.since = now;
        } else {
            statistics.count_wait(now - asked, samples);
            if (now - statistics.since >= report_period) statistics.report(now);
        }
        statistics.bytes += static_cast<int64_t>(write_block(samples, block.data(), static_cast<size_t>(size)));
        asked = now_us();
    }
}

} // namespace

int run(const Server& server, int64_t report_period) {
    catch_signals();
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    if (getppid() == 1) return 1; // the parent died before that took effect

    Files files;
    if (!connect(server, files)) {
        std::fputs("[audio] onion_audioserver_fifo unavailable; running silent\n", stderr);
        return 1;
    }
    stream(files.samples, report_period);
    return 0;
}

} // namespace bridge

#include "audio-bridge/bridge.h"

#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <regex>
#include <string>
#include <thread>

#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

constexpr const char* CONNECTED = "[audio] Connected to onion_audioserver_fifo (44100 Hz stereo)\n";
constexpr const char* UNAVAILABLE = "[audio] onion_audioserver_fifo unavailable; running silent\n";

// Waits up to 10 s for `size` bytes; an end of the file gives fewer.
std::string read_bytes(int file, size_t size) {
    std::string bytes;
    std::array<char, 4096> part;
    pollfd waiting{file, POLLIN, 0};
    while (bytes.size() < size && poll(&waiting, 1, 10'000) > 0) {
        const ssize_t count = read(file, part.data(), std::min(part.size(), size - bytes.size()));
        if (count <= 0) break;
        bytes.append(part.data(), static_cast<size_t>(count));
    }
    return bytes;
}

// A stand-in for the audio server: its pipes keep what the bridge writes, and hold the answers beforehand.
struct AudioBridge : testing::Test {
    fs::path folder = fs::temp_directory_path() / ("keplow-bridge-" + std::to_string(getpid()));
    std::string samples_path = folder / "samples";
    std::string requests_path = folder / "requests";
    std::string responses_path = folder / "responses";
    int samples = -1, requests = -1, responses = -1;
    int input = -1, log = -1;
    pid_t process = 0;

    void SetUp() override {
        fs::create_directory(folder);
        samples = make_pipe(samples_path);
        requests = make_pipe(requests_path);
        responses = make_pipe(responses_path);
    }
    void TearDown() override {
        if (process > 0 && waitpid(process, nullptr, WNOHANG) == 0) {
            kill(process, SIGKILL);
            waitpid(process, nullptr, 0);
        }
        for (const int file : {samples, requests, responses, input, log}) close(file);
        fs::remove_all(folder);
    }
    static int make_pipe(const std::string& path) {
        EXPECT_EQ(mkfifo(path.c_str(), 0600), 0);
        return open(path.c_str(), O_RDWR | O_CLOEXEC);
    }

    void answer(uint32_t result) {
        const std::array<uint32_t, 7> response{result, 0, 16};
        EXPECT_EQ(write(responses, response.data(), sizeof response), ssize_t{sizeof response});
    }
    void answer_all() {
        for (int i = 0; i < 3; ++i) answer(0);
    }

    int run_bridge(int64_t report_period = 5'000'000) const {
        return bridge::run({samples_path.c_str(), requests_path.c_str(), responses_path.c_str()}, report_period);
    }
    // Runs `body` in a process whose standard input and error are pipes to the test; its result is the exit status.
    template <class Body>
    void start(Body body) {
        std::array<int, 2> in, err;
        ASSERT_EQ(pipe2(in.data(), O_CLOEXEC) | pipe2(err.data(), O_CLOEXEC), 0);
        process = fork();
        if (process == 0) {
            dup2(in[0], STDIN_FILENO);
            dup2(err[1], STDERR_FILENO);
            for (const int file : {in[0], in[1], err[0], err[1]}) close(file);
            _exit(body());
        }
        close(in[0]);
        close(err[1]);
        input = in[1];
        log = err[0];
    }
    void send(const std::string& bytes) { EXPECT_EQ(write(input, bytes.data(), bytes.size()), ssize_t(bytes.size())); }
    void end_input() { close(std::exchange(input, -1)); }

    std::string read_log() { return read_bytes(log, 10'000); } // until the process ends
    int exit_status() {
        int status = 0;
        waitpid(std::exchange(process, 0), &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
};

TEST_F(AudioBridge, SettlesTheFormatAndCopiesUntilTheInputEnds) {
    std::string sound;
    for (int i = 0; i < 5000; ++i) sound += static_cast<char>(i * 7);
    answer_all();
    start([&] { return run_bridge(); });
    send(sound);
    end_input();

    EXPECT_EQ(read_log(), CONNECTED);
    EXPECT_EQ(exit_status(), 0);
    EXPECT_EQ(read_bytes(samples, sound.size()), sound);
    const std::array<uint32_t, 18> expected{0xC0045005, 16, 0, 0, 0, 4, 0xC0045006, 2, 0, 0, 0, 4,
                                            0xC0045002, 44100, 0, 0, 0, 4};
    EXPECT_EQ(read_bytes(requests, sizeof expected),
              std::string(reinterpret_cast<const char*>(expected.data()), sizeof expected));
}

TEST_F(AudioBridge, EndsWhenTheServerIsMissingOrRefuses) {
    const auto expect_unavailable = [&](const char* why) {
        SCOPED_TRACE(why);
        start([&] { return run_bridge(); });
        EXPECT_EQ(read_log(), UNAVAILABLE);
        EXPECT_EQ(exit_status(), 1);
        end_input();
        close(log);
    };
    expect_unavailable("no answer");
    answer(0);
    answer(1);
    expect_unavailable("a refusal");
    fs::remove(responses_path);
    expect_unavailable("a missing pipe");
}

TEST_F(AudioBridge, StreamsUnsettledWithoutAControlPipe) {
    fs::remove(requests_path);
    fs::create_directory(requests_path); // is there, but can't be opened for writing
    start([&] { return run_bridge(); });
    send("sound");
    end_input();
    EXPECT_EQ(read_log(), "");
    EXPECT_EQ(exit_status(), 0);
    EXPECT_EQ(read_bytes(samples, 5), "sound");
}

TEST_F(AudioBridge, EndsOnASignalWhetherItWaitsForInputOrForTheServer) {
    for (const size_t size : {size_t{0}, size_t{16'000}}) { // the server's pipe holds half of that
        answer_all();
        start([&] { return run_bridge(); });
        EXPECT_EQ(read_bytes(log, std::string(CONNECTED).size()), CONNECTED);
        send(std::string(size, 'x'));
        if (size > 0) std::this_thread::sleep_for(20ms);
        kill(process, SIGTERM);
        EXPECT_EQ(exit_status(), 0);
        end_input();
        close(log);
    }
}

TEST_F(AudioBridge, EndsWithItsParent) {
    answer_all();
    start([&] {
        if (fork() == 0) _exit(run_bridge());
        pause();
        return 0;
    });
    EXPECT_EQ(read_bytes(log, std::string(CONNECTED).size()), CONNECTED);
    kill(process, SIGKILL);
    // The input is still open: only the signal can end the bridge, and with it the last writer of the log.
    pollfd waiting{log, POLLIN, 0};
    EXPECT_EQ(poll(&waiting, 1, 10'000), 1);
    EXPECT_EQ(read_log(), "");
}

TEST_F(AudioBridge, ReportsHowTheServerIsFed) {
    answer_all();
    start([&] { return run_bridge(1); });
    const std::string block(1024, 'x');
    send(block);
    EXPECT_EQ(read_bytes(samples, block.size()), block); // now the server is dry
    std::this_thread::sleep_for(20ms);
    send(block);
    end_input();

    const std::string lines = read_log();
    std::smatch numbers;
    const std::regex report(R"(\n\[audio\] fifo_frames/s=(\d+) dry_waits=(\d+) max_wait_us=(\d+)\n$)");
    ASSERT_TRUE(std::regex_search(lines, numbers, report)) << lines;
    EXPECT_LE(std::stoi(numbers[1]), 256 * 50); // 256 frames in at least 20 ms
    EXPECT_EQ(numbers[2], "1");
    EXPECT_GE(std::stoi(numbers[3]), 8000);
}

} // namespace

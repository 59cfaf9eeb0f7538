#include "runner/device/audio.h"

#include "engine/base/core_worker.h"
#include "engine/base/file.h"
#include "runner/device/thread.h"

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>

#include <fcntl.h>
#include <sched.h>
#include <unistd.h>

namespace {

using Clock = std::chrono::steady_clock;

struct Bridge : testing::Test {
    file::fs::path folder = file::fs::temp_directory_path() / text::format("keplow-audio-{}", ::getpid());
    Synth app;

    Bridge() { file::fs::create_directories(folder); }
    ~Bridge() override { file::fs::remove_all(folder); }

    // A shell script that finds its folder in $here.
    AudioOutput start(std::string_view script) {
        const file::fs::path launcher = folder / "keplow-audio.sh";
        EXPECT_TRUE(file::write(launcher, text::format("#!/bin/sh\nhere=${{0%/*}}\n{}\n", script)));
        file::fs::permissions(launcher, file::fs::perms::owner_all);
        return miyoo::start_audio(folder);
    }
    // What the script has moved to this file.
    std::string await(const char* name) {
        while (!file::fs::exists(folder / name)) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return file::read(folder / name).value();
    }
};

} // namespace

TEST_F(Bridge, HearsWhatTheAppAsksFor) {
    AudioOutput audio = start("head -c 8192 > $here/part; mv $here/part $here/sound");
    ASSERT_GE(audio.child, 0);
    testing::internal::CaptureStderr();
    app.music_on = false;
    app.push_tone(ToneWave::Square, 440, 440, 0.5F, 1);
    miyoo::sync_audio(audio, app);
    EXPECT_TRUE(app.tones.empty());
    const std::string sound = await("sound");
    EXPECT_EQ(sound.size(), 8192U);
    EXPECT_NE(sound, std::string(8192, '\0'));
    audio.thread.join(); // the bridge has ended, and nobody is told
    miyoo::sync_audio(audio, app);
    miyoo::stop_audio(audio);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(Bridge, EndsWithAllThatItStarted) {
    AudioOutput audio = start("sleep 1000; true"); // holds the pipe, and reads nothing
    miyoo::sync_audio(audio, app);
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // the pipe is full
    miyoo::stop_audio(audio);
    miyoo::sync_audio(audio, app);

    AudioOutput unused = start("touch $here/started; cat");
    await("started");
    miyoo::stop_audio(unused); // before there was a frame
}

// The thread that draws is bound to one core and ignores broken pipes, and it holds the pipe's other end.
TEST_F(Bridge, InheritsNothing) {
    cpu_set_t cores;
    ::sched_getaffinity(0, sizeof cores, &cores);
    if (CPU_COUNT(&cores) < 2) GTEST_SKIP();
    std::thread([&] {
        cpu_set_t first;
        CPU_ZERO(&first);
        CPU_SET(0, &first);
        ::sched_setaffinity(0, sizeof first, &first);
        AudioOutput audio = start("nproc > $here/part; sh -c 'kill -PIPE $$'; echo $? >> $here/part\n"
                                  "cat; mv $here/part $here/state");
        ::close(std::exchange(audio.input, -1));
        const std::string state = await("state");
        EXPECT_FALSE(state.starts_with("1\n")) << state;
        EXPECT_TRUE(state.ends_with("\n141\n")) << state;
        miyoo::stop_audio(audio);
    }).join();
}

TEST_F(Bridge, MayBeMissing) {
    AudioOutput audio;
    app.push_tone(ToneWave::Sine, 440, 440, 1, 1);
    miyoo::sync_audio(audio, app);
    EXPECT_EQ(app.tones.size(), 1U);
    EXPECT_FALSE(audio.thread.joinable());
    if (KEPLOW_EMULATED) GTEST_SKIP(); // there, a program that can't be started seems to run
    for (const file::fs::path& place : {file::fs::path(), folder}) EXPECT_LT(miyoo::start_audio(place).child, 0);
}

TEST(AudioThread, KeepsPaceWithTheClock) {
    std::signal(SIGPIPE, SIG_IGN);
    int ends[2];
    ASSERT_EQ(::pipe2(ends, O_CLOEXEC), 0);
    const auto shared = std::make_shared<SharedSynth>();
    const Clock::time_point start = Clock::now();
    std::thread thread = miyoo::start_thread([&] { miyoo::audio_thread(shared, ends[1]); });
    constexpr size_t FRAMES = 8192;
    char block[1024];
    for (size_t left = 4 * FRAMES; left > 0;) left -= ::read(ends[0], block, std::min(left, sizeof block));
    const std::chrono::duration<double> elapsed = Clock::now() - start;
    EXPECT_GE(elapsed.count(), (FRAMES - 4096 - 256) / 44100.0);
    ::close(ends[0]);
    thread.join();
    EXPECT_GE(shared->rendered_frames, FRAMES);
    EXPECT_EQ(shared->rendered_frames % 256, 0U);
}

TEST(AudioThread, SaysWhyItStops) {
    testing::internal::CaptureStderr();
    miyoo::audio_thread(std::make_shared<SharedSynth>(), ::open("/dev/full", O_WRONLY | O_CLOEXEC));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "[audio] output stopped: No space left on device\n");
}

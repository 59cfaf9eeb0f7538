#include "runner/device/device_loop.h"

#include "app/shell/screens.h"
#include "engine/base/file.h"
#include "engine/render/load_progress.h"
#include "runner/device/audio.h"
#include "runner/device/buttons.h"
#include "runner/device/display.h"
#include "runner/device/loading.h"
#include "runner/device/thread.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <ctime>
#include <thread>

#include <unistd.h>

namespace runner {

namespace {

using Clock = std::chrono::steady_clock;

constexpr uint32_t FRAMES_PER_REPORT = 180;
constexpr float LONGEST_STEP = 0.04F; // seconds

// The power button ends every program with SIGTERM; about a second later the handheld is off.
volatile std::sig_atomic_t switched_off = 0;

// Everything of the handheld that is in use while the App runs.
struct MiyooDevice {
    explicit MiyooDevice(const miyoo::Framebuffer& opened) : framebuffer(opened) {}
    ~MiyooDevice() {
        install_load_progress_hook({}); // it shows its pictures here
        miyoo::close_mailbox(mailbox);
        display.join();
        miyoo::close_framebuffer(framebuffer);
        if (buttons >= 0) ::close(buttons);
        miyoo::stop_audio(audio);
    }
    MiyooDevice(const MiyooDevice&) = delete;

    miyoo::Framebuffer framebuffer;
    DisplayMailbox mailbox;
    std::thread display = miyoo::start_thread([this, rotated = miyoo::screen_is_rotated()] {
        miyoo::display_thread(mailbox, framebuffer, rotated);
    });
    int buttons = miyoo::open_buttons();
    AudioOutput audio = miyoo::start_audio(file::program_folder());
};

// Where the time goes: a line for every 180 frames.
class PerformanceReport {
public:
    void add_frame(Clock::duration step, Clock::duration present, const App& app) {
        step_us_ += whole_microseconds(step);
        present_us_ += whole_microseconds(present);
        if (++frames_ < FRAMES_PER_REPORT) return;
        print(app.games[app.current]->id());
        *this = {};
    }

private:
    static uint64_t whole_microseconds(Clock::duration time) {
        return static_cast<uint64_t>(std::chrono::duration_cast<std::chrono::microseconds>(time).count());
    }

    void print(std::string_view game) const {
        const std::chrono::duration<double> wall = Clock::now() - start_;
        const double step_ms = static_cast<double>(step_us_) / (FRAMES_PER_REPORT * 1000.0);
        const double present_ms = static_cast<double>(present_us_) / (FRAMES_PER_REPORT * 1000.0);
        const std::string line = text::format(
            "[perf] game={} wall_fps={:.1} sim_draw_ms={:.2} fb_present_ms={:.2} total_cpu_ms={:.2}\n", game,
            FRAMES_PER_REPORT / std::max(wall.count(), 0.001), step_ms, present_ms, step_ms + present_ms);
        std::fputs(line.c_str(), stderr);
    }

    Clock::time_point start_ = Clock::now();
    uint32_t frames_ = 0;
    uint64_t step_us_ = 0;
    uint64_t present_us_ = 0;
};

// For how long this thread has computed. Its waits for the card don't count.
std::chrono::nanoseconds computing_time() {
    timespec time{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

// Whether the step has loaded the game that is played, or its next stage: nobody has seen it yet.
bool has_loaded(const App& app, AppMode before, std::chrono::nanoseconds computed) {
    constexpr auto LOADING = std::chrono::milliseconds(300); // no frame of play computes for so long
    return app.mode == AppMode::Playing && !app::is_covered(app) && (before != AppMode::Playing || computed > LOADING);
}

// Until the App wants to quit, the handheld is switched off, or so many frames are made.
void run_frames(App& app, MiyooDevice& device, std::optional<uint64_t> limit) {
    PerformanceReport report;
    Buttons buttons;
    miyoo::skip_presses(device.buttons, buttons.held); // there was no picture yet
    Clock::time_point previous = Clock::now();
    for (uint64_t frame = 0; !limit || frame < *limit; ++frame) {
        if (switched_off) return app.switch_off();
        const Clock::time_point start = Clock::now();
        const std::chrono::duration<float> since_previous = start - previous;
        previous = start;
        buttons.previous = buttons.held;
        miyoo::poll_buttons(device.buttons, buttons.held);
        miyoo::find_hasty_presses(buttons, since_previous.count());

        const AppMode mode_before = app.mode;
        const std::chrono::nanoseconds computed_before = computing_time();
        const Clock::time_point step_start = Clock::now();
        const AppStepResult step = app.step(buttons, std::min(since_previous.count(), LONGEST_STEP));
        if (step.quit) return;
        const std::chrono::nanoseconds computed = computing_time() - computed_before;

        const Clock::time_point step_end = Clock::now();
        miyoo::present_frame(device.mailbox, app.ctx.frame_colour, step.full_screen);
        miyoo::sync_audio(device.audio, app.synth);
        report.add_frame(step_end - step_start, Clock::now() - step_end, app);
        if (has_loaded(app, mode_before, computed)) miyoo::skip_presses(device.buttons, buttons.held);

        std::this_thread::sleep_until(start + step.frame_period);
    }
}

} // namespace

Result<> play_on_device(std::optional<std::string_view> start_target, std::optional<uint64_t> frames) {
    MiyooDevice device(TRY(miyoo::open_framebuffer()));
    std::signal(SIGTERM, [](int) { switched_off = 1; });
    show_first_loading_frame(device.mailbox);
    install_loading_hook(device.mailbox);
    App app(start_target);
    run_frames(app, device, frames);
    return {};
}

} // namespace runner

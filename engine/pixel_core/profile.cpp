/*
 * Adds up the time that each stage of a frame takes and prints the averages to stderr every 60
 * frames, if KP_CORE_PROFILE is 1 when first asked. A mark is the moment at which the next stretch
 * starts: profile_stage books the time since the mark it gets and returns a new one to pass on.
 * Stage::Grade has to come last, as it counts the frame. When profiling is off the marks are
 * empty, and no call takes the lock.
 */
#include "engine/pixel_core/profile.h"

#include "engine/base/text.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <numeric>
#include <string_view>

namespace pixel_core {
namespace {

using Clock = std::chrono::steady_clock;
constexpr uint32_t FRAMES_PER_LINE = 60;

struct Profile {
    std::mutex lock;
    ProfileMark begun; // the end of begin_frame
    std::array<uint64_t, 8> micros{}; // by Stage
    uint32_t frames = 0;
};

// Never destroyed, so that threads still at work while the program exits find a valid lock.
Profile& profile() {
    static Profile& only = *new Profile;
    return only;
}

bool is_on() {
    static const bool on = [] {
        const char* value = std::getenv("KP_CORE_PROFILE");
        return value && std::string_view(value) == "1";
    }();
    return on;
}

// Callers hold the lock. Parts of a microsecond are dropped at each call, so 1999 ns count as 1.
void add(Profile& to, Stage stage, Clock::duration time) {
    const auto micros = std::chrono::duration_cast<std::chrono::microseconds>(time).count();
    to.micros[static_cast<size_t>(stage)] += static_cast<uint64_t>(micros);
}

void print_line(const Profile& of) {
    const auto average = [&](uint64_t micros) { return static_cast<double>(micros) / (of.frames * 1000.0); };
    const auto time = [&](Stage stage) { return average(of.micros[static_cast<size_t>(stage)]); };
    const std::string line = text::format(
        "[core-prof {}f] begin={:.2} dyn={:.2} refl={:.2} sun_gi={:.2} lights={:.2} comp={:.2} bloom={:.2} grade={:.2} "
        "sum={:.2} ms\n",
        of.frames, time(Stage::Begin), time(Stage::Drawing), time(Stage::Reflection), time(Stage::Sun),
        time(Stage::Lights), time(Stage::Composite), time(Stage::Bloom), time(Stage::Grade),
        average(std::accumulate(of.micros.begin(), of.micros.end(), uint64_t{0})));
    std::fputs(line.c_str(), stderr);
}

} // namespace

ProfileMark profile_begin() { return is_on() ? ProfileMark(Clock::now()) : std::nullopt; }

void profile_begun(ProfileMark start) {
    if (!start) return;
    Profile& of = profile();
    const std::lock_guard guard(of.lock);
    // One reading both ends Begin and starts Drawing, so no time falls between the two.
    of.begun = Clock::now();
    add(of, Stage::Begin, *of.begun - *start);
}

ProfileMark profile_render() {
    if (!is_on()) return {};
    Profile& of = profile();
    const std::lock_guard guard(of.lock);
    const auto now = Clock::now();
    if (of.begun) add(of, Stage::Drawing, now - *of.begun);
    // Without this, a second render with no begin_frame before it would book the same stretch as
    // drawing again.
    of.begun.reset();
    return now;
}

ProfileMark profile_stage(ProfileMark mark, Stage stage) {
    if (!mark) return {};
    Profile& of = profile();
    const std::lock_guard guard(of.lock);
    const auto now = Clock::now();
    add(of, stage, now - *mark);
    if (stage == Stage::Grade && ++of.frames == FRAMES_PER_LINE) {
        print_line(of);
        of.micros = {};
        of.frames = 0;
        of.begun.reset();
    }
    return now;
}

} // namespace pixel_core

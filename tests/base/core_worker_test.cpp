#include "engine/base/core_worker.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>
#include <thread>

#include <sched.h>
#include <unistd.h>

namespace {

// Bound to two cores, test programs that run side by side would wait for each other.
[[maybe_unused]] const int UNPINNED = setenv("KP_PIN_CORES", "0", 0);

void let_the_worker_sleep() { std::this_thread::sleep_for(std::chrono::milliseconds(5)); }

bool worker_exists() {
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        std::string name;
        std::ifstream(thread.path() / "comm") >> name;
        if (name == "kp-core-worker") return true;
    }
    return false;
}

int cores_allowed() {
    cpu_set_t cores;
    sched_getaffinity(0, sizeof cores, &cores);
    return CPU_COUNT(&cores);
}

struct Mode {
    const char* single_core;
    const char* pin_cores; // null: not set
    bool has_worker;
    bool pins;
};

constexpr Mode MODES[] = {
    {"1", "1", false, false}, {"01", "0", true, false}, {"", "off", true, true}, {"", nullptr, true, false}};

// In a program of its own: the environment is read once. Ends the way the console does, with the worker asleep.
[[noreturn]] void share_and_exit(const Mode& mode) {
    alarm(20);
    const int cores = cores_allowed();
    int sum = 0;
    for (int i = 0; i < 3; ++i) {
        int half = 0;
        pixel_core::share_work([&] { sum += 1; }, [&] { half = 2; });
        sum += half;
        let_the_worker_sleep();
    }
    const bool pinned = cores > 1 && cores_allowed() == 1;
    const bool pins = mode.pin_cores ? mode.pins : sysconf(_SC_NPROCESSORS_CONF) == 2;
    std::thread([&] {
        pixel_core::use_all_cores();
        if (cores_allowed() < cores) std::_Exit(2);
    }).join();
    const bool good = sum == 9 && worker_exists() == mode.has_worker && pinned == (pins && cores > 1);
    std::exit(good ? 0 : 1);
}

} // namespace

TEST(CoreWorker, RunsEveryJobOnceForManyCallers) {
    if (pixel_core::single_core_mode()) GTEST_SKIP() << "every caller works alone";
    std::atomic<int> running = 0;
    std::array<int, 4> counts{};
    auto share_often = [&](int& count) {
        for (int i = 0; i < 300; ++i) {
            int halves = 0;
            pixel_core::share_work([] {}, [&] {
                if (++running != 1) std::abort();
                halves = 1;
                --running;
            });
            count += halves;
            if (i % 100 == 0) let_the_worker_sleep();
        }
    };
    std::array<std::thread, 4> callers;
    for (size_t i = 0; i < callers.size(); ++i) callers[i] = std::thread(share_often, std::ref(counts[i]));
    for (std::thread& caller : callers) caller.join();
    EXPECT_EQ(counts, (std::array{300, 300, 300, 300}));
}

TEST(CoreWorker, WaitsForASlowWorker) {
    bool done = false;
    pixel_core::share_work([] {}, [&] {
        let_the_worker_sleep();
        done = true;
    });
    EXPECT_TRUE(done);
}

TEST(CoreWorker, FollowsTheEnvironmentAndEndsAsleep) {
    if (KEPLOW_EMULATED) GTEST_SKIP();
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const std::string pins_before = std::getenv("KP_PIN_CORES");
    for (const Mode& mode : MODES) {
        SCOPED_TRACE(mode.single_core);
        setenv("KP_SINGLE_CORE", mode.single_core, 1);
        if (mode.pin_cores) setenv("KP_PIN_CORES", mode.pin_cores, 1);
        else unsetenv("KP_PIN_CORES");
        EXPECT_EXIT(share_and_exit(mode), testing::ExitedWithCode(0), "");
    }
    unsetenv("KP_SINGLE_CORE");
    setenv("KP_PIN_CORES", pins_before.c_str(), 1);
}

TEST(CoreWorker, AnExceptionEndsTheProgram) {
    if (KEPLOW_EMULATED) GTEST_SKIP();
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    auto fail = [] { throw std::runtime_error("row out of range"); };
    EXPECT_DEATH(pixel_core::share_work([] {}, fail), "row out of range");
    EXPECT_DEATH(pixel_core::share_work(fail, [] {}), "row out of range");
}

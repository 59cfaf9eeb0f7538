// Names the running test when a signal or a sanitizer ends the test program.
#include <gtest/gtest.h>

#include <csignal>
#include <cstdio>
#include <cstring>

#include <unistd.h>

#if defined(__SANITIZE_ADDRESS__)
extern "C" void __sanitizer_set_death_callback(void (*callback)());
#endif

namespace {

char running[512] = "between two tests"; // a crashed program may not ask for memory or locks

void name_test() {
    constexpr char START[] = "\nThe test program ended in: ";
    (void)!write(STDERR_FILENO, START, sizeof START - 1);
    (void)!write(STDERR_FILENO, running, std::strlen(running));
    (void)!write(STDERR_FILENO, "\n", 1);
}

struct CrashSignal {
    int number = 0;
    struct sigaction before = {};
};
CrashSignal crash_signals[] = {{SIGSEGV}, {SIGABRT}, {SIGBUS}, {SIGFPE}, {SIGILL}};

void handle(int number) {
    name_test();
    // Back to the fault, which meets whoever listened before.
    for (const CrashSignal& crash : crash_signals) {
        if (crash.number == number) sigaction(number, &crash.before, nullptr);
    }
}

class TestNames : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo& test) override {
        std::snprintf(running, sizeof running, "%s.%s", test.test_suite_name(), test.name());
    }
    void OnTestEnd(const testing::TestInfo&) override { std::strcpy(running, "between two tests"); }
};

[[maybe_unused]] const bool listens = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new TestNames); // which owns it
    for (CrashSignal& crash : crash_signals) {
        struct sigaction action = {};
        action.sa_handler = handle;
        sigaction(crash.number, &action, &crash.before);
    }
#if defined(__SANITIZE_ADDRESS__)
    __sanitizer_set_death_callback(name_test);
#endif
    return true;
}();

} // namespace

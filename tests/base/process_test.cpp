#include "engine/base/process.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <thread>

#include <sched.h>

namespace {

// With $1, $2 and so on as given.
Process run_script(std::string script, std::vector<std::string> arguments = {}) {
    arguments.insert(arguments.begin(), {"-c", std::move(script), "sh"});
    return Process::start("sh", arguments).value();
}

} // namespace

TEST(Process, TalksThroughPipes) {
    Process process = run_script(R"(printf '%s,' "$@" >&2; tr a-z A-Z; exit 3)", {"two words", "$HOME;'\""});
    const std::string text(60'000, 'a');
    process.send_input(text);
    EXPECT_EQ(process.read_output(), std::string(60'000, 'A'));
    EXPECT_EQ(process.read_errors(), "two words,$HOME;'\",");
    const ExitStatus status = process.wait().value();
    EXPECT_EQ(status.code, 3);
    EXPECT_FALSE(status.success());
    EXPECT_FALSE(process.wait()); // not for somebody else's program
}

TEST(Process, MayEndWithoutListening) {
    Process process = run_script("exec <&-; echo deaf");
    process.send_input(std::string(1 << 20, 'a')); // more than a pipe holds
    EXPECT_EQ(process.read_output(), "deaf\n");
    EXPECT_TRUE(process.wait().value().success());
}

TEST(Process, IsWatchedWhileItRuns) {
    Process process = run_script("cat; kill -KILL $$");
    EXPECT_FALSE(process.poll().value());
    process.send_input("");
    std::optional<ExitStatus> status;
    while (!status) status = process.poll().value();
    EXPECT_EQ(status->signal, SIGKILL);
    EXPECT_FALSE(status->success());
}

// A program that held the end of another's pipe would keep its reader waiting.
TEST(Process, HoldsNoOtherPipes) {
    Process first = run_script("cat");
    const Process second = run_script("cat");
    first.send_input("x");
    EXPECT_EQ(first.read_output(), "x");
}

TEST(Process, InheritsNeitherCoresNorSignals) {
    cpu_set_t cores;
    ::sched_getaffinity(0, sizeof cores, &cores);
    if (CPU_COUNT(&cores) < 2) GTEST_SKIP();
    std::thread([] {
        cpu_set_t first;
        CPU_ZERO(&first);
        CPU_SET(0, &first);
        ::sched_setaffinity(0, sizeof first, &first);
        const std::string output = run_script("nproc; sh -c 'kill -PIPE $$'; echo $?").read_output();
        EXPECT_FALSE(output.starts_with("1\n")) << output;
        EXPECT_TRUE(output.ends_with("\n141\n")) << output;
        ::sched_getaffinity(0, sizeof first, &first);
        EXPECT_EQ(CPU_COUNT(&first), 1); // the thread itself stays where it is
    }).join();
}

// In a process of its own, since afterwards nothing can be started.
TEST(Process, EndsWithThisProgram) {
    const auto end = [] {
        Process slow = run_script("exec sleep 30");
        kill_all_processes();
        const bool killed = slow.wait().value().signal == SIGKILL;
        std::_Exit(killed && !Process::start("true", {}) ? 0 : 1);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

TEST(Process, SaysWhyItCannotStart) {
    if (KEPLOW_EMULATED) GTEST_SKIP(); // there, a program that can't be started seems to run
    EXPECT_EQ(Process::start("/nowhere/curl", {}).error(), "No such file or directory");
}

// Other programs, started directly (never through a shell) and talked to through pipes.
//
//     Process curl = TRY(Process::start(path, {"-K", "-"}));
//     curl.send_input(settings);
//     const std::string reply = curl.read_output();
//     const ExitStatus status = TRY(curl.wait());
#pragma once

#include "engine/base/result.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <sys/types.h>

struct ExitStatus {
    int code = 0;   // of a program that ended by itself
    int signal = 0; // that ended it, else 0

    bool success() const { return code == 0 && signal == 0; }
};

// A running program. One that nobody waited for is waited for by the destructor.
class Process {
public:
    // Of its output and its errors, which streams can be read; the rest is discarded.
    enum class Output : uint8_t { Read, ReadErrors, Discard };

    // `program` is a path; a bare name is looked for in PATH. Fails with the system's error text. From the first start
    // on, this program ignores SIGPIPE; the one started has its usual effect back.
    static Result<Process> start(const std::filesystem::path& program, const std::vector<std::string>& arguments,
                                 Output output = Output::Read);

    Process(Process&& other) noexcept;
    Process& operator=(Process&& other) noexcept;
    ~Process();

    // Writes the whole text and closes the program's standard input. A program that doesn't listen is no failure.
    void send_input(std::string_view text);
    // Wait until the program closes the stream, and give all that it wrote; of its output at most `limit` bytes, behind
    // which nobody listens any more.
    std::string read_output(size_t limit = SIZE_MAX);
    std::string read_errors();

    // Nothing while it runs. Once it has ended, the status is told one time.
    Result<std::optional<ExitStatus>> poll();
    // Ends it, whatever it does; its status is still to be asked for.
    void kill() const;
    // Closes its standard input first.
    Result<ExitStatus> wait();

private:
    Process() = default;
    Result<std::optional<ExitStatus>> reap(int options);

    pid_t pid_ = -1;                            // -1 once it was waited for
    std::array<int, 3> streams_ = {-1, -1, -1}; // our ends of its standard input, output and error
};

// When this program ends: ends all that it still runs, and lets its threads start no other. None would end by itself.
void kill_all_processes();

// The start alone, for a program that needs other streams, and that the caller waits for. The streams become its
// standard input, output and error; -1 stands for /dev/null. The leader of a process group can be ended together with
// all that it starts. The program may run on any core, whichever the calling thread is bound to.
enum class ProcessGroup : uint8_t { Ours, Own };
Result<pid_t> spawn_program(const std::filesystem::path& program, const std::vector<std::string>& arguments,
                            const std::array<int, 3>& streams, ProcessGroup group = ProcessGroup::Ours);

#include "engine/base/process.h"

#include "engine/base/core_worker.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <mutex>
#include <utility>

#include <fcntl.h>
#include <sched.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// What threads wait for, also while this program exits: never destroyed.
struct Running {
    std::mutex lock;
    std::vector<pid_t> programs;
    bool closed = false;
};
Running& running = *new Running;

std::unexpected<std::string> system_error(int error) { return std::unexpected<std::string>(std::strerror(error)); }

void close_stream(int& stream) {
    if (stream >= 0) ::close(std::exchange(stream, -1));
}

std::string read_to_end(int& stream, size_t limit = SIZE_MAX) {
    std::string bytes;
    char block[16384];
    while (stream >= 0 && bytes.size() < limit) {
        const ssize_t count = ::read(stream, block, std::min(sizeof block, limit - bytes.size()));
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) break;
        bytes.append(block, static_cast<size_t>(count));
    }
    close_stream(stream);
    return bytes;
}

// A program inherits the cores of the thread that starts it.
class OnAllCores {
public:
    OnAllCores() : known_(sched_getaffinity(0, sizeof cores_, &cores_) == 0) {
        if (known_) pixel_core::use_all_cores();
    }
    OnAllCores(const OnAllCores&) = delete;
    OnAllCores& operator=(const OnAllCores&) = delete;
    ~OnAllCores() {
        if (known_) sched_setaffinity(0, sizeof cores_, &cores_);
    }

private:
    cpu_set_t cores_{};
    bool known_;
};

Result<pid_t> start_listed(const std::filesystem::path& program, const std::vector<std::string>& arguments,
                           const std::array<int, 3>& streams) {
    const std::lock_guard guard(running.lock);
    if (running.closed) return fail("Keplow ends");
    const pid_t child = TRY(spawn_program(program, arguments, streams));
    running.programs.push_back(child);
    return child;
}

} // namespace

Result<pid_t> spawn_program(const std::filesystem::path& program, const std::vector<std::string>& arguments,
                            const std::array<int, 3>& streams, ProcessGroup group) {
    std::signal(SIGPIPE, SIG_IGN); // a program that doesn't listen shows as a failed write

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    for (int i = 0; i < 3; ++i) {
        if (streams[i] >= 0) {
            posix_spawn_file_actions_adddup2(&files, streams[i], i);
        } else {
            posix_spawn_file_actions_addopen(&files, i, "/dev/null", O_RDWR, 0);
        }
    }

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t usual;
    sigemptyset(&usual);
    sigaddset(&usual, SIGPIPE);
    posix_spawnattr_setsigdefault(&attributes, &usual);
    posix_spawnattr_setpgroup(&attributes, 0);
    const int own_group = group == ProcessGroup::Own ? POSIX_SPAWN_SETPGROUP : 0;
    posix_spawnattr_setflags(&attributes, static_cast<short>(POSIX_SPAWN_SETSIGDEF | own_group));

    std::vector<char*> words = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);

    pid_t child = -1;
    int error = 0;
    {
        const OnAllCores unbound;
        error = ::posix_spawnp(&child, program.c_str(), &files, &attributes, words.data(), environ);
    }
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    if (error != 0) return system_error(error);
    return child;
}

Result<Process> Process::start(const std::filesystem::path& program, const std::vector<std::string>& arguments,
                               Output output) {
    Process process;
    std::array<int, 3> theirs = {-1, -1, -1};
    const std::array<bool, 3> piped = {true, output == Output::Read, output != Output::Discard};
    int error = 0;
    for (size_t i = 0; i < 3 && error == 0; ++i) {
        if (!piped[i]) continue;
        int ends[2];
        // Closed in every other program that a thread starts meanwhile: a stream ends when its last holder closes it.
        if (::pipe2(ends, O_CLOEXEC) != 0) {
            error = errno;
            continue;
        }
        process.streams_[i] = ends[i == STDIN_FILENO ? 1 : 0];
        theirs[i] = ends[i == STDIN_FILENO ? 0 : 1];
    }
    const Result<pid_t> child = error ? system_error(error) : start_listed(program, arguments, theirs);
    for (int& stream : theirs) close_stream(stream);
    process.pid_ = TRY(child);
    return process;
}

Process::Process(Process&& other) noexcept
    : pid_(std::exchange(other.pid_, -1)), streams_(std::exchange(other.streams_, {-1, -1, -1})) {}

Process& Process::operator=(Process&& other) noexcept {
    std::swap(pid_, other.pid_);
    std::swap(streams_, other.streams_);
    return *this;
}

Process::~Process() {
    for (int& stream : streams_) close_stream(stream);
    (void)wait();
}

void Process::send_input(std::string_view text) {
    int& input = streams_[STDIN_FILENO];
    while (input >= 0 && !text.empty()) {
        const ssize_t written = ::write(input, text.data(), text.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) break;
        text.remove_prefix(static_cast<size_t>(written));
    }
    close_stream(input);
}

std::string Process::read_output(size_t limit) { return read_to_end(streams_[STDOUT_FILENO], limit); }
std::string Process::read_errors() { return read_to_end(streams_[STDERR_FILENO]); }

Result<std::optional<ExitStatus>> Process::poll() { return reap(WNOHANG); }

void Process::kill() const {
    if (pid_ >= 0) ::kill(pid_, SIGKILL);
}

Result<ExitStatus> Process::wait() {
    close_stream(streams_[STDIN_FILENO]);
    return *TRY(reap(0));
}

Result<std::optional<ExitStatus>> Process::reap(int options) {
    if (pid_ < 0) return system_error(ECHILD); // waitpid would take any other program that ended
    siginfo_t ended{};
    int error = 0;
    do {
        error = ::waitid(P_PID, static_cast<id_t>(pid_), &ended, WEXITED | WNOWAIT | options) == 0 ? 0 : errno;
    } while (error == EINTR);
    if (error == 0 && ended.si_pid == 0) return std::nullopt;

    // From here on the id can become another program's, which kill_all_processes must not hit.
    const std::lock_guard guard(running.lock);
    std::erase(running.programs, pid_);
    int state = 0;
    if (::waitpid(std::exchange(pid_, -1), &state, 0) < 0) return system_error(errno);
    if (WIFSIGNALED(state)) return ExitStatus{.signal = WTERMSIG(state)};
    return ExitStatus{.code = WEXITSTATUS(state)};
}

void kill_all_processes() {
    const std::lock_guard guard(running.lock);
    running.closed = true;
    for (const pid_t program : running.programs) ::kill(program, SIGKILL);
}

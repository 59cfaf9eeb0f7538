#include "engine/base/file.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace file {

namespace {

constexpr uint64_t MAX_READ = 16 << 20;

std::unexpected<std::string> system_error(int error) { return std::unexpected<std::string>(std::strerror(error)); }

struct Descriptor {
    int number;
    ~Descriptor() {
        if (number >= 0) ::close(number);
    }
};

Result<> write_whole(const fs::path& path, std::string_view bytes, bool flush) {
    Descriptor out{::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666)};
    if (out.number < 0) return system_error(errno);
    while (!bytes.empty()) {
        const ssize_t written = ::write(out.number, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return system_error(errno);
        bytes.remove_prefix(static_cast<size_t>(written));
    }
    if (flush && ::fsync(out.number) != 0 && errno != EINVAL) return system_error(errno);
    // A full card may show only here.
    if (::close(std::exchange(out.number, -1)) != 0) return system_error(errno);
    return {};
}

Result<> write_and_rename(const fs::path& path, std::string_view bytes, bool flush) {
    TRY(create_folders(path.parent_path()));
    fs::path temporary = path;
    temporary.replace_extension(".tmp");
    Result<> done = write_whole(temporary, bytes, flush);
    if (done && std::rename(temporary.c_str(), path.c_str()) != 0) done = system_error(errno);
    if (!done) ::unlink(temporary.c_str());
    return done;
}

} // namespace

Result<> create_folders(const fs::path& folder) {
    std::error_code error;
    if (!folder.empty()) fs::create_directories(folder, error);
    if (error) return std::unexpected(error.message());
    return {};
}

Result<> make_folder(const fs::path& folder) {
    const Result<> made = create_folders(folder);
    if (!made) return fail("mkdir {}: {}", folder.string(), made.error());
    return {};
}

Result<std::string> read(const fs::path& path) {
    const Descriptor in{::open(path.c_str(), O_RDONLY | O_CLOEXEC)};
    if (in.number < 0) return system_error(errno);
    std::string bytes;
    struct stat info;
    if (::fstat(in.number, &info) == 0 && info.st_size > 0) {
        if (static_cast<uint64_t>(info.st_size) > MAX_READ) return fail("{}", TOO_LARGE);
        bytes.reserve(static_cast<size_t>(info.st_size));
    }
    char block[16384];
    for (;;) {
        const ssize_t count = ::read(in.number, block, sizeof block);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return system_error(errno);
        if (count == 0) return bytes;
        if (bytes.size() + static_cast<size_t>(count) > MAX_READ) return fail("{}", TOO_LARGE);
        bytes.append(block, static_cast<size_t>(count));
    }
}

Result<std::string> read_text(const fs::path& path) {
    std::string bytes = TRY(read(path));
    if (!text::is_utf8(bytes)) return fail("not UTF-8 text");
    return bytes;
}

Result<> write(const fs::path& path, std::string_view bytes) { return write_whole(path, bytes, false); }
Result<> write_flushed(const fs::path& path, std::string_view bytes) { return write_whole(path, bytes, true); }

Result<> write_atomic(const fs::path& path, std::string_view bytes) { return write_and_rename(path, bytes, true); }
Result<> replace(const fs::path& path, std::string_view bytes) { return write_and_rename(path, bytes, false); }

void flush(const fs::path& path) {
    const Descriptor written{::open(path.c_str(), O_RDONLY | O_CLOEXEC)};
    if (written.number >= 0) ::fsync(written.number);
}

fs::path program_folder() {
    std::error_code error;
    return fs::read_symlink("/proc/self/exe", error).parent_path();
}

} // namespace file

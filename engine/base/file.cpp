#include "engine/base/file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <deque>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace file {

namespace {

constexpr uint64_t MAX_READ = 16 << 20;
constexpr size_t STEP = 32 << 10; // bytes
constexpr unsigned WRITE_OUT = SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER;

std::unexpected<std::string> system_error(int error) { return std::unexpected<std::string>(std::strerror(error)); }

struct Descriptor {
    int number;
    ~Descriptor() {
        if (number >= 0) ::close(number);
    }
};

// FAT notes in one table which clusters are taken, and in a file's entry where they begin. The system writes out either
// at any time, up to half a minute apart. An entry that points to free clusters after a power cut has lost its file,
// and as soon as the system meets one, it lets nobody write to the card any more. So nothing here gives clusters away
// before the entry has let go of them, and no entry is flushed before the table.

// Cuts off what is left of an older text.
Result<> set_size(int file, size_t size) {
    struct stat before = {}, after = {};
    ::fstat(file, &before);
    if (::ftruncate(file, static_cast<off_t>(size)) != 0 && errno != EINVAL) return system_error(errno);
    ::fstat(file, &after);
    if (after.st_blocks < before.st_blocks) ::fsync(file); // the entry, and then the table that has its clusters back
    return {};
}

Result<> write_whole(const fs::path& path, std::string_view bytes, bool flush) {
    // Without O_TRUNC, which gives the clusters away.
    Descriptor out{::open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666)};
    if (out.number < 0) return system_error(errno);
    const size_t size = bytes.size();
    while (!bytes.empty()) {
        const ssize_t written = ::write(out.number, bytes.data(), std::min(bytes.size(), STEP));
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return system_error(errno);
        bytes.remove_prefix(static_cast<size_t>(written));
        // A game that saves meanwhile would wait until the card has taken all of a large file.
        if (!bytes.empty()) ::sync_file_range(out.number, 0, 0, WRITE_OUT);
    }
    TRY(set_size(out.number, size));
    if (flush) file::flush(path.parent_path());
    if (flush && ::fsync(out.number) != 0 && errno != EINVAL) return system_error(errno);
    // A full card may show only here.
    if (::close(std::exchange(out.number, -1)) != 0) return system_error(errno);
    return {};
}

Result<> remove_by(int (*call)(const char*), const fs::path& path) {
    const Descriptor old{::open(path.c_str(), O_RDONLY | O_CLOEXEC)}; // keeps its clusters until the end
    if (call(path.c_str()) != 0) return system_error(errno);
    flush(path.parent_path());
    return {};
}

} // namespace

// The cluster of a new folder still holds what was deleted there. If the folder's entry came to the card before the
// cluster is emptied, a power cut would bring that back. A flush writes changes in their order, so none may wait in the
// folder above: it would take the entry along too early.
Result<> create_folders(const fs::path& folder) {
    std::error_code error;
    if (folder.empty() || fs::is_directory(folder, error)) return {};
    const fs::path above = folder.parent_path();
    TRY(create_folders(above));
    flush(above);
    fs::create_directories(folder, error);
    if (error) return std::unexpected(error.message());
    flush(above);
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

Result<> write_atomic(const fs::path& path, std::string_view bytes) {
    const fs::path folder = path.parent_path();
    std::error_code ignored;
    const bool is_new = !fs::exists(folder, ignored);
    TRY(create_folders(folder));
    fs::path temporary = path;
    temporary.replace_extension(".tmp");
    Result<> done = write_flushed(temporary, bytes);
    if (done) done = replace(path, temporary);
    if (!done) (void)file::remove(temporary);
    if (!done && is_new) (void)remove_by(::rmdir, folder); // on a full card another game's next save may need its room
    return done;
}

Result<> replace(const fs::path& path, const fs::path& flushed) {
    // In the place of an empty folder: a new entry comes to the card without a cluster first, and after a power cut a
    // folder that has none locks the card, too.
    std::error_code ignored;
    if (fs::is_directory(fs::symlink_status(flushed, ignored))) TRY(create_folders(path));
    const Descriptor old{::open(path.c_str(), O_RDONLY | O_CLOEXEC)}; // keeps its clusters until the end
    if (std::rename(flushed.c_str(), path.c_str()) != 0) return system_error(errno);
    flush(path);
    return {};
}

Result<> remove(const fs::path& path) { return remove_by(::unlink, path); }

void remove_folder(const fs::path& folder) {
    std::deque<Descriptor> open; // keep their clusters until the end
    const auto hold = [&](const fs::path& path) { open.emplace_back(::open(path.c_str(), O_RDONLY | O_CLOEXEC)); };
    hold(folder);
    std::error_code ignored;
    fs::recursive_directory_iterator entry(folder, ignored);
    for (; entry != fs::recursive_directory_iterator(); entry.increment(ignored)) hold(entry->path());
    if (fs::remove_all(folder, ignored) > 0) flush(folder.parent_path());
}

// From the root downward: the table comes with the first, and what is new in a new folder with the one above.
void flush(const fs::path& path) {
    std::error_code ignored;
    fs::path part;
    for (const fs::path& name : fs::absolute(path, ignored)) {
        const Descriptor written{::open((part /= name).c_str(), O_RDONLY | O_CLOEXEC)};
        if (written.number >= 0) ::fsync(written.number);
    }
}

fs::path program_folder() {
    std::error_code error;
    return fs::read_symlink("/proc/self/exe", error).parent_path();
}

} // namespace file

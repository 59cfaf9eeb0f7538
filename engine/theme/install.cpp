#include "engine/theme/install.h"

#include "engine/base/file.h"
#include "engine/base/process.h"
#include "engine/theme/catalogue.h"

namespace theme {

namespace fs = std::filesystem;

namespace {

// Puts the new folder in the place of the installed one, which then waits at `old`.
Result<> replace_folder(const fs::path& target, const fs::path& added, const fs::path& old) {
    std::error_code error;
    file::remove_folder(old);
    const bool installed = fs::exists(fs::symlink_status(target, error));
    if (installed) {
        const Result<> moved = file::replace(old, target);
        if (!moved) return fail("replace {}: {}", target.string(), moved.error());
    }
    const Result<> replaced = file::replace(target, added);
    if (replaced) return {};
    if (installed) (void)file::replace(target, old);
    return fail("rename into {}: {}", target.string(), replaced.error());
}

constexpr std::string_view WAITING = ".old"; // behind a dot and the pack's name

// A power cut while folders were being exchanged can leave the installed one waiting, with nothing in its place or an
// empty folder. Where there is more, nothing happens.
void restore_waiting(const fs::path& target, const fs::path& old) { (void)file::replace(target, old); }

// The card may write in any order: what has to be on it before the next step is flushed.
void flush_card() {
    Result<Process> sync = Process::start("sync", {}, Process::Output::Discard);
    if (sync) (void)sync->wait();
}

Result<uint64_t> copy_entry(const fs::directory_entry& entry, const fs::path& target) {
    std::error_code error;
    const fs::file_type type = entry.symlink_status(error).type();
    if (error) return fail("{}", error.message());
    if (type == fs::file_type::directory) return copy_dir_recursive(entry.path(), target);
    if (type != fs::file_type::regular) return 0;
    fs::copy_file(entry.path(), target, fs::copy_options::overwrite_existing, error);
    if (error) return fail("copy {}: {}", entry.path().string(), error.message());
    return 1;
}

} // namespace

Result<> install_theme_pack(const ThemePackInfo& pack, const fs::path& themes) {
    if (!pack.path) return fail("Pack '{}' is missing from the app's themes folder", pack.folder);
    TRY(file::make_folder(themes));
    const fs::path target = themes / pack.folder;
    const fs::path copy = themes / text::format(".{}.copying", pack.folder);
    const fs::path old = themes / text::format(".{}{}", pack.folder, WAITING);
    restore_waiting(target, old);
    file::remove_folder(copy);
    if (const Result<uint64_t> copied = copy_dir_recursive(*pack.path, copy); !copied) {
        file::remove_folder(copy);
        return std::unexpected(copied.error());
    }
    flush_card(); // the new pack is whole before it takes the place
    if (const Result<> replaced = replace_folder(target, copy, old); !replaced) {
        file::remove_folder(copy); // hidden, it would keep a full card full
        return replaced;
    }
    flush_card(); // and is in place before the old one goes
    file::remove_folder(old);
    flush_card(); // the player may switch off now
    return {};
}

void restore_installed_packs(const fs::path& themes) {
    std::error_code error;
    for (fs::directory_iterator entry(themes, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename();
        if (!name.starts_with('.') || !name.ends_with(WAITING) || !pack_has_config(themes, name)) continue;
        restore_waiting(themes / name.substr(1, name.size() - 1 - WAITING.size()), entry->path());
    }
}

Result<uint64_t> copy_dir_recursive(const fs::path& source, const fs::path& target) {
    TRY(file::make_folder(target));
    std::error_code error;
    fs::directory_iterator entry(source, error);
    if (error) return fail("read {}: {}", source.string(), error.message());
    uint64_t files = 0;
    for (; entry != fs::directory_iterator(); entry.increment(error)) {
        files += TRY(copy_entry(*entry, target / entry->path().filename()));
    }
    if (error) return fail("{}", error.message());
    file::flush(target); // the table of the clusters that are taken, to which the system would come last
    return files;
}

} // namespace theme

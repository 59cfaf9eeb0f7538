#include "app/update/boot.h"

#include "app/menus/settings_files.h"
#include "version.h"

#include <cstdlib>
#include <utility>
#include <vector>

namespace ota {

namespace {

namespace fs = std::filesystem;

// Without a launcher nobody would install an update, nor take a bad one back.
bool updates_enabled(const fs::path& program_folder) {
    const char* const set = std::getenv("KEPLOW_OTA");
    const std::string_view wish = set ? set : "";
    if (wish == "1" || wish == "0") return wish == "1";
    std::error_code ignored;
    return fs::is_regular_file(program_folder / "launch.sh", ignored) && fs::is_directory("/mnt/SDCARD", ignored);
}

// All files and folders below a folder.
Result<std::vector<fs::path>> list_tree(const fs::path& folder) {
    std::vector<fs::path> paths;
    std::error_code error;
    fs::recursive_directory_iterator entry(folder, error);
    for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) paths.push_back(entry->path());
    if (error) return fail("read {}: {}", folder.string(), error.message());
    return paths;
}

// Work that the program's end or a power cut broke off: hidden on the card, it could leave no room for the next update.
void remove_unfinished(const fs::path& folder) {
    for (const char* const name : {"manifest.part", "download.part"}) (void)file::remove(folder / name);
    file::remove_folder(folder / "staged.new");
}

// The version that the launcher had to take back: the player hears of it once, and it isn't announced again.
std::optional<std::string> take_rollback_note(const fs::path& folder) {
    std::optional<std::string> version = app::read_trimmed_file(folder / "rolled-back");
    if (version && file::write_atomic(folder / "skip", *version)) (void)file::remove(folder / "rolled-back");
    return version;
}

// An update that waits for a restart. One that never became "pending", or is no newer than this program, would only
// fill the card.
std::optional<std::string> find_staged(const fs::path& folder) {
    std::optional<std::string> version = app::read_trimmed_file(folder / "pending");
    std::error_code ignored;
    const bool newer = version && compare_versions(*version, KEPLOW_VERSION) > 0;
    if (newer && fs::is_directory(folder / "staged", ignored)) return version;
    (void)file::remove(folder / "pending");
    file::remove_folder(folder / "staged");
    return std::nullopt;
}

bool on_trial(const fs::path& folder) {
    std::error_code ignored;
    return fs::is_regular_file(folder / "trial", ignored);
}

Result<> install_file(const fs::path& from, const fs::path& to) {
    const std::string bytes = TRY(file::read(from));
    if (file::read(to) != bytes) { // most pictures stay the same
        const Result<> written = file::write_atomic(to, bytes);
        if (!written) return fail("write {}: {}", to.string(), written.error());
    }
    std::error_code ignored; // FAT knows no permissions
    fs::permissions(to, fs::status(from, ignored).permissions(), ignored);
    return {};
}

} // namespace

std::optional<OtaHandle> open_updates(const fs::path& program_folder) {
    if (!updates_enabled(program_folder)) return std::nullopt;
    OtaHandle handle{.folder = program_folder / ".update"};
    (void)file::create_folders(handle.folder); // every file in it may be missing
    remove_unfinished(handle.folder);
    handle.rolled_back = take_rollback_note(handle.folder);
    handle.skipped = handle.rolled_back ? handle.rolled_back : app::read_trimmed_file(handle.folder / "skip");
    handle.updated = on_trial(handle.folder);
    if (std::optional<std::string> version = find_staged(handle.folder)) {
        set_status(*handle.shared, {.state = OtaStatus::State::Staged, .text = std::move(*version)});
    }
    return handle;
}

void confirm_trial_boot(OtaHandle& handle) {
    if (std::exchange(handle.trial_confirmed, true) || !on_trial(handle.folder)) return;
    // First, for the next start to go by it: older launchers move the new version into place, and FAT can lose both
    // versions when the power goes soon after.
    (void)install_file(handle.folder / "new/launch.sh", handle.folder.parent_path() / "launch.sh");
    // Flushed: the player may switch off at any moment, and the launcher would take a good version back.
    (void)file::write_flushed(handle.folder / "boot-ok", KEPLOW_VERSION);
}

Result<> install_update(const fs::path& program_folder) {
    const fs::path version = program_folder / ".update/new";
    const std::vector<fs::path> paths = TRY(list_tree(version));
    for (const fs::path& path : paths) {
        std::error_code ignored;
        if (fs::is_directory(path, ignored)) continue;
        TRY(install_file(path, program_folder / path.lexically_relative(version)));
    }
    file::remove_folder(version);
    return file::remove(program_folder / ".update/trial");
}

void request_restart(const OtaHandle& handle) {
    // In place: on a full card an empty file stays, and the launcher only looks whether there is one.
    (void)file::write_flushed(handle.folder / "restart", "1");
}

} // namespace ota

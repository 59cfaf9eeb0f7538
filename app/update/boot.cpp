#include "app/update/boot.h"

#include "app/menus/settings_files.h"
#include "version.h"

#include <cstdlib>
#include <utility>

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

// Work that the program's end or a power cut broke off: hidden on the card, it could leave no room for the next update.
void remove_unfinished(const fs::path& folder) {
    std::error_code ignored;
    for (const char* const name : {"manifest.part", "download.part", "staged.new"}) {
        fs::remove_all(folder / name, ignored);
    }
}

// The version that the launcher had to take back: the player hears of it once, and it isn't announced again.
std::optional<std::string> take_rollback_note(const fs::path& folder) {
    std::optional<std::string> version = app::read_trimmed_file(folder / "rolled-back");
    std::error_code ignored;
    if (version && file::write_atomic(folder / "skip", *version)) fs::remove(folder / "rolled-back", ignored);
    return version;
}

// An update that waits for a restart. One that never became "pending", or is no newer than this program, would only
// fill the card.
std::optional<std::string> find_staged(const fs::path& folder) {
    std::optional<std::string> version = app::read_trimmed_file(folder / "pending");
    std::error_code ignored;
    const bool newer = version && compare_versions(*version, KEPLOW_VERSION) > 0;
    if (newer && fs::is_directory(folder / "staged", ignored)) return version;
    fs::remove(folder / "pending", ignored);
    fs::remove_all(folder / "staged", ignored);
    return std::nullopt;
}

bool on_trial(const fs::path& folder) {
    std::error_code ignored;
    return fs::is_regular_file(folder / "trial", ignored);
}

} // namespace

std::optional<OtaHandle> open_updates(const fs::path& program_folder) {
    if (!updates_enabled(program_folder)) return std::nullopt;
    OtaHandle handle{.folder = program_folder / ".update"};
    std::error_code ignored; // every file in it may be missing
    fs::create_directories(handle.folder, ignored);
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
    if (std::exchange(handle.trial_confirmed, true)) return;
    // Flushed: the player may switch off at any moment, and the launcher would take a good version back.
    if (on_trial(handle.folder)) (void)file::write_flushed(handle.folder / "boot-ok", KEPLOW_VERSION);
}

void request_restart(const OtaHandle& handle) {
    // In place: on a full card an empty file stays, and the launcher only looks whether there is one.
    (void)file::write_flushed(handle.folder / "restart", "1");
}

} // namespace ota

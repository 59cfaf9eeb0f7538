// Updates over the air. A thread looks for a signed release that is newer than this program; when the player accepts
// it, another one downloads and unpacks it; at the next start the launcher puts it in place, on trial.
#pragma once

#include "app/update/manifest.h"
#include "engine/base/function_ref.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct OtaStatus {
    enum class State : uint8_t {
        Idle,
        Checking,
        UpToDate,
        CheckFailed,
        Available,
        Downloading,
        Installing,
        Staged,
        Failed,
    };

    State state = State::Idle;
    UpdateManifest manifest = {}; // Available, Downloading, Installing
    uint64_t bytes = 0;           // Downloading: so far, of manifest.size
    std::string text = {};        // CheckFailed and Failed: why; Staged: the version
};

// One for the App and the update threads. The lock is held only to copy or replace the status.
struct SharedOtaStatus {
    std::mutex lock;
    OtaStatus status;
};

// The App's side of it; there is none while updates are off.
struct OtaHandle {
    std::filesystem::path folder; // ".update" in the program's folder, shared with the launcher
    std::shared_ptr<SharedOtaStatus> shared = std::make_shared<SharedOtaStatus>();

    // Read from the folder when the program starts.
    std::optional<std::string> skipped = {};     // a version that is not announced
    std::optional<std::string> rolled_back = {}; // the version that did not start
    bool updated = false;                        // this version runs for the first time ("trial" is there)

    float trial_clock = 0; // seconds since the start
    bool trial_confirmed = false;

    // The update screen.
    bool update_screen_open = false;
    bool update_announced = false; // it opened by itself
    bool announce_done = false;    // which happens once
};

namespace ota {

OtaStatus status_snapshot(SharedOtaStatus& shared);
void set_status(SharedOtaStatus& shared, OtaStatus status);

// Does nothing while a check, a download or an installation runs, or when an update is staged.
void start_check(OtaHandle& handle);
// The player opened the update screen: checks, unless there is something to show.
void poll(OtaHandle& handle);
// What the thread does: the newest release that one of the keys has signed becomes the status.
void check_worker(const std::filesystem::path& work_file, SharedOtaStatus& shared,
                  std::span<const PublicKey> keys = trusted_keys());

// --- Where releases lie: KEPLOW_UPDATE_URLS, else the maker's folder and then the share server ---

// The address in "share.txt" without a slash at its end; may be empty.
std::string share_server();
std::vector<std::string> manifest_urls(std::string_view server);
std::vector<std::string> zip_urls(std::string_view server, const UpdateManifest& manifest);

// --- For the check and the download ---

// Runs `work` on a thread of its own. The status becomes `failure` when there is no thread or memory to be had.
void start_worker(const std::shared_ptr<SharedOtaStatus>& shared, OtaStatus::State failure,
                  std::function<void(SharedOtaStatus&)> work);
// Fetches a file with curl. `progress` hears every 200 ms how many bytes there are.
Result<> curl_download(std::string_view address, const std::filesystem::path& output, uint32_t max_seconds,
                       FunctionRef<void(uint64_t)> progress);

} // namespace ota

// How an update stands: a record that the App shares with the threads that look for updates and fetch them, and what
// the App alone remembers.
#pragma once

#include "app/update/manifest.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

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
    float announced_at = 0;        // on the trial clock
};

namespace ota {

OtaStatus status_snapshot(SharedOtaStatus& shared);
void set_status(SharedOtaStatus& shared, OtaStatus status);

// Runs `work` on a thread of its own. The status becomes `failure` when there is no thread or memory to be had.
void start_worker(const std::shared_ptr<SharedOtaStatus>& shared, OtaStatus::State failure,
                  std::function<void(SharedOtaStatus&)> work);

} // namespace ota

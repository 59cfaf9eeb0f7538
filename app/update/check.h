// Updates over the air. A thread looks for a signed release that is newer than this program; when the player accepts
// it, another one downloads and unpacks it; at the next start the launcher puts it in place, on trial.
#pragma once

#include "app/update/status.h"

#include <filesystem>
#include <span>

namespace ota {

// Does nothing while a check, a download or an installation runs, or when an update is staged.
void start_check(OtaHandle& handle);
// The player opened the update screen: checks, unless there is something to show.
void poll(OtaHandle& handle);
// What the thread does: the newest release that one of the keys has signed becomes the status.
void check_worker(const std::filesystem::path& work_file, SharedOtaStatus& shared,
                  std::span<const PublicKey> keys = trusted_keys());

} // namespace ota

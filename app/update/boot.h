// The hand-over to the launcher script. The program and "launch.sh" talk through small files in the update folder:
//   staged/      the new program, with its version in "pending"
//   restart      the player wants it now
//   new/         the version on trial, from where the launcher runs it
//   trial        its version, while it has to prove itself
//   boot-ok      which says here that it works; else the launcher puts the old one back
//   rolled-back  and names here the version that failed, which goes into "skip"
#pragma once

#include "app/update/status.h"

#include <optional>

namespace ota {

// Reads the markers; nothing when updates are off (KEPLOW_OTA, or no launcher beside the program).
std::optional<OtaHandle> open_updates(const std::filesystem::path& program_folder);
// The program has run for a while, or is about to end in good order. Only the first call does something.
void confirm_trial_boot(OtaHandle& handle);
// Copies the version that has worked on trial over the old one, for the launcher. A power cut leaves each file old or new
// whole, and the next start does the rest.
Result<> install_update(const std::filesystem::path& program_folder);
// Asks the launcher to install the staged update when the program ends.
void request_restart(const OtaHandle& handle);

} // namespace ota

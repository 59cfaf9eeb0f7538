// Downloads an accepted update, checks it against its signed manifest, and lays it out for the launcher.
#pragma once

#include "app/update/status.h"

namespace ota {

// Starts the thread. The status goes from Downloading to Staged or Failed.
void start_download(OtaHandle& handle, const UpdateManifest& manifest);
// What the thread does.
void download_and_stage(const UpdateManifest& manifest, SharedOtaStatus& shared, const std::filesystem::path& folder);

} // namespace ota

// Unpacks the zip file of a release.
#pragma once

#include "engine/base/result.h"

#include <filesystem>
#include <string_view>

namespace ota {

// Checks every entry first, then writes the program's files into a fresh `staging` folder. Nothing of the player's own
// data is written, nothing outside the folder, and a failure leaves no folder behind.
Result<> install_zip(std::string_view zip, const std::filesystem::path& staging);

} // namespace ota

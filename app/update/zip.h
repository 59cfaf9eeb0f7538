// Unpacks the zip file of a release.
#pragma once

#include "engine/base/result.h"

#include <filesystem>
#include <string_view>

namespace ota {

// Checks every entry first, and touches nothing when one is wrong. Then writes the program's files into a fresh
// `staging` folder: nothing of the player's own data, nothing outside of it. A failed write leaves no folder behind.
Result<> install_zip(std::string_view zip, const std::filesystem::path& staging);

} // namespace ota

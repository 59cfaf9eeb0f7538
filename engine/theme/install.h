// Gives a theme pack to the firmware.
#pragma once

#include "engine/base/result.h"

#include <cstdint>
#include <filesystem>

struct ThemePackInfo;

namespace theme {

// Replaces an installed pack of the same name; when that fails, the old one stays.
Result<> install_theme_pack(const ThemePackInfo& pack, const std::filesystem::path& themes);
// A power cut during an installation can leave the old pack under a name that the firmware doesn't see. This puts it
// back. Before the installed packs are looked at.
void restore_installed_packs(const std::filesystem::path& themes);
// Returns the number of files. Leaves out everything but files and folders.
Result<uint64_t> copy_dir_recursive(const std::filesystem::path& source, const std::filesystem::path& target);

} // namespace theme

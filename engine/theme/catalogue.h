// The theme packs on the device: those of the app, and those that the firmware can use.
#pragma once

#include "engine/render/canvas.h"
#include "engine/render/colour.h"

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct ThemePackInfo {
    std::optional<size_t> builtin; // index into BUILT_IN_THEMES
    std::string folder;            // its name tells packs apart
    std::string title;
    std::string author;
    std::string description;
    std::optional<std::filesystem::path> path; // missing when a built-in theme has no files
    RGB ink;
    RGB accent;
    RGB card; // a panel on which ink can be read
};

namespace theme {

// Where packs are read from, and where the firmware looks for them.
std::filesystem::path theme_packs_dir();
std::filesystem::path firmware_themes_dir();

// By title, then the two built-in ones. What can't be read is left out.
std::vector<ThemePackInfo> list_theme_packs(const std::filesystem::path& packs);
// Whether the folder holds a pack of this name: for the firmware's folder, whether it is installed.
bool pack_has_config(const std::filesystem::path& folder, std::string_view name);
// The pack's own picture, fitted into the frame.
std::optional<Canvas> load_pack_preview(const ThemePackInfo& pack, uint32_t background);

// --- The firmware's "config.json", which is often not quite JSON ---

// The text behind the first occurrence of the key.
std::optional<std::string> json_string_field(std::string_view config, std::string_view key);
std::optional<RGB> json_section_color(std::string_view config, std::string_view section, std::string_view key);

} // namespace theme

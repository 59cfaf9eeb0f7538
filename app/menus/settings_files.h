// The player's settings: small text files in the data folder. What is missing or doesn't read gives its default. Each
// save returns false when the card didn't take it: the setting is gone after the next start. No press waits for the
// card: once the page on which settings change is closed, flush_settings does.
#pragma once

#include "app/menus/library.h"
#include "engine/base/file.h"
#include "engine/synth/synth.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace app {

namespace fs = file::fs;

// --- The display settings stand in RENDER_SETTINGS; without a file they stay as they are ---
void load_graphics_settings(const fs::path& data);
bool save_graphics_settings(const fs::path& data);

uint32_t load_ui_theme(const fs::path& data);
bool save_ui_theme(const fs::path& data, uint32_t index);

// Whether there is music, and whether all is muted: "music", "effects muted".
void load_sound_setting(const fs::path& data, Synth& synth);
bool save_sound_setting(const fs::path& data, const Synth& synth);

LibraryView load_games_view(const fs::path& data);
bool save_games_view(const fs::path& data, LibraryView view);

void flush_settings(const fs::path& data);

std::vector<std::string> load_favourites(const fs::path& data);
bool save_favourites(const fs::path& data, std::span<const std::string> ids);

// The theme that the handheld's own menu uses: the name of its folder in `themes`.
std::optional<std::string> active_firmware_theme(const fs::path& themes);

// --- For everybody who reads such files ---

// $KEPLOW_APP_DIR, else the program's folder.
fs::path app_dir();
// Nothing when the file can't be read or holds only white space.
std::optional<std::string> read_trimmed_file(const fs::path& path);
std::vector<std::string> read_nonempty_lines(std::string_view text);

} // namespace app

// The pictures of the settings pages.
#pragma once

#include "app/menus/display_settings.h"
#include "engine/render/canvas.h"

#include <cstdint>
#include <string_view>
#include <vector>

enum class AudioMode : uint8_t { MusicAndEffects, EffectsOnly, Muted };

enum class SettingsRow : uint8_t { Audio, MenuTheme, Display, PairHandheld, Updates, Back };

namespace ui {

// The rows of the first page, in their order; that of the updates is left out while they are off.
std::vector<SettingsRow> settings_rows(bool updates);

struct SettingsPage {
    AudioMode audio = AudioMode::MusicAndEffects;
    GraphicsSettings settings = {};
    std::string_view pairing = "";
    std::string_view updates = ""; // empty: they are off
};
void draw_settings(Canvas& canvas, SettingsRow selected, const SettingsPage& page);

struct DisplayPage {
    GraphicsSettings settings;
    uint32_t paper = 0; // PAPERS
    bool full_screen = true;
    std::string_view pending = ""; // when the other changes will show; empty: they do
};
void draw_display_settings(Canvas& canvas, DisplayRow selected, const DisplayPage& page);

} // namespace ui

// The settings pages, and the display settings that they show.
#pragma once

#include "engine/render/canvas.h"

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

// One set of display settings, as the player edits and the settings file keeps them. What the renderers go by is
// RENDER_SETTINGS.
struct GraphicsSettings {
    uint8_t ink_pct = 50;
    uint8_t ink_tone = 0; // ui::INK_TONES
    uint8_t dither_pct = 60;
    uint8_t ao_pct = 60;
    uint8_t shadow_pct = 70;
    bool soft_shadows = true;
    bool classic_rim = false;
    uint8_t weathering_pct = 80;
    uint8_t lighting = 1; // ui::LIGHTING_NAMES
    bool glow = true;
    bool show_fps = false;

    bool operator==(const GraphicsSettings&) const = default;
};

enum class AudioMode : uint8_t { MusicAndEffects, EffectsOnly, Muted };

enum class SettingsRow : uint8_t { Audio, MenuTheme, Display, PairHandheld, Updates, Back };

enum class DisplayRow : uint8_t {
    Paper, Framing, InkStrength, InkColour, Dithering, AmbientOcclusion, CastShadows, SoftShadows, ClassicRim,
    SurfaceDetail, Lighting, Glow, FpsCounter, Reset, Back,
};
inline constexpr uint32_t DISPLAY_ROWS = static_cast<uint32_t>(DisplayRow::Back) + 1;

namespace ui {

struct InkTone {
    std::string_view name;
    uint32_t swatch;
};
inline constexpr std::array<InkTone, 4> INK_TONES{{
    {"Auto (Per-Obj)", 0xFF567C4E},
    {"Charcoal", 0xFF222024},
    {"Warm Sepia", 0xFF223458},
    {"Cool Slate", 0xFF5C3A28},
}};
inline constexpr std::array<std::string_view, 4> LIGHTING_NAMES{"Full", "Fast", "Simple", "Off"};

// The settings that the renderers go by now.
GraphicsSettings graphics_settings();
void apply_graphics_settings(const GraphicsSettings& settings);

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

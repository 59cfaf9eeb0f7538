// The display settings. DISPLAY_SETTINGS has a row for each: where its value stands, how the page shows and changes it,
// how the file keeps it, and when a change shows.
#pragma once

#include "engine/render/render_settings.h"

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

// One set of them, as the player edits and the settings file keeps it; switches are 0 or 1. What the renderers go by is
// RENDER_SETTINGS.
struct GraphicsSettings {
    uint8_t ink_pct = 50;
    uint8_t ink_tone = 0; // ui::INK_TONES
    uint8_t dither_pct = 60;
    uint8_t ao_pct = 60;
    uint8_t shadow_pct = 70;
    uint8_t soft_shadows = 1;
    uint8_t classic_rim = 0;
    uint8_t weathering_pct = 80;
    uint8_t lighting = 1; // ui::LIGHTING
    uint8_t glow = 1;
    uint8_t show_fps = 0;

    bool operator==(const GraphicsSettings&) const = default;
};

// The rows of the page, from top to bottom.
enum class DisplayRow : uint8_t {
    Paper, Framing, InkStrength, InkColour, Dithering, AmbientOcclusion, CastShadows, SoftShadows, ClassicRim,
    SurfaceDetail, Lighting, Glow, FpsCounter, Reset, Back,
};
inline constexpr uint32_t DISPLAY_ROWS = static_cast<uint32_t>(DisplayRow::Back) + 1;

struct SettingChoice {
    std::string_view name;
    std::string_view word; // in the file
    uint32_t swatch = 0;   // 0: none
};

struct DisplaySetting {
    enum class Kind : uint8_t { Percent, Choice, Switch };
    enum class Shows : uint8_t {
        AtOnce,
        Inked, // once the outlines of the picture are drawn anew
        Baked, // in a world that is built after the change
    };
    DisplayRow row;
    std::string_view label;
    std::string_view key; // in "graphics.txt"
    uint8_t GraphicsSettings::*field;
    Setting RenderSettings::*live;
    Kind kind;
    Shows shows;
    std::span<const SettingChoice> choices = {};
};

namespace ui {

inline constexpr std::array<SettingChoice, 4> INK_TONES{{
    {"Auto (Per-Obj)", "auto", 0xFF567C4E},
    {"Charcoal", "charcoal", 0xFF222024},
    {"Warm Sepia", "sepia", 0xFF223458},
    {"Cool Slate", "slate", 0xFF5C3A28},
}};
inline constexpr std::array<SettingChoice, 4> LIGHTING{
    {{"Full", "full"}, {"Fast", "fast"}, {"Simple", "simple"}, {"Off", "off"}}};

inline constexpr auto DISPLAY_SETTINGS = [] {
    using enum DisplaySetting::Kind;
    using enum DisplaySetting::Shows;
    using G = GraphicsSettings;
    using R = RenderSettings;
    using Row = DisplayRow;
    return std::to_array<DisplaySetting>({
        {Row::InkStrength, "Ink Strength", "ink_pct", &G::ink_pct, &R::ink_pct, Percent, Inked},
        {Row::InkColour, "Ink Color", "ink_tone", &G::ink_tone, &R::ink_tone, Choice, Inked, INK_TONES},
        {Row::Dithering, "Dithering", "dither_pct", &G::dither_pct, &R::dither_pct, Percent, Baked},
        {Row::AmbientOcclusion, "Ambient Occlusion", "ao_pct", &G::ao_pct, &R::ao_pct, Percent, Baked},
        {Row::CastShadows, "Cast Shadows", "shadow_pct", &G::shadow_pct, &R::shadow_pct, Percent, Baked},
        {Row::SoftShadows, "Soft Shadows", "soft_shadows", &G::soft_shadows, &R::soft_shadows, Switch, Baked},
        {Row::ClassicRim, "Classic Edge Rim", "classic_rim", &G::classic_rim, &R::classic_rim, Switch, Inked},
        {Row::SurfaceDetail, "Surface Detail", "weathering_pct", &G::weathering_pct, &R::weathering_pct, Percent,
         Baked},
        {Row::Lighting, "Lighting", "lighting", &G::lighting, &R::lighting, Choice, AtOnce, LIGHTING},
        {Row::Glow, "Glow", "glow", &G::glow, &R::glow, Switch, AtOnce},
        {Row::FpsCounter, "FPS Counter", "show_fps", &G::show_fps, &R::show_fps, Switch, AtOnce},
    });
}();
static_assert(DISPLAY_SETTINGS.size() == sizeof(GraphicsSettings) && DISPLAY_SETTINGS.size() == sizeof(RenderSettings),
              "a display setting lacks its row");
// All but the paper, the framing, the reset and the way back.
static_assert(DISPLAY_SETTINGS.size() == DISPLAY_ROWS - 4, "a row of the page lacks its setting");

// Null for the other rows.
const DisplaySetting* display_setting(DisplayRow row);

// The settings that the renderers go by now.
GraphicsSettings graphics_settings();
void apply_graphics_settings(const GraphicsSettings& settings);

} // namespace ui

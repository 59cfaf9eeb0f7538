// Writes a theme as a theme pack: the folder of pictures, sounds and texts in which the firmware dresses its menus.
#pragma once

#include "engine/base/result.h"
#include "engine/theme/pack_image.h"
#include "engine/theme/theme.h"

#include <filesystem>
#include <string_view>

struct RenderContext;

namespace theme_pack {

namespace fs = std::filesystem;

// Replaces the theme's pack in the folder, and returns the pack's path. A failure leaves a part of the pack behind.
Result<fs::path> write_theme_pack(RenderContext& context, const ThemeDef& theme, const fs::path& folder);

// --- For those who draw the pictures ---

// A pack that is being written. The steps run in the order in which they stand here.
struct PackJob {
    RenderContext& context; // holds the theme's scene until the first icon is drawn
    const ThemeDef& theme;
    fs::path pack;
    fs::path skin;
    fs::path extra; // inside `skin`
    fs::path icons;
    fs::path sound;
    PackImage bg_upright; // the scene as the menus' background, 640 x 480
};

Result<> write_menu_pictures(const PackJob& job);  // skin.cpp: backgrounds, bars, rows, panels
Result<> write_tab_cards(const PackJob& job);      // preview.cpp
Result<> write_symbols(const PackJob& job);        // skin.cpp: states, settings, buttons
Result<> write_extra_pictures(const PackJob& job); // skin.cpp: toggles and small bars
Result<> write_screens(const PackJob& job);        // screens.cpp: start, sleep, empty battery, charging
Result<> write_icons(const PackJob& job);          // icons.cpp: consoles and apps
Result<> write_previews(const PackJob& job);       // preview.cpp: of the icons, then of the pack
Result<> write_metadata(const PackJob& job);       // metadata.cpp
Result<> write_click(const PackJob& job);          // wav.cpp

// As "{name}.png"; fails when the firmware expects another size.
Result<> save_skin(const fs::path& skin, std::string_view name, const PackImage& image);
Result<> write_png(const fs::path& path, const PackImage& image);
Result<> write_png_opaque(const fs::path& path, const PackImage& image); // without alpha

} // namespace theme_pack

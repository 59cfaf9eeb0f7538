// Themes that the AI service made: a small JSON text becomes a theme, and a thread paints it into a theme pack.
#pragma once

#include "engine/base/channel.h"
#include "engine/base/result.h"
#include "engine/theme/theme.h"

#include <filesystem>
#include <string>
#include <string_view>

struct PaintedTheme {
    std::string title;
    std::string pack_folder;
};

// What the thread sends, once.
using ThemeApplyReply = Result<PaintedTheme>;

struct ThemeApplyJob {
    ThemeDef theme;
    std::filesystem::path packs; // the folder for the pack
    std::string cart;            // the text of which the theme was made; it is kept in the pack
    Sender<ThemeApplyReply> reply;
};

namespace theme {

// Lenient: what is missing or not known gets a default.
Result<ThemeDef> theme_from_ai_cart(std::string_view cart);

// The body of the thread.
void theme_apply_worker(ThemeApplyJob job);

} // namespace theme

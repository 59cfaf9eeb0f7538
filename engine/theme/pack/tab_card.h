// The large cards of the firmware's main menu.
#pragma once

#include "engine/theme/pack_image.h"
#include "engine/theme/theme.h"

#include <array>
#include <cstddef>
#include <string_view>

struct RenderContext;

namespace theme_pellago {

// The hero prop of a tab has the tab's index as its kind.
struct MenuTab {
    std::string_view name; // in the names of the firmware's files
    std::string_view label;
};

inline constexpr std::array<MenuTab, 6> MENU_TABS = {{
    {"favorite", "FAVORITES"},
    {"game", "GAMES"},
    {"recent", "RECENT"},
    {"app", "APPS"},
    {"retroarch", "EXPERT"},
    {"setting", "SETTINGS"},
}};

// 156 x 328; an index that is too large counts as the last.
PackImage tab_card_image(RenderContext& context, size_t tab, bool focused, const ThemeDef& theme);

} // namespace theme_pellago

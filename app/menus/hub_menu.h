// The home menu: the title sign and, below it, a row for each place to go.
#pragma once

#include "app/menus/title_sign.h"

#include <cstdint>
#include <string_view>

// Each keeps its number when one above it is left out.
enum class HubRow : uint8_t { Games, Row1, OnlineLibrary, Row3, Row4, Settings, Quit };

// The rows that the caller names; an empty one is left out.
struct HubLabels {
    std::string_view row_1 = "Themes";
    std::string_view row_3 = "Create & Remix (beta)";
    std::string_view row_4 = "Account";
    bool quit = true;
};

namespace ui {

// `selected` is a HubRow. Returns where the logo belongs.
LogoSlot draw_hub_menu(Canvas& canvas, uint32_t selected, const HubLabels& labels, SignStyle style, float seconds);
// With the labels above: for pictures of the menu.
LogoSlot draw_hub_menu_standard(Canvas& canvas, uint32_t selected, SignStyle style, float seconds);

} // namespace ui

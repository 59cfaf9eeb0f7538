// The captions over a theme pack's preview.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>
#include <string_view>

struct ThemePackInfo;

namespace ui {

struct ThemePackPage {
    uint32_t index = 0; // of `count` packs
    uint32_t count = 0;
    bool active = false;        // the handheld's menu uses this pack now
    bool installed = false;     // it is in the handheld's Themes folder
    std::string_view message{}; // may be empty
    bool failed = false;        // which the message tells
};
void draw_theme_pack_browser(Canvas& canvas, const ThemePackInfo& pack, const ThemePackPage& page);

} // namespace ui

#include "app/menus/display_settings.h"

#include <algorithm>

namespace ui {

const DisplaySetting* display_setting(DisplayRow row) {
    const auto found = std::ranges::find(DISPLAY_SETTINGS, row, &DisplaySetting::row);
    return found == DISPLAY_SETTINGS.end() ? nullptr : &*found;
}

GraphicsSettings graphics_settings() {
    GraphicsSettings settings;
    for (const DisplaySetting& setting : DISPLAY_SETTINGS) settings.*setting.field = RENDER_SETTINGS.*setting.live;
    return settings;
}

void apply_graphics_settings(const GraphicsSettings& settings) {
    for (const DisplaySetting& setting : DISPLAY_SETTINGS) {
        const uint8_t highest = setting.kind == DisplaySetting::Kind::Percent ? 100 : UINT8_MAX;
        RENDER_SETTINGS.*setting.live = std::min(settings.*setting.field, highest);
    }
}

} // namespace ui

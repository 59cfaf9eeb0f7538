// The icons of consoles and apps.
#pragma once

#include "engine/theme/pack_image.h"
#include "engine/theme/pellago/hero_props.h"

#include <array>
#include <cstddef>
#include <string_view>

struct RenderContext;

namespace theme_consoles {

// The folders in which the firmware keeps the games of each console.
inline constexpr std::array<std::string_view, 56> CONSOLE_TAGS = {
    "32X", "5200", "7800", "amiga", "arcade", "atari", "atarist", "c64", "col", "cpc", "cps1", "cps2", "cps3", "dos",
    "fairchild", "fc", "fds", "gb", "gba", "gbc", "gg", "gw", "itv", "lynx", "md", "megaduck", "ms", "msx", "nds",
    "neocd", "neogeo", "ngp", "ody", "pce", "pcecd", "pico", "poke", "ports", "ps", "satella", "scummvm", "segacd",
    "segasgone", "sfc", "sgb", "sgfx", "sufami", "supervision", "tic", "vb", "vdp", "vectrex", "video", "ws", "zxs",
    "search",
};

// 120 x 130, over a soft shadow.
PackImage console_icon_image(RenderContext& context, std::string_view tag);

} // namespace theme_consoles

namespace theme_pack {

struct AppIcon {
    std::string_view name;
    HeroPropKind kind = HeroPropKind::Star;
};

// A pack has icons for the first APP_ICON_COUNT.
inline constexpr size_t APP_ICON_COUNT = 30;
inline constexpr std::array<AppIcon, 33> APP_ICONS = {{
    {"activity", HeroPropKind::AlarmClock},
    {"advancemenu", HeroPropKind::Rocket},
    {"battery_monitor", HeroPropKind::Battery},
    {"clock", HeroPropKind::AlarmClock},
    {"commander", HeroPropKind::Folder},
    {"dice", HeroPropKind::Die},
    {"display", HeroPropKind::Monitor},
    {"ereader", HeroPropKind::Book},
    {"expert", HeroPropKind::Rocket},
    {"ffplay", HeroPropKind::PlayButton},
    {"gallery", HeroPropKind::FramedPicture},
    {"gameswitcher", HeroPropKind::AppTiles},
    {"guest_off", HeroPropKind::Person},
    {"guest_on", HeroPropKind::Person},
    {"logotweak", HeroPropKind::PaintPalette},
    {"manual", HeroPropKind::Book},
    {"music", HeroPropKind::Notes},
    {"pdf", HeroPropKind::Book},
    {"retroarch", HeroPropKind::Rocket},
    {"search", HeroPropKind::Magnifier},
    {"terminal", HeroPropKind::Terminal},
    {"themes", HeroPropKind::PaintPalette},
    {"tweaks", HeroPropKind::Wrench},
    {"tweaks_advanced", HeroPropKind::Sliders},
    {"tweaks_icons", HeroPropKind::AppTiles},
    {"tweaks_menu_button", HeroPropKind::Gamepad},
    {"tweaks_network", HeroPropKind::Waves},
    {"tweaks_system", HeroPropKind::Gear},
    {"tweaks_tools", HeroPropKind::Wrench},
    {"tweaks_user_interface", HeroPropKind::Monitor},
    {"filebrowser", HeroPropKind::Folder},
    {"otaupdate", HeroPropKind::CircularArrow},
    {"video", HeroPropKind::PlayButton},
}};

// The star for an app that is not known.
HeroPropKind app_icon_kind(std::string_view name);

} // namespace theme_pack

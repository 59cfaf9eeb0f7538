// The objects that stand for things in the firmware's menus: tabs, settings, states, apps.
#pragma once

#include <cstdint>

struct RenderContext;

// The first six are the menu's tabs, in their order.
enum class HeroPropKind : uint8_t {
    Heart, Gamepad, AlarmClock, AppTiles, Joystick,
    Gear, // a flat picture, which only render_icon_sprite draws
    Battery, Lightning, Folder, Sun, Info, Key, Globe, CircularArrow, Speaker, Headphones, MemoryCard, PowerButton,
    PaintPalette, Wrench, Cartridge, Monitor, Book, Notes, PlayButton, FramedPicture, Terminal, Rocket, Die, Person,
    Waves, Sliders, Magnifier, Star,
};

namespace theme_pellago {

// Draws the object around the origin, its front toward +y. `variant` is the charge of the battery, 0 to 4; `accent`
// has 24 bits, red lowest. Camera, cleared layers and outlines are the caller's.
void draw_hero_prop(RenderContext& context, HeroPropKind kind, uint8_t variant, uint32_t accent);

} // namespace theme_pellago

// Themes of the handheld's own menus: a scene, five colours and a few texts. From these the folders beside this file
// paint everything that the firmware's menus show, and write it as a theme pack that the firmware can use.
//
//   pellago    the scenes and the models that stand in them; small models as icons
//   consoles   miniatures of game consoles
//   pack       the pictures, the sound and the texts of a theme pack
//
// Here: the packs on the device (catalogue.h, install.h) and themes that the AI service made (theme_cart.h).
#pragma once

#include "engine/render/colour.h"

#include <array>
#include <cstdint>
#include <string>

struct ThemePalette {
    RGB bg;
    RGB card; // panels
    RGB ink;  // text on panels
    RGB accent;
    RGB muted;
};

enum class SceneStyle : uint8_t {
    PanoramaA, PanoramaB, // flat pictures
    ShrineGarden, SnowyShore, DesertRoad, NightStreet, LakeIsland, HarbourHill,
};

// What moves in a scene; the panoramas have their own moving details.
enum class ThemeParticles : uint8_t { Rain, Embers, Petals, Steam, Fireflies, Glints, Radar, Snow };

struct ThemeDef {
    std::string id;
    std::string title;
    std::string author;
    std::string blurb;       // one sentence
    std::string pack_folder; // the name of the pack's folder: one path component, never empty
    ThemePalette palette;
    uint8_t world_kind = 4; // 0 to 8, from the word that an AI theme gives for its world
    SceneStyle scene_style = SceneStyle::SnowyShore;
    ThemeParticles particle_kind = ThemeParticles::Fireflies;
    bool dark = true;
};

// Not for use while other globals are made.
extern const std::array<ThemeDef, 2> BUILT_IN_THEMES;

namespace theme {

// Borders and shadows of panels that have no focus.
constexpr uint32_t outline_colour(const ThemeDef& theme) {
    return theme.dark ? colour::pixel(8, 8, 12) : colour::pixel(28, 27, 25);
}

} // namespace theme

// What the creation wizard offers.
#pragma once

#include "engine/base/table.h"
#include "engine/render/engines.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

enum class CreationKind : uint8_t { Game, Zumlet, Theme };

// What the player chose.
struct WizardState {
    uint32_t engine = 0;          // in ENGINE_CHOICES
    uint32_t setting = 0;         // in SETTINGS, or in MOODS for a Zumlet
    uint32_t pacing = 0;          // in PACINGS, or in CAMERAS for a Zumlet
    std::vector<uint32_t> genres; // in GENRES, ascending
    uint32_t genre_cursor = 0;
    std::string inspired_by;
    std::vector<std::vector<uint32_t>> engine_previews; // 72 x 56 pixels for each engine, made once
};

struct EngineChoice {
    std::string_view name;
    std::string_view title; // the name in headers
    std::string_view id;    // in a cart's "engine"
    std::string_view description;
};

inline constexpr auto ENGINE_CHOICES = table_by_kind<RenderEngine::voxel, EngineChoice>({
    {RenderEngine::context,
     {"Dovrel", "DOVREL", "dovrel", "Hand-crafted 3D isometric dither & colored ink pellagos"}},
    {RenderEngine::stack,
     {"Brolund", "BROLUND", "pixel_stack", "360-degree rotating voxel-slice worlds, drift & vehicles"}},
    {RenderEngine::core,
     {"Galdrin", "GALDRIN", "pixel_core", "Deferred-lit 2D parallax pixel art, shafts & palette snap"}},
    {RenderEngine::voxel,
     {"Hesker", "HESKER", "vudav_orizo", "Lit isometric voxel worlds with real height & 90-degree turns"}},
});

// --- For a game ---

inline constexpr std::array<std::string_view, 10> SETTINGS = {
    "Any",         "Sunlit Coastal", "Neon Rain Night", "Golden Sunset",    "Cozy Village",
    "Desert Fort", "Snowy Mountain", "Ancient Temple",  "Forest Sanctuary", "Bustling Street"};
inline constexpr std::array<std::string_view, 6> PACINGS = {"Any",         "Quick Arcade", "Wave Survival",
                                                            "Multi-Stage", "Turn Tactics", "Exploration"};
// Three columns by ten rows on the screen.
inline constexpr std::array<std::string_view, 30> GENRES = {
    "Action", "Adventure", "Arcade", "Roguelike", "RPG", "Strategy",
    "Tactics", "Racing", "Drift", "Sports", "Stealth", "Puzzle",
    "Survival", "Platformer", "Shooter", "Bullet Hell", "Tower Def", "Simulation",
    "Cozy", "Delivery", "Rhythm", "Fighting", "Beat 'em Up", "Deckbuilder",
    "City Build", "Metroidvania", "Horror", "Mystery", "Sandbox", "Party",
};

// --- For a Zumlet ---

inline constexpr std::array<std::string_view, 7> MOODS = {"Auto",        "Daylight",   "Golden Sunset", "Cozy Night",
                                                          "Rainy Night", "Snowy Dusk", "Misty Dawn"};
inline constexpr std::array<std::string_view, 5> CAMERAS = {"Auto", "Orbit 360", "Scenic Pan", "Gentle Sway", "Still"};

// --- The wizard's rows, from top to bottom ---

enum class WizardRow : uint8_t { Engine, Idea, Genres, InspiredBy, Setting, Pacing, Mood, Camera };

inline constexpr std::array GAME_ROWS = {WizardRow::Engine,     WizardRow::Idea,    WizardRow::Genres,
                                         WizardRow::InspiredBy, WizardRow::Setting, WizardRow::Pacing};
inline constexpr std::array ZUMLET_ROWS = {WizardRow::Engine, WizardRow::Mood, WizardRow::Camera, WizardRow::Idea};

constexpr std::span<const WizardRow> wizard_rows(CreationKind kind) {
    if (kind == CreationKind::Zumlet) return ZUMLET_ROWS;
    return GAME_ROWS;
}

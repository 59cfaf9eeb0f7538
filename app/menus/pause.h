// The menus over a game: the shell's own, the game's, and its save slots.
#pragma once

#include "engine/game/game.h"
#include "engine/render/canvas.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

enum class PauseAction : uint8_t { Resume, SaveStates, SaveGame, ResetSave, Restart, Rules, Settings, Exit, Quit };

struct AppPauseItem {
    std::string_view label;
    PauseAction action;
    uint32_t colour;
};

struct SaveSlot {
    std::string label;
    uint32_t size = 0;   // bytes
    uint32_t number = 1; // from 1 to 4
    bool present = false;
};

namespace ui {

std::vector<AppPauseItem> app_pause_items(bool has_save_game, bool state_slots, std::string_view exit_label);
void draw_app_pause_menu(Canvas& canvas, std::string_view title, uint32_t selected, bool has_save_game,
                         bool state_slots, std::string_view message, std::string_view exit_label, bool failed = false);
// `failed`: the description of the selected row tells a failure.
void draw_game_menu(Canvas& canvas, const PauseMenu& menu, uint32_t selected, bool failed = false);
void draw_save_slots(Canvas& canvas, std::string_view title, std::span<const SaveSlot> slots, uint32_t selected,
                     std::string_view message);

} // namespace ui

#include "app/menus/pause.h"

#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace ui {
namespace {

constexpr uint32_t GREEN = 0xFF488A34;

// Rows that can be chosen carry a mark or leave room for it.
std::string marked(std::string_view label, bool selected) {
    return text::format("{}{}", selected ? "▸ " : "  ", label);
}

uint32_t row_colour(uint32_t colour, bool selected, bool enabled = true) {
    if (!selected) return enabled ? colour : GREY;
    if (!enabled) return LIGHT_GREY;
    return colour == INK ? WHITE : YELLOW;
}

uint32_t value_colour(bool selected, bool enabled) {
    if (selected) return YELLOW;
    return enabled ? BLUE : GREY;
}

constexpr ButtonHint APP_MENU_HINTS[]{{U'A', 76, 90, "Select"}, {U'B', 137, 151, "Resume"}};
constexpr ButtonHint GAME_MENU_HINTS[]{{U'A', 46, 59, "Select"}, {U'B', 104, 117, "Close (SELECT)"}};
constexpr ButtonHint SAVE_SLOT_HINTS[]{
    {U'A', 38, 51, "Save"}, {U'X', 84, 97, "Load"}, {U'Y', 130, 143, "Del"}, {U'B', 170, 183, "Back"}};

// --- The game's menu ---

constexpr int ROW_STEP = 15;
constexpr uint32_t MOST_ROWS = 7;
constexpr int GAME_MENU_RIGHT = 315;

std::string_view description_of(const PauseMenu& menu, uint32_t row) {
    if (row < menu.items.size()) return menu.items[row].description;
    return menu.close_row && row == menu.items.size() ? "Close this menu and return to gameplay" : "";
}

// The game's name, and what the menu calls itself when there is room for both.
std::string heading(std::string_view title) {
    constexpr int ROOM = 179;
    if (font::text_width(title) > ROOM) title = title.substr(0, title.rfind(" · "));
    return text::fit_width(text::upper(title), ROOM);
}

void draw_heading(Canvas& canvas, int y, const PauseMenu& menu) {
    const bool live = menu.live == 1;
    draw_bold_text(canvas, 46, y + 8, heading(menu.title), INK);
    draw_right_text(canvas, GAME_MENU_RIGHT, y + 8, live ? "LIVE" : "PAUSED", live ? green_on_panel(GREEN) : GREY);
    font::draw_text(canvas, 46, y + 20, text::fit_width(menu.subtitle, 263), BLUE);
}

void draw_menu_row(Canvas& canvas, int y, const PauseMenu& menu, uint32_t row, bool selected) {
    draw_row_button(canvas, 40, y - 3, 280, 12, selected);
    if (row == menu.items.size()) {
        font::draw_text(canvas, 44, y, marked("Close", selected), selected ? WHITE : GREY);
        return;
    }
    const PauseItem& item = menu.items[row];
    const int room = GAME_MENU_RIGHT - 50 - font::text_width(item.value);
    font::draw_text(canvas, 44, y, text::fit_width(marked(item.label, selected), room),
                    row_colour(item.colour, selected, item.enabled));
    draw_right_text(canvas, GAME_MENU_RIGHT, y, item.value, value_colour(selected, item.enabled));
}

// --- Save slots ---

std::string slot_text(const SaveSlot& slot) {
    if (!slot.present) return "- Empty -";
    return text::fit_width(slot.label.empty() ? text::format("Saved ({} B)", slot.size) : slot.label, 167);
}

void draw_slot(Canvas& canvas, int y, const SaveSlot& slot, bool selected) {
    draw_row_button(canvas, 32, y - 4, 296, 14, selected);
    font::draw_text(canvas, 36, y, marked(text::format("Slot {}", slot.number), selected), selected ? WHITE : INK);
    const uint32_t empty_colour = selected ? LIGHT_GREY : GREY;
    const uint32_t colour = slot.present ? value_colour(selected, true) : empty_colour;
    draw_right_text(canvas, 323, y, slot_text(slot), colour);
}

} // namespace

std::vector<AppPauseItem> app_pause_items(bool has_save_game, bool state_slots, std::string_view exit_label) {
    std::vector<AppPauseItem> items{{"Resume Game", PauseAction::Resume, INK}};
    if (state_slots) items.push_back({"Save States (Slots 1-4)", PauseAction::SaveStates, BLUE});
    if (has_save_game) {
        items.push_back({"Save Game", PauseAction::SaveGame, green_on_panel(GREEN)});
        items.push_back({"Reset Save (New Game)", PauseAction::ResetSave, RED});
    }
    items.push_back({"Restart Game", PauseAction::Restart, INK});
    items.push_back({"How to Play (Rules)", PauseAction::Rules, INK});
    items.push_back({"Settings", PauseAction::Settings, BLUE});
    items.push_back({exit_label, PauseAction::Exit, RED});
    items.push_back({"Quit", PauseAction::Quit, INK});
    return items;
}

void draw_app_pause_menu(Canvas& canvas, std::string_view title, uint32_t selected, bool has_save_game,
                         bool state_slots, std::string_view message, std::string_view exit_label, bool failed) {
    const std::vector<AppPauseItem> items = app_pause_items(has_save_game, state_slots, exit_label);
    const int height = ROW_STEP * static_cast<int>(items.size()) + (message.empty() ? 44 : 56);
    const int top = (FRAME_HEIGHT - height) / 2;
    tint_frame(canvas);
    draw_panel(canvas, 66, top, 228, height, 3, 2, PANEL);
    draw_bold_text(canvas, 76, top + 8, text::fit_width(text::format("PAUSED · {}", title), 191), INK);

    int y = top + 26;
    for (size_t i = 0; i < items.size(); ++i, y += ROW_STEP) {
        draw_row_button(canvas, 70, y - 3, 220, 12, i == selected);
        font::draw_text(canvas, 74, y, marked(items[i].label, i == selected),
                        row_colour(items[i].colour, i == selected));
    }
    font::draw_text(canvas, 76, top + height - 26, text::fit_width(message, 209),
                    failed ? RED : green_on_panel(GREEN));
    draw_button_hints(canvas, top + height - 14, APP_MENU_HINTS, GREY);
}

void draw_game_menu(Canvas& canvas, const PauseMenu& menu, uint32_t selected, bool failed) {
    const uint32_t rows = static_cast<uint32_t>(menu.items.size()) + menu.close_row;
    const uint32_t shown = std::min(rows, MOST_ROWS);
    const uint32_t first = std::min(rows - shown, selected - std::min(selected, 3U));
    const std::string_view description = description_of(menu, selected);

    const int header = menu.subtitle.empty() ? 23 : 34;
    const int height = ROW_STEP * static_cast<int>(std::max(shown, 1U)) + header + (description.empty() ? 24 : 34);
    const int top = (FRAME_HEIGHT - height) / 2, bottom = top + height;
    if (menu.live == 0) tint_frame(canvas);
    draw_panel(canvas, 36, top, 288, height, 3, 2, PANEL);
    draw_heading(canvas, top, menu);

    int y = top + header + 2;
    for (uint32_t row = first; row < first + shown; ++row, y += ROW_STEP) {
        draw_menu_row(canvas, y, menu, row, row == selected);
    }
    if (rows > MOST_ROWS) {
        draw_right_text(canvas, GAME_MENU_RIGHT, bottom - 14, text::format("{}/{}", selected + 1, rows), GREY);
    }
    font::draw_text(canvas, 46, bottom - 25, text::fit_width(description, 263), failed ? RED : BLUE);
    draw_button_hints(canvas, bottom - 14, GAME_MENU_HINTS, GREY);
}

void draw_save_slots(Canvas& canvas, std::string_view title, std::span<const SaveSlot> slots, uint32_t selected,
                     std::string_view message) {
    const int height = 18 * static_cast<int>(slots.size()) + 62;
    const int top = (FRAME_HEIGHT - height) / 2, bottom = top + height;
    tint_frame(canvas);
    draw_panel(canvas, 28, top, 304, height, 3, 2, PANEL);
    draw_bold_text(canvas, 38, top + 8, text::fit_width(text::format("SAVE STATES · {}", title), 251), INK);

    int y = top + 29;
    for (size_t i = 0; i < slots.size(); ++i, y += 18) draw_slot(canvas, y, slots[i], i == selected);
    const std::string_view line = message.empty() ? "Snapshot saves exact position & world state" : message;
    font::draw_text(canvas, 38, bottom - 27, text::fit_width(line, 281), BLUE);
    draw_button_hints(canvas, bottom - 14, SAVE_SLOT_HINTS, GREY);
}

} // namespace ui

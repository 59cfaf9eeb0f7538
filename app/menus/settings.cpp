#include "app/menus/settings.h"

#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <string>
#include <variant>
#include <vector>

namespace ui {
namespace {

constexpr auto AUDIO_NAMES = table_by_kind<AudioMode::Muted, std::string_view>({
    {AudioMode::MusicAndEffects, "Music + SFX ♪"}, {AudioMode::EffectsOnly, "SFX Only"}, {AudioMode::Muted, "Muted"},
});

// For values that left and right change.
std::string stepped(std::string_view value) { return text::format("◂ {} ▸", value); }

uint32_t value_colour(bool selected) { return selected ? YELLOW : BLUE; }
uint32_t frame_colour(bool selected) { return selected ? WHITE : INK; }

// --- The first page ---

std::string display_summary(const GraphicsSettings& settings) {
    if (settings.ink_pct == 0) return text::format("Ink:Off · Dith:{}%", settings.dither_pct);
    return text::format("Ink:{}% · {}", settings.ink_pct, INK_TONES[settings.ink_tone % INK_TONES.size()].name);
}

struct SettingsEntry {
    std::string_view label;
    std::string value = {};
};

SettingsEntry settings_entry(SettingsRow row, const SettingsPage& page) {
    const auto opened = [](std::string_view value) { return text::format("{} ▸", value); };
    switch (row) {
    case SettingsRow::Audio: return {"Audio & Music", stepped(AUDIO_NAMES[static_cast<size_t>(page.audio)])};
    case SettingsRow::MenuTheme: return {"Menu Theme", stepped(THEMES[theme_index()].name)};
    case SettingsRow::Display: return {"Display & Graphics", opened(display_summary(page.settings))};
    case SettingsRow::PairHandheld: return {"Pair Handheld", opened(page.pairing)};
    case SettingsRow::Updates: return {"Updates", opened(page.updates)};
    case SettingsRow::Back: break;
    }
    return {"Back to Menu"};
}

// --- The values of the display page ---

constexpr int VALUES_RIGHT = 327;

struct Word {
    std::string_view text;
};
struct ColourChoice {
    std::string_view name;
    uint32_t colour;
};
struct Percent {
    uint8_t value;
};
struct Switch {
    bool on;
};
using Value = std::variant<std::monostate, Word, ColourChoice, Percent, Switch>;

// Each with the row of the text.
void draw_value(Canvas&, int, bool, std::monostate) {}

void draw_value(Canvas& canvas, int y, bool selected, Word word) {
    draw_right_text(canvas, VALUES_RIGHT, y, stepped(word.text), value_colour(selected));
}

void draw_value(Canvas& canvas, int y, bool selected, ColourChoice choice) {
    const std::string shown = stepped(choice.name);
    const int x = VALUES_RIGHT - 14 - 6 * static_cast<int>(text::char_count(shown));
    draw_right_text(canvas, VALUES_RIGHT, y, shown, value_colour(selected));
    fill_rect_plain(canvas, x, y, 9, 7, choice.colour); // no menu theme may change what the player chooses
    draw_rect_outline(canvas, x, y, 9, 7, frame_colour(selected));
}

void draw_value(Canvas& canvas, int y, bool selected, Percent percent) {
    const std::string shown = percent.value == 0 ? "Off" : text::format("{}%", percent.value);
    draw_right_text(canvas, VALUES_RIGHT, y, shown, value_colour(selected));

    const int filled = (std::min<int>(percent.value, 100) * 70 + 50) / 100;
    fill_rect(canvas, 224, y + 1, 72, 6, selected ? 0xFF3E3636 : CARD);
    fill_rect(canvas, 225, y + 2, filled, 4, value_colour(selected));
    draw_rect_outline(canvas, 224, y + 1, 72, 6, frame_colour(selected));
    fill_rect(canvas, 224 + std::min(filled, 68), y, 3, 8, frame_colour(selected));
}

void draw_value(Canvas& canvas, int y, bool selected, Switch value) {
    constexpr int LEFT = 292, WIDTH = 34;
    const uint32_t on_colour = selected ? 0xFF529838 : 0xFF488630;
    const uint32_t off_colour = selected ? 0xFF4E4648 : CARD_SHADE;
    fill_rect(canvas, LEFT, y - 1, WIDTH, 10, value.on ? on_colour : off_colour);
    draw_rect_outline(canvas, LEFT, y - 1, WIDTH, 10, selected ? YELLOW : INK);
    draw_centred_text(canvas, LEFT, WIDTH, y + 1, value.on ? "ON" : "OFF", value.on || selected ? WHITE : GREY);
}

struct DisplayEntry {
    std::string_view label;
    Value value = {};
};

Value value_of(const DisplaySetting& setting, uint8_t value) {
    switch (setting.kind) {
    case DisplaySetting::Kind::Percent: return Percent{value};
    case DisplaySetting::Kind::Switch: return Switch{value != 0};
    case DisplaySetting::Kind::Choice: break;
    }
    const SettingChoice& choice = setting.choices[value % setting.choices.size()];
    if (choice.swatch != 0) return ColourChoice{choice.name, choice.swatch};
    return Word{choice.name};
}

DisplayEntry display_entry(DisplayRow row, const DisplayPage& page) {
    if (const DisplaySetting* const setting = display_setting(row)) {
        return {setting->label, value_of(*setting, page.settings.*setting->field)};
    }
    const Paper& paper = PAPERS[page.paper % PAPERS.size()];
    if (row == DisplayRow::Paper) return {"Background Paper", ColourChoice{paper.name, paper.colour}};
    if (row == DisplayRow::Framing) return {"Screen Framing", Word{page.full_screen ? "Full-Screen" : "1:1 Gallery"}};
    return {row == DisplayRow::Reset ? "Reset Defaults" : "Back"};
}

} // namespace

std::vector<SettingsRow> settings_rows(bool updates) {
    std::vector<SettingsRow> rows;
    for (uint8_t i = 0; i <= static_cast<uint8_t>(SettingsRow::Back); ++i) rows.push_back(SettingsRow{i});
    if (!updates) std::erase(rows, SettingsRow::Updates);
    return rows;
}

void draw_settings(Canvas& canvas, SettingsRow selected, const SettingsPage& page) {
    constexpr int ROW_STEP = 19;
    constexpr ButtonHint HINTS[]{{U'A', 44, 58, "Change / Open"}, {U'B', 151, 165, "Close"}};
    const std::vector<SettingsRow> rows = settings_rows(!page.updates.empty());
    const int rows_height = ROW_STEP * static_cast<int>(rows.size() - 1);
    const int height = rows_height + 74, top = (206 - rows_height) / 2;
    tint_frame(canvas);
    draw_panel(canvas, 32, top, 296, height, 3, 2, PANEL);
    draw_bold_text(canvas, 44, top + 10, "SETTINGS", INK);

    int y = top + 31;
    for (const SettingsRow row : rows) {
        const bool chosen = row == selected;
        const SettingsEntry entry = settings_entry(row, page);
        draw_row_button(canvas, 38, y - 3, 284, 13, chosen);
        font::draw_text(canvas, 44, y, entry.label, chosen ? WHITE : INK);
        draw_right_text(canvas, 317, y, entry.value, value_colour(chosen));
        y += ROW_STEP;
    }
    draw_button_hints(canvas, top + height - 16, HINTS, GREY);
}

void draw_display_settings(Canvas& canvas, DisplayRow selected, const DisplayPage& page) {
    tint_frame(canvas);
    draw_panel(canvas, 22, 7, 316, 266, 3, 2, PANEL);
    draw_bold_text(canvas, 34, 14, "SETTINGS · DISPLAY & GRAPHICS", INK);
    draw_right_text(canvas, VALUES_RIGHT, 14, page.pending, BLUE);

    int y = 29;
    for (uint32_t i = 0; i < DISPLAY_ROWS; ++i) {
        const auto row = static_cast<DisplayRow>(i);
        const bool chosen = row == selected;
        const DisplayEntry entry = display_entry(row, page);
        draw_row_button(canvas, 28, y - 2, 304, 11, chosen);
        font::draw_text(canvas, 34, y, entry.label, chosen ? WHITE : INK);
        std::visit([&](auto value) { draw_value(canvas, y, chosen, value); }, entry.value);
        y += 15;
    }
}

} // namespace ui

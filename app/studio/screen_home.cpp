// Where a creation starts: the Studio's home, the wizard and its genres.
#include "app/studio/screens.h"

#include "app/studio/actions.h"
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace studio {

// --- Home ---

namespace {

constexpr int FIRST_ROW = 38;

std::string cooking_detail(uint32_t jobs) {
    if (jobs == 0) return "";
    return jobs == 1 ? "1 cooking right now.." : text::format("{} cooking right now..", jobs);
}

std::vector<StudioRow> home_rows(const StudioState& studio) {
    return {{"Create a Game", ""},
            {studio.zumlet_dir.empty() ? "Create a Theme" : "Create a Zumlet", ""},
            {"Your Creations", cooking_detail(active_jobs(studio))},
            {"Back", ""}};
}

} // namespace

void draw_home(const StudioState& studio, Canvas& canvas) {
    const std::vector<StudioRow> rows = home_rows(studio);
    draw_rows(canvas, rows, row_layout(FIRST_ROW, rows), studio.selection);
    font::draw_text(canvas, 144, 256, text::ellipsize(studio.notice, 32), ui::BLUE);
    if (studio.work.request.pending() || studio.work.theme_request.pending()) {
        font::draw_text(canvas, 24, 236, text::format("Working.. {}s", num::to_u32(studio.work.waiting_time)), ui::RED);
    }
    draw_hints(canvas, {{{U'A', "Select"}, {U'B', "Back"}}});
}

// --- Wizard ---

namespace {

constexpr int PREVIEW_WIDTH = 72;
constexpr int PREVIEW_HEIGHT = 56;

std::string chosen_genres(const std::vector<uint32_t>& genres) {
    std::vector<std::string> names;
    for (const uint32_t genre : genres) {
        if (genre < GENRES.size()) names.emplace_back(GENRES[genre]);
    }
    if (names.empty()) return "None";
    if (names.size() <= 3) return text::join(names, ", ");
    return text::format("{}, {} +{}", names[0], names[1], names.size() - 2);
}

StudioRow wizard_row(const StudioState& studio, WizardRow row) {
    const WizardState& wizard = studio.wizard;
    const EngineChoice& engine = ENGINE_CHOICES[wizard.engine];
    const auto choice = [](std::string_view name, const auto& table, uint32_t chosen) -> StudioRow {
        return {text::format("{}: ◂ {} ▸", name, table[chosen % table.size()]), ""};
    };
    switch (row) {
    case WizardRow::Engine:
        return {text::format("Engine: ◂ {} ▸", engine.name), text::ellipsize(engine.description, 46)};
    case WizardRow::Idea: {
        const bool is_zumlet = studio.idea.kind == CreationKind::Zumlet;
        return {text::format("Next: Describe {} {} ->", engine.name, is_zumlet ? "Zumlet" : "Game"), ""};
    }
    case WizardRow::Genres:
        return {text::format("Genres (optional): {}  ▸", text::ellipsize(chosen_genres(wizard.genres), 26)), ""};
    case WizardRow::InspiredBy: {
        const std::string_view games = text::trim(wizard.inspired_by);
        return {text::format("Inspired by (optional): {}", games.empty() ? "None" : text::ellipsize(games, 24)), ""};
    }
    case WizardRow::Setting: return choice("Setting (optional)", SETTINGS, wizard.setting);
    case WizardRow::Pacing: return choice("Pacing (optional)", PACINGS, wizard.pacing);
    case WizardRow::Mood: return choice("Mood", MOODS, wizard.setting);
    case WizardRow::Camera: return choice("Camera", CAMERAS, wizard.pacing);
    }
    return {};
}

void draw_engine_preview(const WizardState& wizard, Canvas& canvas, int x, int y, uint32_t engine) {
    const bool chosen = engine == wizard.engine;
    draw_picture(canvas, x, y + 2, PREVIEW_WIDTH, wizard.engine_previews[engine]);
    ui::draw_rect_outline(canvas, x - 1, y + 1, PREVIEW_WIDTH + 2, PREVIEW_HEIGHT + 2,
                          chosen ? ui::INK : ui::LIGHT_GREY);
    if (chosen) ui::draw_rect_outline(canvas, x - 2, y, PREVIEW_WIDTH + 4, PREVIEW_HEIGHT + 4, ui::INK);

    const std::string_view name = ENGINE_CHOICES[engine].name;
    const int text_x = ui::centred(x, PREVIEW_WIDTH, name);
    ui::fill_rect(canvas, text_x - 2, y + 48, font::text_width(name) + 4, 10, chosen ? ui::INK : ui::PANEL);
    font::draw_text(canvas, text_x, y + 49, name, chosen ? ui::WHITE : ui::INK);
}

} // namespace

void draw_wizard(const StudioState& studio, Canvas& canvas) {
    std::vector<StudioRow> rows;
    for (const WizardRow row : wizard_rows(studio.idea.kind)) rows.push_back(wizard_row(studio, row));
    // The engines' pictures open up below their row.
    const bool shows_previews = studio.selection == 0 && !studio.wizard.engine_previews.empty();
    const std::vector<RowSlot> slots =
        row_layout(FIRST_ROW, rows, shows_previews ? std::optional(RowGap{.after = 0, .height = 64}) : std::nullopt);
    draw_rows(canvas, rows, slots, studio.selection);
    if (shows_previews) {
        const size_t count = std::min(ENGINE_CHOICES.size(), studio.wizard.engine_previews.size());
        for (uint32_t engine = 0; engine < count; ++engine) {
            draw_engine_preview(studio.wizard, canvas, 24 + 80 * static_cast<int>(engine), slots[0].y + slots[0].height,
                                engine);
        }
    }
    font::draw_text(canvas, 24, 244, text::ellipsize(studio.notice, 52), ui::BLUE);
    draw_hints(canvas, {{{U'A', "Select"}, {U'X', "Clear"}, {U'B', "Back"}}});
}

// --- Genres ---

namespace {

struct CellLook {
    uint32_t fill;
    uint32_t outline;
    uint32_t label;
};
constexpr CellLook CELL{ui::PANEL, ui::LIGHT_GREY, ui::INK};
constexpr CellLook CELL_UNDER_CURSOR{ui::INK, ui::INK, ui::WHITE};
constexpr CellLook CHOSEN_CELL{0xFFE4F0E0, 0xFF44862E, 0xFF346C1E}; // the UI theme leaves these alone

void draw_genre(const WizardState& wizard, Canvas& canvas, uint32_t genre) {
    const bool chosen = std::ranges::find(wizard.genres, genre) != wizard.genres.end();
    const CellLook& look = genre == wizard.genre_cursor ? CELL_UNDER_CURSOR : chosen ? CHOSEN_CELL : CELL;
    const int x = 23 + 105 * static_cast<int>(genre % 3);
    const int y = 37 + 18 * static_cast<int>(genre / 3);
    ui::fill_rect(canvas, x, y, 102, 15, look.fill);
    ui::draw_rect_outline(canvas, x, y, 102, 15, look.outline);
    const std::string label = text::format("[{}] {}", chosen ? "✓" : " ", text::ellipsize(GENRES[genre], 12));
    font::draw_text(canvas, x + 4, y + 3, label, look.label);
}

} // namespace

void draw_genres(const StudioState& studio, Canvas& canvas) {
    for (uint32_t genre = 0; genre < GENRES.size(); ++genre) draw_genre(studio.wizard, canvas, genre);

    ui::fill_rect(canvas, 22, 234, 90, 16, ui::INK);
    font::draw_text(canvas, 34, 238, "Done (Back)", ui::WHITE);
    ui::fill_rect(canvas, 120, 234, 80, 16, ui::LIGHT_GREY);
    ui::draw_rect_outline(canvas, 120, 234, 80, 16, ui::INK);
    font::draw_text(canvas, 136, 238, "Clear all", ui::INK);
    ui::draw_right_text(canvas, 337, 238, text::format("{} selected", studio.wizard.genres.size()), ui::BLUE);
    draw_hints(canvas, {{{U'A', "Toggle"}, {U'X', "Clear"}, {U'B', "Done"}}});
}

} // namespace studio

#include "app/menus/settings_files.h"
#include "app/shell/screens.h"
#include "engine/base/text.h"
#include "engine/cart/cart_store.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>

namespace app {
namespace {

constexpr MenuSound ROW_UP{ToneWave::Triangle, 440, 520, 0.03F, 0.05F};
constexpr MenuSound ROW_DOWN{ToneWave::Triangle, 520, 440, 0.03F, 0.05F};
constexpr MenuSound ENTER{ToneWave::Triangle, 560, 680, 0.03F, 0.06F};
constexpr MenuSound CLOSE{ToneWave::Triangle, 500, 620, 0.04F, 0.06F};
constexpr MenuSound DELETED{ToneWave::Triangle, 520, 260, 0.12F, 0.09F};

} // namespace

// --- Keyboard ---

namespace {

constexpr std::array<std::string_view, 4> KEYS{"1234567890", "qwertyuiop", "asdfghjkl-", "zxcvbnm ."};
constexpr size_t SEARCH_LENGTH = 28;

bool type(std::string& text, char key) {
    if (text.size() >= SEARCH_LENGTH) return false;
    text += key;
    return true;
}

bool erase_last(std::string& text) {
    if (text.empty()) return false;
    text.pop_back();
    return true;
}

} // namespace

void update_keyboard(App& app, const Buttons& buttons) {
    LibraryScreen& library = app.library;
    const auto pressed = [&](Button button) { return buttons.pressed(button); };
    const auto play = [&](const MenuSound& sound) { menu_sounds::play(app.synth, sound); };

    move_row(library.key_row, KEYS.size(), buttons, app.synth, ROW_UP, ROW_DOWN);
    const std::string_view row = KEYS[library.key_row];
    const auto keys = static_cast<uint32_t>(row.size());
    uint32_t& column = library.key_col;
    column = std::min(column, keys - 1);
    if (pressed(&HeldButtons::left)) {
        column = (column + keys - 1) % keys;
        play({ToneWave::Triangle, 420, 480, 0.03F, 0.05F});
    }
    if (pressed(&HeldButtons::right)) {
        column = (column + 1) % keys;
        play({ToneWave::Triangle, 480, 420, 0.03F, 0.05F});
    }

    std::string& text = library.filter.search_text;
    if (pressed(&HeldButtons::a) && type(text, row[column])) play(ENTER);
    if (pressed(&HeldButtons::x) && erase_last(text)) play({ToneWave::Triangle, 360, 280, 0.03F, 0.06F});
    if (pressed(&HeldButtons::y) && type(text, ' ')) play({ToneWave::Triangle, 500, 560, 0.03F, 0.05F});
    if (pressed(&HeldButtons::l1)) {
        text.clear();
        play({ToneWave::Triangle, 340, 240, 0.04F, 0.06F});
    }
    if (any_pressed(buttons, {&HeldButtons::b, &HeldButtons::start})) {
        library.keyboard_open = false;
        play(CLOSE);
    }
}

void draw_keyboard(App& app) {
    Canvas& canvas = app.ctx.frame_colour;
    const LibraryScreen& library = app.library;
    const std::string& search = library.filter.search_text;
    ui::draw_panel(canvas, 22, 148, 316, 104, 3, 2, ui::PANEL);
    font::draw_text(canvas, 32, 155,
                    search.empty() ? "Type or pick letters to search games" : text::format("Filter: \"{}\"", search),
                    ui::SELECTED_ROW);
    int y = 168;
    for (uint32_t row = 0; row < KEYS.size(); ++row, y += 20) {
        int x = 34;
        for (uint32_t column = 0; column < KEYS[row].size(); ++column, x += 29) {
            const bool selected = row == library.key_row && column == library.key_col;
            const std::string_view key = KEYS[row].substr(column, 1);
            ui::draw_row_button(canvas, x, y, 28, 16, selected);
            ui::draw_centred_text(canvas, x, 28, y + 4, key == " " ? "SPC" : key, selected ? ui::WHITE : ui::INK);
        }
    }
}

// --- Filters ---

namespace {

constexpr uint32_t FILTER_ROWS = 7;

struct FilterRow {
    std::string_view label;
    std::string value; // empty: the row only does something
};

std::array<FilterRow, FILTER_ROWS> filter_rows(const LibraryFilter& filter) {
    return {{
        {"Art style", std::string(filter.engine == 0 ? "All" : ENGINE_NAMES[filter.engine - 1])},
        {"Tag", filter.tag.value_or("All")},
        {"Only starred", filter.starred_only ? "On" : "Off"},
        {"Sort", filter.a_to_z ? "A-Z" : "Menu order"},
        {"Surprise Me", "Random"},
        {"Clear filters", ""},
        {"Delete games..", ""},
    }};
}

// Any game, whatever the filters hide.
void launch_surprise(App& app) {
    LibraryScreen& library = app.library;
    app.current = library.surprise_rng.below(static_cast<uint32_t>(app.games.size()));
    library.filters_open = library.at_end_tile = false;
    library.backdrop.reset();
    launch(app);
}

} // namespace

void update_filters(App& app, const Buttons& buttons) {
    LibraryScreen& library = app.library;
    using H = HeldButtons;
    move_row(library.filters_row, FILTER_ROWS, buttons, app.synth, ROW_UP, ROW_DOWN);
    if (any_pressed(buttons, {&H::b, &H::r2, &H::start})) {
        library.filters_open = false;
        menu_sounds::play(app.synth, CLOSE);
        return;
    }
    if (!any_pressed(buttons, {&H::left, &H::right, &H::a})) return;

    const auto option = static_cast<LibraryOption>(library.filters_row);
    if (option == LibraryOption::Surprise) {
        if (buttons.pressed(&H::a)) launch_surprise(app);
    } else if (option == LibraryOption::Delete) {
        if (!buttons.pressed(&H::a)) return;
        library.delete_marks.emplace();
        library.filters_open = false;
    } else {
        cycle_library_option(library.filter, option, buttons.pressed(&H::left) ? -1 : 1, app.games);
        menu_sounds::play(app.synth, ENTER);
    }
}

void draw_filters(App& app) {
    Canvas& canvas = app.ctx.frame_colour;
    constexpr int LEFT = 60, WIDTH = 240;
    ui::tint_frame(canvas);
    ui::draw_panel(canvas, LEFT, 36, WIDTH, 190, 3, 2, ui::PANEL);
    ui::draw_bold_text(canvas, 68, 43, "Filters", ui::INK);
    uint32_t row = 0;
    for (const FilterRow& option : filter_rows(app.library.filter)) {
        const int y = 62 + 20 * static_cast<int>(row);
        const bool selected = row++ == app.library.filters_row;
        const uint32_t ink = selected ? ui::WHITE : ui::INK;
        ui::draw_row_button(canvas, 66, y - 4, 228, 16, selected);
        if (option.value.empty()) {
            ui::draw_centred_text(canvas, LEFT, WIDTH, y, option.label, ink);
            continue;
        }
        font::draw_text(canvas, 72, y, option.label, selected ? ui::ROW : ui::GREY);
        ui::draw_right_text(canvas, 289, y, text::format("◂ {} ▸", option.value), ink);
    }
    ui::draw_centred_text(canvas, LEFT, WIDTH, 214, "◂▸ change · A next · B done", ui::GREY);
}

// --- Deleting ---

namespace {

void delete_marked_games(App& app) {
    LibraryScreen& library = app.library;
    const std::string current_id = app.games[app.current]->id();
    forget_shown_game(app);
    const std::vector<std::string> deleted =
        catalogue::delete_games(app.games, *library.delete_marks, app.data, cart_store::carts_dir());

    for (const std::string& id : deleted) {
        std::erase(library.favourites, id);
        app.card_images.erase(id);
    }
    save_favourites(app.data, library.favourites);
    const auto current = std::ranges::find(app.games, current_id, [](const auto& game) { return game->id(); });
    app.current = current == app.games.end() ? std::min(app.current, app.games.size() - 1)
                                             : static_cast<size_t>(current - app.games.begin());
    if (deleted.size() < library.delete_marks->size() && app.games.size() > 1) { // the last game always stays
        const std::string_view what = deleted.empty() ? "Nothing was" : "Not all were";
        show_toast(app, text::format("{} deleted. Is the card full?", what), 3);
        menu_sounds::play(app.synth, menu_sounds::FAILED);
    } else {
        menu_sounds::play(app.synth, DELETED);
    }
    library.delete_marks.reset();
    library.delete_confirm_open = false;
}

} // namespace

void update_delete_confirm(App& app, const Buttons& buttons) {
    if (buttons.answers(&HeldButtons::a)) {
        delete_marked_games(app);
    } else if (buttons.pressed(&HeldButtons::b)) {
        app.library.delete_confirm_open = false;
    }
}

void draw_delete_confirm(App& app) {
    Canvas& canvas = app.ctx.frame_colour;
    const size_t marked = app.library.delete_marks->size();
    const std::string title = text::format("Delete {} game{} from this device?", marked, marked == 1 ? "" : "s");
    constexpr std::string_view HINT = "Can't be undone. A delete · B keep";
    const int width = std::max(font::text_width(title), font::text_width(HINT));
    ui::tint_frame(canvas);
    ui::draw_panel(canvas, (336 - width) / 2, 118, width + 24, 40, 3, 2, ui::PANEL);
    ui::draw_bold_text(canvas, ui::centred(0, FRAME_WIDTH, title), 126, title, ui::INK);
    ui::draw_centred_text(canvas, 0, FRAME_WIDTH, 140, HINT, ui::GREY);
}

} // namespace app

// The Online Library: its sort tabs, its search line, and its entries in one of three views.
#include "app/menus/library.h"
#include "app/menus/loading_screen.h"
#include "app/net/previews.h"
#include "app/share/logo.h"
#include "app/studio/actions.h"
#include "app/studio/screens.h"
#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <array>

namespace studio {

namespace {

// --- Above the entries ---

void draw_sort_tabs(Canvas& canvas, LibrarySort sort) {
    constexpr auto LABELS = table_by_kind<LibrarySort::Stars, std::string_view>({
        {LibrarySort::New, "NEW"}, {LibrarySort::Played, "PLAYED"}, {LibrarySort::Rated, "RATED"},
        {LibrarySort::Stars, "STARS"},
    });
    int x = 24;
    for (size_t i = 0; i < LABELS.size(); ++i) {
        const bool current = i == static_cast<size_t>(sort);
        const int width = font::text_width(LABELS[i]) + 10;
        ui::fill_rect(canvas, x, 35, width, 12, current ? ui::INK : ui::LIGHT_GREY);
        font::draw_text(canvas, x + 5, 37, LABELS[i], current ? ui::WHITE : ui::INK);
        x += width + 4;
    }
}

void draw_view_buttons(Canvas& canvas, LibraryView view) {
    struct ViewButton {
        LibraryView view;
        std::string_view label;
        int x;
    };
    constexpr std::array<ViewButton, 3> BUTTONS = {{
        {LibraryView::Grid, "GRID", 247},
        {LibraryView::List, "LIST", 280},
        {LibraryView::Enlarged, "BIG", 313},
    }};
    for (const ViewButton& button : BUTTONS) {
        const bool selected = button.view == view;
        ui::draw_row_button(canvas, button.x, 34, font::text_width(button.label) + 8, 13, selected);
        font::draw_text(canvas, button.x + 4, 37, button.label, selected ? ui::WHITE : ui::INK);
    }
}

void draw_search_line(Canvas& canvas, std::string_view search) {
    ui::fill_rect(canvas, 22, 50, 316, 14, ui::WHITE);
    ui::draw_rect_outline(canvas, 22, 50, 316, 14, ui::INK);
    if (search.empty()) {
        const int width = ui::draw_button_word(canvas, 26, 52, "L1");
        font::draw_text(canvas, 28 + width, 53, "Search games by title, genre, or author..", ui::GREY);
    } else {
        font::draw_text(canvas, 27, 53, "Search: " + text::ellipsize(search, 36), ui::INK);
        font::draw_text(canvas, 314, 53, "[×]", ui::RED);
    }
}

// --- In place of entries ---

std::string empty_message(const StudioState& studio) {
    if (!studio.status.empty()) return studio.status;
    if (!studio.identity.has_server()) return "Sharing isn't connected in this build yet.";
    if (!studio.library.answered) return "Loading..";
    if (studio.library.failed) return "Couldn't load the library";
    if (studio.library.search.empty()) return "No shared games yet.";
    return text::format("No games matched \"{}\".", text::ellipsize(studio.library.search, 26));
}

void draw_empty(const StudioState& studio, Canvas& canvas) {
    font::draw_text(canvas, 28, 74, empty_message(studio), ui::GREY);
    if (studio.server_request.pending()) logo::draw_logo_frame(canvas, 96, studio.logo_variant, studio.clock);
}

// --- Pieces of the views ---

struct Box {
    int x, y, w, h;
};

// The entry's picture, a logo until it is there, or the word that there is none.
void draw_preview(const OnlineLibrary& library, Canvas& canvas, const std::string& id, const Box& box) {
    const auto [x, y, w, h] = box;
    const auto found = library.previews.find(id);
    if (found != library.previews.end() && !found->second.empty()) {
        ui::blit_cover(canvas, x, y, w, h, found->second, LARGE_CARD_WIDTH, LARGE_CARD_HEIGHT);
    } else {
        ui::fill_rect(canvas, x, y, w, h, ui::LIGHT_GREY);
        if (found != library.previews.end()) {
            ui::draw_centred_text(canvas, x, w, y + (h - 8) / 2, "No preview", ui::GREY);
        } else {
            constexpr int SIZE = 32;
            logo::draw(canvas, static_cast<uint32_t>(x + (w - SIZE) / 2), static_cast<uint32_t>(y + (h - SIZE) / 2), 0,
                       SIZE, 0);
        }
    }
    ui::draw_rect_outline(canvas, x - 1, y - 1, w + 2, h + 2, ui::INK);
}

// `visible` of `rows` rows are shown, from `first` on.
void draw_scroll_bar(Canvas& canvas, int height, int rows, int visible, int first) {
    if (rows <= visible) return;
    const int thumb = std::max(height * visible / rows, 12);
    const int way = height - thumb;
    ui::fill_rect(canvas, 339, 68, 2, height, ui::LIGHT_GREY);
    ui::fill_rect(canvas, 339, 68 + std::min(first * way / (rows - visible), way), 2, thumb, ui::INK);
}

std::string_view kind_name(const CartSummary& entry) { return entry.is_loop ? "Zumlet" : "Game"; }

// --- Grid ---

std::string card_line(const CartSummary& entry) {
    if (entry.is_loop) return text::format("Zumlet · {}", entry.downloads);
    if (entry.rating_count > 0) return text::format("★{:.1} · {}", entry.rating_avg, entry.downloads);
    return text::format("{} plays", entry.downloads);
}

void draw_card(const OnlineLibrary& library, Canvas& canvas, const CartSummary& entry, int x, int y, bool selected) {
    ui::draw_row_button(canvas, x, y, 103, 80, selected);
    draw_preview(library, canvas, entry.id, {x + 15, y + 3, 72, 56});
    if (entry.is_loop) {
        ui::fill_rect(canvas, x + 16, y + 49, 27, 9, ui::INK);
        font::draw_text(canvas, x + 18, y + 50, "LOOP", ui::WHITE);
    }
    draw_owned_mark(canvas, library.local_ids, entry.id, x + 5, y + 5, selected);
    font::draw_text(canvas, x + 5, y + 61, text::fit_width(entry.title, 94), selected ? ui::WHITE : ui::INK);
    font::draw_text(canvas, x + 5, y + 69, text::fit_width(card_line(entry), 94), selected ? ui::YELLOW : ui::BLUE);
}

void draw_grid(const StudioState& studio, Canvas& canvas) {
    const OnlineLibrary& library = studio.library;
    const std::span<const CartSummary> shown = shown_library_entries(library);
    const auto first = static_cast<int>(shown.data() - library.entries.data());
    for (int i = 0; i < static_cast<int>(shown.size()); ++i) {
        const bool selected = static_cast<uint32_t>(first + i) == library.cursor;
        draw_card(library, canvas, shown[static_cast<size_t>(i)], 22 + 105 * (i % 3), 68 + 82 * (i / 3), selected);
    }
    draw_scroll_bar(canvas, 160, (static_cast<int>(library.entries.size()) + 2) / 3, 2, first / 3);
}

// --- List ---

std::string list_right_text(const CartSummary& entry) {
    if (entry.rating_count == 0) return "by " + text::ellipsize(entry.author, 16);
    return text::format("★{:.1} ({}) · {}", entry.rating_avg, entry.rating_count, text::ellipsize(entry.author, 14));
}

std::string list_details(const CartSummary& entry) {
    std::string line = text::format("{} / {} plays", kind_name(entry), entry.downloads);
    if (entry.remixes > 0) text::append(line, " · {} remixes", entry.remixes);
    if (!entry.remix_of.empty()) {
        line += " · remix of " + entry.remix_of;
    } else if (!entry.genre.empty()) {
        line += " · " + entry.genre;
    }
    return line;
}

void draw_list_row(const StudioState& studio, Canvas& canvas, const CartSummary& entry, int y, bool selected) {
    ui::draw_row_button(canvas, 22, y, 316, 24, selected);

    const std::string right_text = list_right_text(entry);
    const int right_width = font::text_width(right_text);
    font::draw_text(canvas, 332 - right_width, y + 3, right_text, selected ? ui::YELLOW : ui::BLUE);
    const std::string title = (selected ? "▸ " : "  ") + entry.title;
    font::draw_text(canvas, 28, y + 3, text::fit_width(title, 296 - right_width), selected ? ui::WHITE : ui::INK);
    if (!studio.creation_enabled()) draw_owned_mark(canvas, studio.library.local_ids, entry.id, 27, y + 15, selected);

    int details_width = 292;
    if (const std::optional<SpeedBadge> badge = speed_badge(entry.verdict)) {
        const int width = font::text_width(badge->label) + 1;
        font::draw_text(canvas, 333 - width, y + 14, badge->label, selected ? ui::LIGHT_GREY : badge->colour);
        details_width = 285 - width;
    }
    font::draw_text(canvas, 40, y + 14, text::fit_width(list_details(entry), details_width),
                    selected ? ui::LIGHT_GREY : ui::GREY);
}

void draw_list(const StudioState& studio, Canvas& canvas) {
    const OnlineLibrary& library = studio.library;
    const std::span<const CartSummary> shown = shown_library_entries(library);
    const auto first = static_cast<int>(shown.data() - library.entries.data());
    for (int i = 0; i < static_cast<int>(shown.size()); ++i) {
        const bool selected = static_cast<uint32_t>(first + i) == library.cursor;
        draw_list_row(studio, canvas, shown[static_cast<size_t>(i)], 66 + 28 * i, selected);
    }
    draw_scroll_bar(canvas, 136, static_cast<int>(library.entries.size()), 5, first);
}

// --- One entry enlarged ---

void draw_arrow(Canvas& canvas, int x, std::string_view arrow) {
    ui::draw_row_button(canvas, x, 132, 22, 34, false);
    ui::draw_bold_text(canvas, ui::centred(x, 22, arrow), 145, arrow, ui::INK);
}

void draw_enlarged(const StudioState& studio, Canvas& canvas) {
    const OnlineLibrary& library = studio.library;
    const CartSummary& entry = shown_library_entries(library).front();
    ui::draw_panel(canvas, 22, 68, 316, 164, 3, 2, ui::PANEL);
    draw_arrow(canvas, 28, "◂");
    draw_arrow(canvas, 310, "▸");
    draw_preview(library, canvas, entry.id, {56, 89, 156, 121});
    draw_owned_mark(canvas, library.local_ids, entry.id, 60, 93, false);

    const auto draw_line = [&](int y, std::string_view line, uint32_t colour) {
        font::draw_text(canvas, 222, y, text::fit_width(line, 82), colour);
    };
    ui::draw_bold_text(canvas, 222, 93, text::fit_width(entry.title, 82), ui::INK);
    draw_line(105, text::upper(kind_name(entry)), ui::BLUE);
    draw_line(123, "by " + entry.author, ui::INK);
    draw_line(137, entry.genre, ui::INK);
    draw_line(151, text::format("{} plays", entry.downloads), ui::INK);
    draw_line(165, text::format("★ {} stars", entry.stars), ui::INK);
    const auto place = &entry - library.entries.data() + 1;
    draw_line(179, text::format("{}/{}", place, library.entries.size()), ui::GREY);
    ui::draw_row_button(canvas, 222, 194, 72, 14, true);
    font::draw_text(canvas, 228, 197, "Open ▸", ui::WHITE);
}

// --- Below the entries ---

void draw_notice(const StudioState& studio, Canvas& canvas) {
    const bool progress = !studio.library.entries.empty() && !studio.status.empty();
    const std::string& message = progress ? studio.status : studio.notice;
    font::draw_text(canvas, 24, 244, text::ellipsize(message, 50), studio.report_target ? ui::RED : ui::BLUE);
}

struct WordHint {
    std::string_view button;
    std::string_view label;
};

void draw_word_hints(Canvas& canvas, int x, std::span<const WordHint> hints) {
    for (const auto& [button, label] : hints) {
        x += ui::draw_button_word(canvas, x, 255, button) + 2;
        font::draw_text(canvas, x, 256, label, ui::GREY);
        x += font::text_width(label) + 6;
    }
}

void draw_buttons(const StudioState& studio, Canvas& canvas) {
    if (studio.creation_enabled()) {
        draw_hints(canvas, {{{U'A', "Play"}, {U'X', "Remix"}, {U'B', "Back"}}});
        return draw_word_hints(canvas, 210, {{{"L1", "Search"}, {"R1", "Reviews"}}});
    }
    constexpr std::array<WordHint, 3> HINTS = {{{"L1", "Find"}, {"R1", "Rate"}, {"START", "Pair"}}};
    draw_hints(canvas, {{{U'A', "Play"}, {U'B', "Back"}}});
    if (studio.identity.linked()) {
        draw_word_hints(canvas, 240, std::span(HINTS).first(2));
    } else {
        draw_word_hints(canvas, 186, HINTS);
    }
}

} // namespace

void draw_library(const StudioState& studio, Canvas& canvas) {
    const OnlineLibrary& library = studio.library;
    constexpr auto VIEWS = table_by_kind<LibraryView::List, ScreenBody>(
        {{LibraryView::Enlarged, draw_enlarged}, {LibraryView::Grid, draw_grid}, {LibraryView::List, draw_list}});
    draw_sort_tabs(canvas, library.sort);
    draw_view_buttons(canvas, library.view);
    draw_search_line(canvas, library.search);
    const ScreenBody draw_view = VIEWS[static_cast<size_t>(library.view)];
    (library.entries.empty() ? draw_empty : draw_view)(studio, canvas);
    draw_notice(studio, canvas);
    draw_buttons(studio, canvas);
}

} // namespace studio

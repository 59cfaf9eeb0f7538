#include "app/menus/library.h"

#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace ui {
namespace {

constexpr uint32_t GOLD = 0xFF5EC6F4;
constexpr uint32_t GRID_PAGE = 6, LIST_PAGE = 10; // cards

// --- The bar above ---

struct Tab {
    std::string_view word;
    int x, width;
};
constexpr auto TABS = table_by_kind<LibraryView::List, Tab>({
    {LibraryView::Enlarged, {"Enlarged", 11, 54}}, {LibraryView::Grid, {"Grid", 67, 32}},
    {LibraryView::List, {"List", 101, 32}},
});

// A button of the bar with a word or a sign on it.
void draw_bar_button(Canvas& canvas, const Tab& tab, bool on, uint32_t colour) {
    draw_row_button(canvas, tab.x, 7, tab.width, 14, on);
    draw_centred_text(canvas, tab.x, tab.width, 10, tab.word, on ? WHITE : colour);
}

void draw_search_field(Canvas& canvas, const LibraryBars& bars) {
    constexpr int X = 136, Y = 7, HEIGHT = 15;
    const int width = bars.search.empty() ? 109 : 94;
    fill_rect(canvas, X, Y, width, HEIGHT, bars.keyboard_open ? WHITE : ROW);
    draw_rect_outline(canvas, X, Y, width, HEIGHT, bars.keyboard_open ? SELECTED_ROW : INK);
    if (bars.keyboard_open) draw_rect_outline(canvas, X + 1, Y + 1, width - 2, HEIGHT - 2, SELECTED_ROW);

    if (bars.search.empty() && !bars.keyboard_open) {
        font::draw_text(canvas, X + 4, 10, bars.starred_only ? "Search ★..." : "Search name, tag", GREY);
        return;
    }
    const std::string typed = std::string(bars.search) + (bars.keyboard_open ? "|" : "");
    const size_t length = text::char_count(typed), room = static_cast<size_t>((width - 8) / 6);
    const size_t hidden = text::first_chars(typed, length - std::min(length, room)).size();
    font::draw_text(canvas, X + 4, 10, std::string_view(typed).substr(hidden), INK);
}

// --- The bar below ---

constexpr int HINTS_ROW = 261; // of the texts
constexpr int HINTS_LEFT = 16;

// These return the column behind the text.
int draw_label(Canvas& canvas, int x, std::string_view label, uint32_t colour = INK) {
    font::draw_text(canvas, x, HINTS_ROW, label, colour);
    return x + font::text_width(label);
}

int draw_hint(Canvas& canvas, int x, char32_t button, std::string_view label) {
    draw_button_glyph(canvas, x, HINTS_ROW - 1, button);
    return draw_label(canvas, x + 13, label);
}

struct Hint {
    char32_t button;
    std::string_view label;
};

int draw_hints(Canvas& canvas, std::initializer_list<Hint> hints) {
    constexpr int GAP = 10;
    int x = HINTS_LEFT - GAP;
    for (const Hint& hint : hints) x = draw_hint(canvas, x + GAP, hint.button, hint.label);
    return x;
}

int draw_delete_hints(Canvas& canvas, uint32_t marked) {
    draw_hint(canvas, HINTS_LEFT, U'A', "Tick");
    draw_button_word(canvas, 62, HINTS_ROW - 1, "START");
    const int x = draw_label(canvas, 89, text::format("Delete {}", marked), marked > 0 ? RED : GREY);
    return draw_hint(canvas, x + 10, U'B', "Cancel");
}

int draw_filter_hint(Canvas& canvas, int x) {
    fill_rounded_rect(canvas, x, HINTS_ROW - 1, 16, 9, 1, INK);
    font::draw_text(canvas, x + 2, HINTS_ROW, "R2", WHITE);
    return draw_label(canvas, x + 19, "Filter");
}

void draw_star(Canvas& canvas, int x, int y, bool starred) {
    constexpr std::string_view ROWS[]{"....#....", "...#*#...", ".###*###.", "#*******#",
                                      ".#*****#.", "..#***#..", ".#**#**#.", ".##...##."};
    const uint32_t outline = starred ? 0xFF0E4A76 : INK;
    for (int row = 0; row < static_cast<int>(std::size(ROWS)); ++row) {
        const uint32_t gold = row < 4 ? 0xFF60E0FF : 0xFF2EBAF4;
        int column = 0;
        for (const char sign : ROWS[row]) {
            const uint32_t colour = sign == '#' ? outline : starred ? gold : WHITE;
            if (sign != '.') fill_rect(canvas, x + column, y + row, 1, 1, colour);
            ++column;
        }
    }
}

int draw_game_hints(Canvas& canvas, const LibraryCard* selected, bool can_share, int gap) {
    int x = HINTS_LEFT;
    if (selected) x = draw_hint(canvas, x, U'A', "Play") + gap - 1;
    x = draw_hint(canvas, x, U'X', "View") + gap - 1;
    x = draw_hint(canvas, x, U'Y', "Search") + gap;
    x = draw_filter_hint(canvas, x) + gap - 1;
    if (selected) {
        const int star = x + draw_button_word(canvas, x, HINTS_ROW - 1, "SEL") + 2;
        draw_star(canvas, star, HINTS_ROW - 1, selected->starred);
        x += 36 + gap;
        if (can_share) {
            const int label = x + draw_button_word(canvas, x, HINTS_ROW - 1, "L2") + 2;
            x = draw_label(canvas, label, "Share") + gap;
        }
    }
    return draw_hint(canvas, x, U'B', "Back");
}

// --- Cards ---

uint32_t last_card(std::span<const LibraryCard> cards, uint32_t selected) {
    return std::min(selected, static_cast<uint32_t>(cards.size() - 1));
}

uint32_t page_count(std::span<const LibraryCard> cards, uint32_t page_size) {
    return (static_cast<uint32_t>(cards.size()) + page_size - 1) / page_size;
}

void draw_badge(Canvas& canvas, int x, int y, std::string_view badge) {
    fill_rect(canvas, x, y, font::text_width(badge) + 5, 10, INK);
    font::draw_text(canvas, x + 2, y + 1, badge, WHITE);
}

std::string_view check_box(const LibraryCard& card) { return card.marked ? "[x]" : "[ ]"; }

void draw_grid_marks(Canvas& canvas, int x, int y, const LibraryCard& card, bool deleting) {
    if (!card.end_tile) draw_badge(canvas, x + 5, y + 71, card.badge);
    if (deleting && !card.is_protected) {
        fill_rect(canvas, x + 5, y + 4, 12, 11, card.marked ? RED : WHITE);
        draw_rect_outline(canvas, x + 5, y + 4, 12, 11, INK);
        if (card.marked) font::draw_text(canvas, x + 8, y + 5, "x", WHITE);
    }
    if (card.starred) {
        const OnPicture colours;
        fill_rect(canvas, x + 94, y + 4, 11, 10, INK);
        font::draw_text(canvas, x + 96, y + 5, "★", GOLD);
    }
}

void draw_grid_card(Canvas& canvas, int x, int y, const LibraryCard& card, bool selected, bool deleting,
                    float seconds) {
    draw_row_button(canvas, x, y, 110, 106, selected);
    draw_game_preview(canvas, x + 4, y + 3, 102, 79, card);
    draw_grid_marks(canvas, x, y, card, deleting);
    const FittedText title{.colour = selected ? WHITE : INK, .active = selected};
    const FittedText subtitle{.colour = selected ? ROW : GREY, .active = selected};
    draw_fitted_text(canvas, x + 5, y + 85, 100, card.title, title, seconds);
    draw_fitted_text(canvas, x + 5, y + 95, 100, card.subtitle, subtitle, seconds);
}

void draw_list_row(Canvas& canvas, int y, const LibraryCard& card, bool selected, bool deleting, float seconds) {
    draw_row_button(canvas, 12, y - 5, 160, 17, selected);
    int x = 17;
    if (deleting && !card.is_protected) {
        const uint32_t colour = card.marked ? RED : GREY;
        font::draw_text(canvas, x, y, check_box(card), selected ? WHITE : colour);
        x = 37;
    }
    if (card.starred) {
        font::draw_text(canvas, x, y, "★", selected ? GOLD : RED);
        x += 8;
    }
    draw_fitted_text(canvas, x, y, 167 - x, card.title, {.colour = selected ? WHITE : INK, .active = selected},
                     seconds);
}

void draw_scroll_bar(Canvas& canvas, uint32_t page, uint32_t pages) {
    constexpr uint32_t TRACK = 210;
    const uint32_t thumb = std::max(8U, TRACK / pages);
    const uint32_t top = 34 + (TRACK - thumb) * page / (pages - 1);
    fill_rect(canvas, 173, static_cast<int>(top), 2, static_cast<int>(thumb), INK);
}

void draw_tags(Canvas& canvas, std::span<const std::string> tags) {
    constexpr int RIGHT = 347, Y = 202;
    int x = 186;
    for (const std::string& tag : tags) {
        const int width = 6 * static_cast<int>(text::char_count(tag)) + 5;
        if (x + width > RIGHT) return;
        fill_rect(canvas, x, Y, width, 11, ROW);
        draw_rect_outline(canvas, x, Y, width, 11, SELECTED_ROW);
        font::draw_text(canvas, x + 3, Y + 2, tag, SELECTED_ROW);
        x += width + 3;
    }
}

// Beside the list.
void draw_card_details(Canvas& canvas, const LibraryCard& card, float seconds) {
    constexpr int X = 186, WIDTH = 160;
    draw_game_preview(canvas, 184, 34, 164, 128, card);
    if (!card.end_tile) draw_badge(canvas, 185, 151, card.badge);
    draw_fitted_text(canvas, X, 168, WIDTH, card.title, {.colour = INK, .bold = true, .active = true}, seconds);
    if (!card.end_tile) font::draw_text(canvas, X, 180, text::format("by {}", card.author), RED);
    draw_fitted_text(canvas, X, 191, WIDTH, card.subtitle, {.colour = GREY, .active = true}, seconds);
    draw_tags(canvas, card.tags);
}

// --- The banner over a live picture ---

constexpr int BANNER_LINE = 275; // pixels

std::string banner_title(const LibraryCard& card, uint32_t number, size_t count, bool deleting) {
    if (card.end_tile) return std::string(card.title);
    std::string mark = card.starred ? "★ " : "";
    if (deleting && !card.is_protected) mark = text::format("{} ", check_box(card));
    return text::format("{}/{} · {}{}", number, count, mark, card.title);
}

void draw_arrow(Canvas& canvas, int x, std::string_view arrow) {
    constexpr int WIDTH = 22;
    draw_row_button(canvas, x, 34, WIDTH, 34, false);
    draw_bold_text(canvas, centred(x, WIDTH, arrow), 47, arrow, INK);
}

void draw_library_header(Canvas& canvas, const LibraryBars& bars) {
    draw_panel(canvas, 8, 4, 344, 22, 3, 2, PANEL);
    for (size_t view = 0; view < std::size(TABS); ++view) {
        draw_bar_button(canvas, TABS[view], view == static_cast<size_t>(bars.view), INK);
    }
    draw_search_field(canvas, bars);
    if (!bars.search.empty()) {
        draw_row_button(canvas, 231, 7, 14, 14, false);
        font::draw_text(canvas, 235, 10, "x", RED);
    }
    draw_bar_button(canvas, {"★", 248, 20}, bars.starred_only, INK);
    draw_bar_button(canvas, {"?", 271, 22}, false, SELECTED_ROW);
    const bool filtered = bars.active_filters > 0;
    const std::string filter = filtered ? text::format("Flt {}", bars.active_filters) : "Filter";
    draw_bar_button(canvas, {filter, 296, 52}, filtered, INK);
}

} // namespace

void draw_library_hints(Canvas& canvas, const LibraryCard* selected, const LibraryBars& bars, std::string_view page) {
    draw_panel(canvas, 8, 255, 344, 20, 3, 2, PANEL);
    const int gap = selected && bars.can_share ? 5 : 8;
    int end = 0;
    if (bars.keyboard_open) {
        end = draw_hints(canvas, {{U'A', "Type"}, {U'X', "Del"}, {U'Y', "Space"}, {U'B', "Done"}});
    } else if (bars.deleting) {
        end = draw_delete_hints(canvas, bars.marked);
    } else if (selected && selected->end_tile) {
        end = draw_hints(canvas, {{U'A', "Open Online Library"}, {U'B', "Back"}});
    } else {
        end = draw_game_hints(canvas, selected, bars.can_share, gap);
    }
    constexpr int RIGHT = 345;
    if (end + gap - 1 <= RIGHT - 6 * static_cast<int>(text::char_count(page))) {
        draw_right_text(canvas, RIGHT, HINTS_ROW, page, GREY);
    }
}

namespace {

void draw_library_empty(Canvas& canvas, const LibraryBars& bars) {
    constexpr std::string_view TITLE = "No matching games";
    draw_panel(canvas, 44, 104, 272, 52, 3, 2, PANEL);
    draw_bold_text(canvas, centred(0, FRAME_WIDTH, TITLE), 118, TITLE, INK);
    const std::string_view ways = bars.search.empty() ? "R2 filters" : "B clears search · R2 filters";
    draw_centred_text(canvas, 0, FRAME_WIDTH, 134, ways, GREY);
    draw_library_hints(canvas, nullptr, bars, "0/0");
}

} // namespace

void draw_game_details(Canvas& canvas, std::span<const LibraryCard> cards, uint32_t selected, const LibraryBars& bars,
                       std::string_view status) {
    draw_library_header(canvas, bars);
    if (cards.empty()) return draw_library_empty(canvas, bars);
    selected = last_card(cards, selected);
    const LibraryCard& card = cards[selected];

    draw_panel(canvas, 8, 30, 344, 44, 3, 2, PANEL);
    draw_arrow(canvas, 12, "◂");
    draw_arrow(canvas, 326, "▸");
    const std::string title =
        text::fit_width(banner_title(card, selected + 1, cards.size(), bars.deleting), BANNER_LINE);
    draw_bold_text(canvas, centred(0, FRAME_WIDTH, title), 36, title, INK);
    if (!card.end_tile) {
        const std::string origin = text::format("by {} · {} · {}", card.author, card.subtitle, card.badge);
        draw_centred_text(canvas, 0, FRAME_WIDTH, 49, text::fit_width(origin, BANNER_LINE), RED);
    }
    draw_centred_text(canvas, 0, FRAME_WIDTH, 61, text::fit_width(status, BANNER_LINE), GREY);
    draw_library_hints(canvas, &card, bars, text::format("{}/{}", selected + 1, cards.size()));
}

void draw_library_grid(Canvas& canvas, std::span<const LibraryCard> cards, uint32_t selected, const LibraryBars& bars,
                       float seconds) {
    constexpr int LEFTS[]{10, 125, 240}, TOPS[]{31, 144};
    tint_frame(canvas);
    draw_library_header(canvas, bars);
    if (cards.empty()) return draw_library_empty(canvas, bars);
    selected = last_card(cards, selected);

    const uint32_t page = selected / GRID_PAGE, first = page * GRID_PAGE;
    for (uint32_t slot = 0; slot < GRID_PAGE && first + slot < cards.size(); ++slot) {
        draw_grid_card(canvas, LEFTS[slot % 3], TOPS[slot / 3], cards[first + slot], first + slot == selected,
                       bars.deleting, seconds);
    }
    draw_library_hints(canvas, &cards[selected], bars, text::format("{}/{}", page + 1, page_count(cards, GRID_PAGE)));
}

void draw_library_list(Canvas& canvas, std::span<const LibraryCard> cards, uint32_t selected, const LibraryBars& bars,
                       float seconds) {
    tint_frame(canvas);
    draw_library_header(canvas, bars);
    if (cards.empty()) return draw_library_empty(canvas, bars);
    selected = last_card(cards, selected);

    draw_panel(canvas, 8, 30, 168, 218, 3, 2, PANEL);
    draw_panel(canvas, 180, 30, 172, 218, 3, 2, PANEL);
    const uint32_t page = selected / LIST_PAGE, pages = page_count(cards, LIST_PAGE), first = page * LIST_PAGE;
    int y = 39;
    for (uint32_t i = first; i < first + LIST_PAGE && i < cards.size(); ++i, y += 21) {
        draw_list_row(canvas, y, cards[i], i == selected, bars.deleting, seconds);
    }
    if (pages > 1) draw_scroll_bar(canvas, page, pages);
    draw_card_details(canvas, cards[selected], seconds);
    draw_library_hints(canvas, &cards[selected], bars, text::format("{}/{}", page + 1, pages));
}

} // namespace ui

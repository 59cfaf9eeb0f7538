// The games library in its three views, drawn from a list of cards.
#pragma once

#include "engine/render/canvas.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

enum class LibraryView : uint8_t { Enlarged, Grid, List };

// One entry. What it only views belongs to the caller.
struct LibraryCard {
    std::string_view title{};
    std::string_view author{};
    std::string_view badge{}; // the engine's name
    std::string subtitle{};   // the genre line
    std::vector<std::string> tags{};

    std::span<const uint32_t> picture{}; // empty: a placeholder in the engine's colours
    int32_t picture_width = 0;
    int32_t picture_height = 0;
    bool preview_pending = false;

    bool starred = false;
    bool marked = false;       // to be deleted
    bool is_protected = false; // can't be deleted
    bool end_tile = false;     // no game: leads on to the online library
};

// What the bars above and below the cards tell.
struct LibraryBars {
    LibraryView view = LibraryView::Enlarged;
    std::string_view search{};
    bool keyboard_open = false;
    bool starred_only = false;
    uint32_t active_filters = 0;

    bool deleting = false; // the player marks games to delete
    uint32_t marked = 0;
    bool can_share = false; // the selected game has a link
};

namespace ui {

// --- The views; `seconds` since the selection changed moves a title that is too long ---

// Over the live picture of the selected game; the status is a line of its own, or empty.
void draw_game_details(Canvas& canvas, std::span<const LibraryCard> cards, uint32_t selected, const LibraryBars& bars,
                       std::string_view status);
void draw_library_grid(Canvas& canvas, std::span<const LibraryCard> cards, uint32_t selected, const LibraryBars& bars,
                       float seconds);
void draw_library_list(Canvas& canvas, std::span<const LibraryCard> cards, uint32_t selected, const LibraryBars& bars,
                       float seconds);

// --- Their pieces ---

// Without a selected card there is nothing to play.
void draw_library_hints(Canvas& canvas, const LibraryCard* selected, const LibraryBars& bars, std::string_view page);
void draw_game_preview(Canvas& canvas, int x, int y, int w, int h, const LibraryCard& card);

struct FittedText {
    uint32_t colour = 0;
    bool bold = false;
    bool active = false; // scrolls when it is too wide; else it is cut
};
void draw_fitted_text(Canvas& canvas, int x, int y, int width, std::string_view text, const FittedText& style,
                      float seconds);

} // namespace ui

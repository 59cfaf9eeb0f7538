/*
 * Draws button chips, hint lines and row buttons, and records where they were drawn so that a
 * touch can be matched to them. The records belong to the calling thread and build up from one
 * start_frame to the next, which keeps the last frame's hotspots and empties the rest. A chip
 * stays open until a label claims it and may stretch its hotspot over the text.
 */
#include "engine/ui/buttons.h"

#include "engine/base/result.h"
#include "engine/base/text.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cstdlib>

namespace ui {
namespace {

// --- What was drawn where ---

thread_local bool places_gone = false; // readable for as long as the thread runs

struct Places {
    std::vector<ButtonHotspot> hotspots, previous_hotspots;
    std::vector<TapRegion> tap_regions;
    // Must equal the number of hotspots whose chip flag is set; label_last_chip relies on it.
    size_t open_chips = 0; // how many hotspots are marked as chips

    ~Places() { places_gone = true; }
};

Places& places() {
    // Has to come before the declaration below, because using a thread_local object after its
    // destructor has run is undefined.
    if (places_gone) stop_program("ui: something is drawn while its thread ends");
    thread_local Places places;
    return places;
}

// --- Chips ---

struct Chip {
    char32_t letter;
    uint32_t fill, ink;
    ButtonGlyph button;
};
constexpr Chip CHIPS[]{
    {U'A', 0xFF343AD6, WHITE, ButtonGlyph::A},
    {U'B', 0xFF2AB8E8, INK, ButtonGlyph::B},
    {U'X', 0xFFC47636, WHITE, ButtonGlyph::X},
    {U'Y', 0xFF58A43E, WHITE, ButtonGlyph::Y},
    {U'S', INK, WHITE, ButtonGlyph::Select},
};

constexpr int CHIP_SIZE = 9;

void add_chip_hotspot(int x, int y, int width, ButtonGlyph button) {
    // Reaches 3 pixels above and below the chip. label_last_chip takes the same 3 off again to
    // find the chip's y.
    if (button != ButtonGlyph::None) add_hotspot({x - 1, y - 3, x + width + 1, y + CHIP_SIZE + 3, button, true});
}

} // namespace

void draw_button_glyph(Canvas& canvas, int x, int y, char32_t character) {
    if (character >= U'a' && character <= U'z') character -= U'a' - U'A';
    const auto* known = std::ranges::find(CHIPS, character, &Chip::letter);
    // An unknown character still gets a chip, but with None as its button it leaves no hotspot.
    const Chip chip = known != std::end(CHIPS) ? *known : Chip{character, INK, WHITE, ButtonGlyph::None};

    add_chip_hotspot(x, y, CHIP_SIZE + 1, chip.button);
    // Two crossed rectangles, which leave out the four corner pixels.
    fill_rect_plain(canvas, x + 1, y, CHIP_SIZE - 2, CHIP_SIZE, chip.fill);
    fill_rect_plain(canvas, x, y + 1, CHIP_SIZE, CHIP_SIZE - 2, chip.fill);
    font::draw_glyph(canvas, x + 2, y + 1, font::glyph_bits(character), chip.ink);
}

int draw_button_word(Canvas& canvas, int x, int y, std::string_view word) {
    const std::string upper = text::upper(word);
    const std::string_view shown = upper == "START" ? "STA" : std::string_view(upper);
    const int letters = static_cast<int>(text::char_count(shown));
    // Three letters give 23; a single one would give 11 and is widened to 16.
    const int width = std::max(16, 6 * letters + 5);
    // Looks up the full word, not the shortened one that is shown.
    add_chip_hotspot(x, y, width, font::button_id(upper));

    const bool darker = shown == "STA" || shown == "SEL";
    fill_rect_plain(canvas, x + 1, y, width - 2, 1, darker ? 0xFF5A5256 : 0xFF706668);
    fill_rect_plain(canvas, x, y + 1, width, CHIP_SIZE - 2, darker ? 0xFF383234 : 0xFF443E40);
    fill_rect_plain(canvas, x + 1, y + CHIP_SIZE - 1, width - 2, 1, darker ? 0xFF1A1618 : 0xFF241C1E);

    // The + 1 allows for the blank last column of a 6-pixel letter cell: width 23 with three
    // letters starts at x + 3.
    int pen = x + (width - 6 * letters + 1) / 2;
    for (size_t at = 0; at < shown.size(); pen += 6) {
        font::draw_glyph(canvas, pen, y + 1, font::glyph_bits(text::next_char(shown, at)), WHITE);
    }
    return width + 1;
}

void draw_button_hints(Canvas& canvas, int y, std::span<const ButtonHint> hints, uint32_t colour) {
    for (const ButtonHint& hint : hints) {
        draw_button_glyph(canvas, hint.chip_x, y - 1, hint.button);
        font::draw_text(canvas, hint.text_x, y, hint.text, colour);
    }
}

void draw_row_button(Canvas& canvas, int x, int y, int w, int h, bool selected) {
    // Narrower buttons are drawn but leave no tap region.
    if (w > 29) places().tap_regions.push_back({x, y, w, h, selected});
    draw_panel(canvas, x, y, w, h, 2, 0, selected ? SELECTED_ROW : ROW);
    if (w > 6 && h > 3) fill_rect(canvas, x + 3, y + 1, w - 6, 1, selected ? SELECTED_HIGHLIGHT : WHITE);
}

void start_frame() {
    Places& here = places();
    // Swap before clear, or the last frame's hotspots would be lost.
    here.previous_hotspots.swap(here.hotspots);
    here.hotspots.clear();
    here.tap_regions.clear();
    here.open_chips = 0;
}

// These return copies, which later drawing does not change.
std::vector<ButtonHotspot> hotspots() { return places().hotspots; }
std::vector<ButtonHotspot> previous_hotspots() { return places().previous_hotspots; }
std::vector<TapRegion> tap_regions() { return places().tap_regions; }

void add_hotspot(const ButtonHotspot& hotspot) {
    places().hotspots.push_back(hotspot);
    places().open_chips += hotspot.chip;
}

void label_last_chip(int x, int y, int text_right) {
    Places& here = places();
    if (here.open_chips == 0) return;
    // Searches from the newest. The count above 0 guarantees a match, so the iterator can be used
    // without a check.
    const auto chip = std::find_if(here.hotspots.rbegin(), here.hotspots.rend(), [](const auto& h) { return h.chip; });
    // The chip is closed even if the text turns out not to be beside it, so a later label cannot
    // claim it.
    chip->chip = false;
    --here.open_chips;
    // For a glyph drawn at (10, 50) the hotspot ends at 21, so text counts if it starts at x 19 to
    // 29 and y 45 to 55.
    const bool behind = chip->right - 2 <= x && x - chip->right <= 8 && std::abs(y - chip->top - 3) < 6;
    if (behind) chip->right = std::max(chip->right, text_right);
}

} // namespace ui

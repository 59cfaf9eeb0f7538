// Button chips, which tell the player what a button does, and the rows of menus and lists.
//
// While they are drawn, chips, button tags inside texts and rows record where they stand on the screen, so that a
// pointer can press what it points at. Every thread has records of its own.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

enum class ButtonGlyph : uint8_t { A, B, X, Y, L1, R1, L2, R2, Start, Select, None = 255 };

// The place on the screen that stands for a button.
struct ButtonHotspot {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    ButtonGlyph button = ButtonGlyph::None;
    bool chip = false; // a chip whose label may still follow and widen the place
};

struct TapRegion {
    int32_t x = 0, y = 0, w = 0, h = 0;
    bool selected = false;
};

// A chip and what its button does.
struct ButtonHint {
    char32_t button;
    int chip_x, text_x;
    std::string_view text;
};

namespace ui {

// --- Drawing ---

// A chip of 9 x 9 pixels with one letter: A, B, X, Y, S for SELECT; any other character gives a plain dark chip.
void draw_button_glyph(Canvas& canvas, int x, int y, char32_t character);
// A grey pill with a button word such as "L1" or "START" (shown as "STA"). Returns its width plus 1; a label stands
// 2 pixels further.
int draw_button_word(Canvas& canvas, int x, int y, std::string_view word);
// `y` is the row of the texts.
void draw_button_hints(Canvas& canvas, int y, std::span<const ButtonHint> hints, uint32_t colour);
void draw_row_button(Canvas& canvas, int x, int y, int w, int h, bool selected);

// --- Places on the screen ---

// Called once per frame, before anything is drawn; without it the records of a thread keep growing.
void start_frame();
std::vector<ButtonHotspot> hotspots();
std::vector<ButtonHotspot> previous_hotspots();
std::vector<TapRegion> tap_regions();

// For the font: the place of a button tag, and a text that is perhaps the label of the last chip.
void add_hotspot(const ButtonHotspot& hotspot);
void label_last_chip(int x, int y, int text_right);

} // namespace ui

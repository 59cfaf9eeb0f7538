// The built-in bitmap font: every text that the system shows. A character takes a cell of 6 x 8 pixels (five
// columns and a gap), whether it has a shape or not.
//
// Drawing a text also finds its button tags, such as "[A]" or "[A / B]", and records where they stand on the screen
// (engine/ui/buttons.h).
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>
#include <optional>
#include <string_view>

enum class ButtonGlyph : uint8_t;

namespace font {

// (x, y) is the top left corner of the first cell; all or part of the text may lie outside the frame. The colours go
// through the active UI theme. An outline is one pixel wide at any scale.
void draw_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour,
               std::optional<uint32_t> outline = std::nullopt, int scale = 1);

// In pixels at scale 1, without the gap behind the last character; 0 for an empty text.
int text_width(std::string_view text);

// The shape of a character: byte r is pixel row r from the top, bit 4 its leftmost of five pixels. 0 for a blank.
uint64_t glyph_bits(char32_t character);
// Writes the colour as it is, whatever the theme.
void draw_glyph(Canvas& canvas, int x, int y, uint64_t glyph, uint32_t colour, int scale = 1);

// The button that a word names in any letter case ("A", "L1", "select"), or None. Trim the word first.
ButtonGlyph button_id(std::string_view word);

} // namespace font

// What every menu and overlay is drawn with. Everything clips to the frame, and the colours go through the active
// theme.
#pragma once

#include "engine/render/canvas.h"
#include "engine/ui/colours.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace ui {

// --- Shapes ---

void fill_rect(Canvas& canvas, int x, int y, int w, int h, uint32_t colour);
// Writes the colour as it is, whatever the theme.
void fill_rect_plain(Canvas& canvas, int x, int y, int w, int h, uint32_t colour);
void fill_rounded_rect(Canvas& canvas, int x, int y, int w, int h, int radius, uint32_t colour);
void draw_rect_outline(Canvas& canvas, int x, int y, int w, int h, uint32_t colour);
// A dialog panel with an ink border; its dithered shadow falls 2 pixels down and `shadow` pixels to the right.
void draw_panel(Canvas& canvas, int x, int y, int w, int h, int radius, int shadow, uint32_t fill);

// --- Text and pictures ---

// In bold, outlined in white.
void draw_bold_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour);
// The cell of the last character ends before column `right`.
void draw_right_text(Canvas& canvas, int right, int y, std::string_view text, uint32_t colour,
                     std::optional<uint32_t> outline = std::nullopt);
// Where a text starts that is centred in a box.
int centred(int x, int width, std::string_view text);
void draw_centred_text(Canvas& canvas, int x, int width, int y, std::string_view text, uint32_t colour);
// Pictures are scaled to the box: one covers it, and what stands over at two sides is cut off; the other is stretched.
// Draw nothing when there are fewer pixels than the size says.
void blit_cover(Canvas& canvas, int x, int y, int w, int h, std::span<const uint32_t> pixels, int source_width,
                int source_height);
void blit_stretched(Canvas& canvas, int x, int y, int w, int h, std::span<const uint32_t> pixels, int source_width,
                    int source_height);
// Pales the whole picture towards the theme's wash colour, to set off a dialog.
void tint_frame(Canvas& canvas);

} // namespace ui

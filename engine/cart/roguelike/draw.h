// What the screens of the survivor run are drawn with. Rectangles end before (x1, y1); pixels off the canvas are
// skipped.
#pragma once

#include "engine/base/text.h"
#include "engine/render/canvas.h"

#include <array>
#include <cstdint>
#include <string_view>

namespace roguelike {

struct RarityStyle {
    std::string_view name;
    std::string_view short_code;
    uint32_t border;
    uint32_t header;
};
// By a card's rarity (draw.cpp).
extern const std::array<RarityStyle, 3> RARITY_STYLES;

// The heavy panel: riveted, with a header when `header_rows` is over 0.
void draw_framed_panel(Canvas& canvas, int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t border, uint32_t fill,
                       int32_t header_rows, uint32_t header_fill);
// The lighter frame of buttons, cards and chips.
void draw_card_frame(Canvas& canvas, int32_t x0, int32_t y0, int32_t x1, int32_t y1, bool selected, uint32_t border);
void draw_card_badge(Canvas& canvas, int32_t cx, int32_t cy, uint32_t card, uint32_t colour, uint8_t rarity);
void draw_card_icon(Canvas& canvas, int32_t cx, int32_t cy, uint32_t card, uint32_t colour, bool lit); // icons.cpp
// Characters of 11 x 11 pixels around (cx, cy): '#' is the main colour, 'o' the highlight, '.' leaves the canvas.
using PixelIcon = std::array<std::string_view, 11>;
void draw_pixel_icon(Canvas& canvas, int32_t cx, int32_t cy, const PixelIcon& icon, uint32_t main, uint32_t highlight);
// A disc whose pixels further than the square root of `inside_square` from its centre are a ring.
struct RingedDisc {
    int32_t radius;
    int32_t inside_square;
    uint32_t ring;
    uint32_t inside;
};
void draw_ringed_disc(Canvas& canvas, int32_t cx, int32_t cy, const RingedDisc& disc);
void draw_flame(Canvas& canvas, int32_t cx, int32_t cy, bool lit);
void draw_flame_counter(Canvas& canvas, int32_t x, int32_t y, uint32_t count);
void draw_padlock(Canvas& canvas, int32_t cx, int32_t cy, bool affordable);
// A coin of the display, by its centre.
void draw_coin(Canvas& canvas, int32_t cx, int32_t cy);

void draw_shadowed_text(Canvas& canvas, int32_t x, int32_t y, std::string_view text, uint32_t colour);
// How far a text reaches, with the gap behind its last character.
inline int32_t text_span(std::string_view text) { return 6 * static_cast<int32_t>(text::char_count(text)); }
// Where a text starts that is centred in a span.
int32_t centred(int32_t x0, int32_t width, std::string_view text);

} // namespace roguelike

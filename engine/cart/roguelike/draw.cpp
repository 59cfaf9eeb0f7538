#include "engine/cart/roguelike/draw.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/render/colour.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>

namespace roguelike {

const std::array<RarityStyle, 3> RARITY_STYLES = table_by_kind<Rarity::Epic, RarityStyle>({
    {Rarity::Common, {"COMMON", "COM", colour::pixel(186, 166, 134), colour::pixel(118, 102, 86)}},
    {Rarity::Rare, {"RARE", "RAR", colour::pixel(78, 188, 246), colour::pixel(46, 114, 178)}},
    {Rarity::Epic, {"EPIC", "EPC", colour::pixel(248, 192, 72), colour::pixel(144, 58, 182)}},
});

namespace {

// Up to (x1, y1), which lies outside.
void fill_box(Canvas& canvas, int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t colour) {
    ui::fill_rect_plain(canvas, x0, y0, x1 - x0, y1 - y0, colour);
}

void set_pixel(Canvas& canvas, int32_t x, int32_t y, uint32_t colour) {
    if (inside_frame(x, y)) canvas.at(x, y) = colour;
}

// The outermost pixels of a box. Light comes from the top left and takes both corners that it shares with the dark.
void draw_edges(Canvas& canvas, int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t light, uint32_t dark) {
    if (x0 >= x1 || y0 >= y1) return;
    fill_box(canvas, x1 - 1, y0, x1, y1, dark);
    fill_box(canvas, x0, y1 - 1, x1, y1, dark);
    fill_box(canvas, x0, y0, x0 + 1, y1, light);
    fill_box(canvas, x0, y0, x1, y0 + 1, light);
}

void draw_rivet(Canvas& canvas, int32_t x, int32_t y, uint32_t border) {
    fill_box(canvas, x - 1, y, x + 2, y + 1, border);
    fill_box(canvas, x, y - 1, x + 1, y + 2, border);
    set_pixel(canvas, x, y, colour::pixel(255, 232, 126));
}

} // namespace

void draw_framed_panel(Canvas& canvas, int32_t x0, int32_t y0, int32_t x1, int32_t y1, uint32_t border, uint32_t fill,
                       int32_t header_rows, uint32_t header_fill) {
    constexpr uint32_t SHADOW = colour::pixel(10, 8, 16);
    constexpr uint32_t HIGHLIGHT = colour::pixel(72, 68, 96), SHADE = colour::pixel(14, 14, 24);
    fill_box(canvas, x0 + 1, y1, x1 + 1, y1 + 1, SHADOW);
    fill_box(canvas, x1, y0 + 1, x1 + 1, y1 + 1, SHADOW);

    draw_edges(canvas, x0, y0, x1, y1, border, border);
    draw_edges(canvas, x0 + 1, y0 + 1, x1 - 1, y1 - 1, HIGHLIGHT, SHADE);
    const int32_t header_end = header_rows > 0 ? num::clamp(y0 + header_rows, y0 + 2, y1 - 2) : y0 + 2;
    fill_box(canvas, x0 + 2, y0 + 2, x1 - 2, header_end, header_fill);
    fill_box(canvas, x0 + 2, header_end, x1 - 2, y1 - 2, fill);
    if (header_rows > 0 && y0 + header_rows < y1) {
        fill_box(canvas, x0 + 2, y0 + header_rows, x1 - 2, y0 + header_rows + 1, border);
    }

    for (const int32_t y : {y0 + 2, y1 - 3}) {
        for (const int32_t x : {x0 + 2, x1 - 3}) draw_rivet(canvas, x, y, border);
    }
}

void draw_card_frame(Canvas& canvas, int32_t x0, int32_t y0, int32_t x1, int32_t y1, bool selected, uint32_t border) {
    if (selected) border = colour::pixel(255, 230, 88);
    const uint32_t top = selected ? colour::pixel(108, 98, 146) : colour::pixel(64, 60, 86);
    const uint32_t inside = selected ? colour::pixel(58, 52, 86) : colour::pixel(32, 30, 46);

    draw_edges(canvas, x0, y0, x1, y1, border, border);
    if (y1 - y0 > 2) {
        fill_box(canvas, x0 + 1, y0 + 2, x1 - 1, y1 - 2, inside);
        fill_box(canvas, x0 + 1, y1 - 2, x1 - 1, y1 - 1, colour::pixel(16, 14, 26));
        fill_box(canvas, x0 + 1, y0 + 1, x1 - 1, y0 + 2, top);
    }
    if (!selected) return;
    for (const int32_t y : {y0 + 2, y1 - 3}) {
        for (const int32_t x : {x0 + 2, x1 - 3}) set_pixel(canvas, x, y, colour::pixel(255, 246, 178));
    }
}

void draw_ringed_disc(Canvas& canvas, int32_t cx, int32_t cy, const RingedDisc& disc) {
    for (int32_t dy = -disc.radius; dy <= disc.radius; ++dy) {
        for (int32_t dx = -disc.radius; dx <= disc.radius; ++dx) {
            const int32_t square = dx * dx + dy * dy;
            if (square > disc.radius * disc.radius) continue;
            set_pixel(canvas, cx + dx, cy + dy, square > disc.inside_square ? disc.ring : disc.inside);
        }
    }
}

void draw_card_badge(Canvas& canvas, int32_t cx, int32_t cy, uint32_t card, uint32_t colour, uint8_t rarity) {
    const size_t style = std::min<size_t>(rarity, RARITY_STYLES.size() - 1);
    draw_ringed_disc(canvas, cx, cy, {12, 111, RARITY_STYLES[style].border, colour::pixel(20, 18, 30)});
    if (style == 2) { // a dithered ring inside the golden one
        for (int32_t dy = -10; dy <= 10; ++dy) {
            for (int32_t dx = -10; dx <= 10; ++dx) {
                const int32_t square = dx * dx + dy * dy;
                if (square >= 88 && square <= 111 && (dx + dy) % 2 == 0) set_pixel(canvas, cx + dx, cy + dy, colour);
            }
        }
    }
    draw_card_icon(canvas, cx, cy, card, colour, true);
}

void draw_flame(Canvas& canvas, int32_t cx, int32_t cy, bool lit) {
    struct Row {
        int32_t outer, core; // half widths; -1 is none
    };
    constexpr std::array<Row, 8> ROWS = {{{0, -1}, {1, -1}, {2, -1}, {3, 2}, {3, 2}, {3, 2}, {2, 1}, {2, -1}}};
    const uint32_t outer = lit ? colour::pixel(58, 194, 255) : colour::pixel(68, 72, 94);
    const uint32_t core = lit ? colour::pixel(224, 250, 255) : colour::pixel(32, 34, 48);
    int32_t y = cy - 4;
    for (const Row& row : ROWS) {
        fill_box(canvas, cx - row.outer, y, cx + row.outer + 1, y + 1, outer);
        fill_box(canvas, cx - row.core, y, cx + row.core + 1, y + 1, core);
        ++y;
    }
}

void draw_flame_counter(Canvas& canvas, int32_t x, int32_t y, uint32_t count) {
    count = std::min(count, 3U);
    for (uint32_t flame = 0; flame < 3; ++flame) {
        draw_flame(canvas, x + 4 + 10 * static_cast<int32_t>(flame), y + 4, flame < count);
    }
    const uint32_t colour = count < 3 ? colour::pixel(196, 202, 220) : colour::pixel(118, 238, 255);
    draw_shadowed_text(canvas, x + 33, y + 1, text::format("{}/3", count), colour);
}

void draw_padlock(Canvas& canvas, int32_t cx, int32_t cy, bool affordable) {
    constexpr uint32_t SHACKLE = colour::pixel(216, 214, 224), KEYHOLE = colour::pixel(28, 24, 36);
    fill_box(canvas, cx - 1, cy - 3, cx + 2, cy - 2, SHACKLE);
    fill_box(canvas, cx - 2, cy - 2, cx - 1, cy, SHACKLE);
    fill_box(canvas, cx + 2, cy - 2, cx + 3, cy, SHACKLE);
    const uint32_t body = affordable ? colour::pixel(248, 206, 72) : colour::pixel(164, 114, 112);
    fill_box(canvas, cx - 3, cy, cx + 4, cy + 4, body);
    fill_box(canvas, cx, cy + 1, cx + 1, cy + 3, KEYHOLE);
}

void draw_coin(Canvas& canvas, int32_t cx, int32_t cy) {
    draw_ringed_disc(canvas, cx, cy, {3, 5, colour::pixel(214, 152, 32), colour::pixel(255, 218, 68)});
    fill_box(canvas, cx - 1, cy - 2, cx, cy + 1, colour::pixel(255, 250, 206));
}

void draw_shadowed_text(Canvas& canvas, int32_t x, int32_t y, std::string_view text, uint32_t colour) {
    font::draw_text(canvas, x + 1, y + 1, text, colour::pixel(12, 10, 18));
    font::draw_text(canvas, x, y, text, colour);
}

int32_t centred(int32_t x0, int32_t width, std::string_view text) {
    return x0 + ((width - text_span(text)) >> 1);
}

} // namespace roguelike

#include "app/menus/title_sign_kit.h"

#include "engine/ui/font.h"

#include <algorithm>

namespace title_sign {

// --- Letter blocks ---

namespace {

int block_slope(int width) { return std::min(width / 8, 5); }

void draw_block_sides(SignCanvas& canvas, int x, int y, int w, int h) {
    const int slope = block_slope(w);
    fill_polygon(canvas, {{x - 7, y - 7}, {x, y}, {x, y + h}, {x - 7, y + h - 7}}, 0xA46634, INK);
    fill_polygon(canvas, {{x - 7, y - 7}, {x + w - 7, y - slope - 7}, {x + w, y - slope}, {x, y}}, 0xF4C27E, INK);
    fill_sheared_box(canvas, x, y, w + 1, h + 1, x, w, 0xE6B06C, INK);
    fill_sheared_box(canvas, x + 2, y + 2, w - 3, h - 3, x, w, 0xF9D690, 0x704027);
}

void draw_dimple(SignCanvas& canvas, int x, int y) {
    fill_polygon(canvas, {{x - 7, y - 3}, {x - 4, y - 5}, {x, y - 5}, {x + 2, y - 3}, {x - 2, y - 1}, {x - 6, y - 1}},
                 0xE6B06C, 0x704027);
    fill_box(canvas, x - 4, y - 3, 4, 1, 0xFFE0A6);
}

} // namespace

void fill_sheared_box(SignCanvas& canvas, int x, int y, int w, int h, int x0, int w0, uint32_t fill,
                      uint32_t outline) {
    const auto top = [&](int column) { return y - (column - x0) * block_slope(w0) / w0; };
    for (int column = x; column < x + w; ++column) fill_box(canvas, column, top(column), 1, h, outline);
    for (int column = x + 1; column < x + w - 1; ++column) fill_box(canvas, column, top(column) + 1, 1, h - 2, fill);
}

void draw_block(SignCanvas& canvas, int x, int y, int w, int h) {
    const int slope = block_slope(w);
    draw_block_sides(canvas, x, y, w, h);
    draw_line(canvas, x - 5, y - 5, x + w - 9, y - slope - 5, 0xFFEFBE);
    draw_line(canvas, x + 2, y + h - 1, x + w - 2, y + h - 1 - slope, 0x704027);
    for (int groove = 0; groove < 3; ++groove) {
        draw_line(canvas, x - 5, y + 3 + 7 * groove, x - 2, y + 5 + 7 * groove, 0x704027);
    }
    draw_dimple(canvas, x + w / 2, y - slope / 2);
    for (int column = 3; column <= w - 3; ++column) {
        const int speckle = (y + 7 * (x + column)) % 17;
        if ((speckle + 17) % 17 <= 2) plot(canvas, x + column, y + 2 - slope * column / w, 0xFFEFBE);
    }
}

void draw_block_char(SignCanvas& canvas, char32_t character, int x, int y, int scale, int x0, int w0, int slope,
                     uint32_t colour) {
    const uint64_t glyph = font::glyph_bits(character);
    for (int row = 0; row < 7; ++row) {
        for (int column = 0; column < 5 * scale; ++column) {
            if ((glyph >> (8 * row + 4 - column / scale) & 1) == 0) continue;
            const int rise = (x + column - x0) * slope / w0;
            fill_box(canvas, x + column, y + scale * row - rise, 1, scale, colour);
        }
    }
}

// --- Letters of its own for the title ---

namespace {

constexpr int ROWS = 9, COLUMNS = 7;
using Glyph = std::array<uint8_t, ROWS>; // bit 6 is the leftmost column

constexpr std::array<Glyph, TITLE.size()> SLANTED_GLYPHS{{
    {0b1100011, 0b1100111, 0b1101110, 0b1111100, 0b1111000, 0b1111100, 0b1101110, 0b1100111, 0b1100011}, // K
    {0b1111111, 0b1100000, 0b1100000, 0b1100000, 0b1111110, 0b1100000, 0b1100000, 0b1100000, 0b1111111}, // E
    {0b1111110, 0b1100011, 0b1100011, 0b1100011, 0b1111110, 0b1100000, 0b1100000, 0b1100000, 0b1100000}, // P
    {0b1100000, 0b1100000, 0b1100000, 0b1100000, 0b1100000, 0b1100000, 0b1100000, 0b1100000, 0b1111111}, // L
    {0b0111110, 0b1100011, 0b1100011, 0b1100011, 0b1100011, 0b1100011, 0b1100011, 0b1100011, 0b0111110}, // O
    {0b1100011, 0b1100011, 0b1100011, 0b1100011, 0b1101011, 0b1101011, 0b1111111, 0b1111111, 0b0110110}, // W
}};

constexpr std::array<Glyph, TITLE.size()> BOARD_GLYPHS{{
    {0b1100011, 0b1100111, 0b1101110, 0b1111100, 0b1111000, 0b1111100, 0b1101110, 0b1100111, 0b1100011}, // K
    {0b1111111, 0b1111111, 0b1100000, 0b1100000, 0b1111100, 0b1100000, 0b1100000, 0b1111111, 0b1111111}, // E
    {0b1111110, 0b1111111, 0b1100011, 0b1100011, 0b1111111, 0b1111110, 0b1100000, 0b1100000, 0b1100000}, // P
    {0b1100000, 0b1100000, 0b1100000, 0b1100000, 0b1100000, 0b1100000, 0b1100000, 0b1111111, 0b1111111}, // L
    {0b0111110, 0b1111111, 0b1100011, 0b1100011, 0b1100011, 0b1100011, 0b1100011, 0b1111111, 0b0111110}, // O
    {0b1100011, 0b1100011, 0b1100011, 0b1100011, 0b1101011, 0b1101011, 0b1111111, 0b1111111, 0b0110110}, // W
}};

// Nothing is set beyond the left and the upper edge.
bool is_set(const Glyph& glyph, int row, int column) {
    return row >= 0 && column >= 0 && (glyph[static_cast<size_t>(row)] >> (COLUMNS - 1 - column) & 1) != 0;
}

// Calls paint(row, column) for each set cell.
template <class Paint>
void each_cell(const Glyph& glyph, Paint paint) {
    for (int row = 0; row < ROWS; ++row) {
        for (int column = 0; column < COLUMNS; ++column) {
            if (is_set(glyph, row, column)) paint(row, column);
        }
    }
}

// --- Slanted letters: cells of 3 x 4 pixels, which rise to the right ---

struct SlantedLetter {
    SignCanvas& canvas;
    const Glyph& glyph;
    int x, y;

    // A box inside the glyph.
    void fill(int left, int top, int w, int h, uint32_t colour) const {
        for (int column = left; column < left + w; ++column) {
            fill_box(canvas, x + column, y + top - column / 7, 1, h, colour);
        }
    }
    void draw(uint32_t colour) const {
        each_cell(glyph, [&](int row, int column) { fill(3 * column, 4 * row, 3, 4, colour); });
    }
};

enum class Side : uint8_t { Ink, Back, Near };

struct Extrusion {
    int8_t x, y;
    Side side;
};

constexpr Extrusion EXTRUSIONS[]{
    {-7, -3, Side::Ink},  {-6, -4, Side::Back}, {-6, -2, Side::Ink},  {-5, -3, Side::Back},
    {-5, -2, Side::Ink},  {-4, -3, Side::Back}, {-4, -1, Side::Ink},  {-3, -2, Side::Back},
    {-3, -1, Side::Ink},  {-2, -2, Side::Near}, {-2, 0, Side::Ink},   {-1, -1, Side::Near},
    {-1, 0, Side::Ink},   {1, 0, Side::Ink},    {0, -1, Side::Ink},   {0, 1, Side::Ink},
};

void draw_extrusion(const SlantedLetter& letter, const LetterColours& colours) {
    const uint32_t sides[]{INK, colours.back_side, colours.near_side};
    for (const Extrusion& step : EXTRUSIONS) {
        SlantedLetter{letter.canvas, letter.glyph, letter.x + step.x, letter.y + step.y}.draw(
            sides[static_cast<size_t>(step.side)]);
    }
}

// Light falls on the upper and the left edges.
void draw_highlights(const SlantedLetter& letter, uint32_t colour) {
    each_cell(letter.glyph, [&](int row, int column) {
        if (!is_set(letter.glyph, row - 1, column)) letter.fill(3 * column, 4 * row, 3, 1, colour);
        if (!is_set(letter.glyph, row, column - 1)) letter.fill(3 * column, 4 * row + 1, 1, 3, colour);
    });
}

void draw_speckles(const SlantedLetter& letter, int place, const LetterColours& colours) {
    each_cell(letter.glyph, [&](int row, int column) {
        const int sum = place + row + column;
        if (colours.streaks) {
            if (sum % 5 == 0) letter.fill(3 * column + 1, 4 * row + 2, 1, 2, colours.speckle);
        } else {
            if (sum % 3 == 0) letter.fill(3 * column + 1, 4 * row + 3, 2, 1, colours.speckle);
        }
    });
}

} // namespace

void draw_sign_text(SignCanvas& canvas, int x0, int y0, int rise, const LetterColours& colours) {
    for (int place = 0; place < static_cast<int>(TITLE.size()); ++place) {
        const Glyph& glyph = SLANTED_GLYPHS[static_cast<size_t>(place)];
        const SlantedLetter letter{canvas, glyph, x0 + 25 * place, y0 - rise * place};
        draw_extrusion(letter, colours);
        canvas.letter = static_cast<uint8_t>(place);
        letter.draw(colours.face);
        draw_highlights(letter, colours.highlight);
        draw_speckles(letter, place, colours);
        canvas.letter = NO_LETTER;
    }
}

void draw_board_glyph(SignCanvas& canvas, size_t letter, int x, int y, uint32_t colour) {
    each_cell(BOARD_GLYPHS[letter],
              [&](int row, int column) { fill_box(canvas, x + 3 * column, y + 3 * row, 3, 3, colour); });
}

void draw_beta_word(SignCanvas& canvas, int x, int y, uint32_t colour) {
    for (const char character : std::string_view("beta")) {
        draw_block_char(canvas, static_cast<char32_t>(character), x, y, 2, x, 1, 0, colour);
        x += 12;
    }
}

} // namespace title_sign

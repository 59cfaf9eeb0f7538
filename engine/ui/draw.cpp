#include "engine/ui/draw.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/render/colour.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <array>

namespace ui {
namespace {

struct Span {
    int begin = 0, end = 0;
};

// The columns or rows of a box that lie inside the frame.
Span visible(int start, int size, int limit) {
    return {std::max(start, 0), static_cast<int>(num::clamp<int64_t>(int64_t{start} + size, 0, limit))};
}

int fitting_radius(int radius, int w, int h) { return std::max(std::min({radius, (w - 1) / 2, (h - 1) / 2}), 0); }

// How far a row of a rounded box stands back at both ends, `from_edge` rows from its top or bottom.
int corner_inset(int radius, int from_edge) {
    if (from_edge == 0) return radius;
    if (radius > 2) return from_edge <= 2 ? 1 : 0;
    return radius == 2 && from_edge == 1 ? 1 : 0;
}

// The same for the shadow of a panel, whose corners are a little fuller.
int shadow_inset(int radius, int from_edge) {
    return radius > 3 && from_edge == 2 ? 0 : corner_inset(radius, from_edge);
}

int rows_from_edge(int row, int h) { return std::min(row, h - 1 - row); }

// A checkerboard of pixels that keep 5/8 and 7/8 of their light.
void shade_row(Canvas& canvas, int y, int left, int right) {
    for (int x = std::max(left, 0); x < std::min(right, FRAME_WIDTH); ++x) {
        const uint32_t eighths = (x + y) % 2 == 0 ? 5 : 7;
        uint32_t& pixel = canvas.at(x, y);
        const uint32_t red_blue = (pixel & 0xFF00FF) * eighths >> 3 & 0xFF00FF;
        const uint32_t green = (pixel & 0x00FF00) * eighths >> 3 & 0x00FF00;
        pixel = colour::OPAQUE | red_blue | green;
    }
}

void draw_shadow(Canvas& canvas, int x, int y, int w, int h, int radius, int shift) {
    const Span rows = visible(y + 2, h, FRAME_HEIGHT);
    for (int row = rows.begin; row < rows.end; ++row) {
        const int inset = shadow_inset(radius, rows_from_edge(row - y - 2, h));
        const int left = x + shift + inset, right = x + shift + w - inset;
        if (row >= y + h) {
            shade_row(canvas, row, left, right);
        } else { // the panel will cover the middle
            const int panel_inset = corner_inset(radius, rows_from_edge(row - y, h));
            shade_row(canvas, row, left, std::min(right, x + panel_inset));
            shade_row(canvas, row, std::max(left, x + w - panel_inset), right);
        }
    }
}

bool can_blit(int w, int h, std::span<const uint32_t> pixels, int source_width, int source_height) {
    return w > 0 && h > 0 && source_width > 0 && source_height > 0 &&
           pixels.size() >= uint64_t{static_cast<uint32_t>(source_width)} * static_cast<uint32_t>(source_height);
}

// Scales a part of a picture to the box; `stride` is the width of the whole picture.
void blit(Canvas& canvas, int x, int y, int w, int h, const uint32_t* source, int stride, int64_t source_width,
          int64_t source_height) {
    const Span columns = visible(x, w, FRAME_WIDTH), rows = visible(y, h, FRAME_HEIGHT);
    std::array<uint32_t, FRAME_WIDTH> source_column;
    for (int column = columns.begin; column < columns.end; ++column) {
        source_column[static_cast<size_t>(column)] = static_cast<uint32_t>((column - x) * source_width / w);
    }
    for (int row = rows.begin; row < rows.end; ++row) {
        const uint32_t* source_row = source + (row - y) * source_height / h * stride;
        for (int column = columns.begin; column < columns.end; ++column) {
            canvas.at(column, row) = source_row[source_column[static_cast<size_t>(column)]];
        }
    }
}

} // namespace

void fill_rect_plain(Canvas& canvas, int x, int y, int w, int h, uint32_t colour) {
    const Span columns = visible(x, w, FRAME_WIDTH), rows = visible(y, h, FRAME_HEIGHT);
    if (columns.begin >= columns.end) return;
    for (int row = rows.begin; row < rows.end; ++row) {
        std::fill_n(&canvas.at(columns.begin, row), columns.end - columns.begin, colour);
    }
}

void fill_rect(Canvas& canvas, int x, int y, int w, int h, uint32_t colour) {
    fill_rect_plain(canvas, x, y, w, h, theme_colour(colour));
}

void fill_rounded_rect(Canvas& canvas, int x, int y, int w, int h, int radius, uint32_t colour) {
    radius = fitting_radius(radius, w, h);
    colour = theme_colour(colour);
    const Span rows = visible(y, h, FRAME_HEIGHT);
    for (int row = rows.begin; row < rows.end; ++row) {
        const int inset = corner_inset(radius, rows_from_edge(row - y, h));
        fill_rect_plain(canvas, x + inset, row, w - 2 * inset, 1, colour);
    }
}

void draw_rect_outline(Canvas& canvas, int x, int y, int w, int h, uint32_t colour) {
    if (w < 1 || h < 1) return;
    colour = theme_colour(colour);
    fill_rect_plain(canvas, x, y, w, 1, colour);
    fill_rect_plain(canvas, x, y + h - 1, w, 1, colour);
    fill_rect_plain(canvas, x, y, 1, h, colour);
    fill_rect_plain(canvas, x + w - 1, y, 1, h, colour);
}

void draw_panel(Canvas& canvas, int x, int y, int w, int h, int radius, int shadow, uint32_t fill) {
    if (w < 1 || h < 1) return;
    radius = fitting_radius(radius, w, h);
    draw_shadow(canvas, x, y, w, h, radius, shadow);
    fill_rounded_rect(canvas, x, y, w, h, radius, INK);
    if (w > 2 && h > 2) fill_rounded_rect(canvas, x + 1, y + 1, w - 2, h - 2, radius - 1, fill);
}

void draw_bold_text(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour) {
    font::draw_text(canvas, x, y, text, colour, WHITE);
    font::draw_text(canvas, x + 1, y, text, colour);
}

void draw_right_text(Canvas& canvas, int right, int y, std::string_view text, uint32_t colour,
                     std::optional<uint32_t> outline) {
    font::draw_text(canvas, right - 6 * static_cast<int>(text::char_count(text)), y, text, colour, outline);
}

int centred(int x, int width, std::string_view text) {
    return x + (width + 1 - 6 * static_cast<int>(text::char_count(text))) / 2;
}

void draw_centred_text(Canvas& canvas, int x, int width, int y, std::string_view text, uint32_t colour) {
    font::draw_text(canvas, centred(x, width, text), y, text, colour);
}

void blit_cover(Canvas& canvas, int x, int y, int w, int h, std::span<const uint32_t> pixels, int source_width,
                int source_height) {
    if (!can_blit(w, h, pixels, source_width, source_height)) return;
    int64_t crop_width = source_width, crop_height = source_height;
    if (int64_t{w} * source_height < int64_t{h} * source_width) {
        crop_width = std::max<int64_t>(1, int64_t{w} * source_height / h);
    } else {
        crop_height = std::max<int64_t>(1, int64_t{h} * source_width / w);
    }
    const int64_t left = (source_width - crop_width) / 2, top = (source_height - crop_height) / 2;
    blit(canvas, x, y, w, h, pixels.data() + top * source_width + left, source_width, crop_width, crop_height);
}

void blit_stretched(Canvas& canvas, int x, int y, int w, int h, std::span<const uint32_t> pixels, int source_width,
                    int source_height) {
    if (!can_blit(w, h, pixels, source_width, source_height)) return;
    blit(canvas, x, y, w, h, pixels.data(), source_width, source_width, source_height);
}

void tint_frame(Canvas& canvas) {
    const uint32_t wash = wash_colour();
    const uint32_t red_blue = (wash & 0xFF00FF) * 76, green = (wash & 0x00FF00) * 76;
    for (uint32_t& pixel : canvas) {
        pixel = colour::OPAQUE | (((pixel & 0xFF00FF) * 180 + red_blue) >> 8 & 0xFF00FF) |
                (((pixel & 0x00FF00) * 180 + green) >> 8 & 0x00FF00);
    }
}

} // namespace ui

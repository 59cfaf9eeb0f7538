#include "app/menus/title_sign_kit.h"

#include "engine/base/result.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <cstdlib>

namespace title_sign {
namespace {

// The columns where the polygon's edges cross a row, in ascending order.
std::vector<int> crossings(std::span<const SignPoint> points, int y) {
    std::vector<int> columns;
    for (size_t i = 0; i < points.size(); ++i) {
        const SignPoint a = points[i], b = points[(i + 1) % points.size()];
        if ((a.y <= y && y < b.y) || (b.y <= y && y < a.y)) {
            columns.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
        }
    }
    std::ranges::sort(columns);
    return columns;
}

} // namespace

void plot(SignCanvas& canvas, int x, int y, uint32_t colour) {
    if (x < 0 || x >= WIDTH || y < 0 || y >= HEIGHT) return;
    const auto at = static_cast<size_t>(y * WIDTH + x);
    canvas.pixels[at] = colour::swap_red_blue(colour) | colour::OPAQUE;
    canvas.letters[at] = canvas.letter;
}

void fill_box(SignCanvas& canvas, int x, int y, int w, int h, uint32_t colour) {
    for (int row = y; row < y + h; ++row) {
        for (int column = x; column < x + w; ++column) plot(canvas, column, row, colour);
    }
}

void fill_polygon(SignCanvas& canvas, std::span<const SignPoint> points, uint32_t fill, uint32_t outline) {
    const auto [top, bottom] = std::ranges::minmax(points, {}, &SignPoint::y);
    for (int y = top.y; y < bottom.y; ++y) {
        const std::vector<int> columns = crossings(points, y);
        for (size_t i = 0; i + 1 < columns.size(); i += 2) {
            fill_box(canvas, columns[i], y, columns[i + 1] - columns[i] + 1, 1, fill);
        }
    }
    for (size_t i = 0; i < points.size(); ++i) {
        const SignPoint a = points[i], b = points[(i + 1) % points.size()];
        draw_line(canvas, a.x, a.y, b.x, b.y, outline);
    }
}

void draw_box(SignCanvas& canvas, int x, int y, int w, int h, uint32_t fill) {
    fill_box(canvas, x, y, w, h, INK);
    fill_box(canvas, x + 1, y + 1, w - 2, h - 2, fill);
}

void draw_line(SignCanvas& canvas, int x0, int y0, int x1, int y1, uint32_t colour) {
    const int dx = std::abs(x1 - x0), dy = -std::abs(y1 - y0);
    const int step_x = x0 < x1 ? 1 : -1, step_y = y0 < y1 ? 1 : -1;
    int error = dx + dy;
    while (true) {
        plot(canvas, x0, y0, colour);
        if (x0 == x1 && y0 == y1) return;
        const int twice = 2 * error;
        if (twice >= dy) {
            error += dy;
            x0 += step_x;
        }
        if (twice <= dx) {
            error += dx;
            y0 += step_y;
        }
    }
}

SignSprite crop_sprite(const SignCanvas& canvas, int x, int y, int w, int h) {
    if (x < 0 || y < 0 || w <= 0 || h <= 0 || x + w > WIDTH || y + h > HEIGHT) {
        stop_program("title sign: a sprite leaves the canvas");
    }
    SignSprite sprite{{}, x, y, w};
    for (int row = y; row < y + h; ++row) {
        const auto first = canvas.pixels.begin() + row * WIDTH + x;
        sprite.pixels.insert(sprite.pixels.end(), first, first + w);
    }
    return sprite;
}

} // namespace title_sign

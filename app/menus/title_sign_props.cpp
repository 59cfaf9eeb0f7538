#include "app/menus/title_sign_kit.h"

#include <algorithm>

namespace title_sign {
namespace {

constexpr uint32_t DARK_WOOD = 0x704027;
constexpr uint32_t WOOD = 0xA46634;
constexpr uint32_t CREAM = 0xFFEFBE;
constexpr uint32_t LIMESTONE = 0xE2C193;
constexpr uint32_t GLASS = 0x496976;

// Each channel times factor / 2^19.
uint32_t shaded(uint32_t colour, uint32_t factor) {
    const auto channel = [&](int shift) {
        return std::min<uint32_t>((colour >> shift & 0xFF) * factor >> 19, 255) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}

// --- Houses: a front wall with a gable, and the right side of wall and roof going back ---

struct House {
    int x, y, w, h; // of the front wall
    uint32_t wall, roof;

    int middle() const { return x + w / 2; }
};

void draw_bricks(SignCanvas& canvas, const House& house) {
    const uint32_t dark = shaded(house.wall, 445655), light = shaded(house.wall, 587216);
    for (int y = house.y + 1; y < house.y + house.h - 1; ++y) {
        const int course_row = (y - house.y) % 5;
        for (int x = house.x + 1; x < house.x + house.w - 1; ++x) {
            const bool joint = (course_row == 1 || course_row == 2) && (x + 4 * (y / 5)) % 10 == 0;
            if (course_row == 0 || joint) {
                plot(canvas, x, y, dark);
            } else if ((11 * x + 7 * y) % 37 == 0) {
                plot(canvas, x, y, light);
            }
        }
    }
}

void draw_walls(SignCanvas& canvas, const House& house) {
    const auto [x, y, w, h, wall, roof] = house;
    fill_polygon(canvas, {{x + w, y}, {x + w + 11, y - 5}, {x + w + 11, y + h - 5}, {x + w, y + h}}, DARK_WOOD, INK);
    draw_box(canvas, x, y, w, h, wall);
    draw_bricks(canvas, house);
    fill_polygon(canvas, {{x, y}, {house.middle(), y - 16}, {x + w, y}}, wall, INK);
    draw_box(canvas, house.middle() - 3, y - 8, 6, 6, GLASS);
}

void draw_roof(SignCanvas& canvas, const House& house) {
    const int left = house.x - 2, right = house.x + house.w + 2, middle = house.middle(), y = house.y;
    const SignPoint eaves{right + 12, y - 5}, ridge{middle + 11, y - 21};
    fill_polygon(canvas, {{left, y}, {middle, y - 16}, {right, y}, eaves, ridge, {left + 12, y - 5}}, house.roof, INK);
    fill_polygon(canvas, {{middle, y - 16}, {right, y}, eaves, ridge}, house.roof, INK);

    // Boards along the ridge and the eaves, and between them rows of tiles.
    draw_line(canvas, middle + 2, y - 16, ridge.x, ridge.y + 1, DARK_WOOD);
    draw_line(canvas, right, y - 1, eaves.x - 1, eaves.y, DARK_WOOD);
    const uint32_t dark = shaded(house.roof, 408954), light = shaded(house.roof, 629160);
    for (int down = 4; down <= 12; down += 4) {
        const int x = middle + (right - middle) * down / 16, row = y - 16 + down;
        draw_line(canvas, x + 2, row, x + 10, row - 4, dark);
        draw_line(canvas, x + 3, row + 1, x + 11, row - 3, light);
    }
}

void draw_window(SignCanvas& canvas, int x, int y) {
    draw_box(canvas, x, y, 6, 7, GLASS);
    fill_box(canvas, x + 2, y + 1, 1, 5, LIMESTONE);
    fill_box(canvas, x + 1, y + 3, 4, 1, LIMESTONE);
}

void draw_chimney(SignCanvas& canvas, int x, int y) {
    fill_box(canvas, x - 1, y - 20, 6, 10, INK);
    fill_box(canvas, x, y - 17, 4, 7, 0x99432D);
    fill_box(canvas, x, y - 19, 4, 2, LIMESTONE);
}

} // namespace

void draw_house(SignCanvas& canvas, int x, int y, int w, int h, uint32_t wall, uint32_t roof) {
    const House house{x, y, w, h, wall, roof};
    draw_walls(canvas, house);
    draw_roof(canvas, house);
    for (const int row : {y + 3, y + 13}) {
        draw_window(canvas, x + 4, row);
        draw_window(canvas, x + (w + 8) / 2, row);
    }
    fill_box(canvas, x + 1, y + 11, w - 2, 1, shaded(wall, 3 << 17));
    draw_box(canvas, house.middle() - 3, y + h - 10, 7, 10, WOOD);
    draw_line(canvas, x, y + h - 2, x + w, y + h - 2, LIMESTONE);
    draw_box(canvas, x + w + 2, y + 7, 4, 6, 0x4D707B);
    draw_chimney(canvas, house.middle() + 9, y);
}

void draw_tree(SignCanvas& canvas, int x, int y) {
    constexpr uint32_t DARK = 0x315830, LIGHT = 0x63903E;
    fill_box(canvas, x - 1, y - 8, 4, 9, DARK_WOOD);
    fill_polygon(canvas, {{x - 7, y - 7}, {x, y - 22}, {x + 7, y - 7}, {x, y - 3}}, DARK, INK);
    fill_polygon(canvas, {{x - 5, y - 8}, {x, y - 20}, {x + 3, y - 8}, {x, y - 6}}, LIGHT, DARK);
    fill_polygon(canvas, {{x - 6, y - 13}, {x, y - 25}, {x + 6, y - 13}, {x, y - 9}}, DARK, INK);
    fill_polygon(canvas, {{x - 4, y - 14}, {x, y - 23}, {x + 3, y - 14}, {x, y - 12}}, LIGHT, DARK);
    fill_polygon(canvas, {{x - 4, y - 19}, {x, y - 28}, {x + 4, y - 19}, {x, y - 15}}, DARK, INK);
    fill_polygon(canvas, {{x - 2, y - 20}, {x, y - 26}, {x + 3, y - 20}, {x, y - 18}}, LIGHT, DARK);
}

void draw_figure(SignCanvas& canvas, int x, int y, uint32_t colour) {
    fill_box(canvas, x, y - 9, 4, 4, INK);
    fill_box(canvas, x + 1, y - 8, 2, 2, CREAM);
    fill_box(canvas, x - 1, y - 5, 6, 4, INK);
    fill_box(canvas, x, y - 5, 4, 3, colour);
    for (const int leg : {x, x + 3}) fill_box(canvas, leg, y - 1, 1, 2, INK);
}

void draw_beta_board(SignCanvas& canvas, int x, int y, BetaBoard variant) {
    const bool dark = variant == BetaBoard::Dark;
    fill_polygon(canvas, {{x + 2, y + 3}, {x + 57, y - 1}, {x + 58, y + 20}, {x + 5, y + 25}}, dark ? INK : DARK_WOOD,
                 INK);
    fill_polygon(canvas, {{x, y}, {x + 54, y - 4}, {x + 55, y + 17}, {x + 3, y + 22}}, dark ? WOOD : CREAM,
                 dark ? INK : DARK_WOOD);
    for (int column = 4; column < 52; ++column) { // grain, below the word
        for (const int row : {17, 19}) {
            if ((column + 5 * row) % 13 < 4) plot(canvas, x + column, y + row - column * 4 / 54, DARK_WOOD);
        }
    }
    draw_line(canvas, x + 2, y + 1, x + 53, y - 3, dark ? 0xE6B06C : 0xF9D690);
    draw_beta_word(canvas, x + 5, y + 2, dark ? CREAM : INK);
}

} // namespace title_sign

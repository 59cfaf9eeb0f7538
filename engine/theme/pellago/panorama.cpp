#include "engine/theme/pellago/panorama.h"

#include "engine/theme/pellago/sky.h"
#include "engine/ui/draw.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

namespace panorama {

namespace {

constexpr int WATER_TOP = 153; // the first row of the water
constexpr int BOTTOM = FRAME_HEIGHT - 1;
constexpr int SUN_Y = 86;

struct Look {
    bool night = false;
    RGB sky_top;
    RGB horizon;
    RGB water_top;
    RGB water_bottom;
    RGB sun; // or moon, and every light
    RGB dark; // silhouettes
    int sun_x = 0;
    int stars = 0; // the first 26 of them hang over a cloud
    float cloud_light = 0;
};

constexpr Look NIGHT = {true, {17, 19, 59}, {144, 99, 164}, {64, 157, 176}, {15, 40, 82}, {255, 223, 148},
                        {19, 24, 53}, 219, 119, 0.08F};
constexpr Look DAY = {false, {102, 152, 195}, {255, 195, 142}, {114, 186, 185}, {42, 87, 105}, {255, 244, 193},
                      {68, 44, 69}, 268, 26, 0.31F};

// All painting goes through here: the rectangle with these corners, both inside it.
void fill(Canvas& canvas, int left, int top, int right, int bottom, RGB colour) {
    ui::fill_rect_plain(canvas, left, top, right - left + 1, bottom - top + 1, colour::pixel(colour));
}

// --- Sky and water ---

void paint_bands(Canvas& canvas, const Look& look) {
    constexpr int BANDS = 23;
    constexpr int WATER_ROWS = 119; // down to the last band
    for (int row = 0; row < FRAME_HEIGHT; ++row) {
        const int depth = row - WATER_TOP;
        const int band = depth < 0 ? row * BANDS / WATER_TOP : std::min(depth * BANDS / WATER_ROWS, BANDS);
        const float t = static_cast<float>(band) / BANDS;
        fill(canvas, 0, row, FRAME_WIDTH - 1, row,
             depth < 0 ? mixed(look.sky_top, look.horizon, t) : mixed(look.water_top, look.water_bottom, t));
    }
}

void paint_sun(Canvas& canvas, const Look& look) {
    struct Halo {
        int radius;
        float light;
    };
    const RGB sky = mixed(look.sky_top, look.horizon, 0.56F);
    for (const Halo halo : {Halo{40, 0.11F}, Halo{31, 0.19F}, Halo{25, 0.36F}, Halo{21, 1}}) {
        fill_disc(canvas, look.sun_x, SUN_Y, halo.radius, colour::pixel(mixed(sky, look.sun, halo.light)));
    }
}

void paint_star(Canvas& canvas, const Look& look, int n, int x) {
    const int y = pick(7 * n, 122);
    if (std::abs(x - look.sun_x) < 36) return;
    fill(canvas, x, y, x, y, {232, 224, 255});
    if (n % 17 != 0) return;
    fill(canvas, x - 1, y, x + 1, y, look.sun);
    fill(canvas, x, y - 2, x, y + 2, look.sun);
}

void paint_cloud(Canvas& canvas, const Look& look, int n, int x) {
    const int y = pick(n, 79) + 52;
    const RGB sky = mixed(look.sky_top, look.horizon, static_cast<float>(y) / WATER_TOP);
    for (int strip = 0; strip < 4; ++strip) {
        const int left = x - 18 + pick(n + strip, 29);
        const int length = pick(n * strip, 47) + 6;
        fill(canvas, left, y + strip, left + length - 1, y + strip, mixed(sky, look.sun, look.cloud_light));
    }
}

void paint_stars_and_clouds(Canvas& canvas, const Look& look) {
    for (int n = 1; n <= look.stars; ++n) {
        const int x = pick(n, FRAME_WIDTH);
        if (look.night) paint_star(canvas, look, n, x);
        if (n <= 26) paint_cloud(canvas, look, n, x);
    }
}

// --- Mountains, from back to front ---

constexpr int SUMMIT = 177; // the column of the snowy peak, which stands in the hindmost ridge by day

int ridge_top(int ridge, int column) {
    const auto along = static_cast<float>(column + 131 * ridge);
    const float waves = 4 * std::sin(0.27F * along) + 7 * std::sin(0.124F * along) + 15 + 12 * std::sin(0.037F * along);
    return 130 + 11 * ridge - num::to_i32((1 - 0.24F * static_cast<float>(ridge)) * waves);
}

int peak_top(int column) { return 2 * std::abs(column - SUMMIT) / 3 + pick(column / 3, 4) + 69; }

void paint_snow(Canvas& canvas, int column, int top) {
    const RGB snow = column < SUMMIT ? RGB{255, 234, 207} : RGB{215, 188, 194};
    if (top < 97) fill(canvas, column, top, column, pick(column / 3, 9) + 98, snow);
}

void paint_ridge(Canvas& canvas, const Look& look, int ridge) {
    const bool has_peak = !look.night && ridge == 0;
    const RGB rock = mixed(look.horizon, look.dark, 0.34F + 0.21F * static_cast<float>(ridge));
    for (int column = 0; column < FRAME_WIDTH; ++column) {
        int top = ridge_top(ridge, column);
        if (has_peak) top = std::min(top, peak_top(column));
        fill(canvas, column, top, column, WATER_TOP, rock);
        if (has_peak) paint_snow(canvas, column, top);
        if (ridge == 2) fill(canvas, column, top - pick(column, 6), column, top - 1, rock); // trees
    }
}

// Around the sun's column the streaks are its reflection, which widens toward the viewer.
void paint_streaks(Canvas& canvas, const Look& look) {
    for (int i = 1; i < 580; ++i) {
        const int depth = pick(17 * i, 118);
        const int left = pick(i, FRAME_WIDTH);
        const int length = pick(i, 13) + 2;
        const float t = static_cast<float>(depth) / 120;
        const bool reflection = std::abs(left - look.sun_x) < num::to_i32(28 * t) + 8;
        const RGB colour = reflection ? mixed(look.sun, look.water_top, std::min(0.7F * t, 1.0F))
                                      : mixed(look.water_top, look.water_bottom, std::min(t + 0.23F, 1.0F));
        fill(canvas, left, 154 + depth, left + length - 1, 154 + depth, colour);
    }
}

// --- The bay at night ---

void paint_headland(Canvas& canvas, const Look& look) {
    for (int column = 206; column < FRAME_WIDTH; ++column) {
        const int top = 140 + pick(column / 5, 6) + std::abs(column - 293) / 2;
        fill(canvas, column, top, column, 186, look.dark);
        fill(canvas, column, top, column, top + 3, {54, 106, 104}); // grass
        if (column % 7 < 3) fill(canvas, column, top + 4, column, top + 3 + pick(column / 4, 21), {47, 53, 87});
    }
}

void paint_tower(Canvas& canvas, const Look& look) {
    constexpr RGB RED = {211, 62, 57};
    constexpr RGB CREAM = {255, 226, 193};
    for (int down = 0; down < 56; ++down) {
        const int row = 91 + down;
        const int left = 272 - down / 10;
        const int right = 288 + down / 10;
        const RGB stripe = down / 12 % 2 == 1 ? RED : CREAM;
        fill(canvas, left, row, right, row, look.dark);
        fill(canvas, left + 1, row, right - 1, row, stripe);
        fill(canvas, 284, row, right - 1, row, mixed(stripe, look.dark, 0.45F));
        if (down % 15 < 5) fill(canvas, 277, row, 279, row, look.dark); // windows
    }
}

void paint_lantern_room(Canvas& canvas, const Look& look) {
    fill(canvas, 266, 87, 294, 91, look.dark); // gallery
    fill(canvas, 271, 73, 289, 86, look.dark);
    for (const int pane : {273, 278, 283}) fill(canvas, pane, 75, pane + 3, 85, look.sun);

    struct Columns {
        int first;
        int last;
    };
    constexpr Columns ROOF[] = {{279, 282}, {277, 283}, {276, 285}, {274, 286},
                                {273, 288}, {271, 289}, {270, 291}, {268, 292}};
    int row = 65;
    for (const Columns columns : ROOF) {
        fill(canvas, columns.first, row, columns.last, row, look.dark);
        ++row;
    }
    fill(canvas, 280, 60, 280, 64, look.dark); // spire
    fill(canvas, 280, 57, 280, 59, look.sun);
    fill(canvas, 279, 58, 281, 58, look.sun);
}

void paint_cottage(Canvas& canvas, const Look& look, int x, int y) {
    fill(canvas, x - 8, y + 8, x + 7, y + 18, {178, 104, 88});
    for (int row = 0; row < 8; ++row) fill(canvas, x - 1 - row, y + row, x + 1 + row, y + row, look.dark);
    fill(canvas, x - 3, y + 10, x + 1, y + 14, look.sun);
}

void paint_boat(Canvas& canvas, const Look& look, int x, int y) {
    fill(canvas, x, y, x + 14, y + 1, look.dark);
    fill(canvas, x + 6, y - 15, x + 6, y - 1, look.dark);
    for (int row = 0; row < 12; ++row) {
        fill(canvas, x + 7, y - 14 + row, x + 7 + row / 2, y - 14 + row, {247, 189, 147});
    }
}

void paint_bay(Canvas& canvas, const Look& look) {
    paint_headland(canvas, look);
    paint_tower(canvas, look);
    paint_lantern_room(canvas, look);
    for (int i = 0; i < 3; ++i) paint_cottage(canvas, look, 305 + 15 * i, 130 + 4 * i);
    paint_boat(canvas, look, 168, 173);
    paint_boat(canvas, look, 124, 187);
    paint_boat(canvas, look, 75, 163);
}

// --- The railway by day ---

// One column of a car; its windows repeat every 6 columns.
void paint_car_column(Canvas& canvas, const Look& look, int column, int deck, int along) {
    fill(canvas, column, deck - 14, column, deck - 1, {180, 57, 49});
    fill(canvas, column, deck - 14, column, deck - 13, look.dark);
    fill(canvas, column, deck - 4, column, deck - 3, look.sun);
    if (along % 6 < 4) fill(canvas, column, deck - 10, column, deck - 6, look.sun);
}

void paint_bridge_and_train(Canvas& canvas, const Look& look) {
    for (int column = 0; column < FRAME_WIDTH; ++column) {
        const int deck = 171 - column / 18;
        fill(canvas, column, deck, column, deck + (column % 44 < 5 ? 41 : 5), look.dark);
        fill(canvas, column, deck, column, deck, look.sun);
        const int along = (column - 203) % 30; // four cars with gaps of 2
        if (column >= 203 && column <= 322 && along < 28) paint_car_column(canvas, look, column, deck, along);
    }
}

void paint_blossoms(Canvas& canvas) {
    constexpr std::array<uint32_t, 5> COLOURS = {colour::pixel(175, 65, 101), colour::pixel(220, 93, 120),
                                                 colour::pixel(255, 145, 155), colour::pixel(255, 194, 182),
                                                 colour::pixel(255, 226, 201)};
    for (int n = 0; n < 135; ++n) {
        const int x = pick(n, 96);
        const int y = pick(3 * n, 44) - x / 4 + 48;
        const uint32_t colour = COLOURS[static_cast<size_t>(n) % COLOURS.size()];
        fill_disc(canvas, x, y, pick(n, 9) + 2, colour);
        fill_disc(canvas, 359 - x / 2, y - 7, pick(n, 6) + 2, colour);
    }
}

// --- In front ---

void paint_fir(Canvas& canvas, RGB colour, int column, int ground) {
    const int height = pick(column, 33) + 10;
    for (int down = 0; down < height; ++down) {
        const int half = down / 6 + pick(column + down, 3);
        const int row = ground - height + down;
        fill(canvas, column - half, row, column + half, row, colour);
    }
}

void paint_forest(Canvas& canvas, const Look& look) {
    for (int column = 0; column < FRAME_WIDTH; ++column) {
        const int ground = 235 + pick(column / 5, 8) - std::abs(column - 185) / 4;
        fill(canvas, column, ground, column, BOTTOM, look.dark);
        if (column % 5 == 0) paint_fir(canvas, look.dark, column, ground);
    }
}

} // namespace

void draw_panorama(Canvas& canvas, uint8_t style) {
    const Look& look = style == 0 ? NIGHT : DAY;
    paint_bands(canvas, look);
    paint_sun(canvas, look);
    paint_stars_and_clouds(canvas, look);
    for (int ridge = 0; ridge < 3; ++ridge) paint_ridge(canvas, look, ridge);
    paint_streaks(canvas, look);
    if (look.night) {
        paint_bay(canvas, look);
    } else {
        paint_bridge_and_train(canvas, look);
        paint_blossoms(canvas);
    }
    paint_forest(canvas, look);
}

} // namespace panorama

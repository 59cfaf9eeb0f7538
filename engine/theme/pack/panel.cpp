#include "engine/theme/pack/panel.h"

#include "engine/theme/pack/image.h"

namespace theme_pellago {

PackImage panel_image(int width, int height, uint32_t fill, uint32_t border, uint32_t shadow) {
    constexpr int SHADOW = 4;
    constexpr int FRAME = 2;
    const int panel_width = width - SHADOW;
    const int panel_height = height - SHADOW;
    PackImage image = theme_pack::blank_image(width, height);
    theme_pack::fill_rect(image, SHADOW, SHADOW, panel_width, panel_height, shadow);
    theme_pack::fill_rect(image, 0, 0, panel_width, panel_height, border);
    theme_pack::fill_rect(image, FRAME, FRAME, panel_width - 2 * FRAME, panel_height - 2 * FRAME, fill);
    return image;
}

PackImage bar_image(int rows, bool top, const ThemeDef& theme) {
    constexpr int WIDTH = 640;
    PackImage image = theme_pack::blank_image(WIDTH, rows);
    const uint32_t outline = theme::outline_colour(theme);
    for (int y = 0; y < rows; ++y) {
        const int from_edge = top ? rows - 1 - y : y; // the edge toward the middle of the screen
        const int fringe_phase = top ? y & 2 : 0;
        for (int x = 0; x < WIDTH; ++x) {
            if (from_edge >= 4) {
                image.at(x, y) = colour::pixel(theme.palette.card);
            } else if (from_edge >= 2 || (x & 2) == fringe_phase) {
                image.at(x, y) = outline;
            }
        }
    }
    const int dashes_y = top ? rows - 8 : 6;
    for (int x = 16; x <= 616; x += 24) {
        theme_pack::fill_rect(image, x, dashes_y, 4, 2, colour::pixel(theme.palette.accent));
    }
    return image;
}

} // namespace theme_pellago

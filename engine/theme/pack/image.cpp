#include "engine/theme/pack/image.h"

#include "engine/render/canvas.h"
#include "engine/theme/pack/panel.h"
#include "engine/theme/pellago/icon_sprite.h"
#include "engine/ui/buttons.h"
#include "engine/ui/font.h"

#include <algorithm>

namespace theme_pack {

// --- Areas ---

void fill_rect(PackImage& image, int x, int y, int width, int height, uint32_t colour) {
    const int right = std::min(x + width, image.width);
    const int bottom = std::min(y + height, image.height);
    for (int row = std::max(y, 0); row < bottom; ++row) {
        for (int column = std::max(x, 0); column < right; ++column) image.at(column, row) = colour;
    }
}

namespace {

uint32_t blended(uint32_t below, uint32_t above) {
    const uint32_t alpha = above >> 24;
    if (alpha == 0) return below;
    if (alpha == 255) return above;
    const auto mixed = [alpha](uint32_t from, uint32_t to) { return (to * alpha + from * (255 - alpha)) / 255; };
    return colour::rgb(mixed(colour::red(below), colour::red(above)), mixed(colour::green(below), colour::green(above)),
                       mixed(colour::blue(below), colour::blue(above))) |
           std::max(alpha, below >> 24) << 24;
}

} // namespace

void blend_image(PackImage& image, const PackImage& source, int x, int y) {
    for (int row = 0; row < source.height; ++row) {
        for (int column = 0; column < source.width; ++column) {
            if (!image.inside(x + column, y + row)) continue;
            uint32_t& pixel = image.at(x + column, y + row);
            pixel = blended(pixel, source.at(column, row));
        }
    }
}

void make_translucent(PackImage& image, std::initializer_list<uint32_t> colours) {
    for (uint32_t& pixel : image.pixels) {
        if (std::ranges::find(colours, pixel) != colours.end()) pixel = (pixel & 0xFFFFFF) | 208U << 24;
    }
}

void darken(PackImage& image, float factor) {
    for (uint32_t& pixel : image.pixels) pixel = colour::scaled(pixel, factor) | (pixel & 0xFF000000);
}

// --- Pictures ---

PackImage card_panel(const ThemeDef& theme, int width, int height, bool focused) {
    const uint32_t border = focused ? colour::pixel(theme.palette.accent) : theme::outline_colour(theme);
    return theme_pellago::panel_image(width, height, colour::pixel(theme.palette.card), border, border);
}

PackImage button_icon(char letter) {
    constexpr int CHIP_SIZE = 9;
    Canvas chip;
    ui::draw_button_glyph(chip, 0, 0, static_cast<char32_t>(letter));
    PackImage image = blank_image(32, 32);
    for (int y = 0; y < CHIP_SIZE; ++y) {
        for (int x = 0; x < CHIP_SIZE; ++x) {
            if (chip.at(x, y) != 0) fill_rect(image, 2 + 3 * x, 2 + 3 * y, 3, 3, chip.at(x, y));
        }
    }
    return image;
}

// In blocks of 2 x 2 pixels.
PackImage arrow_icon(ArrowDirection direction, uint32_t accent, uint32_t outline) {
    constexpr int BLOCKS = 12;
    PackImage image = blank_image(2 * BLOCKS, 2 * BLOCKS);
    for (int row = 0; row < BLOCKS; ++row) {
        const auto fill_block = [&](int column, uint32_t colour) {
            if (direction == ArrowDirection::Left) column = BLOCKS - 1 - column;
            fill_rect(image, 2 * column, 2 * row, 2, 2, colour);
        };
        const int length = std::min(row, BLOCKS - row);
        const int tip = length / 2 + 6;
        fill_block(tip, outline);
        for (int i = 0; i <= length; ++i) fill_block(tip - 1 - i, accent);
    }
    return image;
}

PackImage hero_icon(RenderContext& context, HeroPropKind kind, uint8_t variant, int width, int height,
                    const ThemeDef& theme, bool framed) {
    PackImage image = framed ? card_panel(theme, width, height, false) : blank_image(width, height);
    if (framed) { // the shadow is no place for the prop
        width -= 4;
        height -= 4;
    }
    const int margin = framed ? 10 : 0;
    const int scale = width > 39 && height > 39 ? 2 : 1;
    const IconSprite sprite =
        panorama::render_icon_sprite(context, kind, variant, colour::rgb(theme.palette.accent),
                                     std::max(width - margin, 0) / scale, std::max(height - margin, 0) / scale);
    theme_pellago::blit_sprite(image, sprite, width / 2, height / 2, scale);
    return image;
}

// --- Text ---

void draw_text_centred(PackImage& image, int centre_x, int y, std::string_view text, uint32_t colour, int scale) {
    theme_art::draw_text_scaled(image, centre_x - font::text_width(text) * scale / 2, y, text, colour, scale);
}

} // namespace theme_pack

namespace theme_art {

void draw_text_scaled(PackImage& image, int x, int y, std::string_view text, uint32_t colour, int scale) {
    constexpr int MARGIN = 2; // room for an outline
    constexpr int ROWS = 12;
    Canvas canvas;
    font::draw_text(canvas, MARGIN, MARGIN, text, colour);
    const int columns = std::min(font::text_width(text) + 2 * MARGIN, FRAME_WIDTH - MARGIN);
    for (int row = 0; row < ROWS; ++row) {
        for (int column = 0; column < columns; ++column) {
            const uint32_t pixel = canvas.at(column, row);
            if (pixel == 0) continue;
            theme_pack::fill_rect(image, x + (column - MARGIN) * scale, y + (row - MARGIN) * scale, scale, scale,
                                  pixel);
        }
    }
}

} // namespace theme_art

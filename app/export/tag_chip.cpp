#include "app/export/tag_chip.h"

#include "engine/base/number.h"
#include "engine/render/colour.h"
#include "engine/ui/font.h"

#include <algorithm>

namespace wallpaper {

namespace {

constexpr uint32_t KEY = 0x00FE01FD; // no text has this colour
constexpr uint32_t TEXT_COLOUR = colour::pixel(242, 236, 222);
constexpr int TEXT_ROWS = 10;

uint32_t darkened(uint32_t average, float target) {
    const auto value = static_cast<float>(average);
    return num::to_u8(value + (target - value) * 0.68F);
}

// From every second pixel of the scene's last twelve rows.
uint32_t band_colour(const Canvas& scene) {
    uint32_t red = 0, green = 0, blue = 0, count = 0;
    for (int y = FRAME_HEIGHT - 12; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; x += 2) {
            const uint32_t pixel = scene.at(x, y);
            red += colour::red(pixel);
            green += colour::green(pixel);
            blue += colour::blue(pixel);
            ++count;
        }
    }
    return colour::pixel(darkened(red / count, 20), darkened(green / count, 22), darkened(blue / count, 32));
}

} // namespace

void draw_tag_chip(const Canvas& scene, std::span<uint32_t> picture, uint32_t width,
                   std::optional<std::string_view> text) {
    if (!text || width == 0) return;
    const int columns = static_cast<int>(width);
    const int rows = static_cast<int>(picture.size() / width);
    const int text_width = font::text_width(*text);
    if (rows < 24 || columns < text_width + 16) return;
    const auto row = [&](int y) { return picture.begin() + static_cast<ptrdiff_t>(y) * columns; };

    const uint32_t band = band_colour(scene);
    for (int y = rows - 19; y < rows - 6; ++y) {
        std::fill(row(y) + (columns - text_width - 14), row(y) + (columns - 6), band);
    }

    Canvas scratch(KEY);
    font::draw_text(scratch, 0, 0, *text, TEXT_COLOUR);
    for (int y = 0; y < TEXT_ROWS; ++y) {
        for (int x = 0; x < std::min(text_width, FRAME_WIDTH); ++x) {
            const uint32_t pixel = scratch.at(x, y);
            if (pixel != KEY) row(rows - 15 + y)[columns - text_width - 10 + x] = pixel;
        }
    }
}

} // namespace wallpaper

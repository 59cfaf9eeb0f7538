#include "app/share/logo.h"

#include "engine/base/number.h"
#include "engine/codec/inflate.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace logo {

namespace {

constexpr float FRAMES_PER_SECOND = 12;

LogoSheet unpack_sheet() {
    const std::string_view packed(reinterpret_cast<const char*>(PACKED_SHEET.data()), PACKED_SHEET.size());
    const Result<std::string> indices = png::inflate(packed);
    LogoSheet sheet;
    if (!indices || indices->size() != size_t{sheet.width} * CELL * VARIANTS) {
        std::fprintf(stderr, "logo sheet: %s\n", indices ? "wrong size" : indices.error().c_str());
        std::abort();
    }
    sheet.pixels.reserve(indices->size());
    for (const char index : *indices) {
        const uint32_t colour = SHEET_COLOURS[static_cast<uint8_t>(index)];
        sheet.pixels.push_back(index == 0 ? 0 : colour::OPAQUE | colour::swap_red_blue(colour));
    }
    return sheet;
}

} // namespace

const LogoSheet& sheet() {
    static const LogoSheet* const unpacked = new LogoSheet(unpack_sheet()); // for threads that outlive main
    return *unpacked;
}

void draw(Canvas& canvas, uint32_t x, uint32_t y, float seconds, uint32_t size, uint32_t variant) {
    const LogoSheet& source = sheet();
    const uint32_t frame = num::to_u32(std::fmax(seconds, 0.0F) * FRAMES_PER_SECOND) % FRAMES;
    const uint32_t* cell = source.pixels.data() + size_t{variant % VARIANTS} * CELL * source.width + frame * CELL;
    const auto cell_pixel = [size](uint32_t i) { return std::min((CELL * i + CELL / 2) / size, CELL - 1); };
    for (uint32_t row = 0; row < size; ++row) {
        const uint32_t* pixels = cell + size_t{cell_pixel(row)} * source.width;
        for (uint32_t column = 0; column < size; ++column) {
            const uint32_t pixel = pixels[cell_pixel(column)];
            const int left = static_cast<int>(x + column), top = static_cast<int>(y + row);
            if (pixel != 0 && inside_frame(left, top)) canvas.at(left, top) = pixel;
        }
    }
}

} // namespace logo

#include "engine/kit/caption.h"

#include "engine/base/text.h"
#include "engine/render/ink_tag.h"
#include "engine/render/sample.h"
#include "engine/ui/font.h"

#include <cmath>

namespace {

using kit::CaptionPlace;

constexpr int COLUMNS = 7, ROWS = 8; // of a character with the gap behind it
constexpr int DOTS = 5;              // samples along each side of a letter's pixel

char32_t capital(char32_t character) {
    return character >= U'a' && character <= U'z' ? character - U'a' + U'A' : character;
}

std::vector<uint64_t> glyphs_of(std::string_view text) {
    std::vector<uint64_t> glyphs;
    for (size_t position = 0; position < text.size();) {
        glyphs.push_back(font::glyph_bits(capital(text::next_char(text, position))));
    }
    return glyphs;
}

// The letters' pixels on their plane.
struct Grid {
    const CaptionPlace& place;
    float column = 0; // a pixel's width, negative when the text runs backward
    float row = 0;

    Grid(const CaptionPlace& caption, size_t characters)
        : place(caption),
          column(std::fmax(std::fabs(caption.to - caption.from), 0.2F) /
                 (COLUMNS * static_cast<float>(characters) - 1)),
          row(std::fmax(caption.top - caption.bottom, 0.2F) / ROWS) {
        if (!(caption.from <= caption.to)) column = -column;
    }

    // A point so many columns along and rows down, in front of the plane.
    Vec3 at(float columns, float rows, float in_front) const {
        const float along = place.from + column * columns, across = place.plane + in_front;
        return {place.along_y ? across : along, place.along_y ? along : across, place.top - row * rows};
    }
};

// Calls draw(column, row) for every lit pixel.
template <class Draw>
void for_each_pixel(const std::vector<uint64_t>& glyphs, Draw draw) {
    for (size_t i = 0; i < glyphs.size(); ++i) {
        for (int row = 0; row < ROWS; ++row) {
            const uint64_t bits = glyphs[i] >> (8 * row);
            for (int column = 0; column < 6; ++column) {
                if ((bits >> (5 - column) & 1) == 0) continue;
                draw(static_cast<float>(i) * COLUMNS + static_cast<float>(column), static_cast<float>(row));
            }
        }
    }
}

void draw_pixel(RenderContext& context, SampleCount& samples, const Grid& grid, uint32_t pixel, float column, float row,
                float in_front) {
    for (int i = 0; i < DOTS; ++i) {
        for (int j = 0; j < DOTS; ++j) {
            const Vec3 dot = grid.at(column + (static_cast<float>(i) + 0.5F) / DOTS,
                                     row + (static_cast<float>(j) + 0.5F) / DOTS, in_front);
            context.plot_point(pixel, dot.x, dot.y, dot.z);
        }
    }
    samples.plotted += DOTS * DOTS;
}

float distance_on_screen(const Camera& camera, Vec3 a, Vec3 b) {
    const Projected from = camera.project(a.x, a.y, a.z), to = camera.project(b.x, b.y, b.z);
    return length(Vec2{to.x - from.x, to.y - from.y});
}

} // namespace

kit::CaptionLayout kit::draw_caption_3d(RenderContext& context, SampleCount& samples, const CaptionPlace& place,
                                        std::string_view text, uint32_t colour, std::optional<uint32_t> shadow) {
    const std::vector<uint64_t> glyphs = glyphs_of(text);
    if (glyphs.empty()) return {};
    constexpr float IN_FRONT = 0.032F, SHADOW_IN_FRONT = 0.015F;
    const Grid grid(place, glyphs.size());
    const InkScope ink(context, INK_NEVER);
    if (shadow) {
        for_each_pixel(glyphs, [&](float column, float row) {
            draw_pixel(context, samples, grid, *shadow | colour::OPAQUE, column + 0.32F, row + 0.28F, SHADOW_IN_FRONT);
        });
    }
    CaptionLayout layout;
    for_each_pixel(glyphs, [&](float column, float row) {
        draw_pixel(context, samples, grid, colour | colour::OPAQUE, column, row, IN_FRONT);
        layout.cells.push_back(grid.at(column + 0.5F, row + 0.5F, IN_FRONT));
    });
    const Vec3 corner = grid.at(0, 0, IN_FRONT);
    layout.glyph_width = 6 * distance_on_screen(context, corner, grid.at(1, 0, IN_FRONT));
    layout.glyph_height = 8 * distance_on_screen(context, corner, grid.at(0, 1, IN_FRONT));
    return layout;
}

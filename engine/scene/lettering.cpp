/*
 * Turns a line of text into lit squares and hands each to a painter: blocks in a layered world
 * picture, or single pixels at one depth on the render context. Both painters walk the letters
 * through one template, which centres the line on its x and y and lifts the middle letters. The
 * fit test works out the same corners on its own, so the two must change together, and neither
 * painter calls it.
 */
#include "engine/scene/lettering.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/render/ink_tag.h"
#include "engine/render/sample.h"

#include <cmath>

namespace {

constexpr int32_t PITCH = 7; // pixels from letter to letter, of which the last is blank

int32_t letters(std::string_view text) { return static_cast<int32_t>(text::char_count(text)); }

// How much higher than the ends a letter stands.
int32_t lift(const SceneLine& line, int32_t letter, int32_t count) {
    // Runs from -1 at the first letter to 1 at the last, so the ends get no lift. Of five letters
    // the second has -0.5 and gets 0.75 of the rise; a lone letter gets all of it.
    const float place = count > 1 ? 2 * static_cast<float>(letter) / static_cast<float>(count - 1) - 1 : 0;
    return num::round_to_i32(line.rise * (1 - place * place));
}

// Calls put(x, y) with the top left corner of every lit square of the letters.
template <class Put>
void for_each_square(const SceneLine& line, Put put) {
    const int32_t count = letters(line.text);
    size_t position = 0;
    for (int32_t letter = 0; letter < count; ++letter) {
        const uint64_t glyph = scene::caption_glyph(text::next_char(line.text, position));
        const int32_t left = line.x - line.width() / 2 + letter * PITCH * line.scale;
        const int32_t top = line.y - line.height() / 2 - lift(line, letter, count);
        for (int32_t row = 0; row < 8; ++row) {
            for (int32_t column = 0; column < 6; ++column) {
                // A glyph keeps eight bits for each row, the top row in the lowest ones, and bit 5
                // of a row is its leftmost column.
                if (glyph >> (8 * row + 5 - column) & 1) put(left + column * line.scale, top + row * line.scale);
            }
        }
    }
}

} // namespace

int32_t SceneLine::width() const {
    const int32_t count = letters(text);
    // The blank after the last letter isn't counted: three letters at scale 2 give (21 - 1) * 2 =
    // 40.
    return count > 0 ? (PITCH * count - 1) * scale : 0;
}

bool SceneLine::fits() const {
    const int32_t count = letters(text);
    const int32_t left = x - width() / 2;
    if (left < 0 || left + width() > FRAME_WIDTH) return false;
    for (int32_t letter = 0; letter < count; ++letter) {
        const int32_t top = y - height() / 2 - lift(*this, letter, count);
        if (top < 0 || top + height() > FRAME_HEIGHT) return false;
    }
    return true;
}

namespace scene {

void put_line(WorldTarget& target, const SceneLine& line, uint8_t layer, const LayeredPaint& paint) {
    for_each_square(line, [&](int32_t x, int32_t y) {
        put_layered_block(target, x, y, x + line.scale, y + line.scale, layer, paint);
    });
}

void put_line(RenderContext& context, const SceneLine& line, float depth, uint32_t color) {
    const InkScope ink(context, INK_NEVER);
    for_each_square(line, [&](int32_t left, int32_t top) {
        for (int32_t y = top; y < top + line.scale; ++y) {
            for (int32_t x = left; x < left + line.scale; ++x) {
                splat(context, {static_cast<float>(x), static_cast<float>(y), depth},
                      [&] { return color | colour::OPAQUE; });
            }
        }
    });
}

} // namespace scene

// How the screens of a survivor run show a list of cards: in four columns, of which two rows are seen at a time.
#pragma once

#include "engine/cart/roguelike/tables.h"
#include "engine/render/canvas.h"
#include "engine/render/colour.h"
#include "engine/ui/draw.h"

#include <algorithm>
#include <cstdint>

namespace roguelike {

// Calls draw(index, column, row) for every visible place of a list that is not empty.
template <class Draw>
void for_each_visible_card(uint32_t count, uint32_t selected, Draw draw) {
    constexpr uint32_t COLUMNS = 4, ROWS = 2;
    const uint32_t last_row = (count - 1) / COLUMNS;
    const uint32_t first_row = std::min(std::max(selected / COLUMNS, 1U) - 1, std::max(last_row, 1U) - 1);
    const uint32_t first = first_row * COLUMNS;
    for (uint32_t index = first; index < std::min(first + ROWS * COLUMNS, count); ++index) {
        draw(index, static_cast<int32_t>((index - first) % COLUMNS), static_cast<int32_t>((index - first) / COLUMNS));
    }
}

// The camp level of a card as a row of lights, all golden when it is complete.
inline void draw_level_pips(Canvas& canvas, int32_t x, int32_t y, int32_t width, uint32_t level) {
    const uint32_t lit = level >= CARD_LEVEL_LIMIT ? colour::pixel(255, 224, 78) : colour::pixel(98, 222, 255);
    for (uint32_t pip = 0; pip < CARD_LEVEL_LIMIT; ++pip) {
        const bool on = pip < level;
        ui::fill_rect_plain(canvas, x, y, width, 1, on ? colour::pixel(224, 252, 255) : colour::pixel(58, 56, 76));
        ui::fill_rect_plain(canvas, x, y + 1, width, 3, on ? lit : colour::pixel(44, 42, 60));
        x += width + 2;
    }
}

} // namespace roguelike

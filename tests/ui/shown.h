// What a screen shows: for tests that draw one.
#pragma once

#include "engine/ui/buttons.h"
#include "engine/ui/font.h"

#include <algorithm>

// Whether drawing the text once more would change nothing.
inline bool shows(const Canvas& canvas, int x, int y, std::string_view text, uint32_t colour) {
    Canvas again = canvas;
    font::draw_text(again, x, y, text, colour);
    return std::ranges::equal(again, canvas);
}

inline Canvas on_paper(uint32_t paper) {
    ui::start_frame();
    return Canvas(paper);
}

// Of the rows on the screen.
inline size_t selected_row() {
    const std::vector<TapRegion> rows = ui::tap_regions();
    return static_cast<size_t>(std::ranges::find(rows, true, &TapRegion::selected) - rows.begin());
}

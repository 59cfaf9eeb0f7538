#include "app/menus/loading_screen.h"
#include "engine/ui/colours.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(LoadingScreen, FillsItsBar) {
    constexpr int Y = 217;
    struct Case {
        std::optional<float> progress;
        int filled; // columns
    };
    for (const Case& c : {Case{std::nullopt, 0}, Case{0.0F, 0}, Case{0.5F, 59}, Case{1.5F, 118}}) {
        Canvas canvas(0);
        logo::draw_loading_screen(canvas, {}, 0, c.progress);
        const uint32_t* row = &canvas.at(0, Y);
        EXPECT_EQ(std::count(row, row + FRAME_WIDTH, ui::SELECTED_ROW), c.filled);
        EXPECT_EQ(row[120], c.progress ? ui::INK : 0);
        EXPECT_EQ(row[239], c.progress ? ui::INK : 0);
    }
}

#include "engine/portrait/dialogue.h"

#include "engine/ui/colours.h"

#include <gtest/gtest.h>

#include <string>

namespace {

Canvas box(const std::string& text, float t, uint8_t side = 0) {
    Canvas canvas(colour::pixel(90, 120, 90));
    portrait::draw_dialogue(canvas, {.text = text, .name = "Guide", .t = t, .side = side});
    return canvas;
}

// How much of a line of text is there, in pixels from its left end.
int line_width(const Canvas& canvas, int row, int left = 86) {
    int width = 0;
    for (int y = 218 + 12 * row; y < 226 + 12 * row; ++y) {
        for (int x = left; x < left + 246; ++x) {
            if (canvas.at(x, y) == ui::INK) width = std::max(width, x - left + 1);
        }
    }
    return width;
}

} // namespace

TEST(Dialogue, LinesTypeThemselvesOut) {
    const std::string text = "HéHHHHHH";
    struct Case {
        float t;
        int characters;
    };
    for (const Case& c : {Case{-1, 0}, Case{0, 0}, Case{0.03F, 0}, Case{1 / 32.0F, 1}, Case{3 / 32.0F, 3},
                          Case{8 / 32.0F, 8}, Case{60, 8}}) {
        EXPECT_EQ(line_width(box(text, c.t), 0), c.characters == 0 ? 0 : 6 * c.characters - 1) << c.t;
    }
    EXPECT_EQ(line_width(box(text, 60, 1), 0, 20), 47); // the portrait on the right
}

TEST(Dialogue, WordsArePackedByBytesIntoThreeLines) {
    const auto word = [](size_t length) { return std::string(length, 'H'); };
    struct Case {
        std::string text;
        int widths[3];
    };
    const Case cases[] = {
        {"", {0, 0, 0}},
        {" \n" + word(20) + "  \t" + word(20) + " ", {6 * 41 - 1, 0, 0}},
        {word(20) + " " + word(21), {119, 125, 0}},
        {"é" + word(19) + " " + word(20), {119, 119, 0}}, // 42 bytes
        {word(40) + " " + word(40) + " " + word(40) + " " + word(40), {239, 239, 239}},
    };
    for (const Case& c : cases) {
        const Canvas canvas = box(c.text, 60);
        for (int row = 0; row < 3; ++row) EXPECT_NEAR(line_width(canvas, row), c.widths[row], 1) << c.text << row;
    }
}

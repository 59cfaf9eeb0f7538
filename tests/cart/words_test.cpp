#include "engine/cart/stage/marks.h"
#include "engine/render/colour.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

// The first row with this colour.
auto top_of(const Canvas& canvas, uint32_t colour) {
    return (std::ranges::find(canvas, colour) - canvas.begin()) / FRAME_WIDTH;
}

} // namespace

TEST(Words, EachIsWholeOrLeftOut) {
    for (const Vec2 at : {Vec2{180, 140}, {-1e30F, -1e30F}, {1e30F, 1e30F}, {NAN, NAN}}) {
        Canvas canvas;
        cart::Words words(canvas);
        const auto colour = [](int i) { return colour::pixel(255, 240, static_cast<uint8_t>(i)); };
        for (int i = 0; i < 16; ++i) words.write({.text = "TURNIP!", .colour = colour(i)}, at);
        const auto whole = std::ranges::count(canvas, colour(0));
        EXPECT_GT(whole, 50) << at.x;
        EXPECT_EQ(std::ranges::count(canvas, colour(1)), whole) << at.x;
        for (int i = 2; i < 16; ++i) {
            const auto ink = std::ranges::count(canvas, colour(i));
            EXPECT_TRUE(ink == 0 || ink == whole) << i;
        }
    }
}

TEST(Words, ThatRiseSideBySideDontChangePlaces) {
    constexpr uint32_t FIRST = colour::pixel(255, 240, 0), SECOND = colour::pixel(255, 240, 1);
    for (float row = 160; row > 100; row -= 0.4F) {
        Canvas canvas;
        cart::Words words(canvas);
        words.write({.text = "HIT", .colour = FIRST}, {180, row});
        words.write({.text = "HIT", .colour = SECOND}, {190, row - 0.3F});
        EXPECT_NEAR(top_of(canvas, FIRST) - top_of(canvas, SECOND), 10, 1) << row;
    }
}

#include "app/share/logo.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

uint32_t sheet_pixel(uint32_t frame, uint32_t variant, uint32_t x, uint32_t y) {
    return logo::sheet().pixels[(variant * logo::CELL + y) * logo::sheet().width + frame * logo::CELL + x];
}

TEST(Logo, PlaysItsFrames) {
    struct Case {
        float seconds;
        uint32_t variant;
        uint32_t frame;
        uint32_t row;
    };
    for (const Case& c : {Case{0, 0, 0, 0}, Case{1.99F, 1, 23, 1}, Case{2, 2, 0, 2}, Case{-3, 3, 0, 3},
                          Case{std::numeric_limits<float>::quiet_NaN(), 5, 0, 1}}) {
        Canvas canvas(0);
        logo::draw(canvas, 10, 20, c.seconds, logo::CELL, c.variant);
        for (uint32_t y = 0; y < logo::CELL; ++y) {
            for (uint32_t x = 0; x < logo::CELL; ++x) {
                ASSERT_EQ(canvas.at(static_cast<int>(10 + x), static_cast<int>(20 + y)),
                          sheet_pixel(c.frame, c.row, x, y));
            }
        }
    }
}

TEST(Logo, ScalesAndClips) {
    Canvas canvas(0);
    logo::draw(canvas, 0, 0, 0, 24, 0);
    EXPECT_EQ(canvas.at(12, 12), sheet_pixel(0, 0, 33, 33));
    logo::draw(canvas, FRAME_WIDTH - 5, FRAME_HEIGHT - 5, 0, 64, 0);
    logo::draw(canvas, 0, 0, 0, 0, 0);
}

} // namespace

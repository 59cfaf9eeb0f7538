#include "engine/cart/stack/painters.h"
#include "engine/render/colour.h"
#include "engine/render/ramps.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t GREY = 0xFF808080;

// The red of every texel is 8 times its row.
SkinTexture rows_skin() {
    SkinTexture skin;
    for (uint32_t row = 0; row < 32; ++row) {
        skin.palette.push_back(shade_ramp(8 * row));
        skin.texels.insert(skin.texels.end(), 32, static_cast<uint8_t>(row));
    }
    return skin;
}

uint32_t row_at(const StackModel& model, uint32_t x, uint32_t y, uint32_t z) {
    return colour::red(model.color[model.index(x, y, z)]) / 8;
}

} // namespace

TEST(StackFigures, WearASkinOnTheTorsoAlone) {
    StackModel figure = stack_cart::build_figure_model(GREY, 0x102030, 0, 0x203040, 0x304050);
    const size_t sleeve = figure.index(2, 8, 10);
    const size_t back = figure.index(8, 10, 10);
    EXPECT_EQ(figure.color[sleeve], 0xFF666666);
    EXPECT_EQ(figure.color[back], GREY);
    stack_cart::apply_skin(figure, rows_skin(), GREY, true);
    EXPECT_EQ(figure.color[sleeve], 0xFF666666);
    EXPECT_EQ(std::ranges::count(figure.color, GREY), 0);
}

TEST(StackFigures, WrapSkinsFromTopToBottom) {
    StackModel column(3, 3, 13);
    column.fill_box(0, 0, 6, 3, 3, 13, GREY, 0);
    column.finalize();
    stack_cart::apply_skin(column, rows_skin(), GREY, true);
    EXPECT_EQ(row_at(column, 1, 1, 6), 29U);
    EXPECT_EQ(row_at(column, 1, 1, 12), 2U);

    StackModel ball(13, 13, 13);
    ball.fill_ellipsoid(GREY, 0, 6, 6, 6, 6, 6, 6);
    ball.finalize();
    stack_cart::apply_skin(ball, rows_skin(), GREY, false);
    EXPECT_EQ(row_at(ball, 6, 6, 12), 0U);
    EXPECT_EQ(row_at(ball, 6, 6, 0), 31U);
    EXPECT_NEAR(row_at(ball, 12, 6, 6), 15.5, 1);
    EXPECT_GT(row_at(ball, 9, 6, 2), row_at(ball, 11, 6, 4)); // no smear below the middle
}

TEST(StackFigures, StrideWithOppositeArms) {
    StackModel block(12, 5, 18);
    block.current_gloss = 2;
    block.fill_box(0, 2, 0, 12, 3, 18, GREY, 0);
    block.finalize();
    const StackModel stride = stack_cart::make_stride_frame(block);
    const auto row = [&](uint32_t x, uint32_t z) {
        uint32_t y = 0;
        while (y < 5 && !stride.solid[stride.index(x, y, z)]) ++y;
        return y;
    };
    EXPECT_EQ(row(5, 5), 1U); // legs
    EXPECT_EQ(row(6, 5), 3U);
    EXPECT_EQ(row(3, 6), 3U); // arms
    EXPECT_EQ(row(8, 12), 1U);
    EXPECT_EQ(row(4, 6), 2U);
    EXPECT_EQ(row(3, 13), 2U);
    EXPECT_EQ(std::ranges::count(stride.gloss, 0), std::ssize(stride.gloss));

    StackModel flat(4, 4, 2);
    flat.fill_box(0, 0, 0, 4, 4, 2, GREY, 0);
    flat.finalize();
    EXPECT_EQ(stack_cart::make_stride_frame(flat).solid, flat.solid);
}

#include "engine/cart/houses/chhatri.h"

#include "engine/render/colour.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace cart_render;

namespace {

float top_of_chhatri(float height) {
    RenderContext context(0, 0, 0);
    const Chhatri chhatri = {.base = 1, .height = height, .colour = colour::rgb(200, 150, 110),
                             .dome_colour = colour::rgb(214, 196, 170)};
    draw_chhatri_base(context, chhatri);
    draw_chhatri_dome(context, chhatri);
    return std::ranges::max(drawn_pixels(context), {}, [](const DrawnPixel& pixel) { return pixel.world.z; }).world.z;
}

} // namespace

TEST(Chhatri, GrowsWithItsPropWithinLimits) {
    constexpr float WHOLE = 0.4F + 1.45F + 0.12F + 0.24F + 1.12F - 0.04F + 0.42F;
    EXPECT_NEAR(top_of_chhatri(1), 1 + WHOLE, 0.15F);
    EXPECT_NEAR(top_of_chhatri(0.1F), 1 + 0.65F * WHOLE, 0.15F);
    EXPECT_NEAR(top_of_chhatri(7), 1 + 1.5F * WHOLE, 0.15F);
}

#include "engine/kit/shapes.h"

#include "engine/render/colour.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>

TEST(Roofs, HaveTheirShapes) {
    struct Case {
        RoofShape shape;
        float u, v;
        std::optional<float> height;
        bool swap = false;
    };
    const Case cases[] = {
        {RoofShape::flat, 1, -1, 0.0F},         {RoofShape::gable, 0.9F, 0, 2.0F}, // the ridge runs along x
        {RoofShape::gable, 0, -0.5F, 1.0F},     {RoofShape::gable, 0.5F, 0, 1.0F, true},
        {RoofShape::hip, 0.5F, 0.25F, 1.0F},    {RoofShape::vault, 1, 0.6F, 1.6F},
        {RoofShape::vault, 0.6F, 1, 1.6F, true}, {RoofShape::dome, 0.6F, 0, 1.6F},
        {RoofShape::cone, 0, 0.75F, 0.5F},      {RoofShape::dome, 0.8F, 0.8F, {}},
        {RoofShape::cone, -0.8F, 0.8F, {}},     {RoofShape::flat, 1.01F, 0, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << static_cast<int>(c.shape) << " at " << c.u << ", " << c.v);
        const std::optional<float> height = kit::roof_height({2, c.shape, c.swap}, c.u, c.v);
        ASSERT_EQ(height.has_value(), c.height.has_value());
        EXPECT_FLOAT_EQ(height.value_or(0), c.height.value_or(0));
    }
}

namespace {

std::unique_ptr<RenderContext> paint_dome(float x0, float x1, float height) {
    auto context = std::make_unique<RenderContext>(0.0F, 0.0F, 0.0F);
    const RoofSpec roof = {height, RoofShape::cone};
    kit::draw_dome(*context, MaterialKind::tile, colour::rgb(160, 92, 72), x0, -2, x1, 2, 0,
                   [&](float u, float v) { return kit::roof_height(roof, u, v); });
    return context;
}

} // namespace

TEST(Domes, CloseTheGapsOfSlopes) {
    for (const float height : {1.8F, 3.0F}) {
        const auto context = paint_dome(-2, 2, height);
        const auto painted = [&](int x, int y) { return context->frame_depth.at(x, y) > EMPTY_BELOW; };
        const int tip = 140 - static_cast<int>(height * 8.66F + 0.5F); // pixels to the unit of height
        EXPECT_TRUE(painted(180, tip));
        for (int x = 172; x <= 188; ++x) {
            int top = 0;
            while (top < 140 && !painted(x, top)) ++top;
            ASSERT_GE(top, tip - 2);
            for (int y = top; y < 140; ++y) ASSERT_TRUE(painted(x, y)) << height << ": " << x << ", " << y;
        }
    }
}

TEST(Domes, DrawNothingOverAReversedRectangle) {
    const auto context = paint_dome(2, -2, 3);
    EXPECT_TRUE(std::ranges::all_of(context->frame_depth, [](float depth) { return depth < EMPTY_BELOW; }));
}

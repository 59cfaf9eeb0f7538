#include "engine/cart/view/field_props.h"

#include "engine/render/colour.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t WOOD = colour::rgb(126, 92, 62);
constexpr uint32_t BLACK = colour::pixel(0, 0, 0);

struct Picture : RenderContext {
    Picture() : RenderContext(0, 1.05F, -0.32F) {}

    bool shows_something_at(float x, float y, float z) const {
        const Projected at = project(x, y, z);
        return frame_depth.at(static_cast<int>(at.x), static_cast<int>(at.y)) > EMPTY_BELOW;
    }
    size_t count(uint32_t pixel) const { return static_cast<size_t>(std::ranges::count(frame_colour, pixel)); }
};

Ramp plain_ramp(uint32_t pixel) { return {pixel, pixel, pixel, pixel, pixel}; }

} // namespace

TEST(WheatField, GrowsWhereAStalkHasRoom) {
    const auto stalks = [](float width, float depth) {
        Picture picture;
        const Ramp ramp = plain_ramp(BLACK);
        cart_render::draw_wheat_field(picture, {0, 0, width, depth, 0, 7}, 0.25F, ramp, ramp, ramp);
        EXPECT_TRUE(picture.shows_something_at(width / 2, depth / 2, 0.16F));
        return picture.count(BLACK);
    };
    EXPECT_EQ(stalks(0.2F, 3), 0U);
    EXPECT_EQ(stalks(3, 0.2F), 0U);
    EXPECT_GT(stalks(0.3F, 0.3F), 0U);
    EXPECT_GT(stalks(3, 3), 100U);
}

TEST(WheatFence, HasRailsOnLongSidesOnly) {
    for (const float size : {1.5F, 4.0F}) {
        Picture picture;
        cart_render::draw_wheat_fence(picture, {0, 0, size, size, 0, 7}, WOOD, size, size);
        EXPECT_TRUE(picture.shows_something_at(0, size, 0.3F));
        EXPECT_TRUE(picture.shows_something_at(size, size, 0.3F));
        EXPECT_EQ(picture.shows_something_at(size / 2, size, 0.53F), size > 1.5F);
        EXPECT_EQ(picture.shows_something_at(size, size / 2, 0.53F), size > 1.5F);
    }
}

TEST(PowerCables, SagWithTheSpanBetweenTwoLimits) {
    struct Case {
        float span, sag;
    };
    for (const auto& [span, sag] : {Case{0, 0.22F}, {2, 0.22F}, {10, 0.45F}, {24, 0.65F}}) {
        SCOPED_TRACE(span);
        Picture picture;
        picture.zoom = 14;
        const Vec3 pole_a = {-span / 2, 0, 5}, pole_b = {span / 2, 0, 5};
        cart_render::draw_power_cable(picture, pole_a, {0, 1}, pole_b, std::max(span, 0.1F), BLACK);
        for (const float side : {-0.36F, 0.36F}) {
            EXPECT_TRUE(picture.shows_something_at(0, side, 4.92F - sag));
            EXPECT_FALSE(picture.shows_something_at(0, side, 4.92F - sag - 0.2F));
        }
    }
}

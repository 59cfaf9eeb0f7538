#include "engine/kit/prefab.h"

#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <memory>

namespace {

struct Extent {
    int left = FRAME_WIDTH;
    int right = -1;
    int top = FRAME_HEIGHT;
    int pixels = 0;
    int shadowed = 0;
};

class Prefabs : public testing::Test {
protected:
    Extent draw(PropKind kind, uint32_t seed = 1, float size = 1, std::optional<RGB> colour = {}) {
        context->clear();
        kit::draw_prefab(*context, kind, {}, size, colour, seed);
        Extent extent;
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                extent.shadowed += context->shadow_mask.at(x, y) != 0;
                if (context->frame_depth.at(x, y) < EMPTY_BELOW) continue;
                extent.left = std::min(extent.left, x);
                extent.right = std::max(extent.right, x);
                extent.top = std::min(extent.top, y);
                ++extent.pixels;
            }
        }
        return extent;
    }

    std::unique_ptr<RenderContext> context = std::make_unique<RenderContext>(0.0F, 0.0F, 0.0F);
};

constexpr bool lies_flat(PropKind kind) {
    return (kind >= PropKind::pebbles && kind <= PropKind::rope) || kind == PropKind::rug;
}

} // namespace

TEST_F(Prefabs, AllKindsStandInTheirPlaceAndCastTheirShadow) {
    for (int i = 0; i < KIT_KINDS; ++i) {
        SCOPED_TRACE(i);
        const auto kind = static_cast<PropKind>(i);
        const Extent extent = draw(kind);
        EXPECT_GT(extent.pixels, 4);
        EXPECT_GT(extent.left, 180 - 25);
        EXPECT_LT(extent.right, 180 + 25);
        EXPECT_EQ(extent.shadowed == 0, lies_flat(kind));
    }
    EXPECT_EQ(draw(PropKind::tree).pixels, 0);
}

TEST_F(Prefabs, KeepWhatHasAFixedSizeAtSizeZero) {
    EXPECT_GT(draw(PropKind::street_lamp, 1, 0).shadowed, 0);
    EXPECT_GT(draw(PropKind::mushrooms, 1, 0).pixels, 4);
    EXPECT_EQ(draw(PropKind::barrel, 1, 0).shadowed, 0);
}

TEST_F(Prefabs, SurviveAnySize) {
    for (const float size : {0.0F, -3.0F, std::numeric_limits<float>::quiet_NaN()}) {
        for (int i = 0; i < KIT_KINDS; ++i) draw(static_cast<PropKind>(i), 0xFFFFFFFF, size);
    }
}

TEST_F(Prefabs, CratesAreOneToThree) {
    const Extent one = draw(PropKind::crates, 1);
    const Extent two = draw(PropKind::crates, 12);
    const Extent three = draw(PropKind::crates, 23);
    EXPECT_GT(two.right, one.right);
    EXPECT_EQ(two.top, one.top);
    EXPECT_LT(three.top, two.top);
    EXPECT_EQ(draw(PropKind::crates, 1614842880).top, three.top); // its hash is exactly 1
}

TEST_F(Prefabs, WellsAndBucketsHoldWater) {
    const std::pair<PropKind, uint32_t> cases[] = {
        {PropKind::well, shade_ramp(colour::rgb(56, 86, 106))[1]},
        {PropKind::bucket, shade_ramp(colour::rgb(70, 112, 136))[2]},
    };
    for (const auto& [kind, water] : cases) {
        for (const float zoom : {10.0F, 24.0F, 48.0F}) {
            context->zoom = zoom;
            draw(kind);
            const float radius = (kind == PropKind::well ? 0.46F : 0.17F) * zoom;
            EXPECT_GT(std::ranges::count(context->frame_colour, water), 0.7F * 3.14F * radius * radius / 2) << zoom;
        }
    }
}

TEST_F(Prefabs, WearTheGivenColour) {
    const auto brightest = [&] {
        uint32_t red = 0;
        for (size_t i = 0; i < FRAME_PIXELS; ++i) {
            if (context->frame_depth[i] > EMPTY_BELOW) red = std::max(red, colour::red(context->frame_colour[i]));
        }
        return red;
    };
    draw(PropKind::bench, 1, 1, RGB{0, 0, 0});
    EXPECT_LT(brightest(), 64U);
    draw(PropKind::small_flowers, 1, 1, RGB{0, 0, 0});
    EXPECT_LT(brightest(), 128U); // the stems
    draw(PropKind::cart, 1, 1, RGB{0, 0, 0});
    EXPECT_GT(brightest(), 160U); // the sack on it keeps its own
}

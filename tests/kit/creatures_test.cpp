#include "engine/kit/creatures.h"

#include "engine/kit/tabby.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <memory>

namespace {

constexpr uint32_t FUR = colour::rgb(150, 120, 90);
constexpr TabbyPalette GINGER = {{236, 142, 56}, {176, 82, 30}, {252, 244, 228}};

std::unique_ptr<RenderContext> paint(CreatureKind kind, const kit::CreatureStance& stance) {
    auto context = std::make_unique<RenderContext>(0.0F, 1.0F, 0.0F);
    kit::draw_creature(*context, kind, FUR, stance);
    return context;
}

bool same_picture(const RenderContext& a, const RenderContext& b) {
    return a.frame_colour == b.frame_colour && a.shadow_mask == b.shadow_mask;
}

void expect_near(Vec3 a, Vec3 b) {
    EXPECT_NEAR(a.x, b.x, 1e-5F);
    EXPECT_NEAR(a.y, b.y, 1e-5F);
    EXPECT_NEAR(a.z, b.z, 1e-5F);
}

} // namespace

TEST(Creatures, GiveEveryLimbAShadow) {
    struct Case {
        CreatureKind kind;
        size_t standing, moving;
    };
    using enum CreatureKind;
    for (const Case& c : {Case{dog, 10, 10}, {cat, 7, 8}, {boar, 12, 12}, {crab, 19, 19}, {beetle, 16, 16},
                          {bird, 4, 4}, {bat, 4, 4}, {snake, 8, 8}, {ghost, 2, 2}}) {
        SCOPED_TRACE(static_cast<int>(c.kind));
        EXPECT_EQ(paint(c.kind, {})->capsule_shadows.size(), c.standing);
        EXPECT_EQ(paint(c.kind, {.moving = true})->capsule_shadows.size(), c.moving);
    }
}

TEST(Creatures, TurnGrowAndTrot) {
    const kit::CreatureStance still = {{3, 4, 1}, math::PI / 2, 2, 0.1F};
    const auto standing = paint(CreatureKind::dog, still);
    const std::vector<CapsuleShadow>& limbs = standing->capsule_shadows;
    expect_near(limbs[0].start, {3 - 0.32F, 4 + 0.84F, 1.72F});
    expect_near(limbs[0].end, {3 - 0.32F, 4 + 0.84F, 1.1F});
    expect_near(limbs[9].end, {3 - 0.28F * std::sin(0.9F), 4 - 1.52F, 2.76F}); // the tail wags all the same

    const float step = std::sin(1.1F);
    kit::CreatureStance walk = still;
    walk.moving = true;
    const auto walking = paint(CreatureKind::dog, walk);
    const std::vector<CapsuleShadow>& steps = walking->capsule_shadows;
    expect_near(steps[0].end - limbs[0].end, {0, 0.32F * step, 0.16F * step});
    expect_near(steps[1].end - limbs[1].end, {0, -0.32F * step, 0});
    expect_near(steps[3].end - limbs[3].end, {0, 0.32F * step, 0.16F * step});
    expect_near(steps[4].end - limbs[4].end, {0, 0, 0.06F * step}); // the body bobs, the tail doesn't
    expect_near(steps[9].end, limbs[9].end);
}

TEST(Creatures, HoverAndCrawlWithoutWalking) {
    using enum CreatureKind;
    for (const CreatureKind kind : {bird, bat, snake, ghost}) {
        SCOPED_TRACE(static_cast<int>(kind));
        const auto still = paint(kind, {.phase = 0.3F});
        EXPECT_TRUE(same_picture(*still, *paint(kind, {.phase = 0.3F, .moving = true})));
        EXPECT_FALSE(same_picture(*still, *paint(kind, {.phase = 0.5F})));
    }
}

TEST(Creatures, TheGroundDoesNotShowThroughAGhost) {
    for (const float size : {1.0F, 1.5F, 3.0F, 8.0F}) {
        const auto context = paint(CreatureKind::ghost, {.size = size});
        const Projected breast = context->project(0, 0, 0.85F * size); // between its hem and its dome
        const int column = num::to_i32(breast.x), row = num::to_i32(breast.y);
        const auto is_drawn = [&](int x, int y) { return context->frame_depth.at(x, y) >= EMPTY_BELOW; };
        int sides = 0, crowns = 0;
        for (int x = 1; x < FRAME_WIDTH; ++x) sides += is_drawn(x, row) != is_drawn(x - 1, row) ? 1 : 0;
        for (int y = 1; y <= row; ++y) crowns += is_drawn(column, y) != is_drawn(column, y - 1) ? 1 : 0;
        EXPECT_EQ(sides, 2) << size;
        EXPECT_EQ(crowns, 1) << size;
    }
}

TEST(Creatures, ASmallBirdKeepsTheInkTagAndIsCharged) {
    RenderContext context(0, 0, 0);
    context.ink_tag = 0x80112233;
    SampleCount samples;
    kit::draw_small_bird(context, samples, FUR, {}, 0);
    EXPECT_EQ(context.ink_tag, 0x80112233U);
    EXPECT_EQ(samples.charged, 40U);
    EXPECT_EQ(std::ranges::count(context.frame_tags, 0x80112233U), 0);
    EXPECT_GT(std::ranges::count(context.frame_tags, INK_NEVER), 0);
}

TEST(Creatures, ASmallBirdIsLevelAndFlaps) {
    const auto size_at = [](float phase) { // across and down
        RenderContext context(0, 0, 0);
        context.zoom = 24;
        SampleCount samples;
        kit::draw_small_bird(context, samples, FUR, {}, phase);
        int left = FRAME_WIDTH, right = 0, top = FRAME_HEIGHT, bottom = 0;
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                if (context.frame_depth.at(x, y) < EMPTY_BELOW) continue;
                left = std::min(left, x), right = std::max(right, x);
                top = std::min(top, y), bottom = std::max(bottom, y);
            }
        }
        return std::pair(right - left, bottom - top);
    };
    const auto [across, down] = size_at(0);
    EXPECT_GT(across, 3 * down);
    EXPECT_GT(size_at(0.25F).second, 2 * down);
}

TEST(Tabby, ChargesItsSize) {
    RenderContext context(0, 0, 0);
    struct Case {
        float size;
        uint64_t before, after;
    };
    constexpr uint64_t MOST = std::numeric_limits<uint64_t>::max();
    for (const Case& c : {Case{1, 0, 336}, {0, 7, 8}, {1, MOST - 5, MOST}, {1e12F, 5, MOST}}) {
        SampleCount samples{.charged = c.before};
        kit::draw_tabby(context, samples, GINGER, {}, {.size = c.size});
        EXPECT_EQ(samples.charged, c.after) << c.size;
        EXPECT_EQ(context.ink_tag, INK_FROM_PIXEL);
    }
}

TEST(Tabby, WearsItsHatOnTheHead) {
    const auto paint_in = [](const std::optional<TabbyHat>& hat, float turn) {
        auto context = std::make_unique<RenderContext>(0.0F, 0.0F, 0.0F);
        SampleCount samples;
        // Looks away from the camera: the head is the highest thing in the picture.
        kit::draw_tabby(*context, samples, GINGER, hat, {.facing = -0.75F * math::PI, .turn = turn});
        return context;
    };
    const auto top = [](const RenderContext& context) {
        const auto first = std::ranges::find_if(context.frame_depth, [](float depth) { return depth > EMPTY_BELOW; });
        return (first - context.frame_depth.begin()) / FRAME_WIDTH;
    };
    const TabbyHat hat = {{86, 62, 128}, {226, 184, 84}};
    EXPECT_LE(top(*paint_in(hat, 0)) + 2, top(*paint_in({}, 0)));
    EXPECT_FALSE(same_picture(*paint_in({}, 0), *paint_in({}, 0.5F)));
}

// Scripts supply the numbers.
TEST(Creatures, SurviveWildNumbers) {
    RenderContext context(0, 1, 1);
    SampleCount samples;
    for (const float wild : {std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity(), -2.0F,
                             1e20F}) {
        for (uint8_t kind = 0; kind <= 9; ++kind) {
            kit::draw_creature(context, static_cast<CreatureKind>(kind), FUR, {{}, wild, 1, wild, true});
            kit::draw_creature(context, static_cast<CreatureKind>(kind), FUR, {{wild, 0, 0}, 0, wild});
        }
        kit::draw_small_bird(context, samples, FUR, {0, 0, wild}, wild);
        kit::draw_tabby(context, samples, GINGER, TabbyHat{}, {{}, wild, wild, wild, wild, wild, wild});
    }
}

#include "engine/portrait/portrait.h"

#include "engine/render/ramps.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>

namespace {

constexpr uint32_t INK = colour::pixel(28, 27, 25), MOUTH = colour::pixel(68, 28, 34);
constexpr uint32_t TEETH = colour::pixel(248, 246, 240), SCLERA = colour::pixel(250, 248, 242);

DialogueView speaker(PortraitStyle style, PortraitExpression expression, float t = 0, uint8_t side = 0) {
    return {.t = t, .side = side, .style = style, .expression = expression,
            .shirt = {48, 142, 62}, .trim = {64, 164, 74}, .hair = {218, 168, 64}, .skin = {238, 192, 156}};
}

std::unique_ptr<PortraitPlanes> portrait_of(const DialogueView& view, bool speaking = false) {
    auto planes = std::make_unique<PortraitPlanes>();
    portrait::render_portrait(*planes, view, speaking);
    return planes;
}

auto count(const PortraitPlanes& planes, uint32_t pixel) { return std::ranges::count(planes.colour, pixel); }

template <class Call>
void for_each_kind(Call call) {
    for (int style = 0; style < 7; ++style) {
        for (int expression = 0; expression < 7; ++expression) {
            SCOPED_TRACE(10 * style + expression);
            call(static_cast<PortraitStyle>(style), static_cast<PortraitExpression>(expression));
        }
    }
}

} // namespace

TEST(Portrait, BothPlanesAgreeOnWhatIsDrawn) {
    for_each_kind([](PortraitStyle style, PortraitExpression expression) {
        const auto planes = portrait_of(speaker(style, expression, 0.3F), true);
        for (size_t i = 0; i < PortraitPlanes::PIXELS; ++i) {
            ASSERT_EQ(planes->depth[i] > EMPTY_BELOW, planes->colour[i] >> 24 == 255);
        }
        EXPECT_EQ(planes->colour[0], 0U);
    });
}

TEST(Portrait, OnlyHelmetsHideTheMouth) {
    for_each_kind([](PortraitStyle style, PortraitExpression expression) {
        EXPECT_EQ(count(*portrait_of(speaker(style, expression)), MOUTH) == 0, style == PortraitStyle::knight);
    });
}

TEST(Portrait, EyesBlinkInEveryExpression) {
    for_each_kind([](PortraitStyle style, PortraitExpression expression) {
        const bool smiling = expression == PortraitExpression::happy;
        EXPECT_EQ(count(*portrait_of(speaker(style, expression, 2.2F)), SCLERA) > 0, !smiling);
        EXPECT_EQ(count(*portrait_of(speaker(style, expression, 2.3F)), SCLERA), 0);
    });
}

TEST(Portrait, TheMouthMovesWithTheWords) {
    const auto teeth = [](float t, bool speaking) {
        return count(*portrait_of(speaker(PortraitStyle::hero, PortraitExpression::determined, t), speaking), TEETH);
    };
    EXPECT_EQ(teeth(0, true), 0);
    EXPECT_EQ(teeth(0.05F, true), 2);   // o
    EXPECT_EQ(teeth(0.0873F, true), 5); // wide
    EXPECT_EQ(teeth(0.0873F, false), 0);
}

TEST(Portrait, EyesLookWhereTheCharacterFaces) {
    const auto at = [](uint8_t side, int x, int y) {
        return portrait_of(speaker(PortraitStyle::hero, PortraitExpression::neutral, 0, side))
            ->colour[PortraitPlanes::index(x, y)];
    };
    constexpr int EYE_ROW = 34; // 33.5, rounded away from zero
    constexpr uint32_t IRIS = colour::pixel(56, 128, 204), LIGHT = 0xFFFFFFFF;
    // Left eyes stand at 29 and 26; the light stays on the left.
    const uint32_t right[] = {SCLERA, SCLERA, LIGHT, INK, IRIS}, left[] = {LIGHT, INK, IRIS, SCLERA, SCLERA};
    for (int i = 0; i < 5; ++i) {
        EXPECT_EQ(at(0, 27 + i, EYE_ROW), right[i]);
        EXPECT_EQ(at(1, 24 + i, EYE_ROW), left[i]);
    }
}

TEST(PortraitBlob, TheFirstOfEqualsStaysAndSmallOnesAreRound) {
    const auto planes = std::make_unique<PortraitPlanes>();
    planes->depth.fill(EMPTY_DEPTH);
    portrait::draw_blob(*planes, colour::rgb(200, 0, 0), false, {20, 20, 0, 6, 6, 6});
    const auto first = planes->colour;
    portrait::draw_blob(*planes, colour::rgb(0, 0, 200), false, {20, 20, 0, 6, 6, 6});
    EXPECT_EQ(planes->colour, first);

    planes->depth.fill(EMPTY_DEPTH);
    portrait::draw_blob(*planes, colour::rgb(0, 200, 0), false, {40.5F, 40.5F, 0, 0.1F, 0.1F, 1});
    EXPECT_EQ(std::ranges::count_if(planes->depth, [](float depth) { return depth > EMPTY_BELOW; }), 1);
    // Over the edges nothing happens.
    portrait::draw_blob(*planes, colour::rgb(0, 200, 0), true, {-3, 80, 0, 20, 20, 1});
    portrait::draw_blob(*planes, colour::rgb(0, 200, 0), true, {500, -200, 0, 20, 20, 1});
}

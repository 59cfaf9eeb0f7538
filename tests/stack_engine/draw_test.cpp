/*
 * Draws sprites, lights, particles, effects and weather on a canvas of one colour, then counts or
 * reads the pixels that changed. Positions in the world go through CAMERA, which puts the world's
 * origin at (100, 100) and lifts a point by its height. Sprites, glows and headlights take canvas
 * positions directly. Most expected colours follow from fixed-point sums over 256, rounded down,
 * so a change in rounding shows up here. Some cases check nothing but that extreme input is
 * survived.
 */
#include "engine/stack_engine/bake.h"
#include "engine/stack_engine/draw.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

namespace {

constexpr uint32_t WHITE = 0xFFFFFFFF;
constexpr uint32_t BLACK = 0xFF000000;
constexpr uint32_t RED = 0xFF0000FF;
constexpr StackCamera CAMERA{.squash = 0.5F, .screen_x = 100, .screen_y = 100};

// Holds for a canvas that was filled with this colour before; a pixel drawn in the same colour
// does not count. The cast keeps the subtraction signed, as std::count is.
long changed(const Canvas& canvas, uint32_t from) {
    return static_cast<long>(FRAME_PIXELS) - std::count(canvas.begin(), canvas.end(), from);
}

// Opaque, 4 wide, with its anchor in the middle of its lowest row.
BakedSprite pillar(uint32_t height) {
    // Drawn at (x, y), it covers columns x - 2 to x + 1 and rows y - height to y - 1, so the row
    // of the anchor itself stays free.
    return BakedSprite::from_pixels(4, height, 2, static_cast<int32_t>(height), std::vector<uint32_t>(4 * height, RED));
}

} // namespace

TEST(BakedSprite, IsCutToTheFrame) {
    const BakedSprite sprite = pillar(6);
    struct Case {
        int32_t x, y;
        long pixels;
    };
    constexpr int32_t MOST = std::numeric_limits<int32_t>::max();
    // At x = 0 two of the four columns are left, 2 * 6 = 12 pixels; at y = 3 three of the six rows
    // are, 4 * 3 = 12. The last two cases are for the arithmetic: -MOST - 2 does not fit in
    // int32_t, and a wrapped position could land inside the frame.
    for (const Case c : {Case{50, 50, 24}, {0, 50, 12}, {359, 279, 18}, {-2, 50, 0}, {50, 0, 0}, {50, 3, 12},
                         {MOST, MOST, 0}, {-MOST, -MOST, 0}}) {
        Canvas canvas(BLACK);
        sprite.draw(canvas, c.x, c.y, 256);
        EXPECT_EQ(changed(canvas, BLACK), c.pixels) << c.x << ' ' << c.y;
    }
    Canvas canvas(BLACK);
    BakedSprite{}.draw(canvas, 5, 5, 256);
    EXPECT_EQ(changed(canvas, BLACK), 0);
}

TEST(BakedSprite, DarkensUnderItsShadow) {
    const BakedSprite shadow = BakedSprite::from_pixels(2, 1, 0, 0, std::vector<uint32_t>{0, CAST_SHADOW_PIXEL});
    Canvas canvas(WHITE);
    shadow.draw(canvas, 10, 10, 160);
    EXPECT_EQ(canvas.at(10, 10), WHITE);
    // 255 * 160 / 256 is 159, or 0x9F. The blank pixel beside it leaves the canvas as it was.
    EXPECT_EQ(canvas.at(11, 10), 0xFF9F9F9Fu);
}

TEST(BakedSprite, IsReflectedBelow) {
    Canvas canvas(BLACK);
    pillar(1).draw_reflection(canvas, 100, 0, 100, 256);
    EXPECT_EQ(changed(canvas, BLACK), 0);
    pillar(40).draw_reflection(canvas, 100, 0, 100, 256);
    EXPECT_EQ(canvas.at(100, 100), BLACK);
    EXPECT_EQ(canvas.at(100, 101), RED);
    // The reflection starts one row below y and fades over 24 rows, from full strength at row 101
    // down to 256 / 24 = 10 parts of 256 at row 124.
    EXPECT_EQ(changed(canvas, BLACK), 24 * 4);
    EXPECT_EQ(canvas.at(100, 124), 0xFF000000u + 255 * (256 / 24) / 256);

    // Rows fainter than 8/256 are left out.
    Canvas faint(BLACK);
    pillar(40).draw_reflection(faint, 100, 0, 100, 16);
    // At strength 16 the thirteenth row still has 16 * 12 / 24 = 8 and is drawn; the next would
    // have 7.
    EXPECT_EQ(changed(faint, BLACK), 13 * 4);
    pillar(40).draw_reflection(faint, std::numeric_limits<int32_t>::min(), 0, std::numeric_limits<int32_t>::max(), 256);
}

TEST(StackLights, OnlyBrighten) {
    Canvas canvas(BLACK);
    // Too weak a light, a radius of 0 and a beam without direction each leave the canvas
    // untouched.
    stack_engine::add_glow_ellipse(canvas, 50, 50, 0.02F, 9, 9, WHITE);
    stack_engine::add_glow_ellipse(canvas, 50, 50, 1, 0, 9, WHITE);
    stack_engine::draw_headlight(canvas, 50, 50, 0, 0, 1);
    stack_engine::draw_headlight(canvas, 50, 50, 1, 0, 0.02F);
    EXPECT_EQ(changed(canvas, BLACK), 0);

    stack_engine::add_glow_ellipse(canvas, 50, 50, 1, 10, 5, 0x0080FF);
    EXPECT_EQ(canvas.at(50, 50), 0xFF0080FFu);
    // The squared distance is 1/4 here, and (1 - 1/4) squared is 9/16: 128 becomes 72, or 0x48,
    // and 255 becomes 143, or 0x8F.
    EXPECT_EQ(canvas.at(55, 50), 0xFF00488Fu); // 9/16 of it halfway out
    EXPECT_EQ(canvas.at(60, 50), BLACK);
    EXPECT_EQ(canvas.at(50, 55), BLACK);

    canvas.fill(BLACK);
    // The direction is 9 long, yet the beam keeps its normal reach: only where it points matters.
    stack_engine::draw_headlight(canvas, 100, 100, 9, 0, 1);
    EXPECT_EQ(canvas.at(101, 100), BLACK);
    EXPECT_EQ(canvas.at(134, 100), 0xFF58787Fu); // half of it halfway along
    EXPECT_EQ(canvas.at(99, 100), BLACK);
    // The sums have to stop at 255, since a channel that wrapped would turn white darker.
    canvas.fill(WHITE);
    stack_engine::draw_headlight(canvas, 100, 100, 9, 0, 1);
    EXPECT_EQ(changed(canvas, WHITE), 0);
}

TEST(StackParticle, ShrinksWithItsLife) {
    StackParticle particle{.height = 10, .life = 1, .life_max = 1, .size = 5, .colour = RED};
    Canvas canvas(BLACK);
    stack_engine::draw_particle(particle, canvas, CAMERA);
    // The size counts from the centre, so the side is 2 * 5 + 1. The height of 10 puts the centre
    // at (100, 90) and the top right corner at (105, 85).
    EXPECT_EQ(changed(canvas, BLACK), 11 * 11);
    EXPECT_EQ(canvas.at(105, 85), RED);

    canvas.fill(BLACK);
    particle.life = 0; // 0.45 * 5 rounds to 2
    particle.outlined = true;
    stack_engine::draw_particle(particle, canvas, CAMERA);
    EXPECT_EQ(std::count(canvas.begin(), canvas.end(), RED), 9);
    // The outline lies inside the square: of 5 * 5 pixels the outer ring takes 16, which leaves 3
    // * 3 in the particle's colour.
    EXPECT_EQ(std::count(canvas.begin(), canvas.end(), 0xFF1C1214), 16);
}

TEST(StackEffect, HasAShapeForEachKind) {
    // Each call starts from a fresh black canvas, so the shapes do not pile up.
    const auto draw = [](StackEffect effect) {
        Canvas canvas(BLACK);
        stack_engine::draw_effect(effect, canvas, CAMERA);
        return canvas;
    };
    StackEffect effect{.life = 1, .life_max = 1, .size = 10, .colour = 0xFF0000C8};
    const Canvas puff = draw(effect);
    EXPECT_EQ(puff.at(100, 100), 0xFF161AE2u); // lit: 26, 26 and 22 more
    EXPECT_EQ(puff.at(100, 105), 0xFF00009Au); // below it 198/256
    effect.kind = 4;
    EXPECT_EQ(draw(effect).at(100, 100), 0xFFB2F6FFu);

    effect.kind = 2;
    const Canvas sparkle = draw(effect); // arms of 12, at 1.15 times the size
    EXPECT_EQ(sparkle.at(100, 100), 0xFFF4FFFFu);
    EXPECT_EQ(sparkle.at(106, 100), 0xFF2D41FFu);
    EXPECT_EQ(sparkle.at(107, 100), 0xFF0000C8u);
    EXPECT_EQ(sparkle.at(112, 101), 0xFF201416u);
    EXPECT_EQ(sparkle.at(113, 100), BLACK);
    EXPECT_EQ(sparkle.at(108, 108), BLACK);
    effect.kind = 5;
    // Kind 5 has colour on the diagonal, where kind 2 is black.
    EXPECT_EQ(draw(effect).at(108, 108), 0xFF0000C8u);

    effect.kind = 3;
    EXPECT_NE(draw(effect).at(105, 100), BLACK); // 0.45 times the size, rounded
    EXPECT_NE(draw(effect).at(100, 103), BLACK);
    effect.life = 0;
    EXPECT_EQ(changed(draw(effect), BLACK), 0);
}

// Nothing is compared: the test passes if each call returns. Zeros and infinities also make life /
// life_max a NaN, and turning such a float into an integer is undefined behaviour in C++.
TEST(StackEffect, TakesWildNumbers) {
    constexpr float WILD[] = {0, -1, 1e30F, INFINITY, NAN};
    Canvas canvas;
    for (uint8_t kind = 0; kind < 6; ++kind) {
        for (const float a : WILD) {
            for (const float b : WILD) {
                stack_engine::draw_effect({.x = a, .life = b, .life_max = a, .size = b, .kind = kind}, canvas, CAMERA);
                stack_engine::draw_effect({.life = a, .life_max = b, .size = b, .kind = kind}, canvas, CAMERA);
                // A side of 2 * INT32_MAX + 1 would overflow int32_t.
                stack_engine::draw_particle({.x = a, .life = b, .life_max = a, .size = INT32_MAX}, canvas, CAMERA);
                stack_engine::draw_headlight(canvas, a, b, b, a, 1);
                stack_engine::draw_weather(canvas, TimeOfDay{kind}, a);
            }
        }
    }
}

TEST(StackWeather, DrawsRainOrPetals) {
    const auto draw = [](uint8_t kind, float time) {
        Canvas canvas(BLACK);
        stack_engine::draw_weather(canvas, TimeOfDay{kind}, time);
        return canvas;
    };
    EXPECT_EQ(changed(draw(2, 1), BLACK), 0);
    // A value past the known ones draws the same as 1. The equality also needs the weather to
    // depend on its arguments alone, not on a running random state.
    EXPECT_EQ(draw(7, 1), draw(1, 1));
    EXPECT_NE(draw(0, 1), draw(0, 1.1F));
    // The second streak falls from (73, 47).
    EXPECT_EQ(draw(0, 0).at(73 - 22, 47 - 6), 0xFF6A523Fu);
    EXPECT_EQ(draw(1, 0).at(0, 0), 0xFFCEB8FFu);
}

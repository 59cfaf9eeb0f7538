/*
 * Checks the colour ramps, the noise and the surface patterns against numbers worked out apart
 * from the engine. plain_hash and plain_noise do the same sums the slow way and serve as the
 * reference for math::hash2, math::value_noise and the wear on plaster. Several tests ask from a
 * new thread or in a jumping order, so that an answer left over from an earlier call would show.
 */
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

namespace {

// The pure arithmetic, without the table of whole pixels.
float plain_hash(float x, float y) {
    // The sum is done in double, since the large factor magnifies rounding errors of the sine.
    // Subtracting the floor also works below zero: -0.3 becomes 0.7.
    const double wave = std::sin(127.1 * double{x} + 311.7 * double{y}) * 43758.5453;
    return static_cast<float>(wave - std::floor(wave));
}

float plain_noise(float x, float y) {
    const float ix = std::floor(x), iy = std::floor(y);
    const float fx = x - ix, fy = y - iy;
    // Smooth weights with no slope at the lattice points: a quarter of the way gives 0.0625 * 2.5
    // = 0.156, half of it gives 0.5. At whole coordinates the noise equals the hash of that point.
    const float wx = fx * fx * (3 - 2 * fx), wy = fy * fy * (3 - 2 * fy);
    const float h00 = plain_hash(ix, iy), h10 = plain_hash(ix + 1, iy);
    const float h01 = plain_hash(ix, iy + 1), h11 = plain_hash(ix + 1, iy + 1);
    const float a = h00 + wx * (h10 - h00), b = h01 + wx * (h11 - h01);
    return a + wy * (b - a);
}

} // namespace

TEST(Ramps, ShadeColours) {
    using colour::pixel;
    // Entry 3 of a ramp is the colour itself; entries 0 to 2 are its shades and entry 4 is its
    // light. For black the shades come out brighter than the colour.
    const struct {
        uint32_t colour;
        Ramp ramp;
    } cases[] = {
        {colour::rgb(200, 100, 50),
         {pixel(68, 39, 41), pixel(109, 57, 40), pixel(161, 81, 44), pixel(200, 100, 50), pixel(227, 136, 82)}},
        {colour::rgb(255, 255, 255),
         {pixel(82, 80, 95), pixel(137, 136, 144), pixel(205, 205, 207), pixel(255, 255, 255), pixel(255, 255, 255)}},
        {0, {pixel(15, 12, 28), pixel(8, 6, 15), pixel(2, 1, 4), pixel(0, 0, 0), pixel(56, 51, 39)}},
    };
    for (const auto& [colour, ramp] : cases) {
        EXPECT_EQ(shade_ramp(colour), ramp);
        Ramp first_look_up{};
        // A cache kept per thread would be empty in a new thread, so this look-up has to compute
        // the ramp. The top byte, 0xAB here, must make no difference.
        std::thread([&] { first_look_up = cached_shade_ramp(colour | 0xAB000000); }).join();
        EXPECT_EQ(first_look_up, ramp);
    }
    // Colours that share a slot of the cache push each other out.
    for (int round = 0; round < 2; ++round) {
        for (uint32_t colour = 0; colour < 300; ++colour) ASSERT_EQ(cached_shade_ramp(colour), shade_ramp(colour));
    }
}

TEST(Ramps, TintForMaterials) {
    // Red near the top and blue near the bottom of the range: the tint for material 4 takes them
    // to 255 and 0.
    const uint32_t colour = colour::rgb(250, 100, 4);
    EXPECT_EQ(material_shade_ramp(0, colour), shade_ramp(colour::rgb(220, 88, 38)));
    EXPECT_EQ(material_shade_ramp(1, colour), shade_ramp(colour::rgb(232, 110, 16)));
    EXPECT_EQ(material_shade_ramp(4, colour), shade_ramp(colour::rgb(255, 90, 0)));
    // Two ids that must share one tint, the second far beyond the others.
    EXPECT_EQ(material_shade_ramp(5, colour), material_shade_ramp(200, colour));
}

TEST(Noise, HashesAgreeWithTheirTable) {
    EXPECT_EQ(math::hash2(0, 0), 0.0F);
    // The last pixel of a frame of 360 by 280, one just past its right side, a negative one, a
    // fraction, and an ordinary one.
    const std::pair<float, float> points[] = {{359, 279}, {360, 0}, {-1, 0}, {10.5F, 3}, {7, 11}};
    for (const auto& [x, y] : points) {
        EXPECT_NEAR(math::hash2(x, y), plain_hash(x, y), 1e-6F) << x << ", " << y;
    }
    EXPECT_EQ(math::hash_pixel(12, 34), math::hash2(12, 34));
}

TEST(Noise, DoesNotDependOnEarlierCalls) {
    std::thread([] { EXPECT_NEAR(math::value_noise(0.5F, 0.5F), plain_noise(0.5F, 0.5F), 1e-6F); }).join();
    for (int i = 0; i < 4000; ++i) {
        // Successive points lie several cells apart and on both sides of zero: (-30, -50) is
        // followed by about (-16.3, -28.3).
        const float x = static_cast<float>(i * 37 % 211) * 0.37F - 30.0F;
        const float y = static_cast<float>(i * 53 % 307) * 0.41F - 50.0F;
        ASSERT_NEAR(math::value_noise(x, y), plain_noise(x, y), 1e-6F) << x << ", " << y;
    }
}

TEST(Patterns, FollowTheDetailLevel) {
    // The loop below writes the setting directly; this object is here to put the old value back at
    // the end.
    const ScopedSetting restored(RENDER_SETTINGS.weathering_pct, 0);
    // Stand-alone numbers instead of colours: the tens tell which ramp was used and the ones which
    // step of it.
    const Ramp ramp = {10, 11, 12, 13, 14};
    const Ramp accent = {20, 21, 22, 23, 24};
    const auto plaster = [&](int base, float u, float v) {
        return math::material_pattern(MaterialKind::plaster, ramp, accent, base, u, v);
    };
    int bare = 0;
    for (float u = 0; u < 30; u += 0.7F) {
        for (float v = 0; v < 30; v += 0.7F) {
            RENDER_SETTINGS.weathering_pct = 0;
            // A base outside the ramp is held at its ends: 9 gives step 4 and -3 gives step 0.
            ASSERT_EQ(plaster(9, u, v), 14U);
            ASSERT_EQ(plaster(-3, u, v), 10U);
            RENDER_SETTINGS.weathering_pct = 100;
            // Broad patches of noise, with finer noise shifting their edge by up to 0.08 either
            // way. Above 0.67 the accent ramp shows.
            const float wear = plain_noise(0.42F * u + 1.7F, 0.48F * v + 3.1F) +
                               (plain_noise(1.6F * u, 1.8F * v) - 0.5F) * 0.16F;
            ASSERT_EQ(plaster(2, u, v) >= 20U, wear > 0.67F) << u << ", " << v;
            bare += wear > 0.67F;
        }
    }
    // Makes sure that the points tried include enough worn ones for the comparison to mean
    // something.
    EXPECT_GT(bare, 20);
}

TEST(Patterns, ShiftOddRowsOfBricksAlsoBelowZero) {
    for (const int detail : {0, 1, 2}) {
        for (const float row : {-3.0F, -2.0F, -1.0F, 0.0F, 1.0F}) {
            // fmod(-3, 2) is -1, so comparing with zero, not with one, finds the odd rows below
            // zero too.
            const bool odd = std::fmod(row, 2.0F) != 0;
            // A joint stands at the whole numbers of even rows and in the middle of odd ones.
            const math::BrickCell joint = math::brick_cell(odd ? 4.55F : 4.05F, row + 0.5F, detail, 1, 1, 0.2F, 0.1F);
            EXPECT_EQ(joint.step, -1);
            EXPECT_FALSE(joint.accent);
            // Just inside the row's lower edge and away from the upright joints, so it hits the
            // mortar between two rows.
            const math::BrickCell mortar = math::brick_cell(4.3F, row + 0.1F, detail, 1, 1, 0.2F, 0.1F);
            EXPECT_EQ(mortar.step, -1);
            EXPECT_FALSE(mortar.accent);
        }
        EXPECT_EQ(math::brick_cell(4.3F, 0.5F, 0, 1, 1, 0.2F, 0.1F).step, 0);
    }
}

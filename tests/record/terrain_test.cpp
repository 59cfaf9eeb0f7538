#include "engine/record/terrain.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

const float NO_NUMBER = std::nanf("");

TEST(CartTerrain, IsFlatWithoutShapes) {
    EXPECT_EQ(cart::terrain_height({}, 3, 4), 0);
    EXPECT_FALSE(cart::terrain_is_steep({}, 3, 4, INFINITY));
}

TEST(CartTerrain, RaisesPlateausWithTheirEdges) {
    CartTerrain terrain;
    terrain.plateaus = {{0, 0, 4, 4, 2}, {0, 0, 4, 4, 1}, {8, 8, 9, 9, -3}};
    EXPECT_EQ(cart::terrain_height(terrain, 4, 4), 2);
    EXPECT_EQ(cart::terrain_height(terrain, 4.01F, 0), 0);
    EXPECT_EQ(cart::terrain_height(terrain, 8.5F, 8.5F), 0) << "the ground never sinks";
    EXPECT_TRUE(cart::terrain_is_steep(terrain, 4.2F, 2, 0.5F));
    EXPECT_FALSE(cart::terrain_is_steep(terrain, 5, 2, 0.5F));
    EXPECT_TRUE(cart::terrain_is_steep(terrain, 4.3F, 4.3F, 0.5F)) << "the corner probes reach 0.35";
    EXPECT_FALSE(cart::terrain_is_steep(terrain, 4.4F, 4.4F, 0.5F));
}

TEST(CartTerrain, DoesNotCallAStepOfTheLimitSteep) {
    const auto step = [](float h) { return CartTerrain{.plateaus = {{0, 0, 4, 4, h}}, .ramps = {}, .hills = {}}; };
    EXPECT_FALSE(cart::terrain_is_steep(step(0.55F), 4.2F, 2, 0.5F));
    EXPECT_TRUE(cart::terrain_is_steep(step(0.56F), 4.2F, 2, 0.5F));
}

TEST(CartTerrain, SlopesRampsTowardTheirHighSide) {
    const auto height = [](uint8_t direction, float x, float y) {
        return cart::terrain_height({.plateaus = {}, .ramps = {{0, 0, 10, 5, 0, 5, direction}}, .hills = {}}, x, y);
    };
    EXPECT_EQ(height(0, 5, 0), 2.5F);
    EXPECT_EQ(height(1, 5, 0), 2.5F);
    EXPECT_EQ(height(1, 0, 0), 5);
    EXPECT_EQ(height(2, 0, 4), 4);
    EXPECT_EQ(height(3, 0, 4), 1);
    const CartTerrain narrow{.plateaus = {}, .ramps = {{3, 0, 3, 5, 1, 5, 0}}, .hills = {}};
    EXPECT_EQ(cart::terrain_height(narrow, 3, 1), 1);
}

TEST(CartTerrain, RoundsHills) {
    const auto height = [](TerrainHill hill, float x, float y) {
        return cart::terrain_height({.plateaus = {}, .ramps = {}, .hills = {hill}}, x, y);
    };
    const TerrainHill hill{.cx = 1, .cy = 0, .rx = 4, .ry = 4, .h = 2};
    EXPECT_EQ(height(hill, 1, 0), 2);
    EXPECT_EQ(height(hill, 3, 0), 2 * 0.75F * 0.75F * 1.5F);
    EXPECT_EQ(height(hill, 5, 0), 0);
    EXPECT_EQ(height(hill, 4, 3), 0) << "an ellipse, not its rectangle";
    EXPECT_EQ(height({.cx = 0, .cy = 0, .rx = 0, .ry = NO_NUMBER, .h = 2}, 0.25F, 0), 2 * 0.75F * 0.75F * 1.5F);
    EXPECT_EQ(height({.cx = 0, .cy = 0, .rx = 4, .ry = 4, .h = NO_NUMBER}, 0, 0), 0);
}

TEST(CartTerrain, RoughensSteepHills) {
    const TerrainHill hill{.cx = 0, .cy = 0, .rx = 40, .ry = 40, .h = 2, .steep = true};
    float lowest = 9;
    float highest = 0;
    for (float x = -8; x < 8; x += 0.37F) {
        const float w = 1 - x / 40 * (x / 40);
        const float factor = cart::terrain_height({.plateaus = {}, .ramps = {}, .hills = {hill}}, x, 0) /
                             (2 * std::pow(w, 0.68F));
        lowest = std::min(lowest, factor);
        highest = std::max(highest, factor);
    }
    EXPECT_GE(lowest, 0.8799F);
    EXPECT_LE(highest, 1.1201F);
    EXPECT_GT(highest - lowest, 0.1F);
    const auto peak = [](float x, float y) {
        return cart::terrain_height({.plateaus = {}, .ramps = {}, .hills = {{x, y, 4, 4, 2, true}}}, x, y);
    };
    EXPECT_FLOAT_EQ(peak(0, 0), 2.1054740F);
    EXPECT_FLOAT_EQ(peak(-3, 2.5F), 1.8114665F);
}

} // namespace

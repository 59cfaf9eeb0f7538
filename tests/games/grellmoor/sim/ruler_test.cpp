#include "engine/game/buttons.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"

#include <gtest/gtest.h>

using namespace grellmoor;

namespace {

constexpr HeldButtons NOTHING = {};
constexpr HeldButtons RIGHT = {.right = true};
constexpr HeldButtons LEFT = {.left = true};
constexpr HeldButtons RIGHT_B = {.right = true, .b = true};

struct GrellmoorRuler : testing::Test {
    Kingdom kingdom;
    Monarch& monarch = kingdom.monarch;
    Buttons buttons;
    Synth synth;

    void ride(HeldButtons held, float seconds) {
        constexpr float DT = 0.025F;
        for (float t = 0; t < seconds - DT / 2; t += DT) {
            buttons.previous = buttons.held;
            buttons.held = held;
            kingdom.time += DT;
            sim::update_ruler(kingdom, buttons, synth, DT);
        }
    }
};

} // namespace

TEST_F(GrellmoorRuler, DoubleTapGallops) {
    ride(RIGHT, 0.1F);
    ride(NOTHING, 0.25F);
    ride(RIGHT, 0.1F);
    EXPECT_EQ(monarch.gait, MountGait::Walk);
    ride(NOTHING, 0.15F);
    ride(RIGHT, 0.1F);
    EXPECT_EQ(monarch.gait, MountGait::Gallop);
    ride(LEFT, 0.1F);
    EXPECT_EQ(monarch.gait, MountGait::Walk);
    EXPECT_EQ(monarch.facing, -1);
}

TEST_F(GrellmoorRuler, TapOfTheLastReignIsForgotten) {
    kingdom.time = 500;
    ride(RIGHT, 0.1F);
    ride(NOTHING, 0.1F);
    start_new_reign(kingdom);
    kingdom.trees.clear();
    ride(RIGHT, 0.1F);
    EXPECT_EQ(monarch.gait, MountGait::Walk);
}

TEST_F(GrellmoorRuler, GallopTakesStaminaAndBreath) {
    ride(RIGHT_B, 12.3F);
    EXPECT_EQ(monarch.gait, MountGait::Gallop);
    EXPECT_GT(monarch.stamina, 0);
    EXPECT_NEAR(monarch.vx, 57.6F, 0.1F);
    // Now and then a mount finds new strength.
    for (int i = 0; i < 2000 && monarch.tired_time == 0; ++i) ride(RIGHT_B, 0.025F);
    EXPECT_EQ(monarch.tired_time, 18);
    EXPECT_EQ(monarch.gait, MountGait::Walk);
    const float x = monarch.x;
    ride(RIGHT_B, 2);
    EXPECT_GT(monarch.x, x + 60); // it walks on, and rears at a new spur
    ride(RIGHT, 0.1F);
    ride(RIGHT_B, 0.5F);
    EXPECT_EQ(monarch.gait, MountGait::Rear);
    ride(NOTHING, 0.5F);
    EXPECT_EQ(monarch.gait, MountGait::Stand);
}

TEST_F(GrellmoorRuler, PayingKeepsTheMountCalm) {
    monarch.x = 1700;
    kingdom.ring.phase = PayPhase::Paying;
    ride(NOTHING, 3);
    EXPECT_EQ(monarch.gait, MountGait::Stand);
    ride(RIGHT_B, 0.2F);
    EXPECT_EQ(monarch.gait, MountGait::Walk);
    kingdom.ring.phase = PayPhase::Pressed;
    ride(RIGHT_B, 0.1F);
    EXPECT_EQ(monarch.gait, MountGait::Gallop);
}

TEST_F(GrellmoorRuler, GrazesAwayFromKeepAndTrees) {
    monarch.stamina = 0.1F;
    monarch.tired_time = 18;
    monarch.x = 1630;
    ride(NOTHING, 3);
    EXPECT_EQ(monarch.gait, MountGait::Stand);
    monarch.x = 1700;
    kingdom.trees = {{.x = 1705, .fall = {}}};
    ride(NOTHING, 1);
    EXPECT_EQ(monarch.gait, MountGait::Stand);

    kingdom.trees.clear();
    ride(NOTHING, 0.1F);
    EXPECT_EQ(monarch.gait, MountGait::Eat);
    ride(NOTHING, 3.3F);
    EXPECT_EQ(monarch.gait, MountGait::Stand);
    EXPECT_EQ(monarch.tired_time, 0);
    EXPECT_GT(monarch.fed_time, 47);
    ride(NOTHING, 11); // well fed
    EXPECT_EQ(monarch.gait, MountGait::Stand);
    ride(NOTHING, 2);
    EXPECT_EQ(monarch.gait, MountGait::Eat);
}

TEST_F(GrellmoorRuler, TreesSlowTheRideNotTheStride) {
    monarch.x = 1700;
    ride(RIGHT, 2);
    const float free = monarch.x;
    const float stride = monarch.stride_phase;

    kingdom.monarch = {};
    monarch.x = 1700;
    for (float x = 1690; x < 1800; x += 10) kingdom.trees.push_back({.x = x, .fall = {}});
    ride(RIGHT, 2);
    EXPECT_NEAR(monarch.x - 1700, 0.8F * (free - 1700), 0.01F);
    EXPECT_EQ(monarch.stride_phase, stride);
}

TEST_F(GrellmoorRuler, HoovesBeatFourTimesAStride) {
    monarch.gait = MountGait::Walk;
    monarch.vx = 32;
    monarch.stride_phase = 0.1F;
    synth.tones.clear();
    ride(RIGHT, 0.75F); // one stride of 24 pixels
    EXPECT_EQ(synth.tones.size(), 4U);
}

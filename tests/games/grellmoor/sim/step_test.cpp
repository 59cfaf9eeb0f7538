#include "engine/game/buttons.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"

#include <gtest/gtest.h>

using namespace grellmoor;

namespace {

struct GrellmoorStep : testing::Test {
    Kingdom kingdom;
    Buttons buttons;
    Synth synth;

    GrellmoorStep() { start_new_reign(kingdom); }
    void step(float dt = 0.05F) { sim::step(kingdom, buttons, synth, dt); }
};

} // namespace

TEST_F(GrellmoorStep, FrozenWorldOnlyAges) {
    kingdom.freeze_time = 0.08F;
    step();
    step();
    EXPECT_FLOAT_EQ(kingdom.time, 0.1F);
    EXPECT_EQ(kingdom.clock, 6.5F);
    step();
    EXPECT_GT(kingdom.clock, 6.5F);
}

TEST_F(GrellmoorStep, WhatHappensToButtonsInAFreezeCounts) {
    const HeldButtons gallop{.right = true, .b = true}, toss{.right = true, .a = true};
    buttons = {gallop, gallop};
    kingdom.monarch.gait = MountGait::Gallop;
    kingdom.freeze_time = 0.08F;
    step();
    buttons.held = toss;
    step();
    buttons.previous = toss;
    step();
    EXPECT_EQ(kingdom.monarch.gait, MountGait::Walk);
    buttons.held = {};
    step();
    EXPECT_EQ(kingdom.monarch.coins, 5U);
}

TEST_F(GrellmoorStep, DawnCountsTheDays) {
    kingdom.red_moon = true;
    for (const auto& [day, banner] : {std::pair{3U, "DAY IV"}, {10U, "GRELLMOOR ENDURES"}, {11U, "DAY XII"}}) {
        kingdom.day = day;
        kingdom.clock = 4.999F;
        step();
        EXPECT_EQ(kingdom.day, day + 1);
        EXPECT_EQ(kingdom.banner_text, banner);
        EXPECT_FALSE(kingdom.red_moon);
        step();
        EXPECT_EQ(kingdom.day, day + 1);
    }
    kingdom.clock = 23.999F;
    step();
    EXPECT_LT(kingdom.clock, 0.01F);
    EXPECT_EQ(kingdom.day, 12U);
}

TEST_F(GrellmoorStep, DuskCallsTheMurk) {
    for (const auto& [day, raid] : {std::pair{4U, 6U}, {5U, 12U}}) {
        kingdom.day = day;
        kingdom.clock = 20.499F;
        kingdom.murk.clear();
        step();
        EXPECT_EQ(kingdom.red_moon, day == 5);
        // Whoever came out in this very step is no longer waiting.
        EXPECT_EQ(kingdom.rift_pending[0] + kingdom.rift_pending[1] + kingdom.murk.size(), 2 * raid);
    }
}

TEST_F(GrellmoorStep, LostCrownWaitsForANewPress) {
    kingdom.game_over = true;
    kingdom.day = 3;
    kingdom.game_over_time = 3.8F;
    buttons.held.a = true;
    step(); // too early
    buttons.previous.a = true;
    for (int i = 0; i < 10; ++i) step(); // held since then
    EXPECT_TRUE(kingdom.game_over);
    EXPECT_EQ(kingdom.clock, 6.5F);
    buttons.previous.a = false;
    step();
    EXPECT_FALSE(kingdom.game_over);
    EXPECT_EQ(kingdom.day, 1U);
    buttons.previous.a = true;
    step();
    buttons.held.a = false;
    step();
    EXPECT_EQ(kingdom.monarch.coins, 6U); // that A tosses no coin
}

TEST_F(GrellmoorStep, CameraStaysInTheWorld) {
    kingdom.monarch.x = 2950;
    buttons.held.right = true;
    for (int i = 0; i < 200; ++i) step();
    EXPECT_NEAR(kingdom.camera_x, MAX_CAMERA_X, 0.01F);
    EXPECT_LE(kingdom.camera_x, MAX_CAMERA_X);
}

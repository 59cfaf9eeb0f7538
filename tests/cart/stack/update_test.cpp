#include "engine/cart/cart_game.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/game/buttons.h"
#include "engine/render/math.h"
#include "engine/synth/synth.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t GROUND = 0xFF808080;

// A world without sprites, seen by a player or over a battle.
struct StackUpdate : testing::Test {
    CartGame game{{}};
    Synth synth;
    StackCart cart{GroundMap(16, GROUND, 1)};
    Buttons buttons;

    void hold(Button button) {
        buttons.previous = buttons.held;
        buttons.held = {};
        if (button) buttons.held.*button = true;
    }
    void orbit(float dt, uint32_t score = 0, uint32_t progress = 0) {
        game.score = score;
        game.defeated = progress;
        cart.update_orbit(game, {2, 1}, buttons, synth, dt);
    }
    void follow(float dt, float speed, Vec2 at = {}) {
        game.player.at = at;
        game.player.velocity = {speed, 0};
        game.player.walk.heading = 0;
        cart.update_follow(game, buttons, synth, dt);
    }
    auto marks() const {
        return std::ranges::count_if(cart.ground.display, [](uint32_t cell) { return cell != GROUND; });
    }
};

} // namespace

TEST_F(StackUpdate, TurnsByAnEighthWithEveryPress) {
    cart.target_yaw = math::PI / 4;
    for (const Button button : {&HeldButtons::r1, &HeldButtons::r1, Button{}, &HeldButtons::r1}) {
        hold(button);
        orbit(0);
    }
    EXPECT_NEAR(cart.target_yaw, 3 * math::PI / 4, 1e-5F);

    hold(nullptr);
    cart.camera.yaw = 0.1F;
    cart.target_yaw = 6.2F;
    orbit(0.1F);
    EXPECT_NEAR(cart.camera.yaw, 0.1F - 0.7F * 0.18319F + 2 * math::PI, 1e-4F); // the short way, through 0
    orbit(0.2F);
    EXPECT_EQ(cart.camera.x, 32);
    EXPECT_EQ(cart.camera.z, 16);
}

TEST_F(StackUpdate, ChangesTheLightInBothDirections) {
    using enum TimeOfDay;
    for (const auto& [button, style] :
         {std::pair{&HeldButtons::r1, night}, {&HeldButtons::l1, day}, {&HeldButtons::l1, sunset}}) {
        hold(nullptr);
        hold(button);
        cart.pending_steps.clear();
        follow(0, 0);
        EXPECT_EQ(cart.palette_style, style);
        EXPECT_FALSE(cart.pending_steps.empty());
    }
}

TEST_F(StackUpdate, CelebratesOnlyANewBest) {
    orbit(0, 5);
    EXPECT_EQ(cart.particles.size(), 10U);
    orbit(0, 2);
    orbit(0, 5);
    EXPECT_EQ(cart.particles.size(), 10U);
    orbit(0, 5, 1);
    ASSERT_EQ(cart.particles.size(), 20U);
    EXPECT_EQ(cart.particles.back().colour, 0xFF4876FF);
    orbit(0.5F);
    EXPECT_TRUE(cart.particles.empty());
}

TEST_F(StackUpdate, LetsParticlesBounce) {
    cart.particles = {{.height = 0.1F, .vx = 10, .vy = -20, .life = 1, .gravity = 170}};
    stack_engine::age_particles(cart.particles, 0.04F);
    EXPECT_EQ(cart.particles[0].height, 0);
    EXPECT_NEAR(cart.particles[0].vy, 11.256F, 1e-4F);
    EXPECT_NEAR(cart.particles[0].vx, 7.2F, 1e-5F);
}

TEST_F(StackUpdate, LeavesTyreMarksOnPlainGroundOnly) {
    const auto marks_at = [&](float column, float row) {
        cart.ground.display = cart.ground.paint;
        follow(0, 2, {(column - 7.5F) / 16, (row - 7.5F) / 16});
        return marks();
    };
    EXPECT_EQ(marks_at(5, 5), 0); // on foot
    cart.vehicle = true;
    EXPECT_EQ(marks_at(5, 5), 2);
    EXPECT_EQ(marks_at(14, 5), 1); // the rim stays clean
    for (const auto& [column, row] : {std::pair{0.0F, 5.0F}, {15, 5}, {5, 0}, {5, 15}, {-9e9F, 5}, {9e9F, 5}}) {
        EXPECT_EQ(marks_at(column, row), 0) << column << ' ' << row;
    }
    cart.ground.kinds[5 * 16 + 6] = 3;
    EXPECT_EQ(marks_at(5, 5), 1);
    EXPECT_EQ(marks_at(6, 5), 0);
}

TEST_F(StackUpdate, RaisesDustWhileThePlayerRuns) {
    follow(0.01F, 1);
    ASSERT_EQ(cart.effects.size(), 1U);
    EXPECT_LT(cart.effects[0].x, -4); // behind a player who runs along x
    EXPECT_EQ(cart.effects[0].z, 0);
    follow(0.1F, 0.5F); // too slow: the time to the next puff stands still
    EXPECT_EQ(cart.dust_timer, 0.24F);
    follow(0.1F, 1);
    EXPECT_EQ(cart.effects.size(), 1U);
    follow(0.2F, 1);
    EXPECT_EQ(cart.effects.size(), 1U); // the next one, and the first has gone
    EXPECT_EQ(cart.dust_timer, 0.24F);
}

#include "engine/cart/cart_game.h"
#include "engine/cart/core/core_cart.h"
#include "engine/cart/core/looks.h"
#include "engine/game/buttons.h"
#include "engine/synth/synth.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr float DT = 1 / 30.0F;

struct CoreCartControls : testing::Test {
    CartGame game{{}};
    CartRecord& record = game.record;
    CoreCart cart{PixelCore(std::vector<uint32_t>{0})};
    Synth synth;
    Buttons buttons;

    void update(float x = 0, float vx = 0, float dt = DT) {
        game.player.at.x = x;
        game.player.velocity.x = vx;
        cart.update_controls(game, buttons, synth, dt);
        buttons.previous = buttons.held;
    }
};

TEST_F(CoreCartControls, ShoulderButtonsChangeTheStyle) {
    cart = CoreCart::bake(record);
    struct Case {
        bool l1, r1;
        TimeOfDay style; // then
        size_t clicks;
    };
    using enum TimeOfDay;
    for (const Case& c : {Case{false, true, night, 1}, {true, true, day, 2}, {false, false, day, 2},
                          {true, true, night, 3}, {false, false, night, 3}, {false, true, sunset, 4}}) {
        buttons.held.l1 = c.l1;
        buttons.held.r1 = c.r1;
        cart.core.bounce_scroll = cart.core.sun_shadow_scroll = {1, 1};
        const size_t before = synth.tones.size();
        update();
        EXPECT_EQ(cart.style, c.style);
        EXPECT_EQ(cart.core.palette.rgb_colors, core_cart::build_palette(record, c.style));
        EXPECT_EQ(synth.tones.size(), c.clicks);
        EXPECT_EQ(cart.core.bounce_scroll.has_value(), c.clicks == before);
        EXPECT_EQ(cart.core.sun_shadow_scroll.has_value(), c.clicks == before);
    }
    const ToneNote& click = synth.tones[0];
    EXPECT_EQ(click.samples_left, 2646U);
    EXPECT_NEAR(click.glide, 1.0000901F, 2e-7F);
    EXPECT_NEAR(click.decay, 0.99787F, 1e-5F);
}

TEST_F(CoreCartControls, WalkAtThePaceOfThePlayer) {
    struct Case {
        float vx;
        bool moving;
        int32_t facing;
        float rate;
    };
    for (const Case& c : {Case{-0.16F, true, -1, 4}, {0.15F, false, -1, 0}, {5, true, 1, 12}, {-9, true, -1, 14}}) {
        cart.walk_phase = 0;
        update(0, c.vx, 1);
        EXPECT_EQ(cart.moving, c.moving) << c.vx;
        EXPECT_EQ(cart.facing, c.facing) << c.vx;
        EXPECT_FLOAT_EQ(cart.walk_phase, c.rate) << c.vx;
    }
}

TEST_F(CoreCartControls, CameraFollowsWithinTheWorld) {
    record.arena.half_w = 20;
    update(20);
    EXPECT_EQ(cart.camera_x, 0); // one screen wide
    cart.world_width = 880;
    update(0);
    EXPECT_FLOAT_EQ(cart.camera_x, 6.5F * DT * 260);
    for (const float x : {99.0F, -99.0F}) {
        update(x, 0, 5);
        EXPECT_EQ(cart.camera_x, x > 0 ? 520 : 0);
    }
    cart.look_at(0.25F);
    EXPECT_EQ(cart.camera_x, 130);
}

TEST(CoreCart, BakesAWorldAsWideAsTheArena) {
    struct Case {
        float half_w;
        uint32_t width;
    };
    for (const Case& c : {Case{std::nanf(""), 360}, {8.3F, 368}, {100, 2816}}) {
        CartRecord record;
        record.time_of_day = TimeOfDay::night;
        record.arena.half_w = c.half_w;
        record.entities.resize(2);
        record.props.emplace_back().kind = PropKind::pond;
        const CoreCart cart = CoreCart::bake(record);
        EXPECT_EQ(cart.world_width, c.width);
        ASSERT_EQ(cart.core.layers.size(), 4U);
        EXPECT_EQ(cart.core.layers[2].width, c.width);
        EXPECT_EQ(cart.style, TimeOfDay::night);
        EXPECT_EQ(cart.core.reflection->tint.r, 0.46F);
        EXPECT_EQ(cart.sprites.size(), 26U);
        EXPECT_EQ(cart.entity_sprites.size(), 2U);
        EXPECT_FALSE(cart.player_frames);
        EXPECT_FALSE(cart.lights.empty()); // the street's
    }
}

} // namespace

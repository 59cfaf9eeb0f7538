// One small game, played by somebody who sees only the screen: collect, dodge, talk, win, lose.
#include "engine/cart/cart_game.h"
#include "engine/cart/read/load.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr std::string_view GAME = R"({"title": "Harbour", "engine": "ENGINE", "player": {"x": -4, "y": 3, "lives": 2},
    "arena": {"half_w": 8, "half_h": 6}, "auto_scene": false, "goal": {"kind": "collect", "target": 2},
    "entities": [{"name": "Coin", "points": 10, "at": [[-4, -3], [5, 3]]},
                 {"name": "Ada", "role": "npc", "at": [[-6, 3]], "say": "Mind the crab!"},
                 {"name": "Crab", "role": "foe", "move": "still", "at": [[0, 3]]}]})";

// Where a point of the ground is seen.
using Seen = Vec2 (*)(const CartGame& game, const RenderContext& context, float x, float y);

Vec2 seen_plainly(const CartGame&, const RenderContext& context, float x, float y) {
    const Projected at = context.project(x, y, 0);
    return {at.x, at.y};
}

Vec2 seen_in_voxels(const CartGame& game, const RenderContext&, float x, float y) {
    const ScreenPoint at = voxel_cart::project_to_screen(*game.voxel_world, game, {}, x, y);
    return {static_cast<float>(at.x), static_cast<float>(at.y)};
}

Vec2 seen_in_stacks(const CartGame& game, const RenderContext&, float x, float y) {
    return game.stack_cart->camera.project(16 * x, 16 * y);
}

struct Play {
    CartGame game;
    Seen seen;
    RenderContext context{12, 1.05F, -0.32F};
    Synth synth;
    Buttons buttons;

    Play(std::string_view engine, Seen seen)
        : game(cart::load_cart(text::replace_all(GAME, "ENGINE", engine)).value()), seen(seen) {
        game.reset(context);
    }

    void press(HeldButtons held) {
        buttons = {held, buttons.held};
        game.update(context, buttons, synth, 1 / 30.0F);
    }
    void tap(HeldButtons held) {
        press(held);
        press({});
        game.render(context); // turns the buttons with the view
    }
    // Holds the buttons that point to where the place is seen, until it is reached or the game over.
    void walk_to(float x, float y) {
        for (int i = 0; i < 200 && game.outcome() == Outcome::Playing; ++i) {
            const Vec2 way = seen(game, context, x, y) - seen(game, context, game.player.at.x, game.player.at.y);
            if (std::fabs(way.x) < 3 && std::fabs(way.y) < 3) return;
            press({.up = way.y < -2, .down = way.y > 2, .left = way.x < -2, .right = way.x > 2});
        }
    }
};

} // namespace

TEST(SmallGame, IsWonAndLostByButtonsOnEveryEngine) {
    struct Engine {
        std::string_view name;
        Seen seen;
        HeldButtons turn; // the view, before it begins
    };
    for (const Engine& engine : {Engine{"context", seen_plainly, {}}, {"iso_voxel", seen_in_voxels, {}},
                                 {"iso_voxel", seen_in_voxels, {.r1 = true}}, {"pixel_stack", seen_in_stacks, {}},
                                 {"pixel_stack", seen_in_stacks, {.y = true}}}) {
        Play play(engine.name, engine.seen);
        const CartGame& game = play.game;
        play.tap(engine.turn);
        for (int i = 0; i < 90; ++i) play.press({}); // until the new side is baked
        play.tap({});

        play.walk_to(-5, 3);
        play.tap({.a = true});
        ASSERT_TRUE(game.say_box) << engine.name;
        EXPECT_EQ(game.say_box->text, "Mind the crab!");
        play.tap({.a = true}); // the rest of the line
        play.tap({.a = true});

        play.walk_to(-4, -3);
        EXPECT_EQ(game.collected, 1U) << engine.name;
        play.walk_to(5, -3); // around the crab
        play.walk_to(5, 3);
        EXPECT_EQ(game.outcome(), Outcome::Won) << engine.name;
        EXPECT_EQ(game.lives, 2U) << engine.name;

        for (int i = 0; i < 30; ++i) play.press({});
        play.tap({.a = true});
        EXPECT_EQ(game.outcome(), Outcome::Playing);
        for (int i = 0; i < 300 && game.outcome() == Outcome::Playing; ++i) {
            play.walk_to(0, 3);
            play.press({});
        }
        EXPECT_EQ(game.outcome(), Outcome::Lost) << engine.name;
    }
}

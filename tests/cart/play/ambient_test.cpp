#include "engine/cart/cart_game.h"
#include "engine/cart/read/load.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

namespace {

CartGame load(std::string_view text) { return CartGame(cart::load_cart(text).value()); }

} // namespace

TEST(AmbientCart, PatrolsAndCirclesCloseWithTheLoop) {
    CartGame game = load(R"({"auto_scene": false, "loop_secs": 6, "arena": {"half_w": 10, "half_h": 6.5}, "entities": [
        {"name": "Guard", "role": "foe", "move": "patrol", "speed": 2, "count": 1, "at": [[-4, 0]]},
        {"name": "Moth", "role": "foe", "move": "orbit", "speed": 2, "count": 1, "at": [[4, 0]]}]})");
    RenderContext context{12, 1.05F, -0.32F};
    game.rebake = false; // no pictures here
    const auto advance = [&](int frames) {
        for (int i = 0; i < frames; ++i) game.advance_and_render(context, 0.05F);
    };
    advance(120); // the moth reaches its circle
    const std::vector<Actor> before = game.actors;
    advance(30); // half a round
    EXPECT_GT(std::abs(game.actors[1].at.x - before[1].at.x) + std::abs(game.actors[1].at.y - before[1].at.y), 0.5F);
    advance(30);
    for (size_t i = 0; i < 2; ++i) {
        EXPECT_NEAR(game.actors[i].at.x, before[i].at.x, 0.15F) << i;
        EXPECT_NEAR(game.actors[i].at.y, before[i].at.y, 0.15F) << i;
    }
}

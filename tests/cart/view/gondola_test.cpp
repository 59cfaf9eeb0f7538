#include "engine/cart/read/load.h"
#include "engine/cart/view/view.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

struct Courier {
    CartGame game{cart::load_cart(R"({"mode": "boat_delivery", "auto_scene": false})").value()};
    RenderContext context{0, 0, 0};

    Courier() {
        game.player.at.x = game.player.at.y = game.player.height = 0;
        CourierState& courier = game.courier_state = {};
        courier.boat_on_foot = true;
        courier.boat.x = -9;
        courier.depot.x = 9;
    }

    // How far from the player's chest the frame was made see-through; 0 when it was not.
    float window_radius() {
        const Layer<float> before = context.frame_depth;
        modes::draw_gondola(game, context);
        const Projected chest = context.project(game.player.at.x, game.player.at.y, game.player.height + 0.6F);
        float radius = 0;
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                if (context.frame_depth.at(x, y) >= before.at(x, y)) continue;
                radius = std::max(radius, std::hypot(static_cast<float>(x) - std::round(chest.x),
                                                     static_cast<float>(y) - std::round(chest.y)));
            }
        }
        return radius;
    }
};

} // namespace

TEST(Gondola, AWindowOpensOnlyInWhatHidesThePlayer) {
    Courier open;
    open.context.draw_box(0x808080, -6, -6, 0, -1, -1, 4, 0); // behind
    EXPECT_EQ(open.window_radius(), 0);

    Courier hidden;
    hidden.context.draw_box(0x808080, 1, 1, 0, 7, 7, 9, 0);
    const float radius = hidden.window_radius();
    EXPECT_GT(radius, 15);
    EXPECT_LT(radius, 24);

    Courier at_the_edge;
    at_the_edge.context.centre_x = 2;
    at_the_edge.context.draw_box(0x808080, 1, 1, 0, 7, 7, 9, 0);
    EXPECT_GT(at_the_edge.window_radius(), 15);
}

TEST(Gondola, NoWindowOpensInTheGroundBeforeThePlayersFeet) {
    Courier courier;
    for (int y = 0; y < FRAME_HEIGHT; ++y) { // a plain
        const float along = (static_cast<float>(y) + 0.5F - courier.context.centre_y) / 5;
        for (Layer<float>* layer : {&courier.context.frame_depth, &courier.context.ground_depth}) {
            std::fill_n(&layer->at(0, y), FRAME_WIDTH, courier.context.elev_cos * along);
        }
    }
    const Layer<float> plain = courier.context.frame_depth;
    courier.context.draw_box(0x808080, 0.5F, 0.5F, 0, 1, 1, 1.6F, 0); // somebody before the player
    const Layer<float> before = courier.context.frame_depth;
    EXPECT_GT(courier.window_radius(), 0);
    int opened = 0;
    for (size_t i = 0; i < FRAME_PIXELS; ++i) {
        opened += before[i] == plain[i] && courier.context.frame_depth[i] < before[i];
    }
    EXPECT_EQ(opened, 0);
}

// The actors of a room are not those that the delivery was meant for.
TEST(Gondola, StaysOutsideWithItsRingWhileThePlayerIsInARoom) {
    Courier courier;
    courier.game.courier_state.delivery_target = 7;
    courier.game.interior_state.inside_room = true;
    modes::draw_gondola(courier.game, courier.context);
    const int middle = FRAME_WIDTH / 2;
    int drawn = 0;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (courier.context.frame_depth.at(x, y) < EMPTY_BELOW) continue;
            ++drawn;
            EXPECT_LT(std::abs(x - middle), 20);
        }
    }
    EXPECT_GT(drawn, 50);
}

#include "engine/cart/modes/modes.h"
#include "engine/cart/read/load.h"
#include "engine/cart/view/view.h"
#include "engine/render/colour.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

struct Match {
    CartGame game{cart::load_cart(R"({"mode": "querlin_cricket", "auto_scene": false, "arena": {"half_w": 12, "half_h": 10},
        "player": {"x": 0, "y": 4}, "entities": [{"name": "Ball", "role": "ball", "speed": 5.4, "at": [[0, -5]]}]})")
                      .value()};
    RenderContext context{0, 1.05F, -0.32F};

    void draw() { modes::draw_cricket_match(game, context); }
    bool shows(uint32_t pixel) const { return std::ranges::count(context.frame_colour, pixel) > 0; }
};

} // namespace

TEST(CricketView, TheBatterLeavesAGapInTheRow) {
    for (uint32_t batter = 0; batter < 5; ++batter) {
        Match match;
        match.game.cricket.fielders.clear();
        match.game.cricket.batter = batter;
        match.draw();
        for (uint32_t i = 0; i < 5; ++i) {
            const float place = match.game.cricket.crease.y - 1.2F + 1.15F * (static_cast<float>(i) - 2);
            const bool seated = std::ranges::any_of(match.context.capsule_shadows, [=](const CapsuleShadow& limb) {
                return std::abs(limb.start.y - place) < 0.2F;
            });
            EXPECT_EQ(seated, i != batter) << batter << " " << i;
        }
    }
}

TEST(CricketView, MarksBelongToTheirMomentOfTheMatch) {
    using enum CricketState;
    struct Case {
        bool batting;
        CricketState state;
        bool aim, delivery, target;
    };
    for (const Case& c : {Case{true, Waiting, true, false, false}, {true, Delivery, true, true, false},
                          {true, InPlay, false, false, false}, {false, ChooseSpot, false, false, true},
                          {false, PowerMeter, false, false, true}, {false, Bowled, false, false, false}}) {
        SCOPED_TRACE(static_cast<int>(c.state));
        Match match;
        match.game.cricket.batting = c.batting;
        match.game.cricket.state = c.state;
        match.game.cricket.delivery = 3;
        match.draw();
        EXPECT_EQ(match.shows(colour::pixel(255, 234, 78)), c.aim);
        EXPECT_EQ(match.shows(colour::pixel(255, 76, 66)), c.delivery);
        EXPECT_EQ(match.shows(colour::pixel(98, 236, 255)), c.target);
    }
}

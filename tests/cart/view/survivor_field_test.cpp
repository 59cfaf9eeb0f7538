#include "engine/cart/read/load.h"
#include "engine/cart/view/view.h"
#include "engine/render/colour.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t GREEN = colour::pixel(136, 250, 168), VIOLET = colour::pixel(168, 138, 252);

struct Field {
    CartGame game{cart::load_cart(R"({"auto_scene": false})").value()};
    RogueRun& run = game.survivor_run;

    Field() { game.clock = 0; }
    Canvas picture() const {
        RenderContext context(12, 0, 0);
        roguelike::draw_pickups(game, context);
        return context.frame_colour;
    }
    auto painted() const {
        const Canvas canvas = picture();
        return std::ranges::count_if(canvas, [](uint32_t pixel) { return pixel != 0xFFFFFFFF; });
    }
};

auto count(const Canvas& canvas, uint32_t pixel) { return std::ranges::count(canvas, pixel); }

} // namespace

TEST(SurvivorField, ACoinBlinksBeforeItVanishes) {
    Field field;
    field.run.pickups = {{.life = 2.4F}};
    EXPECT_EQ(field.painted(), 0);
    field.game.clock = 1.5F / 14;
    EXPECT_GT(field.painted(), 0);
    field.game.clock = 0;
    field.run.pickups[0].life = 2.5F;
    EXPECT_GT(field.painted(), 0);
}

TEST(SurvivorField, TheRingOfALandedCrateFillsUpInGreen) {
    Field field;
    field.run.crate_kind = Buff::Pulse;
    field.run.crate_height = 0.06F;
    const auto bands = count(field.picture(), VIOLET);
    field.run.crate_height = 0.05F;
    const Canvas closed = field.picture();
    EXPECT_GE(count(closed, VIOLET), bands + 20);
    EXPECT_EQ(count(closed, GREEN), 0);
    field.run.crate_progress = 1;
    const Canvas open = field.picture();
    EXPECT_LE(count(open, VIOLET), bands);
    EXPECT_GT(count(open, GREEN), 40); // two marks at each place
}

TEST(SurvivorField, ASweepGrowsFromEitherEnd) {
    Field field;
    field.run.sweeps = {{.reach = 3, .half_arc = 1.5F, .life = 1, .duration = 1}};
    const auto start = field.painted();
    field.run.sweeps[0].back = true;
    const Canvas back = field.picture();
    field.run.sweeps[0].back = false;
    EXPECT_NE(field.picture(), back);
    field.run.sweeps[0].life = 0.2F;
    EXPECT_GT(field.painted(), 2 * start);
    const Canvas whole = field.picture();
    field.run.sweeps[0].duration = 0; // as one that has run out
    field.run.sweeps[0].life = 0;
    EXPECT_EQ(field.picture(), whole);
}

TEST(SurvivorField, LightningMayStrikeWhereItStarts) {
    Field field;
    field.run.arcs = {{1, 1, 1, 1, VIOLET}};
    const Canvas picture = field.picture();
    EXPECT_GT(count(picture, VIOLET), 0);
    EXPECT_LT(field.painted(), 30);
}

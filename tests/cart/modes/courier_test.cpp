#include "engine/cart/modes/modes.h"
#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

namespace {

constexpr HeldButtons A{.a = true};
constexpr HeldButtons B{.b = true};

// A canal along x with a quay south of it, where Marco stands.
struct Canal {
    CartGame game{cart::load_cart(R"({"mode": "boat_delivery", "auto_scene": false, "arena": {"half_w": 12, "half_h": 7},
        "player": {"x": -6, "y": 0}, "props": [{"kind": "pond", "x": 0, "y": 0, "w": 20, "d": 4}],
        "entities": [{"name": "Marco", "role": "npc", "say": "Grazie!", "move": "still", "at": [[6, 3.4]]}]})")
                      .value()};
    CourierState& state = game.courier_state;
    Synth synth;
    Buttons buttons;

    void frame(HeldButtons held = {}) {
        buttons.previous = buttons.held;
        buttons.held = held;
        std::ignore = modes::update_boat_delivery(game, buttons, synth, 1 / 30.0F, 1, 0);
    }
    void row_until(float x) {
        for (int i = 0; i < 600 && game.player.at.x < x; ++i) frame({.right = true});
        ASSERT_GE(game.player.at.x, x);
    }
};

} // namespace

TEST(Courier, RowsStepsAshoreDeliversAndComesBackForMore) {
    Canal canal;
    EXPECT_EQ(canal.state.parcel_kind, 0);
    canal.row_until(6);
    EXPECT_EQ(canal.state.deliveries_made, 0U); // too far from the boat
    canal.frame(B);
    ASSERT_TRUE(canal.state.boat_on_foot);
    EXPECT_GT(std::abs(canal.game.player.at.y), 1.7F);
    canal.game.player.at.x = 6; // along the quay
    canal.game.player.at.y = 2.2F;
    canal.frame();
    EXPECT_EQ(canal.state.deliveries_made, 1U);
    EXPECT_EQ(canal.state.parcel_kind, NO_PARCEL);
    EXPECT_EQ(canal.game.say_box->text, "Grazie!");

    for (int i = 0; i < 60; ++i) canal.frame({.up = true}); // the water stops a walker
    EXPECT_GT(canal.game.player.at.y, 1.6F);
    canal.frame(B);
    EXPECT_FALSE(canal.state.boat_on_foot);
    canal.game.player.at.x = canal.state.depot.x;
    canal.frame();
    EXPECT_EQ(canal.state.parcel_kind, 1);
}

TEST(Courier, TheBanksStopTheBoatAndShakeTheGlassOnce) {
    Canal canal;
    canal.state.parcel_kind = 1;
    canal.game.popups.clear();
    for (int i = 0; i < 300; ++i) canal.frame({.left = true, .a = i % 40 == 0});
    EXPECT_GE(canal.game.player.at.x, -9.7F);
    EXPECT_EQ(std::ranges::count(canal.game.popups, "CAREFUL! FRAGILE!", &Popup::text), 1);
}

TEST(Courier, InARoomTheBoatAndTheRecipientAreOutOfReach) {
    Canal canal;
    canal.state.boat_on_foot = true;
    canal.game.interior_state.inside_room = true;
    canal.game.actors.clear(); // the room's own list
    canal.frame(B);
    canal.frame(A);
    EXPECT_TRUE(canal.state.boat_on_foot);
    EXPECT_EQ(canal.game.popups.back().text, "RETURN TO MOORED BOAT!");
    EXPECT_EQ(modes::words_over(canal.game).size(), canal.game.popups.size());
}

TEST(Courier, ADoorAtTheWaterLetsThePlayerOutOnDryLand) {
    Canal canal;
    CartProp& door = canal.game.record.props.emplace_back();
    door.kind = PropKind::doorway;
    door.y = -3;
    canal.game.record.interiors.emplace_back();
    canal.state.boat_on_foot = true;
    canal.game.player.at.x = -0.5F;
    canal.game.player.at.y = -2.5F; // a step south lies in the canal
    EXPECT_EQ(modes::update_interiors(canal.game, canal.synth, 1 / 30.0F), StageState::Replaced);
    ASSERT_TRUE(canal.game.interior_state.inside_room);
    const float x = canal.game.interior_state.outside_return.x;
    const float z = canal.game.interior_state.outside_return.y;
    EXPECT_TRUE(modes::can_walk_ashore(*canal.game.interior_state.outside_record, {x, z}));
    EXPECT_LT(x, -1.35F); // and out of the door's reach
}

TEST(Courier, StartsOnTheWaterNearestToItsPlace) {
    for (const std::string_view canal : {"[[-20, 0], [20, 0]]", "[[-20, -3], [0, 1], [20, -3]]"}) {
        for (const float y : {0.5F, 7.0F}) {
            CartGame game(cart::load_cart(text::format(R"({{"mode": "courier", "arena": {{"half_w": 20, "half_h": 14}},
                "player": {{"x": 2, "y": {}}}, "world": {{"seed": 3, "waterways": [{{"points": {}, "width": 4}}]}},
                "entities": [{{"name": "Marco", "role": "npc"}}]}})", y, canal)).value());
            const Vec2 start = game.player.at;
            EXPECT_LT(length(start - Vec2{2, std::fmin(y, 1.5F)}), 1.5F) << canal << y;
            EXPECT_GT(length(game.actors.at(0).at - start), 3) << canal << y;
            Synth synth;
            for (int i = 0; i < 60; ++i) {
                std::ignore = modes::update_boat_delivery(game, {{.left = true}, {}}, synth, 1 / 30.0F, 1, 0);
            }
            EXPECT_GT(length(game.player.at - start), 1.5F) << canal << y;
        }
    }
}

TEST(Courier, SeesNoSignsOverTheEndAndLandsWithoutStartingAnew) {
    Canal canal;
    canal.state.deliveries_made = 4;
    canal.row_until(6);
    canal.game.player.at.y = 1.5F;
    canal.frame();
    ASSERT_EQ(canal.game.outcome(), Outcome::Won);
    canal.game.popups.clear();
    EXPECT_TRUE(modes::words_over(canal.game).empty());
    EXPECT_EQ(canal.game.status_line().footer, "YOU WIN! · A to play again");

    canal.game.say_box.reset();
    canal.game.end_timer = 1;
    RenderContext context{12, 1.05F, -0.32F};
    for (const auto& [held, outcome] : {std::pair{B, Outcome::Won}, {A, Outcome::Playing}}) {
        canal.game.rebake = false;
        canal.game.update(context, {held, {}}, canal.synth, 1 / 30.0F);
        EXPECT_EQ(canal.game.outcome(), outcome);
    }
}

TEST(Courier, GetsAshoreInATownWithoutWater) {
    const CartGame game(cart::load_cart(R"({"mode": "courier", "player": {"y": 2}, "entities": [{"role": "npc"}],
        "world": {"buildings": [{"x": 0, "y": 2, "w": 6, "d": 5}]}})").value());
    EXPECT_TRUE(modes::find_landing_spot(game, game.player.at));
}

TEST(Courier, MeetsWhoeverIsInAHouseOrOnTheWaterByChanceBesideThem) {
    const CartGame game(cart::load_cart(R"({"mode": "courier", "auto_scene": false, "entities": [
        {"role": "npc", "at": [[-4, 3]]}, {"role": "npc", "at": [[5, -4]]}, {"role": "npc", "count": 12}], "props": [
        {"kind": "pond", "x": -4, "w": 8, "d": 10}, {"kind": "house", "x": 5, "y": -4}]})").value());
    EXPECT_EQ(game.actors.at(0).at.x, -4) << "in a boat";
    for (size_t i = 1; i < game.actors.size(); ++i) {
        EXPECT_TRUE(modes::can_walk_ashore(game.record, game.actors[i].at)) << i;
    }
}

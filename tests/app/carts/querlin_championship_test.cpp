#include "app/carts/carts.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/modes/tables.h"
#include "engine/cart/read/lint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <tuple>

namespace {

std::unique_ptr<CartGame> new_match() { return cart::game_from_json(carts::QUERLIN_CHAMPIONSHIP).value(); }

// What the first batter's well-timed loft comes to, with the bat turned by `aim`.
std::string loft(float aim) {
    const std::unique_ptr<CartGame> game = new_match();
    const CricketMatch& match = game->cricket;
    game->cricket.aim = aim;
    Actor& ball = *std::ranges::find(game->actors, EntityRole::ball, [&](const Actor& actor) {
        return game->record.entities[actor.entity].role;
    });
    Synth synth;
    Buttons buttons;
    for (int i = 0; i < 300 && match.runs + match.wickets == 0; ++i) {
        const bool now = match.state == CricketState::Delivery &&
                         ball.flight.progress > DELIVERIES.at(match.delivery).ideal - 0.02F;
        buttons.previous = buttons.held;
        buttons.held = {.b = now};
        std::ignore = modes::update_cricket(*game, buttons, synth, 1 / 30.0F);
    }
    return game->message;
}

TEST(QuerlinChampionship, GivesNoCauseForAdvice) {
    EXPECT_TRUE(new_match()->record.is_championship());
    EXPECT_EQ(cart::lint_cart(carts::QUERLIN_CHAMPIONSHIP, "street cricket, neighbours watch from balconies"),
              LintMessages{});
}

TEST(QuerlinChampionship, TheWayBetweenTheHousesIsASixAndTheWindowsAreInReach) {
    EXPECT_EQ(loft(0), "MASSIVE SIX! +6");
    EXPECT_EQ(loft(0.25F), "AUNTIE: MERA SHEESHA! +6  Last window!");
    EXPECT_EQ(loft(-0.25F), "AUNTIE: MERA SHEESHA! +6  Last window!");
}

} // namespace

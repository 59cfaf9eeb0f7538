/*
 * Checks GrellmoorGame from outside: reset, the length of a step, the texts about the kingdom and
 * the replies of the pause menu. The fixture is made anew for each test. The tests write straight
 * into game.kingdom and compare whole texts, so a changed starting value or label shows up here.
 */
#include "games/grellmoor/game.h"

#include "engine/render/render_context.h"
#include "games/native_games.h"

#include <gtest/gtest.h>

#include <limits>
#include <memory>

namespace grellmoor {
namespace {

struct GrellmoorGameTest : testing::Test {
    GrellmoorGame game;
    std::unique_ptr<RenderContext> context = std::make_unique<RenderContext>(0.0F, 1.3F, -0.12F);
    Synth synth;
};

TEST_F(GrellmoorGameTest, ResetBeginsAgain) {
    game.reset(*context);
    game.kingdom.day = 12;
    game.kingdom.clock = 3;
    game.kingdom.monarch.coins = 40;
    // {0, 0} still counts as set, so the check after the reset asks for no value at all, not for
    // zeros.
    game.core.sun_shadow_scroll = game.core.bounce_scroll = {0, 0};
    game.reset(*context);
    // Still four after two resets: the second must replace the layers, not add to them.
    EXPECT_EQ(game.core.layers.size(), 4U);
    EXPECT_FALSE(game.core.sun_shadow_scroll || game.core.bounce_scroll);
    EXPECT_EQ(game.save_label(), "Day 1   6 coins   Keep 0");
    EXPECT_EQ(game.kingdom.clock, 6.5F);
}

TEST_F(GrellmoorGameTest, NoStepIsTooLong) {
    struct Case {
        float dt, passed;
    };
    // A step is cut to 0.05 seconds. NaN compares false with everything, so the order of a minimum
    // decides whether it is cut, too.
    for (const Case c : {Case{0.016F, 0.016F}, {0.2F, 0.05F}, {std::numeric_limits<float>::quiet_NaN(), 0.05F}}) {
        game.kingdom.time = 0;
        game.update(*context, {}, synth, c.dt);
        EXPECT_EQ(game.kingdom.time, c.passed);
    }
}

TEST_F(GrellmoorGameTest, DescribesTheKingdom) {
    EXPECT_EQ(game.debug_state(),
              "day=1 clock=6.5 x=1620 coins=6 keep=0 walls=0 units=2 archers=0 builders=0 imps=0 trees=67 built=0 "
              "kills=0 state=Stand pay=Idle crown=true");

    game.kingdom.day = 3;
    game.kingdom.monarch.coins = 12;
    game.kingdom.keep_level = 2;
    game.kingdom.walls[4].level = 1;
    game.kingdom.subjects[0].role = SubjectRole::Archer;
    game.kingdom.subjects[1].role = SubjectRole::Archer;
    // The second archer is absent and must not count, which leaves one archer and one builder.
    game.kingdom.subjects[1].present = false;
    game.kingdom.subjects[2].role = SubjectRole::Builder;
    const PauseMenu menu = game.pause_items();
    EXPECT_EQ(menu.subtitle, "Day 3   12 coins   Keep 2");
    EXPECT_EQ(game.save_label(), menu.subtitle);
    EXPECT_EQ(game.slot_label(), "Grellmoor");
    ASSERT_EQ(menu.items.size(), 7U);
    EXPECT_EQ(menu.items[2].value, "1");
    EXPECT_EQ(menu.items[3].value, "1 / 1");

    struct Case {
        float clock;
        std::string_view text;
    };
    // The day takes in 5 but not 21.5, so both borders are tried from both sides.
    for (const Case c : {Case{4.99F, "Night"}, {5, "Day"}, {21.49F, "Day"}, {21.5F, "Night"}}) {
        game.kingdom.clock = c.clock;
        EXPECT_EQ(game.pause_items().items[0].value, c.text) << c.clock;
    }
}

TEST_F(GrellmoorGameTest, AnswersItsPauseMenu) {
    // The replies stand in the order of the menu's rows, so a new row needs its reply here.
    constexpr std::array<PauseReply::Code, 7> REPLIES = {
        PauseReply::Resume, PauseReply::SaveGame, PauseReply::None, PauseReply::None,
        PauseReply::Rules, PauseReply::Settings, PauseReply::SaveAndExit};
    const PauseMenu menu = game.pause_items();
    for (size_t i = 0; i < REPLIES.size(); ++i) {
        EXPECT_EQ(game.pause_action(menu.items[i].id, PauseInput::A, *context, synth).code, REPLIES[i]) << i;
        EXPECT_EQ(game.pause_action(menu.items[i].id, PauseInput::Left, *context, synth).code, PauseReply::None);
    }
}

TEST(NativeGames, BeginWithGrellmoor) { EXPECT_EQ(games::native_games().at(0)->id(), "grellmoor"); }

} // namespace
} // namespace grellmoor

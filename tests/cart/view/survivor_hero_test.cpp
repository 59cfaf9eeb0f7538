#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/view/view.h"

#include <gtest/gtest.h>

namespace {

struct Survivor {
    CartGame game{cart::load_cart(R"({"auto_scene": false})").value()};
    RogueRun& run = game.survivor_run;

    explicit Survivor(uint32_t hero) {
        run.hero = hero;
        run.attack_angle = 2;
        run.ability_dir = {1, 0};
    }
    Canvas picture() const {
        RenderContext context(60, 0, 0);
        roguelike::draw_hero(game, context);
        return context.frame_colour;
    }
};

} // namespace

TEST(SurvivorHero, AbilitiesGoBeforeAttacksAndAttacksBeforeWalking) {
    for (uint32_t hero = 0; hero < HEROES.size(); ++hero) {
        Survivor survivor(hero);
        const Canvas standing = survivor.picture();
        survivor.run.swing_time = 0.2F;
        const Canvas attacking = survivor.picture();
        EXPECT_NE(attacking, standing) << hero;
        survivor.run.ability_time = 0.2F;
        const Canvas both = survivor.picture();
        EXPECT_NE(both, attacking) << hero;
        survivor.run.swing_time = 0;
        EXPECT_EQ(survivor.picture(), both) << hero;
    }
}

TEST(SurvivorHero, AnActionLastsAtLeastATwentiethOfASecond) {
    Survivor survivor(1);
    survivor.run.swing_time = 0.05F;
    survivor.run.swing_duration = 0.05F;
    const Canvas start = survivor.picture();
    survivor.run.swing_duration = 0;
    EXPECT_EQ(survivor.picture(), start);
    survivor.run.swing_time = 0.0001F;
    EXPECT_NE(survivor.picture(), start);
}

TEST(SurvivorHero, TwinBladesStrikeWithEitherArm) {
    Survivor gorm(1);
    gorm.run.swing_time = 0.2F;
    const Canvas one_blade = gorm.picture();
    gorm.run.swing_side = true;
    EXPECT_EQ(gorm.picture(), one_blade);
    gorm.run.card_stacks[DUAL] = 1;
    const Canvas second_arm = gorm.picture();
    EXPECT_NE(second_arm, one_blade);
    gorm.run.swing_side = false;
    EXPECT_NE(gorm.picture(), second_arm);
}

#include "engine/cart/modes/modes.h"
#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/fight.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/roguelike/waves.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <tuple>
#include <unistd.h>

namespace {

enum HeroIndex : uint32_t { VIRA, GORM, SERA, TARO };

constexpr const char* ARENA = R"({"auto_scene": false, "arena": {"half_w": 20, "half_h": 20},
    "entities": [{"name": "Imp", "role": "foe", "count": 1, "size": 0.5, "points": 10, "speed": 2,
        "move": "chase"}])";

// A run on an empty field; the cart's only entity is a foe.
struct Fight {
    CartGame game;
    RogueRun& run = game.survivor_run;
    Synth synth;

    explicit Fight(uint32_t hero, const std::string& more = "")
        : game(cart::load_cart(ARENA + more + "}").value()) {
        game.record.wave_mode = WaveMode::survivor;
        game.phase = CartPhase::Play;
        game.actors.clear();
        game.player.at.x = game.player.at.y = 0;
        game.move_dir = {1, 0};
        run.hero = hero;
        roguelike::apply_hero(game);
    }
    uint32_t add_foe(float x, float z, int32_t hit_points = 100) {
        Actor foe = cart::make_actor(game, 0, {x, z}, 0);
        foe.alive = true;
        foe.appear_timer = 0;
        foe.hit_points = foe.max_hp = hit_points;
        game.actors.push_back(foe);
        return static_cast<uint32_t>(game.actors.size() - 1);
    }
    void hold(std::initializer_list<Card> cards, uint8_t copies = 1) {
        for (const Card card : cards) run.card_stacks[card] = copies;
        roguelike::announce_synergies(game, synth);
    }
    void hit(uint32_t foe, int32_t damage, bool split = false) {
        std::ignore = roguelike::hit_enemy(game, foe, damage, 0, split, synth);
    }
    int32_t lost(uint32_t foe) const { return game.actors[foe].max_hp - game.actors[foe].hit_points; }
    float bearing(size_t bolt) const {
        return std::atan2(game.projectiles[bolt].velocity.y, game.projectiles[bolt].velocity.x);
    }
};

} // namespace

TEST(SurvivorFight, HeroesClearAWaveAndTakeACard) {
    const std::string saves = testing::TempDir() + "keplow-fight-" + std::to_string(::getpid());
    setenv("KEPLOW_SAVE_DIR", saves.c_str(), 1);
    constexpr std::array<HeldButtons, 4> ROUND = {{{.left = true}, {.up = true}, {.right = true}, {.down = true}}};
    for (const uint32_t hero : {VIRA, GORM}) {
        CartGame game(cart::load_cart(std::string(ARENA) + R"(, "wave_mode": "survivor", "wave_size": 4,
            "high_score": false, "player": {"action": "shoot"}})").value());
        RenderContext context{12, 1.05F, -0.32F};
        Synth synth;
        Buttons buttons;
        const auto frame = [&](HeldButtons held) {
            buttons.previous = buttons.held;
            buttons.held = held;
            game.rebake = false; // no pictures here
            game.update(context, buttons, synth, 1 / 30.0F);
        };
        game.survivor_run.hero = hero;
        roguelike::apply_hero(game);
        game.phase = CartPhase::Play;
        for (uint32_t i = 0; i < 1800 && game.phase == CartPhase::Play; ++i) {
            HeldButtons held = ROUND[i / 30 % 4];
            held.a = i % 60 == 0;
            frame(held);
        }
        ASSERT_EQ(game.phase, CartPhase::Draft) << hero;
        EXPECT_EQ(game.defeated, 4U) << hero;
        frame({.a = true});
        EXPECT_EQ(game.phase, CartPhase::Draft) << hero; // that was meant for a foe
        for (int i = 0; i < 30; ++i) frame({});
        frame({.a = true});
        EXPECT_EQ(game.phase, CartPhase::Play) << hero;
        EXPECT_EQ(game.wave, 2U) << hero;
        EXPECT_EQ(roguelike::owned_cards(game.survivor_run).size(), 1U) << hero;
    }
    unsetenv("KEPLOW_SAVE_DIR");
    std::filesystem::remove_all(saves);
}

TEST(SurvivorFight, HasteShortensTheRestUpToALimit) {
    Fight fight(VIRA);
    std::ignore = roguelike::hero_attack(fight.game, fight.synth, 0);
    EXPECT_FLOAT_EQ(fight.game.player.attack_cooldown, 0.54F);
    fight.run.card_stacks[HASTE] = 9;
    fight.run.meta.card_levels[HASTE] = 5;
    std::ignore = roguelike::hero_attack(fight.game, fight.synth, 0);
    EXPECT_FLOAT_EQ(fight.game.player.attack_cooldown, 0.54F * 0.34F);
    fight.run.buff = Buff::Fury;
    std::ignore = roguelike::hero_attack(fight.game, fight.synth, 0);
    EXPECT_FLOAT_EQ(fight.game.player.attack_cooldown, 0.15F);
}

TEST(SurvivorFight, BoltsHitWhoTouchesTheHeroAndEachFoeOnce) {
    Fight fight(VIRA);
    const uint32_t first = fight.add_foe(0.1F, 0);
    const uint32_t second = fight.add_foe(4, 0);
    roguelike::launch(fight.game, {}, 0, 0.65F, 12.6F, {.life = 1, .damage = 5, .pierce = 1});
    for (int i = 0; i < 15; ++i) std::ignore = cart::update_projectiles(fight.game, fight.synth, 1 / 30.0F);
    EXPECT_EQ(fight.lost(first), fight.lost(second));
    EXPECT_GE(fight.lost(first), 5);
    EXPECT_TRUE(fight.game.projectiles.empty());
}

TEST(SurvivorFight, FansGrowToNineBoltsAroundTheAim) {
    const struct {
        uint8_t fan;
        size_t bolts;
        float spacing;
    } cases[] = {{0, 3, 0.22F}, {1, 5, 0.16F}, {9, 9, 0.16F}};
    for (const auto& expected : cases) {
        Fight fight(SERA);
        fight.run.card_stacks[FAN] = expected.fan;
        std::ignore = roguelike::hero_attack(fight.game, fight.synth, 1);
        ASSERT_EQ(fight.game.projectiles.size(), expected.bolts);
        EXPECT_NEAR(fight.bearing(expected.bolts / 2), 1, 1e-5F);
        EXPECT_NEAR(fight.bearing(1) - fight.bearing(0), expected.spacing, 1e-5F);
    }
}

TEST(SurvivorFight, EveryThirdAttackIsStrongerWithItsSynergy) {
    Fight fight(VIRA);
    fight.hold({FAN, HASTE});
    size_t before = 0;
    for (const size_t bolts : {3, 3, 7, 3, 3, 7}) {
        std::ignore = roguelike::hero_attack(fight.game, fight.synth, 0);
        EXPECT_EQ(fight.game.projectiles.size() - before, bolts);
        EXPECT_EQ(fight.game.projectiles.back().split, bolts == 7);
        before = fight.game.projectiles.size();
    }
}

TEST(SurvivorFight, ASweepReachesWhatIsAheadAndTwinBladesEverything) {
    Fight gorm(GORM);
    const uint32_t ahead = gorm.add_foe(3, 0), behind = gorm.add_foe(-3, 0), far = gorm.add_foe(4, 0);
    const uint32_t touching = gorm.add_foe(-1.2F, 0);
    std::ignore = roguelike::hero_attack(gorm.game, gorm.synth, 0);
    EXPECT_EQ(gorm.lost(ahead), 3);
    EXPECT_EQ(gorm.lost(behind), 0);
    EXPECT_EQ(gorm.lost(far), 0);
    EXPECT_EQ(gorm.lost(touching), 3);
    gorm.run.card_stacks[DUAL] = 1;
    std::ignore = roguelike::hero_attack(gorm.game, gorm.synth, 0);
    EXPECT_EQ(gorm.lost(behind), 4);
    EXPECT_EQ(gorm.run.sweeps.size(), 3U);
}

TEST(SurvivorFight, AbilitiesNeedTheirRest) {
    for (uint32_t hero = 0; hero < HEROES.size(); ++hero) {
        Fight fight(hero);
        const uint32_t foe = fight.add_foe(2, 0);
        EXPECT_TRUE(roguelike::is_ability_ready(fight.run));
        std::ignore = roguelike::use_hero_ability(fight.game, fight.synth);
        EXPECT_FALSE(roguelike::is_ability_ready(fight.run));
        EXPECT_GT(fight.game.player.hurt_timer, 0.3F);
        fight.run.ability_time = 0;
        EXPECT_FALSE(roguelike::is_ability_ready(fight.run));
        EXPECT_EQ(fight.lost(foe) > 0, hero == GORM || hero == SERA) << hero;
        EXPECT_EQ(fight.run.kegs.size(), hero == TARO ? 1U : 0U);
        EXPECT_EQ(fight.run.ability_dir.x, hero == TARO ? -1 : 1);
    }
}

TEST(SurvivorFight, ABlinkPassesWallsAndStaysWhereNothingIsFree) {
    Fight past(SERA, R"(, "props": [{"kind": "wall", "x": 2, "y": 0, "w": 1, "d": 8, "h": 2}])");
    std::ignore = roguelike::use_hero_ability(past.game, past.synth);
    EXPECT_NEAR(past.game.player.at.x, 4.4F, 1e-4F);

    Fight stuck(SERA);
    stuck.game.player.at.x = stuck.game.record.arena.half_w - 0.5F;
    const float x = stuck.game.player.at.x;
    const uint32_t foe = stuck.add_foe(x - 2, 0);
    std::ignore = roguelike::use_hero_ability(stuck.game, stuck.synth);
    EXPECT_EQ(stuck.game.player.at.x, x);
    EXPECT_EQ(stuck.lost(foe), 2);
    EXPECT_GE(stuck.game.actors[foe].slow_timer, 2.6F);
}

TEST(SurvivorFight, LightningStrikesNobodyTwice) {
    Fight fight(VIRA);
    const uint32_t first = fight.add_foe(2, 0), second = fight.add_foe(7, 0), third = fight.add_foe(12, 0);
    const uint32_t far = fight.add_foe(19, 0);
    std::ignore = roguelike::hit_enemy(fight.game, first, 5, 9, false, fight.synth);
    EXPECT_EQ(fight.lost(first), 5);
    EXPECT_EQ(fight.lost(second), 2);
    EXPECT_EQ(fight.lost(third), 2);
    EXPECT_EQ(fight.lost(far), 0);
    EXPECT_EQ(fight.run.arcs.size(), 2U);
}

TEST(SurvivorFight, CriticalHitsTripleAndBossesTakeMoreFromAReaper) {
    Fight fight(VIRA);
    fight.hold({CRIT}, 9);
    const uint32_t boss = fight.add_foe(3, 0, 10000);
    fight.game.actors[boss].elite = fight.game.actors[boss].big = true;
    const auto count = [&](int32_t damage) {
        int hits = 0;
        for (int i = 0; i < 400; ++i) {
            const int32_t before = fight.lost(boss);
            fight.hit(boss, 1);
            hits += fight.lost(boss) - before == damage;
        }
        return hits;
    };
    EXPECT_NEAR(count(3), 300, 40);
    const auto says_it = [](const Popup& popup) { return popup.text.starts_with("CRIT"); };
    EXPECT_EQ(std::ranges::count_if(fight.game.popups, says_it), 1) << "a heap of them would hide the crowd";
    fight.hold({EDGE});
    EXPECT_NEAR(count(4), 300, 40);
}

TEST(SurvivorFight, ShardsBornInTheProjectilePassSurviveIt) {
    Fight fight(VIRA);
    const uint32_t foe = fight.add_foe(3, 0);
    fight.game.projectiles = {{.at = {3, 0}, .life = 1, .damage = 4, .split = true}};
    std::ignore = cart::update_projectiles(fight.game, fight.synth, 1 / 30.0F);
    EXPECT_EQ(fight.lost(foe), 4);
    ASSERT_EQ(fight.game.projectiles.size(), 2U);
    EXPECT_EQ(fight.game.projectiles[0].damage, 2U);
}

TEST(SurvivorFight, FrozenFoesShatterUnlessTheFieldIsFull) {
    for (const size_t bolts : {0, 39, 40}) {
        Fight fight(SERA);
        fight.hold({RIME, KEG});
        fight.game.projectiles.assign(bolts, {.life = 1});
        fight.hit(fight.add_foe(3, 0, 1), 1);
        EXPECT_EQ(fight.game.projectiles.size(), bolts + (bolts < 40 ? 4 : 0));
    }
}

TEST(SurvivorFight, OnlySomeExplosionsPayForTheirKills) {
    Fight fight(TARO);
    const uint32_t elite = fight.add_foe(3, 0, 5);
    fight.game.actors[elite].elite = true;
    std::ignore = roguelike::blast_at(fight.game, 5, fight.synth, {3, 0}, 2);
    EXPECT_GE(fight.run.pickups.size(), 3U);
    EXPECT_EQ(fight.run.pickups[0].value, 2U);

    Fight keg(TARO);
    keg.hold({KEG, BLOOD});
    const uint32_t first = keg.add_foe(3, 0, 1);
    keg.add_foe(4, 0, 3);
    keg.hit(first, 1);
    EXPECT_EQ(keg.game.defeated, 2U);
    EXPECT_EQ(keg.run.blood_count, 1U);
}

TEST(SurvivorFight, TheChaliceHealsToTwoHeartsOverTheHeros) {
    Fight fight(SERA);
    fight.hold({BLOOD}, 9);
    for (int i = 0; i < 30; ++i) fight.hit(fight.add_foe(3, 0, 1), 1);
    EXPECT_EQ(fight.game.lives, 5U);
}

// The event of a defeat can win the stage in the middle of an attack.
TEST(SurvivorFight, AWinInTheMiddleOfAnAttackEndsIt) {
    const std::string win = R"(, "logic": [{"when": "defeat", "of": "Imp", "do": "win"}])";
    const std::string next = R"(, "levels": [{"auto_scene": false, "entities": [{"name": "Gem", "count": 1}]}])";
    const std::function<StageState(Fight&)> attacks[] = {
        [](Fight& fight) { return roguelike::hero_attack(fight.game, fight.synth, 0); },
        [](Fight& fight) { return roguelike::use_hero_ability(fight.game, fight.synth); },
        [](Fight& fight) {
            return roguelike::blast_at(fight.game, 9, fight.synth, {2, 0}, 9);
        },
        [](Fight& fight) { return roguelike::hit_enemy(fight.game, 3, 1, 5, true, fight.synth); },
        [](Fight& fight) {
            fight.game.projectiles.assign(3, {.at = {2, 0}, .life = 1, .damage = 9, .pierce = 9});
            return cart::update_projectiles(fight.game, fight.synth, 1 / 30.0F);
        },
    };
    for (const std::string& levels : {std::string(), next}) {
        for (size_t i = 0; i < std::size(attacks); ++i) {
            Fight fight(GORM, win + levels);
            for (int foe = 0; foe < 6; ++foe) fight.add_foe(2, 0.1F * static_cast<float>(foe), 1);
            EXPECT_EQ(attacks[i](fight), levels.empty() ? StageState::Over : StageState::Replaced) << i;
            if (levels.empty()) {
                EXPECT_EQ(fight.game.phase, CartPhase::Won) << i;
                EXPECT_EQ(fight.game.defeated, 1U) << i;
            } else {
                EXPECT_EQ(fight.game.stage, 1U) << i;
                ASSERT_EQ(fight.game.actors.size(), 1U) << i;
                EXPECT_TRUE(fight.game.actors[0].alive) << i;
            }
        }
    }
}

TEST(SurvivorFight, TheHeroGoesOnToTheNextStage) {
    Fight fight(GORM, R"(, "wave_mode": "survivor", "high_score": false, "levels": [{"auto_scene": false,
        "entities": [{"role": "foe"}]}])");
    fight.hold({EDGE});
    fight.game.lives = 5;
    EXPECT_EQ(cart::advance_stage(fight.game, fight.synth), StageState::Replaced);
    EXPECT_EQ(fight.game.stage, 1U);
    EXPECT_EQ(fight.game.lives, 6U);
    EXPECT_EQ(fight.game.record.player.speed, HEROES[GORM].move_speed);
    EXPECT_EQ(fight.run.card_stacks[EDGE], 1);
}

TEST(PlainWaves, VolleysFollowTheUpgrades) {
    Fight fight(VIRA);
    fight.game.wave_state.spread_level = 2;
    fight.game.wave_state.rapid_level = 9;
    modes::fire_survivor_volley(fight.game, fight.synth, 0);
    ASSERT_EQ(fight.game.projectiles.size(), 5U);
    EXPECT_NEAR(fight.bearing(0), -0.42F, 1e-5F);
    EXPECT_FLOAT_EQ(fight.game.player.attack_cooldown, 0.2784F);

    const uint32_t foe = fight.add_foe(2, 0, 2);
    std::ignore = modes::damage_enemy(fight.game, foe, fight.synth);
    EXPECT_EQ(fight.lost(foe), 1);
    EXPECT_NEAR(fight.game.actors[foe].at.x, 2.55F, 1e-4F);
    std::ignore = modes::damage_enemy(fight.game, foe, fight.synth);
    EXPECT_FALSE(fight.game.actors[foe].alive);
}

#include "engine/cart/play/run_menus.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/render/render_context.h"
#include "engine/save/scores.h"
#include "tests/cart/roguelike/wave_arena.h"

#include <functional>

namespace {

constexpr std::string_view THREE_ACTS = R"("wave_size": 6, "levels": [
    {"title": "Lotus", "intro": {"lines": ["Who goes there?"]}, "entities": [{"name": "Wolf", "role": "foe"}],
     "script": "function start() remember('act', 2) end",
     "logic": [{"when": "time", "at": 3, "do": "cheer"}, {"when": "time", "at": 5, "do": "cheer"}]},
    {"title": "Sea", "entities": [{"name": "Crab", "role": "foe"}]}])";

} // namespace

using RogueProgress = WaveArena;

TEST_F(RogueProgress, GoesFromWaveToWaveAndActToAct) {
    struct Row {
        uint32_t stage;
        uint32_t wave;
        uint32_t next_stage;
        uint32_t spawns;
        uint32_t elites;
        std::string_view message;
    };
    for (const Row& row : {
             Row{0, 1, 0, 12, 1, "ACT I · SUN CITADEL · Wave 2"},
             Row{0, 7, 0, 14, 2, "BOSS WAVE 8 · SUNSTONE BEHEMOTH"},
             Row{0, 8, 1, 33, 2, "ACT II · LOTUS TEMPLE · Wave 9"},
             Row{1, 15, 1, 22, 3, "BOSS WAVE 16 · LOTUS HYDRA"},
             Row{1, 16, 2, 44, 3, "ACT III · ACROPOLIS · Wave 17"},
             Row{2, 23, 2, 24, 3, "BOSS WAVE 24 · AEGEAN LEVIATHAN"},
         }) {
        CartGame game = play("survivor", THREE_ACTS);
        game.stage = row.stage;
        game.wave = row.wave;
        game.lives = 3;
        const StageState state = roguelike::begin_next_wave(game, synth);
        EXPECT_EQ(state, row.stage == row.next_stage ? StageState::GoesOn : StageState::Replaced) << row.wave;
        EXPECT_EQ(game.wave, row.wave + 1);
        EXPECT_EQ(game.stage, row.next_stage) << row.wave;
        EXPECT_EQ(game.wave_state.spawns_left, row.spawns) << row.wave;
        EXPECT_EQ(game.survivor_run.elites_left, row.elites) << row.wave;
        EXPECT_EQ(game.message, row.message);
        EXPECT_EQ(game.lives, row.stage == row.next_stage ? 3U : 4U);
    }
}

TEST_F(RogueProgress, EntersAnActAsANewStageWithTheSameHero) {
    CartGame game = play("survivor", THREE_ACTS);
    game.wave = 8;
    game.intro_line = 9;
    game.play_time = 200;
    game.lives = 6;
    game.survivor_run.crate_kind = Buff::Fury;
    const cart::StageWatch stage{game};
    EXPECT_EQ(roguelike::begin_next_wave(game, synth), StageState::Replaced);
    EXPECT_EQ(stage.state(), StageState::Replaced);
    EXPECT_EQ(game.record.title, "Lotus");
    EXPECT_EQ(game.phase, CartPhase::Intro);
    EXPECT_EQ(game.intro_line, 0U);
    EXPECT_EQ(game.rule_timers, std::vector<float>(2, 0));
    EXPECT_EQ(game.play_time, 0); // or the rules for later would all be due
    EXPECT_TRUE(game.rebake);
    EXPECT_EQ(game.lives, 6U); // Vira's four hearts and two
    EXPECT_EQ(game.record.player.speed, 5.4F);
    EXPECT_EQ(game.survivor_run.crate_kind, Buff::None);
    EXPECT_FALSE(game.actors.empty());
    EXPECT_TRUE(std::ranges::none_of(game.actors, &Actor::alive));
    EXPECT_EQ(game.memory["act"], 2); // its own script has started
}

TEST_F(RogueProgress, KeepsTheHeroWhenARuleWinsTheStage) {
    CartGame game = play("survivor", THREE_ACTS);
    game.survivor_run.hero = 1;
    game.survivor_run.card_stacks[0] = 2;
    game.survivor_run.kegs.emplace_back();
    game.lives = 7;
    EXPECT_EQ(cart::advance_stage(game, synth), StageState::Replaced);
    EXPECT_EQ(game.phase, CartPhase::Play);
    EXPECT_EQ(game.record.player.speed, 4.9F);
    EXPECT_EQ(game.lives, 8U); // Gorm's six hearts and two
    EXPECT_EQ(game.survivor_run.card_stacks[0], 2);
    EXPECT_TRUE(game.survivor_run.kegs.empty());
}

TEST_F(RogueProgress, NamesTheSynergyThatACardCompletes) {
    CartGame game = play("survivor");
    game.survivor_run.card_stacks[RIME] = 1;
    roguelike::offer_cards(game);
    game.survivor_run.card_offer = {RIME, PIERCE};
    cart::draft_input(game, {}, synth, 0.5F);
    cart::draft_input(game, {.held = {.right = true, .a = true}, .previous = {}}, synth, 0.5F); // takes none yet
    EXPECT_EQ(game.wave, 1U);
    cart::draft_input(game, {.held = {.a = true}, .previous = {}}, synth, 0.1F);
    EXPECT_EQ(game.message, "SYNERGY: SHATTERSTORM!");
    EXPECT_EQ(game.wave, 2U);
}

TEST_F(RogueProgress, OffersARetryOrTheCampWhenItIsOver) {
    for (const bool camp : {false, true}) {
        CartGame game = play("survivor");
        game.wave = 5;
        cart::end_game(game, CartPhase::Lost);
        if (camp) cart::run_over_input(game, {{.right = true}, {}}, synth);
        cart::run_over_input(game, {{.a = true}, {}}, synth);
        EXPECT_EQ(game.phase, CartPhase::Lost) << "a press of the fight";
        game.end_timer = 0.5F;
        cart::run_over_input(game, {{.a = true}, {}}, synth);
        EXPECT_EQ(game.phase, camp ? CartPhase::Camp : CartPhase::Play);
        EXPECT_EQ(game.wave, 1U);
    }
}

TEST_F(RogueProgress, EndsOnlyAtTheSecondX) {
    CartGame game = play("survivor");
    const auto press = [&](HeldButtons held) { cart::build_menu_frame(game, {.held = held, .previous = {}}, synth); };
    game.message = "Wave 7";
    press({.select = true});
    press({.x = true});
    EXPECT_EQ(game.phase, CartPhase::Play);
    EXPECT_NE(game.message, "Wave 7");
    press({.b = true}); // no
    EXPECT_EQ(game.message, "Wave 7");
    press({.select = true});
    press({.x = true});
    cart::build_menu_frame(game, {.held = {.x = true}, .previous = {}, .hasty = true}, synth);
    EXPECT_EQ(game.phase, CartPhase::Play);
    press({.x = true});
    EXPECT_EQ(game.phase, CartPhase::Camp);
}

TEST_F(RogueProgress, BeginsAndEndsWithTheStagesThatHaveARun) {
    CartGame game = play("none", R"("levels": [{"wave_mode": "survivor"},
                                            {"entities": [{"role": "foe", "count": 1}]}])");
    ASSERT_TRUE(save::write_rogue_progress(folder, game.id(), {.coins = 70}));
    EXPECT_EQ(cart::advance_stage(game, synth), StageState::Replaced);
    EXPECT_EQ(game.phase, CartPhase::Camp);
    EXPECT_EQ(game.survivor_run.meta.coins, 70U);

    game.phase = CartPhase::Play;
    game.wave = 8;
    game.survivor_run.buff = Buff::Aegis;
    EXPECT_EQ(roguelike::begin_next_wave(game, synth), StageState::Replaced);
    EXPECT_EQ(game.stage, 2U);
    EXPECT_EQ(std::ranges::count(game.actors, true, &Actor::alive), 1); // its foe is not kept for a wave
    EXPECT_EQ(game.survivor_run.buff, Buff::None);
}

TEST_F(RogueProgress, AIsForTheHerosAbilityWhateverTheCartSays) {
    for (const std::string_view action : {"none", "swing"}) {
        CartGame game = play("survivor", text::format(R"("player": {{"x": 0, "y": 0, "action": "{}"}})", action));
        const auto boss = static_cast<uint32_t>(game.actors.size());
        game.actors.push_back(cart::make_actor(game, 0, {1.5F, 0}, 0));
        game.actors[boss].hit_points = 820;
        RenderContext context{12, 1.05F, -0.32F};
        game.rebake = false;
        game.update(context, {{.a = true}, {}}, synth, 1 / 30.0F);
        EXPECT_FALSE(roguelike::is_ability_ready(game.survivor_run)) << action;
        EXPECT_TRUE(game.actors[boss].alive) << action;
    }
}

TEST_F(RogueProgress, ARunAfterOtherStagesIsItsFirstAct) {
    CartGame game = play("arcade", R"("levels": [{"wave_mode": "survivor", "entities": [{"role": "foe", "hp": 3}]}])");
    game.wave = 4;
    game.wave_state.swift_level = 2;
    std::ignore = cart::advance_stage(game, synth);
    EXPECT_EQ(roguelike::act_title(game), "ACT I · SUN CITADEL");
    EXPECT_EQ(game.wave, 1U);
    EXPECT_EQ(game.wave_state.swift_level, 0); // upgrades end with their stage
    game.phase = CartPhase::Play;
    step(game, 2);
    const auto foe = std::ranges::find(game.actors, true, &Actor::alive);
    ASSERT_NE(foe, game.actors.end());
    EXPECT_EQ(foe->max_hp, 3);
}

TEST_F(RogueProgress, TheCampOpensOnlyWhereTheFirstStageHasARun) {
    RenderContext context{12, 1.05F, -0.32F};
    const std::function<void(CartGame&)> ways_back[] = {
        [&](CartGame& game) { // retry
            cart::end_game(game, CartPhase::Lost);
            game.end_timer = 1;
            cart::run_over_input(game, {{.a = true}, {}}, synth);
        },
        [&](CartGame& game) { // camp
            cart::end_game(game, CartPhase::Lost);
            game.end_timer = 1;
            cart::run_over_input(game, {{.b = true}, {}}, synth);
        },
        [&](CartGame& game) {
            for (const HeldButtons held : {HeldButtons{.select = true}, {.x = true}, {.x = true}}) {
                cart::build_menu_frame(game, {held, {}}, synth);
            }
        },
        [&](CartGame& game) { game.pause_action("rogue_camp", PauseInput::A, context, synth); },
    };
    for (const auto& go_back : ways_back) {
        CartGame late = play("none", R"("intro": {"lines": ["Once"]}, "levels": [{"wave_mode": "survivor"}])");
        std::ignore = cart::advance_stage(late, synth);
        late.phase = CartPhase::Play;
        go_back(late);
        EXPECT_EQ(late.stage, 0U);
        EXPECT_EQ(late.phase, CartPhase::Play);
    }
    CartGame early = play("survivor", R"("levels": [{"wave_mode": "none"}])");
    std::ignore = cart::advance_stage(early, synth);
    cart::end_game(early, CartPhase::Won);
    early.end_timer = 1;
    early.rebake = false;
    early.update(context, {{.a = true}, {}}, synth, 1 / 30.0F);
    EXPECT_EQ(early.phase, CartPhase::Camp);
}

TEST_F(RogueProgress, TheStreetsCoinsAndCratesStayThere) {
    CartGame game = play("survivor", R"("player": {"x": 0, "y": 0}, "props": [{"kind": "doorway", "x": 0, "y": 0.5}],
                                        "interiors": [{"player": {"x": 0, "y": 0}}])");
    RogueRun& run = game.survivor_run;
    EXPECT_EQ(modes::update_interiors(game, synth, 1), StageState::Replaced);
    run.pickups = {{.life = 9}};
    run.drop_timer = 0.1F;
    step(game, 1);
    EXPECT_EQ(run.crate_kind, Buff::None);
    EXPECT_EQ(run.pickups.size(), 1U);
    game.player.at = game.record.props.back().at();
    EXPECT_EQ(modes::update_interiors(game, synth, 2), StageState::Replaced);
    step(game, 1);
    EXPECT_NE(run.crate_kind, Buff::None);
}

TEST_F(RogueProgress, ShowsAsManyHeartsAsThereAre) {
    CartGame game = play("survivor");
    game.lives = 7;
    EXPECT_EQ(game.status_line().chips.at(0).pips, 7U);
}

TEST_F(RogueProgress, LightsAFlameForEachHeroAndOpensTheSealAtTheThird) {
    struct Row {
        uint8_t flames;
        uint32_t hero;
        uint8_t lit;
        bool is_new;
        bool seal;
    };
    for (const Row& row : {Row{0, 0, 1, true, false}, Row{1, 0, 1, false, false}, Row{1, 3, 9, true, false},
                           Row{3, 2, 7, true, true}, Row{7, 1, 7, false, true}}) {
        CartGame game = play("survivor");
        game.wave = 24;
        game.survivor_run.meta.flames = row.flames;
        game.survivor_run.hero = row.hero;
        EXPECT_EQ(roguelike::begin_next_wave(game, synth), row.seal ? StageState::GoesOn : StageState::Over);
        EXPECT_EQ(game.survivor_run.new_flame, row.is_new);
        EXPECT_EQ(save::read_rogue_progress(folder, game.id())->flames, row.lit);
        EXPECT_EQ(game.phase, row.seal ? CartPhase::Play : CartPhase::Won);
        EXPECT_EQ(game.wave, row.seal ? 25U : 24U);
        if (!row.seal) continue;
        EXPECT_EQ(game.wave_state.spawns_left, 14U);
        EXPECT_EQ(roguelike::begin_next_wave(game, synth), StageState::Over);
        EXPECT_EQ(game.phase, CartPhase::Won);
        EXPECT_TRUE(game.survivor_run.true_ending_reached);
        EXPECT_TRUE(save::read_rogue_progress(folder, game.id())->true_ending);
    }
}

TEST_F(RogueProgress, StaysInMemoryWhileItCannotBeWritten) {
    CartGame game = play("survivor");
    std::filesystem::create_directories(folder.parent_path());
    std::ofstream(folder) << "a file where the folder should be";
    game.survivor_run.meta.coins = 70;
    testing::internal::CaptureStderr();
    roguelike::save_meta_progress(game);
    EXPECT_TRUE(testing::internal::GetCapturedStderr().starts_with("[save] rogue progress: "));
    cart::restart_run(game);
    EXPECT_EQ(game.survivor_run.meta.coins, 70U);
    EXPECT_FALSE(game.write_records());

    std::filesystem::remove(folder);
    EXPECT_TRUE(game.write_records()); // as whoever leaves the game
    cart::restart_run(game);
    EXPECT_FALSE(game.survivor_run.unsaved);
    EXPECT_EQ(game.survivor_run.meta.coins, 70U);
}

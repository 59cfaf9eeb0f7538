#include "engine/base/text.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/draw.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/roguelike/waves.h"
#include "engine/render/render_context.h"
#include "engine/ui/font.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

constexpr uint32_t GRASS = colour::pixel(90, 130, 90), RED = colour::pixel(255, 0, 0), BLUE = colour::pixel(0, 0, 255);
constexpr uint32_t WHITE = colour::pixel(255, 255, 255);

// A text is there when writing it once more changes nothing.
bool shows(const Canvas& canvas, int32_t x, int32_t y, std::string_view text, uint32_t colour) {
    Canvas again = canvas;
    font::draw_text(again, x, y, text, colour);
    return again == canvas;
}

bool shows_centred(const Canvas& canvas, int32_t y, std::string_view text, uint32_t colour) {
    return shows(canvas, roguelike::centred(0, FRAME_WIDTH, text), y, text, colour);
}

struct SurvivorScreen : testing::Test {
    CartGame game{cart::load_cart(R"({"auto_scene": false, "entities": []})").value()};
    RogueRun& run = game.survivor_run;
    std::unique_ptr<RenderContext> context = std::make_unique<RenderContext>(12.0F, 1.05F, -0.32F);
    Canvas& canvas = context->frame_colour;

    void draw_hud() {
        canvas.fill(GRASS);
        roguelike::draw_hud(game, *context);
    }
    void add_boss(int32_t health, int32_t max_health, float appear_timer = 0) {
        Actor boss;
        boss.big = true;
        boss.hit_points = health;
        boss.max_hp = max_health;
        boss.appear_timer = appear_timer;
        game.actors.push_back(boss);
    }
};

} // namespace

TEST(SurvivorDrawing, PanelHasHeaderSeparatorAndShadow) {
    Canvas canvas(GRASS);
    roguelike::draw_framed_panel(canvas, 10, 38, 350, 256, RED, BLUE, 22, WHITE);
    EXPECT_EQ(canvas.at(100, 40), WHITE);
    EXPECT_EQ(canvas.at(100, 59), WHITE);
    EXPECT_EQ(canvas.at(100, 60), RED);
    EXPECT_EQ(canvas.at(100, 61), BLUE);
    EXPECT_EQ(canvas.at(350, 38), GRASS);
    EXPECT_EQ(canvas.at(350, 39), colour::pixel(10, 8, 16));
    EXPECT_EQ(canvas.at(350, 256), colour::pixel(10, 8, 16));
    EXPECT_EQ(canvas.at(351, 256), GRASS);

    roguelike::draw_framed_panel(canvas, 10, 38, 350, 256, RED, BLUE, 0, WHITE);
    EXPECT_EQ(canvas.at(100, 40), BLUE);
    EXPECT_EQ(canvas.at(100, 60), BLUE);
}

TEST(SurvivorDrawing, SelectedFrameIgnoresItsBorderColour) {
    Canvas red, blue;
    roguelike::draw_card_frame(red, 10, 10, 60, 30, true, RED);
    roguelike::draw_card_frame(blue, 10, 10, 60, 30, true, BLUE);
    EXPECT_EQ(red, blue);
}

TEST(SurvivorDrawing, EpicBadgeHasADitheredRing) {
    constexpr uint32_t GOLD = colour::pixel(248, 192, 72), DARK = colour::pixel(20, 18, 30);
    Canvas canvas(GRASS);
    roguelike::draw_card_badge(canvas, 100, 100, PRISM, RED, 2);
    EXPECT_EQ(canvas.at(112, 100), GOLD);
    EXPECT_EQ(canvas.at(110, 100), RED);
    EXPECT_EQ(canvas.at(110, 101), DARK);
    EXPECT_EQ(canvas.at(109, 100), DARK); // inside the ring
    roguelike::draw_card_badge(canvas, 100, 100, PRISM, RED, 1);
    EXPECT_EQ(canvas.at(110, 100), DARK);
}

TEST(SurvivorDrawing, PixelsOffTheCanvasAreSkipped) {
    for (const auto& [x, y] : {std::pair{-3, 277}, {358, -2}, {-500, 100}, {100, 900}}) {
        Canvas canvas(GRASS);
        roguelike::draw_framed_panel(canvas, x, y, x + 9, y + 9, RED, BLUE, 3, WHITE);
        roguelike::draw_card_frame(canvas, x, y, x + 9, y + 9, true, RED);
        roguelike::draw_card_badge(canvas, x, y, KEG, RED, 2);
        roguelike::draw_flame_counter(canvas, x, y, 2);
        roguelike::draw_padlock(canvas, x, y, true);
        roguelike::draw_coin(canvas, x, y);
        for (int row = 20; row < 260; ++row) ASSERT_EQ(canvas.at(row, row), GRASS);
    }
}

TEST_F(SurvivorScreen, HudPromptsTheAbilityOrItsCooldown) {
    draw_hud();
    EXPECT_TRUE(shows(canvas, 295, 9, "[A] ROLL", colour::pixel(255, 244, 188)));
    EXPECT_EQ(canvas.at(287, 10), GRASS);
    EXPECT_EQ(canvas.at(288, 10), colour::pixel(HEROES[0].palette[0]));

    run.hero = 7; // the fourth
    draw_hud();
    EXPECT_TRUE(shows(canvas, 281, 9, "[A] KEG HOP", colour::pixel(255, 244, 188)));

    run.ability_cooldown_left = 1.26F;
    draw_hud();
    EXPECT_TRUE(shows(canvas, 295, 9, "[A] 1.3s", colour::pixel(156, 154, 174)));
}

TEST_F(SurvivorScreen, HudShowsWholeSecondsOfABuff) {
    run.buff = Buff::Fury;
    run.buff_time = 2.1F;
    draw_hud();
    EXPECT_TRUE(shows(canvas, 186, 9, "FURY 3s", colour::pixel(252, 134, 58)));
    EXPECT_EQ(canvas.at(232, 18), colour::pixel(72, 66, 82));
    EXPECT_EQ(canvas.at(233, 18), GRASS);
}

TEST_F(SurvivorScreen, HudShowsTheFirstBossThatHasAppeared) {
    constexpr uint32_t FILLED = colour::pixel(224, 52, 62), EMPTY = colour::pixel(54, 34, 42);
    struct Case {
        int32_t health, max_health;
        uint32_t wave;
        std::string_view text;
        int32_t filled;
    };
    for (const Case& c : {Case{50, 200, 8, "SUNSTONE BEHEMOTH  50/200", 57}, // 56.5 pixels
                          Case{-4, 200, 25, "THE ECLIPSE HEART  0/200", 0},
                          Case{300, 200, 9, "ECLIPSE BOSS  300/200", 226}, Case{0, 0, 9, "ECLIPSE BOSS  0/1", 0}}) {
        game.actors.clear();
        game.wave = c.wave;
        add_boss(1, 1, 0.5F);
        add_boss(c.health, c.max_health);
        add_boss(1, 1);
        draw_hud();
        EXPECT_TRUE(shows_centred(canvas, 27, c.text, colour::pixel(255, 232, 118))) << c.text;
        int32_t filled = 0;
        for (int x = 67; x < 293; ++x) filled += canvas.at(x, 40) != EMPTY && (x != 180 || c.filled > 113);
        EXPECT_EQ(filled, c.filled) << c.text;
        EXPECT_EQ(canvas.at(180, 40), colour::pixel(255, 232, 128));
        EXPECT_EQ(canvas.at(67, 40), c.filled > 0 ? FILLED : EMPTY);
    }
    game.actors.clear();
    add_boss(1, 1, 0.5F);
    draw_hud();
    EXPECT_EQ(canvas.at(180, 40), GRASS);

    add_boss(1, 1);
    game.record.high_score = true;
    game.best_score = 123456;
    draw_hud();
    EXPECT_EQ(canvas.at(65, 30), GRASS) << "the best score ends there";
    EXPECT_NE(canvas.at(66, 30), GRASS);
}

TEST_F(SurvivorScreen, HudBeginsAtItsUsualPlaceWithoutHearts) {
    game.record.id = CHAMPIONSHIP_ID; // which has no chips
    game.record.mode = CartMode::cricket;
    draw_hud();
    EXPECT_EQ(canvas.at(76, 10), colour::pixel(196, 162, 74));
}

TEST_F(SurvivorScreen, CrateIsLabelledOnceItHasLanded) {
    game.record.wave_mode = WaveMode::survivor;
    game.phase = CartPhase::Play;
    run.crate_kind = Buff::Haste;
    run.crate_height = 0.2F;
    EXPECT_FALSE(roguelike::crate_word(game));
    run.crate_height = 0.05F;
    EXPECT_EQ(roguelike::crate_word(game).value().text, "CRATE");
    run.crate_progress = 0.456F;
    EXPECT_EQ(roguelike::crate_word(game).value().text, "46%");

    EXPECT_EQ(roguelike::plates_end(game), 24);
    add_boss(1, 1);
    EXPECT_EQ(roguelike::plates_end(game), 49);
}

TEST_F(SurvivorScreen, RunOverTellsHowTheRunEnded) {
    constexpr uint32_t FALLEN = colour::pixel(226, 86, 82), WON = colour::pixel(104, 226, 255);
    constexpr uint32_t DAWN = colour::pixel(255, 224, 78);
    struct Case {
        CartPhase phase;
        uint8_t flames;
        bool new_flame, true_ending;
        std::string_view title;
        uint32_t colour;
        std::string_view lanterns;
        uint32_t acts = 3;
    };
    game.record.wave_mode = WaveMode::survivor;
    game.stages.assign(3, game.record);
    for (const Case& c : {
             Case{CartPhase::Lost, 0, false, false, "FALLEN IN BATTLE", FALLEN, "Light 3 more lantern(s) for True End"},
             Case{CartPhase::Lost, 0xF7, false, false, "FALLEN IN BATTLE", FALLEN,
                  "3/3 Lit! Clear Wave 24 for Eclipse Heart!"},
             Case{CartPhase::Won, 2, false, false, "ACT III CONQUERED!", WON,
                  "GORM's lantern lit. Win with a new hero!"},
             Case{CartPhase::Won, 15, true, false, "ACT III CONQUERED!", WON, "GORM'S BLUE LANTERN LIT! (3/3)"},
             Case{CartPhase::Won, 1, true, false, "ACT I CONQUERED!", WON, "GORM'S BLUE LANTERN LIT! (1/3)", 1},
             Case{CartPhase::Lost, 7, true, true, "TRUE ENDING · DAWN RETURNS!", DAWN,
                  "All 3 Blue Flames broke the Eclipse!"},
         }) {
        game.phase = c.phase;
        game.stage = c.acts - 1;
        run.hero = 1;
        run.meta.flames = c.flames;
        run.new_flame = c.new_flame;
        run.true_ending_reached = c.true_ending;
        roguelike::draw_run_over(game, canvas);
        EXPECT_TRUE(shows_centred(canvas, 52, c.title, c.colour)) << c.title;
        EXPECT_TRUE(shows_centred(canvas, 132, c.lanterns, colour::pixel(172, 222, 246))) << c.lanterns;
    }
}

TEST_F(SurvivorScreen, RunOverPromisesNoLanternsWhereOtherStagesFollow) {
    game.record.wave_mode = WaveMode::survivor;
    game.stages.assign(2, game.record);
    game.stages[1].wave_mode = WaveMode::arcade;
    game.phase = CartPhase::Lost;
    roguelike::draw_run_over(game, canvas);
    EXPECT_FALSE(shows_centred(canvas, 132, "Light 3 more lantern(s) for True End", colour::pixel(172, 222, 246)));
}

TEST_F(SurvivorScreen, RunOverShowsScoreAndChoice) {
    constexpr uint32_t SELECTED = colour::pixel(255, 230, 88);
    game.score = 4210;
    game.new_best = true;
    run.run_coins = 31;
    run.meta.coins = 127;
    run.over_choice = 1;
    roguelike::draw_run_over(game, canvas);
    EXPECT_TRUE(shows_centred(canvas, 94, "SCORE 4210 (HI!)   +31 (127)", colour::pixel(255, 226, 86)));
    EXPECT_NE(canvas.at(40, 220), SELECTED);
    EXPECT_EQ(canvas.at(184, 220), SELECTED);
}

TEST_F(SurvivorScreen, CardChooserNamesTheSlainBossOfAnAct) {
    const auto title = [&](uint32_t wave, uint32_t stage) {
        game.wave = wave;
        game.stage = stage;
        roguelike::draw_card_chooser(game, canvas);
        for (const std::string_view text : {"ACT 1 BOSS SLAIN!", "WAVE 7 CLEARED", "WAVE 24 CLEARED"}) {
            if (shows_centred(canvas, 45, text, colour::pixel(255, 228, 92))) return text;
        }
        return std::string_view();
    };
    game.stages.assign(3, game.record);
    EXPECT_EQ(title(8, 0), "ACT 1 BOSS SLAIN!");
    EXPECT_EQ(title(7, 0), "WAVE 7 CLEARED");
    EXPECT_EQ(title(24, 2), "WAVE 24 CLEARED");
}

TEST_F(SurvivorScreen, CardChooserShowsStacksAndLevels) {
    run.card_offer = {FAN, COIL};
    run.card_stacks[FAN] = 2;
    run.meta.card_levels[FAN] = 5;
    run.meta.card_levels[COIL] = 4;
    roguelike::draw_card_chooser(game, canvas);
    EXPECT_TRUE(shows(canvas, roguelike::centred(20, 102, "STACK x3"), 226, "STACK x3", colour::pixel(186, 166, 134)));
    EXPECT_TRUE(shows(canvas, roguelike::centred(129, 102, "NEW"), 226, "NEW", colour::pixel(78, 188, 246)));
    EXPECT_EQ(canvas.at(92, 216), colour::pixel(255, 224, 78));
    EXPECT_EQ(canvas.at(187, 216), colour::pixel(98, 222, 255));
    EXPECT_EQ(canvas.at(201, 216), colour::pixel(44, 42, 60));
    EXPECT_EQ(canvas.at(289, 150), colour::pixel(20, 18, 30)); // no third card

    run.card_stacks[FAN] = 9; // there are no more
    roguelike::draw_card_chooser(game, canvas);
    EXPECT_TRUE(shows(canvas, roguelike::centred(20, 102, "STACK x9"), 226, "STACK x9", colour::pixel(186, 166, 134)));
}

TEST_F(SurvivorScreen, UpgradesStandInARowOverTheDarkenedWorld) {
    constexpr uint32_t BORDER = colour::pixel(94, 90, 108), SELECTED = colour::pixel(255, 224, 72);
    constexpr uint32_t VEILED = colour::pixel(90 * 34 / 256, 130 * 34 / 256, 90 * 44 / 256);
    game.wave_state.upgrade_choices.assign(3, {"orbit", "ORBIT BLADE", "Spinning guard", "SHIELD", {176, 134, 232}});
    game.wave_state.upgrade_cursor = 1;
    canvas.fill(GRASS);
    modes::draw_wave_upgrade_choice(game, canvas);
    EXPECT_EQ(canvas.at(15, 100), GRASS);
    EXPECT_EQ(canvas.at(21, 100), VEILED);
    EXPECT_EQ(canvas.at(22, 100), BORDER);
    EXPECT_EQ(canvas.at(121, 100), BORDER);
    EXPECT_EQ(canvas.at(122, 100), VEILED);
    EXPECT_EQ(canvas.at(131, 100), SELECTED);
    EXPECT_EQ(canvas.at(238, 100), BORDER);
    EXPECT_TRUE(shows(canvas, 162, 180, "[A] GO", colour::pixel(255, 226, 92)));
}

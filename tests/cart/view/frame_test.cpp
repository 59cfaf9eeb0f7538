#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"
#include "engine/cart/view/view.h"
#include "engine/render/colour.h"
#include "engine/scene/scene.h"
#include "engine/script/interpreter.h"
#include "engine/ui/colours.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t GROUND = 0xFF507090;

// A stage on bare ground, without a bake.
struct Stage {
    CartGame game;
    RenderContext context{0, 1.05F, -0.32F};

    explicit Stage(std::string_view cart = R"({"auto_scene": false, "entities": [{"name": "A", "at": [[3, -3]]}]})")
        : game(cart::load_cart(cart).value()) {
        game.rebake = false;
        game.phase = CartPhase::Play;
        game.clock = 4.5F;
        game.play_time = 4; // the arrow over the player is gone
        context.static_colour.fill(GROUND);
        context.clear_colour = 0xFF010203;
        for (Actor& actor : game.actors) actor.alive = false;
    }
    const Canvas& picture() {
        game.render(context);
        return context.frame_colour;
    }
    auto count(uint32_t pixel) { return std::ranges::count(picture(), pixel); }
};

} // namespace

TEST(CartFrame, AHurtPlayerBlinksUnlessAnAbilityRuns) {
    Stage stage;
    stage.game.clock = 4.04F; // 14 x clock = 56.56
    const Canvas whole = stage.picture();
    EXPECT_NE(whole, stage.context.static_colour);
    stage.game.player.hurt_timer = 1;
    EXPECT_EQ(stage.picture(), stage.context.static_colour);
    stage.game.survivor_run.ability_time = 0.1F;
    EXPECT_EQ(stage.picture(), whole);
}

TEST(CartFrame, ShakingMovesTheWholePicture) {
    Stage stage;
    for (const float clock : {4.5F, 4.53F, 4.56F, 4.59F, 4.62F, 4.65F}) {
        stage.game.clock = clock;
        stage.game.shake_timer = 0;
        const Canvas still = stage.picture();
        stage.game.shake_timer = 1;
        stage.game.shake_strength = 0.4F; // less than a pixel
        EXPECT_EQ(stage.picture(), still);
        stage.game.shake_strength = 7;
        const int dx = static_cast<int>(std::round(std::sin(67 * clock) * 7));
        const int dy = static_cast<int>(std::round(std::cos(53 * clock) * 7));
        Canvas expected(stage.context.clear_colour);
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) {
                if (inside_frame(x - dx, y - dy)) expected.at(x, y) = still.at(x - dx, y - dy);
            }
        }
        EXPECT_EQ(stage.picture(), expected) << dx << ' ' << dy;
    }
}

TEST(CartFrame, FoesOfAWaveThatTakeSeveralHitsHaveABar) {
    Stage stage;
    Actor& foe = stage.game.actors[0];
    foe.alive = true;
    stage.game.record.entities[0].role = EntityRole::foe;
    stage.game.record.wave_mode = WaveMode::arcade;
    constexpr uint32_t FILL = colour::pixel(232, 74, 62);
    constexpr uint32_t EMPTY = colour::pixel(64, 48, 54);
    foe.max_hp = 4;
    foe.hit_points = 2;
    EXPECT_EQ(stage.count(FILL), 16);
    EXPECT_EQ(stage.count(EMPTY), 16);
    foe.elite = true;
    EXPECT_EQ(stage.count(colour::pixel(248, 168, 44)), 22);
    foe.big = true;
    EXPECT_EQ(stage.count(EMPTY), 0);
    foe = {.hit_points = 1, .max_hp = 1};
    stage.game.record.entities[0].hp = 1;
    EXPECT_EQ(stage.count(EMPTY), 0);
}

TEST(CartFrame, NoFigureInTheOpenCountsAsHidden) {
    Stage stage;
    for (int y = 0; y < FRAME_HEIGHT; ++y) { // a plain
        const float along = (static_cast<float>(y) + 0.5F - stage.context.centre_y) / 5;
        std::fill_n(&stage.context.static_depth.at(0, y), FRAME_WIDTH, stage.context.elev_cos * along);
    }
    CartEntity& entity = stage.game.record.entities[0];
    stage.game.actors[0].alive = true;
    const auto is_marked = [&] {
        entity.role = EntityRole::hazard; // which has no mark
        const Canvas bare = stage.picture();
        entity.role = EntityRole::foe;
        return stage.picture() != bare;
    };
    for (const EntityLook look : {EntityLook::blob, EntityLook::box, EntityLook::creature, EntityLook::heart}) {
        for (const float size : {0.45F, 1.1F, 1.5F}) {
            entity.look = look;
            entity.size = size;
            EXPECT_FALSE(is_marked()) << static_cast<int>(look) << ' ' << size;
        }
    }
    stage.context.static_depth.fill(30); // behind a house
    EXPECT_TRUE(is_marked());
}

TEST(CartFrame, TheViewOfABattleStaysOnItsBoard) {
    constexpr int SIZE = 1200; // of the world's picture
    const auto look_from = [](int cols, int rows, int col, int row) {
        Stage stage(text::format(R"({{"auto_scene": false, "tactics": {{"cols": {}, "rows": {}}},
                                     "entities": [{{"name": "A", "role": "unit", "at": [[0, 0]]}}]}})", cols, rows));
        stage.game.tactics->cursor_col = col;
        stage.game.tactics->cursor_row = row;
        const float half_x = static_cast<float>(cols) * TACTICS_CELL / 2;
        const float half_y = static_cast<float>(rows) * TACTICS_CELL / 2;
        const Vec2 corner = cart_render::project(SIZE, SIZE, stage.context, -half_x, half_y, 0); // the leftmost
        return corner - cart_render::window_target(stage.game, stage.context, SIZE, SIZE);
    };
    const Vec2 middle = look_from(11, 7, 5, 3);
    EXPECT_GT(middle.x, 0) << "the board fits";
    for (const auto& [col, row] : {std::pair{0, 0}, {0, 6}, {10, 6}}) {
        EXPECT_NEAR(look_from(11, 7, col, row).x, middle.x, 0.1) << col;
        EXPECT_NEAR(look_from(11, 7, col, row).y, middle.y, 0.1) << col;
    }
    EXPECT_LT(look_from(14, 10, 7, 5).x, -30);
    EXPECT_NEAR(look_from(14, 10, 0, 9).x, 0, 0.1) << "nothing beyond it";
}

TEST(CartFrame, AnArrowShowsAtFirstWhoThePlayerIs) {
    constexpr uint32_t FILL = 0xFF0AD6FF;
    Stage stage;
    EXPECT_EQ(stage.count(FILL), 0);
    stage.game.play_time = 1; // after a long intro
    const auto top = [&] { return std::ranges::find(stage.picture(), FILL) - stage.picture().begin(); };
    const auto on_the_ground = top() / FRAME_WIDTH;
    stage.game.player.height = 3; // 26 pixels
    EXPECT_EQ(top() / FRAME_WIDTH, on_the_ground - 26);
}

TEST(CartFrame, AnArmedPlayerWalksOnMovingLegs) {
    Stage stage(R"({"auto_scene": false, "player": {"action": "swing"}})");
    ASSERT_EQ(stage.game.record.player.action, PlayerAction::swing);
    stage.game.player.walk.blend = 1;
    const Canvas first = stage.picture();
    stage.game.player.walk.phase = 1.5F;
    EXPECT_NE(stage.picture(), first);
    stage.game.player.swing_timer = 0.1F; // a stroke takes the whole body
    const Canvas stroke = stage.picture();
    stage.game.player.walk.phase = 0;
    EXPECT_EQ(stage.picture(), stroke);
}

TEST(CartFrame, ABoltHasARedTailAndABrightTip) {
    const ScopedSetting no_ink(RENDER_SETTINGS.ink_pct, 0);
    Stage stage;
    stage.game.projectiles.push_back({.at = {5, 0}, .velocity = {9, 0}, .life = 1});
    const Canvas& picture = stage.picture();
    for (const uint32_t colour : {colour::rgb(224, 92, 68), colour::rgb(218, 212, 198), colour::rgb(255, 246, 186)}) {
        const Ramp ramp = shade_ramp(colour);
        EXPECT_TRUE(std::ranges::any_of(ramp, [&](uint32_t shade) { return std::ranges::count(picture, shade) > 0; }));
    }
}

TEST(CartFrame, APopupWiderThanTheScreenShowsItsStart) {
    Stage stage;
    stage.game.popups.push_back({.text = std::string(70, 'H'), .at = {40, -40}, .colour = 0xFF11EE22});
    const Canvas& picture = stage.picture();
    int first = FRAME_WIDTH;
    for (int i = 0; i < static_cast<int>(FRAME_PIXELS); ++i) {
        if (picture[static_cast<size_t>(i)] == 0xFF11EE22) first = std::min(first, i % FRAME_WIDTH);
    }
    EXPECT_EQ(first, 4);
}

TEST(CartFrame, ACustomCartDrawsItsSceneWithItsOwnProgram) {
    Stage stage(R"({"script_mode": "custom", "script":
        "size = 2 function update(dt) end function draw(t) ball(0, 0, 2, size, {255, 0, 0}) end"})");
    ASSERT_TRUE(stage.game.script);
    stage.game.scene = std::make_unique<CompiledScene>(scene::compile_scene({}).value());
    for (int frame = 0; frame < 2; ++frame) EXPECT_GT(stage.count(colour::pixel(255, 0, 0)), 0);
    EXPECT_TRUE(script::has_function(*stage.game.script, "update"));
    EXPECT_FALSE(script::has_function(stage.game.scene->program, "update"));
}

TEST(CartFrame, ScriptColoursHaveRedInTheThirdByte) {
    Stage stage;
    stage.game.ui_list.push_back(UiRect{10, 10, 4, 4, 0xFF8000});
    EXPECT_EQ(stage.picture().at(11, 11), colour::pixel(255, 128, 0));
}

TEST(CartFrame, ScriptTextsAreOutlinedSoThatTheyCanBeRead) {
    const auto dark_pixels = [](uint32_t text_colour) {
        Stage stage;
        stage.game.ui_list.push_back(UiText{"-", 10, 10, text_colour});
        int count = 0;
        for (int y = 8; y < 20; ++y) {
            for (int x = 8; x < 18; ++x) count += ui::is_dark(stage.picture().at(x, y));
        }
        return count;
    };
    EXPECT_EQ(dark_pixels(0x202020), 5);      // a dash without its outline
    EXPECT_GT(dark_pixels(0xFFFFFF), 2 * 5);
}

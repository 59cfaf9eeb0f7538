#include "games/kurvane/game.h"

#include "engine/base/file.h"
#include "engine/render/load_progress.h"
#include "engine/render/render_context.h"
#include "games/kurvane/models.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using namespace kurvane_drift;

using MenuUpdate = void (*)(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth);

// Menus need neither models nor a track.
struct RaceMenus : testing::Test {
    fs::path folder = fs::temp_directory_path() / text::format("keplow-race-{}", ::getpid());
    std::unique_ptr<KurvaneDriftGame> game;
    Synth synth;

    RaceMenus() {
        ::setenv("KEPLOW_SAVE_DIR", folder.c_str(), 1);
        game = std::make_unique<KurvaneDriftGame>();
    }
    ~RaceMenus() override {
        ::unsetenv("KEPLOW_SAVE_DIR");
        fs::remove_all(folder);
    }

    void press(MenuUpdate update, Button button) {
        Buttons buttons;
        buttons.held.*button = true;
        update(*game, buttons, synth);
    }
    RaceCareer saved() const { return save::load_race_career(folder); }
};

} // namespace

TEST_F(RaceMenus, ALockedCarIsLookedAtButNotDriven) {
    press(update_showroom, &HeldButtons::left);
    EXPECT_EQ(game->career.selected_car, 5);
    EXPECT_FALSE(fs::exists(save::race_career_path(folder)));

    press(update_showroom, &HeldButtons::a);
    EXPECT_EQ(game->toast, "UNLOCK DRIVER FIRST!");
    EXPECT_EQ(game->screen, RaceScreen::Showroom);

    press(update_showroom, &HeldButtons::right);
    EXPECT_EQ(game->career.selected_car, 0);
    EXPECT_TRUE(fs::exists(save::race_career_path(folder)));
}

TEST_F(RaceMenus, TheExactPriceIsEnough) {
    game->career.coins = 419;
    game->career.selected_car = 1;
    game->showroom_row = 1;
    press(update_showroom, &HeldButtons::a);
    EXPECT_EQ(game->toast, "NEED 420 YEN TO UNLOCK!");
    EXPECT_FALSE(game->career.has_car(1));

    game->career.coins = 420;
    press(update_showroom, &HeldButtons::a);
    EXPECT_EQ(game->toast, "UNLOCKED GORO!");
    EXPECT_TRUE(saved().has_car(1));
    EXPECT_EQ(saved().coins, 0U);

    game->career.coins = 450;
    game->stage = 1;
    game->showroom_row = 2;
    press(update_showroom, &HeldButtons::a);
    EXPECT_EQ(game->toast, "STAGE 2 UNLOCKED!");
    EXPECT_TRUE(saved().has_stage(1));
    EXPECT_EQ(saved().coins, 0U);
}

TEST_F(RaceMenus, ARefusalEndsWithWhatItWasAbout) {
    struct Case {
        MenuUpdate update;
        uint32_t row;
        Button away;
    };
    for (const Case& each : {Case{update_showroom, 1, &HeldButtons::right}, {update_showroom, 2, &HeldButtons::right},
                             {update_showroom, 1, &HeldButtons::x}, {update_garage, 0, &HeldButtons::r1},
                             {update_garage, 0, &HeldButtons::down}, {update_garage, 0, &HeldButtons::b}}) {
        game->showroom_row = each.row;
        game->show_toast("NEED 420 YEN TO UNLOCK!", 1.4F);
        press(each.update, each.away);
        EXPECT_EQ(game->toast_time, 0) << each.row;
    }
}

TEST_F(RaceMenus, UpgradesEndAtTheCarsCap) {
    game->career.coins = 1000;
    const auto buy = [this] {
        press(update_garage, &HeldButtons::a);
        return game->toast;
    };
    EXPECT_EQ(buy(), "TWIN TURBO -> LV 1/3!");
    EXPECT_EQ(buy(), "TWIN TURBO -> LV 2/3!");
    EXPECT_EQ(buy(), "TWIN TURBO -> LV 3/3!");
    EXPECT_EQ(buy(), "CAR CAP MAXED (LV 3/3)!");
    EXPECT_EQ(saved().coins, 220U);
    press(update_garage, &HeldButtons::left);
    EXPECT_EQ(game->garage_part, 4U);
    game->career.coins = 100;
    EXPECT_EQ(buy(), "NEED 120 YEN (HAVE 100)");
}

TEST_F(RaceMenus, RacingOnTakesTheNextStageIfThereIsOne) {
    const auto race_on_from = [this](uint32_t stage, bool next_unlocked) {
        game->stage = stage;
        game->race.next_stage_unlocked = next_unlocked;
        game->screen = RaceScreen::Results;
        const MenuUpdate update = [](auto& g, auto& buttons, auto& s) { update_results(g, buttons, s, 0.3F); };
        press(update, &HeldButtons::x); // still meant for the race
        EXPECT_EQ(game->screen, RaceScreen::Results);
        press(update, &HeldButtons::a);
        EXPECT_EQ(game->screen, RaceScreen::Racing);
        return game->stage;
    };
    EXPECT_EQ(race_on_from(0, true), 1U);
    EXPECT_EQ(race_on_from(1, false), 1U);
    EXPECT_EQ(race_on_from(5, true), 5U);
}

TEST_F(RaceMenus, AResetKeepsWhatCouldNotBeSaved) {
    const auto context = std::make_unique<RenderContext>(0, 1.3F, -0.12F);
    game->track.road.resize(1); // nothing to build
    game->car_models.resize(1);
    game->scenery_models.resize(1);

    ASSERT_TRUE(file::write(folder, "a file in the folder's place"));
    game->career.coins = 77;
    game->save_career();
    game->reset(*context);
    EXPECT_EQ(game->career.coins, 77U);
    EXPECT_FALSE(game->write_records());

    fs::remove(folder);
    EXPECT_TRUE(game->write_records()); // as whoever leaves the game
    game->career.coins = 0;
    game->reset(*context);
    EXPECT_EQ(game->career.coins, 77U);
}

TEST_F(RaceMenus, BuildsItsWorldAnewOnceThatWasDropped) {
    const auto context = std::make_unique<RenderContext>(0, 1.3F, -0.12F);
    game->track.road.resize(1);
    game->car_models.resize(1);
    game->screen = RaceScreen::PitWall;
    game->drop_world();
    game->reset(*context);
    EXPECT_EQ(game->screen, RaceScreen::Showroom);
    EXPECT_EQ(game->track.road.size(), TRACK_SAMPLES);
    ASSERT_EQ(game->car_sprites.size(), CAR_TABLE.size());
    EXPECT_EQ(game->car_sprites.back().frames.size(), 40U);
}

TEST_F(RaceMenus, AnotherSkyBakesTheSpritesOverSeveralFrames) {
    const auto context = std::make_unique<RenderContext>(0, 1.3F, -0.12F);
    StackModel model(2, 2, 2);
    model.fill_box(0, 0, 0, 2, 2, 2, colour::OPAQUE, 0);
    model.finalize();
    game->car_models = {model, model};
    game->car_sprites.resize(2);

    press(update_showroom, &HeldButtons::l1);
    EXPECT_EQ(game->sky, SkyPreset::day);
    const auto baked_after = [&](int updates) {
        for (int i = 0; i < updates; ++i) game->update(*context, {}, synth, 0.03F);
        return std::pair(game->car_sprites[0].frames.size(), game->car_sprites[1].frames.size());
    };
    EXPECT_EQ(baked_after(3), std::pair(size_t{0}, size_t{0}));
    EXPECT_EQ(baked_after(1), std::pair(size_t{40}, size_t{0}));
    EXPECT_TRUE(game->bake_active);
    EXPECT_EQ(baked_after(3), std::pair(size_t{40}, size_t{40}));
    EXPECT_FALSE(game->bake_active);

    std::vector<float> progress;
    install_load_progress_hook([&](float done) { progress.push_back(done); });
    game->prepare_sprite_bakes(); // all at once: the player sees how far it is
    install_load_progress_hook({});
    EXPECT_EQ(progress, (std::vector<float>{0, 0.5F, 1}));
}

TEST(RaceCars, GlassShinesAndLampsDoNot) {
    for (uint32_t car = 0; car < CAR_TABLE.size(); ++car) {
        const StackModel model = kurvane_models::build_car_model(car);
        size_t lamps = 0;
        size_t glass = 0;
        for (size_t voxel = 0; voxel < model.solid.size(); ++voxel) {
            if (model.emissive[voxel]) {
                ++lamps;
                ASSERT_EQ(model.gloss[voxel], 0) << car;
            }
            glass += model.gloss[voxel] == 3;
        }
        EXPECT_GT(lamps, 0U) << car;
        EXPECT_GT(glass, 0U) << car;
    }
    EXPECT_EQ(kurvane_models::build_car_model(6).color, kurvane_models::build_car_model(0).color);
}

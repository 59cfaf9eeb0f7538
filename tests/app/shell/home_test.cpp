#include "tests/app/shell/app_fixture.h"

#include "app/menus/settings.h"
#include "app/menus/settings_files.h"
#include "engine/ui/colours.h"
#include "tests/app/full_card.h"

using Home = AppFixture;

namespace {

void go_to(uint32_t& row, DisplayRow target) { row = static_cast<uint32_t>(target); }

} // namespace

TEST_F(Home, ActsOnceOnAButtonThatIsHeld) {
    Buttons buttons;
    buttons.held.down = true;
    app.step(buttons, 0.016F);
    buttons.previous = buttons.held;
    app.step(buttons, 0.016F);
    EXPECT_EQ(app.home_row, 1U);
    press(&HeldButtons::up);
    press(&HeldButtons::up);
    EXPECT_EQ(app.home_row, 6U);
    EXPECT_TRUE(press(&HeldButtons::a).quit);
    EXPECT_EQ(game(0).updates, 5);
    EXPECT_EQ(game(0).resets, 1);
}

TEST_F(Home, ResetsTheGameBehindTheMenuWhenItIsAnother) {
    wait();
    app.ctx.sprites.resize(1);
    app.current = 1;
    wait();
    EXPECT_EQ(game(1).resets, 1);
    EXPECT_EQ(game(0).drops, 1); // there is no room for both worlds
    EXPECT_TRUE(app.ctx.sprites.empty());
}

TEST_F(Home, LiesOnTheWorldOfTheGameAndNotOnItsPanels) {
    for (const auto& [mode, displays] : {std::pair{AppMode::Home, 0}, {AppMode::Library, 0}, {AppMode::Playing, 1}}) {
        app.mode = mode;
        wait();
        EXPECT_EQ(game(0).displays, displays) << static_cast<int>(mode);
    }
}

TEST_F(Home, KeepsTheFrameRateOfTheScreenThatAStepBeginsWith) {
    using namespace std::chrono_literals;
    app.home_row = 1;
    EXPECT_EQ(press(&HeldButtons::start).frame_period, 16'667us);
    EXPECT_EQ(app.mode, AppMode::Zumlets);
    EXPECT_EQ(wait().frame_period, 33ms);
}

TEST_F(Home, ForgetsAToastWhoseTimeIsOver) {
    app::show_toast(app, "Game saved", 0.01F);
    wait(0.016F);
    EXPECT_FALSE(app.toast);
}

TEST_F(Home, StepsThroughTheSettings) {
    const ui::ThemeScope theme;
    app.open.settings = true;
    press(&HeldButtons::left);
    EXPECT_TRUE(!app.synth.music_on && !app.synth.muted);
    press(&HeldButtons::a);
    EXPECT_TRUE(!app.synth.music_on && app.synth.muted);
    app.synth.tones.clear();
    press(&HeldButtons::right);
    EXPECT_TRUE(app.synth.music_on && !app.synth.muted);
    EXPECT_EQ(app.synth.tones.size(), 1U);

    app.settings_row = 1;
    press(&HeldButtons::left);
    EXPECT_EQ(ui::theme_index(), 7U);
    EXPECT_EQ(app.background, 14U);
    EXPECT_TRUE(app.settings_changed);

    // Without updates the fifth row is the last.
    app.settings_row = 5;
    press(&HeldButtons::right);
    EXPECT_EQ(app.settings_row, 4U);
    EXPECT_TRUE(app.open.settings);
    press(&HeldButtons::a);
    EXPECT_FALSE(app.open.settings || app.settings_changed);
}

TEST_F(Home, TellsWhenTheCardKeepsNoSettingAndNoStar) {
    const FullCard card;
    app.open.settings = true;
    press(&HeldButtons::right);
    EXPECT_EQ(app.toast.value().text, "Not kept for next time. Is the card full?");
    app.toast.reset();
    app.open.settings = false;
    app::enter_library(app);
    press(&HeldButtons::select);
    EXPECT_TRUE(app.toast);
}

struct DisplaySettings : AppFixture {
    const GraphicsSettings before = ui::graphics_settings();

    DisplaySettings() {
        ui::apply_graphics_settings({});
        app.open.settings = app.open.display = true;
    }
    ~DisplaySettings() override { ui::apply_graphics_settings(before); }
};

TEST_F(DisplaySettings, StopsPercentagesAtTheirEndsAndWrapsThemWithA) {
    struct Case {
        uint8_t before;
        Button button;
        uint8_t after;
    };
    go_to(app.display_row, DisplayRow::InkStrength);
    for (const Case& c : std::initializer_list<Case>{{0, &HeldButtons::left, 0},
                                                     {5, &HeldButtons::left, 0},
                                                     {95, &HeldButtons::right, 100},
                                                     {90, &HeldButtons::a, 100},
                                                     {95, &HeldButtons::a, 0},
                                                     {100, &HeldButtons::a, 0}}) {
        ui::apply_graphics_settings({.ink_pct = c.before});
        press(c.button);
        EXPECT_EQ(ui::graphics_settings().ink_pct, c.after) << int{c.before};
    }
    EXPECT_TRUE(file::fs::exists(folder / "graphics.txt"));
    EXPECT_FALSE(app.display_dirty);
}

TEST_F(DisplaySettings, BuildsTheWorldAnewOnlyWhenThatShowsAChangeAndNeverUnderAPlayer) {
    struct Case {
        DisplayRow row;
        AppMode mode;
        int resets;
    };
    for (const Case& c : std::initializer_list<Case>{{DisplayRow::Paper, AppMode::Home, 0},
                                                     {DisplayRow::Framing, AppMode::Home, 0},
                                                     {DisplayRow::Dithering, AppMode::Home, 1},
                                                     {DisplayRow::Reset, AppMode::Home, 1},
                                                     {DisplayRow::Dithering, AppMode::Playing, 0}}) {
        app.mode = AppMode::Home;
        app::show_current_game(app);
        app.mode = c.mode;
        app.open.display = true;
        game(0).resets = 0;
        go_to(app.display_row, c.row);
        press(&HeldButtons::a);
        press(&HeldButtons::b);
        EXPECT_EQ(game(0).resets, c.resets) << static_cast<int>(c.row);
        EXPECT_TRUE(app.open.settings && !app.open.display && !app.display_dirty);
    }
}

TEST_F(DisplaySettings, EachRowChangesSomethingThatTheCardKeeps) {
    const auto end = static_cast<uint32_t>(DisplayRow::Reset);
    for (auto row = static_cast<uint32_t>(DisplayRow::InkStrength); row < end; ++row) {
        ui::apply_graphics_settings({});
        app.display_row = row;
        press(&HeldButtons::a);
        const GraphicsSettings changed = ui::graphics_settings();
        EXPECT_NE(changed, GraphicsSettings()) << row;
        ui::apply_graphics_settings({});
        app::load_graphics_settings(app.data);
        EXPECT_EQ(ui::graphics_settings(), changed) << row;
    }
}

#include "app/update/releases.h"
#include "app/update/status.h"
#include "engine/ui/colours.h"
#include "tests/app/shell/app_fixture.h"
#include "tests/ui/shown.h"

using State = OtaStatus::State;

struct UpdateScreen : AppFixture {
    UpdateScreen() {
        app.ota = std::make_unique<OtaHandle>();
        app.ota->folder = folder / ".update";
    }
    OtaHandle& ota() { return *app.ota; }
    void set_status(State state, std::string version = "9.0.0") {
        OtaStatus status{.state = state, .manifest = {}, .text = version};
        status.manifest.version = version;
        status.manifest.size = 6'291'456;
        ota::set_status(*ota().shared, std::move(status));
    }
};

TEST_F(UpdateScreen, AnnouncesNewsOnce) {
    struct Case {
        State state;
        std::optional<std::string> skipped, rolled_back;
        bool opens;
    };
    for (const Case& c : std::initializer_list<Case>{{State::Idle, {}, {}, false},
                                                     {State::Checking, "8.0.0", "8.0.0", true},
                                                     {State::Available, {}, {}, true},
                                                     {State::Available, "8.0.0", {}, true},
                                                     {State::Available, "9.0.0", "9.0.0", false}}) {
        ota() = {.folder = folder, .skipped = c.skipped, .rolled_back = c.rolled_back};
        set_status(c.state);
        wait();
        EXPECT_EQ(ota().update_screen_open, c.opens);
        press(&HeldButtons::b);
        wait();
        EXPECT_FALSE(ota().update_screen_open);
        EXPECT_FALSE(c.opens && ota().rolled_back);
    }
}

TEST_F(UpdateScreen, ConfirmsTheTrialAfterAWhileOrAtTheEnd) {
    for (int i = 0; i < 7; ++i) wait(1);
    EXPECT_FALSE(ota().trial_confirmed);
    wait(1);
    EXPECT_TRUE(ota().trial_confirmed);

    ota().trial_confirmed = false;
    ota().trial_clock = 0;
    app.home_row = 6;
    EXPECT_TRUE(press(&HeldButtons::a).quit);
    EXPECT_TRUE(ota().trial_confirmed);

    ota().trial_confirmed = false;
    app.switch_off();
    EXPECT_TRUE(ota().trial_confirmed);
}

TEST_F(UpdateScreen, DrawsTheProgressOfADownload) {
    set_status(State::Downloading);
    ota().shared->status.bytes = 3'145'728;
    ota().update_screen_open = true;
    wait();
    const Canvas& canvas = app.ctx.frame_colour;
    EXPECT_EQ(canvas.at(42 + 137, 195), ui::theme_colour(ui::BLUE));
    EXPECT_EQ(canvas.at(42 + 138, 195), 0xFFC4D0D6);
    EXPECT_EQ(app::update_summary(app), "Downloading 50%");
}

TEST_F(UpdateScreen, SaysWhyACheckFailed) {
    set_status(State::CheckFailed, "not signed by a known key");
    ota().update_screen_open = true;
    wait();
    EXPECT_TRUE(shows(app.ctx.frame_colour, 42, 84 + 2 * 14, "not signed by a known key", ui::GREY));
    set_status(State::CheckFailed, std::string(ota::CANT_WRITE)); // where no Wi-Fi helps
    wait();
    EXPECT_TRUE(shows(app.ctx.frame_colour, 42, 84 + 14, ota::CANT_WRITE, ui::GREY));
}

TEST_F(UpdateScreen, TakesNoPressThatWasMeantForTheMenuBelow) {
    set_status(State::Staged);
    ota().rolled_back = "8.0.0";
    wait();
    ASSERT_TRUE(ota().update_screen_open);
    EXPECT_FALSE(press(&HeldButtons::a).quit);
    wait(1);
    EXPECT_TRUE(press(&HeldButtons::a).quit);
}

TEST_F(UpdateScreen, RestartsOnlyWhenTheGameIsSaved) {
    set_status(State::Staged);
    ota().update_screen_open = true;
    app.mode = AppMode::Playing;
    game(0).saves = true;
    ASSERT_TRUE(file::write(folder, "a file where the folder should be"));
    const auto asks = [&](std::string_view question) {
        return shows(app.ctx.frame_colour, 42, 84 + 3 * 14, question, 0xFF283AAA);
    };
    testing::internal::CaptureStderr();
    app.pause.question = PauseAction::Quit; // another question, which the pause menu asked
    EXPECT_FALSE(press(&HeldButtons::a).quit);
    EXPECT_TRUE(asks("Save error! A again quits unsaved"));
    press(&HeldButtons::b);
    EXPECT_FALSE(asks("Save error! A again quits unsaved"));
    ota().update_screen_open = true;
    EXPECT_FALSE(press(&HeldButtons::a).quit);
    EXPECT_FALSE(press_again_at_once(&HeldButtons::a).quit);
    EXPECT_TRUE(press(&HeldButtons::a).quit); // the player insists

    file::fs::remove(folder);
    app.quit = false;
    press(&HeldButtons::b);
    ota().update_screen_open = game(0).long_run = true;
    EXPECT_FALSE(press(&HeldButtons::a).quit);
    wait(9); // the question stays as long as it counts
    EXPECT_TRUE(asks("Give up this game? Press A again"));
    EXPECT_TRUE(press(&HeldButtons::a).quit);
    testing::internal::GetCapturedStderr();
}

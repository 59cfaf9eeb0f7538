#include "tests/app/shell/app_fixture.h"

#include "engine/cart/cart_game.h"
#include "engine/save/files.h"
#include "engine/ui/colours.h"
#include "tests/ui/shown.h"

namespace {

using H = HeldButtons;

struct Play : AppFixture {
    Play() { start("first"); }

    void start(std::string_view id) {
        app.games = fake_games({id});
        game(0).saves = true;
        app.mode = AppMode::Playing;
        app.play.clock = 0;
    }
    void choose(PauseAction action) {
        if (!app.open.pause) press(&H::start);
        const auto items = ui::app_pause_items(true, true, "");
        app.pause.row = static_cast<uint32_t>(std::ranges::find(items, action, &AppPauseItem::action) - items.begin());
        press(&H::a);
    }
    bool saved() { return file::fs::exists(save::game_save_path(folder, app.games[0]->id())); }
    // Nothing can be written below a file.
    void break_saving() {
        file::fs::create_directories(folder);
        ASSERT_TRUE(file::write(folder / "full", ""));
        app.data = folder / "full";
    }
};

} // namespace

TEST_F(Play, ShowsTheLoadingScreenForAMomentInAnotherStyle) {
    const SignStyle style = app.sign.look.sign_style;
    app.mode = AppMode::Home;
    app::launch(app);
    app::start_launching(app);
    EXPECT_NE(app.sign.look.sign_style, style);
    wait(0.2F);
    wait(-1);
    wait(0.2F);
    EXPECT_EQ(app.mode, AppMode::Launching);
    wait();
    EXPECT_EQ(app.mode, AppMode::Playing);
    EXPECT_EQ(game(0).resets, 1);
    EXPECT_EQ(app.shown_game, &game(0));
    EXPECT_EQ(LOADING_STYLE, -1);
}

TEST_F(Play, PlaysTheTuneOfEachStageThatBegins) {
    game(0).mood = MusicMood::waltz;
    wait();
    EXPECT_EQ(app.synth.music.mood, MusicMood::waltz);
}

TEST_F(Play, ForgetsTheSaveOnlyForARestart) {
    choose(PauseAction::Restart);
    EXPECT_EQ(app.mode, AppMode::Launching);
    EXPECT_FALSE(app.play.resume || app.open.pause);
    EXPECT_TRUE(saved()); // the handheld may be switched off now
    wait(1);
    wait();
    EXPECT_EQ(app.mode, AppMode::Playing);
    EXPECT_TRUE(app.play.resume);
}

TEST_F(Play, AsksBeforeASaveIsLost) {
    // A restart loses only what is saved while it is played.
    for (const auto& [action, id] : {std::pair{PauseAction::ResetSave, "first"}, {PauseAction::Restart, "grellmoor"}}) {
        start(id);
        choose(action);
        EXPECT_FALSE(app.pause.message.empty());
        press(&H::down);
        press(&H::up); // the question is gone
        EXPECT_TRUE(app.pause.message.empty());
        press(&H::a);
        press_again_at_once(&H::a);
        EXPECT_EQ(app.mode, AppMode::Playing) << id;
        press(&H::a);
        EXPECT_EQ(app.mode, AppMode::Launching) << id;
    }
}

TEST_F(Play, TakesAFewButtonsFromTheGame) {
    press(&H::a);
    EXPECT_EQ(game(0).updates, 1);
    press(&H::y);
    press(&H::r2);
    EXPECT_TRUE(app.synth.muted && !app.full_screen);
    game(0).owner = SelectOwner::Game;
    press(&H::select);
    EXPECT_EQ(game(0).updates, 2);
    game(0).owner = SelectOwner::Shell;
    press(&H::select);
    EXPECT_TRUE(app.open.game_menu);
    press(&H::start);
    EXPECT_TRUE(app.open.pause && !app.open.game_menu);
    choose(PauseAction::Rules);
    EXPECT_TRUE(app.open.rules);
    press(&H::start);
    EXPECT_FALSE(app.open.rules || app.open.pause);
}

TEST_F(Play, AsksBeforeALongRunIsLost) {
    for (const PauseAction action : {PauseAction::Restart, PauseAction::Exit, PauseAction::Quit}) {
        app.mode = AppMode::Playing;
        game(0).long_run = true;
        choose(action);
        EXPECT_TRUE(app.open.pause && !app.quit);
        EXPECT_EQ(app.pause.message, "Give up this game? Press A again");
        press(&H::b);
        game(0).long_run = false;
        choose(action);
        EXPECT_TRUE(app.quit || !app.open.pause);
    }
}

TEST_F(Play, TheGamesOwnMenuAsksAsWell) {
    game(0).menu.items = {{.label = "", .value = "", .description = "", .id = "x"}};
    game(0).long_run = true;
    for (const PauseReply::Code code : {PauseReply::Restart, PauseReply::SaveAndExit}) {
        app.mode = AppMode::Playing;
        game(0).reply = {code};
        for (int i = 0; i < 2; ++i) { // the question is forgotten with the menu
            press(&H::select);
            press(&H::a);
            press_again_at_once(&H::a);
            EXPECT_TRUE(app.open.game_menu);
            wait(9); // the question stays as long as it counts
            EXPECT_TRUE(shows(app.ctx.frame_colour, 46, 151, "Give up this game? Press A again", ui::BLUE));
            if (i == 0) press(&H::b);
        }
        press(&H::a);
        EXPECT_NE(app.mode, AppMode::Playing);
    }
    app.mode = AppMode::Playing;
    game(0).keeps_records = false;
    press(&H::select);
    press(&H::a);
    EXPECT_TRUE(shows(app.ctx.frame_colour, 46, 151, "Save error! A again leaves unsaved", ui::RED));
}

TEST_F(Play, AnswersTheGamesMenu) {
    struct Case {
        PauseReply reply;
        bool menu_open;
        AppMode mode = AppMode::Playing;
    };
    using enum PauseReply::Code;
    for (const Case& c : std::initializer_list<Case>{{{None}, true},
                                                     {{Resume}, false},
                                                     {{Restart}, false, AppMode::Launching},
                                                     {{Settings}, true},
                                                     {{Rules}, false},
                                                     {{SaveGame}, true},
                                                     {{StateSlots}, true},
                                                     {{LoadSlot, 1}, true}, // is empty
                                                     {{SaveSlot, 1}, true},
                                                     {{LoadSlot, 1}, false},
                                                     {{SaveAndExit}, false, AppMode::Home}}) {
        app::close_pages(app);
        app.mode = AppMode::Playing;
        game(0).menu.items = {{.label = "", .value = "", .description = "", .id = "x"}};
        game(0).reply = c.reply;
        press(&H::select);
        press(&H::a);
        EXPECT_EQ(app.open.game_menu, c.menu_open) << c.reply.code;
        EXPECT_EQ(app.mode, c.mode) << c.reply.code;
        EXPECT_EQ(app.open.settings, c.reply.code == Settings);
        EXPECT_EQ(app.open.rules, c.reply.code == Rules);
        EXPECT_EQ(app.open.slots, c.reply.code == StateSlots);
    }
}

TEST_F(Play, ClosesTheGamesMenuInItsLastRow) {
    PauseMenu& menu = game(0).menu;
    menu.close_row = true;
    menu.live = 1;
    for (const std::string_view id : {"a", "b", "c"}) {
        menu.items.push_back({.label = "", .value = "", .description = "", .id = id, .enabled = id != "b"});
    }
    press(&H::select);
    const int updates = game(0).updates;
    for (const Button button : {&H::x, &H::down, &H::a, &H::up, &H::up}) press(button);
    EXPECT_EQ(app.game_menu_row, 3U);
    EXPECT_EQ(game(0).updates, updates + 5); // the game goes on behind its menu
    press(&H::a);
    EXPECT_FALSE(app.open.game_menu);
    EXPECT_EQ(game(0).chosen, "a");
}

TEST_F(Play, KeepsStatesInSlots) {
    choose(PauseAction::SaveStates);
    press(&H::down);
    press(&H::x);
    EXPECT_EQ(app.slots.message, "Slot 2 is empty");
    press(&H::a);
    EXPECT_EQ(app.slots.message, "Saved state to Slot 2");
    EXPECT_TRUE(app.slots.list[1].present);
    press(&H::x);
    EXPECT_FALSE(app.open.slots || app.open.pause);
    choose(PauseAction::SaveStates);
    press(&H::up);
    press(&H::down);
    press(&H::down);
    press(&H::y);
    EXPECT_EQ(app.slots.message, "Cleared Slot 2");
    EXPECT_FALSE(app.slots.list[1].present);
    press(&H::b);
    EXPECT_TRUE(app.open.pause && !app.open.slots);
}

TEST_F(Play, TellsWhenLeavingDidNotSave) {
    choose(PauseAction::Exit);
    EXPECT_EQ(app.mode, AppMode::Home);
    EXPECT_TRUE(saved() && !app.toast && app.synth.music.hub_music);

    app.mode = AppMode::Playing;
    game(0).keeps_records = false;
    choose(PauseAction::Exit);
    EXPECT_EQ(app.mode, AppMode::Playing);
    game(0).keeps_records = true;
    break_saving();
    choose(PauseAction::Quit);
    EXPECT_FALSE(app.quit);
    EXPECT_TRUE(shows(app.ctx.frame_colour, 76, 209, "Save error! A again quits unsaved", ui::RED));
    choose(PauseAction::Quit);
    EXPECT_TRUE(app.quit);
    choose(PauseAction::Exit);
    EXPECT_EQ(app.mode, AppMode::Playing);
    EXPECT_EQ(app.pause.message, "Save error! A again leaves unsaved");
    choose(PauseAction::Exit);
    EXPECT_EQ(app.mode, AppMode::Home);
}

TEST_F(Play, IsSavedWhenTheHandheldIsSwitchedOff) {
    app.mode = AppMode::Home; // behind which the game moves by itself
    app.switch_off();
    EXPECT_FALSE(saved());
    app.mode = AppMode::Playing;
    press(&H::start);
    EXPECT_TRUE(app.open.pause);
    app.switch_off();
    EXPECT_TRUE(saved());
}

TEST_F(Play, ResetsWhatACartRemembers) {
    CartRecord record;
    record.persistent = true;
    record.script = "function update(dt) end";
    auto cart = std::make_unique<CartGame>(std::move(record));
    const CartGame& game = *cart;
    app.games[0] = std::move(cart);
    app::launch(app);
    wait(1);
    wait();
    EXPECT_TRUE(game.keeps_records);
    app::leave_game(app);
    EXPECT_FALSE(game.keeps_records); // it goes on behind the menu
    app.mode = AppMode::Playing;
    dynamic_cast<CartGame&>(*app.games[0]).memory["gold"] = 7;
    press(&H::start);
    app.pause.row = 2;
    for (int i = 0; i < 2; ++i) app::update_pause_menu(app, {.held = {.a = true}, .previous = {}});
    EXPECT_TRUE(game.memory.empty());
    EXPECT_EQ(app.mode, AppMode::Launching);
}

TEST_F(Play, SavesEveryHalfMinuteOfPlayWhatIsNew) {
    start("grellmoor");
    wait(29);
    press(&H::start);
    wait(5);
    press(&H::b);
    EXPECT_FALSE(saved());
    wait(1.5F);
    EXPECT_TRUE(saved());
    break_saving();
    wait(20);
    EXPECT_FALSE(app.toast);
    wait(20);
    EXPECT_EQ(app.toast.value().text, "Autosave failed");

    start("cart");
    app.data = folder;
    wait(31);
    ASSERT_TRUE(saved());
    const auto written = [&] { return file::fs::last_write_time(save::game_save_path(folder, "cart")); };
    const auto before = written();
    wait(31);
    EXPECT_EQ(written(), before);
}

TEST_F(Play, TakesAPictureForTheCardOnce) {
    const auto thumb = app::thumb_path(folder, "first");
    wait(4);
    EXPECT_FALSE(file::fs::exists(thumb));
    wait();
    EXPECT_TRUE(file::fs::exists(thumb));
    EXPECT_TRUE(app.card_images["first"]);
    file::fs::remove(thumb);
    wait();
    EXPECT_FALSE(file::fs::exists(thumb));
}

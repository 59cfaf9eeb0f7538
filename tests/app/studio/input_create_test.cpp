#include "app/studio/update.h"

#include "app/studio/actions.h"
#include "engine/ui/colours.h"
#include "tests/app/studio/creator_fixture.h"
#include "tests/ui/shown.h"

namespace {

constexpr std::string_view GAME = R"({"type":"game","id":"other-name","title":"Fox Post"})";

struct StudioCreate : CreatorFixture {
    ui::ThemeScope theme;

    StudioExit press(studio::InputHandler handle, Button button) {
        Buttons buttons;
        buttons.held.*button = true;
        return handle(studio, {buttons, synth, 0});
    }
    void press(studio::InputHandler handle, std::initializer_list<Button> buttons) {
        for (const Button button : buttons) press(handle, button);
    }
    void cook() { studio.jobs.list.emplace_back().status = "running"; }
    bool row_shows(int y, std::string_view title) const {
        Canvas canvas;
        studio.draw(canvas);
        return shows(canvas, 40, y, title, ui::INK);
    }
};

constexpr Button UP = &HeldButtons::up, DOWN = &HeldButtons::down, LEFT = &HeldButtons::left,
                 RIGHT = &HeldButtons::right, A = &HeldButtons::a, B = &HeldButtons::b, X = &HeldButtons::x,
                 Y = &HeldButtons::y, R1 = &HeldButtons::r1;

} // namespace

TEST_F(StudioCreate, HomeLeadsToTheWizardUnlessSomethingIsCooking) {
    studio.selection = 7; // counts as the last row
    press(studio::input_home, DOWN);
    EXPECT_EQ(studio.selection, 0U);
    cook();
    press(studio::input_home, A);
    EXPECT_EQ(studio.screen, StudioScreen::Home);
    EXPECT_EQ(studio.notice, "Something is already cooking in your oven");
    studio.jobs.list.clear();
    press(studio::input_home, A);
    EXPECT_EQ(studio.screen, StudioScreen::NewCreation);
    EXPECT_EQ(studio.idea.kind, CreationKind::Game);
    studio.selection = 3;
    EXPECT_EQ(press(studio::input_home, A).kind, StudioExit::Kind::Leave);
}

TEST_F(StudioCreate, HomeMakesZumletsOrThemes) {
    studio.selection = 1;
    press(studio::input_home, A);
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::Idea));
    EXPECT_EQ(studio.idea.kind, CreationKind::Theme);

    studio.zumlet_dir = folder / "zumlets";
    studio.wizard.setting = 5;
    press(studio::input_home, A);
    EXPECT_EQ(studio.screen, StudioScreen::NewCreation);
    EXPECT_EQ(studio.idea.kind, CreationKind::Zumlet);
    EXPECT_EQ(studio.wizard.setting, 0U);

    studio.ai_config.credits = 0;
    studio.selection = 1;
    press(studio::input_home, A);
    EXPECT_EQ(studio.screen, StudioScreen::CreditShop);
}

TEST_F(StudioCreate, HomeTellsWhatIsCooking) {
    EXPECT_TRUE(row_shows(61, "Create a Theme"));
    EXPECT_TRUE(row_shows(101, "Back"));
    cook();
    EXPECT_TRUE(row_shows(107, "Back")); // below a detail
    studio.zumlet_dir = folder / "zumlets";
    EXPECT_TRUE(row_shows(61, "Create a Zumlet"));
}

TEST_F(StudioCreate, WizardStepsThroughChoices) {
    studio.selection = 3; // a text
    press(studio::input_wizard, LEFT);
    EXPECT_EQ(studio.wizard.setting, 0U);
    studio.selection = 4;
    press(studio::input_wizard, LEFT);
    EXPECT_EQ(studio.wizard.setting, 9U);
    for (int i = 0; i < 10; ++i) press(studio::input_wizard, A);
    EXPECT_EQ(studio.wizard.setting, 9U);

    studio.idea.kind = CreationKind::Zumlet;
    studio.selection = 2;
    press(studio::input_wizard, {LEFT, LEFT});
    EXPECT_EQ(studio.wizard.pacing, 3U);
    press(studio::input_wizard, {DOWN, A});
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::Idea));
    EXPECT_EQ(studio.idea.kind, CreationKind::Zumlet);
}

TEST_F(StudioCreate, WizardShowsTheChoices) {
    studio.screen = StudioScreen::NewCreation;
    studio.selection = 1;
    studio.wizard.setting = 12;
    studio.wizard.inspired_by = "  ";
    EXPECT_TRUE(row_shows(87, "Genres (optional): None  ▸"));
    EXPECT_TRUE(row_shows(107, "Inspired by (optional): None"));
    EXPECT_TRUE(row_shows(127, "Setting (optional): ◂ Neon Rain Night ▸"));
    studio.wizard.genres = {0, 2, 99};
    EXPECT_TRUE(row_shows(87, "Genres (optional): Action, Arcade  ▸"));
    studio.wizard.genres = {0, 2, 6, 11};
    EXPECT_TRUE(row_shows(87, "Genres (optional): Action, Arcade +2  ▸"));
    studio.idea.kind = CreationKind::Zumlet;
    studio.selection = 0;
    EXPECT_TRUE(row_shows(67, "Mood: ◂ Snowy Dusk ▸"));
    studio.wizard.engine_previews.resize(4); // they open up below the engine
    EXPECT_TRUE(row_shows(131, "Mood: ◂ Snowy Dusk ▸"));
}

TEST_F(StudioCreate, GenresAreAGrid) {
    studio.wizard.genre_cursor = 29;
    press(studio::input_genres, RIGHT);
    EXPECT_EQ(studio.wizard.genre_cursor, 27U);
    press(studio::input_genres, DOWN);
    EXPECT_EQ(studio.wizard.genre_cursor, 0U);
    press(studio::input_genres, {LEFT, UP});
    EXPECT_EQ(studio.wizard.genre_cursor, 29U);

    studio.wizard.genres = {1, 5};
    for (const uint32_t genre : {3, 5, 30}) studio::toggle_genre(studio.wizard.genres, genre);
    EXPECT_EQ(studio.wizard.genres, (std::vector<uint32_t>{1, 3}));
}

TEST_F(StudioCreate, LeavingDoneTellsTheApp) {
    const auto finish = [&](StudioExit::Kind kind) {
        studio.screen = StudioScreen::Done;
        studio.idea.kind = CreationKind::Game;
        studio.work.finished = CreationEntry{"Fox Post", "", std::string(GAME), "ai-1"};
        auto cart = std::make_unique<CartRecord>();
        cart->title = "Fox Post";
        studio.work.pending_exit = StudioExit{.kind = kind, .cart = std::move(cart), .id = "loop-1", .open = true};
    };
    using enum StudioExit::Kind;
    finish(PlayCart);
    EXPECT_EQ(press(studio::input_done, A).kind, PlayCart);
    EXPECT_EQ(press(studio::input_done, A).kind, Stay); // it was taken
    finish(PlayCart);
    EXPECT_EQ(press(studio::input_done, B).kind, AddCart);
    EXPECT_EQ(studio.notice, "\"Fox Post\" is in Games");
    finish(OpenSaved);
    const StudioExit later = press(studio::input_done, B);
    EXPECT_EQ(later.kind, OpenSaved);
    EXPECT_EQ(later.id, "loop-1");
    EXPECT_FALSE(later.open);
    EXPECT_EQ(studio.notice, "New theme is in Themes");
    finish(PlayCart);
    EXPECT_EQ(press(studio::input_done, X).kind, AddCart);
    EXPECT_EQ(studio.screen, StudioScreen::Editor);
    finish(PlayCart);
    EXPECT_EQ(press(studio::input_done, Y).kind, AddCart);
    EXPECT_EQ(studio.idea.change_target->title, "Fox Post");
    EXPECT_FALSE(studio.idea.is_remix);
}

// The record takes the file's name, as in the app's catalogue, whatever id the cart gives itself.
TEST_F(StudioCreate, PlaysTheChosenCreation) {
    studio.creations = {{"Fox Post", "", std::string(GAME), "ai-1"}, {"Broken", "", "{", "ai-2"}};
    const StudioExit exit = press(studio::input_creations, A);
    ASSERT_EQ(exit.kind, StudioExit::Kind::PlayCart);
    EXPECT_EQ(exit.cart->id, "ai-1");

    cook(); // its row comes first
    EXPECT_EQ(press(studio::input_creations, A).kind, StudioExit::Kind::Stay);
    EXPECT_EQ(studio.notice, "Cooking on the server.. shows up here when ready");
    press(studio::input_creations, UP);
    EXPECT_EQ(studio.creations_cursor, 2U);
    studio.notice.clear();
    EXPECT_EQ(press(studio::input_creations, A).kind, StudioExit::Kind::Stay);
    EXPECT_NE(studio.notice, "");
}

TEST_F(StudioCreate, EditsOwnGamesAndRemixesOthers) {
    const std::string downloaded = R"({"type":"game","title":"Castle","share_id":"abcd"})";
    studio.creations = {{"Own", "", std::string(GAME), "ai-1"}, {"Castle", "", downloaded, "shared-abcd"},
                        {"Sample", "", std::string(GAME), std::nullopt}};
    press(studio::input_creations, X);
    EXPECT_EQ(studio.screen, StudioScreen::Editor);
    for (const auto& [row, button] : {std::pair{0U, R1}, {1U, X}, {2U, X}}) {
        studio.creations_cursor = row;
        press(studio::input_creations, button);
        EXPECT_EQ(studio.screen, keyboard_screen(TextField::Idea));
        EXPECT_EQ(studio.idea.change_target->title, studio.creations[row].title);
        EXPECT_TRUE(studio.idea.is_remix);
    }
    press(studio::input_creations, Y);
    EXPECT_EQ(studio.notice, "Built-in games cannot be shared.");
}

TEST_F(StudioCreate, AnEmptyListHasOneEmptyRow) {
    studio.creations_cursor = 4;
    for (const Button button : {DOWN, A, X, Y, R1}) {
        EXPECT_EQ(press(studio::input_creations, button).kind, StudioExit::Kind::Stay);
        EXPECT_EQ(studio.creations_cursor, 0U);
    }
    EXPECT_EQ(studio.notice, "");
}

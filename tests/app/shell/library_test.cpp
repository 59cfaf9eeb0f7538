#include "tests/app/shell/app_fixture.h"

#include "app/menus/settings_files.h"

namespace {

using H = HeldButtons;

// Carts are neither read nor deleted anywhere but in the test's own folder.
struct Library : AppFixture {
    Library() {
        ::setenv("KEPLOW_CARTS_DIR", (folder / "carts").c_str(), 1);
        app.games = fake_games({"ant", "bee", "cat", "dog"});
        app::enter_library(app);
    }
    ~Library() override { ::unsetenv("KEPLOW_CARTS_DIR"); }

    void press_all(std::initializer_list<Button> buttons) {
        for (const Button button : buttons) press(button);
    }
    const std::string& current() { return app.games[app.current]->id(); }
    std::string& search() { return app.library.filter.search_text; }
};

} // namespace

TEST_F(Library, TypesASearch) {
    press_all({&H::y, &H::up, &H::a});
    EXPECT_EQ(search(), "z");
    press_all({&H::down, &H::left, &H::down, &H::down, &H::down});
    EXPECT_EQ(app.library.key_col, 8U); // of the nine keys in the last row
    press_all({&H::a, &H::l1});
    EXPECT_EQ(search(), "");

    search() = std::string(27, 'a');
    press_all({&H::y, &H::y, &H::a});
    EXPECT_EQ(search(), std::string(27, 'a') + ' ');
    press_all({&H::x, &H::b});
    EXPECT_EQ(search().size(), 27U);
    EXPECT_FALSE(app.library.keyboard_open);
    EXPECT_TRUE(app.library.visible.empty());

    // Without games only a few buttons mean something.
    press_all({&H::a, &H::start, &H::l2, &H::select, &H::left});
    EXPECT_TRUE(app.mode == AppMode::Library && !app.open.rules && app.library.favourites.empty());
    press(&H::b);
    EXPECT_EQ(app.library.visible.size(), 4U);
    press(&H::b);
    EXPECT_EQ(app.mode, AppMode::Home);
}

TEST_F(Library, SelectsTheFirstGameThatAFilterLeaves) {
    press(&H::right);
    EXPECT_EQ(current(), "bee");
    press(&H::select);
    EXPECT_EQ(app::load_favourites(folder), std::vector<std::string>{"bee"});
    press(&H::right);
    app.library.filters_row = static_cast<uint32_t>(LibraryOption::StarredOnly);
    press_all({&H::r2, &H::left, &H::b});
    EXPECT_EQ(current(), "bee");
    press(&H::select);
    EXPECT_TRUE(app.library.visible.empty());
}

TEST_F(Library, StepsThroughTheViewsAndRemembersThem) {
    for (const LibraryView view : {LibraryView::Grid, LibraryView::List, LibraryView::Enlarged}) {
        press(&H::x);
        EXPECT_EQ(app.library.view, view);
        EXPECT_EQ(app::load_games_view(folder), view);
    }
}

TEST_F(Library, ShowsGamesThatHaveNoPreviewThemselves) {
    EXPECT_EQ(game(0).resets, 1);
    press_all({&H::right, &H::right});
    EXPECT_EQ(game(1).resets, 0); // only passed by
    press(&H::left);
    wait(0.5F);
    wait();
    EXPECT_EQ(game(1).resets, 1);
    EXPECT_EQ(game(1).updates, 2);

    // On the tile behind the last game the last selected one stays in view.
    press_all({&H::left, &H::left});
    EXPECT_TRUE(app.library.at_end_tile);
    EXPECT_EQ(current(), "ant");
    press_all({&H::select, &H::l2});
    EXPECT_TRUE(app.library.favourites.empty() && !app.open.rules);
    press(&H::left);
    EXPECT_EQ(current(), "dog");
}

TEST_F(Library, RendersTheCardOfAGameOnWhichTheSelectionRests) {
    int loading_pictures = 0;
    install_load_progress_hook([&](float) { ++loading_pictures; });
    app::reset_current_game(app);
    EXPECT_EQ(loading_pictures, 1);
    press(&H::x);
    for (int i = 0; i < 4; ++i) wait();
    EXPECT_EQ(app.card_images.size(), 4U);
    const int resets_before = game(0).resets;
    wait(0.7F);
    EXPECT_EQ(game(0).resets, resets_before + 1);
    EXPECT_EQ(loading_pictures, 1); // none covers the list
    install_load_progress_hook({});
    EXPECT_TRUE(app.card_images["ant"]);
    EXPECT_TRUE(file::fs::exists(app::thumb_path(folder, "ant")));
    EXPECT_FALSE(app.card_images["bee"]);

    // The home menu goes on with that world.
    const int resets = game(0).resets;
    press(&H::b);
    EXPECT_EQ(game(0).resets, resets);
}

TEST_F(Library, DeletesMarkedGamesAndKeepsTheSelection) {
    app.library.favourites = {"dog", "ant"};
    press_all({&H::right, &H::right}); // cat
    app.library.filters_row = static_cast<uint32_t>(LibraryOption::Delete);
    press_all({&H::r2, &H::a, &H::start});
    EXPECT_FALSE(app.library.delete_confirm_open); // nothing is marked
    press_all({&H::a, &H::a, &H::right, &H::a, &H::right, &H::a});
    EXPECT_EQ(app.library.delete_marks, (std::vector<std::string>{"dog", "ant"}));
    press_all({&H::left, &H::left, &H::start, &H::b, &H::start});
    press_again_at_once(&H::a);
    EXPECT_EQ(app.games.size(), 4U);
    press(&H::a);
    EXPECT_EQ(current(), "cat");
    EXPECT_EQ(app.games.size(), 2U);
    EXPECT_TRUE(app.library.favourites.empty());
    EXPECT_FALSE(app.library.delete_marks || app.library.delete_confirm_open);
    EXPECT_FALSE(app.toast);
}

TEST_F(Library, SaysWhenTheCardKeepsMarkedGames) {
    file::fs::create_directories(folder / "carts/ant.json/stuck");
    for (const std::string_view what : {"Not all were", "Nothing was"}) {
        app.library.delete_marks = {"ant", "bee"};
        press_all({&H::start, &H::a});
        EXPECT_EQ(app.toast.value().text, text::format("{} deleted. Is the card full?", what));
    }
}

TEST_F(Library, SurprisesWithAnyGame) {
    search() = "ant";
    app.library.filters_row = static_cast<uint32_t>(LibraryOption::Surprise);
    press_all({&H::r2, &H::right});
    EXPECT_EQ(app.mode, AppMode::Library);
    Random rng{0x5EED2026};
    press(&H::a);
    EXPECT_EQ(app.mode, AppMode::Launching);
    EXPECT_EQ(app.current, rng.below(4));
}

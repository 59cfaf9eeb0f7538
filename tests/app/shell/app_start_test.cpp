#include "app/shell/screens.h"
#include "app/studio/state.h"
#include "engine/cart/cart_game.h"
#include "engine/ui/colours.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <unistd.h>

namespace {

namespace fs = file::fs;

// A device with one cart, on which the player has hidden all that came with the program.
struct AppStart : testing::Test {
    static constexpr std::array<const char*, 6> FOLDERS{"KEPLOW_SAVE_DIR",       "KEPLOW_CARTS_DIR",
                                                        "KEPLOW_WALLPAPERS_DIR", "KEPLOW_THEMES_DIR",
                                                        "KEPLOW_THEME_PACKS_DIR", "KEPLOW_AI_DIR"};
    const fs::path folder = fs::temp_directory_path() / text::format("keplow-start-{}", ::getpid());
    const ui::ThemeScope theme;

    AppStart() {
        for (const char* name : FOLDERS) {
            ::setenv(name, (folder / name).c_str(), 1);
            fs::create_directories(folder / name);
        }
        ::setenv("KEPLOW_OTA", "0", 1);
        put("KEPLOW_CARTS_DIR/toy.json", R"({"title": "Toy"})");
        put("KEPLOW_SAVE_DIR/hidden_builtins.txt", "grellmoor\ntarnwick\nkurvane-drift\nquerlin-championship");
    }
    ~AppStart() override {
        for (const char* name : FOLDERS) ::unsetenv(name);
        ::unsetenv("KEPLOW_OTA");
        fs::remove_all(folder);
    }
    void put(std::string_view name, std::string_view text) { ASSERT_TRUE(file::write(folder / name, text)); }
};

} // namespace

TEST_F(AppStart, GoesWhereItIsTold) {
    struct Case {
        std::optional<std::string_view> target;
        AppMode mode;
    };
    for (const Case& c : std::initializer_list<Case>{{std::nullopt, AppMode::Home},
                                                     {"@elsewhere", AppMode::Home},
                                                     {"@back:home", AppMode::Studio},
                                                     {"@remix:abc", AppMode::Studio},
                                                     {"ab12", AppMode::Studio},
                                                     {"toy", AppMode::Launching},
                                                     {"No such game", AppMode::Launching}}) {
        const App app(c.target);
        EXPECT_EQ(app.mode, c.mode) << c.target.value_or("");
        ASSERT_EQ(app.games.size(), 1U);
        const bool launches = c.mode == AppMode::Launching;
        EXPECT_EQ(app.synth.music.hub_music, !launches);
        EXPECT_EQ(app.shown_game, launches ? nullptr : app.games[0].get());
        EXPECT_EQ(app.studio->screen == StudioScreen::OnlineLibrary, c.mode == AppMode::Studio);
    }
}

TEST_F(AppStart, BringsBackAHiddenGame) {
    const App app("tarnwick");
    EXPECT_EQ(app.mode, AppMode::Launching);
    EXPECT_EQ(app.games[app.current]->id(), "tarnwick");
    EXPECT_EQ(catalogue::read_hidden_builtins(app.data).size(), 3U);
}

TEST_F(AppStart, ReadsTheSettings) {
    put("KEPLOW_SAVE_DIR/ui_theme.txt", "10");
    put("KEPLOW_SAVE_DIR/favourites.txt", "toy\r\n\n x ");
    const App app;
    EXPECT_EQ(ui::theme_index(), 2U);
    EXPECT_EQ(app.background, 10U);
    EXPECT_EQ(app.library.favourites, (std::vector<std::string>{"toy", "x"}));
    EXPECT_EQ(app.studio->zumlet_dir, folder / "KEPLOW_WALLPAPERS_DIR");
}

TEST_F(AppStart, StaysMutedOverARestart) {
    {
        App app;
        EXPECT_FALSE(app.synth.muted);
        app::toggle_mute(app);
    }
    EXPECT_TRUE(App().synth.muted);
}

TEST_F(AppStart, AlwaysHasAGame) {
    fs::remove_all(folder / "KEPLOW_CARTS_DIR");
    const App app;
    ASSERT_EQ(app.games.size(), 1U);
    EXPECT_EQ(app.games[0]->id(), "grellmoor");
}

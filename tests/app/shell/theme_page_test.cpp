#include "tests/app/shell/app_fixture.h"

#include "engine/theme/catalogue.h"

namespace {

struct ThemePageTest : AppFixture {
    ThemePageTest() {
        app.theme_page.themes_dir = folder / "Themes";
        for (const std::string_view name : {"Dawn", "Dusk"}) {
            const file::fs::path path = folder / "packs" / name;
            file::fs::create_directories(path);
            EXPECT_TRUE(file::write(path / "config.json", "{}"));
            ThemePackInfo pack;
            pack.folder = pack.title = name;
            pack.path = path;
            app.theme_page.packs.push_back(pack);
        }
    }
};

TEST_F(ThemePageTest, CopiesThePackThatItShows) {
    app::enter_theme_page(app);
    ASSERT_EQ(app.mode, AppMode::ThemePacks);
    EXPECT_EQ(app.theme_page.installed, (std::vector{false, false}));
    press(&HeldButtons::left);
    EXPECT_EQ(app.theme_page.index, 1);
    press(&HeldButtons::a);
    EXPECT_EQ(app.theme_page.message, "Copied to Themes/Dusk");
    EXPECT_FALSE(app.theme_page.copy_failed);
    EXPECT_EQ(app.theme_page.installed, (std::vector{false, true}));
    press(&HeldButtons::r1);
    EXPECT_EQ(app.theme_page.index, 0);
    EXPECT_EQ(app.theme_page.message, "");

    app.theme_page.packs[0].path = folder / "gone";
    press(&HeldButtons::a);
    EXPECT_EQ(app.theme_page.message, "Copy failed: No such file or directory");
    EXPECT_TRUE(app.theme_page.copy_failed);

    press(&HeldButtons::b);
    EXPECT_EQ(app.mode, AppMode::Home);
    EXPECT_EQ(app.shown_game, app.games[0].get());
}

TEST_F(ThemePageTest, LeavesTheGamesWorldAsItStood) {
    wait();
    app.ctx.static_colour[0] = 7;
    app::enter_theme_page(app);
    app.ctx.static_colour[0] = 8;
    press(&HeldButtons::b);
    EXPECT_EQ(app.ctx.static_colour[0], 7U);
    EXPECT_EQ(game(0).restarts, 1);
}

TEST_F(ThemePageTest, StaysClosedWithoutPacks) {
    app.theme_page.packs.clear();
    app::enter_theme_page(app);
    EXPECT_EQ(app.mode, AppMode::Home);
}

} // namespace

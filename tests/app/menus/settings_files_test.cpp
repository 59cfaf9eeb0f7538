#include "app/menus/settings.h"
#include "app/menus/settings_files.h"
#include "engine/render/render_settings.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <unistd.h>

namespace {

namespace fs = file::fs;

struct SettingsFiles : testing::Test {
    const GraphicsSettings before = ui::graphics_settings();
    const fs::path folder = fs::temp_directory_path() / text::format("keplow-settings-{}", ::getpid());
    const fs::path data = folder / "data";

    ~SettingsFiles() override {
        ui::apply_graphics_settings(before);
        fs::remove_all(folder);
    }
    void put(std::string_view name, std::string_view text) {
        fs::create_directories(data);
        ASSERT_TRUE(file::write(data / name, text));
    }
    std::string content(std::string_view name) { return file::read(data / name).value_or("(none)"); }
    GraphicsSettings load(std::string_view graphics) {
        put("graphics.txt", graphics);
        app::load_graphics_settings(data);
        return ui::graphics_settings();
    }
};

} // namespace

TEST_F(SettingsFiles, ReadDisplaySettings) {
    using G = GraphicsSettings;
    struct Case {
        std::string_view text;
        uint8_t G::*field;
        uint8_t value;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"ink=bold\r\nink_pct=20\n", &G::ink_pct, 20},
             {" ink_pct = +7 ", &G::ink_pct, 7},
             {"dither_pct=250", &G::dither_pct, 100},
             {"dither_pct=300\ndither_pct=-5\ndither_pct=\ndither_pct", &G::dither_pct, 60},
             {"ink_tone=cool_slate\nink_tone=\nink_tone=Sepia", &G::ink_tone, 3},
             {"ao=deep", &G::ao_pct, 100},
             {"weathering=standard", &G::weathering_pct, 50},
             {"shadows=off", &G::shadow_pct, 0},
             {"shadow_pct=1\nshadows=soft", &G::shadow_pct, 70},
             {"lighting=brightest", &G::lighting, 1},
             {"lighting=off", &G::lighting, 3},
         }) {
        EXPECT_EQ(load(c.text).*c.field, c.value) << c.text;
    }
    EXPECT_FALSE(load("glow=yes").glow); // whatever is not a known yes
    EXPECT_TRUE(load("show_fps=true").show_fps);
    EXPECT_FALSE(load("soft_shadows=off\nshadows=off").soft_shadows);
    EXPECT_FALSE(load("shadows=hard").soft_shadows);
    EXPECT_EQ(load(""), GraphicsSettings());
}

TEST_F(SettingsFiles, WriteDisplaySettings) {
    const GraphicsSettings settings{.ink_pct = 0, .ink_tone = 2, .dither_pct = 10, .ao_pct = 20, .shadow_pct = 100,
                                    .soft_shadows = false, .classic_rim = true, .weathering_pct = 30, .lighting = 2,
                                    .glow = false, .show_fps = true};
    ui::apply_graphics_settings(settings);
    app::save_graphics_settings(data);
    EXPECT_EQ(content("graphics.txt"), "ink_pct=0\nink_tone=sepia\ndither_pct=10\nao_pct=20\nshadow_pct=100\n"
                                       "soft_shadows=off\nclassic_rim=on\nweathering_pct=30\nlighting=simple\n"
                                       "glow=off\nshow_fps=on\n");
    EXPECT_EQ(content("art_style.txt"), "classic");
    ui::apply_graphics_settings({});
    app::load_graphics_settings(data);
    EXPECT_EQ(ui::graphics_settings(), settings);
}

TEST_F(SettingsFiles, FallBackToTheOldArtStyle) {
    const GraphicsSettings environment{.ink_pct = 0, .dither_pct = 33, .glow = false};
    struct Case {
        std::string_view style;
        uint8_t ink_before, ink;
        bool rim;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"", 0, 0, true}, {"ink\n", 0, 70, false}, {"ink", 20, 20, false}, {"classic", 20, 0, true}}) {
        ui::apply_graphics_settings(environment);
        RENDER_SETTINGS.ink_pct = c.ink_before;
        RENDER_SETTINGS.classic_rim = 1;
        put("art_style.txt", c.style);
        app::load_graphics_settings(data);
        const GraphicsSettings now = ui::graphics_settings();
        EXPECT_EQ(now.ink_pct, c.ink) << c.style;
        EXPECT_EQ(now.classic_rim, c.rim) << c.style;
        EXPECT_EQ(now.dither_pct, 33) << c.style;
    }
}

TEST_F(SettingsFiles, KeepTheSmallOnes) {
    EXPECT_EQ(app::load_ui_theme(data), 0U);
    EXPECT_EQ(app::load_games_view(data), LibraryView::Enlarged);
    EXPECT_TRUE(app::load_favourites(data).empty());

    app::save_ui_theme(data, 5); // makes the folder
    EXPECT_EQ(app::load_ui_theme(data), 5U);
    fs::create_hard_link(data / "ui_theme.txt", data / "its place on the card");
    app::save_ui_theme(data, 6);
    EXPECT_EQ(content("its place on the card"), "6");
    app::save_games_view(data, LibraryView::Enlarged);
    app::save_games_view(data, LibraryView::List);
    EXPECT_EQ(content("games_view.txt"), "list"); // and nothing of what stood there
    EXPECT_EQ(app::load_games_view(data), LibraryView::List);
    const std::vector<std::string> ids{"b", "a", "b\xFF"}; // one bad byte loses no other line
    app::save_favourites(data, ids);
    EXPECT_EQ(content("favourites.txt"), "b\na\nb\xFF");
    EXPECT_EQ(app::load_favourites(data), ids);

    for (const auto& [music, muted] : {std::pair{true, false}, {false, false}, {true, true}, {false, true}}) {
        Synth set, started;
        set.music_on = music;
        set.muted = muted;
        app::save_sound_setting(data, set);
        app::load_sound_setting(data, started);
        EXPECT_TRUE(started.music_on == music && started.muted == muted) << content("sound.txt");
    }

    put("ui_theme.txt", " 10\n");
    EXPECT_EQ(app::load_ui_theme(data), 2U);
    put("ui_theme.txt", "4294967297");
    EXPECT_EQ(app::load_ui_theme(data), 0U);
    put("games_view.txt", std::string_view("grid\n\0\0\0", 8)); // a power cut left these zeros of a longer word
    EXPECT_EQ(app::load_games_view(data), LibraryView::Grid);
    put("games_view.txt", "Grid");
    EXPECT_EQ(app::load_games_view(data), LibraryView::Enlarged);
}

TEST_F(SettingsFiles, FindTheFirmwaresTheme) {
    put("active_theme.txt", "Fallback\n");
    put("a.json", R"({"theme": 3})");
    put("b.json", R"({"vol": 1, "theme" :  "/mnt/Themes/Night Sky//", })");
    const auto find = [&](const std::string& files) {
        ::setenv("KEPLOW_SYSTEM_JSON", files.c_str(), 1);
        return app::active_firmware_theme(data);
    };
    const std::string a = (data / "a.json").string(), b = (data / "b.json").string();
    EXPECT_EQ(find("/missing: :" + a + ":" + b), "Night Sky");
    EXPECT_EQ(find(a), "Fallback");
    ::unsetenv("KEPLOW_SYSTEM_JSON");
    EXPECT_EQ(app::active_firmware_theme(data), "Fallback");
    EXPECT_EQ(app::active_firmware_theme(folder), std::nullopt);
}

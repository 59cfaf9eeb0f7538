#include "engine/theme/catalogue.h"
#include "engine/theme/install.h"

#include "engine/base/file.h"
#include "engine/codec/png_enc.h"
#include "engine/theme/theme.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include <unistd.h>

namespace {

namespace fs = std::filesystem;

struct ThemePacks : testing::Test {
    fs::path folder = fs::temp_directory_path() / text::format("keplow-themes-{}", ::getpid());
    fs::path packs = folder / "packs";
    fs::path themes = folder / "card" / "Themes";

    ThemePacks() { fs::remove_all(folder); }
    ~ThemePacks() override { fs::remove_all(folder); }

    void write(const fs::path& path, std::string_view text) {
        fs::create_directories(path.parent_path());
        ASSERT_TRUE(file::write(path, text));
    }
    ThemePackInfo pack(const std::string& name) {
        ThemePackInfo pack;
        pack.folder = name;
        pack.path = packs / name;
        return pack;
    }
    std::string install(const ThemePackInfo& pack) {
        const Result<> installed = theme::install_theme_pack(pack, themes);
        return installed ? "installed" : installed.error();
    }
    std::vector<std::string> installed_names() {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(themes)) names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }
};

// In its lifetime "sync" only notes which folders of a pack it would flush, for the real one may take seconds.
struct FakeSync {
    fs::path flushed;
    std::string path_before = std::getenv("PATH");

    FakeSync(const fs::path& folder, const fs::path& themes) : flushed(folder / "flushed") {
        const std::string note = text::format("cd '{}' && echo .D* D* >> '{}'\n", themes.string(), flushed.string());
        EXPECT_TRUE(file::write(folder / "sync", "#!/bin/sh\n" + note));
        fs::permissions(folder / "sync", fs::perms::owner_all);
        ::setenv("PATH", folder.c_str(), 1);
    }
    ~FakeSync() { ::setenv("PATH", path_before.c_str(), 1); }
};

} // namespace

TEST_F(ThemePacks, ListsWhatTheFirmwareCouldUse) {
    EXPECT_EQ(theme::list_theme_packs(packs).size(), 2U); // the folder is missing

    write(packs / "a" / "config.json", R"({"name": "beta", "title": {"font": "x", "color": "##646464ff"}})");
    write(packs / "a" / "description.txt", "  Two lines\nof text\n");
    write(packs / "b" / "config.json", R"({"name": "Écru", "author": "Ann", "description": "", "grid": {}})");
    write(packs / "c" / "config.json", R"({"name": "éclair"})");
    write(packs / "Dusk" / "config.json", "no JSON at all");
    write(packs / ".hidden" / "config.json", "{}");
    write(packs / "latin" / "config.json", "{\"name\": \"caf\xE9\"}");
    write(packs / "empty" / "preview.png", "");
    write(packs / "config.json", "{}");
    const std::string& built_in = BUILT_IN_THEMES[1].pack_folder;
    write(packs / built_in / "config.json", "{}");

    const std::vector<ThemePackInfo> list = theme::list_theme_packs(packs);
    std::vector<std::string> titles;
    for (const ThemePackInfo& pack : list) titles.push_back(pack.title);
    const std::vector<std::string> sorted = {"beta", "Dusk", "éclair", "Écru", "Lighthouse Bay", "Blossom Railway"};
    ASSERT_EQ(titles, sorted);

    EXPECT_EQ(list[0].folder, "a");
    EXPECT_EQ(list[0].description, "Two lines\nof text");
    EXPECT_EQ(list[0].ink, (RGB{100, 100, 100}));
    EXPECT_EQ(list[0].card, (RGB{252, 246, 234}));
    EXPECT_EQ(list[1].ink, (RGB{240, 240, 240}));
    EXPECT_EQ(list[1].accent, (RGB{246, 206, 72}));
    EXPECT_EQ(list[1].card, (RGB{34, 40, 56}));
    EXPECT_EQ(list[3].author, "Ann");
    EXPECT_FALSE(list[3].builtin);
    EXPECT_EQ(list[4].builtin, 0U);
    EXPECT_FALSE(list[4].path);
    EXPECT_EQ(list[5].path, packs / built_in);
    EXPECT_TRUE(theme::pack_has_config(packs, "a"));
    EXPECT_FALSE(theme::pack_has_config(packs, "empty"));
}

TEST(ThemePackConfig, StringFieldsNeedNoSoundJson) {
    const std::pair<std::string_view, std::optional<std::string>> cases[] = {
        {R"("name" : "Dusk")", "Dusk"},
        {R"("name":"")", ""},
        {R"("name":"a\"b\n\\")", "a\"bn\\"},
        {R"(["name", {"name": "late"}])", std::nullopt}, // only the first one counts
        {R"("Name": "x")", std::nullopt},
        {R"("name": 5)", std::nullopt},
        {R"("name": "open)", std::nullopt},
        {R"("name": "open\)", std::nullopt},
        {R"("name": ")", std::nullopt},
        {R"("name")", std::nullopt},
    };
    for (const auto& [config, value] : cases) EXPECT_EQ(theme::json_string_field(config, "name"), value) << config;
}

TEST(ThemePackConfig, ColoursStandInTheirSection) {
    const std::pair<std::string_view, std::optional<RGB>> cases[] = {
        {R"("color": "#111111", "title": {"font": "f", "color": "#FFAA00"})", RGB{255, 170, 0}},
        {R"("title": {"color": "##ffaa0099")", RGB{255, 170, 0}},
        {R"("title": {"color": "#fa0"})", std::nullopt},
        {R"("title": {"color": "###"})", std::nullopt},
        {R"("title": {"color": "#ffaa0g"})", std::nullopt},
        {R"("title": {"at": {}, "color": "#ffaa00"})", std::nullopt},
    };
    for (const auto& [config, value] : cases) {
        EXPECT_EQ(theme::json_section_color(config, "title", "color"), value) << config;
    }
}

TEST_F(ThemePacks, PreviewsFitTheFrame) {
    constexpr uint32_t BACKGROUND = 0xFF112233;
    struct Case {
        uint32_t width, height;
        int left, top, shown_width, shown_height;
    };
    const Case cases[] = {
        {720, 560, 0, 0, 360, 280}, {640, 480, 0, 5, 360, 270}, {100, 50, 0, 50, 360, 180},
        {1, 1, 40, 0, 280, 280},    {550, 1, 0, 140, 359, 0},   {550, 275, 0, 50, 359, 179},
    };
    for (const Case& c : cases) {
        // Half transparent, with another colour in the first pixel.
        std::vector<uint32_t> pixels(size_t{c.width} * c.height, 0x80102030);
        pixels.front() = 0x80405060;
        write(packs / "p" / "preview.png", png::encode_truecolor(c.width, c.height, pixels, true));
        const std::optional<Canvas> canvas = theme::load_pack_preview(pack("p"), BACKGROUND);
        ASSERT_TRUE(canvas);
        const auto covered = std::ranges::count_if(*canvas, [](uint32_t pixel) { return pixel != BACKGROUND; });
        EXPECT_EQ(covered, c.shown_width * c.shown_height) << c.width;
        if (covered == 0) continue;
        EXPECT_EQ(canvas->at(c.left, c.top), 0xFF405060) << c.width;
    }
    EXPECT_FALSE(theme::load_pack_preview(pack("none"), BACKGROUND));
    EXPECT_FALSE(theme::load_pack_preview({}, BACKGROUND));
}

TEST(ThemeFolders, ComeFromTheEnvironment) {
    ::setenv("KEPLOW_THEMES_DIR", " /themes", 1);
    EXPECT_EQ(theme::firmware_themes_dir(), " /themes");
    ::setenv("KEPLOW_THEMES_DIR", " \t", 1);
    EXPECT_EQ(theme::firmware_themes_dir(), "dist/Themes");
    ::unsetenv("KEPLOW_THEMES_DIR");
    ::setenv("KEPLOW_THEME_PACKS_DIR", "packs", 1);
    EXPECT_EQ(theme::theme_packs_dir(), "packs");
    ::unsetenv("KEPLOW_THEME_PACKS_DIR");
}

TEST_F(ThemePacks, InstallingReplacesTheOldPack) {
    write(packs / "Dusk" / "config.json", "new");
    write(packs / "Dusk" / "skin" / "a.png", "picture");
    fs::create_symlink("config.json", packs / "Dusk" / "link");
    write(themes / "Dusk" / "config.json", "old");
    write(themes / "Dusk" / "gone.png", "old");
    // What interrupted installs leave
    write(themes / ".Dusk.copying" / "gone.png", "");
    write(themes / ".Dusk.old" / "gone.png", "");

    const FakeSync sync(folder, themes);
    EXPECT_EQ(install(pack("Dusk")), "installed");
    // Whenever the power fails, the card holds a whole pack.
    EXPECT_EQ(file::read(sync.flushed).value(), ".Dusk.copying .Dusk.old Dusk\n.Dusk.old Dusk\n.D* Dusk\n");
    EXPECT_EQ(installed_names(), std::vector<std::string>{"Dusk"});
    EXPECT_EQ(file::read(themes / "Dusk" / "config.json").value(), "new");
    EXPECT_EQ(file::read(themes / "Dusk" / "skin" / "a.png").value(), "picture");
    EXPECT_FALSE(fs::exists(themes / "Dusk" / "gone.png"));
    EXPECT_FALSE(fs::exists(fs::symlink_status(themes / "Dusk" / "link")));
    EXPECT_EQ(theme::copy_dir_recursive(packs / "Dusk", folder / "copy").value(), 2U);
}

TEST_F(ThemePacks, ComeBackAfterAPowerCut) {
    write(themes / ".Dusk.old" / "config.json", "whole");
    fs::create_directory(themes / "Dusk"); // nothing of the new one had come to the card
    write(themes / ".Dawn.old" / "config.json", "old");
    write(themes / "Dawn" / "config.json", "new");
    write(themes / ".notes.old", "not a pack");
    theme::restore_installed_packs(themes);
    EXPECT_EQ(installed_names(), (std::vector<std::string>{".Dawn.old", ".notes.old", "Dawn", "Dusk"}));
    EXPECT_EQ(file::read(themes / "Dawn" / "config.json").value(), "new");
    theme::restore_installed_packs(folder / "none");
}

TEST_F(ThemePacks, AFailedInstallKeepsTheOldPack) {
    ThemePackInfo missing = pack("Dusk");
    missing.path.reset();
    EXPECT_EQ(install(missing), "Pack 'Dusk' is missing from the app's themes folder");
    EXPECT_FALSE(fs::exists(themes));

    // The second time, a power cut left it under its waiting name.
    write(themes / "Dusk" / "config.json", "old");
    for (const bool cut : {false, true}) {
        if (cut) fs::rename(themes / "Dusk", themes / ".Dusk.old");
        EXPECT_EQ(install(pack("Dusk")), text::format("read {}: No such file or directory", (packs / "Dusk").string()));
        EXPECT_EQ(installed_names(), std::vector<std::string>{"Dusk"});
        EXPECT_EQ(file::read(themes / "Dusk" / "config.json").value(), "old");
    }

    write(folder / "file", "");
    themes = folder / "file" / "Themes";
    EXPECT_EQ(install(pack("Dusk")), text::format("mkdir {}: Not a directory", themes.string()));
}

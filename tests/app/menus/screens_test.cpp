#include "app/menus/hub_menu.h"
#include "app/menus/library.h"
#include "app/menus/settings.h"
#include "app/menus/theme_browser.h"
#include "engine/base/text.h"
#include "engine/render/render_settings.h"
#include "engine/theme/catalogue.h"
#include "engine/ui/draw.h"
#include "tests/ui/shown.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t LIGHT_PAPER = 0xFFF0EAE2, DARK_PAPER = 0xFF242B1E;
constexpr size_t HEADER_BUTTONS = 4; // of the library, as wide as a row

bool shows_centred(const Canvas& canvas, int y, std::string_view text, uint32_t colour) {
    return shows(canvas, ui::centred(0, FRAME_WIDTH, text), y, text, colour);
}

bool shows_right(const Canvas& canvas, int right, int y, std::string_view text, uint32_t colour) {
    return shows(canvas, right - 6 * static_cast<int>(text::char_count(text)), y, text, colour);
}

bool shows_page(const Canvas& canvas, std::string_view page) { return shows_right(canvas, 345, 261, page, ui::GREY); }

std::vector<LibraryCard> games(size_t count) { return std::vector<LibraryCard>(count, {.title = "Castle"}); }

} // namespace

// --- Home menu ---

TEST(HubMenu, RowsCloseUpAndKeepTheirNumbers) {
    struct Case {
        HubLabels labels;
        uint32_t selected;
        size_t rows, selected_place;
        int first_y, left;
    };
    for (const Case& c : {Case{{}, 6, 7, 6, 136, 99}, Case{{.row_1 = ""}, 2, 6, 1, 153, 99},
                          Case{{"", "", "A row of 20 letters.", false}, 4, 4, 2, 187, 102}}) {
        Canvas canvas = on_paper(LIGHT_PAPER);
        ui::draw_hub_menu(canvas, c.selected, c.labels, SignStyle::Plaza, 0);
        const std::vector<TapRegion> rows = ui::tap_regions();
        ASSERT_EQ(rows.size(), c.rows);
        EXPECT_EQ(rows[0].y, c.first_y);
        EXPECT_EQ(rows[0].x, c.left);
        EXPECT_EQ(selected_row(), c.selected_place);
    }
}

TEST(HubMenu, ARainbowMarksTheRowThatCreates) {
    Canvas canvas = on_paper(DARK_PAPER);
    ui::draw_hub_menu(canvas, 0, {"", "Studio", "Studio", false}, SignStyle::Plaza, 0);
    const std::vector<TapRegion> rows = ui::tap_regions();
    const auto corner = [&](size_t row) { return canvas.at(rows[row].x, rows[row].y + 2); };
    EXPECT_EQ(corner(2), 0xFF584BDC);
    EXPECT_EQ(canvas.at(rows[2].x + rows[2].w - 1, rows[2].y + 11), 0xFFCD569C);
    EXPECT_EQ(corner(3), ui::INK);
    EXPECT_TRUE(shows(canvas, 277, 268, "Select", 0xFFF4FAFA));
}

// --- Games library ---

TEST(LibraryScreens, TellsWhenNoGameMatches) {
    for (int view = 0; view < 3; ++view) {
        Canvas canvas = on_paper(LIGHT_PAPER);
        const LibraryBars searched{.search = "x"};
        if (view == 0) ui::draw_game_details(canvas, {}, 3, {}, "");
        if (view == 1) ui::draw_library_grid(canvas, {}, 3, searched, 0);
        if (view == 2) ui::draw_library_list(canvas, {}, 3, searched, 0);
        const std::string_view ways = view == 0 ? "R2 filters" : "B clears search · R2 filters";
        EXPECT_TRUE(shows_centred(canvas, 134, ways, ui::GREY)) << view;
        EXPECT_TRUE(shows_page(canvas, "0/0")) << view;
    }
}

TEST(LibraryScreens, ShowsThePageOfTheSelectedGame) {
    Canvas canvas = on_paper(LIGHT_PAPER);
    ui::draw_library_grid(canvas, games(7), 6, {}, 0);
    EXPECT_EQ(ui::tap_regions().size(), HEADER_BUTTONS + 1);
    EXPECT_TRUE(shows(canvas, 15, 31 + 85, "Castle", ui::WHITE));
    EXPECT_TRUE(shows_page(canvas, "2/2"));

    for (const auto& [selected, rows, thumb_top, page] : {std::tuple{0U, 10U, 34, "1/3"}, {24, 5, 174, "3/3"}}) {
        canvas = on_paper(LIGHT_PAPER);
        ui::draw_library_list(canvas, games(25), selected, {}, 0);
        EXPECT_EQ(ui::tap_regions().size(), HEADER_BUTTONS + rows);
        EXPECT_TRUE(shows_page(canvas, page));
        for (const int y : {34, 103, 174, 243}) {
            EXPECT_EQ(canvas.at(173, y) == ui::INK, y >= thumb_top && y < thumb_top + 70) << y;
        }
    }
}

TEST(LibraryScreens, TellsWhatTheButtonsDo) {
    const LibraryCard game{.title = "Castle"}, end{.end_tile = true};
    struct Case {
        const LibraryCard* selected;
        LibraryBars bars;
        std::vector<int> chips; // their columns
    };
    for (const Case& c : std::initializer_list<Case>{{&game, {}, {16, 59, 102, 219, 263}},
                                                     {&game, {.can_share = true}, {16, 56, 96, 207, 248, 302}},
                                                     {nullptr, {}, {16, 59, 176}},
                                                     {&end, {}, {16, 152}},
                                                     {&game, {.keyboard_open = true}, {16, 62, 102, 154}},
                                                     {&game, {.deleting = true, .marked = 12}, {16, 62, 152}}}) {
        Canvas canvas = on_paper(LIGHT_PAPER);
        ui::draw_library_hints(canvas, c.selected, c.bars, "1/1");
        std::vector<int> chips;
        for (const ButtonHotspot& hotspot : ui::hotspots()) chips.push_back(hotspot.left + 1);
        EXPECT_EQ(chips, c.chips);
        EXPECT_EQ(shows_page(canvas, "1/1"), !c.bars.can_share); // there is no room for both
    }
}

TEST(LibraryScreens, MarksTheGamesToDelete) {
    std::vector<LibraryCard> cards = games(3);
    cards[0].marked = cards[0].starred = true;
    cards[2].is_protected = true;
    const LibraryBars bars{.deleting = true};
    Canvas canvas = on_paper(LIGHT_PAPER);
    ui::draw_library_list(canvas, cards, 2, bars, 0);
    EXPECT_TRUE(shows(canvas, 17, 39, "[x]", ui::RED));
    EXPECT_TRUE(shows(canvas, 45, 39, "Castle", ui::INK)); // behind its star
    EXPECT_TRUE(shows(canvas, 17, 60, "[ ]", ui::GREY));
    EXPECT_TRUE(shows(canvas, 17, 81, "Castle", ui::WHITE));

    canvas = on_paper(LIGHT_PAPER);
    ui::draw_game_details(canvas, cards, 0, bars, "");
    EXPECT_TRUE(shows(canvas, ui::centred(0, FRAME_WIDTH, "1/3 · [x] Castle") + 1, 36, "1/3 · [x] Castle", ui::INK));
}

TEST(LibraryScreens, WideTextsAreCutOrScroll) {
    const std::string title = "Forty characters make a long title here.";
    Canvas canvas = on_paper(LIGHT_PAPER);
    ui::draw_fitted_text(canvas, 50, 20, 100, title, {.colour = ui::INK}, 5);
    Canvas expected(LIGHT_PAPER);
    font::draw_text(expected, 50, 20, "Forty characte..", ui::INK);
    EXPECT_EQ(canvas, expected);

    for (const auto& [seconds, offset] : {std::pair{-3.0F, 0}, {0.99F, 0}, {2.0F, 30}, {6.5F, 145}, {6.9F, 0}}) {
        canvas.fill(LIGHT_PAPER);
        ui::draw_fitted_text(canvas, 50, 20, 100, title, {.colour = ui::INK, .active = true}, seconds);
        expected.fill(LIGHT_PAPER);
        font::draw_text(expected, 50 - offset, 20, title, ui::INK);
        ui::fill_rect(expected, 0, 0, 50, FRAME_HEIGHT, LIGHT_PAPER);
        ui::fill_rect(expected, 150, 0, FRAME_WIDTH, FRAME_HEIGHT, LIGHT_PAPER);
        EXPECT_EQ(canvas, expected) << seconds;
    }
    ui::draw_fitted_text(canvas, 300, 276, 100, title, {.active = true}, 2); // partly outside the frame
}

TEST(LibraryScreens, CardsWithoutAPictureShowTheirFirstLetter) {
    struct {
        std::string_view title, badge, letter;
        uint32_t background, hatch, ink;
    } const cases[] = {
        {"★ 9 Lives", "Brolund", "9", 0xFF483024, 0xFF5A423C, ui::WHITE},
        {"«Castle»", "Dovrel", "C", 0xFFCEE0E8, 0xFFBED2DC, ui::INK},
        {"Été", "Zoroz Odoz", "", 0xFF362220, 0xFF5A423C, ui::WHITE}, // the font has no such letter
    };
    for (const auto& c : cases) {
        Canvas canvas(LIGHT_PAPER);
        ui::draw_game_preview(canvas, 10, 10, 102, 79, {.title = c.title, .badge = c.badge});
        EXPECT_EQ(canvas.at(10, 10), ui::INK);
        EXPECT_EQ(canvas.at(16, 12), c.hatch);
        EXPECT_EQ(canvas.at(17, 12), c.background);
        Canvas again = canvas;
        font::draw_text(again, 10 + 43, 10 + 25, c.letter, c.ink, {}, 3);
        EXPECT_EQ(again, canvas) << c.title;
        const auto row = canvas.begin() + 35 * FRAME_WIDTH; // the top of the letter
        EXPECT_EQ(std::count(row + 53, row + 68, c.ink) > 0, !c.letter.empty()) << c.title;
    }
}

// --- Settings ---

TEST(Settings, LeaveOutUpdatesWhileTheyAreOff) {
    Canvas canvas = on_paper(LIGHT_PAPER);
    ui::draw_settings(canvas, SettingsRow::Back, {.settings = {.ink_pct = 0, .dither_pct = 60}});
    EXPECT_EQ(ui::tap_regions().size(), 5U);
    EXPECT_TRUE(shows_right(canvas, 317, 65 + 31 + 38, "Ink:Off · Dith:60% ▸", ui::BLUE));
    EXPECT_TRUE(shows(canvas, 44, 65 + 31 + 76, "Back to Menu", ui::WHITE));

    canvas = on_paper(LIGHT_PAPER);
    ui::draw_settings(
        canvas, SettingsRow::PairHandheld,
        {.audio = AudioMode::Muted, .settings = {.ink_tone = 2}, .pairing = "Not paired", .updates = "Up to date"});
    EXPECT_EQ(ui::tap_regions().size(), 6U);
    EXPECT_TRUE(shows_right(canvas, 317, 55 + 31 + 38, "Ink:50% · Warm Sepia ▸", ui::BLUE));
    EXPECT_TRUE(shows_right(canvas, 317, 55 + 31 + 57, "Not paired ▸", ui::YELLOW));
}

TEST(Settings, SlidersShowThePercentage) {
    struct {
        uint8_t value;
        int bar, knob;
        std::string_view text;
    } const cases[] = {{0, 0, 224, "Off"}, {1, 1, 225, "1%"}, {100, 70, 292, "100%"}};
    constexpr int Y = 29 + 15 * 4;
    for (const auto& c : cases) {
        Canvas canvas = on_paper(LIGHT_PAPER);
        ui::draw_display_settings(canvas, DisplayRow::Back, {.settings = {.dither_pct = c.value}, .paper = 17});
        EXPECT_TRUE(shows_right(canvas, 327, Y, c.text, ui::BLUE)) << c.text;
        for (int x = 224; x < 296; ++x) {
            const uint32_t track = x < 225 + c.bar ? ui::BLUE : ui::CARD;
            const bool ink = (x >= c.knob && x < c.knob + 3) || x == 224 || x == 295;
            EXPECT_EQ(canvas.at(x, Y + 3), ink ? ui::INK : track) << c.text << " " << x;
        }
        EXPECT_TRUE(shows_right(canvas, 327, 29, "◂ Sunny Yellow ▸", ui::BLUE));
        EXPECT_EQ(canvas.at(327 - 6 * 16 - 10, 32), ui::PAPERS[2].colour);
    }
}

TEST(Settings, ReachTheRenderers) {
    const GraphicsSettings before = ui::graphics_settings();
    const GraphicsSettings chosen{.ink_pct = 7, .ink_tone = 3, .dither_pct = 8, .ao_pct = 100, .shadow_pct = 9,
                                  .soft_shadows = false, .classic_rim = true, .weathering_pct = 10, .lighting = 2,
                                  .glow = false, .show_fps = true};
    GraphicsSettings asked = chosen;
    asked.ao_pct = 150;
    ui::apply_graphics_settings(asked);
    EXPECT_EQ(ui::graphics_settings(), chosen);
    EXPECT_EQ(RENDER_SETTINGS.shadow_pct, 9);
    ui::apply_graphics_settings(before);
}

// --- Theme packs ---

TEST(ThemeBrowser, TellsWhereThePackIs) {
    ThemePackInfo pack;
    pack.title = "Harbour";
    pack.description = std::string(52, 'd');
    struct {
        bool active, installed, has_files;
        std::string_view text;
        uint32_t colour;
    } const cases[] = {
        {true, false, false, "★ In /Themes and currently active", 0xFF44862E},
        {true, true, true, "★ In /Themes and currently active", 0xFF44862E},
        {false, true, false, "✓ In /Themes · apply it from the Themes menu", ui::BLUE},
        {false, false, false, "Pack files missing from app folder", ui::RED},
        {false, false, true, "Theme pack · A copies it to /Themes", ui::RED},
    };
    for (const auto& c : cases) {
        Canvas canvas = on_paper(LIGHT_PAPER);
        pack.path = c.has_files ? std::optional<std::filesystem::path>("harbour") : std::nullopt;
        ui::draw_theme_pack_browser(canvas, pack, {.count = 1, .active = c.active, .installed = c.installed});
        EXPECT_TRUE(shows_centred(canvas, 26, c.text, c.colour)) << c.text;
        EXPECT_TRUE(shows_centred(canvas, 39, pack.description, ui::GREY));
    }
    Canvas canvas = on_paper(LIGHT_PAPER);
    pack.description += 'd';
    ui::draw_theme_pack_browser(canvas, pack, {.count = 1, .message = "Copied"});
    EXPECT_TRUE(shows_centred(canvas, 39, std::string(50, 'd') + "..", ui::GREY));
    EXPECT_TRUE(shows_centred(canvas, 224, "Copied", 0xFF44862E));
    const ui::ThemeScope green_panels(2);
    ui::draw_theme_pack_browser(canvas, pack, {.count = 1, .message = "Copied"});
    EXPECT_TRUE(shows_centred(canvas, 224, "Copied", ui::BLUE));
    ui::draw_theme_pack_browser(canvas, pack, {.count = 1, .message = std::string(57, 'm'), .failed = true});
    EXPECT_TRUE(shows_centred(canvas, 224, std::string(54, 'm') + "..", ui::RED));
}

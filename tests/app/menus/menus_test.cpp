#include "app/menus/pause.h"
#include "app/menus/rules.h"
#include "engine/base/text.h"
#include "engine/ui/draw.h"
#include "tests/ui/shown.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

constexpr uint32_t LIGHT_PAPER = 0xFFE2F1F6, DARK_PAPER = 0xFF1D1716, NO_PAPER = 0xFF50A070;

} // namespace

TEST(Menus, TheShellOffersWhatTheGameCanDo) {
    using enum PauseAction;
    struct Case {
        bool saves, slots;
        std::string_view message;
        std::vector<PauseAction> actions;
        int first_row_y;
    };
    for (const Case& c : std::initializer_list<Case>{
             {false, false, "", {Resume, Restart, Rules, Settings, Exit, Quit}, 96},
             {false, true, "Done", {Resume, SaveStates, Restart, Rules, Settings, Exit, Quit}, 82},
             {true, true, "", {Resume, SaveStates, SaveGame, ResetSave, Restart, Rules, Settings, Exit, Quit}, 73}}) {
        std::vector<PauseAction> actions;
        for (const AppPauseItem& item : ui::app_pause_items(c.saves, c.slots, "Leave")) actions.push_back(item.action);
        EXPECT_EQ(actions, c.actions);

        Canvas canvas = on_paper(LIGHT_PAPER);
        ui::draw_app_pause_menu(canvas, "Castle", 0, c.saves, c.slots, c.message, "Leave");
        EXPECT_EQ(ui::tap_regions().size(), c.actions.size());
        EXPECT_EQ(ui::tap_regions().front().y, c.first_row_y);
    }
}

TEST(Menus, LongGameMenusScroll) {
    const PauseMenu menu{"Towers", "", std::vector<PauseItem>(10), true};
    for (const auto& [selected, place] : {std::pair{0U, 0U}, {3, 3}, {5, 3}, {9, 5}, {10, 6}}) {
        Canvas canvas = on_paper(LIGHT_PAPER);
        ui::draw_game_menu(canvas, menu, selected);
        EXPECT_EQ(ui::tap_regions().size(), 7U);
        EXPECT_EQ(selected_row(), place) << selected;
        const std::string counter = text::format("{}/11", selected + 1);
        const int x = 315 - 6 * static_cast<int>(counter.size());
        const int y = selected == 10 ? 207 : 202; // the close row has a description, which takes room
        EXPECT_TRUE(shows(canvas, x, y, counter, ui::GREY)) << counter;
    }
}

TEST(Menus, ALongNameLeavesOutWhatTheMenuCallsItself) {
    const auto draw = [](std::string title) {
        Canvas canvas = on_paper(LIGHT_PAPER);
        ui::draw_game_menu(canvas, {std::move(title), "", {}, true}, 0);
        return canvas;
    };
    EXPECT_EQ(draw("The Lighthouse Keeper · VENICE JOURNAL"), draw("THE LIGHTHOUSE KEEPER"));
    EXPECT_NE(draw("Midnight Thief · HEIST DOSSIER"), draw("Midnight Thief")); // there is just room for both
    EXPECT_NE(draw("Towers · PAUSE"), draw("Towers"));
}

TEST(Menus, OnlyAPausedGameIsTinted) {
    for (const auto& [live, word] : {std::pair{0, "PAUSED"}, {1, "LIVE"}, {2, "PAUSED"}}) {
        Canvas canvas = on_paper(DARK_PAPER);
        ui::draw_game_menu(canvas, {"Towers", "", {}, false, static_cast<uint8_t>(live)}, 0);
        EXPECT_EQ(canvas.at(0, 0) != DARK_PAPER, live == 0);
        const int x = 315 - 6 * static_cast<int>(std::strlen(word));
        EXPECT_TRUE(shows(canvas, x, 117, word, live == 1 ? 0xFF488A34 : ui::GREY)) << live;
    }
}

TEST(Menus, SaveSlotsTellWhatTheyHold) {
    const SaveSlot slots[]{{"Gate 3", 900, 1, true}, {"", 1234, 2, true}, {"", 0, 3, false}};
    Canvas canvas = on_paper(LIGHT_PAPER);
    ui::draw_save_slots(canvas, "Castle", slots, 2, "");
    int y = 82 + 29;
    for (const auto& [text, colour] : {std::pair{"Gate 3", ui::BLUE}, {"Saved (1234 B)", ui::BLUE},
                                       {"- Empty -", ui::LIGHT_GREY}}) {
        EXPECT_TRUE(shows(canvas, 323 - 6 * static_cast<int>(std::strlen(text)), y, text, colour)) << text;
        y += 18;
    }
}

TEST(Rules, WrapIntoNumberedParagraphs) {
    std::string words;
    for (int i = 0; i < 60; ++i) words += "a \t";
    Canvas canvas = on_paper(LIGHT_PAPER);
    ui::draw_rules_overlay(canvas, "Castle", std::vector{words, std::string("Run.")}, {}, false, true);
    const auto line = [](std::string text, int count) {
        for (int i = 0; i < count; ++i) text += i > 0 ? " a" : "a";
        return text;
    };
    int y = 95 + 24;
    for (const std::string& text : std::initializer_list<std::string>{line("1. ", 23), line("   ", 23),
                                                                      line("   ", 14), "", "2. Run."}) {
        EXPECT_TRUE(shows(canvas, 32, y, text, ui::INK)) << text;
        y += 9;
    }
}

TEST(Rules, StatusStaysReadableOnAnyPaperAndPicture) {
    const StatusLine status{{{"Ink", "", ui::INK, UINT32_MAX, 1}, {"Keys", "two", ui::BLUE}, {"WAVE 1", "", ui::BROWN}},
                            "Find the gate",
                            {}};
    constexpr uint32_t GOLD = 0xFF2494D6;
    for (const auto& [paper, ink, blue, wave, footer] :
         {std::array{LIGHT_PAPER, ui::INK, ui::BLUE, ui::BROWN, ui::GREY},
          {DARK_PAPER, ui::PANEL, 0xFFE0A268, GOLD, 0xFFAEB6BA},
          {NO_PAPER, ui::PANEL, 0xFFE0A268, GOLD, ui::PICTURE_TEXT}}) {
        Canvas canvas = on_paper(paper), in_dark_theme = canvas;
        ui::draw_rules_overlay(canvas, "Castle", {}, status, true, false);
        {
            const ui::ThemeScope indigo(5);
            ui::draw_rules_overlay(in_dark_theme, "Castle", {}, status, true, false);
        }
        EXPECT_EQ(in_dark_theme, canvas);
        EXPECT_TRUE(shows(canvas, 11, 8, "Ink", ink));
        EXPECT_EQ(canvas.at(34, 9), ink); // the first pip, with its rim
        EXPECT_EQ(canvas.at(33, 9), paper == NO_PAPER ? ui::PICTURE_OUTLINE : paper);
        EXPECT_TRUE(shows(canvas, 11, 18, "Keys", blue));
        EXPECT_TRUE(shows(canvas, 10, 28, "two", footer));
        EXPECT_TRUE(shows(canvas, 11, 38, "WAVE 1", wave));
        EXPECT_TRUE(shows(canvas, 10, 266, "Find the gate", footer));
        EXPECT_TRUE(shows(canvas, 351 - 6 * 5, 266, "♪ off", footer));
    }
}

TEST(Rules, LongFootersTakeASecondLine) {
    Canvas canvas = on_paper(LIGHT_PAPER);
    const std::string first(30, 'M'), second(25, 'W');
    ui::draw_rules_overlay(canvas, "Castle", {}, {{}, first + " " + second, {}}, true, false);
    EXPECT_TRUE(shows(canvas, 10, 256, first, ui::GREY));
    EXPECT_TRUE(shows(canvas, 10, 266, second, ui::GREY));
}

TEST(Rules, LongFootersEndBeforeTheMusicSign) {
    Canvas plain = on_paper(LIGHT_PAPER), canvas = plain;
    ui::draw_rules_overlay(plain, "Castle", {}, {}, true, false);
    ui::draw_rules_overlay(canvas, "Castle", {}, {{}, std::string(80, 'M'), {}}, true, false);
    for (int x = 318; x < FRAME_WIDTH; ++x) {
        for (int y = 264; y < FRAME_HEIGHT; ++y) ASSERT_EQ(canvas.at(x, y), plain.at(x, y)) << x;
    }
}

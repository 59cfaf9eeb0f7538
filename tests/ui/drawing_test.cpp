#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <gtest/gtest.h>

#include <numeric>

namespace {

using Rows = std::vector<std::string>;

// A part of the canvas, with the sign that the legend gives to each colour.
Rows picture(const Canvas& canvas, int x, int y, int w, int h, const std::vector<std::pair<uint32_t, char>>& legend) {
    Rows rows(static_cast<size_t>(h));
    for (int i = 0; i < w * h; ++i) {
        char sign = '?';
        for (const auto& [colour, known] : legend) {
            if (canvas.at(x + i % w, y + i / w) == colour) sign = known;
        }
        rows[static_cast<size_t>(i / w)] += sign;
    }
    return rows;
}

std::string places(const std::vector<ButtonHotspot>& hotspots) {
    std::string out;
    for (const ButtonHotspot& h : hotspots) {
        text::append(out, "{}:{}-{} ", static_cast<int>(h.button), h.left, h.right);
    }
    return out;
}

} // namespace

TEST(Font, DrawsWhatLiesInsideTheFrame) {
    constexpr uint32_t RED = 0xFF0000FF;
    const std::vector<std::pair<uint32_t, char>> legend{{0, '.'}, {RED, '#'}, {ui::INK, 'o'}};
    Canvas canvas;
    font::draw_text(canvas, 0, 0, "é–g", RED); // a letter without a shape takes its cell
    EXPECT_EQ(picture(canvas, 6, 0, 12, 8, legend),
              (Rows{"............", "............", ".......####.", "#####.#...#.", "......#...#.", ".......####.",
                    "..........#.", ".......###.."}));

    canvas.fill(0);
    font::draw_text(canvas, -3, 276, "HH", RED);
    font::draw_text(canvas, 358, -3, "H", RED);
    font::draw_text(canvas, INT32_MAX, INT32_MIN, "[A] far away", RED, RED, 3);
    EXPECT_EQ(picture(canvas, 0, 276, 8, 4, legend), (Rows{".#.#...#", ".#.#...#", ".#.#...#", "##.#####"}));
    EXPECT_EQ(picture(canvas, 357, 0, 3, 5, legend), (Rows{".##", ".#.", ".#.", ".#.", "..."}));
    EXPECT_EQ(std::count(canvas.begin(), canvas.end(), RED), 9 + 7 + 5);

    canvas.fill(0);
    font::draw_text(canvas, 1, 1, "-", RED, ui::INK, 2); // the outline stays one pixel wide
    EXPECT_EQ(picture(canvas, 0, 6, 12, 4, legend),
              (Rows{".oooooooooo.", "o##########o", "o##########o", ".oooooooooo."}));
}

TEST(Font, FindsButtonTagsInTexts) {
    const std::pair<std::string, const char*> cases[] = {
        {"[A] Open  [B] Back", "0:9-59 1:69-119 "},
        {"[A / B] Close", "0:9-32 1:30-89 "},
        {"[A]  Play", "0:9-29 "},
        {"[ l1 ][Start]", "4:9-47 8:45-89 "},
        {"é[sel]", "9:15-47 "},
        {"[Esc] [] [A/] [", ""},
        {"[A" + std::string(12, ' ') + "]", "0:9-101 "},
        {"[A" + std::string(13, ' ') + "]", ""},
    };
    Canvas canvas;
    for (const auto& [text, expected] : cases) {
        ui::start_frame();
        font::draw_text(canvas, 10, 20, text, ui::INK);
        EXPECT_EQ(places(ui::hotspots()), expected) << text;
    }
}

TEST(Buttons, ChipsTakeInTheLabelBehindThem) {
    Canvas canvas;
    ui::start_frame();
    ui::draw_button_glyph(canvas, 10, 20, 'a');
    font::draw_text(canvas, 23, 21, "Select", ui::INK);
    font::draw_text(canvas, 60, 21, "more", ui::INK); // a chip has one label
    ui::draw_button_glyph(canvas, 100, 20, 'S');
    font::draw_text(canvas, 113, 40, "elsewhere", ui::INK);
    font::draw_text(canvas, 113, 21, "late", ui::INK);
    ui::draw_button_glyph(canvas, 150, 20, 'L');
    EXPECT_EQ(ui::draw_button_word(canvas, 200, 20, "start"), 24);
    EXPECT_EQ(ui::draw_button_word(canvas, 230, 20, "SELECT"), 42);
    EXPECT_EQ(ui::draw_button_word(canvas, 280, 20, "OK"), 18);
    const std::string expected = "0:9-59 9:99-111 8:199-224 9:229-272 ";
    EXPECT_EQ(places(ui::hotspots()), expected);

    ui::draw_row_button(canvas, 0, 0, 29, 12, false);
    ui::draw_row_button(canvas, 0, 0, 30, 12, true);
    ASSERT_EQ(ui::tap_regions().size(), 1U);
    EXPECT_TRUE(ui::tap_regions()[0].selected);

    ui::start_frame();
    EXPECT_EQ(places(ui::previous_hotspots()), expected);
    EXPECT_TRUE(ui::hotspots().empty());
    EXPECT_TRUE(ui::tap_regions().empty());
}

TEST(UiDraw, PanelsHaveRoundCornersAndADitheredShadow) {
    constexpr uint32_t GROUND = 0x00808080;
    Canvas canvas(GROUND);
    ui::draw_panel(canvas, 4, 4, 10, 8, 3, 2, ui::PANEL);
    const std::vector<std::pair<uint32_t, char>> legend{
        {GROUND, '.'}, {ui::INK, '#'}, {ui::PANEL, 'o'}, {0xFF505050, 'x'}, {0xFF707070, '-'}};
    EXPECT_EQ(picture(canvas, 4, 4, 12, 10, legend),
              (Rows{"...####.....", ".##oooo##...", ".#oooooo#...", "#oooooooo#-.", "#oooooooo#x.", ".#oooooo#x-x",
                    ".##oooo##-x-", "...####x-x-.", "...-x-x-x-x.", ".....x-x-..."}));

    canvas.fill(GROUND);
    ui::draw_panel(canvas, 0, 0, 1, 1, 3, 0, ui::PANEL);
    ui::draw_panel(canvas, 300, -5000, 5000, 5000, 3, 2, ui::PANEL); // only its shadow reaches into the frame
    ui::fill_rect(canvas, 10, 10, -3, 5, ui::INK);
    ui::fill_rect(canvas, 358, 278, INT32_MAX, INT32_MAX, ui::INK);
    EXPECT_EQ(std::count(canvas.begin(), canvas.end(), ui::INK), 1 + 4);
    EXPECT_EQ(canvas.at(359, 0), 0xFF707070);
    EXPECT_EQ(canvas.at(359, 2), GROUND);
}

TEST(UiDraw, ThemesExchangeTheKnownColoursOnly) {
    struct {
        uint32_t theme, colour, drawn;
    } const cases[] = {
        {0, ui::CARD_SHADE, ui::CARD_SHADE}, {3, ui::CARD_SHADE, 0xFFDCE2D6}, {3 + 8, ui::CARD, 0xFFDCE2D6},
        {5, ui::INK, 0xFFD6E8F0},            {5, 0xFF488A34, 0xFF488A34},     {7, ui::RED, 0xFF2B39B5},
    };
    Canvas canvas;
    for (const auto& [theme, colour, drawn] : cases) {
        const ui::ThemeScope scope(theme);
        ui::fill_rect(canvas, 0, 0, 1, 1, colour);
        EXPECT_EQ(canvas.at(0, 0), drawn);
    }
    EXPECT_EQ(ui::theme_index(), 0U);
}

TEST(UiDraw, NoThemeBringsLightInkOrAnotherWhiteOntoPictures) {
    for (const auto& [theme, ink] : {std::pair{3U, 0xFF3C2C16}, {5U, ui::INK}}) {
        const ui::ThemeScope scope(theme);
        const ui::OnPicture colours;
        EXPECT_EQ(ui::theme_colour(ui::INK), ink);
        EXPECT_EQ(ui::theme_colour(ui::WHITE), ui::WHITE);
    }
}

TEST(UiDraw, PicturesCoverTheirBox) {
    std::vector<uint32_t> source(FRAME_PIXELS);
    std::iota(source.begin(), source.end(), 0U);
    Canvas canvas(1);
    ui::blit_cover(canvas, 0, 0, 102, 79, source, 360, 280);
    EXPECT_EQ(canvas.at(0, 0), 360U);
    EXPECT_EQ(canvas.at(101, 78), 275U * 360 + 356);
    ui::blit_cover(canvas, 330, 0, 60, 79, source, 360, 280);
    EXPECT_EQ(canvas.at(330, 0), 74U);
    EXPECT_EQ(canvas.at(359, 78), 276U * 360 + 74 + 29 * 212 / 60);
    ui::blit_cover(canvas, 0, 100, 60, 79, source, 361, 280); // fewer pixels than it says
    EXPECT_EQ(canvas.at(0, 100), 1U);
}

TEST(UiDraw, DialogsWashAndReadTheFrame) {
    Canvas canvas(0x00FF8000);
    ui::tint_frame(canvas);
    EXPECT_EQ(canvas.at(180, 140), 0xFFFBA34A);

    const uint32_t paper = 0xFF1D1716;
    ui::fill_rect_plain(canvas, 0, 0, 100, 280, paper);
    EXPECT_EQ(ui::paper_under(canvas, 10, 8, 60), paper);
    EXPECT_EQ(ui::paper_under(canvas, 60, 8, 60), std::nullopt) << "it reaches into the picture";
    ui::fill_rect_plain(canvas, 0, 30, 100, 11, 0xFFFFFF00);
    EXPECT_EQ(ui::paper_under(canvas, 10, 40, 60), paper) << "a panel ends at its upper edge";
    ui::fill_rect_plain(canvas, 20, 8, 5, 5, 0xFFFFFF00);
    EXPECT_EQ(ui::paper_under(canvas, 10, 8, 60), paper) << "a bird changes nothing";
    const uint32_t plain = canvas.at(200, 8);
    EXPECT_EQ(ui::paper_under(canvas, 200, 8, 60, plain), plain) << "the picture's own background";
    EXPECT_TRUE(ui::is_dark(paper));
    EXPECT_FALSE(ui::is_dark(0xFF5F5F5F)); // exactly 380
}

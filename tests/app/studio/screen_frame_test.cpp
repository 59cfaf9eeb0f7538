#include "app/studio/screen_frame.h"

#include "app/studio/state.h"
#include "engine/base/text.h"
#include "engine/ui/draw.h"

#include <gtest/gtest.h>

#include <ranges>

namespace {

struct StudioFrame : testing::Test {
    ui::ThemeScope theme;
    StudioState studio{"/nowhere", "/nowhere", "/nowhere"};

    Canvas drawn(uint32_t behind = 0xFF000000) const {
        Canvas canvas(behind);
        studio.draw(canvas);
        return canvas;
    }
    // The panel's first rows, down to the line below the title.
    bool shows_title(std::string_view title) const {
        Canvas expected(0xFF000000);
        ui::tint_frame(expected);
        ui::draw_panel(expected, 14, 10, 332, 260, 3, 2, ui::PANEL);
        ui::draw_bold_text(expected, 24, 18, title, ui::INK);
        return std::equal(expected.begin(), &expected.at(0, 30), drawn().begin());
    }
};

TEST(StudioText, WrapsWhatIsTyped) {
    const auto lines = [](const std::u32string& text) {
        std::string ranges;
        for (const auto [start, end] : text::wrap_lines(text)) text::append(ranges, "{}-{} ", start, end);
        return ranges;
    };
    const std::u32string word(50, U'a');
    EXPECT_EQ(lines(U""), "0-0 ");
    EXPECT_EQ(lines(word), "0-50 ");
    EXPECT_EQ(lines(word + U"b"), "0-50 50-51 ");
    EXPECT_EQ(lines(word + U" b"), "0-50 51-52 ");
    EXPECT_EQ(lines(U"a b" + word), "0-1 2-52 52-53 ");
    EXPECT_EQ(lines(U" " + word), "0-50 50-51 "); // a blank at the very start breaks nothing
}

TEST(StudioRows, StandBelowEachOtherWithAGap) {
    const std::vector<StudioRow> rows = {{"a", ""}, {"b", "more"}, {"c", ""}};
    std::string places;
    for (const auto [y, height] : studio::row_layout(38, rows, RowGap{1, 9})) text::append(places, "{}+{} ", y, height);
    EXPECT_EQ(places, "38+20 58+26 93+20 ");
}

TEST_F(StudioFrame, DimsWhatIsBehindIt) {
    studio.screen = StudioScreen::Account;
    EXPECT_EQ(drawn().at(0, 0), 0xFF47494A);
    EXPECT_EQ(drawn(0xFFFFFFFF).at(359, 279), 0xFFFBFCFD);
}

TEST_F(StudioFrame, TitlesSayWhatIsTyped) {
    studio.screen = StudioScreen::SignIn;
    EXPECT_TRUE(shows_title("SIGN IN"));
    studio.form.sign_up = true;
    EXPECT_TRUE(shows_title("SIGN UP"));

    studio.screen = keyboard_screen(TextField::Review);
    EXPECT_TRUE(shows_title("WRITE A REVIEW"));

    studio.screen = keyboard_screen(TextField::Idea);
    studio.wizard.engine = 2;
    EXPECT_TRUE(shows_title("NEW GAME · GALDRIN"));
    studio.idea.kind = CreationKind::Zumlet;
    EXPECT_TRUE(shows_title("NEW ZUMLET · GALDRIN"));
    studio.idea.kind = CreationKind::Theme;
    EXPECT_TRUE(shows_title("NEW THEME"));
    studio.zumlet_dir = "/nowhere";
    EXPECT_TRUE(shows_title("NEW ZUMLET"));
    studio.idea.change_target = CreationEntry{"My first game", "", "{}", std::nullopt};
    EXPECT_TRUE(shows_title("CHANGE · MY FIRST GAME"));
    studio.idea.is_remix = true;
    EXPECT_TRUE(shows_title("REMIX · MY FIRST GAME"));
}

// The balance of 12.5 takes 23 pixels and ends at column 336, with the coin 12 pixels before it.
TEST_F(StudioFrame, ShowsTheBalanceWhereCreationsAreMade) {
    constexpr uint32_t COIN_RIM = 0xFF0E568A;
    studio.screen = StudioScreen::Account;
    studio.ai_config.credits = 12.5F;
    EXPECT_NE(drawn().at(301, 19), COIN_RIM);
    studio.platform = PlatformKind::Desktop;
    EXPECT_EQ(drawn().at(301, 19), COIN_RIM);
}

TEST_F(StudioFrame, TellsWhatIsBeingMade) {
    studio.platform = PlatformKind::Desktop;
    studio.screen = StudioScreen::Account;
    const auto is_busy = [&] {
        const Canvas canvas = drawn();
        const auto header = std::views::iota(10, 30);
        return std::ranges::any_of(header, [&](int y) {
            return std::ranges::find(&canvas.at(150, y), &canvas.at(320, y), ui::BLUE) != &canvas.at(320, y);
        });
    };
    EXPECT_FALSE(is_busy());
    studio.jobs.list.emplace_back().status = "done";
    EXPECT_FALSE(is_busy());
    studio.jobs.list.emplace_back().status = "running";
    EXPECT_TRUE(is_busy());
    studio.screen = StudioScreen::Working;
    EXPECT_FALSE(is_busy());
}

TEST(StudioCoin, IsCutAtTheFrame) {
    Canvas canvas;
    studio::draw_coin(canvas, 356, 277);
    studio::draw_coin(canvas, -2, -1);
    EXPECT_EQ(canvas.at(359, 279), 0xFFA8F0FF);
    EXPECT_EQ(canvas.at(0, 0), 0xFF30C2F4);
}

} // namespace

#include "app/studio/actions.h"
#include "app/studio/screens.h"
#include "app/studio/update.h"
#include "engine/base/text.h"
#include "engine/ui/font.h"
#include "tests/app/studio/creator_fixture.h"

namespace {

struct ShareScreen : CreatorFixture {
    ui::ThemeScope theme;

    ShareScreen() {
        studio.screen = StudioScreen::SharePost;
        studio.post_return_screen = StudioScreen::Creations;
        open_post("ab");
    }

    void open_post(std::string_view play_code) {
        studio.sharing.post.emplace();
        post().title = "T";
        post().play_code = play_code;
        post().frames.resize(SHARE_MOMENTS.size());
    }
    SharePost& post() { return *studio.sharing.post; }
    void press(Button button) {
        Buttons buttons;
        buttons.held.*button = true;
        studio::input_share_post(studio, {buttons, synth, 0.03F});
    }
    // Whether the text stands there: writing it once more changes nothing.
    bool shows(int x, int y, std::string_view text, uint32_t colour) const {
        Canvas drawn(0xFF00FF00);
        studio::draw_share_post(studio, drawn);
        Canvas again = drawn;
        font::draw_text(again, x, y, text, colour);
        return again == drawn;
    }
};

} // namespace

TEST_F(ShareScreen, DirectionsChangeTheChoices) {
    press(&HeldButtons::up);
    EXPECT_EQ(post().post_row, 4U);
    press(&HeldButtons::l1);
    press(&HeldButtons::down);
    press(&HeldButtons::right);
    EXPECT_EQ(post().choices, (ShareChoices{.style = 1, .logo = 4}));
    EXPECT_EQ(studio.sharing.choices, post().choices);
    EXPECT_EQ(synth.tones.size(), 3U); // none for L1
}

TEST_F(ShareScreen, CountsAPostOnce) {
    press(&HeldButtons::a);
    press(&HeldButtons::start);
    EXPECT_EQ(studio.outbox.files.size(), 2U);
    EXPECT_TRUE(post().outbox.empty());
    EXPECT_EQ(sent(1)[0].url, "https://share.example/v1/carts/ab/shared");

    open_post("");
    press(&HeldButtons::a);
    EXPECT_FALSE(post().share_reported); // no play code
}

TEST_F(ShareScreen, AFailedShareDoesNotCount) {
    post().cart = R"({"title": "A", "modules": 5})";
    press(&HeldButtons::x);
    press(&HeldButtons::y);
    EXPECT_FALSE(post().share_reported);
    EXPECT_TRUE(synth.tones.empty() && studio.outbox.share_requests.empty() && studio.outbox.files.empty());
    EXPECT_NE(post().notice, "");
}

TEST_F(ShareScreen, ClosingTakesWhatIsLeftAndNamesTheLink) {
    post().text_shares = {{"text", "link"}};
    post().open_url = "https://new.example";
    studio.sharing.open_url = "https://old.example";
    press(&HeldButtons::b);
    EXPECT_FALSE(studio.sharing.post);
    EXPECT_EQ(studio.screen, StudioScreen::Creations);
    EXPECT_EQ(studio.notice, text::format("\"T\" is shared · {}", share_post::play_link("ab")));
    EXPECT_EQ(studio.outbox.links.size(), 1U);
    EXPECT_EQ(studio.sharing.open_url, "https://new.example");

    open_post("cd");
    post().shared = false;
    press(&HeldButtons::b);
    EXPECT_EQ(studio.notice, text::format("Card closed · {}", share_post::play_link("cd")));
}

TEST_F(ShareScreen, WithoutAPostItClosesAtOnce) {
    studio.sharing.post.reset();
    studio.notice = "old";
    press(&HeldButtons::a);
    EXPECT_EQ(studio.screen, StudioScreen::Creations);
    EXPECT_EQ(studio.notice, "old");
    EXPECT_TRUE(shows(0, 0, "", 0));
}

TEST_F(ShareScreen, NamesTheColoursOfAStyle) {
    constexpr int X = 227, ROW = 61, VALUE = 71;
    post().choices = {.style = 2, .look = 2}; // Film, Night
    EXPECT_TRUE(shows(X, ROW, "Look", ui::GREY) && shows(X, VALUE, "< Night >", ui::INK));
    post().choices.style = 4; // Edge
    EXPECT_TRUE(shows(X, ROW, "Colour", ui::GREY) && shows(X, VALUE, "< #1E1C2C >", ui::INK));
    post().choices.style = 5; // Blend
    EXPECT_TRUE(shows(X, ROW, "Colour", ui::GREY) && shows(X, VALUE, "< Game colour >", ui::INK));
}

TEST_F(ShareScreen, TellsWhatHappened) {
    constexpr int X = 222, Y = 162;
    EXPECT_TRUE(shows(X, Y, "Tag: Remix · Create", ui::GREY) && shows(X, Y + 10, "your own", ui::GREY));
    post().notice = "Saved 12345678901234567890 x";
    EXPECT_TRUE(shows(X, Y, "Saved", ui::BLUE));
    EXPECT_TRUE(shows(X, Y + 10, "12345678901234567890", ui::BLUE)); // wider than the column
    EXPECT_TRUE(shows(X, Y + 20, "x", ui::BLUE));
    post().notice = "Save  failed";
    EXPECT_TRUE(shows(X, Y, "Save  failed", ui::GREY));
}

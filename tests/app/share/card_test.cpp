#include "app/share/card.h"

#include "app/share/post.h"
#include "app/share/site.h"
#include "engine/base/text.h"
#include "engine/codec/png_dec.h"
#include "engine/render/colour.h"
#include "engine/ui/colours.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t NO_TAG = 4, NO_LOGO = 4;
const Canvas GREY_FRAME(0xFF808080);

std::vector<uint32_t> card(const ShareChoices& choices, std::string_view title, std::string_view author = "",
                           std::string_view play_code = "") {
    return share_card::render(GREY_FRAME, choices, title, author, play_code);
}

} // namespace

TEST(ShareCard, HoldsTheFrameAndAsMuchOfTheTitleAsFits) {
    struct Case {
        CardStyle style;
        size_t x, y; // of the frame
        size_t title;
    };
    constexpr Case CASES[] = {{CardStyle::Paper, 12, 12, 24}, {CardStyle::Handheld, 12, 12, 30},
                              {CardStyle::Film, 12, 16, 24},  {CardStyle::Clean, 0, 0, 28},
                              {CardStyle::Edge, 0, 0, 40},    {CardStyle::Blend, 12, 12, 40}};
    Canvas frame(0xFF808080);
    frame.at(0, 0) = 0xFF123456;
    for (const auto& [style, x, y, title] : CASES) {
        const ShareChoices choices{.style = static_cast<uint32_t>(style), .tag = NO_TAG, .logo = NO_LOGO};
        const auto [width, height] = share_card::SIZES[choices.style];
        const std::vector<uint32_t> whole = card(choices, std::string(60, 'x'));
        EXPECT_EQ(whole.size(), size_t{width} * height);
        EXPECT_EQ(share_card::render(frame, choices, "", "", "")[y * width + x], 0xFF123456);
        EXPECT_EQ(whole, card(choices, std::string(title, 'x'))) << SHARE_FRAMES[choices.style];
        EXPECT_NE(whole, card(choices, std::string(title - 1, 'x'))) << SHARE_FRAMES[choices.style];
        EXPECT_EQ(card(choices, "A", " \u00A0 "), card(choices, "A")) << SHARE_FRAMES[choices.style];
        EXPECT_NE(card(choices, "A", "Ann"), card(choices, "A")) << SHARE_FRAMES[choices.style];
    }
}

TEST(ShareCard, ReducesChoicesAndShowsTheLogoOnTwoStyles) {
    for (uint32_t style = 0; style < SHARE_FRAMES.size(); ++style) {
        const std::vector<uint32_t> plain = card({style, 1, 0, 2, NO_LOGO}, "A", "Ann");
        EXPECT_EQ(card({style + 6, 6, 0, 7, 9}, "A", "Ann"), plain);
        EXPECT_EQ(card({style, 1, 0, 2, 3}, "A", "Ann") != plain, style >= 4);
    }
}

TEST(ShareCard, KeepsItsInkInADarkTheme) {
    const std::vector<uint32_t> usual = card({}, "Title", "Ann");
    const ui::ThemeScope indigo(5);
    EXPECT_EQ(card({}, "Title", "Ann"), usual);
}

// The play code comes from the server and may have any length.
TEST(ShareCard, DropsTheLabelBesideALongTagLine) {
    constexpr ShareChoices CLEAN{.style = 3, .tag = 2};
    const std::string code(60, 'x');
    EXPECT_EQ(card(CLEAN, "Title", "Ann", code), card(CLEAN, "", "", code));
}

TEST(ShareCard, BlendTakesTheBordersColour) {
    Canvas frame(0xFF202020);
    for (int y = FRAME_HEIGHT / 2; y < FRAME_HEIGHT; ++y) std::fill_n(&frame.at(0, y), FRAME_WIDTH, 0x00F0D0C0);
    const ShareChoices blend{.style = 5};
    EXPECT_EQ(share_card::render(frame, blend, "", "", "")[0], 0xFFF0D0C0); // as frequent, but met later
    frame.at(0, FRAME_HEIGHT - 1) = 0xFF202020;
    EXPECT_EQ(share_card::render(frame, blend, "", "", "")[0], 0xFF202020);
}

TEST(ShareCard, TagLinesNameThePlaceToPlay) {
    const std::string site(SITE_HOST);
    EXPECT_EQ(share_card::footer_lines(0, "ab"), text::format("Remix · Create your own {} (beta)",
                                                              share_card::SOCIAL_HANDLE));
    EXPECT_EQ(share_card::footer_lines(1, "ab"), "Made with " + site + " (beta)");
    EXPECT_EQ(share_card::footer_lines(2, "ab"), "Play it · " + site + "/play/ab");
    EXPECT_EQ(share_card::footer_lines(2, ""), "Play it · " + site + " (beta)");
    EXPECT_EQ(share_card::footer_lines(3, "ab"), "Remix it · " + site + " (beta)");
    EXPECT_EQ(share_card::footer_lines(4, "ab"), std::nullopt);
    EXPECT_EQ(share_card::footer_lines(5, "ab"), std::nullopt);
}

TEST(ShareCard, SavesAnEnlargedPicture) {
    SharePost post;
    post.title = "Über Game!";
    post.frames = {GREY_FRAME, GREY_FRAME, GREY_FRAME, Canvas(0xFF0000FF)};
    post.choices = {.style = 3, .moment = 3};
    share_card::save_png(post);
    ASSERT_EQ(post.outbox.size(), 1U);
    EXPECT_EQ(post.outbox[0].name, "Keplow-ber-game-clean.png");
    EXPECT_EQ(post.outbox[0].mime_type, "image/png");
    EXPECT_EQ(post.notice, "Saved Keplow-ber-game-clean.png");
    const Result<DecodedImage> picture = png::decode(post.outbox[0].bytes);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->width, 1080U);
    EXPECT_EQ(picture->height, 840U);
}

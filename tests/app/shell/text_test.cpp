#include "app/share/post.h"
#include "app/shell/text.h"

#include <gtest/gtest.h>

TEST(ShellText, FitsTheScreen) {
    const std::string long_word(50, 'x');
    using Lines = std::vector<std::string>;
    EXPECT_EQ(app::wrap_text("one  two\n\n " + long_word + " three"), (Lines{"one two", long_word, "three"}));
    const std::string half(22, 'a');
    EXPECT_EQ(app::wrap_text(half + " " + half + "a").size(), 1U); // 46 characters are 275 pixels
    EXPECT_EQ(app::wrap_text(half + " " + half + "aa").size(), 2U);
    EXPECT_EQ(app::fit_text(std::string(60, 'x')).size(), 55U);
    EXPECT_EQ(app::printable_prefix("a\tb\xC2\x85é" "d", 3), "abé");
}

TEST(ShellText, LinksToGamesThatOthersCanPlay) {
    EXPECT_EQ(app::play_link("tarnwick"), share_post::play_link("tarnwick"));
    EXPECT_EQ(app::play_link("querlin-championship"), share_post::play_link("querlin-finals"));
    EXPECT_EQ(app::play_link("shared-ab12"), share_post::play_link("ab12"));
    EXPECT_EQ(app::play_link("my-cart"), std::nullopt);
}

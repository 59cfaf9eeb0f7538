#include "engine/ui/text_fit.h"

#include <gtest/gtest.h>

TEST(TextFit, ShortensByCharacters) {
    EXPECT_EQ(text::ellipsize("abcdef", 4), "abc..");
    EXPECT_EQ(text::ellipsize("abcd", 4), "abcd");
    EXPECT_EQ(text::ellipsize("▸·★·▸", 4), "▸·★..");
    EXPECT_EQ(text::ellipsize_within("abcdef", 4), "ab..");
    EXPECT_EQ(text::ellipsize_within("▸·★·", 4), "▸·★·");
}

TEST(TextFit, FitsAWidthInPixels) {
    EXPECT_EQ(text::fit_width("Hello world", 65), "Hello world");
    EXPECT_EQ(text::fit_width("Hello world", 64), "Hello wo..");
    EXPECT_EQ(text::fit_width("Hello world", 47), "Hello.."); // without the blank that would fit too
    EXPECT_EQ(text::fit_width("Hello world", 40), "Hell..");
    EXPECT_EQ(text::fit_width("Hello world", 5), "..");
    EXPECT_EQ(text::fit_width("Hello world", -50), "..");
    EXPECT_EQ(text::fit_width("", 0), "");
}

TEST(TextFit, WrapsBetweenWordsAndCutsLongOnes) {
    using Lines = std::vector<std::string>;
    EXPECT_EQ(text::wrap_words("one  two three", 7), (Lines{"one two", "three"}));
    EXPECT_EQ(text::wrap_words(" ★★★★★ ab", 4), (Lines{"★★★★", "ab"}));
    EXPECT_EQ(text::wrap_words("  ", 7), Lines{""});
}

#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

TEST(CartIntro, NeedsALine) {
    EXPECT_FALSE(read_blocks(R"({"intro": {"lines": ["", 5], "speaker": "Ann"}})", cart::read_intro).intro);
    EXPECT_FALSE(read_blocks(R"({"intro": {"lines": "Hello"}})", cart::read_intro).intro);

    const CartIntro plain = read_blocks(R"({"intro": {"lines": ["", 5, "Hello"]}})", cart::read_intro).intro.value();
    EXPECT_EQ(plain.lines, std::vector<std::string>{"Hello"});
    EXPECT_EQ(plain.speaker, "Guide");
    EXPECT_EQ(plain.style, 1);
    EXPECT_EQ(plain.emotion, 0);

    const CartIntro full = read_blocks(R"({"intro": {"lines": ["a", "b", " ", "c", "d", "e"], "speaker": "Ann",
                                                     "style": "Short Hair", "emotion": "angry"}})",
                                       cart::read_intro)
                               .intro.value();
    EXPECT_EQ(full.lines.size(), 4u);
    EXPECT_EQ(full.style, 3);
    EXPECT_EQ(full.emotion, 4);
}

} // namespace

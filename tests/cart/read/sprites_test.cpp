#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

TEST(CartSprites, AreDrawnInLetters) {
    const CartRecord cart = read_blocks(R"({"sprites": {
        " Hero ": {"rows": ["..##", 5, "#..é"], "palette": {"#a": "#ff0000", ".": "#000000", " x": 1, "é": 7, "": 2},
                   "emissive": {"#A": 300}},
        "blank": {"rows": ["", ""], "palette": {"#": "#ff0000"}},
        "colourless": {"rows": ["##"], "palette": {".": "#ff0000"}},
        " ": {"rows": ["##"], "palette": {"#": "#ff0000"}},
        "word": "##"}})",
                                         cart::read_sprites);
    ASSERT_EQ(cart.sprites.size(), 1u);
    const CartSprite& hero = cart.sprites[0];
    EXPECT_EQ(hero.name, "hero");
    EXPECT_EQ(hero.rows, (std::vector<std::string>{"..##", "#..é"}));
    ASSERT_EQ(hero.palette.size(), 2u);
    EXPECT_EQ(hero.palette[0].character, U'#');
    EXPECT_EQ(hero.palette[0].color, 0xFF0000FFu) << "red lies lowest, the glow on top";
    EXPECT_EQ(hero.palette[1].character, U'é');
    EXPECT_EQ(hero.palette[1].color, 0x00B4B4B4u);
}

} // namespace

#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

using cart::CartPlace;
using Texts = std::vector<std::string>;

TEST(CartHeader, ReadsTitleAndId) {
    struct Case {
        const char* outer;
        const char* json;
        const char* title;
        const char* id;
    };
    for (const Case& c : {
             Case{"{}", "{}", "AI Game", "ai-ai-game"},
             Case{"{}", R"({"title": " Moon  Race ", "id": "  "})", "Moon  Race", "ai-moon-race"},
             Case{R"({"title": "Home", "id": "Home One"})", R"({"title": 5})", "Home", "home-one"},
             Case{R"({"title": "Home"})", R"({"title": "", "id": 7})", "AI Game", "ai-ai-game"},
             Case{R"({"title": "\n"})", R"({"title": null})", "AI Game", "ai-ai-game"}}) {
        const CartRecord cart = read_inner_blocks(CartPlace::Level, c.outer, c.json, cart::read_header);
        EXPECT_EQ(cart.title, c.title) << c.json;
        EXPECT_EQ(cart.id, c.id) << c.json;
    }
}

TEST(CartHeader, ReadsHelpLinesAndTags) {
    const CartRecord cart = read_blocks(R"({"rules": ["a", 1, " ", "b", "c", "d", "e", "f"],
                                            "tags": "#Race,race | Night/ ##abcdefghijklmnopqrstuvwxy,#"})",
                                        cart::read_header);
    EXPECT_EQ(cart.help_lines, (Texts{"a", "b", "c", "d", "e"}));
    EXPECT_EQ(cart.tags, (Texts{"race", "night", "abcdefghijklmnopqrst"}));

    const CartRecord other =
        read_blocks(R"({"rules": "a", "tags": ["a,b", 2, "C", "d", "e", "f", "g", "h"]})", cart::read_header);
    EXPECT_EQ(other.help_lines, Texts{});
    EXPECT_EQ(other.tags, (Texts{"a,b", "c", "d", "e", "f", "g"}));
}

TEST(CartHeader, ReadsTexts) {
    struct Case {
        const char* json;
        const char* subtitle;
        const char* author;
        const char* genre;
    };
    constexpr const char* GENRE = "AI Cartridge · D-Pad + A";
    for (const Case& c : {Case{R"({"mood": "Cosy evening", "author": 42})", "Cosy evening", "Made with AI", GENRE},
                          Case{R"({"subtitle": 5, "genre": "Puzzle", "author": " "})", "Puzzle", "", "Puzzle"},
                          Case{R"({"subtitle": "", "mood": "Calm"})", "", "Made with AI", GENRE}}) {
        const CartRecord cart = read_blocks(c.json, cart::read_texts);
        EXPECT_EQ(cart.subtitle, c.subtitle) << c.json;
        EXPECT_EQ(cart.author, c.author) << c.json;
        EXPECT_EQ(cart.genre, c.genre) << c.json;
    }
    const CartRecord level = read_inner_blocks(CartPlace::Level, R"({"subtitle": "Outside", "mood": "Calm"})",
                                               R"({"subtitle": 5})", cart::read_texts);
    EXPECT_EQ(level.subtitle, "Calm") << "the level's own 5 hides the outer subtitle only";
}

TEST(CartHeader, ReadsMusic) {
    EXPECT_EQ(read_blocks(R"({"music": "Lo-Fi"})", cart::read_music).music, MusicMood::hub);
    EXPECT_EQ(read_blocks(R"({"music": " LoFi"})", cart::read_music).music, MusicMood::lofi);
    EXPECT_EQ(read_blocks("{}", cart::read_music).music, MusicMood::hub);
}

} // namespace

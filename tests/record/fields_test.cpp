#include "engine/record/fields.h"

#include "engine/record/record.h"

#include <gtest/gtest.h>

namespace {

JsonValue value_of(std::string_view json) {
    return json::get(json::parse("{\"value\": " + std::string(json) + "}").value(), "value");
}

TEST(CartFields, CleansTexts) {
    EXPECT_EQ(cart::clean_text("  Hello\a World  ", 56), "Hello World");
    EXPECT_EQ(cart::clean_text("a\tb\xC2\x85", 56), "ab");
    EXPECT_EQ(cart::clean_text(" \n\t ", 56), "");
    EXPECT_EQ(cart::clean_text("\u00e9\u00e8\u00ea", 2), "\u00e9\u00e8") << "counts characters";
    EXPECT_EQ(cart::clean_text(JsonValue(5), 9, " as it is "), " as it is ");
    EXPECT_EQ(cart::clean_text(JsonValue("  "), 9, "other"), "");
}

TEST(CartFields, MakesSlugs) {
    EXPECT_EQ(cart::slug("Über Cool  Game!!"), "ber-cool-game");
    EXPECT_EQ(cart::slug("--"), "ai-cart");
    EXPECT_EQ(cart::slug(std::string(40, 'Q')), std::string(32, 'q'));
    EXPECT_EQ(cart::slug(std::string(31, 'Q') + " q"), std::string(31, 'q')) << "the cut leaves no dash at the end";
}

TEST(CartFields, ReadsKeywordsAndLists) {
    EXPECT_EQ(cart::keyword(JsonValue("\u00a0 Stealth-Heist ")), "stealth_heist");
    EXPECT_EQ(cart::keyword(JsonValue("Boat\tDelivery")), "boat\tdelivery");
    EXPECT_EQ(cart::keyword(JsonValue(3)), "");
    EXPECT_EQ(cart::split_list("a,,b|c/"), (std::vector<std::string_view>{"a", "", "b", "c", ""}));
    EXPECT_EQ(cart::split_list("").size(), 1u);
    EXPECT_EQ(cart::lines_text(value_of(R"(["a", 5, "b"])")), "a\n\nb");
    EXPECT_EQ(cart::lines_text(JsonValue(" as it is ")), " as it is ");

    EXPECT_TRUE(cart::is_one_of("rain", "storm rain"));
    EXPECT_FALSE(cart::is_one_of("", "storm rain"));
    EXPECT_FALSE(cart::is_one_of("storm rain", "storm rain"));
    EXPECT_EQ(cart::music_preset("querlin"), MusicMood::street);
    EXPECT_EQ(cart::music_preset("lo-fi"), MusicMood::lofi);
    EXPECT_EQ(cart::music_preset("Jazz"), MusicMood::hub);
}

TEST(CartFields, ReadsFlags) {
    const std::optional<bool> none;
    for (const auto& [json, flag] : std::vector<std::pair<std::string, std::optional<bool>>>{
             {"\"YES\"", true}, {"\" yes\"", none}, {"0.0", false}, {"-2", true}, {"\"\"", none}, {"\"off\"", false},
             {"false", false}, {"null", none}, {"[true]", none}}) {
        EXPECT_EQ(cart::lenient_bool(value_of(json)), flag) << json;
    }
}

TEST(CartFields, ReadsNumbers) {
    const auto read = [](std::string_view json) { return cart::lenient_f32(value_of(json), -1, 2, 9); };
    EXPECT_EQ(read("\" 7.5 \""), 7.5F);
    EXPECT_EQ(read("\"+1e1\""), 9);
    EXPECT_EQ(read("1"), 2);
    EXPECT_EQ(read("1e300"), 9);
    for (const char* unusable : {"\"nan\"", "\"inf\"", "1e999", "\"seven\"", "true", "null", "[7]"}) {
        EXPECT_EQ(read(unusable), -1) << unusable;
    }
    EXPECT_EQ(cart::lenient_int<uint32_t>(value_of("8.9"), 3, 1, 9), 8u);
    EXPECT_EQ(cart::lenient_int(value_of("-0.5"), 3, -1, 9), 0);
}

TEST(CartFields, ReadsColours) {
    const RGB other{1, 2, 3};
    for (const auto& [json, colour] : std::vector<std::pair<std::string, RGB>>{
             {"\"##fF8000\"", {255, 128, 0}}, {"\"#FFF\"", other},           {"\" ff8000\"", other},
             {"[300, -5, \"12.5\", 7]", {255, 0, 13}}, {"[10, \"x\", 20]", {10, 2, 20}}, {"[1, 2]", other},
             {"\"####\"", other}, {"7", other}}) {
        EXPECT_EQ(cart::read_color(value_of(json), other), colour) << json;
    }
}

TEST(CartFields, ReadsPlacesOnTheGround) {
    const JsonValue board = value_of(
        R"({"flag": [3.9, -0.4], "off": [10, 2], "low": [-1, 2], "short": [1], "word": "1, 1",
            "walls": [[1, 1], "x", [2, 2], ["3", 1e99]]})");
    EXPECT_EQ(cart::grid_cell(board, "flag", 10, 8), (GridCell{3, 0}));
    for (const char* key : {"off", "low", "short", "word", "missing"}) {
        EXPECT_FALSE(cart::grid_cell(board, key, 10, 8)) << key;
    }
    EXPECT_EQ(cart::grid_cells(board, "walls", 2, 10, 8), (std::vector<GridCell>{{1, 1}}));
    EXPECT_EQ(cart::grid_cells(board, "walls", 9, 30, 30), (std::vector<GridCell>{{1, 1}, {2, 2}, {3, 20}}));

    const std::optional<cart::GroundBox> box = cart::read_box(value_of(R"({"min": [4, 5, 9], "max": ["1", 2]})"));
    ASSERT_TRUE(box);
    EXPECT_EQ((std::array{box->x0, box->y0, box->x1, box->y1}), (std::array{1.0F, 2.0F, 4.0F, 5.0F}));
    EXPECT_FALSE(cart::read_box(value_of(R"({"min": [4, 5]})")));
}

} // namespace

#include "app/studio/json_text.h"

#include "app/studio/creations.h"

#include <gtest/gtest.h>

TEST(JsonText, EditsMembersByTheirExactKey) {
    const std::string_view game = R"({"id":"a", "ID":"c", "x":1, "id":"b"})";
    EXPECT_EQ(json_text::set_key(game, "id", "new"), R"({"ID":"c","x":1,"id":"new"})");
    EXPECT_EQ(json_text::remove_key(game, "id"), R"({"ID":"c","x":1})");
    for (const std::string_view other : {"[1, 2]", "{ broken", ""}) {
        EXPECT_EQ(json_text::remove_key(other, "id"), other);
        EXPECT_EQ(json_text::set_key(other, "id", 1), other);
        EXPECT_EQ(json_text::mark_as_remix(other, "A", "b"), other);
    }
}

TEST(JsonText, NamesTheOriginOfARemix) {
    struct Case {
        std::string_view game, list_title, origin_id, remix;
    };
    for (const auto& [game, list_title, origin_id, remix] : std::initializer_list<Case>{
             {R"({"title":"Sky Run","author":"Ann","share_id":"x7"})", "Sky Run", "x7",
              R"({"title":"Sky Run Remix","remix_of":"Sky Run","remix_of_id":"x7","author":"Remix of Sky Run"})"},
             // The same title but for blanks and letter case.
             {R"({"a":1,"TITLE":"sky run "})", " Sky Run", "",
              R"({"title":"Sky Run Remix","a":1,"remix_of":" Sky Run","author":"Remix of  Sky Run"})"},
             // A title of its own, and keys that only look like those of the origin.
             {R"({"AUTHOR":"Ann","remix_of_id":"old","Share_ID":"x7","title":"Mine"})", "Sky Run", "",
              R"({"Share_ID":"x7","title":"Mine","remix_of":"Sky Run","author":"Remix of Sky Run"})"},
             // Only the first title counts.
             {R"({"title":3,"Title":"Mine"})", "ü234567890123456789012345", "",
              R"({"title":"ü234567890123456789012","remix_of":"ü234567890123456789012345",)"
              R"("author":"Remix of ü23456789012345"})"},
         }) {
        EXPECT_EQ(json_text::mark_as_remix(game, list_title, origin_id), remix);
    }
}

TEST(JsonText, GivesACopyAnIdOfItsOwn) {
    const auto copy_of = [](std::optional<std::string> id) {
        return json::parse(studio::remix_as_copy(R"({"ID":"older","id":"old","title":"Rain"})", {"Rain", "", "", std::move(id)}))
            .value();
    };
    const JsonValue copy = copy_of("shared-abc");
    EXPECT_EQ(json::get(copy, "remix_of_id").text(), "abc");
    EXPECT_EQ(copy.entries().back().key, "id");
    EXPECT_TRUE(copy.entries().back().value.text().starts_with("loop-"));
    EXPECT_EQ(copy.entries().back().value.text().size(), 21U);
    EXPECT_NE(json::get(copy, "id").text(), json::get(copy_of("shared-abc"), "id").text());
    EXPECT_TRUE(json::get(copy_of("abc"), "remix_of_id").is_null());
    EXPECT_TRUE(json::get(copy_of(std::nullopt), "remix_of_id").is_null());
}

#include "engine/scene/remix.h"

#include <gtest/gtest.h>

TEST(Remix, KnowsWhatShines) {
    const JsonValue window = JsonObject{{"Pattern", "window"}};
    for (const char* name : {"Desk_Lamp", "sun_disc", "lamplighter", "WIN", "north_win"}) {
        EXPECT_TRUE(remix::is_light_name(name)) << name;
    }
    for (const char* name : {"sunset", "winter", "wall"}) EXPECT_FALSE(remix::is_light_name(name)) << name;
    EXPECT_TRUE(remix::is_light_name("wall", &window));
}

TEST(Remix, GradesColoursByMood) {
    const RemixColour grey = {100, 100, 100};
    const RemixColour night = remix::grade_color(grey, "night", false, false);
    EXPECT_NEAR(night[0], 37.8, 1e-3);
    EXPECT_NEAR(night[2], 62.15, 1e-3);
    EXPECT_EQ(remix::grade_color(grey, "Dusk", false, false), grey);
    EXPECT_EQ(remix::grade_color(grey, "winter", true, false), grey);
}

TEST(Remix, CameraStylesStartFromTheFirstScale) {
    JsonValue cart = json::parse(R"({"scene": {"script": "", "camera": {"scale": 14}}})").value();
    EXPECT_TRUE(remix::apply_camera_style(cart, "warp"));
    EXPECT_EQ(json::write(cart),
              R"({"scene":{"script":"","camera":{"scale":12.3,"flat_scale":14,"perspective_f":42}}})");
    EXPECT_TRUE(remix::apply_camera_style(cart, "flat"));
    EXPECT_EQ(json::get(json::get(json::get(cart, "scene"), "camera"), "scale").number(), 14);
    EXPECT_FALSE(remix::apply_camera_style(cart, "wobbly"));
    JsonValue other = json::parse(R"({"engine": "core", "script": ""})").value();
    EXPECT_FALSE(remix::apply_camera_style(other, "warp"));
}

TEST(Remix, ListsThePiecesOfACart) {
    const JsonValue scene = json::parse(R"j({"scene": {"texts": ["hi"],
        "script": "group(\"roof\") group(\"\") group(\"roof\") group(\"wall\")"}})j").value();
    const auto pieces = remix::group_names(scene);
    ASSERT_EQ(pieces.size(), 5U);
    EXPECT_EQ(pieces[3].name, "roof");

    const JsonValue game = json::parse(R"({"entities": [{"name": " Cat "}, {}], "props":
        [{"kind": " Tree"}, {"kind": "tree"}, {"kind": "well"}, 5]})").value();
    EXPECT_EQ(remix::group_names(game).at(2).name, "Thing 2");
    EXPECT_EQ(remix::group_names(game).at(3), (RemixPiece{RemixPiece::Kind::PropKind, 2, "tree"}));
}

#include "engine/skin/spec.h"

#include <gtest/gtest.h>

namespace {

std::optional<SkinSpec> read(std::string_view json) { return skin::read_skin(json::parse(json).value()); }

SkinLayer read_layer(std::string_view layer) {
    return read(R"({"layers": [)" + std::string(layer) + "]}").value().layers.at(0);
}

TEST(SkinSpec, HasBuiltinsWithManyNames) {
    for (const std::string_view name : skin::builtin_skin_names()) {
        const std::optional<SkinSpec> skin = skin::read_skin(name);
        ASSERT_TRUE(skin) << name;
        EXPECT_TRUE(skin->base && !skin->layers.empty()) << name;
    }
    const std::string_view ball = skin::builtin_skin_text("cricket ball").value();
    for (const char* name : {" Cricket_Ball ", "cricket-ball", "CRICKET"}) {
        EXPECT_EQ(skin::builtin_skin_text(name), ball);
    }
    EXPECT_EQ(skin::builtin_skin_text("chess"), skin::builtin_skin_text("checkered"));
    EXPECT_FALSE(skin::builtin_skin_text("cricketball"));
    EXPECT_FALSE(skin::read_skin("tiger", 2));
}

TEST(SkinSpec, BuildsOnAnother) {
    const std::pair<const char*, size_t> cases[] = {
        {R"({"like": "tiger", "layers": [{"type": "dots"}]})", 3},
        {R"({"like": "tiger", "layers": [{"type": "dots"}], "replace": true})", 1},
        {R"({"like": "tiger", "layers": [], "replace": true})", 2},
        {R"({"like": "beach ball", "layers": [{"type": "dots"}, {"type": "?"}, {"type": "net"}, {"type": "net"}]})", 6},
        {R"({"like": {"base": "#fff"}, "base": "#000"})", 0},
    };
    for (const auto& [json, layers] : cases) EXPECT_EQ(read(json).value().layers.size(), layers) << json;

    const SkinSpec recoloured = read(R"({"like": "tiger", "colors": ["?", "#fff", "#fff"]})").value();
    EXPECT_EQ(recoloured.layers[0].color, (RGB{34, 26, 24}));
    EXPECT_EQ(recoloured.layers[1].color, (RGB{255, 255, 255}));
    EXPECT_TRUE(read(R"({"like": "numbered jersey"})")->decal);
    EXPECT_FALSE(read(R"({"like": "numbered jersey", "decal": {"rows": []}})")->decal);
}

TEST(SkinSpec, IsNothingWithoutContent) {
    for (const char* json : {"{}", "7", "null", R"("mud")", R"({"layers": [{"type": "glitter"}, "dots"]})",
                             R"({"colors": ["#fff"]})"}) {
        EXPECT_FALSE(read(json)) << json;
    }
}

TEST(SkinSpec, ReadsCountsPlacesAndSizes) {
    const std::pair<const char*, float> counts[] = {{"0", 1}, {"30", 24}, {"2.5", 3}, {R"("7")", 7}, {"null", 6}};
    for (const auto& [count, expected] : counts) {
        EXPECT_EQ(read_layer(R"({"type": "dots", "count": )" + std::string(count) + "}").count, expected) << count;
    }
    struct Case {
        const char* value;
        Vec2 at;
        Vec2 size;
    };
    for (const Case& c : {Case{"0.25", {0, 0.25F}, {0.25F, 0.25F}}, Case{"5", {0, 2}, {5, 5}},
                          Case{"[1]", {0.5F, 0.5F}, {0.4F, 0.4F}}, Case{"[-3, 9]", {-3, 9}, {-3, 9}},
                          Case{R"("3")", {0, 2}, {1, 1}}, Case{"null", {0, 0.6F}, {0.4F, 0.4F}}}) {
        const std::string value = c.value;
        const SkinLayer layer = read_layer(R"({"type": "Fade ", "at": )" + value + R"(, "size": )" + value + "}");
        EXPECT_EQ(layer.at.x, c.at.x) << value;
        EXPECT_EQ(layer.pos(), c.at.y) << value;
        EXPECT_EQ(layer.size.x, c.size.x) << value;
        EXPECT_EQ(layer.size.y, c.size.y) << value;
    }
    EXPECT_EQ(read_layer(R"({"type": "lines"})").width, 0.1F);
    EXPECT_EQ(read_layer(R"({"type": "bands"})").width, 0.5F);
    EXPECT_EQ(read_layer(R"({"type": "half", "axis": "Slant"})").axis, SkinAxis::diag);
    EXPECT_TRUE(read_layer(R"({"type": "patch", "shape": "round"})").rounded);
    EXPECT_FALSE(read_layer(R"({"type": "patch", "shape": "Round"})").rounded);
}

TEST(SkinSpec, ReadsColours) {
    const std::pair<const char*, std::optional<RGB>> cases[] = {
        {R"("#0f8")", RGB{0, 255, 136}},         {R"(" ##00FF88 ")", RGB{0, 255, 136}},
        {R"([300, -5, "12"])", RGB{255, 0, 12}}, {"[1.9, null, 3]", RGB{1, 0, 3}},
        {R"("12345")", std::nullopt},            {R"("#xyz")", std::nullopt},
        {"[1, 2]", std::nullopt},                {"7", std::nullopt},
    };
    for (const auto& [json, color] : cases) EXPECT_EQ(skin::read_skin_color(json::parse(json).value()), color) << json;
}

TEST(SkinSpec, ReadsDecals) {
    const SkinDecal decal = read(R"({"decal": {"rows": ["1x1", 5, "é11111111111111111111"],
        "palette": {"1": "#fff", "": "#000", "2": "red", "éa": [1, 2, 3]}}})")->decal.value();
    EXPECT_EQ(decal.palette.size(), 2u);
    ASSERT_EQ(decal.rows.size(), 3u);
    EXPECT_EQ(decal.rows[0], (std::vector<uint8_t>{1, 0, 1}));
    EXPECT_TRUE(decal.rows[1].empty());
    EXPECT_EQ(decal.rows[2].size(), 16u);
    EXPECT_EQ(decal.rows[2][0], 2);
    EXPECT_FALSE(read(R"({"base": "#fff", "decal": {"rows": ["1"], "palette": {"1": "red"}}})")->decal);
}

} // namespace

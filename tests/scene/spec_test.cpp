#include "engine/codec/json.h"
#include "engine/scene/spec.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

SceneSpec read(std::string_view json) {
    Result<SceneSpec> spec = scene::read_spec(json::parse(json).value(), "", 4);
    EXPECT_TRUE(spec) << spec.error();
    return spec ? *spec : SceneSpec();
}

TEST(SceneSpec, NeedsAScriptOfBoundedSize) {
    const auto error = [](const JsonValue& scene) {
        const Result<SceneSpec> spec = scene::load_spec(scene, 4);
        return spec ? "" : spec.error();
    };
    EXPECT_EQ(error(JsonObject{{"script", "   "}}), "scene: \"script\" is empty");
    EXPECT_EQ(error(JsonValue()), "scene: \"script\" is empty");
    EXPECT_EQ(error(JsonObject{{"SCRIPT", std::string(32768, 'a')}}), "");
    EXPECT_EQ(error(JsonObject{{"script", std::string(32769, 'a')}}), "scene: script is 32769 bytes, max 32768");
}

TEST(SceneSpec, NothingGivesTheDefaults) {
    const SceneSpec spec = read("null");
    EXPECT_EQ(spec.paper, (RGB{236, 230, 220}));
    EXPECT_FALSE(spec.paper_bottom || spec.ambient || spec.origin || spec.framing_fill);
    EXPECT_EQ(spec.scale, 0);
    EXPECT_EQ(spec.loop_secs, 4);
    EXPECT_TRUE(spec.materials.empty() && spec.models.empty() && spec.script.empty());
}

TEST(SceneSpec, ReadsCameraPaperAndLight) {
    const SceneSpec a = read(R"({"camera": {"scale": 100, "perspective_f": "12", "origin": ["a", 5], "framing": "fill"},
                                 "ambient": [2, 0, "x"], "palette": {"bad": 1, "paper": [1, 2, 3]},
                                 "paper_bottom": "paper"})");
    EXPECT_EQ(a.scale, 48);
    EXPECT_EQ(a.perspective_f, 12);
    EXPECT_EQ(a.origin, (std::array<float, 2>{180, 5}));
    EXPECT_TRUE(a.framing_fill);
    EXPECT_EQ(a.ambient, (std::array<float, 3>{1.4F, 0.15F, 0.8F}));
    EXPECT_EQ(a.paper, (RGB{1, 2, 3}));
    EXPECT_FALSE(a.paper_bottom);

    const SceneSpec b = read(R"({"camera": {"scale": true, "origin": [10]}, "paper": [300, -4, 7.9]})");
    EXPECT_EQ(b.scale, 0);
    EXPECT_FALSE(b.origin);
    EXPECT_EQ(b.paper, (RGB{255, 0, 7}));
}

TEST(SceneSpec, ReadsMaterials) {
    const SceneSpec spec = read(R"({"palette": {"sea": [0, 0, 200]}, "materials": {
        "wall": {"color": [100, 200, 50], "pattern": " Barrel_Tile ", "ink": 3, "axis": "y", "detail": "yes",
                 "bands": [[0.5, "sea"], [1], 7, ["x", [1, 2, 3]], [9, "none"]]},
        "odd": 5}})");
    ASSERT_EQ(spec.materials.size(), 2U);
    const MaterialSpec& wall = spec.materials[0];
    EXPECT_EQ(wall.alt, (RGB{82, 164, 41}));
    EXPECT_EQ(wall.accent, (RGB{55, 110, 27}));
    EXPECT_EQ(wall.pattern, MaterialPattern::barrel_tile);
    EXPECT_EQ(wall.ink, 1);
    EXPECT_EQ(wall.axis, 3);
    EXPECT_TRUE(wall.detail);
    ASSERT_EQ(wall.bands.size(), 2U);
    EXPECT_EQ(wall.bands[0].color, (RGB{0, 0, 200}));
    EXPECT_EQ(wall.bands[1].t, 0.1F);
    EXPECT_EQ(spec.materials[1].color, (RGB{180, 170, 160}));
    EXPECT_EQ(spec.materials[1].amount, 0.5F);
    EXPECT_EQ(spec.materials[1].ink, 0.72F);
    EXPECT_TRUE(std::isnan(spec.materials[1].rune_at));

    const auto bad = scene::read_spec(json::parse(R"({"materials": {"wall": {"pattern": " Stucco"}}})").value(), "", 4);
    EXPECT_EQ(bad.error(), "material wall: unknown pattern ' Stucco'");
}

TEST(SceneSpec, ReadsTextsAndParameters) {
    const SceneSpec spec = read(R"({"texts": {"a": "ÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄbcd", "b": 5}})");
    EXPECT_EQ(spec.texts[0].second, "ÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄÄ");
    EXPECT_EQ(spec.texts[1].second, "");

    struct Case {
        const char* json;
        float value;
    };
    for (const Case& c : {Case{"30", 30}, Case{R"("2.5")", 2.5F}, Case{"null", 0},
                          Case{R"({"min": 0, "max": 10, "value": 12.5, "int": "yes"})", 10},
                          Case{R"({"value": 2.5, "int": true})", 3}, Case{R"({"value": -2.5, "int": true})", -3},
                          // Ranges that are none.
                          Case{R"({"min": 10, "max": 0, "value": 12})", 10},
                          Case{R"({"min": "nan", "max": 5, "value": -7})", -7}}) {
        const SceneSpec params = read(R"({"params": {"speed": )" + std::string(c.json) + "}}");
        EXPECT_EQ(params.params.at(0).value, c.value) << c.json;
        EXPECT_EQ(params.params[0].label, "speed");
    }
}

TEST(SceneSpec, ReadsSprites) {
    const SceneSpec spec = read(R"({"sprites": {
        "two": {"rows": ["ab", "b."], "pal": {"a": [255, 0, 0], "bee": [0, 0, 255]}},
        "none": {"rows": []},
        "dot": {"rows": ["x"], "pal": {"x": [1, 1, 1]}, "outline": "no"}}})");
    ASSERT_EQ(spec.sprites.size(), 2U);
    const SpriteSpec& two = spec.sprites[0];
    EXPECT_EQ(two.width, 2U);
    EXPECT_EQ(two.height, 2U);
    EXPECT_EQ(two.cells[0].color, (RGB{255, 0, 0}));
    EXPECT_EQ(two.cells[2].color, (RGB{0, 0, 255}));
    EXPECT_FALSE(two.cells[3].opaque);
    // Open above, to the left and toward the lower right.
    EXPECT_EQ(two.normals[0], (std::pair<int8_t, int8_t>{-65, -65}));
    EXPECT_TRUE(two.outline);
    EXPECT_EQ(spec.sprites[1].normals[0], (std::pair<int8_t, int8_t>{0, 0}));
    EXPECT_FALSE(spec.sprites[1].outline);
}

TEST(SceneSpec, ReadsModels) {
    const SceneSpec spec = read(R"({"models": {
        "empty": {"parts": [{"color": [1, 2, 3]}, 5]},
        "egg": {"size": [8, 100], "parts": [{"box": null, "oval": [1], "c": [1, 2, 3], "mat": "chrome"}, {"cyl": 0}]}}})");
    ASSERT_EQ(spec.models.size(), 1U);
    const ModelSpec& egg = spec.models[0];
    EXPECT_EQ(egg.size, (std::array<uint32_t, 3>{8, 48, 16}));
    ASSERT_EQ(egg.parts.size(), 2U);
    EXPECT_EQ(egg.parts[0].shape, PartShape::oval);
    EXPECT_EQ(egg.parts[0].values, (std::array<float, 6>{1, 24, 8, 2, 2, 2}));
    EXPECT_EQ(egg.parts[0].color, (RGB{1, 2, 3}));
    EXPECT_EQ(egg.parts[0].finish, PartFinish::metal);
    EXPECT_EQ(egg.parts[1].values, (std::array<float, 6>{4, 24, 0, 2, 4, 0}));
}

} // namespace

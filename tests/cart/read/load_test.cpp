#include "engine/cart/read/load.h"

#include "engine/cart/stage/stage.h"
#include "engine/codec/json.h"
#include "engine/scene/verb_names.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

std::string error_of(const Result<CartRecord>& cart) { return cart ? "" : cart.error(); }

// An object with `count` scripts of no text.
std::string modules(size_t count) {
    std::string json = "{\"modules\": {";
    for (size_t i = 0; i < count; ++i) json += text::format("{}\"m{}\": \"\"", i > 0 ? "," : "", i);
    return json + "}}";
}

TEST(LoadCart, RefusesWhatIsNoGame) {
    constexpr const char* MODULES = "modules: use up to 32 named scripts or arrays of lines";
    for (const auto& [json, error] : std::vector<std::pair<std::string, std::string>>{
             {"[1, 2]", "cartridge must be a JSON object"},
             {"{\"title\": ", json::parse("{\"title\": ").error()},
             {R"({"type": "Scene"})", "expected a game cartridge, got type 'scene'"},
             {R"({"type": " Game "})", ""},
             {R"({"type": 5, "modules": null})", ""},
             {modules(32), ""},
             {modules(33), MODULES},
             {R"({"modules": {"": "x"}})", MODULES},
             {"{\"modules\": {\"" + std::string(49, 'n') + "\": \"\"}}", MODULES},
             {R"({"modules": {"a": 5}})", MODULES},
             {R"({"modules": {"a": ["x", 5]}})", MODULES},
             {R"({"modules": ["x"]})", "modules must be a named object"},
             {"{}" + std::string((1 << 20) - 2, ' '), ""},
             {"{}" + std::string((1 << 20) - 1, ' '), "cartridge is larger than 1 MB"},
         }) {
        EXPECT_EQ(error_of(cart::load_cart(json)), error) << json.substr(0, 99);
    }
}

TEST(LoadCart, TriesTheScriptOfFullyScriptedCartsOnly) {
    EXPECT_EQ(error_of(cart::load_cart(R"({"script": "x = = 1"})")), "");
    EXPECT_TRUE(error_of(cart::load_cart(R"({"script": "x = = 1", "script_mode": "custom"})")).starts_with("line 1: "));
    EXPECT_EQ(error_of(cart::load_cart(R"({"script": "function draw() box(1) end", "script_mode": "custom"})")), "");
    EXPECT_EQ(error_of(cart::load_cart(
                  R"({"script_mode": "custom", "art": {"materials": {"wall": {"pattern": "stucco"}}}})")),
              "Invalid game art settings");
}

TEST(LoadCart, GivesLevelsWhatTheyLeaveOut) {
    const Result<CartRecord> loaded = cart::load_cart(R"({
        "title": "Outer", "arena": {"half_w": 20}, "weather": "snow",
        "levels": [{}, {"title": "Second", "arena": null, "levels": [{}]}, 5, {}, {}, {}, {}, {}],
        "interiors": [{}, {}, {}, {}, {}]})");
    ASSERT_TRUE(loaded);
    ASSERT_EQ(loaded->levels.size(), 6u);
    EXPECT_EQ(loaded->interiors.size(), 4u);
    EXPECT_EQ(loaded->levels[0].title, "Outer");
    const CartRecord& second = loaded->levels[1];
    EXPECT_EQ(second.title, "Second");
    EXPECT_EQ(second.arena.half_w, 20);
    EXPECT_EQ(second.weather, WeatherKind::snow);
    EXPECT_TRUE(second.levels.empty());
    EXPECT_EQ(loaded->levels[2].title, "Outer") << "an element that is no object takes everything from outside";
}

TEST(LoadCart, KeepsRoomsPlain) {
    const Result<CartRecord> loaded = cart::load_cart(R"({
        "title": "Village", "engine": "iso_voxel", "terrain": {"slopes": [{}]},
        "levels": [{"entities": [{"role": "hero"}]}],
        "interiors": [{"entities": [{"role": "hero"}]}]})");
    ASSERT_TRUE(loaded);
    EXPECT_TRUE(loaded->levels[0].tactics);
    EXPECT_TRUE(loaded->levels[0].auto_scene);
    const CartRecord& room = loaded->interiors[0];
    EXPECT_FALSE(room.tactics) << "nothing builds a board in a room";
    EXPECT_EQ(room.entities.size(), 1u);
    EXPECT_FALSE(room.auto_scene);
    EXPECT_EQ(room.props.size(), 1u) << "the way out";
    EXPECT_TRUE(room.terrain.hills.empty());
}

TEST(LoadCart, ShapesTheGroundOfAWorldPlan) {
    const Result<CartRecord> loaded = cart::load_cart(R"({
        "engine": "iso_voxel", "arena": {"half_w": 30, "half_h": 24}, "terrain": {"slopes": [{}]},
        "world": {"hills": [{"x": 3, "y": 2, "w": 8, "h": 9}],
                  "mountains": [{"x": 0, "y": 11.5}, {"x": -20, "y": -18, "snow": true}]},
        "levels": [{"world": {}}]})");
    ASSERT_TRUE(loaded);
    EXPECT_FALSE(loaded->auto_scene);
    EXPECT_EQ(loaded->decor_count, 0u);
    EXPECT_FALSE(loaded->levels[0].world);

    ASSERT_EQ(loaded->terrain.hills.size(), 3u) << "nobody starts on top of a mountain";
    EXPECT_EQ(loaded->terrain.hills[1].rx, 4);
    EXPECT_EQ(loaded->terrain.hills[1].h, 2.2F);
    EXPECT_TRUE(loaded->terrain.hills[2].steep);
    EXPECT_TRUE(loaded->terrain.hills[2].snow);
}

TEST(LoadCart, OnlyTheSlopesOfAVoxelMountainAreInTheWay) {
    for (const bool voxels : {false, true}) {
        const std::string engine = voxels ? "voxel_world" : "context";
        const Result<CartRecord> loaded = cart::load_cart(
            R"({"auto_scene": false, "props": [{"kind": "mountain"}], "engine": ")" + engine + "\"}");
        ASSERT_TRUE(loaded);
        EXPECT_TRUE(cart::is_blocked(*loaded, {4.4F, 0}, 0.36F)) << engine;
        EXPECT_EQ(cart::is_blocked(*loaded, {4, 3}, 0.36F), !voxels) << "the corner of its box";
    }
}

TEST(LoadCart, OpensTheHousesOfATown) {
    const Result<CartRecord> loaded = cart::load_cart(R"({
        "entities": [{"role": "hero"}], "tactics": {"cols": 14, "rows": 10}, "interiors": [{"title": "Cellar"}],
        "world": {"buildings": [{"purpose": "inn", "x": 8, "y": -4, "enterable": true}]}})");
    ASSERT_TRUE(loaded);
    ASSERT_GT(loaded->interiors.size(), 1u);
    const auto leads_to = [](size_t room) {
        return [room](const CartProp& prop) { return prop.kind == PropKind::doorway && prop.room == room; };
    };
    EXPECT_TRUE(std::ranges::any_of(loaded->props, leads_to(1)));
    EXPECT_TRUE(std::ranges::none_of(loaded->props, leads_to(0)));
    EXPECT_TRUE(std::ranges::any_of(loaded->interiors[1].props, leads_to(1))) << "the way out has the room's number";
    EXPECT_TRUE(loaded->tactics);
    EXPECT_FALSE(loaded->interiors[1].tactics);
}

TEST(LoadCart, GivesScriptsTheirFunctions) {
    const auto first_call = [](bool custom) {
        CartRecord cart;
        cart.custom = custom;
        cart.script = "return px()";
        const Result<ScriptProgram> program = cart::compile_cart_script(cart);
        return program->global_values[program->globals.find("px")->second].native_index().value();
    };
    EXPECT_EQ(first_call(true), first_call(false) + std::size(scene::VERB_NAMES)) << "the scene's verbs come first";
}

} // namespace

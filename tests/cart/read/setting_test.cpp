#include "engine/arch/town.h"
#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

using cart::CartPlace;

TEST(CartSetting, ReadsTexts) {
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

TEST(CartSetting, ReadsCameraAndLoop) {
    const auto film = [](const char* json) { return read_blocks(json, cart::read_film); };
    EXPECT_EQ(film(R"({"camera": {}, "motion": "pan"})").camera_motion, CameraMotion::automatic);
    EXPECT_EQ(film(R"({"camera": null, "motion": "pan"})").camera_motion, CameraMotion::pan);
    EXPECT_EQ(read_inner_blocks(CartPlace::Level, R"({"camera": "orbit"})", R"({"motion": "pan"})", cart::read_film)
                  .camera_motion,
              CameraMotion::orbit);
    EXPECT_EQ(film(R"({"loop_secs": 1})").loop_secs, 2.5F);
    EXPECT_EQ(film(R"({"loop_secs": "abc"})").loop_secs, 4);
    for (const auto& [json, loop] : std::vector<std::pair<const char*, bool>>{{R"({"type": "Loop"})", true},
                                                                              {R"({"zumlet": true})", true},
                                                                              {R"({"type": "game"})", false},
                                                                              {"{}", false}}) {
        EXPECT_EQ(film(json).loop, loop) << json;
    }
}

TEST(CartSetting, ReadsTerrain) {
    constexpr const char* CART = R"({"engine": "iso_voxel", "terrain": {
        "plateaus": [{"min": [4, 4], "max": [0, 0], "h": 9}, {"min": [1, 1]}, "hill"],
        "stairs": [{"min": [0, 0], "max": [1, 1], "rise": "-y", "from": "2"},
                   {"min": [0, 0], "max": [1, 1], "rise": "-Y"}],
        "slopes": [1, {"x": -99, "rx": 0, "steep": "yes"}]}})";
    EXPECT_TRUE(read_blocks(CART, cart::read_terrain).terrain.hills.empty()) << "the other engines draw flat ground";
    const CartRecord cart = read_blocks(CART, cart::read_engine, cart::read_terrain);
    ASSERT_EQ(cart.terrain.plateaus.size(), 1u);
    EXPECT_EQ(cart.terrain.plateaus[0].x1, 4);
    EXPECT_EQ(cart.terrain.plateaus[0].h, 6);
    ASSERT_EQ(cart.terrain.ramps.size(), 2u);
    EXPECT_EQ(cart.terrain.ramps[0].direction, 3);
    EXPECT_EQ(cart.terrain.ramps[0].h0, 2);
    EXPECT_EQ(cart.terrain.ramps[1].direction, 0);
    ASSERT_EQ(cart.terrain.hills.size(), 2u);
    EXPECT_EQ(cart.terrain.hills[0].rx, 5);
    EXPECT_EQ(cart.terrain.hills[0].h, 1.6F);
    EXPECT_EQ(cart.terrain.hills[1].cx, -64);
    EXPECT_EQ(cart.terrain.hills[1].rx, 1);
    EXPECT_TRUE(cart.terrain.hills[1].steep);
}

TEST(CartSetting, MountainsAndHillsOfAVoxelWorldAreItsGround) {
    const CartRecord cart = read_blocks(R"({"engine": "iso_voxel", "props": [
        {"kind": "mountain", "x": 2, "w": 8, "d": 6, "h": 5, "covered": true}, {"kind": "hill"}, {"kind": "tree"}]})",
                                        cart::read_arena, cart::read_props, cart::read_engine, cart::read_terrain);
    ASSERT_EQ(cart.terrain.hills.size(), 2U);
    const auto& mountain = cart.terrain.hills[0];
    EXPECT_EQ(std::tuple(mountain.cx, mountain.rx, mountain.ry, mountain.h), std::tuple(2, 4, 3, 5));
    EXPECT_TRUE(mountain.steep && mountain.snow);
    EXPECT_FALSE(cart.terrain.hills[1].steep || cart.terrain.hills[1].snow);
}

TEST(CartSetting, KeepsTheGroundOutsideOutOfRooms) {
    constexpr const char* OUTER = R"({"engine": "iso_voxel", "terrain": {"slopes": [{}]}})";
    const auto hills = [](CartPlace place, const char* outer, const char* json) {
        return read_inner_blocks(place, outer, json, cart::read_engine, cart::read_terrain).terrain.hills.size();
    };
    EXPECT_EQ(hills(CartPlace::Level, OUTER, "{}"), 1u);
    EXPECT_EQ(hills(CartPlace::Interior, OUTER, "{}"), 0u);
    EXPECT_EQ(hills(CartPlace::Interior, "{}", OUTER), 1u);
}

TEST(CartSetting, ReadsMusic) {
    EXPECT_EQ(read_blocks(R"({"music": "Lo-Fi"})", cart::read_music).music, MusicMood::hub);
    EXPECT_EQ(read_blocks(R"({"music": " LoFi"})", cart::read_music).music, MusicMood::lofi);
    EXPECT_EQ(read_blocks("{}", cart::read_music).music, MusicMood::hub);
}

TEST(CartSetting, AssemblesTheScript) {
    const CartRecord plain = read_blocks(R"({"script": ["a=1", "b=2"], "modules": {"x": "c=3", "y": ["d=4"]}})",
                                         cart::read_script);
    EXPECT_EQ(plain.script, "a=1\nb=2\nc=3\nd=4");
    EXPECT_FALSE(plain.custom);

    const CartRecord level = read_inner_blocks(CartPlace::Level, R"({"kit": true, "script": "a=1"})", "{}",
                                               cart::read_script);
    EXPECT_TRUE(level.script.starts_with("a=1\nkit_world=true\n\nfunction clamp"));
    const auto voxel = [](cart::CartReader& reader) { reader.record.engine = RenderEngine::voxel; };
    EXPECT_TRUE(read_blocks(R"({"kit": 1})", voxel, cart::read_script).script.starts_with("\nkit_world=false\n"));
}

TEST(CartSetting, LeavesFullyScriptedCartsToTheirScript) {
    const auto other_modes = [](cart::CartReader& reader) {
        reader.record.engine = RenderEngine::stack;
        reader.record.mode = CartMode::heist;
        reader.record.wave_mode = WaveMode::arcade;
        reader.record.tactics.emplace();
        reader.record.intro.emplace();
        reader.record.scene.emplace().script = "an earlier scene";
    };
    const CartRecord cart = read_blocks(R"({"script_mode": "Custom", "loop_secs": 6, "persistent": "yes"})",
                                        cart::read_film, cart::read_modes, other_modes, cart::read_script);
    EXPECT_TRUE(cart.custom);
    EXPECT_TRUE(cart.persistent);
    EXPECT_EQ(cart.mode, CartMode::plain);
    EXPECT_EQ(cart.goal_kind, GoalKind::script);
    EXPECT_EQ(cart.wave_mode, WaveMode::none);
    EXPECT_FALSE(cart.tactics);
    EXPECT_FALSE(cart.intro);
    ASSERT_TRUE(cart.scene) << "art may be missing";
    EXPECT_EQ(cart.scene->script, "");
    EXPECT_EQ(cart.scene->engine, RenderEngine::stack);
    EXPECT_EQ(cart.scene->loop_secs, 6);
}

TEST(CartSetting, LeadsTheDoorsOfATownIntoItsOwnRooms) {
    const auto door = [](uint32_t room) {
        CartProp prop;
        prop.kind = PropKind::doorway;
        prop.room = room;
        return prop;
    };
    CartRecord cart;
    cart.props = {door(0)};
    cart.interiors.resize(2);
    TownResult town;
    town.props = {door(0), CartProp{}, door(1)};
    town.interiors.resize(2);
    town.interiors[1].props = {door(1)}; // the way out has the room's own number
    cart::add_town(cart, town);

    ASSERT_EQ(cart.props.size(), 4u);
    EXPECT_EQ(cart.props[0].room, 0u);
    EXPECT_EQ(cart.props[1].room, 2u);
    EXPECT_EQ(cart.props[2].room, 0u) << "no door";
    EXPECT_EQ(cart.props[3].room, 3u);
    ASSERT_EQ(cart.interiors.size(), 4u);
    EXPECT_EQ(cart.interiors[3].props[0].room, 3u);
}

} // namespace

#include "engine/cart/read/load.h"
#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <tuple>

namespace {

using cart::CartPlace;

CartRecord read_scene_of(std::string_view json, CartPlace place = CartPlace::Main) {
    return read_inner_blocks(place, "{}", json, cart::read_header, cart::read_arena, cart::read_props,
                             cart::read_entities, cart::read_player, cart::read_modes, cart::read_engine,
                             cart::read_world);
}

auto count(const CartRecord& cart, PropKind kind) { return std::ranges::count(cart.props, kind, &CartProp::kind); }

auto places(const CartRecord& cart) {
    std::vector<std::tuple<PropKind, float, float>> places;
    for (const CartProp& prop : cart.props) places.emplace_back(prop.kind, prop.x, prop.y);
    return places;
}

TEST(AutoScene, DressesWhatHasNoSceneOfItsOwn) {
    struct Case {
        const char* json;
        CartPlace place;
        bool has_world;
        bool dressed;
    };
    for (const Case& c : {
             Case{"{}", CartPlace::Main, false, true},
             Case{R"({"auto_scene": "no"})", CartPlace::Main, false, false},
             Case{R"({"script_mode": "custom"})", CartPlace::Main, false, false},
             Case{R"({"world": {}})", CartPlace::Main, true, false},
             Case{R"({"world": {}, "auto_scene": true})", CartPlace::Main, true, true},
             Case{R"({"world": {}})", CartPlace::Level, false, true},
             Case{"{}", CartPlace::Interior, false, false},
             Case{R"({"auto_scene": true})", CartPlace::Interior, false, true},
             Case{R"({"engine": "core", "props": [{}, {}, {}]})", CartPlace::Main, false, true},
             Case{R"({"engine": "core", "props": [{}, {}, {}, {}]})", CartPlace::Main, false, false},
         }) {
        const CartRecord cart = read_scene_of(c.json, c.place);
        EXPECT_EQ(cart.world.has_value(), c.has_world) << c.json;
        EXPECT_EQ(cart.props.size() > 4, c.dressed) << c.json;
    }
}

TEST(AutoScene, IsATownOrNatureByItsWordsOrItsGround) {
    struct Case {
        const char* json;
        bool town;
    };
    for (const Case& c : {
             Case{R"({"title": "Deep Forest", "arena": {"ground": "stone"}})", false},
             Case{R"({"title": "Forest Castle"})", true},
             Case{R"({"title": "Run", "genre": "STREET race"})", true},
             Case{R"({"title": "Run", "prompt": "a cave", "arena": {"ground": "tiles"}})", false},
             Case{R"({"title": "Run", "arena": {"ground": "stone"}})", true},
             Case{R"({"title": "Run", "arena": {"ground": "sand"}})", false},
         }) {
        const CartRecord cart = read_scene_of(c.json);
        EXPECT_EQ(count(cart, PropKind::house) + count(cart, PropKind::tower) > 0, c.town) << c.json;
        EXPECT_EQ(count(cart, PropKind::bunting), c.town) << c.json;
    }
}

TEST(AutoScene, FollowsFromTheTitle) {
    const CartRecord cart = read_scene_of(R"({"title": "Old Town"})");
    EXPECT_EQ(places(cart), places(read_scene_of(R"({"title": "Old Town"})")));
    EXPECT_NE(places(cart), places(read_scene_of(R"({"title": "New Town"})")));
}

TEST(AutoScene, LeavesRoomForThePlayerAndTheBoard) {
    const CartRecord cart = read_scene_of(R"({"title": "Chess Town", "entities": [{"role": "unit"}]})");
    EXPECT_GT(cart.props.size(), 10u);
    for (const CartProp& prop : cart.props) {
        const bool is_line = prop.kind == PropKind::bunting || prop.kind == PropKind::laundry;
        EXPECT_TRUE(is_line || std::fabs(prop.x) > 10.4F || std::fabs(prop.y) > 6.5F) << prop.x << " " << prop.y;
    }
}

TEST(AutoScene, LeavesStairsAndTheStepBeforeThemFree) {
    for (int title = 0; title < 20; ++title) {
        const CartRecord cart = cart::load_cart(text::format(R"({{"title": "Fort {}", "engine": "voxel_world", "terrain": {{
            "stairs": [{{"min": [-8, -4], "max": [8, -2], "from": 2, "to": 0, "rise": "+y"}}]}}}})", title)).value();
        for (const CartProp& prop : cart.props) {
            const bool on_stairs = prop.solid && std::fabs(prop.x) < 8 && prop.y > -5 && prop.y < -1;
            EXPECT_FALSE(on_stairs) << cart.title << ' ' << prop.x << ' ' << prop.y;
        }
    }
}

TEST(AutoScene, FillsAVastArenaEverywhere) {
    const CartRecord cart = read_scene_of(R"({"title": "Village", "arena": {"half_w": 64, "half_h": 48}})");
    EXPECT_GT(cart.props.size(), 150u);
    EXPECT_LE(cart.props.size(), 224u);
    const auto in_middle = [](const CartProp& prop) { return std::fabs(prop.x) < 30 && std::fabs(prop.y) < 25; };
    EXPECT_GT(std::ranges::count_if(cart.props, in_middle), 20);
}

TEST(AutoScene, KeepsFewLowTreesOnASmallArena) {
    std::string json = R"({"title": "Woods", "props": [{"kind": "tree", "h": 3, "x": -1, "y": 3})";
    for (int i = 0; i < 9; ++i) json += R"(, {"kind": "tree", "h": 3, "x": 9.5, "y": 5})";
    const CartRecord cart = read_scene_of(json + "]}");
    EXPECT_EQ(count(cart, PropKind::tree), 6);
    EXPECT_FLOAT_EQ(cart.props[0].x, -8.8F);
    for (const CartProp& prop : cart.props) EXPECT_TRUE(prop.kind != PropKind::tree || prop.h <= 1);
}

TEST(Street, RaisesWhatStandsOnBuildings) {
    const CartRecord cart = read_scene_of(R"({"auto_scene": false,
        "props": [{"kind": "house", "floors": 2}, {"kind": "pot", "z": 1.8}, {"kind": "pot", "z": 9},
                  {"kind": "pot", "x": 5, "z": 1.8}, {"kind": "house", "z": 1.8}],
        "entities": [{"at": [[0, 0, 2.7], [0, 0, 0.5]]}]})");
    EXPECT_FLOAT_EQ(cart.props[1].z, 2.2F);
    EXPECT_EQ(cart.props[2].z, 9);
    EXPECT_EQ(cart.props[3].z, 1.8F);
    EXPECT_EQ(cart.props[4].z, 1.8F);
    EXPECT_FLOAT_EQ(cart.entities[0].positions[0].z, 3.3F);
    EXPECT_EQ(cart.entities[0].positions[1].z, 0.5F);
}

TEST(Street, LinesUpBuildingsThatHideTheArena) {
    const CartRecord tidy = read_scene_of(R"({"props": [{"kind": "house", "x": -8, "y": 1, "facing": "east"}]})");
    EXPECT_EQ(tidy.props[0].x, -8);

    // 20 x 13 units: the row is 2.8 deep and ends at y = -3.5.
    const CartRecord cart = read_scene_of(R"({
        "props": [{"kind": "house", "floors": 1, "y": 2}, {"kind": "tower", "floors": 4, "w": 5, "x": 6, "y": -5},
                  {"kind": "well", "y": -5}, {"kind": "bunting", "y": -5}],
        "entities": [{"at": [[9, 4, 5], [9, -6, 0], [9, 4, 5]]}], "player": {"y": -5}})");
    const CartProp& house = cart.props[0];
    const CartProp& tower = cart.props[1];
    EXPECT_FLOAT_EQ(house.x, -4.85F);
    EXPECT_FLOAT_EQ(house.y, -4.9F);
    EXPECT_EQ(house.floors, 2);
    EXPECT_EQ(house.roof, RoofShape::flat);
    EXPECT_FLOAT_EQ(tower.x, 4.85F);
    EXPECT_FLOAT_EQ(tower.w, 4.4F);
    EXPECT_FLOAT_EQ(tower.d, 2.8F);
    EXPECT_TRUE(tower.balcony);
    EXPECT_FLOAT_EQ(cart.props[2].y, -2.6F);
    EXPECT_EQ(cart.props[3].y, -5);
    EXPECT_FLOAT_EQ(cart.player.y, -1.6F);
    const std::vector<Vec3>& places = cart.entities[0].positions;
    EXPECT_FLOAT_EQ(places[0].z, 6.62F);
    EXPECT_FLOAT_EQ(places[0].x, house.x - 0.2F * house.w);
    EXPECT_FLOAT_EQ(places[1].y, -2.6F);
    EXPECT_FLOAT_EQ(places[2].z, 6.65F);
    EXPECT_FLOAT_EQ(places[2].y, tower.y + 1.74F);
}

// More buildings than the back edge has room for keep a width.
TEST(Street, SurvivesACrowdOfBuildings) {
    std::string json = R"({"props": [{"kind": "house"})";
    for (int i = 1; i < 256; ++i) json += R"(, {"kind": "house"})";
    for (const CartProp& prop : read_scene_of(json + "]}").props) EXPECT_GT(prop.w, 0);
}

} // namespace

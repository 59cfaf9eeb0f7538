#include "engine/cart/read/prop_kinds.h"
#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

CartProp read_prop(std::string_view prop) {
    const std::string json = R"({"props": [)" + std::string(prop) + "]}";
    return read_blocks(json, cart::read_arena, cart::read_props).props.at(0);
}

TEST(CartProps, KnowTheirKindByManyWords) {
    using enum PropKind;
    const std::pair<const char*, PropKind> cases[] = {
        {"oak", tree},           {"oak_tree", tree},         {"palm_tree", tree},
        {"coconut_palm", tree},  {"palm", palm},             {"coconut", palm},
        {"lantern", hanging_lantern}, {"lantern_post", lantern_post}, {"streetlight", lamp},
        {"old_streetlight", tree}, {"stall", table},         {"market_stall", market_stall},
        {"wooden_crate", crates}, {"crate", crate},          {"keg", barrel},
        {"wire", power_line},    {"pool_bath", bath_pool},   {"box", box},
        {"palace", box},         {"", box},                  {"clay_pot", pot},
    };
    for (const auto& [word, kind] : cases) EXPECT_EQ(cart::prop_kind(word), kind) << word;
}

TEST(CartProps, AreFewAndNoPeople) {
    std::string json = R"({"props": [{"kind": "Lantern Post"}, "tree")";
    for (int i = 0; i < 10; ++i) json += R"(, {"kind": "NPC"})";
    for (int i = 0; i < 300; ++i) json += R"(, {"kind": "tree"})";
    const CartRecord cart = read_blocks(json + "]}", cart::read_arena, cart::read_props);
    ASSERT_EQ(cart.props.size(), 246u);
    EXPECT_EQ(cart.props[0].kind, PropKind::lantern_post);
    const CartProp& box = cart.props[1]; // the word alone is no prop
    EXPECT_EQ(box.kind, PropKind::box);
    EXPECT_EQ(box.color, (RGB{190, 160, 120}));
    EXPECT_EQ(box.w, 1.2F);
    EXPECT_TRUE(box.solid);
    EXPECT_TRUE(read_inner_blocks(cart::CartPlace::Level, json + "]}", "{}", cart::read_props).props.empty());
}

TEST(CartProps, HaveBuildingsWithUsualParts) {
    struct Case {
        const char* json;
        float w;
        float h;
        int floors;
        RoofShape roof;
        MaterialKind material;
        bool facing;
    };
    using enum RoofShape;
    using enum MaterialKind;
    for (const Case& c : {
             Case{R"({"kind": "house"})", 4, 2.6F, 1, gable, plaster, false},
             Case{R"({"kind": "house", "h": 8, "roof": "Onion", "material": "timber"})", 4, 8, 2, dome, planks, false},
             Case{R"({"kind": "house", "floors": 9, "x": -8})", 4, 2.6F, 4, gable, plaster, true},
             Case{R"({"kind": "house", "x": -8, "facing": "South"})", 4, 2.6F, 1, gable, plaster, false},
             Case{R"({"kind": "house", "x": -8, "y": -5})", 4, 2.6F, 1, gable, plaster, false},
             Case{R"({"kind": "tree", "x": -8, "facing": "SE"})", 1, 1, 1, gable, plaster, true},
             Case{R"({"kind": "mountain", "w": 100})", 20, 6.2F, 2, gable, plaster, false},
             Case{R"({"kind": "tower", "w": 12})", 5, 5.4F, 2, cone, stone, false}}) {
        const CartProp prop = read_prop(c.json);
        EXPECT_EQ(prop.w, c.w) << c.json;
        EXPECT_EQ(prop.h, c.h) << c.json;
        EXPECT_EQ(prop.floors, c.floors) << c.json;
        EXPECT_EQ(prop.roof, c.roof) << c.json;
        EXPECT_EQ(prop.material, c.material) << c.json;
        EXPECT_EQ(prop.facing, c.facing) << c.json;
    }
}

TEST(CartProps, StandInAndAroundTheArena) {
    const CartProp prop = read_prop(R"({"kind": "bridge", "x": 9, "y": -50, "z": "99", "room": 12.5})");
    EXPECT_EQ(prop.x, 9);
    EXPECT_EQ(prop.y, -8.5F);
    EXPECT_EQ(prop.z, 14);
    EXPECT_EQ(prop.x2, 15) << "beyond what a cart can ask for";
    EXPECT_EQ(prop.y2, -8.5F);
    EXPECT_EQ(prop.room, 8u);
    EXPECT_EQ(read_prop(R"({"x2": 15})").x2, 12);
}

TEST(CartProps, ReadColoursAndFlags) {
    EXPECT_EQ(read_prop(R"({"kind": "barrel"})").color, RGB{});
    EXPECT_EQ(read_prop(R"({"kind": "barrel", "color": "red"})").color, (RGB{154, 108, 70}));
    EXPECT_EQ(read_prop(R"({"kind": "barrel", "color": "#000000"})").color, (RGB{1, 1, 1}));
    EXPECT_EQ(read_prop(R"({"kind": "rock"})").color, (RGB{150, 146, 140}));
    EXPECT_TRUE(read_prop(R"({"kind": "house", "solid": false})").solid);
    EXPECT_FALSE(read_prop(R"({"kind": "tree", "solid": false})").solid);
    EXPECT_EQ(read_prop("{}").awning, std::nullopt);

    const CartProp prop = read_prop(R"({"awning": false, "door_offset": 0.9, "ink_strength": "-inf", "ink_color": 1,
                                        "ivy": "yes", "battlements": 1, "condition": "Ruined", "style": "haveli"})");
    EXPECT_EQ(prop.awning, (RGB{196, 80, 70}));
    EXPECT_EQ(prop.door_offset, 0.85F);
    EXPECT_EQ(prop.ink_strength, 0.0F);
    EXPECT_EQ(prop.ink_color, (RGB{42, 34, 46}));
    EXPECT_TRUE(prop.ivy && prop.battlements && !prop.supports);
    EXPECT_EQ(prop.condition, BuildingCondition::ruined);
    EXPECT_EQ(prop.style, BuildingStyle::fort);
    EXPECT_EQ(read_prop(R"({"ink_strength": "nan"})").ink_strength, std::nullopt);
}

} // namespace

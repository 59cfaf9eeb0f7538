#include "engine/skin/spec.h"
#include "engine/skin/texture.h"
#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr RGB WOOL = {190, 160, 120};

SkinTexture build(std::string_view json) {
    SkinList skins;
    EXPECT_EQ(skin::build_skins(skins, json::parse(json).value(), {}, {}, WOOL), 1) << json;
    return skins.empty() ? SkinTexture{} : *skins[0];
}

// One layer over the base: '#' where it covers.
std::vector<std::string> covered(std::string_view layer) {
    const SkinTexture skin = build(R"({"layers": [{"color": "#000", )" + std::string(layer) + "}]}");
    std::vector<std::string> rows(32);
    for (size_t i = 0; i < skin.texels.size(); ++i) rows[i / 32] += skin.texels[i] ? '#' : '.';
    return rows;
}

// The first and last row or column that has a covered texel, and how many are covered.
struct Extent {
    int top = 32, bottom = -1, left = 32, right = -1, texels = 0;
    bool operator==(const Extent&) const = default;
};

Extent extent(std::string_view layer) {
    Extent found;
    const std::vector<std::string> rows = covered(layer);
    for (int i = 0; i < 32 * 32; ++i) {
        const int x = i % 32, y = i / 32;
        if (rows[static_cast<size_t>(y)][static_cast<size_t>(x)] == '.') continue;
        found = {std::min(found.top, y), std::max(found.bottom, y), std::min(found.left, x), std::max(found.right, x),
                 found.texels + 1};
    }
    return found;
}

TEST(SkinTextures, PaintPatternsWhereTheyBelong) {
    const std::pair<const char*, Extent> cases[] = {
        {R"("type": "half", "at": 0.42)", {0, 18, 0, 31, 19 * 32}},
        {R"("type": "half", "at": 0.42, "flip": true)", {19, 31, 0, 31, 13 * 32}},
        {R"("type": "stripes", "count": 2, "width": 0.25, "flip": true)", {0, 31, 0, 19, 8 * 32}},
        {R"("type": "ring", "width": 0.25)", {12, 19, 0, 31, 8 * 32}},
        {R"("type": "ring", "axis": "u", "at": 0, "width": 0.25)", {0, 31, 0, 31, 8 * 32}}, // across the seam
        {R"("type": "checker")", {0, 31, 0, 31, 512}},
        {R"("type": "fade", "at": 0, "to": 0.25)", {22, 31, 0, 31, 8 * 32 + 32}},
        {R"("type": "patch", "at": [0.5, 0.5], "size": [0.25, 0.5])", {8, 23, 12, 19, 8 * 16}},
        {R"("type": "dots", "count": 1, "size": 0.25)", {12, 19, 12, 19, 52}},
        {R"("type": "dots", "count": 1, "size": 0.25, "at": [0, 0.75])", {4, 11, 0, 31, 28}},
        {R"("type": "border", "width": 0.125)", {0, 31, 0, 31, 1024 - 24 * 28}},
    };
    for (const auto& [layer, expected] : cases) {
        const Extent found = extent(layer);
        EXPECT_EQ(found, expected) << layer << ": " << found.top << ' ' << found.bottom << ' ' << found.left << ' '
                                   << found.right << ' ' << found.texels;
    }
}

TEST(SkinTextures, LookTheSameEverywhere) {
    // One sum for all built-in skins: every pattern, its hashes and its waves.
    uint32_t sum = 0;
    for (const std::string_view name : skin::builtin_skin_names()) {
        for (const uint8_t texel : build('"' + std::string(name) + '"').texels) sum = sum * 31 + texel;
    }
    EXPECT_EQ(sum, 2122035209u);
}

TEST(SkinTextures, HaveAtMostTwelveColours) {
    const SkinTexture plain = build(R"({"base": "#102030"})");
    EXPECT_EQ(plain.source, (std::vector<uint8_t>{16, 32, 48}));
    EXPECT_EQ(plain.palette, std::vector{shade_ramp(colour::rgb(16, 32, 48))});
    EXPECT_EQ(plain.texels, std::vector<uint8_t>(1024, 0));

    const SkinTexture full = build(R"({"base": "#000",
        "layers": [{"type": "dots", "color": [10,0,0]}, {"type": "dots", "color": [20,0,0]},
                   {"type": "dots", "color": [30,0,0]}, {"type": "dots", "color": [40,0,0]},
                   {"type": "dots", "color": [50,0,0]}, {"type": "dots", "color": [60,0,0]}],
        "decal": {"rows": ["f"], "at": [0.5, 0.5], "size": 1, "palette": {"a": [70,0,0], "b": [80,0,0],
                  "c": [90,0,0], "d": [100,0,0], "e": [110,0,0], "f": [42,0,0]}}})");
    EXPECT_EQ(full.source.size(), 36u);
    EXPECT_EQ(full.texels[16 * 32 + 16], 4); // the nearest colour has to do: that of the fourth layer
}

TEST(SkinTextures, AreFoundByNameAndShared) {
    SkinList skins;
    const JsonValue map = json::parse(R"({"Barrel": "wood", " drum": "gold", "keg": null, "cask": "gold"})").value();
    const auto wear = [&](const JsonValue& own, std::initializer_list<std::string_view> names) {
        return skin::build_skins(skins, own, map, names, WOOL);
    };
    EXPECT_EQ(wear({}, {" barrel "}), 1);
    EXPECT_EQ(wear({}, {"drum"}), 0);
    EXPECT_EQ(wear({}, {"keg", "cask"}), 2);
    EXPECT_EQ(wear({}, {"barrel", "cask"}), 1);
    EXPECT_EQ(wear("mud", {"barrel"}), 0); // its own, though there is none
    EXPECT_EQ(wear("Wood", {}), 1);

    const JsonValue no_base = json::parse(R"({"layers": [{"type": "dots"}]})").value();
    EXPECT_EQ(wear(no_base, {}), 3);
    EXPECT_EQ(skin::build_skins(skins, no_base, {}, {}, {1, 2, 3}), 4);
    for (int i = 5; i <= 30; ++i) {
        const JsonValue plain = JsonObject{{"base", JsonArray{i, i, i}}};
        EXPECT_EQ(wear(plain, {}), i <= 24 ? i : 0);
    }
    EXPECT_EQ(wear("gold", {}), 2);
}

TEST(SkinTextures, AreWornInACart) {
    const CartRecord cart = read_blocks(
        R"({"skins": {"player": "tiger", "guard": "zebra"}, 
            "props": [{"kind": "crate", "skin": "brick"}, {"kind": "crate"}], "player": {},
            "entities": [{"name": "Guard", "role": "npc"}]})",
        cart::read_arena, cart::read_props, cart::read_entities, cart::read_player);
    EXPECT_EQ(cart.props.at(0).skin, 1);
    EXPECT_EQ(cart.props.at(1).skin, 0);
    EXPECT_EQ(cart.entities.at(0).skin, 2);
    EXPECT_EQ(cart.player.skin, 3);
    EXPECT_EQ(cart.skins.size(), 3u);

    // A level wears its outer cart's skins, in a list of its own.
    const CartRecord level = read_inner_blocks(cart::CartPlace::Level, R"({"skins": {"player": "tiger"}})", "{}",
                                               cart::read_arena, cart::read_player);
    EXPECT_EQ(level.player.skin, 1);
    EXPECT_EQ(level.skins.at(0)->texels, cart.skins.at(2)->texels);
}

} // namespace

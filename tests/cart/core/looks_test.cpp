#include "engine/cart/core/looks.h"
#include "engine/record/record.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

namespace {

bool has(const std::vector<uint32_t>& palette, uint32_t colour) { return std::ranges::count(palette, colour) == 1; }

TEST(CoreLooks, PaletteHoldsTheFirstColoursOfTheCart) {
    CartRecord record;
    record.sprites.push_back({"gem", {"#"}, {{'#', 0x7F332211}}}); // red lowest, under a glow
    for (const TimeOfDay style : {TimeOfDay::night, TimeOfDay::sunset, TimeOfDay::day}) {
        const std::vector<uint32_t> palette = core_cart::build_palette(record, style);
        EXPECT_TRUE(has(palette, 0x112233)) << static_cast<int>(style);
        EXPECT_TRUE(has(palette, 0xFF5A4E)) << static_cast<int>(style);
    }
    for (uint8_t i = 0; i < 20; ++i) {
        CartProp& prop = record.props.emplace_back();
        prop.color = {255, 0, i};
        prop.roof_color = i == 0 ? RGB{} : RGB{0, 255, i}; // a black one takes no place
    }
    const std::vector<uint32_t> palette = core_cart::build_palette(record, TimeOfDay::day);
    EXPECT_LE(palette.size(), 128U);
    EXPECT_TRUE(has(palette, 0x00FF0E));
    EXPECT_TRUE(has(palette, 0xFF000F)); // the 36th
    EXPECT_FALSE(has(palette, 0x00FF0F));
    EXPECT_FALSE(has(palette, 0x112233));
}

TEST(CoreLooks, StyleReplacesTheLight) {
    PixelCore core(std::vector<uint32_t>{0});
    core_cart::apply_style(core, TimeOfDay::day, 360, false);
    EXPECT_FALSE(core.reflection);
    ASSERT_EQ(core.beams.size(), 2U);
    EXPECT_EQ(core.beams[1].x0, 230);
    core_cart::apply_style(core, TimeOfDay::night, 2816, true);
    EXPECT_EQ(core.beams.size(), 1U);
    EXPECT_EQ(core.sky_top, 0x0A141EU);
    EXPECT_EQ(core.reflection->tint.r, 0.46F);
    core_cart::apply_style(core, TimeOfDay::sunset, 360, false);
    EXPECT_EQ(core.reflection->tint.r, 0.46F);
}

TEST(CoreLooks, FindsTheArtOfAnEntity) {
    const auto entry = [](const char* name) { return ArtEntry{name, {}}; };
    const std::vector<ArtEntry> art = {entry("gem"), entry("bat"), entry("Boss"), entry("old king"), entry("key")};
    struct Case {
        const char* name;
        EntityLook look;
        uint8_t sub_kind;
        const char* found;
    };
    for (const Case& c : {Case{"Old King", EntityLook::gem, 0, "old king"},
                          {"Boss", EntityLook::gem, 0, "gem"}, // names of art count as they are written
                          {"x", EntityLook::creature, 6, "bat"},
                          {"x", EntityLook::item, 0, "key"},
                          {"x", EntityLook::item, 4, nullptr},
                          {"x", EntityLook::creature, 200, nullptr},
                          {"x", EntityLook::coin, 0, nullptr}}) {
        const ArtEntry* found = core_cart::find_entity_art(art, c.name, static_cast<uint8_t>(c.look), c.sub_kind);
        EXPECT_STREQ(found ? found->name.c_str() : nullptr, c.found) << c.name;
    }
}

TEST(CoreLooks, ColoursAnItem) {
    const std::vector<CoreSprite> sprites(26);
    const auto sprite = [&](EntityLook look, uint8_t sub_kind) {
        return core_cart::item_look(sprites, static_cast<uint8_t>(look), sub_kind, {}).sprite - sprites.data();
    };
    EXPECT_EQ(sprite(EntityLook::heart, 0), 8);
    EXPECT_EQ(sprite(EntityLook::item, 2), 9);
    EXPECT_EQ(sprite(EntityLook::item, 9), 25);
    EXPECT_EQ(sprite(EntityLook::figure, 0), 25);
    EXPECT_EQ(core_cart::item_look(sprites, 0, 0, {255, 100, 0}).colours,
              (std::array<uint32_t, 5>{0x471C00, 0x9E3E00, 0xFF6400, 0xFFA56B, 0xFFF8DC}));
}

TEST(CoreLooks, WrapsASkinAroundTheKeyedPixels) {
    SkinTexture skin;
    skin.source = {100, 0, 0, 0, 200, 0};
    skin.palette.resize(2);
    skin.texels.resize(1024);
    std::fill(skin.texels.begin() + 512, skin.texels.end(), 1); // the lower half is green
    constexpr std::array<std::string_view, 4> ROWS = {"#..#", ".bc.", ".da.", "#..."};
    const CoreSprite sprite = CoreSprite::from_ascii(ROWS, "#abcd");
    constexpr std::array<uint32_t, 5> COLOURS = {1, 2, 3, 4, 5};
    constexpr std::array<uint8_t, 5> EMISSIONS = {9, 9, 9, 9, 9};
    constexpr std::array<uint8_t, 4> KEYS = {1, 2, 3, 4};
    for (const bool sphere : {false, true}) {
        const PaintedSprite painted = core_cart::paint_sprite(sprite, COLOURS, EMISSIONS, KEYS, skin, sphere);
        EXPECT_EQ(painted.colours.size(), 13U);
        EXPECT_EQ(painted.colours[5 + 4 + 0], 0x006E00U);
        EXPECT_EQ(painted.colours[5 + 4 + 3], 0x2DD12DU);
        EXPECT_EQ(painted.emissions.size(), 13U);
        EXPECT_EQ(painted.emissions[5], 0);
        // Red b and c above, green d and a below, each in the shade of its key.
        EXPECT_EQ(painted.sprite.indices, (std::vector<uint8_t>{1, 0, 0, 1, 0, 7, 8, 0, 0, 13, 10, 0, 1, 0, 0, 0}));
    }
    // Three keys skip a shade, and a sprite without keyed pixels stays as it is.
    const auto three = core_cart::paint_sprite(sprite, COLOURS, EMISSIONS, std::span(KEYS).subspan(1), skin, false);
    EXPECT_EQ(three.sprite.indices[5], 6);
    EXPECT_EQ(three.sprite.indices[6], 7);
    EXPECT_EQ(three.sprite.indices[9], 12);
    constexpr std::array<uint8_t, 1> NONE = {40};
    EXPECT_EQ(core_cart::paint_sprite(sprite, COLOURS, EMISSIONS, NONE, skin, true).sprite.indices, sprite.indices);
}

TEST(CoreLooks, PaintsMountainsBeforeWhatStandsInFront) {
    CartRecord record;
    for (const PropKind kind : {PropKind::barrel, PropKind::pond, PropKind::lamp, PropKind::tree, PropKind::wall,
                                PropKind::palm, PropKind::tent, PropKind::mountain}) {
        record.props.emplace_back().kind = kind;
    }
    std::vector<uint32_t> order(record.props.size());
    std::iota(order.begin(), order.end(), 0U);
    std::ranges::stable_sort(order, [&](uint32_t a, uint32_t b) { return core_cart::prop_order(record, a, b); });
    EXPECT_EQ(order, (std::vector<uint32_t>{7, 6, 4, 3, 5, 1, 0, 2}));
}

} // namespace

#include "engine/cart/core/props.h"

#include "engine/record/record.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

// An engine takes a while to build, and props don't touch it: it goes from street to street.
PixelCore& spare_core() {
    static PixelCore core(std::array<uint32_t, 1>{0});
    return core;
}

struct Street {
    CartRecord record;
    CoreCart cart{std::move(spare_core())};
    CoreLayer layer{0, 125, 1, 1};

    explicit Street(float half_width = 8) { record.arena.half_w = half_width; }
    ~Street() { spare_core() = std::move(cart.core); }
    CartProp& add(PropKind kind, float x = 0) {
        CartProp& prop = record.props.emplace_back();
        prop.kind = kind;
        prop.x = x;
        return prop;
    }
    void paint(uint32_t width = 360) {
        layer = CoreLayer(width, 125, 1, 1);
        core_cart::paint_props({.record = record, .world_width = width}, layer, cart);
    }
};

TEST(CoreProps, LightTheStreetOnlyWithoutALampOfTheCart) {
    Street dark;
    dark.add(PropKind::barrel);
    dark.paint();
    ASSERT_EQ(dark.cart.lights.size(), 3);
    EXPECT_EQ(dark.cart.lights[0].x, 60 - 8);
    EXPECT_EQ(dark.cart.lights[1].x, 180 + 8);
    EXPECT_EQ(dark.cart.lights[2].x, 300 - 8);

    Street lit;
    lit.add(PropKind::lamp).y = 100; // stands as far in front as anything can
    lit.paint();
    ASSERT_EQ(lit.cart.lights.size(), 1);
    EXPECT_EQ(lit.cart.lights[0].y, 220 + 5 - 38);
    EXPECT_EQ(lit.cart.lights[0].colour, 0xFFC86C);
}

TEST(CoreProps, LeaveSpotsForTheFrames) {
    struct Case {
        PropKind kind;
        std::array<size_t, 7> spots; // ledges, crowns, pennants, smoke, wheels, fountains, own lights
    };
    constexpr Case CASES[] = {
        {PropKind::palm, {0, 1}},
        {PropKind::bush, {}},
        {PropKind::house, {1, 0, 0, 1}},
        {PropKind::chhatri, {1}},
        {PropKind::tent, {1}},
        {PropKind::arch, {1}},
        {PropKind::bridge, {}},
        {PropKind::flag, {0, 0, 1}},
        {PropKind::smoke, {0, 0, 0, 1}},
        {PropKind::waterwheel, {0, 0, 0, 0, 1}},
        {PropKind::windmill, {0, 0, 0, 0, 1}},
        {PropKind::fountain, {0, 0, 0, 0, 0, 1}},
        {PropKind::hanging_lantern, {0, 0, 0, 0, 0, 0, 1}},
    };
    for (const Case& test : CASES) {
        Street street;
        street.add(test.kind);
        street.paint();
        const CoreCart& cart = street.cart;
        const std::array<size_t, 7> spots = {
            cart.ledges.size(), cart.tree_crowns.size(),     cart.pennants.size(),           cart.smoke_points.size(),
            cart.wheels.size(), cart.fountain_points.size(), cart.lights.size() == 1 ? 1U : 0U};
        EXPECT_EQ(spots, test.spots) << static_cast<int>(test.kind);
    }
    Street covered;
    covered.add(PropKind::bridge).covered = true;
    covered.paint();
    EXPECT_EQ(covered.cart.ledges.size(), 1);
}

TEST(CoreProps, RoofsFollowTheirShape) {
    struct Case {
        PropKind kind;
        RoofShape roof;
        bool battlements;
        int32_t roof_top;
    };
    constexpr Case CASES[] = {
        {PropKind::house, RoofShape::flat, false, 170 - 3},
        {PropKind::house, RoofShape::hip, false, 170 - 16},
        {PropKind::house, RoofShape::vault, false, 170 - 16},
        {PropKind::tower, RoofShape::flat, false, 142 - 22}, // pointed, unless someone is to stand on it
        {PropKind::tower, RoofShape::flat, true, 142 - 3},
    };
    for (const Case& test : CASES) {
        Street street;
        CartProp& prop = street.add(test.kind);
        prop.h = 0;
        prop.floors = 0;
        prop.roof = test.roof;
        prop.battlements = test.battlements;
        street.paint();
        ASSERT_EQ(street.cart.ledges.size(), 1);
        const Ledge& ledge = street.cart.ledges[0];
        EXPECT_EQ(ledge.top, test.roof_top);
        EXPECT_GT(street.layer.at(ledge.left + 12, ledge.y0 + 2).layer, 133) << "it hangs over the wall";
        const int32_t merlon_row = (test.kind == PropKind::tower ? 142 : 170) - 6;
        EXPECT_EQ(street.layer.at(ledge.left + 3, merlon_row).layer == 132, test.battlements);
    }
}

TEST(CoreProps, OneWindowGlowsForEachBuildingWithLight) {
    Street street(64);
    for (int i = 0; i < 40; ++i) street.add(PropKind::tower, -60.0F + 3.0F * static_cast<float>(i));
    street.paint(2816);
    size_t lit = 0;
    for (const Ledge& ledge : street.cart.ledges) {
        bool shines = false;
        for (int32_t y = ledge.y0; y < 218; ++y) {
            for (int32_t x = ledge.left; x < ledge.right; ++x) shines |= street.layer.at(x, y).emission != 0;
        }
        lit += shines;
    }
    EXPECT_EQ(street.cart.ledges.size(), 40);
    EXPECT_EQ(street.cart.window_glows.size(), lit);
    EXPECT_GT(lit, 30);
}

TEST(CoreProps, StandBehindEachOtherByKindAndThenInTheCartsOrder) {
    Street street;
    street.add(PropKind::boat).color = {100, 0, 0};
    street.add(PropKind::boat).color = {0, 100, 0};
    street.add(PropKind::bridge).color = {0, 0, 100};
    street.paint();
    EXPECT_EQ(street.layer.at(180, 206).albedo, 0xFF003800); // the mast of the second boat, before the railing
}

TEST(CoreProps, CartsBringTheirOwnArt) {
    Street street;
    street.add(PropKind::tree, -4);
    street.add(PropKind::pine, 4);
    constexpr std::array<std::string_view, 2> ROWS = {"ab.", ".cc"};
    street.cart.custom_art.push_back({"prop:tree", {CoreSprite::from_ascii(ROWS, "abc"), {0x111111, 0x222222}, {9}}});
    street.paint();
    EXPECT_EQ(street.cart.tree_crowns.size(), 1);
    const CoreLayer& layer = street.layer;
    EXPECT_EQ(layer.at(89, 216).albedo, 0xFF111111);
    EXPECT_EQ(layer.at(89, 216).emission, 9);
    EXPECT_EQ(layer.at(90, 217).albedo, 0xFF222222); // colours past the list are its last
    EXPECT_EQ(layer.at(90, 217).emission, 0);
    EXPECT_EQ(layer.at(89, 217).albedo, 0);
}

TEST(CoreProps, StayInBoundsWhateverTheirSize) {
    constexpr float ODD[] = {-5, 0, 1e30F, std::numeric_limits<float>::quiet_NaN()};
    for (const float size : ODD) {
        Street street;
        for (int kind = 0; kind <= static_cast<int>(PropKind::bath_pool); ++kind) {
            CartProp& prop = street.add(static_cast<PropKind>(kind), kind % 2 == 0 ? size : -size);
            prop.y = prop.x2 = prop.w = prop.h = size;
            prop.floors = 255;
            prop.balcony = prop.ivy = prop.covered = prop.battlements = true;
            prop.awning = RGB{200, 40, 40};
        }
        street.paint();
        EXPECT_EQ(street.cart.ledges.size(), 6);
    }
}

} // namespace

#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

#include <tuple>

namespace {

using cart::CartPlace;

TEST(CartSurroundings, ReadWeatherWithItsTimeAndCover) {
    struct Case {
        const char* json;
        WeatherKind kind;
        float amount;
        TimeOfDay time;
        SurfaceCover cover;
    };
    for (const Case& c : {
             Case{R"({"weather": "ThunderStorm"})", WeatherKind::storm, 0.8F, TimeOfDay::night, SurfaceCover::wet},
             Case{R"({"weather": "thunder storm"})", WeatherKind::clear, 0.8F, TimeOfDay::day, SurfaceCover::none},
             Case{R"({"weather": {"kind": "rain", "amount": 5}})", WeatherKind::rain, 1, TimeOfDay::night,
                  SurfaceCover::wet},
             Case{R"({"weather": {"kind": "snow", "amount": "0.05"}, "surface_cap": "off"})", WeatherKind::snow, 0.1F,
                  TimeOfDay::day, SurfaceCover::none},
             Case{R"({"weather": "sakura", "surface_cap": "Overgrown"})", WeatherKind::petals, 0.8F, TimeOfDay::sunset,
                  SurfaceCover::moss},
             Case{R"({"weather": 3, "time_of_day": "Golden"})", WeatherKind::clear, 0.8F, TimeOfDay::sunset,
                  SurfaceCover::none}}) {
        const CartRecord cart = read_blocks(c.json, cart::read_weather);
        EXPECT_EQ(cart.weather, c.kind) << c.json;
        EXPECT_EQ(cart.weather_amount, c.amount) << c.json;
        EXPECT_EQ(cart.time_of_day, c.time) << c.json;
        EXPECT_EQ(cart.surface_cover, c.cover) << c.json;
    }
}

TEST(CartSurroundings, ReadDecorOrTakeItFromTheGround) {
    const auto read = [](const char* json, GroundKind ground) {
        return read_blocks(json, [&](auto& reader) { reader.record.arena.ground = ground; }, cart::read_decor);
    };
    const CartRecord city = read(R"({"decor": {"count": 100}})", GroundKind::stone);
    EXPECT_EQ(city.decor_kinds[0], PropKind::bollard);
    EXPECT_EQ(city.decor_count, 40u);
    const CartRecord none = read(R"({"decor": "None"})", GroundKind::stone);
    EXPECT_TRUE(none.decor_kinds.empty());
    EXPECT_EQ(none.decor_count, 16u);
    EXPECT_EQ(read(R"({"decor": {"style": "bazaar", "count": -3}})", GroundKind::snow).decor_kinds[4], PropKind::stool);
    EXPECT_EQ(read(R"({"decor": {"style": "bazaar", "count": -3}})", GroundKind::snow).decor_count, 0u);
    EXPECT_EQ(read(R"({"decor": "palace"})", GroundKind::dirt).decor_kinds.size(), 11u);
}

TEST(CartSurroundings, ReadTerrain) {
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

TEST(CartSurroundings, MountainsAndHillsOfAVoxelWorldAreItsGround) {
    const CartRecord cart = read_blocks(R"({"engine": "iso_voxel", "props": [
        {"kind": "mountain", "x": 2, "w": 8, "d": 6, "h": 5, "covered": true}, {"kind": "hill"}, {"kind": "tree"}]})",
                                        cart::read_arena, cart::read_props, cart::read_engine, cart::read_terrain);
    ASSERT_EQ(cart.terrain.hills.size(), 2U);
    const auto& mountain = cart.terrain.hills[0];
    EXPECT_EQ(std::tuple(mountain.cx, mountain.rx, mountain.ry, mountain.h), std::tuple(2, 4, 3, 5));
    EXPECT_TRUE(mountain.steep && mountain.snow);
    EXPECT_FALSE(cart.terrain.hills[1].steep || cart.terrain.hills[1].snow);
}

TEST(CartSurroundings, KeepTheGroundOutsideOutOfRooms) {
    constexpr const char* OUTER = R"({"engine": "iso_voxel", "terrain": {"slopes": [{}]}})";
    const auto hills = [](CartPlace place, const char* outer, const char* json) {
        return read_inner_blocks(place, outer, json, cart::read_engine, cart::read_terrain).terrain.hills.size();
    };
    EXPECT_EQ(hills(CartPlace::Level, OUTER, "{}"), 1u);
    EXPECT_EQ(hills(CartPlace::Interior, OUTER, "{}"), 0u);
    EXPECT_EQ(hills(CartPlace::Interior, "{}", OUTER), 1u);
}

} // namespace

#include "engine/cart/core/backdrop.h"
#include "engine/record/record.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using core_cart::BackdropFacts;

bool shows(const CoreLayer& layer, uint32_t colour) {
    return std::ranges::count(layer.pixels, 0xFF000000 | colour, &GPixel::albedo) > 0;
}

CoreCart empty_cart() { return CoreCart(PixelCore(std::vector<uint32_t>{0})); }

TEST(CoreBackdrop, ShowsATownOnlyOnOpenLand) {
    constexpr uint32_t SNOW = 0x6A8A9C;
    constexpr uint32_t HOUSE = 0x243842;
    const CartRecord record;
    struct Case {
        bool mountains, hills, buildings;
        bool snow, town;
    };
    for (const Case& c : {Case{false, false, false, false, false}, {false, false, true, false, true},
                          {true, false, true, true, false}, {false, true, true, false, false}}) {
        const BackdropFacts facts{record, TimeOfDay::night, 360, c.mountains, c.hills, c.buildings};
        const CoreLayer far = core_cart::paint_far_layer(facts);
        const CoreLayer mid = core_cart::paint_mid_layer(facts);
        EXPECT_EQ(shows(far, SNOW), c.snow);
        EXPECT_EQ(shows(mid, HOUSE), c.town);
        EXPECT_EQ(far.width, 400U);
        EXPECT_EQ(mid.width, 440U);
    }
    EXPECT_EQ(core_cart::paint_canopy_layer({record, TimeOfDay::night, 1000}).width, 1200U);
    EXPECT_TRUE(shows(core_cart::paint_canopy_layer({record, TimeOfDay::night, 1000}), 0x0A1612));
    EXPECT_FALSE(shows(core_cart::paint_canopy_layer({record, TimeOfDay::day, 1000}), 0x0A1612));
    // Scrolled to the end of the world, the hills still fill the screen.
    EXPECT_GE(core_cart::paint_far_layer({record, TimeOfDay::night, 880}).width, 360 + 0.28 * (880 - 360));
    EXPECT_GE(core_cart::paint_mid_layer({record, TimeOfDay::night, 880}).width, 360 + 0.56 * (880 - 360));
}

TEST(CoreBackdrop, RainWetsTheGround) {
    CoreCart cart = empty_cart();
    for (const WeatherKind weather : {WeatherKind::clear, WeatherKind::rain, WeatherKind::storm, WeatherKind::snow}) {
        CartRecord record;
        record.weather = weather;
        const CoreLayer ground = core_cart::paint_ground_layer({record}, cart);
        const bool wet = weather == WeatherKind::rain || weather == WeatherKind::storm;
        EXPECT_EQ(ground.at(100, 218).material, wet);
        EXPECT_EQ(ground.at(100, 221).material, 0);
        EXPECT_EQ(ground.at(100, 218).albedo, 0xFFD6C484);
    }
}

TEST(CoreBackdrop, DigsWaterBetweenBanks) {
    CartRecord record;
    record.arena.half_w = 10;
    record.waters.push_back({{{-99, 0}, {0, 5}}, 5, {}});
    const auto add_pond = [&record](PropKind kind, float x, float size) {
        CartProp& prop = record.props.emplace_back();
        prop.kind = kind;
        prop.x = x;
        prop.w = size;
    };
    add_pond(PropKind::pond, 5, 0);
    add_pond(PropKind::tree, 5, 3);
    add_pond(PropKind::bath_pool, 99, 99);
    CoreCart cart = empty_cart();
    const CoreLayer ground = core_cart::paint_ground_layer({record, TimeOfDay::day, 440}, cart);

    constexpr std::array<std::array<int32_t, 2>, 4> SPANS = {{{4, 98}, {130, 310}, {304, 356}, {347, 436}}};
    ASSERT_EQ(cart.water_spans.size(), SPANS.size());
    for (size_t i = 0; i < SPANS.size(); ++i) {
        EXPECT_EQ(cart.water_spans[i].x0, SPANS[i][0]) << i;
        EXPECT_EQ(cart.water_spans[i].x1, SPANS[i][1]) << i;
        EXPECT_EQ(cart.water_spans[i].y, 220);
    }
    EXPECT_EQ(ground.at(50, 219), GPixel{});
    EXPECT_EQ(ground.at(50, 220).layer, 125);
    EXPECT_EQ(ground.at(50, 279).albedo, 0xFF245668);
    EXPECT_EQ(ground.at(50, 279).material, 3);
    // The bank at the world's end is cut, not carried over to the other side.
    EXPECT_EQ(ground.at(3, 230).normal_x, 90);
    EXPECT_EQ(ground.at(0, 230).layer, 124);
    EXPECT_NE(ground.at(439, 230).normal_x, -90);
    EXPECT_EQ(ground.at(125, 215).normal_x, -90);
    EXPECT_EQ(ground.at(125, 215).normal_y, -95);
}

} // namespace

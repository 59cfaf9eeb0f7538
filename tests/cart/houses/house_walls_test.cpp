#include "engine/cart/houses/building.h"
#include "engine/cart/houses/facade.h"
#include "engine/cart/houses/walls.h"
#include "engine/kit/shapes.h"
#include "engine/render/colour.h"
#include "tests/kit/drawn.h"
#include "tests/render/picture.h"

#include <gtest/gtest.h>

#include <tuple>
#include <utility>
#include <vector>

namespace {

constexpr uint32_t GLASS = 0x604E42;
constexpr uint32_t DOOR_WOOD = 0x38527A;
constexpr uint32_t FLOWER_BOX = colour::pixel(121, 78, 56);

BuildingSpec cottage(float width = 6, float depth = 4) {
    BuildingSpec spec;
    spec.x1 = width;
    spec.y1 = depth;
    spec.seed = 3;
    spec.wall_colour = colour::rgb(222, 204, 176);
    spec.roof_colour = colour::rgb(168, 92, 70);
    spec.trim_colour = colour::rgb(244, 234, 214);
    return spec;
}

Drawn house(const BuildingSpec& spec) {
    Drawn drawn;
    const float top = spec.base + FLOOR_HEIGHT * static_cast<float>(std::max<int>(spec.floors, 1));
    cart_render::draw_house_walls(*drawn.context, spec, top, cached_shade_ramp(spec.trim_colour));
    return drawn;
}

auto dark_and_mid(const Drawn& drawn, uint32_t colour) {
    const Ramp ramp = cached_shade_ramp(colour);
    return drawn.pixels_of(ramp[1]) + drawn.pixels_of(ramp[2]);
}
bool has_door(const Drawn& drawn) { return dark_and_mid(drawn, DOOR_WOOD) > 40; }

Drawn window(const BuildingSpec& spec, uint32_t seed) {
    Drawn drawn;
    cart_render::draw_window_bay(*drawn.context, {}, spec, seed, 0, 1);
    return drawn;
}

CartProp wall(BuildingCondition condition, float height, float z = 0) {
    CartProp prop;
    prop.w = 5;
    prop.d = 0.6F;
    prop.h = height;
    prop.z = z;
    prop.color = {170, 160, 140};
    prop.condition = condition;
    return prop;
}

Drawn drawn_wall(const CartProp& prop) {
    Drawn drawn;
    cart_render::draw_wall_segment(*drawn.context, prop, 2);
    return drawn;
}

} // namespace

TEST(WallFace, FillsItsRectangleAndNothingWhenReversed) {
    Drawn drawn;
    const FacadeFrame frame{2, 3, 0, 1, 1, 0};
    cart_render::plot_wall_face(*drawn.context, frame, 0xFF0000FF, 2, 1, 0, 1, 0);
    cart_render::plot_wall_face(*drawn.context, frame, 0xFF0000FF, 1, 2, 1, 0, 0);
    EXPECT_TRUE(drawn.empty());

    cart_render::plot_wall_face(*drawn.context, frame, 0xFF0000FF, 1, 3, 0.5F, 2.5F, 0.25F);
    EXPECT_GT(drawn.pixels_of(0xFF0000FF), 200);
    for (const DrawnPixel& pixel : drawn_pixels(*drawn.context)) {
        EXPECT_NEAR(pixel.world.x, 2.25F, 0.15F);
        EXPECT_NEAR(pixel.world.y, 5, 1.15F);
        EXPECT_NEAR(pixel.world.z, 1.5F, 1.15F);
    }
}

TEST(WallSegment, CarriesBattlementsOnlyWhenHighAndWhole) {
    for (const auto& [condition, height, carries] : std::vector<std::tuple<BuildingCondition, float, bool>>{
             {BuildingCondition::intact, 1.4F, true},
             {BuildingCondition::overgrown, 2, true},
             {BuildingCondition::intact, 1.3F, false},
             {BuildingCondition::ruined, 2, false}}) {
        CartProp prop = wall(condition, height);
        const Drawn without = drawn_wall(prop);
        prop.battlements = true;
        EXPECT_EQ(!drawn_wall(prop).looks_like(without), carries) << height;
    }
}

TEST(WallSegment, HasNoPatchBelowItsFoot) {
    for (const DrawnPixel& pixel : drawn_pixels(*drawn_wall(wall(BuildingCondition::repaired, 1, 6)).context)) {
        ASSERT_GT(pixel.world.z, 5.8F);
    }
}

TEST(Pillar, HasABandWhenItIsOfWoodAndHigh) {
    const auto pixels = [](MaterialKind material, float height) {
        Drawn drawn;
        CartProp prop = wall(BuildingCondition::intact, height);
        prop.material = material;
        cart_render::draw_pillar(*drawn.context, prop, 0);
        return dark_and_mid(drawn, colour::rgb(110, 76, 50));
    };
    EXPECT_GT(pixels(MaterialKind::planks, 2), 0);
    EXPECT_EQ(pixels(MaterialKind::planks, 1.8F), 0);
    EXPECT_EQ(pixels(MaterialKind::stone, 2), 0);
}

TEST(WindowBay, PlainHousesHaveShuttersOrFlowersOrNeither) {
    const BuildingSpec spec = cottage();
    const Ramp shutter = cached_shade_ramp(colour::rgb(124, 106, 95));
    int kinds[3] = {};
    for (uint32_t seed = 0; seed < 20; ++seed) {
        const float choice = kit::hash_noise2(spec.seed, seed);
        const Drawn drawn = window(spec, seed);
        EXPECT_EQ(drawn.pixels_of(shutter[3]) > 0, choice > 0.62F);
        EXPECT_EQ(drawn.pixels_of(FLOWER_BOX) > 0, choice < 0.3F);
        ++kinds[choice > 0.62F ? 0 : choice < 0.3F ? 1 : 2];
    }
    EXPECT_TRUE(kinds[0] && kinds[1] && kinds[2]);
}

TEST(WindowBay, ShowsTheStyleOfItsBuilding) {
    const std::pair<BuildingStyle, uint32_t> marks[] = {
        {BuildingStyle::querlin, colour::pixel(158, 153, 146)}, {BuildingStyle::temple, colour::pixel(148, 44, 42)},
        {BuildingStyle::city, colour::pixel(115, 150, 173)},    {BuildingStyle::kyoto, colour::pixel(226, 218, 198)},
    };
    for (const auto& [style, own] : marks) {
        BuildingSpec spec = cottage();
        spec.style = style;
        const Drawn drawn = window(spec, 1);
        for (const auto& [other, mark] : marks) EXPECT_EQ(drawn.pixels_of(mark) > 0, mark == own);
    }
}

TEST(HouseWalls, KeepTheDoorClearOfWindows) {
    BuildingSpec spec = cottage(1.8F, 4);
    spec.door_pos = 0.5F;
    spec.blank_b = true;
    EXPECT_TRUE(has_door(house(spec)));
    EXPECT_EQ(dark_and_mid(house(spec), GLASS), 0);
    spec.has_door = false;
    EXPECT_GT(dark_and_mid(house(spec), GLASS), 0);
}

TEST(HouseWalls, LeaveABlindFacadeBare) {
    BuildingSpec spec = cottage();
    spec.floors = 2;
    spec.balconies = true;
    spec.blank_a = true;
    const Drawn side_only = house(spec);
    EXPECT_FALSE(has_door(side_only));
    EXPECT_GT(dark_and_mid(side_only, GLASS), 0);
    spec.balconies = false;
    EXPECT_TRUE(house(spec).looks_like(side_only));
    spec.facing = true;
    EXPECT_TRUE(has_door(house(spec)));
}

TEST(HouseWalls, HaveAtLeastOneFloor) {
    BuildingSpec spec = cottage();
    const Drawn one = house(spec);
    spec.floors = 0;
    EXPECT_TRUE(house(spec).looks_like(one));
}

TEST(HouseWalls, LoseTheSameWindowsInEveryRuin) {
    BuildingSpec spec = cottage(12, 8);
    spec.floors = 3;
    const auto whole = dark_and_mid(house(spec), GLASS);
    spec.condition = BuildingCondition::ruined;
    const Drawn ruin = house(spec);
    EXPECT_LT(dark_and_mid(ruin, GLASS), whole);
    EXPECT_GT(dark_and_mid(ruin, GLASS), 0);
    EXPECT_TRUE(house(spec).looks_like(ruin));
}

TEST(HouseWalls, PlaceTheDoorAwayFromTheCorners) {
    BuildingSpec spec = cottage(10, 4);
    spec.door_pos = 0;
    EXPECT_FLOAT_EQ(cart_render::door_position(spec), 1.6F);
    spec.facing = true;
    spec.door_pos = 1;
    EXPECT_FLOAT_EQ(cart_render::door_position(spec), 3.36F);
    spec.door_pos = {};
    EXPECT_NEAR(cart_render::door_position(spec), 2, 0.88F);
}

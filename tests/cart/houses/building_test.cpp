#include "engine/cart/houses/building.h"

#include "engine/render/ink_tag.h"
#include "tests/kit/drawn.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using enum RoofShape;
using enum BuildingCondition;

constexpr RGB ROOF = {20, 60, 200}; // like nothing else on a building

CartProp building(PropKind kind, RoofShape roof, BuildingCondition condition = intact) {
    CartProp prop;
    prop.kind = kind;
    prop.w = 4.5F;
    prop.d = 3.5F;
    prop.color = {222, 204, 176};
    prop.roof_color = ROOF;
    prop.roof = roof;
    prop.condition = condition;
    return prop;
}

Drawn draw(const CartProp& prop, uint32_t tag = INK_FROM_PIXEL) {
    Drawn drawn;
    drawn.context->ink_tag = tag;
    cart_render::draw_building({}, prop, 0, *drawn.context);
    EXPECT_EQ(drawn.context->ink_tag, tag);
    return drawn;
}

bool is_painted(const Drawn& drawn, int x, int y) { return drawn.context->frame_depth.at(x, y) >= EMPTY_BELOW; }

// Empty pixels with something above and below them.
int gaps(const Drawn& drawn) {
    int gaps = 0;
    for (int x = 0; x < FRAME_WIDTH; ++x) {
        int empty = 0; // below the latest painted pixel
        bool begun = false;
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            if (is_painted(drawn, x, y)) {
                gaps += begun ? empty : 0;
                begun = true;
                empty = 0;
            } else {
                ++empty;
            }
        }
    }
    return gaps;
}

int first_column(const Drawn& drawn) {
    for (int x = 0; x < FRAME_WIDTH; ++x) {
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            if (is_painted(drawn, x, y)) return x;
        }
    }
    return FRAME_WIDTH;
}

TEST(Building, HasNoHoles) {
    for (const RoofShape roof : {flat, gable, hip, vault, dome, cone}) {
        for (const bool turned : {false, true}) {
            CartProp house = building(PropKind::house, roof);
            house.gable_along_y = turned;
            house.floors = 2; // no chimney, whose cap stands out
            EXPECT_EQ(gaps(draw(house)), 0) << static_cast<int>(roof) << turned;
        }
    }
    EXPECT_EQ(gaps(draw(building(PropKind::house, gable, ruined))), 0);
}

TEST(Building, ATowersShadowBeginsAtItsFoot) {
    Drawn drawn;
    drawn.context->shadow_dx = 1;
    CartProp tower = building(PropKind::tower, cone);
    tower.floors = 3;
    cart_render::draw_building({}, tower, 0, *drawn.context);
    for (float away = 1.8F; away < 5; away += 0.1F) {
        const Projected at = drawn.context->project(away, 0, 0);
        EXPECT_GT(drawn.context->shadow_mask.at(static_cast<int>(at.x), static_cast<int>(at.y)), 0) << away;
    }
}

TEST(Building, LosesItsPitchedRoofInRuins) {
    const uint32_t roof_tag = kit::tinted_ink_tag(colour::rgb(ROOF), 0xC7);
    for (const PropKind kind : {PropKind::house, PropKind::tower}) {
        EXPECT_TRUE(draw(building(kind, dome)).has_tag(roof_tag));
        EXPECT_FALSE(draw(building(kind, dome, ruined)).has_tag(roof_tag));
    }
}

TEST(Building, ShowsItsWallInTheGable) {
    CartProp house = building(PropKind::house, gable);
    const uint32_t wall_tag = kit::tinted_ink_tag(colour::rgb(house.color), 0xC7);
    const auto wall_pixels = [&] { return std::ranges::count(draw(house).context->frame_tags, wall_tag); };
    const auto with_gable = wall_pixels();
    house.roof = hip;
    EXPECT_GT(with_gable, wall_pixels() + 50);
}

TEST(Building, KeepsAnInkOfItsOwn) {
    constexpr uint32_t OWN = 0x80010203;
    CartProp house = building(PropKind::house, gable, overgrown);
    house.awning = RGB{196, 80, 70};
    house.supports = true;
    house.z = 1;
    const Drawn drawn = draw(house, OWN);
    EXPECT_EQ(std::ranges::count(drawn.context->frame_tags, OWN), drawn.pixels());
    EXPECT_TRUE(draw(house).has_tag(INK_NEVER)); // leaves
}

TEST(Building, StandsOnStiltsOnlyAboveTheGround) {
    CartProp house = building(PropKind::house, gable);
    const auto changed_by_stilts = [&](float z) {
        house.z = z;
        house.supports = false;
        const Drawn without = draw(house);
        house.supports = true;
        return !draw(house).looks_like(without);
    };
    EXPECT_FALSE(changed_by_stilts(0.15F));
    EXPECT_TRUE(changed_by_stilts(0.5F));
}

TEST(Building, FlatRoofsCarryWhatTheirStyleKnows) {
    constexpr uint32_t GOLD = colour::pixel(224, 180, 64);
    const auto roof = [](BuildingStyle style) {
        Drawn drawn;
        BuildingSpec spec;
        spec.x1 = spec.y1 = 4;
        spec.style = style;
        spec.wall_colour = spec.trim_colour = colour::rgb(200, 200, 200);
        cart_render::draw_flat_roof(*drawn.context, spec, 3);
        return drawn;
    };
    const auto metal = [](uint32_t colour) {
        return material_shade_ramp(static_cast<uint8_t>(MaterialKind::metal), colour)[3];
    };
    const uint32_t slate = metal(colour::rgb(78, 86, 98));
    const uint32_t black = metal(colour::rgb(44, 48, 56));
    const struct {
        BuildingStyle style;
        bool gold, slate, black;
    } cases[] = {{BuildingStyle::plain, false, true, false},
                 {BuildingStyle::querlin, false, false, true},
                 {BuildingStyle::fort, false, false, false},
                 {BuildingStyle::temple, true, false, false}};
    for (const auto& c : cases) {
        const Drawn drawn = roof(c.style);
        SCOPED_TRACE(static_cast<int>(c.style));
        EXPECT_EQ(drawn.pixels_of(GOLD) > 0, c.gold);
        EXPECT_EQ(drawn.pixels_of(slate) > 0, c.slate);
        EXPECT_EQ(drawn.pixels_of(black) > 0, c.black);
    }
}

TEST(Building, IvyClimbsATowerWithoutLeavingItsDrum) {
    CartProp tower = building(PropKind::tower, cone);
    const Drawn bare = draw(tower);
    tower.ivy = true;
    const Drawn grown = draw(tower);
    EXPECT_FALSE(grown.looks_like(bare));
    EXPECT_EQ(first_column(grown), first_column(bare));
}

} // namespace

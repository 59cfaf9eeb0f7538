#include "engine/arch/town.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

TownPalette numbered_palette() {
    TownPalette palette;
    for (uint8_t i = 0; i < palette.size(); ++i) palette[i] = {i, i, i};
    return palette;
}

struct Dressing {
    WorldPlan plan;
    CartRecord cart;
    std::vector<DecorAnchor> anchors;
    std::vector<CartProp> props;

    Dressing() {
        cart.arena.half_w = 30;
        cart.arena.half_h = 22;
        plan.density = 1;
    }
    // Without the groves in the corners.
    std::vector<CartProp> build() const {
        std::vector<CartProp> result = props;
        spatial::SpatialIndex index;
        for (const float x : {-27.0F, 27.0F}) {
            for (const float y : {-19.0F, 19.0F}) index.insert(x, y, 3, 3, BoxTag::Thing);
        }
        decor::layout(plan, cart, numbered_palette(), anchors, {}, {}, result, index);
        return result;
    }
};

std::vector<PropKind> kinds(const std::vector<CartProp>& props) {
    std::vector<PropKind> kinds;
    for (const CartProp& prop : props) kinds.push_back(prop.kind);
    return kinds;
}

using Kinds = std::vector<PropKind>;

TEST(Decor, FurnishesADoorByItsPurpose) {
    Dressing town;
    town.anchors = {{"inn", {0, 0}, {0, 1}, Condition::intact, AnchorKind::Entrance, BuildingPurpose::inn},
                    {"manor", {10, 0}, {1, 0}, Condition::intact, AnchorKind::Entrance, BuildingPurpose::manor}};
    const std::vector<CartProp> props = town.build();
    // What doesn't fit beside the lantern or the sign is left out.
    ASSERT_EQ(kinds(props), (Kinds{PropKind::lantern_post, PropKind::hanging_sign, PropKind::lantern_post,
                                   PropKind::banner}));
    EXPECT_FLOAT_EQ(std::fabs(props[0].x), 1.15F);
    EXPECT_FLOAT_EQ(props[0].y, 0.45F);
    EXPECT_FLOAT_EQ(props[1].x * props[0].x, -1.35F * 1.15F) << "the sign hangs on the other side";
    EXPECT_EQ(props[1].color, (RGB{11, 11, 11}));
    EXPECT_FALSE(props[1].arch_styled);
    EXPECT_FLOAT_EQ(props[3].x, 10.55F);
    EXPECT_FLOAT_EQ(props[3].y * props[2].y, -1.65F * 1.15F);

    town.anchors[0].name = "tavern";
    EXPECT_EQ(kinds(town.build()), kinds(props));
    town.plan.density = 0;
    EXPECT_TRUE(town.build().empty());
}

TEST(Decor, LaysOutAMarketAroundItsWell) {
    Dressing town;
    town.plan.use_wfc = false;
    town.plan.districts = {{.id = "m", .kind = DistrictKind::market, .w = 9.6F, .d = 9, .density = 1}};
    const std::vector<CartProp> props = town.build();
    EXPECT_EQ(std::ranges::count(props, PropKind::market_stall, &CartProp::kind), 4);
    const auto well = std::ranges::find(props, PropKind::well, &CartProp::kind);
    ASSERT_NE(well, props.end());
    EXPECT_NEAR(well->x, 0, 1e-5);
    EXPECT_NEAR(well->y, 0, 1e-5);
    EXPECT_EQ(props.back().kind, PropKind::bunting);
    EXPECT_FLOAT_EQ(props.back().w, 7.2F);
}

TEST(Decor, StopsAtTheBudgetOfTheArena) {
    Dressing town;
    town.plan.density = 1.5F;
    for (int i = 0; i < 6; ++i) {
        town.plan.districts.push_back({.id = "g", .kind = DistrictKind::garden, .w = 36, .d = 30, .density = 2});
    }
    const auto count = [&](float half_w, float half_h, size_t already) {
        town.cart.arena.half_w = half_w;
        town.cart.arena.half_h = half_h;
        town.props.assign(already, {});
        return town.build().size() - already;
    };
    EXPECT_EQ(count(21, 21, 95), 0u);
    EXPECT_EQ(count(21, 21, 94), 1u);
    EXPECT_GT(count(21, 21.1F, 95), 1u);
    EXPECT_EQ(count(21, 21.1F, 220), 0u);
    EXPECT_GT(count(40, 30, 220), 1u);
}

} // namespace

#include "engine/arch/nav.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

CartRecord field(float half_w, float half_h) {
    CartRecord cart;
    cart.arena.half_w = half_w;
    cart.arena.half_h = half_h;
    return cart;
}

CartProp prop(PropKind kind, float x, float y, float w, float d, bool solid = true, float z = 0) {
    CartProp prop;
    prop.kind = kind;
    prop.x = x;
    prop.y = y;
    prop.z = z;
    prop.w = w;
    prop.d = d;
    prop.h = 3;
    prop.solid = solid;
    return prop;
}

bool reaches(const CartRecord& cart, const std::vector<CartProp>& props, Vec2 goal) {
    return nav::goal_reached(nav::build_walk_grid(cart, {}, props, {-8, 0}), goal);
}

TEST(WalkGrid, GrowsWithTheArena) {
    const auto size = [](float half_w, float half_h) {
        const WalkGrid grid = nav::build_walk_grid(field(half_w, half_h), {}, {}, {});
        return std::tuple(grid.cell, grid.cols, grid.rows);
    };
    EXPECT_EQ(size(28, 20), std::tuple(0.75F, 75u, 54u));
    EXPECT_EQ(size(28.5F, 20), std::tuple(1.0F, 57u, 40u));
    EXPECT_EQ(size(2, 100), std::tuple(1.0F, 8u, 128u));
}

// From the left of a narrow field to its right, with one thing across it.
TEST(WalkGrid, KnowsWhatIsInTheWay) {
    const CartRecord cart = field(10, 4);
    const Vec2 goal{8, 0};
    for (const auto& [across, open] : std::initializer_list<std::pair<CartProp, bool>>{
             {prop(PropKind::wall, 0, 0, 1, 8), false},
             {prop(PropKind::wall, 0, 0, 1, 8, false), true},
             {prop(PropKind::wall, 0, 0, 1, 8, true, 2), false},
             {prop(PropKind::fence, 0, 0, 1, 8, true, 2), true},
             {prop(PropKind::barrel, 0, 0, 1, 8), true}, // never larger than one unit
             {prop(PropKind::stairs, 0, 0, 1, 8), true},
             {prop(PropKind::pond, 0, 0, 4, 8), false}}) {
        EXPECT_EQ(reaches(cart, {across}, goal), open) << static_cast<int>(across.kind);
    }
}

TEST(WalkGrid, CrossesWaterOnBridges) {
    CartRecord cart = field(10, 4);
    cart.waters = {{{{0, -4}, {0, 4}}, 1.5F, {}}, {{}, 9, {}}};
    EXPECT_FALSE(reaches(cart, {}, {8, 0}));
    EXPECT_TRUE(reaches(cart, {prop(PropKind::bridge, 0, 0, 6, 3)}, {8, 0}));
    EXPECT_TRUE(reaches(cart, {prop(PropKind::pond, 0, 0, 4, 8), prop(PropKind::bridge, 0, 0, 6, 3)}, {8, 0}));
    EXPECT_FALSE(reaches(cart, {prop(PropKind::bridge, 0, 0, 3, 6)}, {8, 0})) << "it runs along the water";
}

TEST(WalkGrid, StartsBesideWhatCoversTheStart) {
    const CartRecord cart = field(10, 10);
    EXPECT_TRUE(reaches(cart, {prop(PropKind::house, -8, 0, 3, 3)}, {8, 0}));
    EXPECT_FALSE(reaches(cart, {prop(PropKind::house, -8, 0, 12, 12)}, {8, 0}));
}

TEST(WaysToGoals, TurnAWallIntoAnArchButLeaveHouses) {
    const CartRecord cart = field(10, 4);
    CartEntity goal;
    goal.role = EntityRole::goal;
    goal.positions = {{8, 0, 0}};
    const auto open_way = [&](std::vector<CartProp> props) {
        nav::ensure_reachable(cart, {}, {&goal, 1}, {-8, 0}, props);
        return props;
    };

    CartProp across = prop(PropKind::wall, 0, 0, 1, 8);
    across.color = {1, 2, 3};
    const std::vector<CartProp> opened =
        open_way({across, prop(PropKind::barrel, 8.5F, 0, 1, 1), prop(PropKind::barrel, 5, 3, 1, 1)});
    ASSERT_EQ(opened.size(), 2u) << "the barrel at the goal is gone";
    EXPECT_EQ(opened[0].x, 5);
    EXPECT_EQ(opened[1].kind, PropKind::arch);
    EXPECT_EQ(opened[1].w, 0.85F);
    EXPECT_EQ(opened[1].d, 2.4F);
    EXPECT_EQ(opened[1].h, 2.6F);
    EXPECT_EQ(opened[1].color, across.color);
    EXPECT_TRUE(reaches(cart, opened, {8, 0}));

    EXPECT_EQ(open_way({prop(PropKind::house, 0, 0, 3, 8)}).size(), 1u);
}

} // namespace

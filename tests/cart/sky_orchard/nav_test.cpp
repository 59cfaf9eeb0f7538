#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/cart/sky_orchard/steering.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

using sky_orchard::NavCell;

namespace {

constexpr int DX[] = {1, -1, 0, 0, 1, -1, 1, -1};
constexpr int DZ[] = {0, 0, 1, -1, 1, 1, -1, -1};

// Near the middle of the plateau.
const OrchardNav& ways() {
    static const OrchardNav nav = [] {
        OrchardNav built;
        sky_orchard::build_nav_grids(built, 3.4F, -5);
        return built;
    }();
    return nav;
}

float height_of(NavCell cell) { return sky_orchard::ground_height(cell.centre().x, cell.centre().y); }

// Calls visit(cell, direction, neighbour) for every step that is allowed.
template <class Visit>
void for_each_step(const OrchardNav& nav, Visit visit) {
    for (int z = 0; z < sky_orchard::NAV_SIDE; ++z) {
        for (int x = 0; x < sky_orchard::NAV_SIDE; ++x) {
            const NavCell cell{x, z};
            for (int k = 0; k < 8; ++k) {
                if ((nav.step_mask[cell.index()] >> k & 1) != 0) visit(cell, k, NavCell{x + DX[k], z + DZ[k]});
            }
        }
    }
}

} // namespace

TEST(SkyOrchardNav, StepsStayOnTheGroundAndCutNoCorners) {
    const OrchardNav& nav = ways();
    int steps = 0;
    for_each_step(nav, [&](NavCell cell, int k, NavCell next) {
        ++steps;
        ASSERT_TRUE(next.on_grid());
        EXPECT_LE(std::fabs(height_of(next) - height_of(cell)), 0.78F) << cell.x << " " << cell.z << " way " << k;
        EXPECT_NE(nav.cost[next.index()], -1);
        if (k < 4) return;
        const int sides = 1 << (DX[k] > 0 ? 0 : 1) | 1 << (DZ[k] > 0 ? 2 : 3);
        EXPECT_EQ(nav.step_mask[cell.index()] & sides, sides) << cell.x << " " << cell.z << " way " << k;
    });
    EXPECT_GT(steps, 1000);
}

TEST(SkyOrchardNav, DistancesAreThoseOfTheCheapestWay) {
    const OrchardNav& nav = ways();
    const NavCell goal{nav.goal_x, nav.goal_z};
    EXPECT_EQ(nav.distance[goal.index()], 0);
    std::vector<int> cheapest(nav.distance.size(), 65535);
    cheapest[goal.index()] = 0;
    for_each_step(nav, [&](NavCell cell, int k, NavCell next) {
        if (nav.distance[cell.index()] == 65535) return;
        const int way = nav.distance[cell.index()] + (k < 4 ? 10 : 14) + nav.cost[next.index()];
        cheapest[next.index()] = std::min(cheapest[next.index()], way);
    });
    EXPECT_TRUE(std::ranges::equal(nav.distance, cheapest));

    // The stairs join all levels; the lake is closed.
    EXPECT_LT(nav.distance[sky_orchard::nav_cell_at(8, 12).index()], 1000);
    EXPECT_LT(nav.distance[sky_orchard::nav_cell_at(0.5F, -12.5F).index()], 1000);
    EXPECT_EQ(nav.distance[sky_orchard::nav_cell_at(-6, 7.5F).index()], 65535);
}

TEST(SkyOrchardNav, FollowsThePlayerFromCellToCell) {
    OrchardNav nav = ways();
    nav.distance[0] = 7; // shows whether the distances are made anew
    sky_orchard::build_nav_grids(nav, 3.2F, -4.7F);
    EXPECT_EQ(nav.distance[0], 7);
    sky_orchard::build_nav_grids(nav, 4.6F, -4.7F);
    EXPECT_NE(nav.distance[0], 7);
}

TEST(SkyOrchardNav, APlayerWithoutAFreeCellIsMetCloseBy) {
    struct Case {
        float x, z;
        bool free;
    };
    constexpr Case CASES[] = {
        {4.4F, 3.4F, true},   // under the plateau's edge
        {-6, 7.5F, false},    // in the lake
        {1000, -1000, false}, // beside the grid
    };
    for (const auto& [x, z, free] : CASES) {
        OrchardNav nav = ways();
        sky_orchard::build_nav_grids(nav, x, z);
        const NavCell here = sky_orchard::nav_cell_at(x, z);
        const NavCell goal{nav.goal_x, nav.goal_z};
        ASSERT_EQ(nav.cost[here.index()], -1) << x;
        EXPECT_EQ(nav.distance[goal.index()], 0) << x;
        EXPECT_EQ(nav.cost[goal.index()] != -1, free) << x;
        if (!free) {
            EXPECT_EQ(goal.index(), here.index()) << x;
            continue;
        }
        EXPECT_LE(std::max(std::abs(goal.x - here.x), std::abs(goal.z - here.z)), 2);
        EXPECT_LE(std::fabs(height_of(goal) - sky_orchard::ground_height(x, z)), 0.85F);
    }
}

TEST(SkyOrchardNav, NobodyIsSafeInANook) {
    constexpr Vec2 NOOKS[] = {{-3.2F, -14.2F}, {2.85F, -14.87F}}; // beside the mill and the great tree
    constexpr Vec2 MEADOW{3, 1};
    for (const Vec2 nook : NOOKS) {
        OrchardNav nav;
        sky_orchard::build_nav_grids(nav, nook.x, nook.y);
        EXPECT_NE(nav.distance[sky_orchard::nav_cell_at(MEADOW.x, MEADOW.y).index()], 65535) << nook.x;
    }
}

TEST(SkyOrchardNav, FoesWalkAroundRails) {
    struct Case {
        Vec2 foe, player;
    };
    constexpr Case CASES[] = {
        {{-12.4F, 12.9F}, {12.6F, 3.5F}}, // at the foot of the western stairs
        {{-10.9F, 1.3F}, {-8.7F, 1.8F}},  // beside the bridge, with the player close to its rail
    };
    for (auto [foe, player] : CASES) {
        OrchardNav nav;
        sky_orchard::build_nav_grids(nav, player.x, player.y);
        for (int frame = 0; frame < 120; ++frame) {
            const Vec2 way = cart::nav_direction(foe, player, 0.25F, &nav).direction * 0.04F;
            if (!sky_orchard::is_blocked(foe.x + way.x, foe.y, 0.25F)) foe.x += way.x;
            if (!sky_orchard::is_blocked(foe.x, foe.y + way.y, 0.25F)) foe.y += way.y;
        }
        EXPECT_GT(foe.x, -10) << player.x;
    }
}

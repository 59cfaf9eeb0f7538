#include "engine/arch/interiors.h"

#include "engine/arch/nav.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

CartRecord town_cart() {
    CartRecord cart;
    cart.id = "town";
    cart.weather = WeatherKind::rain;
    cart.decor_count = 16;
    cart.terrain.plateaus = {{-5, -5, 5, 5, 3}};
    cart.levels.resize(2);
    cart.goal_text = "Find the mill";
    return cart;
}

CartRecord build(RoomKind room, const arch::InteriorPlace& place, float w = 3, float d = 2.5F) {
    const BuildingRecord building{"b", w, d, Condition::ruined, room, 2, {1, 2, 3}, {4, 5, 6}};
    return arch::build_interior(building, place, 1337, ArchStyle::timber, {}, town_cart());
}

std::vector<CartProp> of_kind(const CartRecord& cart, PropKind kind) {
    std::vector<CartProp> found;
    for (const CartProp& prop : cart.props) {
        if (prop.kind == kind) found.push_back(prop);
    }
    return found;
}

TEST(Interiors, AreRoomsOfTheirOwn) {
    const CartRecord inn = build(RoomKind::inn, {2, {}, {}});
    EXPECT_EQ(inn.id, "town-room-2");
    EXPECT_EQ(inn.title, "Hearthside Inn");
    EXPECT_EQ(inn.arena.half_w, 8.6F);
    EXPECT_EQ(inn.arena.half_h, 6);
    EXPECT_EQ(inn.arena.edge, (RGB{38, 30, 26}));
    EXPECT_EQ(inn.weather, WeatherKind::embers);
    EXPECT_EQ(inn.goal_text, "Find the mill");
    EXPECT_TRUE(inn.levels.empty() && inn.terrain.plateaus.empty());
    EXPECT_EQ(inn.decor_count, 0u);
    EXPECT_EQ(build(RoomKind::shop, {}).weather, WeatherKind::clear) << "it doesn't rain inside";

    EXPECT_EQ(inn.props[0].material, MaterialKind::planks);
    EXPECT_EQ(inn.props[0].condition, BuildingCondition::ruined);
    ASSERT_EQ(inn.entities.size(), 2u);
    EXPECT_EQ(inn.entities[0].name, "Innkeeper");
    EXPECT_EQ(inn.entities[0].color, (RGB{4, 5, 6}));
    EXPECT_FLOAT_EQ(inn.entities[1].positions[0].x, 6);
    EXPECT_EQ(build(RoomKind::storage, {}).entities.size(), 1u);
}

TEST(Interiors, AreJoinedByDoors) {
    const CartRecord ground = build(RoomKind::study, {1, 4, {}});
    const auto doors = of_kind(ground, PropKind::doorway);
    ASSERT_EQ(doors.size(), 2u);
    EXPECT_EQ(doors[0].room, 1u); // out
    EXPECT_EQ(doors[1].room, 4u);
    EXPECT_EQ(of_kind(ground, PropKind::lantern_post).size(), 1u);
    EXPECT_EQ(of_kind(build(RoomKind::study, {1, {}, {}}), PropKind::lantern_post).size(), 2u);

    const CartRecord upper = build(RoomKind::study, {4, {}, 1});
    ASSERT_EQ(of_kind(upper, PropKind::doorway).size(), 1u);
    EXPECT_EQ(of_kind(upper, PropKind::doorway)[0].room, 1u);
    EXPECT_EQ(upper.title, "Citadel Upper Gallery");
    EXPECT_EQ(upper.entities[0].name, "Keeper of Maps");
}

TEST(Interiors, LetThePlayerReachEverything) {
    for (int kind = 0; kind <= static_cast<int>(RoomKind::storage); ++kind) {
        for (const arch::InteriorPlace& place : {arch::InteriorPlace{0, 1, {}}, arch::InteriorPlace{1, {}, 0}}) {
            for (const float size : {3.0F, 12.0F}) {
                const CartRecord room = build(static_cast<RoomKind>(kind), place, size, size);
                const WalkGrid grid = nav::build_walk_grid(room, {}, room.props, {room.player.x, room.player.y});
                for (const CartEntity& entity : room.entities) {
                    EXPECT_TRUE(nav::goal_reached(grid, {entity.positions[0].x, entity.positions[0].y}))
                        << room.title << ": " << entity.name;
                }
                for (const CartProp& door : of_kind(room, PropKind::doorway)) {
                    EXPECT_TRUE(nav::goal_reached(grid, {door.x, door.y})) << room.title;
                }
            }
        }
    }
}

TEST(Interiors, LeaveOutShortPiecesOfAPartition) {
    std::vector<CartProp> props;
    arch::partition_wall(props, {.x = 2, .y0 = -4, .y1 = 4, .opening = -3.5F, .h = 2.8F});
    ASSERT_EQ(props.size(), 2u);
    EXPECT_EQ(props[0].kind, PropKind::arch);
    EXPECT_FLOAT_EQ(props[0].d, 2.1F);
    EXPECT_FLOAT_EQ(props[0].h, 2.3F);
    EXPECT_FALSE(props[0].solid);
    EXPECT_FLOAT_EQ(props[1].d, 6.25F);
    EXPECT_FLOAT_EQ(props[1].h, 2.1F);
    EXPECT_TRUE(props[1].solid);
}

} // namespace

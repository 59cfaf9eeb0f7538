#include "engine/arch/town.h"
#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

TEST(CartTown, LeadsItsDoorsIntoItsOwnRooms) {
    const auto door = [](uint32_t room) {
        CartProp prop;
        prop.kind = PropKind::doorway;
        prop.room = room;
        return prop;
    };
    CartRecord cart;
    cart.props = {door(0)};
    cart.interiors.resize(2);
    TownResult town;
    town.props = {door(0), CartProp{}, door(1)};
    town.interiors.resize(2);
    town.interiors[1].props = {door(1)}; // the way out has the room's own number
    cart::add_town(cart, town);

    ASSERT_EQ(cart.props.size(), 4u);
    EXPECT_EQ(cart.props[0].room, 0u);
    EXPECT_EQ(cart.props[1].room, 2u);
    EXPECT_EQ(cart.props[2].room, 0u) << "no door";
    EXPECT_EQ(cart.props[3].room, 3u);
    ASSERT_EQ(cart.interiors.size(), 4u);
    EXPECT_EQ(cart.interiors[3].props[0].room, 3u);
}

} // namespace

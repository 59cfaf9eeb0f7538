#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

using cart::CartPlace;

TEST(CartArena, ReadsItsExtentAndWhetherItScrolls) {
    struct Case {
        const char* json;
        float half_w;
        float half_h;
        bool scrollable;
        bool round;
    };
    for (const Case& c : {
             Case{"{}", 10, 6.5F, false, false},
             Case{R"({"arena": {"half_w": " 80 ", "half_h": 1, "shape": "Round"}})", 64, 4, true, true},
             Case{R"({"arena": {"half_w": 12, "half_h": 9, "scrollable": "no"}})", 12, 9, false, false},
             Case{R"({"arena": {"scrollable": "maybe"}, "scrollable": "yes"})", 10, 6.5F, true, false},
             // A board decides the size.
             Case{R"({"arena": {"half_w": 30, "half_h": 30, "shape": "round"}, "entities": [1, {"role": "HERO"}]})",
                  12.2F, 9.9F, true, false},
             Case{R"({"tactics": {"cols": 3, "rows": 3}, "entities": [{"role": "ally"}]})", 8.3F, 7.3F, false,
                  false}}) {
        const CartArena arena = read_blocks(c.json, cart::read_arena).arena;
        EXPECT_FLOAT_EQ(arena.half_w, c.half_w) << c.json;
        EXPECT_FLOAT_EQ(arena.half_h, c.half_h) << c.json;
        EXPECT_EQ(arena.scrollable, c.scrollable) << c.json;
        EXPECT_EQ(arena.round, c.round) << c.json;
    }
}

TEST(CartArena, ColoursTheGroundByItsKind) {
    const CartArena plain = read_blocks(R"({"arena": {"ground": "cobble stone"}})", cart::read_arena).arena;
    EXPECT_EQ(plain.ground, GroundKind::grass);
    EXPECT_EQ(plain.base, (RGB{82, 118, 54}));
    EXPECT_EQ(plain.edge, std::nullopt);
    const CartArena stone =
        read_blocks(R"({"arena": {"ground": "Cobblestone", "base": "#010203", "accent": 3, "edge": false}})",
                    cart::read_arena)
            .arena;
    EXPECT_EQ(stone.ground, GroundKind::stone);
    EXPECT_EQ(stone.base, (RGB{1, 2, 3}));
    EXPECT_EQ(stone.accent, (RGB{164, 158, 146}));
    EXPECT_EQ(stone.edge, RGB{});
}

TEST(CartArena, HasABoardWhenItHasUnits) {
    const char* json = R"({"tactics": {"cols": 3, "rows": 99, "walls": [[9, 9], [4, 9], [5, 0], "x"],
                                       "enemy_flag": [8, 1], "ally_flag": [0, "2"]},
                           "entities": [{"role": "soldier"}]})";
    const std::optional<TacticsSpec> board = read_blocks(json, cart::read_arena).tactics;
    ASSERT_TRUE(board);
    EXPECT_EQ(board->cols, 5);
    EXPECT_EQ(board->rows, 10);
    EXPECT_EQ(board->walls, (std::vector<GridCell>{{4, 9}}));
    EXPECT_EQ(board->enemy_flag, std::nullopt);
    EXPECT_EQ(board->ally_flag, (GridCell{0, 2}));

    EXPECT_TRUE(read_inner_blocks(CartPlace::Level, "{}", json, cart::read_arena).tactics);
    EXPECT_FALSE(read_inner_blocks(CartPlace::Level, json, "{}", cart::read_arena).tactics);

    // A unit in a room is someone in a plain room.
    const CartRecord room =
        read_inner_blocks(CartPlace::Interior, "{}", json, cart::read_arena, cart::read_entities);
    EXPECT_FALSE(room.tactics);
    EXPECT_EQ(room.arena.half_w, 10);
    EXPECT_EQ(room.entities.size(), 1u);
}

} // namespace

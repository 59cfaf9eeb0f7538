#include "engine/cart/read/entities.h"
#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

CartRecord read_people(std::string_view json) {
    return read_blocks(json, cart::read_arena, cart::read_entities, cart::read_player);
}

std::vector<uint32_t> counts(const CartRecord& cart) {
    std::vector<uint32_t> counts;
    for (const CartEntity& entity : cart.entities) counts.push_back(entity.count);
    return counts;
}

using Place = std::array<float, 3>;

std::vector<Place> places(const CartEntity& entity) {
    std::vector<Place> places;
    for (const Vec3& at : entity.positions) places.push_back({at.x, at.y, at.z});
    return places;
}

TEST(CartEntities, TakeTheirDefaultsFromTheRole) {
    struct Case {
        const char* json;
        EntityRole role;
        EntityLook look;
        int variant;
        uint32_t count;
        MoveKind move;
        float speed;
        uint32_t points;
        uint32_t damage;
    };
    using enum EntityRole;
    using enum EntityLook;
    for (const Case& c : {
             Case{"{}", pickup, gem, 0, 8, MoveKind::still, 0, 10, 0},
             Case{"7", pickup, gem, 0, 8, MoveKind::still, 0, 10, 0},
             Case{R"({"role": "Enemy"})", foe, creature, 4, 3, MoveKind::wander, 2, 25, 1},
             Case{R"({"role": "foe", "look": "dragon", "move": "static"})", foe, creature, 4, 3, MoveKind::still, 0, 25,
                  1},
             Case{R"({"role": "npc", "look": "dragon"})", npc, figure, 0, 1, MoveKind::still, 0, 0, 0},
             Case{R"({"role": "npc", "look": "kitten", "move": "hunt", "speed": 99})", npc, creature, 1, 1,
                  MoveKind::chase, 8, 0, 0},
             Case{R"({"role": "ball", "speed": 1, "damage": 2.9})", ball, item, 7, 1, MoveKind::still, 3, 10, 2},
             Case{R"({"role": "exit", "points": "1e9"})", EntityRole::goal, flag, 0, 1, MoveKind::still, 0, 100, 0}}) {
        const CartRecord cart = read_people(R"({"entities": [)" + std::string(c.json) + "]}");
        ASSERT_EQ(cart.entities.size(), 1u) << c.json;
        const CartEntity& entity = cart.entities[0];
        EXPECT_EQ(entity.name, "Thing") << c.json;
        EXPECT_EQ(entity.role, c.role) << c.json;
        EXPECT_EQ(entity.look, c.look) << c.json;
        EXPECT_EQ(entity.variant, c.variant) << c.json;
        EXPECT_EQ(entity.count, c.count) << c.json;
        EXPECT_EQ(entity.move, c.move) << c.json;
        EXPECT_EQ(entity.speed, c.speed) << c.json;
        EXPECT_EQ(entity.points, c.points) << c.json;
        EXPECT_EQ(entity.damage, c.damage) << c.json;
        EXPECT_EQ(entity.stompable, c.role == foe) << c.json;
        EXPECT_EQ(entity.size, c.look == figure ? 0.85F : 0.45F) << c.json;
        EXPECT_EQ(entity.hp, 2) << c.json;
    }
}

TEST(CartEntities, StandOnTheGroundOrOnTheBoard) {
    const CartEntity loose =
        read_people(R"({"entities": [{"count": 2, "z": 3, "at": [[100, -100], 5, [1, "2", 99], [1, 2, null], []]}]})")
            .entities[0];
    EXPECT_EQ(loose.count, 5u);
    EXPECT_EQ(places(loose), (std::vector<Place>{{9.5F, -6, 3}, {0, 0, 3}, {1, 2, 14}, {1, 2, 3}, {0, 0, 3}}));

    // The last column of the widest board can be reached.
    const CartEntity unit =
        read_people(R"({"tactics": {"cols": 14}, "entities": [{"role": "unit", "at": [[13, 4], [20, -1]]}]})")
            .entities[0];
    EXPECT_EQ(places(unit), (std::vector<Place>{{13, 4, 0}, {13, 0, 0}}));
    EXPECT_EQ(unit.hp, 10);
}

TEST(CartEntities, StayWithinTheBudget) {
    struct Case {
        const char* json;
        std::vector<uint32_t> counts;
    };
    for (const Case& c : {
             Case{R"({"entities": [{"count": 20}, {"count": 20}, {"count": 9}]})", {20, 19, 9}},
             Case{R"({"arena": {"half_w": 40, "half_h": 20}, "entities": [{"count": 99}, {"count": 20},
                                   {"count": 9}]})",
                  {24, 20, 9}},
             Case{R"({"entities": [{"count": 10}, {"count": 10}, {"count": 10}, {"count": 10}, {"count": 10},
                                   {"count": 10}, {"count": 10}, {"count": 10}, {"count": 1}]})",
                  {6, 6, 6, 6, 6, 6, 6, 6}},
             Case{R"({"entities": [{"count": 0}]})", {1}},
             Case{R"({"entities": [{"count": 0}], "script": ""})", {0}}}) {
        EXPECT_EQ(counts(read_people(c.json)), c.counts) << c.json;
    }
    std::string crowd = R"({"entities": [{"count": 24}, {"count": 24}, {"at": [[0, 0])";
    for (int i = 0; i < 30; ++i) crowd += ", [1, 1]";
    const CartRecord cart = read_people(crowd + "]}]}");
    EXPECT_EQ(counts(cart), (std::vector<uint32_t>{16, 16, 16}));
    EXPECT_EQ(cart.entities[2].positions.size(), 16u);
}

TEST(CartEntities, FillBothSidesOfABoard) {
    const CartRecord cart = read_people(R"({"entities": [{"role": "unit", "name": "Ann"}]})");
    ASSERT_EQ(cart.entities.size(), 2u);
    const CartEntity& raider = cart.entities[1];
    EXPECT_EQ(raider.name, "Raider");
    EXPECT_EQ(raider.role, EntityRole::foe);
    EXPECT_EQ(raider.variant, 4);
    EXPECT_EQ(raider.count, 3u);
    EXPECT_EQ(raider.hp, 10);

    // The unit that asks for a board is the ninth and never read.
    const CartRecord late = read_people(R"({"entities": [1, 2, 3, 4, 5, 6, 7, {"role": "foe"}, {"role": "unit"}]})");
    ASSERT_EQ(late.entities.size(), 9u);
    EXPECT_EQ(late.entities[8].name, "Scout");
}

TEST(CartFigures, WearWhatTheCartGives) {
    const FigurePalette other = cart::PEOPLE_PALETTE;
    const JsonValue red = json::parse(R"({"shirt": "#ff0000", "hair": 5})").value();
    const FigurePalette palette = cart::read_palette(red, other);
    EXPECT_EQ(palette.shirt, (RGB{255, 0, 0}));
    EXPECT_EQ(palette.stripe, palette.shirt);
    EXPECT_EQ(palette.hair, other.hair);
    EXPECT_EQ(cart::read_palette(JsonObject{}, other), other);

    const Outfit outfit = cart::read_outfit(json::parse(R"({"hat": "Witch", "hair": "plait", "garment": 3})").value());
    EXPECT_EQ(outfit.hat, HatKind::pointed);
    EXPECT_EQ(outfit.hair, HairStyle::braid);
    EXPECT_EQ(outfit.garment, Garment::plain);
    EXPECT_EQ(outfit.accent, (RGB{214, 76, 70}));
}

TEST(CartPlayer, IsReadFromThisCartOrTheOuterOne) {
    const CartPlayer usual = read_people("{}").player;
    EXPECT_EQ(usual.action, PlayerAction::none);
    EXPECT_EQ(usual.y, 3.25F);
    EXPECT_EQ(usual.lives, 3u);
    EXPECT_EQ(usual.palette.shirt, (RGB{86, 140, 92}));

    const char* outer = R"({"player": {"lives": "2.9", "x": -50, "speed": 1, "action": "Sword"}})";
    const auto read_level = [&](const char* json) {
        return read_inner_blocks(cart::CartPlace::Level, outer, json, cart::read_arena, cart::read_player).player;
    };
    const CartPlayer inherited = read_level("{}");
    EXPECT_EQ(inherited.lives, 2u);
    EXPECT_EQ(inherited.x, -9);
    EXPECT_EQ(inherited.speed, 2);
    EXPECT_EQ(inherited.action, PlayerAction::swing);
    EXPECT_EQ(read_level(R"({"player": {"lives": 12.7}})").lives, 9u);
    EXPECT_EQ(read_level(R"({"player": 5})").lives, 3u);

    // A room takes over who the player is, not the place outside.
    const CartPlayer inside =
        read_inner_blocks(cart::CartPlace::Interior, outer, "{}", cart::read_arena, cart::read_player).player;
    EXPECT_EQ(inside.lives, 2u);
    EXPECT_EQ(inside.x, 0);
}

} // namespace

// Seven houses. Their fronts are at low y.
#include "engine/cart/stack/brush.h"
#include "engine/cart/stack/painters.h"

namespace stack_cart {
namespace {

// The cart's colours for buildings.
struct HouseColours {
    uint32_t first = 0;
    uint32_t second = 0;
};

void paint_dormer(StackModel& house, uint32_t wall, uint32_t frame, uint32_t glass) {
    paint_box(house, wall, {28, 9, 43}, {37, 19, 53});
    paint_box(house, frame, {30, 8, 46}, {35, 10, 51});
    paint_light(house, glass, {31, 8, 47}, {34, 9, 50});
    paint_box(house, 0xFF5E5248, {27, 8, 52}, {38, 20, 54});
    paint_box(house, 0xFF72665C, {29, 10, 54}, {36, 18, 56});
    paint_box(house, 0xFF52B8E0, {32, 13, 56}, {33, 15, 58});
}

StackModel build_town_house(const HouseColours& colours) {
    constexpr uint32_t STONE = 0xFF5A5C5E, BRICK = 0xFF7C8488, WOOD = 0xFF283A54;
    constexpr uint32_t FRAME = 0xFFE2EAEC, GLASS = 0xFF70D6FF;
    StackModel house(42, 28, 58);
    paint_box(house, STONE, {0, 4, 0}, {42, 24, 4});
    paint_box(house, BRICK, {1, 5, 4}, {41, 23, 19});
    for (uint32_t z = 4; z <= 16; z += 4) { // corner stones
        paint_box(house, STONE, {0, 4, z}, {3, 6, z + 2});
        paint_box(house, STONE, {39, 4, z}, {42, 6, z + 2});
    }
    paint_box(house, STONE, {18, 3, 0}, {24, 5, 2});
    paint_box(house, WOOD, {19, 4, 2}, {23, 6, 14});
    paint_box(house, STONE, {18, 4, 14}, {24, 6, 16});
    for (const uint32_t x : {6U, 30U}) {
        paint_window(house, FRAME, GLASS, {x, 4, 6}, {x + 6, 6, 15});
        paint_box(house, FRAME, {x + 2, 4, 7}, {x + 4, 5, 14});
    }
    paint_box(house, 0xFF263040, {25, 4, 8}, {29, 5, 13}); // the sign
    paint_box(house, STONE, {0, 4, 19}, {42, 24, 21});

    paint_box(house, colours.first, {1, 5, 21}, {41, 23, 37});
    for (const uint32_t x : {6U, 18U, 30U}) {
        for (const uint32_t y : {4U, 22U}) paint_window(house, FRAME, GLASS, {x, y, 24}, {x + 6, y + 2, 34});
    }

    paint_box(house, WOOD, {0, 3, 37}, {42, 25, 39});
    for (uint32_t k = 0; k < 5; ++k) {
        const uint32_t tiles = k % 2 == 0 ? 0xFF5E5248 : 0xFF72665C;
        paint_box(house, tiles, {0, 4 + 2 * k, 39 + 2 * k}, {42, 24 - 2 * k, 41 + 2 * k});
    }
    paint_dormer(house, colours.first, WOOD, GLASS);
    paint_box(house, BRICK, {4, 12, 42}, {9, 17, 52});
    paint_box(house, 0xFF3E56B2, {5, 13, 52}, {8, 16, 55});
    return weathered(std::move(house), 0.68F);
}

StackModel build_tower_block(const HouseColours&) {
    constexpr uint32_t STONE = 0xFF7C8082, BRICK = 0xFF3A4EA4, PALE_BRICK = 0xFF465EBA, WOOD = 0xFF283E5E;
    StackModel house(32, 28, 66);
    paint_box(house, STONE, {0, 4, 0}, {32, 24, 7});
    paint_box(house, WOOD, {9, 1, 0}, {23, 5, 4});
    paint_box(house, BRICK, {1, 5, 7}, {31, 23, 48});
    for (const uint32_t z : {7U, 21U, 35U}) { // a door on every floor
        paint_box(house, 0xFF765C40, {12, 4, z}, {20, 6, z + 11});
        paint_box(house, STONE, {11, 4, z + 11}, {21, 6, z + 13});
    }
    for (const uint32_t x : {3U, 24U}) {
        for (const uint32_t z : {10U, 24U, 37U}) {
            for (const uint32_t y : {4U, 22U}) paint_window(house, STONE, 0xFF74D6FF, {x, y, z}, {x + 5, y + 2, z + 6});
        }
    }
    for (const uint32_t z : {19U, 33U}) paint_box(house, PALE_BRICK, {0, 4, z}, {32, 24, z + 1});

    for (uint32_t i = 0; i < 8; ++i) {
        const uint32_t z = 2 * i + 48;
        paint_box(house, 0xFF5C4E44, {i + 1, 4, z}, {31 - i, 24, z + 2});
        for (const uint32_t y : {5U, 21U}) paint_box(house, BRICK, {i + 2, y, z}, {30 - i, y + 2, z + 2});
    }
    paint_box(house, WOOD, {14, 0, 54}, {18, 6, 57}); // a hoist on the front
    paint_box(house, 0xFF443A36, {14, 0, 50}, {18, 3, 54});
    paint_box(house, 0xFF7CB2CC, {15, 1, 39}, {17, 2, 50});
    paint_box(house, 0xFF385476, {13, 0, 34}, {19, 4, 39});
    paint_box(house, PALE_BRICK, {23, 16, 52}, {27, 20, 66});
    return weathered(std::move(house), 0.72F);
}

void paint_steps_and_planters(StackModel& house) {
    constexpr uint32_t WOOD = 0xFF32527A;
    paint_box(house, WOOD, {5, 1, 0}, {16, 4, 5});
    paint_box(house, WOOD, {32, 1, 0}, {43, 4, 5});
    paint_box(house, WOOD, {17, 2, 0}, {19, 4, 4});
    paint_box(house, WOOD, {29, 2, 0}, {31, 4, 4});
    paint_box(house, 0xFF5248C4, {17, 2, 4}, {19, 4, 6});
    paint_box(house, 0xFF44864C, {29, 2, 4}, {31, 4, 6});
}

StackModel build_wide_house(const HouseColours&) {
    constexpr uint32_t DARK = 0xFF36302E, WALL = 0xFFCAE0E8, TRIM = 0xFFECF2F4, FRAME = 0xFF423A36, GLASS = 0xFF62CEFF;
    StackModel house(48, 28, 54);
    paint_box(house, DARK, {0, 4, 0}, {48, 24, 5});
    paint_box(house, WALL, {1, 5, 5}, {47, 23, 37});
    paint_box(house, TRIM, {20, 4, 0}, {28, 6, 15});
    paint_box(house, DARK, {22, 4, 1}, {26, 6, 13});
    paint_box(house, 0xFF56B0DA, {14, 4, 16}, {34, 5, 19}); // the awning
    paint_steps_and_planters(house);
    for (const uint32_t x : {6U, 35U}) {
        paint_window(house, FRAME, GLASS, {x, 4, 7}, {x + 8, 6, 15});
        paint_box(house, TRIM, {x + 3, 4, 8}, {x + 5, 5, 14});
    }
    for (const uint32_t x : {5U, 16U, 26U, 37U}) {
        for (const uint32_t y : {4U, 22U}) paint_window(house, FRAME, GLASS, {x, y, 23}, {x + 6, y + 2, 32});
    }
    paint_box(house, FRAME, {1, 0, 26}, {4, 5, 28}); // a lamp on its bracket
    paint_box(house, 0xFF94723A, {1, 0, 19}, {4, 4, 26});
    paint_light(house, GLASS, {1, 0, 28}, {4, 3, 32});

    paint_box(house, DARK, {0, 3, 37}, {48, 25, 39});
    for (uint32_t i = 0; i <= 8; i += 2) paint_box(house, 0xFF5E544C, {i, i + 4, i + 39}, {48 - i, 24 - i, i + 41});
    for (const uint32_t x : {7U, 36U}) {
        paint_box(house, WALL, {x, 11, 42}, {x + 5, 17, 51});
        paint_box(house, 0xFF4460BA, {x + 1, 12, 51}, {x + 4, 16, 54});
    }
    return weathered(std::move(house), 0.7F);
}

void paint_arch(StackModel& house, uint32_t x, uint32_t stone, uint32_t wood, uint32_t glass) {
    house.clear_box(x, 4, 3, x + 7, 7, 15);
    paint_box(house, wood, {x + 1, 6, 4}, {x + 6, 8, 13});
    paint_light(house, glass, {x + 2, 6, 6}, {x + 5, 8, 11});
    paint_box(house, stone, {x, 4, 15}, {x + 7, 6, 17});
}

void paint_battlements(StackModel& house, uint32_t colour) {
    for (uint32_t x = 1; x <= 29; x += 7) {
        for (const uint32_t y : {3U, 24U}) paint_box(house, colour, {x, y, 41}, {x + 4, y + 3, 47});
    }
    for (uint32_t y = 9; y <= 21; y += 6) {
        for (const uint32_t x : {1U, 36U}) paint_box(house, colour, {x, y, 41}, {x + 3, y + 4, 47});
    }
}

StackModel build_domed_house(const HouseColours& colours) {
    constexpr uint32_t STONE = 0xFF706A68, WALL = 0xFF888E90, WOOD = 0xFF504844, GLASS = 0xFF68CEFF;
    StackModel house(40, 30, 56);
    paint_box(house, STONE, {1, 3, 0}, {39, 27, 8});
    paint_box(house, WALL, {2, 4, 8}, {38, 26, 38});
    for (const uint32_t x : {5U, 16U, 27U}) paint_arch(house, x, STONE, WOOD, GLASS);
    for (const uint32_t x : {7U, 18U, 29U}) {
        for (const uint32_t y : {4U, 24U}) {
            paint_box(house, WOOD, {x, y, 24}, {x + 4, y + 2, 32});
            paint_light(house, GLASS, {x + 1, y, 26}, {x + 3, y + 2, 30});
        }
    }
    paint_box(house, STONE, {1, 3, 38}, {39, 27, 41});
    paint_box(house, 0xFF48865C, {3, 5, 41}, {37, 25, 43}); // a lawn on the roof
    paint_battlements(house, WALL);
    house.fill_cylinder(42, 49, STONE, 20, 15, 7.2F, 0);
    paint_light(house, GLASS, {18, 7, 44}, {22, 9, 48});
    house.fill_dome(49, 6, 0xFF8C9448, 20, 15, 7.6F, 0);
    paint_box(house, colours.second, {19, 14, 54}, {21, 16, 56});
    return weathered(std::move(house), 0.75F);
}

void paint_striped_awning(StackModel& house, uint32_t stripe, uint32_t cloth) {
    paint_box(house, stripe, {4, 1, 13}, {5, 6, 16});
    paint_box(house, stripe, {4, 0, 12}, {5, 3, 14});
    for (uint32_t x = 5; x <= 41; ++x) {
        const uint32_t colour = (x & 4) != 0 ? stripe : cloth;
        paint_box(house, colour, {x, 1, 13}, {x + 1, 6, 16});
        paint_box(house, colour, {x, 0, 12}, {x + 1, 3, 14});
    }
}

StackModel build_shop(const HouseColours&) {
    constexpr uint32_t STONE = 0xFF7E868A, GREEN = 0xFF807634, TRIM = 0xFFD2E8F0, WOOD = 0xFF365C88, GLASS = 0xFF76DAFF;
    StackModel house(46, 26, 46);
    paint_box(house, STONE, {0, 5, 0}, {46, 23, 3});
    paint_box(house, GREEN, {1, 6, 3}, {45, 22, 17});
    paint_box(house, 0xFFDAE8EE, {1, 6, 17}, {45, 22, 31});
    paint_striped_awning(house, 0xFF9E6C36, TRIM);
    paint_box(house, WOOD, {20, 5, 1}, {26, 7, 13});
    for (const uint32_t x : {5U, 29U}) paint_window(house, TRIM, GLASS, {x, 5, 5}, {x + 12, 7, 12});
    paint_box(house, WOOD, {6, 1, 0}, {12, 5, 5}); // crates
    paint_box(house, 0xFF5688B0, {13, 2, 0}, {17, 5, 4});
    paint_box(house, WOOD, {31, 1, 0}, {38, 5, 5});
    for (const uint32_t x : {7U, 20U, 33U}) {
        paint_window(house, GREEN, GLASS, {x, 5, 20}, {x + 6, 7, 28});
        paint_box(house, 0xFF448848, {x, 4, 19}, {x + 6, 6, 21}); // flowers under the window
        paint_box(house, 0xFF7060E0, {x + 1, 4, 20}, {x + 5, 5, 21});
        paint_box(house, GREEN, {x, 21, 20}, {x + 6, 23, 28}); // no light in the back rooms
        paint_box(house, GLASS, {x + 1, 21, 21}, {x + 5, 23, 27});
    }

    paint_box(house, WOOD, {0, 4, 31}, {46, 24, 33});
    for (uint32_t k = 0; k < 5; ++k) {
        const uint32_t tiles = k % 2 == 0 ? 0xFF3A56B8 : 0xFF4466CC;
        paint_box(house, tiles, {0, 5 + 2 * k, 33 + 2 * k}, {46, 23 - 2 * k, 35 + 2 * k});
    }
    paint_box(house, STONE, {36, 11, 36}, {41, 16, 44});
    paint_box(house, 0xFF384EA4, {37, 12, 44}, {40, 15, 46});
    return weathered(std::move(house), 0.68F);
}

StackModel build_corner_shop(const HouseColours&) {
    constexpr uint32_t WOOD = 0xFF2A4468, TRIM = 0xFFCCE4EE, WALL = 0xFF7EB2D6, GLASS = 0xFF6ED6FF;
    StackModel house(26, 26, 50);
    paint_box(house, 0xFF727476, {0, 5, 0}, {26, 23, 3});
    paint_box(house, 0xFF607652, {1, 6, 3}, {25, 22, 17});
    for (uint32_t i = 0; i < 22; ++i) { // the striped awning
        paint_box(house, i / 3 % 2 == 1 ? TRIM : 0xFF343ABA, {i + 2, 1, 13}, {i + 3, 6, 16});
    }
    paint_window(house, TRIM, GLASS, {4, 5, 5}, {14, 7, 12});
    paint_box(house, WOOD, {16, 5, 1}, {22, 7, 13});
    house.fill_cylinder(0, 4, 0xFF78B2CE, 6, 3, 2.6F, 0);
    paint_box(house, WOOD, {10, 1, 0}, {15, 4, 4});

    paint_box(house, WOOD, {0, 4, 17}, {26, 23, 19});
    paint_box(house, WALL, {1, 5, 19}, {25, 22, 34});
    paint_box(house, WOOD, {6, 3, 21}, {20, 6, 31}); // the balcony
    paint_light(house, GLASS, {8, 3, 22}, {18, 5, 30});
    paint_light(house, GLASS, {8, 21, 22}, {18, 23, 30});

    for (uint32_t i = 0; i < 8; ++i) { // the gable
        const uint32_t z = 2 * i + 34;
        paint_box(house, 0xFF5E4E40, {i + 1, 4, z}, {25 - i, 24, z + 2});
        paint_box(house, WALL, {i + 2, 5, z}, {24 - i, 7, z + 2});
    }
    paint_light(house, GLASS, {11, 4, 38}, {15, 6, 43});
    return weathered(std::move(house), 0.7F);
}

void paint_courtyard(StackModel& house, uint32_t stone, uint32_t wood) {
    paint_box(house, 0xFF448856, {2, 2, 0}, {44, 42, 2}); // the lawn
    paint_box(house, stone, {1, 1, 0}, {19, 4, 6});
    paint_box(house, stone, {27, 1, 0}, {45, 4, 6});
    paint_box(house, stone, {1, 40, 0}, {45, 43, 6});
    paint_box(house, stone, {1, 1, 0}, {4, 43, 6});
    paint_box(house, stone, {42, 1, 0}, {45, 43, 6});
    paint_box(house, 0xFF98A0A4, {1, 1, 6}, {19, 4, 7});
    paint_box(house, 0xFF98A0A4, {27, 1, 6}, {45, 4, 7});

    paint_box(house, wood, {18, 1, 0}, {20, 4, 9}); // the gate and the path behind it
    paint_box(house, wood, {26, 1, 0}, {28, 4, 9});
    paint_box(house, wood, {20, 2, 1}, {26, 3, 6});
    paint_box(house, 0xFF9AB0BA, {20, 4, 1}, {26, 19, 2});

    constexpr uint32_t LEAVES = 0xFF387240, PINK = 0xFF7A60E0;
    paint_box(house, LEAVES, {5, 5, 2}, {17, 14, 5});
    paint_box(house, PINK, {6, 6, 5}, {11, 11, 7});
    paint_box(house, 0xFFE0985C, {12, 8, 5}, {16, 13, 7});
    paint_box(house, LEAVES, {29, 5, 2}, {41, 14, 5});
    paint_box(house, 0xFF48C6EE, {30, 6, 5}, {35, 12, 7});
    paint_box(house, PINK, {36, 7, 5}, {40, 12, 7});
}

StackModel build_courtyard_house(const HouseColours&) {
    constexpr uint32_t STONE = 0xFF7E8488, WOOD = 0xFF2E4A70, GLASS = 0xFF70D6FF;
    StackModel house(46, 44, 46);
    paint_courtyard(house, STONE, WOOD);
    paint_box(house, STONE, {8, 18, 2}, {38, 38, 6});
    paint_box(house, 0xFFBCD6E2, {9, 19, 6}, {37, 37, 29});
    paint_box(house, WOOD, {21, 18, 2}, {25, 20, 14});
    for (const uint32_t x : {12U, 28U}) {
        paint_window(house, WOOD, GLASS, {x, 18, 8}, {x + 6, 20, 14});
        for (const uint32_t y : {18U, 36U}) paint_window(house, WOOD, GLASS, {x, y, 19}, {x + 6, y + 2, 26});
    }
    paint_box(house, WOOD, {7, 17, 29}, {39, 39, 31});
    for (uint32_t i = 0; i <= 8; i += 2) paint_box(house, 0xFF62564A, {8, i + 18, i + 31}, {38, 38 - i, i + 33});
    paint_box(house, STONE, {11, 25, 35}, {16, 30, 44});
    paint_box(house, 0xFF3E56B2, {12, 26, 44}, {15, 29, 46});
    return weathered(std::move(house), 0.68F);
}

using HouseBuilder = StackModel (*)(const HouseColours&);
constexpr HouseBuilder HOUSES[] = {build_town_house, build_tower_block, build_wide_house, build_domed_house,
                                   build_shop, build_corner_shop, build_courtyard_house};

} // namespace

StackModel build_house_model(uint32_t variant, uint32_t colour1, uint32_t colour2) {
    return HOUSES[variant % std::size(HOUSES)]({colour1 | colour::OPAQUE, colour2 | colour::OPAQUE});
}

} // namespace stack_cart

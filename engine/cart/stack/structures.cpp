// What is built of stone and timber, apart from houses.
#include "engine/cart/stack/brush.h"
#include "engine/cart/stack/painters.h"

namespace stack_cart {
namespace {

constexpr uint32_t IRON = 0xFF423630;
constexpr uint32_t LAMP_LIGHT = 0xFF84EAFF;

// --- The tower: a lighthouse and its keeper's room ---

void paint_keepers_room(StackModel& tower) {
    constexpr uint32_t DARK_STONE = 0xFF645E5C;
    paint_box(tower, DARK_STONE, {19, 10, 0}, {29, 22, 4});
    paint_box(tower, 0xFF7E8284, {19, 11, 4}, {28, 21, 15});
    paint_light(tower, LAMP_LIGHT, {22, 10, 7}, {26, 12, 12});
    paint_light(tower, LAMP_LIGHT, {22, 20, 7}, {26, 22, 12});
    for (uint32_t j = 0; j < 6; ++j) paint_box(tower, 0xFF5C4E44, {19, 10 + j, 15 + j}, {29, 22 - j, 17 + j});
    paint_box(tower, DARK_STONE, {25, 14, 18}, {28, 17, 24});
}

void paint_lantern(StackModel& tower, uint32_t roof) {
    const auto paint_post = [&](uint32_t x, uint32_t y, uint32_t z0, uint32_t z1) {
        paint_box(tower, IRON, {x, y, z0}, {x + 1, y + 1, z1});
    };
    tower.fill_cylinder(52, 55, IRON, 13, 15, 6.8F, 0);
    tower.fill_cylinder(54, 56, 0xFF645E5C, 13, 15, 7.4F, 0);
    constexpr Voxel RAILING[] = {{6, 15}, {20, 15}, {13, 8}, {13, 22}, {8, 10}, {18, 10}, {8, 20}, {18, 20}};
    for (const Voxel& post : RAILING) paint_post(post.x, post.y, 55, 59);

    tower.fill_cylinder(56, 66, LAMP_LIGHT, 13, 15, 4.6F, 1);
    for (const uint32_t y : {11U, 19U}) {
        for (const uint32_t x : {9U, 17U}) paint_post(x, y, 56, 66);
    }
    tower.fill_cylinder(66, 68, IRON, 13, 15, 5.4F, 0);
    tower.fill_dome(68, 6, roof, 13, 15, 5, 0);
    paint_box(tower, 0xFF5CC6EC, {12, 14, 73}, {14, 16, 76});
}

// --- Things to hide behind ---

StackModel build_barrels() {
    constexpr uint32_t WOOD = 0xFF3E6694, HOOP = 0xFF504440;
    StackModel wall(26, 26, 16);
    wall.fill_cylinder(0, 11, WOOD, 8, 9, 4.6F, 0);
    wall.fill_cylinder(2, 4, HOOP, 8, 9, 4.9F, 0);
    wall.fill_cylinder(8, 10, HOOP, 8, 9, 4.9F, 0);
    wall.fill_cylinder(0, 10, WOOD, 17.5F, 10.5F, 4.4F, 0);
    wall.fill_cylinder(3, 5, HOOP, 17.5F, 10.5F, 4.7F, 0);
    paint_box(wall, 0xFF5282AC, {5, 14, 0}, {21, 22, 9});
    paint_box(wall, 0xFF728056, {6, 13, 9}, {18, 20, 11});
    return weathered(std::move(wall), 0.68F);
}

// Under a tarpaulin.
StackModel build_boxes() {
    constexpr uint32_t WOOD = 0xFF4676A4, CLOTH = 0xFF8A7A48;
    StackModel wall(26, 26, 16);
    paint_box(wall, WOOD, {3, 4, 0}, {15, 20, 10});
    paint_box(wall, 0xFF2C4A6C, {3, 4, 0}, {15, 6, 10});
    paint_box(wall, WOOD, {13, 8, 0}, {23, 21, 8});
    paint_box(wall, CLOTH, {4, 5, 10}, {17, 19, 13});
    paint_box(wall, CLOTH, {14, 9, 8}, {22, 20, 10});
    wall.fill_cylinder(0, 4, 0xFF7CB2CE, 19, 6, 3.2F, 0);
    return weathered(std::move(wall), 0.68F);
}

StackModel build_sandbags() {
    constexpr uint32_t SAND = 0xFF88B0C4, DARK_SAND = 0xFF769EB2;
    StackModel wall(26, 26, 14);
    paint_box(wall, 0xFF888E92, {2, 6, 0}, {24, 20, 7});
    paint_box(wall, SAND, {3, 7, 7}, {12, 14, 11});
    paint_box(wall, DARK_SAND, {13, 7, 7}, {23, 14, 11});
    paint_box(wall, SAND, {5, 12, 7}, {21, 19, 10});
    paint_box(wall, DARK_SAND, {7, 8, 11}, {18, 15, 13});
    return weathered(std::move(wall), 0.72F);
}

StackModel build_cannon() {
    constexpr uint32_t WHEEL = 0xFF24344C, BRASS = 0xFF449CC4, BALLS = 0xFF443A36;
    StackModel wall(26, 26, 16);
    paint_box(wall, WHEEL, {4, 6, 0}, {7, 19, 6});
    paint_box(wall, WHEEL, {19, 6, 0}, {22, 19, 6});
    paint_box(wall, 0xFF2E4E7A, {7, 7, 2}, {19, 20, 8});
    paint_box(wall, BRASS, {10, 2, 8}, {16, 21, 13});
    paint_box(wall, BRASS, {9, 15, 8}, {17, 20, 14});
    paint_box(wall, BALLS, {3, 18, 0}, {9, 24, 3});
    paint_box(wall, BALLS, {5, 20, 3}, {7, 22, 5});
    return weathered(std::move(wall), 0.65F);
}

StackModel build_castle_wall() {
    constexpr uint32_t PALE_STONE = 0xFFB0B8BC;
    StackModel wall(34, 12, 32);
    paint_box(wall, 0xFF929A9E, {1, 2, 0}, {33, 10, 25});
    paint_box(wall, 0xFF6A6E72, {1, 2, 0}, {33, 10, 4});
    paint_box(wall, PALE_STONE, {1, 1, 24}, {33, 11, 26});
    wall.darken_grid_lines(1, 2, 4, 33, 10, 24, 6, 0, 4, 214);
    for (uint32_t x = 2; x <= 26; x += 6) {
        for (const uint32_t y : {1U, 8U}) paint_box(wall, PALE_STONE, {x, y, 26}, {x + 3, y + 3, 31});
    }
    return rounded(std::move(wall));
}

// --- What tells one flat roof from another ---

void paint_roof_top(StackModel& block, uint32_t variant, uint32_t glass) {
    constexpr uint32_t WOOD = 0xFF304E76;
    switch (variant) {
    case 0: // a skylight
        paint_box(block, WOOD, {5, 5, 25}, {12, 12, 26});
        paint_light(block, glass, {6, 6, 25}, {11, 11, 26});
        break;
    case 1: // a vent
        paint_box(block, 0xFF788088, {27, 4, 25}, {33, 10, 27});
        break;
    case 2: // a water tank
        block.fill_cylinder(25, 27, 0xFF7AB0CC, 8, 30, 3.2F, 0);
        break;
    default: // a hatch
        paint_box(block, WOOD, {25, 26, 25}, {33, 33, 26});
    }
}

} // namespace

StackModel build_tower_model(uint32_t wall, uint32_t roof) {
    StackModel tower(30, 30, 76);
    tower.fill_cone(0, 10, 0xFF7E8284, 13, 15, 10.2F, 8.6F, 0);
    tower.fill_cylinder(9, 11, 0xFF645E5C, 13, 15, 9, 0);
    paint_box(tower, 0xFF283E5E, {11, 5, 1}, {15, 7, 9});
    paint_box(tower, 0xFF645E5C, {10, 4, 9}, {16, 7, 10});
    paint_keepers_room(tower);

    constexpr uint32_t STRIPE = 0xFF323AC0;
    tower.fill_cone(10, 52, wall, 13, 15, 7.6F, 5.2F, 0);
    tower.fill_cone(17, 24, STRIPE, 13, 15, 7.2F, 6.7F, 0);
    tower.fill_cone(30, 37, STRIPE, 13, 15, 6.5F, 6, 0);
    tower.fill_cone(43, 49, STRIPE, 13, 15, 5.8F, 5.4F, 0);
    paint_box(tower, IRON, {12, 7, 21}, {14, 9, 26});
    paint_box(tower, IRON, {12, 21, 33}, {14, 23, 38});
    paint_box(tower, IRON, {6, 14, 41}, {8, 16, 46});
    paint_lantern(tower, roof);
    return weathered(std::move(tower), 0.6F);
}

StackModel build_wall_model(uint32_t variant) {
    constexpr StackModel (*COVER[])() = {build_barrels, build_boxes, build_sandbags, build_cannon};
    return variant == 4 ? build_castle_wall() : COVER[variant % std::size(COVER)]();
}

StackModel build_roof_model(uint32_t variant) {
    constexpr uint32_t FRAME = 0xFF5E5856, GLASS = 0xFF72D6FF;
    StackModel block(38, 38, 27);
    paint_box(block, 0xFF727476, {1, 1, 0}, {37, 37, 6});
    paint_box(block, 0xFFA2BCCC, {2, 2, 6}, {36, 36, 21});
    paint_box(block, FRAME, {1, 1, 21}, {37, 37, 23});
    paint_box(block, 0xFF94A6B0, {1, 1, 23}, {37, 37, 25});
    for (const uint32_t y : {1U, 34U}) {
        for (const uint32_t x : {1U, 34U}) paint_box(block, 0xFF40569E, {x, y, 25}, {x + 3, y + 3, 27});
    }
    for (const uint32_t wall : {1U, 35U}) {
        paint_window(block, FRAME, GLASS, {13, wall, 9}, {25, wall + 2, 18});
        paint_box(block, FRAME, {wall, 13, 9}, {wall + 2, 25, 18});
        paint_light(block, GLASS, {wall, 14, 10}, {wall + 2, 24, 17});
    }
    paint_roof_top(block, variant % 4, GLASS);
    return weathered(std::move(block), 0.75F);
}

StackModel build_stairs_model() {
    StackModel stairs(28, 28, 24);
    for (uint32_t z = 0; z < 24; z += 4) paint_box(stairs, 0xFF96A4AC, {4, z + 2, z}, {24, 26, z + 4});
    for (const uint32_t x : {2U, 24U}) paint_box(stairs, 0xFF747A7E, {x, 2, 0}, {x + 2, 26, 14});
    return weathered(std::move(stairs), 0.65F);
}

} // namespace stack_cart

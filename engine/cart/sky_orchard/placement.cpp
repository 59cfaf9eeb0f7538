// Where everything stands on the island.
#include "engine/cart/sky_orchard/props.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"

#include <cmath>

namespace sky_orchard {

namespace {

// Ground heights the props stand on. What is laid on the ground starts a little under these and
// ends a little over, so no gap shows: the upper paths run from 3.3 to 3.42 around PLATEAU at
// 3.36.
constexpr float MEADOW = 0.16F; // the height of the grass
constexpr float PLATEAU = 3.36F;
constexpr float HILL = 5.31F;

// --- Rock and stone ---

struct StoneBlock {
    // x0 and y0 are the corner with the lowest coordinates, not the centre. paint_rocks makes each
    // block 1.5 units square and starts it at 3.2, just below PLATEAU; top is a world height and
    // must stay above that.
    float x0, y0, top;
};
constexpr StoneBlock STONE_BLOCKS[] = {
    {-4.95F, -14.95F, 4.5F}, {-5.35F, -17.55F, 4.6F}, {2.65F, -12.75F, 4.4F},  {5.75F, -12.15F, 4.5F},
    {9.25F, -12.55F, 4.6F},  {12.05F, -14.15F, 4.7F}, {12.45F, -16.95F, 4.5F},
};

struct HangingRock {
    float x, y, top, bottom, radius, seed;
};
constexpr HangingRock HANGING_ROCKS[] = {
    {0.5F, 1.5F, -5.2F, -11.4F, 4.6F, 1},   {1, 19.2F, -2.6F, -9.8F, 3.2F, 6},
    {-13, 18.2F, -2.4F, -8.2F, 2.4F, 7},    {13.5F, 16.2F, -2.4F, -8.4F, 2.6F, 8},
    {19.2F, 6.5F, -2.2F, -7.6F, 2.2F, 9},   {-19.5F, 13.5F, -2.2F, -7.2F, 2.1F, 10},
};

struct Islet {
    float x, y, z, size, seed;
};
constexpr Islet ISLETS[] = {
    {-23, 11.5F, -2.4F, 1.05F, 11}, {23.2F, 9.5F, -2.8F, 1.15F, 12}, {11.5F, 22.8F, -5.4F, 0.95F, 13}};

void paint_rocks(RenderContext& context) {
    {
        // The braces end this scope before the hanging rocks are painted. A tag still set at that
        // point would count as the caller's, and the rocks would take it instead of their own
        // tint.
        const InkScope ink(context, kit::own_tag_or(context, 0x95412162));
        for (const auto [x, y, top] : STONE_BLOCKS) {
            context.draw_box(TAN, x, y, 3.2F, x + 1.5F, y + 1.5F, top, x + 112.75F);
        }
    }
    for (const auto [x, y, top, bottom, radius, seed] : HANGING_ROCKS) {
        paint_hanging_rock(context, x, y, top, bottom, radius, seed);
    }
    for (const auto [x, y, z, size, seed] : ISLETS) paint_islet(context, x, y, z, size, seed);
    paint_outfall_arch(context, TAN);
}

// --- Paths ---

struct Path {
    Vec2 from, to;
    float half_width;
};
constexpr Path WEST_PATHS[] = {
    {{-17.8F, -7.5F}, {-14.8F, -14.8F}, 1.32F}, {{-14.8F, -14.8F}, {-7.8F, -17.6F}, 1.32F},
    {{-7.8F, -17.6F}, {-4, -16.2F}, 1.32F},     {{-17.8F, -7.5F}, {-16.8F, 2.2F}, 1.5F},
    {{-16.8F, 2.2F}, {-14.2F, 6.8F}, 1.5F},     {{-16.4F, 3.4F}, {-11.3F, 3.4F}, 2},
};
constexpr Path EAST_PATHS[] = {
    {{6.8F, -8}, {14.5F, -9.8F}, 1.48F},        {{14.5F, -9.8F}, {17.5F, -5.5F}, 1.48F},
    {{17.5F, -5.5F}, {17.2F, -1.2F}, 1.48F},    {{17.2F, -1.2F}, {14.8F, 1.2F}, 1.48F},
    {{-1, 3.4F}, {0.5F, 2.2F}, 2},              {{0.5F, 2.2F}, {1.2F, -4.6F}, 1.68F},
};
constexpr Path MEADOW_PATHS[] = {
    {{-14.2F, 13.8F}, {-9.8F, 16.5F}, 1.56F},   {{-9.8F, 16.5F}, {0, 17.8F}, 1.56F},
    {{0, 17.8F}, {10.5F, 16.6F}, 1.56F},        {{10.5F, 16.6F}, {16.2F, 11.2F}, 1.56F},
    {{16.2F, 11.2F}, {14.8F, 6.4F}, 1.56F},     {{-9.5F, 16}, {-3, 12.6F}, 1.32F},
    {{-3, 12.6F}, {4.8F, 11.4F}, 1.32F},        {{4.8F, 11.4F}, {14.8F, 7}, 1.32F},
};

void paint_paths(RenderContext& context, std::span<const Path> paths, float bottom) {
    for (const auto& [from, to, half_width] : paths) {
        paint_path(context, from, to, bottom, bottom + 0.12F, half_width);
    }
}

void paint_plaza(RenderContext& context) {
    // Colour, ink tag and both heights are those of the plateau's paths, so the paths that end
    // inside the plaza run into it without a step.
    const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
    context.draw_box(SAND, -2.2F, -10.4F, 3.3F, 7.6F, -4.5F, 3.42F, 50);
}

void paint_bridge_abutments(RenderContext& context) {
    const InkScope ink(context, kit::own_or_tinted_tag(context, TAN, 0xA9));
    // The two blocks end the paths on either side of the lake, centred on their y of 3.4. Their
    // top at 3.48 is 0.06 above the paths and so covers the slabs that reach into them.
    context.draw_box(TAN, -11.45F, 1.25F, 2.4F, -10.35F, 5.55F, 3.48F, 85);
    context.draw_box(TAN, -1.85F, 1.25F, 2.4F, -0.8F, 5.55F, 3.48F, 86);
}

// In the order of the Stairs fields: steps, x0, x1, y_high, y_low, top, bottom. This one drops
// 3.24 over 6 units, so each of its ten steps is 0.6 deep and 0.324 high.
constexpr Stairs WEST_STAIRS = {10, -16.4F, -12, 7.6F, 13.6F, 3.4F, 0.16F};
constexpr Stairs EAST_STAIRS = {10, 12.6F, 17, 1.2F, 6.8F, 3.4F, 0.16F};
constexpr Stairs HILL_STAIRS = {7, -1.4F, 2.4F, -12.8F, -9.6F, 5.33F, 3.4F};

void paint_ways(RenderContext& context) {
    paint_paths(context, WEST_PATHS, 3.3F);
    paint_plaza(context);
    paint_paths(context, EAST_PATHS, 3.3F);
    paint_bridge_abutments(context);
    paint_paths(context, MEADOW_PATHS, 0.1F);
    paint_stairs(context, WEST_STAIRS, TAN);
    paint_stairs(context, EAST_STAIRS, TAN);
}

// --- Walls and fences ---

constexpr Vec2 RIM_WALL[] = {
    {-20.2F, 9.6F}, {-20.4F, 13.6F}, {-19.8F, 17}, {-16.2F, 18.8F}, {-11, 19.6F},   {-5.4F, 20},    {0, 20.3F},
    {5.4F, 20},     {10.8F, 19.1F},  {15.4F, 17.4F}, {18.5F, 14.2F}, {20.1F, 9.8F}, {20.5F, 5.4F}, {20.2F, 1.8F},
};
constexpr Vec2 PLATEAU_WALL[] = {{-1.1F, 5.95F}, {0.8F, 5.45F}, {2.8F, 2.55F}, {7.6F, 2.2F}, {11.6F, 1.8F}};

// segments counts the spaces between posts, so there is one post more. It must be at least 1,
// because paint_fence divides by it.
struct Fence {
    Vec2 from, to;
    int segments;
};
// Around the wheat; the gate faces the windmill.
constexpr Fence FENCES[] = {
    {{3.5F, -17.7F}, {11.6F, -17.7F}, 6}, {{11.6F, -17.7F}, {11.6F, -12.6F}, 4}, {{3.5F, -12.6F}, {11.6F, -12.6F}, 6},
    {{3.5F, -17.7F}, {3.5F, -15.9F}, 2},  {{3.5F, -14.2F}, {3.5F, -12.6F}, 2},
};

// --- The farm ---

constexpr Vec2 WINDMILL = {0.5F, -16.2F};
constexpr uint32_t WINDMILL_WALL = colour::rgb(228, 206, 172);

void paint_shed(RenderContext& context) {
    const InkScope ink(context, kit::own_or_tinted_tag(context, WINDMILL_WALL, 0xB3));
    // The body starts at 5.29, just under HILL. The second box is a flat slab that juts out 0.8
    // from the wall at y -15.3 and a little past both sides.
    context.draw_box(colour::rgb(196, 104, 62), -3.5F, -17.3F, 5.29F, -1.6F, -15.3F, 7.09F, 76);
    context.draw_box(colour::rgb(226, 98, 72), -3.7F, -15.3F, 6.69F, -1.5F, -14.5F, 6.91F, 77);
}

void paint_farm(RenderContext& context) {
    paint_windmill_platform(context, WINDMILL.x, WINDMILL.y);
    paint_stairs(context, HILL_STAIRS, TAN);
    for (const auto& [from, to, segments] : FENCES) paint_fence(context, from, to - from, segments, HILL, WOOD);
    paint_windmill(context, WINDMILL.x, WINDMILL.y, WINDMILL_WALL, colour::rgb(202, 84, 62), TAN);
    paint_shed(context);
}

struct FruitBox {
    float x, y, z, size;
    std::optional<uint32_t> fruit;
};
constexpr FruitBox FRUIT_BOXES[] = {
    {-2.5F, -14.5F, HILL, 0.44F, colour::rgb(246, 168, 38)},  {3, -14.8F, HILL, 0.4F, std::nullopt},
    {-17, -10.2F, PLATEAU, 0.45F, colour::rgb(252, 174, 34)}, {-18.2F, 5.2F, PLATEAU, 0.44F, colour::rgb(252, 174, 34)},
    {17.2F, -3.5F, PLATEAU, 0.45F, colour::rgb(244, 96, 98)}, {0.2F, 15.6F, MEADOW, 0.44F, colour::rgb(244, 96, 98)},
};

// --- The orchard ---

struct TreeKind {
    RGB canopy;
    uint32_t fruit;
    float fruit_reach, fruit_height; // for a tree of size 1
};
constexpr TreeKind ORANGE = {{108, 168, 56}, colour::rgb(252, 178, 34), 0.9F, 2.4F};
constexpr TreeKind BLOSSOM = {{244, 152, 118}, colour::rgb(242, 92, 96), 0.88F, 2.35F};

struct OrchardTree {
    // A reference, so each kind needs static storage for the table to be constexpr.
    const TreeKind& kind;
    float x, y, z, size;
    uint32_t seed;
};
constexpr OrchardTree TREES[] = {
    {ORANGE, -17.6F, -13.5F, PLATEAU, 1.24F, 11}, {ORANGE, -14.8F, -16.8F, PLATEAU, 1.15F, 12},
    {ORANGE, -10.2F, -18.2F, PLATEAU, 1.18F, 13}, {ORANGE, -5.8F, -18, PLATEAU, 1.12F, 14},
    {ORANGE, -18.8F, 1.4F, PLATEAU, 1.18F, 15},   {ORANGE, 15.4F, -15.5F, PLATEAU, 1.16F, 16},
    {BLOSSOM, 17.5F, -10.2F, PLATEAU, 1.24F, 23}, {BLOSSOM, 18.2F, -5, PLATEAU, 1.2F, 24},
    {BLOSSOM, 12.2F, 11.8F, MEADOW, 1.24F, 25},   {BLOSSOM, 2.2F, 14.5F, MEADOW, 1.16F, 26},
    {BLOSSOM, -1.8F, 14.2F, MEADOW, 1.14F, 27},
};

void paint_tree(RenderContext& context, const OrchardTree& tree) {
    // Trees that can't show in this tile are left out before any drawing. The heights from 1 below
    // the foot to 6 above it, with 64 pixels around, must enclose the largest tree; a bigger one
    // could lose its edge at a tile border.
    if (is_outside_tile(context, {tree.x, tree.y}, tree.z - 1, tree.z + 6, 64)) return;
    const auto& [canopy, fruit, reach, height] = tree.kind;
    // The leading colons pick the renderer's TreeKind; without them the struct above would be
    // found.
    context.draw_tree({::TreeKind::oak, canopy.r, canopy.g, canopy.b}, tree.seed, tree.x, tree.y, tree.z, tree.size);
    for (int k = 0; k < 6; ++k) {
        // Six fruits a sixth of a turn apart, the first at seed radians, so trees of one kind are
        // turned differently: seed 11 starts at about 270 degrees. Reach and height grow with the
        // tree, 0.9 * 1.24 = 1.12 units out for the first orange tree, while the fruit's radius
        // stays 0.16.
        const float angle = static_cast<float>(tree.seed) + static_cast<float>(k) * math::PI / 3;
        context.draw_ball(fruit, BallFinish::Gloss, tree.x + reach * tree.size * std::cos(angle),
                          tree.y + reach * tree.size * std::sin(angle), tree.z + height * tree.size, 0.16F);
    }
}

struct Bush {
    float x, y, z, seed;
};
constexpr Bush BUSHES[] = {
    {-14.5F, -4, 3.38F, 1},  {-11.6F, 0.6F, 3.38F, 2}, {11.5F, -4.5F, 3.38F, 3}, {7.5F, 14.8F, 0.18F, 4},
    {-11.5F, 16.5F, 0.18F, 5}, {17.4F, 7.8F, 0.18F, 6}, {-17.8F, 7, 3.38F, 7},    {4.5F, 17.2F, 0.18F, 8},
    {-2.9F, -13.7F, 5.31F, 9}, {12.2F, -13.2F, 5.31F, 10},
};

} // namespace

void paint_props(RenderContext& context) {
    paint_rocks(context);
    paint_ways(context);
    // Both walls start 0.02 under the ground they stand on, MEADOW here and PLATEAU below, which
    // closes the gap at their foot.
    paint_low_wall(context, RIM_WALL, TAN, 0.14F);
    paint_low_wall(context, PLATEAU_WALL, TAN, 3.34F);
    paint_farm(context);
    for (const auto& [x, y, z, size, fruit] : FRUIT_BOXES) paint_fruit_box(context, x, y, z, size, fruit);
    for (const OrchardTree& tree : TREES) paint_tree(context, tree);
    for (const auto [x, y, z, seed] : BUSHES) {
        paint_bush(context, x, y, z, 0.56F, seed, colour::rgb(96, 158, 62), colour::rgb(172, 134, 228));
    }
}

} // namespace sky_orchard

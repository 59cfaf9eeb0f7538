/*
 * Paints three open-air scenes from boxes, balls and chains, each with a ground function and a
 * function that places its props. The two share no data about where things are: a pond, path or
 * road exists as a formula in the ground function, and the props around it repeat its position as
 * plain numbers, so both must be changed together. The ground functions test their areas in order
 * and the first match wins. The aurora is different in kind: it writes pixels straight into the
 * finished frame.
 */
#include "engine/theme/pellago/scenes.h"

#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "engine/theme/pellago/ground.h"
#include "engine/theme/pellago/kit.h"
#include "engine/theme/pellago/props.h"

#include <cmath>

namespace theme_pellago {

namespace {

using colour::rgb;

constexpr uint32_t STONE = rgb(150, 148, 140);
constexpr uint32_t DARK_STONE = rgb(120, 118, 112);
constexpr uint32_t VERMILION = rgb(222, 74, 42);

} // namespace

// --- Shrine garden: a stone path under a row of gates, a pond and maples ---

namespace {

// Used by the path and the gates' shadows. The gates themselves have their y written out, with
// posts centred on -8.6 and -6.6, so a change here does not move them.
constexpr float GATES_Y = -7.6F; // the middle of the path under the gates

// The posts end at 3.6 and the upper beam starts at 3.55, so the parts overlap and no gap shows
// between them.
void draw_gate(RenderContext& context, float x) {
    constexpr uint32_t BASE = rgb(34, 30, 30);
    draw_kit_parts(context, {
        box(BASE, {x - 0.28F, -8.88F, 0}, {x + 0.28F, -8.32F, 0.55F}),
        box(VERMILION, {x - 0.22F, -8.82F, 0.55F}, {x + 0.22F, -8.38F, 3.6F}),
        box(BASE, {x - 0.28F, -6.88F, 0}, {x + 0.28F, -6.32F, 0.55F}),
        box(VERMILION, {x - 0.22F, -6.82F, 0.55F}, {x + 0.22F, -6.38F, 3.6F}),
        box(VERMILION, {x - 0.18F, -9.1F, 2.85F}, {x + 0.18F, -6.1F, 3.15F}),
        box(rgb(196, 58, 34), {x - 0.26F, -9.5F, 3.55F}, {x + 0.26F, -5.7F, 3.82F}),
        box(rgb(30, 26, 28), {x - 0.32F, -9.75F, 3.82F}, {x + 0.32F, -5.45F, 4.08F}),
    });
    context.cast_shadow_blob(2, x, GATES_Y, 3.6F, 1.2F, 0.3F);
}

void draw_stone_lantern(RenderContext& context, float x, float y) {
    // A box centred on x and y. The three blocks below stack because each one's bottom is the top
    // of the one before: 0.9, then 1.35.
    const auto block = [x, y](uint32_t colour, float half, float bottom, float top) {
        return box(colour, {x - half, y - half, bottom}, {x + half, y + half, top});
    };
    draw_kit_parts(context, {
        block(STONE, 0.3F, 0, 0.9F),
        block(rgb(248, 196, 96), 0.42F, 0.9F, 1.35F),
        block(DARK_STONE, 0.55F, 1.35F, 1.6F),
    });
}

void draw_pond(RenderContext& context) {
    // Sixteen steps of 0.39 make 6.24, just short of a full turn of 6.28, so the ring of stones
    // closes without a doubled stone.
    for (int i = 0; i < 16; ++i) {
        const float angle = 0.39F * static_cast<float>(i);
        // The rim has half axes of 3.5 and 3.1, slightly more than the 3.35 and 3 of the water in
        // shrine_garden_ground. With a radius of 0.45 the stones lie across the water's edge and
        // hide it.
        const Vec3 rim = {3.5F * std::cos(angle) - 5.5F, 3.1F * std::sin(angle) + 5, 0.15F};
        draw_kit_parts(context, {ball(DARK_STONE, rim, 0.45F)});
    }
    draw_kit_parts(context, {
        ball(rgb(246, 128, 48), {-6.2F, 4.6F, 0.02F}, 0.22F),
        ball(rgb(250, 246, 236), {-4.8F, 5.6F, 0.02F}, 0.22F),
        ball(rgb(230, 70, 40), {-5.4F, 4, 0.02F}, 0.22F),
    });
}

void draw_fox_statue(RenderContext& context, float x) {
    constexpr uint32_t FUR = rgb(236, 232, 222);
    draw_kit_parts(context, {
        box(STONE, {x - 0.3F, -5.6F, 0}, {x + 0.3F, -5, 0.5F}),
        ball(FUR, {x, -5.3F, 0.85F}, 0.32F),
        ball(FUR, {x, -5.2F, 1.25F}, 0.22F),
        ball(VERMILION, {x, -5, 1.2F}, 0.08F),
    });
}

} // namespace

GroundPaint shrine_garden_ground(float x, float y) {
    // The water is an ellipse around (-5.5, 5), the same centre that draw_pond uses.
    if (0.8F * square(x + 5.5F) + square(y - 5) < 9) return {rgb(46, 92, 110)};
    // Two paths: one along x under the gates, from y = -8.75 to -6.45, and one 1.9 wide around x =
    // 6.5 that leaves it toward +y.
    if (std::fabs(y - GATES_Y) < 1.15F || (std::fabs(x - 6.5F) < 0.95F && y > GATES_Y)) {
        // A joint comes every 1 / 1.4 = 0.71 units of x and takes a tenth of that. At x = 0 the
        // fraction is 0 and the stone is darkened; at x = 0.5 it is 0.7 and stays plain.
        const bool joint = num::fraction(1.4F * x) < 0.1F;
        return {colour::scaled(rgb(164, 156, 140), joint ? 0.75F : 1)};
    }
    return {rgb(70, 104, 58), MATERIAL_GRASS};
}

void draw_shrine_garden(RenderContext& context) {
    // Gives 21 gates, the last at x = 10.4. Its roof reaches 10.72 and so stays on the ground,
    // which ends at 11.5.
    for (float x = -10.6F; x < 10.8F; x += 1.05F) draw_gate(context, x);
    for (const float y : {-4.0F, -1.0F, 2.0F, 5.0F}) {
        // One lantern on either side of the path around x = 6.5. With half a width of 0.3 at the
        // foot they end at 5.5 and begin at 7.5, just clear of the paving.
        for (const float x : {5.2F, 7.8F}) draw_stone_lantern(context, x, y);
    }
    draw_pond(context);

    constexpr std::array<uint32_t, 3> RED_LEAVES = {rgb(214, 70, 40), rgb(236, 128, 48), rgb(168, 44, 36)};
    constexpr std::array<uint32_t, 3> GOLDEN_LEAVES = {rgb(226, 104, 44), rgb(246, 168, 60), rgb(190, 60, 40)};
    draw_leafy_tree(context, RED_LEAVES, -9.4F, 0.6F, 0.9F, 3);
    draw_leafy_tree(context, RED_LEAVES, 9.6F, 3.8F, 0.8F, 9);
    draw_leafy_tree(context, GOLDEN_LEAVES, -1, 8.6F, 0.75F, 15);

    draw_kit_parts(context, {
        // The shrine hall
        box(rgb(232, 224, 206), {-10.8F, -5.6F, 0}, {-7.2F, -2, 1.6F}),
        box(VERMILION, {-10.8F, -5.6F, 1.3F}, {-7.2F, -5.3F, 1.6F}),
        box(rgb(52, 54, 66), {-11.3F, -6.1F, 1.6F}, {-6.7F, -1.5F, 2.1F}),
        box(rgb(44, 45, 56), {-10.5F, -5.3F, 2.1F}, {-7.5F, -2.3F, 2.6F}),
    });
    // The statues flank the same path, each 2.1 from its middle at x = 6.5.
    draw_fox_statue(context, 4.4F);
    draw_fox_statue(context, 8.6F);
}

// --- Snowy shore: red halls between snowy mountains and a dark sea, under an aurora ---

namespace {

void draw_snowy_mountains(RenderContext& context) {
    constexpr uint32_t ROCK = rgb(84, 88, 102);
    constexpr uint32_t PEAK = rgb(234, 240, 246);
    constexpr uint32_t BOULDER = rgb(96, 100, 114);
    constexpr uint32_t CAP = rgb(236, 242, 248);
    // Snow is a smaller white ball set higher, so that it swallows the top of the rock. A boulder
    // at height 0.8 with radius 1.6 ends at 2.4; its cap spans 1.1 to 2.9.
    draw_kit_parts(context, {
        ball(ROCK, {-8, -8, 1.4F}, 3),
        ball(ROCK, {-6, -9, 1}, 2.2F),
        ball(ROCK, {-9, -5.8F, 0.8F}, 2),
        ball(PEAK, {-7.6F, -7.6F, 3.6F}, 2),
        ball(PEAK, {-7.4F, -7.4F, 5.2F}, 1.2F),
        ball(BOULDER, {-1, -9.5F, 0.8F}, 1.6F),
        ball(CAP, {-1.3F, -9.7F, 2}, 0.9F),
        ball(BOULDER, {2.6F, -9.6F, 0.8F}, 1.6F),
        ball(CAP, {2.3F, -9.8F, 2}, 0.9F),
        ball(BOULDER, {6, -9, 0.8F}, 1.6F),
        ball(CAP, {5.7F, -9.2F, 2}, 0.9F),
    });
}

void draw_wooden_frame(RenderContext& context) {
    constexpr uint32_t WOOD = rgb(96, 74, 54);
    // A chain with both ends above the same point stands upright. The rail below joins the tops of
    // two opposite corners at the same height of 1.8.
    const auto post = [](float x, float y) { return chain(WOOD, {x, y, 0}, 0.08F, {x, y, 1.8F}, 0.08F); };
    draw_kit_parts(context, {
        post(-8.6F, -3), post(-8.6F, -1.2F), post(-7.2F, -3), post(-7.2F, -1.2F),
        chain(WOOD, {-8.6F, -3, 1.8F}, 0.07F, {-7.2F, -1.2F, 1.8F}, 0.07F),
    });
}

} // namespace

GroundPaint snowy_shore_ground(float x, float y) {
    constexpr uint32_t WATER = rgb(30, 58, 86);
    // Cuts a bay into the corner at +x, whatever the wavy shoreline says there.
    if (x > 6 && y > -4) return {WATER};
    // Bends the shoreline by up to 1.2. At x = 0 the water starts at y = 0.5, near x = -4.5
    // already at -0.7. The strip of 0.9 before it is bare shore, and the rest is snow.
    const float toward_sea = y + 1.2F * std::sin(-0.35F * x);
    if (toward_sea > 0.5F) return {WATER};
    if (toward_sea > -0.4F) return {rgb(108, 112, 120)};
    return {patchy_colour({226, 234, 240}, {196, 210, 222}, 0.5F * x, 0.5F * y)};
}

void draw_snowy_shore(RenderContext& context) {
    draw_snowy_mountains(context);
    draw_hall(context, -6, -0.4F, -3.4F, 1.8F);
    draw_hall(context, -2.4F, 0.2F, 0.2F, 2.4F);
    draw_hall(context, 1.4F, -0.6F, 3.8F, 1.6F);
    draw_wooden_frame(context);

    const auto conifer = [&context](float x, float y, float size) {
        draw_conifer(context, rgb(34, 70, 62), rgb(236, 244, 248), x, y, size);
    };
    conifer(-10, 1, 0.9F);
    conifer(-9, -2, 0.7F);
    conifer(-3, -5, 0.8F);
    conifer(3.5F, -5.5F, 1);
    conifer(5.5F, -4.2F, 0.7F);

    // The hull starts at -0.1, below the surface, so the boat sits in the water and not on it.
    draw_kit_parts(context, {
        // A jetty and a boat
        box(rgb(120, 92, 66), {-1.4F, 2.4F, 0.15F}, {-0.8F, 6, 0.35F}),
        box(rgb(214, 206, 190), {3, 5, -0.1F}, {5.4F, 6, 0.4F}),
        box(rgb(176, 40, 38), {3.2F, 5.2F, 0.4F}, {5.2F, 5.8F, 0.45F}),
    });
}

// A curtain of light that waves along the sky, dense at its lower edge and thin above.
void draw_aurora(RenderContext& context) {
    constexpr int HEIGHT = 30;
    // These go straight into the frame, hence colour::pixel and not the 24-bit rgb of the paints.
    constexpr uint32_t GREEN = colour::pixel(110, 250, 170);
    constexpr uint32_t TEAL = colour::pixel(60, 196, 170);
    constexpr uint32_t VIOLET = colour::pixel(150, 90, 200);
    for (int column = 0; column < FRAME_WIDTH; ++column) {
        const auto c = static_cast<float>(column);
        // The lower edge of the curtain in this column. The loop below climbs from it, one row up
        // for each k.
        const float edge = 34 + 12 * std::sin(0.04F * c) + 10 * math::value_noise(0.05F * c, 3);
        const float glow = math::value_noise(0.25F * c, 7);
        for (int k = 0; k < HEIGHT; ++k) {
            const auto above = static_cast<float>(k);
            const int row = num::to_i32(edge - above);
            // The upper rows can fall above the frame, so the row is tested before it is used as
            // an index. A depth above EMPTY_BELOW means that something solid covers the pixel.
            if (row < 0 || context.frame_depth.at(column, row) > EMPTY_BELOW) continue;
            const float threshold = (math::dither(column, row) + 0.5F) * 0.9F + 0.1F;
            // Fewer pixels pass as k grows, which thins the curtain upward. Where the dither is 0
            // the threshold is 0.55: with a glow of 0.8, k = 0 gives 0.8 and is painted, k = 10
            // gives 0.53 and is not.
            if ((1 - above / float{HEIGHT}) * glow <= threshold) continue;
            context.frame_colour.at(column, row) = k < 6 ? GREEN : k < 16 ? TEAL : VIOLET;
        }
    }
}

// --- Desert road: mesas and cacti beside a road through red sand ---

namespace {

void draw_cactus(RenderContext& context, float x, float y, float size) {
    constexpr uint32_t GREEN = rgb(66, 120, 70);
    // Along y = 0 of the cactus, in its own size.
    const auto limb = [=](float x0, float z0, float x1, float z1, float radius) {
        return chain(GREEN, {x + x0 * size, y, z0 * size}, radius * size, {x + x1 * size, y, z1 * size}, radius * size);
    };
    draw_kit_parts(context, {
        limb(0, 0, 0, 2.6F, 0.28F),
        limb(0, 1.2F, 0.7F, 1.2F, 0.18F),
        limb(0.7F, 1.2F, 0.7F, 2, 0.18F),
        limb(0, 1.6F, -0.6F, 1.6F, 0.16F),
        limb(-0.6F, 1.6F, -0.6F, 2.2F, 0.16F),
    });
    cast_long_shadow(context, 1, x, y, 2 * size, 0.6F, 0.3F);
}

void draw_car(RenderContext& context) {
    const auto wheel = [](float x, float y) { return ball(rgb(30, 30, 34), {x, y, 0.2F}, 0.25F); };
    draw_kit_parts(context, {
        box(rgb(70, 150, 200), {1.7F, 4, 0.2F}, {3.2F, 6.6F, 0.9F}),
        box(rgb(180, 220, 240), {1.9F, 4.6F, 0.9F}, {3, 5.8F, 1.35F}),
        wheel(1.8F, 4.4F), wheel(3.1F, 4.4F), wheel(1.8F, 6.2F), wheel(3.1F, 6.2F),
    });
}

} // namespace

GroundPaint desert_road_ground(float x, float y) {
    constexpr uint32_t ASPHALT = rgb(70, 62, 66);
    // Measured along x from the line x = 1 + 0.15 y, so the road runs slightly aslant.
    const float from_centre_line = std::fabs(x - 0.15F * y - 1);
    // The line is tested before the asphalt it lies on. A dash and its gap take 1 / 0.8 = 1.25
    // units of y, half each, and the gap returns asphalt itself.
    if (from_centre_line < 0.12F) return {num::fraction(0.8F * y) < 0.5F ? rgb(240, 200, 90) : ASPHALT};
    if (from_centre_line < 1.3F) return {ASPHALT};
    if (math::value_noise(0.7F * x, 0.7F * y) > 0.68F) return {rgb(150, 110, 70), MATERIAL_GRASS};
    return {rgb(206, 116, 74)};
}

void draw_desert_road(RenderContext& context) {
    draw_tower_block(context, rgb(196, 92, 58), -7.5F, -7.5F, 2, 6.2F);
    draw_tower_block(context, rgb(180, 84, 53), -9, 3.5F, 1.2F, 4.2F);
    draw_tower_block(context, rgb(205, 96, 60), 7, -8, 1.5F, 5);
    draw_kit_parts(context, {box(rgb(176, 82, 52), {-4.8F, -8.4F, 1}, {-4.2F, -7.8F, 5.2F})});

    draw_cactus(context, 5, 2, 1);
    draw_cactus(context, 8.5F, 5.5F, 0.8F);
    draw_cactus(context, -5, 7.5F, 0.9F);
    draw_cactus(context, -3, -2, 0.7F);

    constexpr uint32_t BOULDER = rgb(160, 96, 70);
    // Centres at 0.3 with a radius of 0.6 leave the lowest part of the boulders buried in the
    // sand.
    draw_kit_parts(context, {
        ball(BOULDER, {3, 8, 0.3F}, 0.6F),
        ball(BOULDER, {9.5F, -1.5F, 0.3F}, 0.6F),
        ball(BOULDER, {-1.5F, 4.5F, 0.3F}, 0.6F),
        // A road sign
        chain(rgb(180, 180, 186), {3.4F, -4, 0}, 0.07F, {3.4F, -4, 2.2F}, 0.07F),
        box(rgb(40, 120, 70), {3, -4.1F, 1.7F}, {3.8F, -3.95F, 2.5F}),
    });
    draw_car(context);
}

} // namespace theme_pellago

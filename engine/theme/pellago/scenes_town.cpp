/*
 * Paints a neon street, an island in a lake and a harbour town, each with a ground function and a
 * function that places its props. Where a scene needs variety, such as lit windows or missing
 * houses, it hashes fixed positions, so the same picture comes out each time and nothing has to be
 * stored. The street has a third step, which recolours ground pixels in the finished frame and
 * therefore depends on the colours that night_street_ground chose.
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

} // namespace

// --- Night street: neon signs over wet ground ---

namespace {

// The sign of a building takes the colour with the building's index, so this needs at least as
// many entries as BUILDINGS.
constexpr std::array<uint32_t, 6> NEON = {rgb(255, 60, 150), rgb(40, 232, 240), rgb(255, 214, 70),
                                          rgb(176, 96, 255), rgb(90, 255, 150), rgb(255, 120, 46)};

// A box on the ground between two corners, with x0 < x1 and y0 < y1. The windows and the sign go
// on one face only, at x1 or at y1.
struct Building {
    float x0;
    float y0;
    float x1;
    float y1;
    float height;
    bool faces_x; // else toward +y
};
constexpr std::array<Building, 6> BUILDINGS = {{
    {-11, -11, -6.5F, -7.5F, 7.5F, false},
    {-6, -11, -1.5F, -8, 5.5F, false},
    {-1, -11, 3.5F, -8.5F, 8.5F, false},
    {4, -11, 11, -8, 6, false},
    {-11, -6.5F, -8, 0, 6.5F, true},
    {-11, 0.5F, -8.5F, 7, 5, true},
}};

// The place of a window in its row: 0 at the low end of the face, 1 at the high end.
void draw_window(RenderContext& context, const Building& house, float place, float z) {
    constexpr uint32_t LIT = rgb(255, 206, 140);
    // Leaves 0.3 free at the low end and 0.15 at the high end of the face. For the first building,
    // x from -11 to -6.5, place 0 starts at -10.7 and place 1 at -7, where the window ends at
    // -6.65. The face must be wider than 0.8, or the order turns round. The panes stand 0.03 in
    // front of the wall, so that the wall does not hide them.
    if (house.faces_x) {
        const float y = house.y0 + 0.3F + (house.y1 - house.y0 - 0.8F) * place;
        draw_kit_box(context, LIT, house.x1, y, z, house.x1 + 0.03F, y + 0.35F, z + 0.4F);
    } else {
        const float x = house.x0 + 0.3F + (house.x1 - house.x0 - 0.8F) * place;
        draw_kit_box(context, LIT, x, house.y1, z, x + 0.35F, house.y1 + 0.03F, z + 0.4F);
    }
}

void draw_building(RenderContext& context, size_t index) {
    const Building& house = BUILDINGS[index];
    draw_kit_box(context, index % 2 == 0 ? rgb(52, 46, 70) : rgb(64, 58, 82), house.x0, house.y0, 0, house.x1,
                 house.y1, house.height);
    // A window is 0.4 high, so stopping 0.6 below the roof keeps at least 0.2 of wall above it. A
    // height of 5 gives rows at 1.4, 2.3, 3.2 and 4.1.
    for (float z = 1.4F; z < house.height - 0.6F; z += 0.9F) {
        // Six places in a row, from 0 to 0.9.
        for (float place = 0; place < 1; place += 0.18F) {
            // The index is part of the hash, so that buildings do not all show the same pattern of
            // lit windows.
            const bool lit = math::hash2(13 * place + static_cast<float>(index), 7 * z) > 0.45F;
            if (lit) draw_window(context, house, place, z);
        }
    }
    // The sign starts at 1.6, so a building must be higher than 2.4 to have one. The lowest, at 5,
    // gets a sign up to 4.2.
    const float top = house.height - 0.8F; // of the neon sign
    // The sign is a thin slab that sticks out 1 unit from the face, at its high end in y or its
    // low end in x.
    if (house.faces_x) {
        draw_kit_box(context, NEON[index], house.x1, house.y1 - 1.2F, 1.6F, house.x1 + 1, house.y1 - 0.85F, top);
    } else {
        draw_kit_box(context, NEON[index], house.x0 + 0.8F, house.y1, 1.6F, house.x0 + 1.15F, house.y1 + 1, top);
    }
}

void draw_shop(RenderContext& context, uint32_t awning, float x) {
    // Starts at y = -8, which is the front of the buildings behind the shops at x = -5 and 5.5.
    draw_kit_parts(context, {
        box(awning, {x, -8, 2.2F}, {x + 2.6F, -6.8F, 2.45F}),
        box(rgb(255, 230, 190), {x + 0.3F, -8, 0}, {x + 2.3F, -7.9F, 2}),
    });
}

void draw_vending_machine(RenderContext& context, uint32_t colour, float y) {
    // The back at x = -8 touches the front of the first building that faces x. A machine is 0.85
    // wide, so two that are 1 apart leave a gap of 0.15.
    draw_kit_parts(context, {
        box(colour, {-8, y, 0}, {-7.3F, y + 0.85F, 1.9F}),
        box(rgb(240, 250, 255), {-7.3F, y + 0.1F, 0.9F}, {-7.25F, y + 0.75F, 1.7F}),
    });
}

void draw_paper_lantern(RenderContext& context, float x) {
    // The cord ends at 2.8, inside the ball, whose top is at 2.88.
    draw_kit_parts(context, {
        chain(rgb(30, 30, 30), {x, -6.6F, 3.2F}, 0.03F, {x, -6.6F, 2.8F}, 0.03F),
        ball(rgb(255, 90, 70), {x, -6.6F, 2.5F}, 0.38F, BallFinish::Gloss),
    });
}

} // namespace

GroundPaint night_street_ground(float x, float y) {
    // Tested first, so puddles also lie across the road. Their strong blue matters to
    // draw_neon_reflections.
    if (math::value_noise(0.35F * x + 3, 0.35F * y) > 0.62F) return {rgb(60, 52, 96)}; // a puddle
    // The road is a diagonal band along x = y.
    if (std::fabs(x - y) < 3) return {rgb(58, 56, 70)};
    return {rgb(72, 70, 84)};
}

void draw_night_street(RenderContext& context) {
    for (size_t i = 0; i < BUILDINGS.size(); ++i) draw_building(context, i);
    draw_shop(context, NEON[2], -5);
    draw_shop(context, NEON[3], 0);
    draw_shop(context, NEON[4], 5.5F);
    draw_vending_machine(context, rgb(230, 60, 60), -7.4F);
    draw_vending_machine(context, rgb(60, 140, 230), -6.4F);
    for (const float x : {-3.0F, 2.0F, 7.5F}) draw_paper_lantern(context, x);

    constexpr uint32_t TYRE = rgb(30, 30, 34);
    draw_kit_parts(context, {
        // A scooter
        box(rgb(240, 200, 60), {3, 2, 0.3F}, {4.6F, 2.6F, 0.8F}),
        ball(TYRE, {3, 2.3F, 0.3F}, 0.3F),
        ball(TYRE, {4.6F, 2.3F, 0.3F}, 0.3F),
        chain(rgb(200, 200, 210), {4.4F, 2.3F, 0.8F}, 0.06F, {4.7F, 2.3F, 1.5F}, 0.06F),
    });
}

// Sprinkles the light of the signs over the brighter part of the open ground.
void draw_neon_reflections(RenderContext& context) {
    // Needs the ground and the props in the frame already, since it picks its pixels by depth and
    // colour.
    for (size_t pixel = 0; pixel < FRAME_PIXELS; ++pixel) {
        // Equal depths mean that the ground itself is what shows at this pixel, with no prop in
        // front of it.
        const bool open_ground = context.receiver_mask[pixel] == 1 &&
                                 same_depth(context.frame_depth[pixel], context.ground_depth[pixel]);
        uint32_t& ground = context.frame_colour[pixel];
        // Before any shading, a puddle (60, 52, 96) and the ground beside the road (72, 70, 84)
        // pass, while the road (58, 56, 70) fails on blue. A new ground colour can thus gain or
        // lose its reflections.
        if (!open_ground || colour::red(ground) < 49 || colour::blue(ground) <= 80) continue;
        // The hash depends on the pixel alone, so the sprinkle does not flicker between frames.
        // The colour changes every 37 pixels: 0 to 36 take the first, 37 to 73 the second, and 222
        // the first again. NEON has only 24 bits, so the opaque bits are added.
        if (math::hash2(static_cast<float>(pixel), 1) > 0.7F) ground = NEON[pixel / 37 % NEON.size()] | colour::OPAQUE;
    }
}

// --- Lake island: a white chapel in a mountain lake ---

namespace {

void draw_chapel(RenderContext& context) {
    constexpr uint32_t ROOF = rgb(196, 70, 48);
    // The spire is a chain that narrows from 0.5 to 0.06 and stands on the middle of the tower, at
    // (2.6, -1.8). All of the chapel fits on the island's circle in lake_island_ground.
    draw_kit_parts(context, {
        box(rgb(244, 240, 230), {-0.4F, -2.6F, 0}, {2.2F, -1, 1.5F}),
        box(ROOF, {-0.6F, -2.8F, 1.5F}, {2.4F, -0.8F, 1.8F}),
        box(rgb(176, 60, 44), {-0.2F, -2.5F, 1.8F}, {2, -1.1F, 2.1F}),
        box(rgb(246, 242, 234), {2.2F, -2.2F, 0}, {3, -1.4F, 3.4F}),
        box(rgb(60, 50, 50), {2.3F, -2.1F, 2.6F}, {2.9F, -2.05F, 3}), // the clock
        chain(ROOF, {2.6F, -1.8F, 3.4F}, 0.5F, {2.6F, -1.8F, 5}, 0.06F, BallFinish::Grain),
    });
}

void draw_alps(RenderContext& context) {
    constexpr uint32_t ROCK = rgb(110, 126, 150);
    constexpr uint32_t SNOW = rgb(244, 248, 252);
    // Only the two highest rocks carry snow, as a smaller ball near the top.
    draw_kit_parts(context, {
        ball(ROCK, {-8.5F, -9, 1.5F}, 3.2F),
        ball(ROCK, {-4.5F, -10, 1.2F}, 2.6F),
        ball(ROCK, {0.5F, -10.2F, 1}, 2.2F),
        ball(ROCK, {-9.8F, -4.5F, 1}, 2.4F),
        ball(SNOW, {-8.2F, -8.6F, 4.4F}, 1.9F),
        ball(SNOW, {-4.3F, -9.8F, 3.4F}, 1.4F),
    });
}

} // namespace

GroundPaint lake_island_ground(float x, float y) {
    const float from_lake = square(0.8F * x) + square(0.9F * y + 1);
    const float from_island = square(x - 1) + square(y + 1.5F);
    // The island is a circle of radius 2.55 around (1, -1.5). It lies inside the lake's ellipse,
    // so it must be tested first or it would be painted as water.
    if (from_island < 6.5F) return {rgb(88, 140, 70), MATERIAL_GRASS};
    // Beyond x = -9 the lake is cut off, and what would be water falls through to the shore colour
    // below.
    if (from_lake < 60 && x > -9) return {patchy_colour({64, 168, 184}, {46, 130, 160}, 0.4F * x, 0.4F * y)};
    if (from_lake < 72) return {rgb(206, 196, 160)};
    return {rgb(96, 150, 72), MATERIAL_GRASS};
}

void draw_lake_island(RenderContext& context) {
    draw_chapel(context);
    draw_alps(context);

    const auto conifer = [&context](float x, float y, float size) {
        draw_conifer(context, rgb(44, 96, 70), std::nullopt, x, y, size);
    };
    conifer(-10, 2, 1);
    conifer(-9.6F, 5.6F, 0.8F);
    conifer(-6, 9.6F, 0.9F);
    conifer(9.6F, -7, 1);
    conifer(10, -3.4F, 0.8F);
    conifer(7, -9.4F, 0.7F);

    constexpr uint32_t PALE_WOOD = rgb(236, 226, 206);
    // The jetty begins over the water at x = 6.4 and ends on land at 9.6.
    draw_kit_parts(context, {
        // A jetty, a rowing boat and the boathouse
        box(rgb(140, 104, 70), {6.4F, 5, 0.1F}, {9.6F, 5.8F, 0.35F}),
        box(PALE_WOOD, {5, 6.4F, -0.1F}, {7, 7.1F, 0.3F}),
        box(PALE_WOOD, {8, 7, 0}, {10.6F, 9.6F, 1.8F}),
        box(rgb(150, 80, 54), {7.8F, 6.8F, 1.8F}, {10.8F, 9.8F, 2.2F}),
        box(rgb(120, 170, 210), {8.4F, 9.6F, 0.6F}, {9, 9.64F, 1.2F}),
    });
}

// --- Harbour hill: terraces of pastel houses above the sea ---

namespace {

constexpr uint32_t WINDOW = rgb(255, 206, 120);
constexpr uint32_t COPPER = rgb(60, 140, 110);

// `column` and `terrace` choose what is left to chance.
void draw_house(RenderContext& context, uint32_t walls, float x, float y, float column, float terrace) {
    // Walls start at z = 0 on flat ground, so the terraces come from the height of the houses
    // alone: terrace 0 starts from 1.2, terrace 4 from 4.2, before the share of chance.
    const float top = 0.75F * terrace + 1.2F + 0.8F * math::hash2(3 * column, terrace);
    draw_kit_parts(context, {
        box(walls, {x - 0.8F, y - 0.8F, 0}, {x + 0.8F, y + 0.8F, top}),
        box(colour::scaled(walls, 0.9F), {x - 0.85F, y - 0.85F, top}, {x + 0.85F, y + 0.85F, top + 0.18F}),
    });
    // The added 0.5 and 0.7 make separate draws of chance, so a window depends neither on the
    // other window nor on the draw that placed the house.
    if (math::hash2(column, terrace + 0.5F) > 0.35F) {
        draw_kit_box(context, WINDOW, x - 0.3F, y + 0.8F, top - 0.9F, x + 0.1F, y + 0.83F, top - 0.45F);
    }
    if (math::hash2(column, terrace + 0.7F) > 0.55F) {
        draw_kit_box(context, WINDOW, x + 0.8F, y - 0.2F, top - 0.9F, x + 0.83F, y + 0.2F, top - 0.45F);
    }
}

void draw_houses(RenderContext& context) {
    constexpr std::array<uint32_t, 5> WALLS = {rgb(240, 214, 168), rgb(236, 180, 140), rgb(246, 236, 214),
                                               rgb(226, 160, 150), rgb(236, 222, 176)};
    constexpr float LOW = -11.5F;
    constexpr float HIGH = 9.5F;
    size_t houses = 0;
    for (int step = 0; step < 7; ++step) {
        const auto terrace = static_cast<float>(step);
        // A higher step lies further from the sea, which puts the taller houses behind the lower
        // ones.
        const float base = 3.5F - 1.9F * terrace;
        for (float column = -8; column < 8; column += 1.75F) {
            // Along a terrace x + y stays at 2 * base - 8, so the rows run parallel to the shore
            // in harbour_hill_ground. For step 0 and column -1 this gives (-1, 0); for column 0.75
            // it gives (-0.125, -0.875).
            const float x = base + 0.5F * column - 4;
            const float y = base - 0.5F * column - 4;
            const bool on_hill = x > LOW && x < HIGH && y > LOW && y < HIGH;
            if (!on_hill || math::hash2(column, terrace) <= 0.2F) continue;
            // Counts only houses that are drawn, so a skipped place does not use up a wall colour.
            draw_house(context, WALLS[houses++ % WALLS.size()], x, y, column, terrace);
        }
    }
}

void draw_sailing_boat(RenderContext& context, uint32_t hull, float x, float y) {
    // The mast stands in the middle of a hull of 1.6 by 0.6, with its foot on the deck at 0.3.
    const float mast_x = x + 0.8F;
    const float mast_y = y + 0.3F;
    draw_kit_parts(context, {
        box(hull, {x, y, -0.1F}, {x + 1.6F, y + 0.6F, 0.3F}),
        chain(rgb(220, 216, 206), {mast_x, mast_y, 0.3F}, 0.04F, {mast_x, mast_y, 1.8F}, 0.04F),
    });
}

} // namespace

GroundPaint harbour_hill_ground(float x, float y) {
    // The shore is a straight diagonal: sand from 4.4 to 6, water beyond. The boats at (6.5, 4.5),
    // (9, 1.5) and (3.5, 8.5) have sums of 11, 10.5 and 12, well inside the water.
    const float toward_sea = x + y;
    if (toward_sea > 6) return {patchy_colour({30, 52, 112}, {44, 70, 140}, 0.4F * x, 0.4F * y)};
    if (toward_sea > 4.4F) return {rgb(196, 170, 140)};
    return {rgb(76, 100, 70), MATERIAL_GRASS};
}

void draw_harbour_hill(RenderContext& context) {
    draw_houses(context);
    draw_kit_parts(context, {
        // The church
        box(rgb(236, 220, 190), {-3.4F, -3.4F, 0}, {-1.2F, -1.2F, 3}),
        ball(COPPER, {-2.3F, -2.3F, 3.3F}, 1.2F, BallFinish::Gloss),
        ball(rgb(236, 196, 70), {-2.3F, -2.3F, 4.6F}, 0.25F),
        // The bell tower
        box(rgb(230, 214, 186), {0.4F, -5.2F, 0}, {1.4F, -4.2F, 5.4F}),
        box(WINDOW, {0.4F, -4.25F, 4.2F}, {1.4F, -4.2F, 4.8F}),
        chain(COPPER, {0.9F, -4.7F, 5.4F}, 0.65F, {0.9F, -4.7F, 6.4F}, 0.06F, BallFinish::Grain),
    });

    const auto lemon_tree = [&context](float x, float y) {
        // x doubles as the last argument, so the three trees get different values there.
        draw_leafy_tree(context, {rgb(70, 120, 60), rgb(96, 146, 70), rgb(240, 214, 70)}, x, y, 0.55F, x);
    };
    lemon_tree(5.6F, -6);
    lemon_tree(-7, 3.6F);
    lemon_tree(2.6F, 1);

    constexpr uint32_t WHITE = rgb(236, 232, 220);
    draw_sailing_boat(context, WHITE, 6.5F, 4.5F);
    draw_sailing_boat(context, rgb(60, 120, 200), 9, 1.5F);
    draw_sailing_boat(context, WHITE, 3.5F, 8.5F);
}

} // namespace theme_pellago

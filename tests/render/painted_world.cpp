/*
 * Paints a made-up world of striped ground, towers, leaves and grass straight into the layers of a
 * RenderContext, and compares two such contexts layer by layer. for_each_pixel turns frame
 * coordinates into u and v, counted from the middle of the world, and the painters derive colours,
 * depths and masks from these. Two windows on the world therefore agree on a spot that both show.
 * paint makes two passes, ground before towers, because ground_depth is copied between them.
 */
#include "tests/render/painted_world.h"

#include "engine/base/text.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"

namespace {

constexpr int TOWER_SPACING = 60;
// Towers fill the first 20 columns and the first 44 rows of cells that are 60 pixels wide and
// high.
constexpr int TOWER_WIDTH = 20;
constexpr int TOWER_HEIGHT = 44;
constexpr int EDGE = 390; // the world ends this far from its middle

// Distance to the next multiple of `spacing` below.
int within(int value, int spacing) { return ((value % spacing) + spacing) % spacing; }

struct Pixel {
    int x, y; // in the frame
    int u, v; // from the middle of the world
    size_t index;
};

template <class Visit>
void for_each_pixel(const RenderContext& context, Visit visit) {
    // The cast drops a fraction of the centre, so u and v are whole numbers and a window moved by
    // whole pixels meets the same values.
    const int centre_x = static_cast<int>(context.centre_x);
    const int centre_y = static_cast<int>(context.centre_y);
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            visit(Pixel{x, y, x - centre_x, y - centre_y, static_cast<size_t>(y * FRAME_WIDTH + x)});
        }
    }
}

// Row v shows the ground at y = v / 4, and an elev_cos of 0.5 makes that a depth of v / 8: row 40
// lies at y = 10 and depth 5. Larger depths are nearer.
float ground_depth(int v) { return static_cast<float>(v) / 8; }

void paint_ground(RenderContext& context, const Pixel& pixel) {
    if (std::abs(pixel.u) > EDGE) return;
    // Slanting stripes, 50 of 80 columns grass. The remainder from within is never negative (-1
    // gives 79), so the stripes run on evenly through the middle of the world.
    const bool grass = within(pixel.u + pixel.v, 80) < 50;
    // At most 63 + 63 = 126, so green stays below 174 and red below 202, well within a byte.
    const auto shade = static_cast<uint32_t>(within(pixel.u, 64) + within(pixel.v, 64));
    context.frame_colour[pixel.index] = 
        grass ? colour::pixel(60, 110 + shade / 2, 50) : colour::pixel(170 + shade / 4, 150, 110);
    context.frame_depth[pixel.index] = ground_depth(pixel.v);
    context.receiver_mask[pixel.index] = 1;
    context.material_ids[pixel.index] = grass ? MATERIAL_GRASS : 1;
    context.shadow_mask[pixel.index] = within(pixel.u - pixel.v, TOWER_SPACING) < 15 ? 1 : 0;
}

void plant_grass(RenderContext& context, const Pixel& pixel) {
    // Reads the material that paint_ground has just written for this pixel, so it has to come
    // second. The sum picks one column in eleven of a row.
    if (context.material_ids[pixel.index] != MATERIAL_GRASS || within(pixel.u * 7 + pixel.v * 3, 11) != 0) return;
    context.glints.push_back({pixel.x, pixel.y, static_cast<int32_t>(pixel.index), 1 + within(pixel.u, 3), 0,
                              static_cast<float>(pixel.u) * 0.3F, pixel.v % 9 == 0 ? 0xFFE2F6FA : 0});
}

void paint_tower(RenderContext& context, const Pixel& pixel) {
    if (std::abs(pixel.u) > EDGE || within(pixel.u, TOWER_SPACING) >= TOWER_WIDTH) return;
    if (within(pixel.v, TOWER_SPACING) >= TOWER_HEIGHT) return;
    // The row just under the tower, which gives the whole front one depth. For v = 70 it is 70 -
    // 10 + 44 = 104, so the depth is 13 + 1 = 14, in front of the ground the tower hides.
    const int foot = pixel.v - within(pixel.v, TOWER_SPACING) + TOWER_HEIGHT;
    const bool marked = within(pixel.u, 4 * TOWER_SPACING) < TOWER_SPACING;
    context.frame_colour[pixel.index] = colour::pixel(190, marked ? 90 : 160, 140);
    context.frame_depth[pixel.index] = ground_depth(foot) + 1;
    context.frame_tags[pixel.index] = marked ? 0xFF2040A0 : INK_FROM_PIXEL;
}

// A cluster of leaves stands on each tower: one at each world point (8u, 4v).
void grow_leaves(RenderContext& context, const Pixel& pixel) {
    // True for one pixel per tower, in its top row and 8 columns from its left side, so that a
    // tower gets one sprite.
    if (std::abs(pixel.u) > EDGE || within(pixel.u, TOWER_SPACING) != 8 || within(pixel.v, TOWER_SPACING) != 0) return;
    AnimatedSprite& leaves = context.sprites.emplace_back();
    leaves.x = static_cast<float>(pixel.u) / 8;
    leaves.y = static_cast<float>(pixel.v) / 4;
    leaves.seed = pixel.u / 4 + pixel.v;
    leaves.shadow_radius = 0.5F;
    for (int y = -6; y <= 6; ++y) {
        for (int x = -6; x <= 6; ++x) {
            // Cuts the square to a disc: (6, 2) gives 40 and stays, (6, 3) gives 45 and goes.
            if (x * x + y * y > 40 || !inside_frame(pixel.x + x, pixel.y + y)) continue;
            // One unit nearer than the tower's front, give or take a tenth, with lower leaves in
            // front of higher ones.
            leaves.fragments.push_back({ground_depth(pixel.v + TOWER_HEIGHT) + 2 + static_cast<float>(y) / 64,
                                        colour::pixel(40, static_cast<uint32_t>(120 + 8 * x), 40),
                                        static_cast<int16_t>(pixel.x + x), static_cast<int16_t>(pixel.y + y)});
        }
    }
}

} // namespace

RenderContext painted_world::camera() {
    RenderContext context(0, 0.5F, 0.25F);
    context.yaw_cos = 1;
    context.yaw_sin = 0;
    context.elev_cos = 0.5F;
    context.zoom = 8;
    context.clear_colour = 0xFFE8D8C0;
    return context;
}

void painted_world::paint(RenderContext& context) {
    for_each_pixel(context, [&](const Pixel& pixel) {
        paint_ground(context, pixel);
        plant_grass(context, pixel);
    });
    // Has to happen before the towers are painted, so that it holds the bare ground behind them
    // too.
    context.ground_depth = context.frame_depth;
    for_each_pixel(context, [&](const Pixel& pixel) {
        paint_tower(context, pixel);
        grow_leaves(context, pixel);
    });
    // apply_ground_shadows empties shadow_mask, so the copy has to be taken first.
    context.baked_shadow_mask = context.shadow_mask;
    context.apply_ground_shadows();
    context.keep_baked_world();
}

RenderContext painted_world::painted_directly(int width, int height, std::array<int, 2> window) {
    RenderContext context = camera();
    context.clear();
    // Moves the middle of the world into the window's coordinates: in a world 600 wide, a window
    // at 100 has it at column 300 - 100 = 200.
    context.centre_x = static_cast<float>(width / 2 - window[0]);
    context.centre_y = static_cast<float>(height / 2 - window[1]);
    paint(context);
    return context;
}

namespace {

template <class T>
std::string layer_difference(const char* name, const Layer<T>& a, const Layer<T>& b, int margin) {
    for (int y = margin; y < FRAME_HEIGHT - margin; ++y) {
        for (int x = margin; x < FRAME_WIDTH - margin; ++x) {
            // Stops at the first pixel that differs, row by row, so a layer adds one entry at
            // most. Depths have to match exactly as well.
            if (a.at(x, y) != b.at(x, y)) return text::format("{} at ({}, {}); ", name, x, y);
        }
    }
    return "";
}

} // namespace

std::string painted_world::difference(const RenderContext& a, const RenderContext& b, int margin) {
    return layer_difference("frame_colour", a.frame_colour, b.frame_colour, margin) +
           layer_difference("frame_depth", a.frame_depth, b.frame_depth, margin) +
           layer_difference("static_depth", a.static_depth, b.static_depth, margin) +
           layer_difference("receiver_mask", a.receiver_mask, b.receiver_mask, margin) +
           layer_difference("ground_depth", a.ground_depth, b.ground_depth, margin) +
           layer_difference("baked_shadow_mask", a.baked_shadow_mask, b.baked_shadow_mask, margin) +
           layer_difference("material_ids", a.material_ids, b.material_ids, margin);
}

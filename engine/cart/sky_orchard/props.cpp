/*
 * Builds props from boxes, balls and chains of balls, placed and sized by the caller's numbers. A
 * simple painter opens an ink scope, which keeps the caller's tag or sets its own, and draws while
 * that scope lasts. Larger props are put together from smaller ones: an islet is a hanging rock, a
 * cap and a bush, and a stairway paints its steps and then its side walls. Irregular shapes come
 * from hashes of the seed, so the same arguments give the same prop again.
 */
#include "engine/cart/sky_orchard/props.h"

#include "engine/base/number.h"
#include "engine/render/ball_chain.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"

#include <algorithm>
#include <cmath>

namespace sky_orchard {

namespace {

// The top byte is left free for the tag: fences put 0x9F there and fruit boxes 0xA6, so the two
// keep different tags with one ink.
constexpr uint32_t WOOD_INK = 0x1F2851; // under fences and fruit boxes alike

// A box around a point of the ground.
void draw_block(RenderContext& context, uint32_t colour, Vec2 centre, Vec2 half, float z0, float z1, float seed) {
    context.draw_box(colour, centre.x - half.x, centre.y - half.y, z0, centre.x + half.x, centre.y + half.y, z1, seed);
}

// How many pieces of at most this length cover a way.
int pieces(float way, float piece) { return num::to_i32(std::ceil(std::max(way, 0.01F) / piece)); }

// A point on a circle around the origin.
Vec2 around(float angle, float distance) { return {distance * std::cos(angle), distance * std::sin(angle)}; }

} // namespace

// --- Rock and stone ---

void paint_hanging_rock(RenderContext& context, float x, float y, float top, float bottom, float radius, float seed) {
    // Must stay even, as two slabs in a row share one entry of COLOURS.
    constexpr int SLABS = 6;
    constexpr uint32_t COLOURS[SLABS / 2] = {colour::rgb(158, 78, 104), colour::rgb(118, 56, 88),
                                             colour::rgb(88, 42, 72)};
    const InkScope ink(context, kit::own_or_tinted_tag(context, COLOURS[1], 0x86));
    for (int i = 0; i < SLABS; ++i) {
        const auto slab = static_cast<float>(i);
        const float half = radius * std::max(1 - 0.84F * slab / SLABS, 0.24F);
        const Vec2 shift = {math::hash2(seed + slab, 1.9F) - 0.5F, math::hash2(seed + slab, 5.3F) - 0.5F};
        // Each slab rises 0.12 into the one above, which hides the seam; the first therefore ends
        // 0.12 above top. Between -5.2 and -11.4 a slab takes 1.033, so the first spans -6.233 to
        // -5.08 and the second ends at -6.113.
        draw_block(context, COLOURS[i / 2], Vec2{x, y} + shift * (radius * 0.25F), {half, half},
                   top - (slab + 1) / SLABS * (top - bottom), top - slab / SLABS * (top - bottom) + 0.12F,
                   10 * seed + slab);
    }
}

void paint_islet(RenderContext& context, float x, float y, float z, float size, float seed) {
    paint_hanging_rock(context, x, y, z, z - 2.4F * size, size, seed);
    {
        const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
        const float half = 1.05F * size;
        draw_block(context, colour::rgb(176, 208, 76), {x, y}, {half, half}, z - 0.08F, z + 0.18F, seed + 50);
    }
    paint_bush(context, x, y, z + 0.22F, 0.45F * size, seed, colour::rgb(92, 156, 60), colour::rgb(182, 146, 234));
}

void paint_outfall_arch(RenderContext& context, uint32_t stone) {
    const InkScope ink(context, kit::own_or_tinted_tag(context, colour::rgb(110, 52, 84), 0xAE));
    context.draw_box(colour::rgb(28, 18, 38), -8.4F, 16.5F, -2.7F, -5.2F, 20.1F, -0.25F, 70);
    for (int k = 0; k <= 8; ++k) {
        // Nine stones on a half ellipse around x -6.8: k = 0 stands at x -4.95, k = 4 is the
        // highest at z -0.2, and k = 8 stands at x -8.65.
        const float angle = static_cast<float>(k) * math::PI / 8;
        const float x = -6.8F + 1.85F * std::cos(angle);
        const float z = -2.25F + 2.05F * std::sin(angle);
        context.draw_box(stone, x - 0.42F, 19.65F, z - 0.36F, x + 0.42F, 20.45F, z + 0.36F,
                         72 + static_cast<float>(k));
    }
}

// --- Ways and their borders ---

bool is_outside_tile(const RenderContext& context, Vec2 place, float lowest, float highest, float margin) {
    const Projected top = context.project(place.x, place.y, highest);
    const Projected foot = context.project(place.x, place.y, lowest);
    // Pixel y grows downward, so the thing is out when its foot is above the frame or its top
    // below it. Sideways the top alone is tested, so the margin has to cover whatever spreads from
    // there.
    return top.x < -margin || top.x > FRAME_WIDTH + margin || foot.y < -margin || top.y > FRAME_HEIGHT + margin;
}

void paint_path(RenderContext& context, Vec2 from, Vec2 to, float bottom, float top, float half_width) {
    const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
    // pieces gives at least 1, so the division below holds even when both ends coincide. A way of
    // 7.9 units gets 16 spaces and 17 slabs, which overlap.
    const int last = pieces(length(to - from), 0.5F);
    for (int i = 0; i <= last; ++i) {
        const auto slab = static_cast<float>(i);
        draw_block(context, SAND, mix(from, to, slab / static_cast<float>(last)), {half_width, half_width}, bottom, top,
                   15 + 0.25F * slab);
    }
}

namespace {

// The walls beside a stairway go down in fewer, longer steps.
void paint_parapets(RenderContext& context, const Stairs& s) {
    const InkScope ink(context, kit::own_tag_or(context, 0xAE4C4C69));
    const int count = s.steps > 9 ? s.steps / 2 : 4;
    for (int j = 0; j < count; ++j) {
        const float step = static_cast<float>(j);
        // Sections reach past their ends by 0.08 and 0.14, so neighbours overlap; this counts on
        // y_high being the smaller y. Each top is taken at the section's higher end, which keeps
        // the wall above the steps beside it.
        const float y0 = mix(s.y_high, s.y_low, step / static_cast<float>(count)) - 0.08F;
        const float y1 = mix(s.y_high, s.y_low, (step + 1) / static_cast<float>(count)) + 0.14F;
        const float top = mix(s.top, s.bottom, step / static_cast<float>(count)) + 0.56F;
        context.draw_box(LIGHT_TAN, s.x0 - 0.44F, y0, s.bottom, s.x0 + 0.04F, y1, top, 55 + step);
        context.draw_box(LIGHT_TAN, s.x1 - 0.04F, y0, s.bottom, s.x1 + 0.44F, y1, top, 65 + step);
    }
    const float y0 = s.y_low - 0.34F;
    const float y1 = s.y_low + 0.34F;
    const float top = s.bottom + 0.92F;
    context.draw_box(LIGHT_TAN, s.x0 - 0.52F, y0, s.bottom, s.x0 + 0.12F, y1, top, 75);
    context.draw_box(LIGHT_TAN, s.x1 - 0.12F, y0, s.bottom, s.x1 + 0.52F, y1, top, 76);
}

} // namespace

void paint_stairs(RenderContext& context, const Stairs& stairs, uint32_t colour) {
    const auto count = static_cast<float>(stairs.steps);
    {
        const InkScope ink(context, kit::own_or_tinted_tag(context, TAN, 0xA9));
        for (int i = 0; i < stairs.steps; ++i) {
            const auto step = static_cast<float>(i);
            // Each step is a solid block down to the foot, as high as the slope at its upper edge:
            // the west stairs go from 3.4 to 0.484. The extra 0.1 in y runs into the next step and
            // closes the seam.
            context.draw_box(colour, stairs.x0, mix(stairs.y_high, stairs.y_low, step / count), stairs.bottom,
                             stairs.x1, mix(stairs.y_high, stairs.y_low, (step + 1) / count) + 0.1F,
                             mix(stairs.top, stairs.bottom, step / count), 30 + 2 * step);
        }
    }
    // Painted after the scope above has closed, so that the side walls choose their own tag.
    paint_parapets(context, stairs);
}

void paint_low_wall(RenderContext& context, std::span<const Vec2> points, uint32_t post_colour, float z) {
    const InkScope ink(context, kit::own_or_tinted_tag(context, post_colour, 0x9F));
    const auto paint_post = [&](Vec2 at, float seed) {
        draw_block(context, post_colour, at, {0.34F, 0.34F}, z, z + 0.88F, seed);
    };
    for (size_t k = 1; k < points.size(); ++k) {
        const Vec2 from = points[k - 1];
        const Vec2 way = points[k] - from;
        const int count = pieces(length(way), 1.85F);
        const Vec2 piece = way * (1 / static_cast<float>(count));
        // The boxes lie along the axes, so a slanting piece gets a rectangle grown in both
        // directions. 0.52 in place of a half makes neighbours overlap: a piece of (-0.067, 1.333)
        // gets half widths of 0.255 and 0.913.
        const Vec2 half = {0.22F + 0.52F * std::fabs(piece.x), 0.22F + 0.52F * std::fabs(piece.y)};
        for (int i = 0; i < count; ++i) {
            const Vec2 post = from + piece * static_cast<float>(i);
            paint_post(post, post.x + 90);
            draw_block(context, LIGHT_TAN, post + piece * 0.5F, half, z, z + 0.62F, post.y + 95);
        }
        paint_post(points[k], points[k].x + 99);
    }
}

void paint_fence(RenderContext& context, Vec2 start, Vec2 along, int segments, float z, uint32_t rail_colour) {
    const InkScope ink(context, kit::own_tag_or(context, 0x9F000000 | WOOD_INK));
    for (int k = 0; k <= segments; ++k) {
        // segments must not be 0, or this divides 0 by 0.
        const Vec2 at = start + along * (static_cast<float>(k) / static_cast<float>(segments));
        draw_ball_chain(context, colour::rgb(138, 86, 48), BallFinish::Matte, {at.x, at.y, z},
                        {at.x, at.y, z + 0.82F}, 0.085F, 0.075F);
    }
    const Vec2 end = start + along;
    for (const float height : {0.66F, 0.34F}) {
        draw_ball_chain(context, rail_colour, BallFinish::Matte, {start.x, start.y, z + height},
                        {end.x, end.y, z + height}, 0.06F, 0.06F);
    }
}

// --- Farm and garden ---

void paint_fruit_box(RenderContext& context, float x, float y, float z, float size, std::optional<uint32_t> fruit) {
    const InkScope ink(context, kit::own_tag_or(context, 0xA6000000 | WOOD_INK));
    // size is half the side: 0.44 makes a box 0.88 wide and 0.638 high.
    draw_block(context, WOOD, {x, y}, {size, size}, z, z + 1.45F * size, 7);
    if (!fruit) return;
    for (const float dx : {-0.45F, 0.0F, 0.45F}) {
        for (const float dy : {-0.45F, 0.45F}) {
            context.draw_ball(*fruit, BallFinish::Gloss, x + dx * size, y + dy * size, z + 1.55F * size, 0.34F * size);
        }
    }
}

void paint_bush(RenderContext& context, float x, float y, float z, float size, float seed, uint32_t leaves,
                std::optional<uint32_t> flowers) {
    const InkScope ink(context, kit::own_tag_or(context, INK_NEVER));
    for (int i = 0; i < 7; ++i) {
        const auto leaf = static_cast<float>(i);
        const float distance = size * (0.18F + 0.65F * math::hash2(3.1F * leaf, 5.7F * seed));
        // One ball for each seventh of a turn, with the ring turned by the seed. For hashes from 0
        // to 1 the distance runs from 0.18 to 0.83 of size.
        const Vec2 at = Vec2{x, y} + around(0.7F * seed + 2 * math::PI * leaf / 7, distance);
        const float height = 0.55F * size * math::hash2(seed, 2.1F * leaf);
        context.draw_ball(leaves, BallFinish::Matte, at.x, at.y, z + height, 0.38F * size);
    }
    if (!flowers) return;
    for (int j = 0; j < 5; ++j) {
        const auto flower = static_cast<float>(j);
        const float distance = 0.72F * size * math::hash2(6.7F * flower, 2.9F * seed);
        const Vec2 at = Vec2{x, y} + around(2 * math::PI * flower / 5 + 1.4F * seed, distance);
        // Flowers start a quarter of size up, where leaf balls may start at 0, so they gather in
        // the upper part of the bush.
        const float height = size * (0.25F + 0.45F * math::hash2(flower, 4.1F * seed));
        context.draw_ball(*flowers, BallFinish::Solid, at.x, at.y, z + height, 0.22F * size);
    }
}

} // namespace sky_orchard

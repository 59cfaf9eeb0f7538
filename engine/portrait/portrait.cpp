/*
 * Paints one still of a bust into a colour plane and a depth plane. render_portrait clears both,
 * paints body, head and the style's hair or headwear, then inks the edges and sets the face on
 * top. The parts are built from blobs, alone or in chains, and draw_blob keeps the nearest surface
 * at each pixel, so depth rather than painting order decides what hides what. Inking compares
 * finished depths and therefore has to wait for the last blob. Movement comes from view.t and the
 * speaking flag alone.
 */
#include "engine/portrait/portrait.h"

#include "engine/base/table.h"
#include "engine/portrait/face.h"
#include "engine/render/ball_chain.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <cmath>

namespace {

using portrait::Blob;

constexpr float MIDDLE = 34;      // the column that a bust stands on
constexpr float HEAD_ROW = 35;    // of the head's middle, at rest
constexpr uint32_t LEATHER = colour::rgb(138, 88, 46), STRAW = colour::rgb(228, 198, 124);

enum class Texture : uint8_t { Smooth, Grain };
using enum Texture;

// Paints parts whose places are given for a bust at rest.
struct Bust {
    PortraitPlanes& planes;
    const DialogueView& view;
    float facing = 1; // 1 to the right, -1 to the left
    float drop = 0;   // how far what is painted now has moved down
    bool mouth_open = false;
    // The colours read view, so they must stay declared after it. render_portrait leaves them out
    // of its initialiser and relies on these defaults.
    uint32_t shirt = colour::rgb(view.shirt);
    uint32_t trim = colour::rgb(view.trim);
    uint32_t hair = colour::rgb(view.hair);
    uint32_t skin = colour::rgb(view.skin);

    // The drop is added here alone. Chains pass through here too, so adding it in chain as well
    // would move them twice.
    void blob(uint32_t colour, Texture texture, Blob at) const {
        at.y += drop;
        portrait::draw_blob(planes, colour, texture == Grain, at);
    }
    // Balls stand at 0.42 of the smaller radius apart, so that they merge into a tube, but never
    // closer than 0.8 pixels. Radii 3.2 and 2.5 give 1.05; radii 2.8 and 1.2 would give 0.5 and
    // get 0.8.
    void chain(uint32_t colour, Texture texture, ChainEnd start, ChainEnd end) const {
        const float spacing = std::fmax(0.42F * std::fmin(start.radius, end.radius), 0.8F);
        for_each_ball(start.at, end.at, start.radius, end.radius, spacing, [&](Vec3 at, float radius) {
            blob(colour, texture, {at.x, at.y, at.z, radius, radius, radius});
        });
    }
    // A column so far ahead of the middle, or behind it where less than 0.
    float ahead(float columns) const { return MIDDLE + columns * facing; }
};

// --- Shoulders and head ---

void paint_body(Bust bust, float breath, float head_drop) {
    // The bust is a copy, so the changes to its drop end with this function and the caller's bust
    // keeps the drop of the head.
    bust.drop = breath;
    bust.blob(bust.shirt, Smooth, {34, 66, 0, 24, 15, 12});
    bust.blob(bust.shirt, Smooth, {20, 63, 2, 11, 10, 9});
    bust.blob(bust.shirt, Smooth, {48, 63, 2, 11, 10, 9});
    bust.chain(bust.trim, Smooth, {{26, 54, 8.5F}, 3.2F}, {{34, 63, 10.5F}, 2.5F});
    bust.chain(bust.trim, Smooth, {{42, 54, 8.5F}, 3.2F}, {{34, 63, 10.5F}, 2.5F});
    if (bust.view.style == PortraitStyle::hero) {
        // The strap stays still while the chest breathes beneath it.
        bust.drop = 0;
        bust.chain(LEATHER, Smooth, {{bust.ahead(-15), 55, 9.5F}, 2.6F}, {{bust.ahead(12), 72, 11.5F}, 2.6F});
    }
    // The neck moves half as far as the head, which bridges the gap between a nodding head and
    // shoulders that only breathe.
    bust.drop = head_drop / 2;
    bust.blob(portrait::scaled(bust.view.skin, 0.86F, 0.84F, 0.88F), Smooth, {34, 51.5F, 4, 6.8F, 6.5F, 6});
}

// Of the nose and the cheeks.
uint32_t blush_colour(RGB skin) {
    // Capping red at 237 before adding 18 keeps it within a byte: 240 becomes 255. Green and blue
    // are subtracted as signed numbers, so a green of 5 gives -7 and then 0 instead of wrapping
    // round.
    return colour::rgb(std::min<uint32_t>(skin.r, 237) + 18, static_cast<uint32_t>(std::max(skin.g - 12, 0)),
                       static_cast<uint32_t>(std::max(skin.b - 10, 0)));
}

void paint_head(const Bust& bust) {
    const uint32_t skin = bust.skin, blush = blush_colour(bust.view.skin);
    bust.blob(skin, Smooth, {18.5F, 37, 7, 3.6F, 4.8F, 3});
    bust.blob(skin, Smooth, {49.5F, 37, 7, 3.6F, 4.8F, 3});
    if (bust.view.style == PortraitStyle::hero) { // pointed ears
        bust.chain(skin, Smooth, {{18, 37, 7}, 2.8F}, {{12.5F, 33.5F, 6.5F}, 1.2F});
        bust.chain(skin, Smooth, {{50, 37, 7}, 2.8F}, {{55.5F, 33.5F, 6.5F}, 1.2F});
    }
    bust.blob(skin, Smooth, {34, 33, 10, 15.2F, 14.5F, 14});
    bust.blob(skin, Smooth, {bust.ahead(0.6F), 40.8F, 9.2F, 12.6F, 10.2F, 11.8F});
    const PortraitExpression expression = bust.view.expression;
    if (expression == PortraitExpression::happy || expression == PortraitExpression::surprised) {
        // The skull reaches a depth of about 21 here when the bust looks right, so cheeks that
        // start at 21.6 just clear it. Set further back, they would vanish inside the head.
        bust.blob(blush, Smooth, {25.5F + 1.2F * bust.facing, 38.8F, 21.6F, 3.2F, 2.2F, 1.5F});
        bust.blob(blush, Smooth, {42.5F + 1.2F * bust.facing, 38.8F, 21.6F, 3.2F, 2.2F, 1.5F});
    }
    bust.chain(blush, Smooth, {{bust.ahead(1.8F), 34, 21.5F}, 2.1F}, {{bust.ahead(2.4F), 38.4F, 24.8F}, 2.6F});
}

// --- Hair and headwear ---

void paint_hero(const Bust& bust) {
    bust.chain(bust.hair, Grain, {{20, 29, 18}, 3.4F}, {{20.5F, 38, 19.5F}, 2});
    bust.chain(bust.hair, Grain, {{48, 29, 18}, 3.4F}, {{47.5F, 38, 19.5F}, 2});
    bust.chain(bust.hair, Grain, {{24, 23, 21}, 4.2F}, {{31, 28.5F, 23.5F}, 2.4F});
    bust.chain(bust.hair, Grain, {{36, 22.5F, 21}, 4.2F}, {{45, 29, 23.2F}, 2.4F});
    bust.blob(bust.shirt, Smooth, {34, 22.5F, 16, 16.5F, 8.5F, 14}); // a cap with a band and a tail
    bust.chain(bust.trim, Smooth, {{20, 23.5F, 20.5F}, 3.2F}, {{48, 23.5F, 20.5F}, 3.2F});
    bust.chain(bust.shirt, Smooth, {{34, 19, 14}, 7.5F}, {{bust.ahead(-16), 27, 6}, 3});
}

void paint_sage(const Bust& bust) {
    bust.blob(bust.hair, Grain, {19.5F, 32, 14, 4.5F, 6, 5});
    bust.blob(bust.hair, Grain, {48.5F, 32, 14, 4.5F, 6, 5});
    // The beard gets a bust of its own, so that it sinks 1.5 pixels with the open jaw while the
    // moustache, painted through the original, stays on the lip.
    Bust beard = bust;
    if (bust.mouth_open) beard.drop += 1.5F;
    beard.blob(bust.hair, Grain, {34, 47.5F, 18.5F, 12.5F, 10, 8});
    beard.chain(bust.hair, Grain, {{28, 49, 20}, 6.8F}, {{34, 61, 19}, 3.2F});
    beard.chain(bust.hair, Grain, {{40, 49, 20}, 6.8F}, {{34, 61, 19}, 3.2F});
    const float ahead = 1.8F * bust.facing;
    // Both halves of the moustache end in this same ball, which leaves no gap between them.
    const ChainEnd middle = {{34 + ahead, 40.7F, 25.4F}, 2.2F}; // of the moustache
    bust.chain(bust.hair, Grain, {{25.5F + ahead, 41.7F, 24.2F}, 2.8F}, middle);
    bust.chain(bust.hair, Grain, middle, {{42.5F + ahead, 41.7F, 24.2F}, 2.8F});
}

void paint_knight(const Bust& bust) {
    // No hair shows in this style; its colour serves for the helmet.
    const uint32_t steel = bust.hair;
    // Even at the tip of the nose the helmet is about 29.4 deep against the nose's 27.4, so it
    // covers the nose. The eyes appear only because draw_face stamps them later without comparing
    // depths.
    bust.blob(steel, Smooth, {34, 31, 16, 16.8F, 14, 16});
    bust.chain(steel, Smooth, {{20.5F, 33, 19}, 4.2F}, {{23, 44, 21}, 3.5F});
    bust.chain(steel, Smooth, {{47.5F, 33, 19}, 4.2F}, {{45, 44, 21}, 3.5F});
    bust.chain(steel, Smooth, {{bust.ahead(1.8F), 24, 24.5F}, 2.2F}, {{bust.ahead(1.8F), 37.5F, 25.5F}, 1.8F});
    bust.chain(bust.trim, Grain, {{34, 18, 16}, 5}, {{bust.ahead(-14), 13, 12}, 3.2F}); // the plume
    bust.chain(bust.trim, Grain, {{bust.ahead(-10), 15, 12}, 4.2F}, {{bust.ahead(-20), 25, 8}, 2.2F});
}

void paint_short_hair(const Bust& bust) {
    // The tufts follow an arc whose middle is highest. They stand 5.2 columns apart with a radius
    // of 6.5, so they overlap into one fringe.
    for (const Vec2 tuft : {Vec2{23.6F, 26.3F}, {28.8F, 24.9F}, {34, 23.5F}, {39.2F, 24.9F}, {44.4F, 26.3F}}) {
        bust.blob(bust.hair, Grain, {tuft.x, tuft.y, 18.5F, 6.5F, 5.8F, 7});
    }
    bust.blob(bust.hair, Grain, {20, 30, 16.5F, 4.2F, 6.5F, 5});
    bust.blob(bust.hair, Grain, {48, 30, 16.5F, 4.2F, 6.5F, 5});
}

void paint_bandana(const Bust& bust) {
    bust.blob(bust.hair, Grain, {34, 22.5F, 16.5F, 15.2F, 7.5F, 13});
    bust.chain(bust.trim, Smooth, {{19, 26.5F, 20.5F}, 3}, {{49, 26.5F, 20.5F}, 3});
    bust.chain(bust.trim, Smooth, {{bust.ahead(-15), 27, 15}, 2.4F}, {{bust.ahead(-22), 32, 12}, 1.4F});
}

void paint_sunhat(const Bust& bust) {
    // The straw has a fixed colour, so a cart changes only the ribbon of this hat. The hair colour
    // still shows in the brows.
    bust.blob(STRAW, Grain, {34, 24, 17, 24, 5.5F, 18});
    bust.blob(STRAW, Grain, {34, 19.5F, 16, 13.5F, 7, 12});
    bust.chain(bust.trim, Smooth, {{21.5F, 23, 20}, 2.2F}, {{46.5F, 23, 20}, 2.2F});
}

void paint_bun(const Bust& bust) {
    bust.blob(bust.hair, Grain, {34, 24, 17, 15.5F, 8, 14});
    bust.blob(bust.hair, Grain, {bust.ahead(-4), 14.5F, 14, 6.8F, 6.2F, 6.5F});
    bust.chain(bust.hair, Grain, {{20, 29, 19}, 3.2F}, {{21.5F, 40, 20}, 1.8F});
    bust.chain(bust.hair, Grain, {{48, 29, 19}, 3.2F}, {{46.5F, 40, 20}, 1.8F});
}

// render_portrait calls through this table with the plain value of view.style, so a new style
// needs a painter here.
constexpr auto STYLES = table_by_kind<PortraitStyle::bun, void (*)(const Bust&)>({
    {PortraitStyle::hero, paint_hero},
    {PortraitStyle::sage, paint_sage},
    {PortraitStyle::knight, paint_knight},
    {PortraitStyle::short_hair, paint_short_hair},
    {PortraitStyle::bandana, paint_bandana},
    {PortraitStyle::sunhat, paint_sunhat},
    {PortraitStyle::bun, paint_bun},
});

// --- Ink ---

constexpr uint32_t lightened(uint32_t pixel) {
    // The sums cannot leave a byte: a red of 255 gives (47175 + 17850) >> 8 = 254. Black becomes
    // 69, 63, 38, a warm tone.
    return colour::pixel((185 * colour::red(pixel) + 17850) >> 8, (185 * colour::green(pixel) + 16240) >> 8,
                         (200 * colour::blue(pixel) + 9900) >> 8);
}
constexpr uint32_t darkened(uint32_t pixel) {
    // Blue keeps more than red and green, which makes the shade cooler: 200 in each channel
    // becomes 113, 109, 136.
    return colour::pixel((145 * colour::red(pixel)) >> 8, (140 * colour::green(pixel)) >> 8,
                         (175 * colour::blue(pixel)) >> 8);
}

// Outlines the bust, and sets its parts apart where one stands well before another.
void ink(PortraitPlanes& planes) {
    constexpr float STEP = 3.2F;
    // The outermost pixels are left out because each step reads four neighbours. Depths are only
    // read and colours only written from the pixel itself, so the direction of the scan does not
    // affect the result.
    for (int y = 1; y < portrait::HEIGHT - 1; ++y) {
        for (int x = 1; x < portrait::WIDTH - 1; ++x) {
            const size_t index = PortraitPlanes::index(x, y);
            const float* const here = &planes.depth[index];
            const float depth = here[0], left = here[-1], right = here[1];
            const float above = here[-portrait::WIDTH], below = here[portrait::WIDTH];
            if (!(depth > EMPTY_BELOW)) continue;
            uint32_t& pixel = planes.colour[index];
            // The outline takes the bust's own edge pixels and does not widen it. It is tested
            // first, since an empty neighbour would otherwise count as a large step in depth.
            if (std::min({above, below, left, right}) < EMPTY_BELOW) {
                pixel = portrait::INK;
            } else if (depth - above > STEP || depth - left > STEP) {
                // With a depth of 20 below one of 15, the step of 5 exceeds 3.2: the lower pixel
                // turns light here, and the upper one can turn dark in the next branch.
                pixel = lightened(pixel);
            } else if (below - depth > STEP || right - depth > STEP) {
                pixel = darkened(pixel);
            }
        }
    }
}

// How far the head has moved down.
float head_drop(const DialogueView& view, bool speaking) {
    // Speech nods the head downward only, by up to 1.3 pixels about seven times a second, and
    // takes precedence over the shaking of a silent shout. Otherwise the head sways at the rate of
    // the breath in paint_body, so both move together.
    if (speaking) return 1.3F * std::fabs(std::sin(22 * view.t));
    if (view.expression == PortraitExpression::shouting) return 0.8F * std::sin(30 * view.t);
    return 0.6F * std::sin(2.6F * view.t);
}

} // namespace

namespace portrait {

uint32_t scaled(RGB colour, float red, float green, float blue) {
    return colour::pixel(num::to_u8(red * colour.r), num::to_u8(green * colour.g), num::to_u8(blue * colour.b));
}

void render_portrait(PortraitPlanes& out, const DialogueView& view, bool speaking) {
    out.colour.fill(0);
    // Depths left from an earlier frame would hide the new blobs, since draw_blob only paints what
    // is nearer.
    out.depth.fill(EMPTY_DEPTH);
    const float drop = head_drop(view, speaking);
    // The jaw follows the sign of the sine whose absolute value moves the head, so a beard drops
    // on every other nod.
    const Bust bust = {.planes = out,
                       .view = view,
                       .facing = view.side == 0 ? 1.0F : -1.0F,
                       .drop = drop,
                       .mouth_open = speaking && std::sin(22 * view.t) > 0.2F};
    paint_body(bust, 0.3F * std::sin(2.6F * view.t), drop);
    paint_head(bust);
    STYLES[static_cast<size_t>(view.style)](bust);
    // Must come before the face: features are lifted by 4, more than the step of 3.2 that ink
    // looks for, and their edges would be recoloured.
    ink(out);
    draw_face(out, view, speaking, HEAD_ROW + drop);
}

void draw_blob(PortraitPlanes& planes, uint32_t colour, bool grain, const Blob& blob) {
    const Ramp ramp = cached_shade_ramp(colour);
    // A radius of 0 would otherwise lead to a division by zero below.
    const float rx = std::fmax(blob.rx, 0.5F), ry = std::fmax(blob.ry, 0.5F); // NaN counts as 0.5
    // Clipping to the planes also deals with a blob that lies wholly outside: at x = -10 with
    // radius 3, left is 0 and right is -7, so the loop does not run.
    const int left = std::max(num::to_i32(num::floor(blob.x - blob.rx)), 0);
    const int right = std::min(num::to_i32(std::ceil(blob.x + blob.rx)), WIDTH - 1);
    const int top = std::max(num::to_i32(num::floor(blob.y - blob.ry)), 0);
    const int bottom = std::min(num::to_i32(std::ceil(blob.y + blob.ry)), HEIGHT - 1);
    for (int y = top; y <= bottom; ++y) {
        const float ny = (static_cast<float>(y) + 0.5F - blob.y) / ry;
        // Grows from 0.23 to 0.35 toward the lower edge. Elsewhere -1 lies below what light can
        // be, so it has no effect.
        const float bounce = ny > 0.4F ? 0.2F * ny + 0.15F : -1.0F; // light from below
        for (int x = left; x <= right; ++x) {
            const float nx = (static_cast<float>(x) + 0.5F - blob.x) / rx;
            const float distance = nx * nx + ny * ny;
            // Beyond 1 the pixel is outside the ellipse and the square root below would get a
            // negative number. The negation skips NaN as well.
            if (!(distance <= 1.0F)) continue;
            const float nz = std::sqrt(1.0F - distance);
            const float depth = blob.z + blob.dz * nz;
            const size_t index = PortraitPlanes::index(x, y);
            // At equal depth the part painted first stays.
            if (!(depth > planes.depth[index])) continue;
            // The surface direction times a light from the upper left and the front. The middle of
            // a blob gets 0.66, and what faces away is cut off at 0.
            float light = num::clamp(-0.48F * nx - 0.56F * ny + 0.66F * nz, 0.0F, 1.0F);
            // Hashed from the pixel's place and not from the blob, so the grain stays put while
            // the head moves.
            if (grain) light += (math::hash_pixel(x, y) - 0.5F) * 0.35F;
            if (light < bounce) light = bounce;
            planes.depth[index] = depth;
            // Dithering breaks up the bands between shades. The middle of a smooth blob asks for
            // 4.3 * 0.66 + 0.25, about 3.09, before it is added.
            planes.colour[index] = shade_at(ramp, 4.3F * light + 0.25F + math::dither(x, y) * 0.65F);
        }
    }
}

} // namespace portrait

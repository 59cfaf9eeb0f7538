/*
 * Draws the kit's props from boxes, balls, rods, turned shapes and single points, with one painter
 * function for each kind. draw_prefab finds the kind's row in KINDS, packs the call's position,
 * size, colour and seed into a Prefab, runs the row's painter on it and then casts the shadow.
 * Painters work in coordinates relative to the middle of the foot, and the Prefab methods add `at`
 * just before the call into RenderContext. The table and the cask rack call draw_prefab again for
 * their stools and barrels, so those pass through KINDS too and cast shadows of their own.
 */
#include "engine/kit/prefab.h"

#include "engine/base/table.h"
#include "engine/kit/prefab_parts.h"
#include "engine/kit/shapes.h"
#include "engine/render/sample.h"

#include <array>
#include <cmath>

using colour::rgb;

namespace prefab {

// Depends on the seed alone, not on the place, so a painter that asks twice gets the same answer
// and a prop looks the same wherever it stands.
float Prefab::variety() const { return kit::hash_noise2(seed, 1); }

// Adds `at` to both corners but doesn't apply `size`: here as in the other methods, the painter
// has to scale what should grow.
void Prefab::box(uint32_t box_colour, Span x, Span y, Span z, float box_grain) const {
    context.draw_box(box_colour, at.x + x.from, at.y + y.from, at.z + z.from, at.x + x.to, at.y + y.to, at.z + z.to,
                     box_grain);
}

void Prefab::ball(uint32_t ball_colour, BallFinish finish, Vec3 centre, float radius) const {
    centre = at + centre;
    context.draw_ball(ball_colour, finish, centre.x, centre.y, centre.z, radius);
}

void Prefab::rod(uint32_t rod_colour, BallFinish finish, Vec3 start, Vec3 end, float radius) const {
    draw_ball_chain(context, rod_colour, finish, at + start, at + end, radius, radius);
}

void Prefab::disc(uint32_t pixel, Vec3 centre, float radius) const {
    context.draw_disc(pixel, at.x + centre.x, at.y + centre.y, at.z + centre.z, radius);
}

void Prefab::point(uint32_t pixel, float x, float y, float z) const {
    context.plot_point(pixel, at.x + x, at.y + y, at.z + z);
}

// The radius function gets a height from 0 at the foot to 1 at the top, not a length, so a profile
// keeps its form when the height changes.
void Prefab::lathe(uint32_t lathe_colour, Vec3 foot, float height, FunctionRef<float(float)> radius) const {
    context.draw_lathe(lathe_colour, NO_MATERIAL, radius, at.x + foot.x, at.y + foot.y, at.z + foot.z, height);
}

void Prefab::lathe(uint32_t lathe_colour, MaterialKind material, Vec3 foot, float height,
                   FunctionRef<float(float)> radius) const {
    context.draw_lathe(lathe_colour, static_cast<uint8_t>(material), radius, at.x + foot.x, at.y + foot.y,
                       at.z + foot.z, height);
}

void Prefab::band(uint32_t band_colour, Vec3 foot, float height, FunctionRef<float(float)> radius) const {
    context.draw_turned_band(band_colour, NO_MATERIAL, radius, at.x + foot.x, at.y + foot.y, at.z + foot.z, height);
}

namespace {

constexpr uint32_t DARK_WOOD = rgb(118, 82, 54);

// Signs for parts that come in mirrored pairs.
constexpr float SIDES[] = {-1.0F, 1.0F};

// --- Containers ---

void barrel(const Prefab& p) {
    const float height = 1.05F * p.size;
    const float radius = 0.34F * p.size;
    // The staves bulge: the factor is 0.84 at both ends and 1.04 halfway up, so at size 1 the
    // radius goes from 0.286 to 0.354 and back.
    p.lathe(p.colour, MaterialKind::planks, {}, height,
            [&](float t) { return radius * (0.84F + 0.2F * std::sin(math::PI * t)); });
    // The hoops sit at heights where the bulge is equal, as sin(0.2 pi) = sin(0.8 pi) = 0.5878.
    // The barrel's factor there is 0.84 + 0.2 * 0.5878 = 0.9576, and 0.03 more gives the 0.98756
    // below, so that a hoop stands out from the wood at its foot. Change the profile or these
    // heights and that number must be worked out again.
    for (const float hoop : {0.2F, 0.8F}) {
        p.lathe(rgb(86, 82, 84), {0, 0, hoop * height}, 0.07F, Taper{0.98755705F * radius});
    }
}

void crates(const Prefab& p) {
    const float half = 0.42F * p.size;
    const Vec3 places[] = {{}, {2.1F * half, 0.08F, 0}, {0.1F, 0.05F, 2.0F * half}}; // the last stands on the first
    // A variety of 0.4 gives 1.2, so 1 + 1 = 2 crates. A variety of exactly 1 would give 4, and
    // the cap keeps the loop within the three places. Since crates are taken from the front of the
    // list, the upper one never appears without the one that bears it.
    const int count = std::min(num::to_i32(3.0F * p.variety()) + 1, 3);
    for (int i = 0; i < count; ++i) {
        const Vec3 place = places[i];
        const Span height = {place.z, place.z + 2.0F * half};
        const Span band = {place.z + 0.8F * half, place.z + 1.2F * half};
        const float front = place.y + half;
        const float side = place.x + half;
        p.box(p.colour, around(place.x, half), around(place.y, half), height, p.grain() + static_cast<float>(i));
        // The strips lie only on the +y and +x faces. Each runs 0.02 past the crate's edges, so
        // the two meet and close the corner between them.
        p.box(p.dark(), around(place.x, half + 0.02F), {front, front + 0.03F}, band, 1);
        p.box(p.dark(), {side, side + 0.03F}, around(place.y, half + 0.02F), band, 2);
    }
}

void sack(const Prefab& p) {
    const float s = p.size;
    // Widest near the middle and drawn in at the top: at size 1 the radius is 0.258 at the foot,
    // about 0.28 halfway and 0.076 at the top. The tied neck below starts at 0.08 to fit that end
    // and flares to 0.13.
    p.lathe(p.colour, MaterialKind::plaster, {}, 0.72F * s,
            [&](float t) { return 0.3F * s * (1.0F - 0.72F * t * t) * (0.86F + 0.28F * std::sin(3.0F * t)); });
    p.lathe(p.colour, {0, 0, 0.72F * s}, 0.12F * s, Taper{0.08F * s, 0.05F * s});
}

void pot(const Prefab& p) {
    const float s = p.size;
    p.lathe(p.colour, {}, 0.48F * s, Taper{0.15F * s, 0.13F * s});
    p.lathe(p.colour, {0, 0, 0.48F * s}, 0.07F * s, Taper{0.31F * s});

    const float variety = p.variety();
    const Ramp leaf = cached_shade_ramp(variety > 0.5F ? LEAVES : DARK_LEAVES);
    for (int i = 0; i < 46; ++i) {
        const auto key = static_cast<float>(i);
        // The square root spreads the leaves evenly over the disc instead of crowding them in the
        // middle. These hashes leave out the seed, so pots differ only in leaf colour and in how
        // far the bunch is turned.
        const float reach = 0.34F * s * std::sqrt(math::hash2(key, 5));
        // Steps of 2.4 radians are close to the golden angle, which keeps successive leaves from
        // lining up in spokes.
        const float angle = 6.0F * variety + 2.4F * key;
        // Makes a dome: leaves in the middle reach between 0.75 and 1.0 of the size, those at the
        // rim stay near 0.58. Dividing by 0.36, a little more than the greatest reach of 0.34,
        // keeps the last factor above 0.
        const float z = 0.58F * s + std::fmax(math::hash2(key, 8), 0.4F) * 0.42F * s * (1.0F - reach / (0.36F * s));
        const float x = reach * std::cos(angle);
        const float y = reach * std::sin(angle);
        p.point(shade_of(leaf, 1 + num::to_i32(3.5F * math::hash2(key, 2))), x, y, z);
        p.point(leaf[2], x + 0.05F, y, z - 0.05F);
    }
}

void bucket(const Prefab& p) {
    const float s = p.size;
    p.lathe(p.colour, MaterialKind::metal, {}, 0.36F * s, Taper{0.16F * s, 0.06F * s});
    // The mouth is 0.22 wide in radius at size 1 and the water 0.17, which leaves the rim in
    // sight.
    p.disc(cached_shade_ramp(rgb(70, 112, 136))[2], {0, 0, 0.36F * s + FULL_TO_THE_BRIM}, 0.17F * s);
}

void rope(const Prefab& p) {
    float z = 0;
    // Coils narrow with the size, but each is 0.07 thick in every size, so the pile is always 0.21
    // high.
    for (const float radius : {0.26F, 0.22F, 0.18F}) {
        p.lathe(p.colour, {0, 0, z}, 0.07F, Taper{radius * p.size});
        z += 0.07F;
    }
}

void cask_rack(const Prefab& p) {
    uint32_t seed = p.seed;
    // Spacing follows from the barrel's widest radius: 0.34 * 1.04 * 0.78 = 0.276, so a barrel
    // takes 0.552 of the 0.56 between centres and neighbours just clear each other. A fatter
    // barrel needs wider steps here.
    for (const float x : {-0.56F, 0.0F, 0.56F}) {
        kit::draw_prefab(p.context, PropKind::barrel, p.at + Vec3{x * p.size, 0, 0}, 0.78F * p.size,
                         colour::unpacked(p.colour), ++seed);
    }
}

// --- Furniture ---

void bench(const Prefab& p) {
    // Only the length grows with the size; seat, back and legs keep their heights and depths, so a
    // large bench is longer but no higher.
    const Span length = around(0, 0.95F * p.size);
    p.box(p.colour, length, around(0, 0.2F), {0.44F, 0.52F}, p.grain());
    p.box(p.colour, length, {-0.26F, -0.2F}, {0.72F, 0.96F}, p.grain() + 2);
    for (const float side : SIDES) {
        p.box(p.dark(), around(side * 0.76F * p.size, 0.05F), around(0, 0.18F), {0, 0.44F}, 1);
    }
}

void stool(const Prefab& p) {
    const float s = p.size;
    const float seat = 0.46F * s;
    p.lathe(p.colour, {0, 0, seat}, 0.07F, Taper{0.2F * s});
    for (int leg = 0; leg < 3; ++leg) {
        const float angle = 0.4F + static_cast<float>(leg) * (2.0F * math::PI / 3.0F);
        const float x = s * std::cos(angle);
        const float y = s * std::sin(angle);
        // The legs splay, from 0.08 under the seat to 0.17 at the floor, and stay within the
        // seat's radius of 0.2.
        p.rod(p.dark(), BallFinish::Solid, {0.17F * x, 0.17F * y, 0}, {0.08F * x, 0.08F * y, seat}, 0.03F);
    }
}

void table(const Prefab& p) {
    const float s = p.size;
    p.lathe(rgb(74, 72, 78), {}, 0.74F * s, [&](float t) {
        const float down = 1.0F - t;
        // The fifth power keeps the flare close to the floor: at size 1 the radius is 0.15 at the
        // foot but already 0.053 halfway up.
        return 0.05F * s + 0.1F * s * (down * down * down * down * down);
    });
    p.lathe(p.colour, {0, 0, 0.74F * s}, 0.05F, Taper{0.42F * s});

    constexpr uint32_t CUP = rgb(218, 226, 232);
    p.band(CUP, {0.06F, -0.08F, 0.79F * s}, 0.13F, Taper{0.04F});
    p.disc(cached_shade_ramp(CUP)[3], {0.06F, -0.08F, 0.79F * s + 0.13F}, 0.07F);

    constexpr RGB STOOL = {154, 92, 66};
    // The stools have a fixed colour, so recolouring the table leaves them alone. At size 1 the
    // seat's near edge is at 0.68 - 0.2 = 0.48, clear of the table top's 0.42.
    kit::draw_prefab(p.context, PropKind::stool, p.at + Vec3{0.68F * s, 0.1F, 0}, s, STOOL, p.seed + 1);
    kit::draw_prefab(p.context, PropKind::stool, p.at + Vec3{-0.2F, 0.7F * s, 0}, s, STOOL, p.seed + 2);
}

void bed(const Prefab& p) {
    const float head = -0.72F * p.size;
    const float foot = 0.72F * p.size;
    const float side = 0.52F * p.size;
    p.box(DARK_WOOD, {head, foot}, around(0, side), {0.16F, 0.36F}, p.grain());
    p.box(DARK_WOOD, {head - 0.05F, head + 0.09F}, around(0, side), {0, 0.88F}, p.grain() + 1);
    p.box(rgb(238, 232, 218), {head + 0.1F, foot - 0.04F}, around(0, side - 0.05F), {0.36F, 0.54F}, p.grain() + 2);
    // The blanket is 0.01 wider on each side than the mattress and reaches 0.01 further at the
    // foot, so it wraps it without sharing a face. Heights are fixed; only the plan grows with the
    // size.
    p.box(p.colour, {-0.18F * p.size, foot - 0.03F}, around(0, side - 0.04F), {0.38F, 0.58F}, p.grain() + 3);
    p.box(rgb(246, 242, 234), {head + 0.14F, head + 0.44F}, around(0, side - 0.12F), {0.54F, 0.68F}, p.grain() + 4);
}

void bookshelf(const Prefab& p) {
    const float s = p.size;
    const float front = 0.26F * s;
    p.box(p.colour, around(0, 0.76F * s), around(0, front), {0, 1.85F * s}, p.grain());
    constexpr std::array BOOKS = {rgb(176, 72, 64), rgb(76, 118, 152), rgb(198, 158, 72), rgb(86, 134, 88),
                                  rgb(142, 92, 136)};
    for (uint32_t shelf = 0; shelf < 4; ++shelf) {
        const float z = (0.24F + 0.39F * static_cast<float>(shelf)) * s;
        for (uint32_t book = 0; book < 5; ++book) {
            const float x = -0.76F * s + (0.14F + 0.27F * static_cast<float>(book)) * s;
            // The tallest book is 0.34 and shelves are 0.39 apart, so books never reach the row
            // above. The factor 7 exceeds the 5 books of a shelf, which gives each book a key of
            // its own.
            const float height = s * (0.24F + 0.1F * kit::hash_noise2(p.seed, 7 * shelf + book));
            // Five books step through five colours, so no colour repeats within a shelf, and the 3
            // shifts the order from one shelf to the next. The body is solid: books are sunk 0.08
            // into its front and stick out by 0.04.
            p.box(BOOKS[(p.seed + 3 * shelf + book) % BOOKS.size()], {x, x + 0.2F * s}, {front - 0.08F, front + 0.04F},
                  {z, z + height}, static_cast<float>(5 * shelf + book));
        }
    }
}

void counter(const Prefab& p) {
    const float s = p.size;
    const float length = 1.15F * s;
    const float depth = 0.38F * s;
    p.box(colour::scaled(p.colour, 0.72F), around(0, length), around(0, depth), {0, 0.86F * s}, p.grain());
    p.box(p.colour, around(0, length + 0.06F), around(0, depth + 0.06F), {0.86F * s, 0.96F * s}, p.grain() + 1);
    p.lathe(rgb(212, 184, 132), {-0.45F * s, 0, 0.96F * s}, 0.22F * s, Taper{0.07F * s});              // a jar
    p.lathe(rgb(96, 146, 112), {0.38F * s, 0.04F, 0.96F * s}, 0.28F * s, Taper{0.08F * s, -0.04F * s}); // a bottle
}

void hearth(const Prefab& p) {
    const float s = p.size;
    const float width = 0.85F * s;
    const float front = 0.44F * s;
    p.box(p.colour, around(0, width), around(0, front), {0, 2.15F * s}, p.grain());
    // There is no real opening, only a dark slab set into the front, with the fire's balls centred
    // at or just before the face so that they bulge out of it. Its half width is 0.56 of the
    // hearth's 0.85; keep the two in step.
    p.box(rgb(44, 34, 34), around(0, 0.476F * s), {front - 0.08F, front + 0.04F}, {0.08F, 0.96F * s}, 2);
    p.ball(rgb(242, 146, 56), BallFinish::Gloss, {0, front, 0.34F * s}, 0.28F * s);
    p.ball(rgb(252, 212, 92), BallFinish::Gloss, {0.14F * s, front + 0.03F, 0.48F * s}, 0.18F * s);
    p.box(DARK_WOOD, around(0, width + 0.08F), {-front, front + 0.12F}, {1.08F * s, 1.22F * s}, 3);
}

void workbench(const Prefab& p) {
    const float s = p.size;
    const float length = 0.92F * s;
    const float depth = 0.42F * s;
    for (const float x : SIDES) {
        for (const float y : SIDES) {
            // Legs are set in from the edges and end at 0.78 of the size, where the top begins.
            p.box(p.dark(), around(x * 0.82F * length, 0.06F), around(y * 0.78F * depth, 0.06F), {0, 0.78F * s}, 1);
        }
    }
    p.box(p.colour, around(0, length), around(0, depth), {0.78F * s, 0.9F * s}, p.grain());
    p.box(rgb(86, 90, 98), {-0.45F * s, -0.1F * s}, {-0.12F * s, 0.14F * s}, {0.9F * s, 1.12F * s}, 2);
    p.box(rgb(196, 168, 126), {0.18F * s, 0.62F * s}, {-0.16F * s, 0.18F * s}, {0.9F * s, 1.04F * s}, 3);
}

void altar(const Prefab& p) {
    const float s = p.size;
    const float length = 0.95F * s;
    const float depth = 0.48F * s;
    p.box(colour::scaled(p.colour, 0.88F), around(0, length + 0.18F), around(0, depth + 0.18F), {0, 0.18F}, 1);
    p.box(p.colour, around(0, length), around(0, depth), {0.18F, 0.92F * s}, p.grain());
    // Lies 0.04 of the size above the body's top and hangs over its front and back. The
    // candlesticks stand on it: their outer edge is at 0.589 + 0.09 = 0.679, just inside its half
    // width of 0.684.
    p.box(rgb(166, 56, 54), around(0, 0.684F * s), {-depth - 0.02F, depth + 0.04F}, {0.62F * s, 0.96F * s}, 2);
    for (const float side : SIDES) {
        const float x = side * 0.589F * s;
        p.lathe(rgb(214, 176, 80), MaterialKind::metal, {x, 0, 0.96F * s}, 0.34F * s, Taper{0.09F * s, -0.04F * s});
        p.ball(rgb(255, 226, 120), BallFinish::Gloss, {x, 0, 1.34F * s}, 0.07F * s);
    }
}

void rug(const Prefab& p) {
    const float half_width = 1.35F * p.size;
    const float half_depth = 0.95F * p.size;
    const Ramp weave = cached_shade_ramp(p.colour);
    const Ramp thread = cached_shade_ramp(rgb(224, 192, 122));
    const Steps xs(-half_width, half_width, 0.07F);
    const Steps ys(-half_depth, half_depth, 0.07F);
    for (float x = xs.start; x <= xs.end; x += xs.step) {
        for (float y = ys.start; y <= ys.end; y += ys.step) {
            // Measures to the nearest edge: at size 1 a point at x = 1.2 and y = 0 is 0.15 from
            // the side, less than 0.16, and so belongs to the border.
            const bool border = std::fmin(half_width - std::abs(x), half_depth - std::abs(y)) < 0.16F * p.size;
            // The spots are laid out in world units, so a larger rug has more of them, not larger
            // ones. The number of points grows with the square of the size.
            const bool pattern = std::sin(3.0F * x) * std::cos(3.0F * y) > 0.45F;
            p.point(border ? thread[3] : pattern ? thread[2] : weave[2], x, y, 0.02F);
        }
    }
}

// --- All kinds ---

struct Kind {
    Painter* paint = nullptr;
    uint32_t colour = WOOD; // unless it is given
    // Called with the prop's size where a lathe would pass a height. A barrel of size 2 gets 0 +
    // 0.34 * 2 = 0.68, while a street lamp, with a foot of 0.14 and no growth, gets 0.14 in every
    // size.
    Taper shadow; // its radius by size; 0: none
};

constexpr Taper by_size(float radius) { return {0, radius}; }

// draw_prefab uses the kind's number as the index, so rows must agree with the order of PropKind.
constexpr auto KINDS = table_of_kinds<PropKind::barrel, PropKind{KIT_KINDS - 1}, Kind>({
    {PropKind::barrel, {barrel, WOOD, by_size(0.34F)}},
    {PropKind::crates, {crates, WOOD, by_size(0.63F)}},
    {PropKind::sack, {sack, rgb(198, 176, 136), by_size(0.28F)}},
    {PropKind::pot, {pot, rgb(190, 104, 74), by_size(0.28F)}},
    {PropKind::bucket, {bucket, rgb(128, 136, 146), by_size(0.2F)}},
    {PropKind::bench, {bench, WOOD, by_size(0.6F)}},
    {PropKind::stool, {stool, WOOD, by_size(0.18F)}},
    {PropKind::table, {table, rgb(236, 228, 212), by_size(0.4F)}},
    {PropKind::street_lamp, {street_lamp, rgb(66, 66, 74), {0.14F}}},
    {PropKind::sign, {sign, rgb(206, 172, 116), {0.15F}}},
    {PropKind::well, {well, rgb(170, 164, 154), by_size(0.65F)}},
    {PropKind::cart, {cart, WOOD, by_size(0.6F)}},
    {PropKind::bollard, {bollard, rgb(104, 104, 112), {0.1F}}},
    {PropKind::firewood, {firewood, WOOD, by_size(0.32F)}},
    {PropKind::pebbles, {pebbles, rgb(164, 158, 148), {}}},
    {PropKind::weeds, {weeds, LEAVES, {}}},
    {PropKind::small_flowers, {small_flowers, rgb(232, 120, 138), {}}}, // drawn without a colour, the seed chooses
    {PropKind::fern, {fern, DARK_LEAVES, {}}},
    {PropKind::reeds, {reeds, rgb(132, 138, 84), {}}},
    {PropKind::mushrooms, {mushrooms, rgb(196, 86, 70), {}}},
    {PropKind::litter, {litter, rgb(226, 220, 206), {}}},
    {PropKind::puddle, {puddle, rgb(128, 156, 176), {}}},
    {PropKind::rope, {rope, rgb(182, 154, 108), {}}},
    {PropKind::bed, {bed, rgb(178, 86, 74), by_size(0.65F)}},
    {PropKind::bookshelf, {bookshelf, rgb(112, 78, 52), by_size(0.55F)}},
    {PropKind::counter, {counter, rgb(158, 112, 74), by_size(0.7F)}},
    {PropKind::hearth, {hearth, rgb(152, 144, 134), by_size(0.65F)}},
    {PropKind::workbench, {workbench, rgb(146, 102, 66), by_size(0.65F)}},
    {PropKind::cask_rack, {cask_rack, rgb(142, 96, 62), by_size(0.7F)}},
    {PropKind::altar, {altar, rgb(206, 198, 184), by_size(0.75F)}},
    {PropKind::rug, {rug, rgb(168, 72, 62), {}}},
    {PropKind::market_stall, {market_stall, rgb(196, 82, 66), by_size(0.85F)}},
    {PropKind::rubble, {rubble, rgb(154, 148, 138), by_size(0.42F)}},
    {PropKind::hanging_sign, {hanging_sign, rgb(214, 174, 108), {0.16F}}},
});
// is_kit_kind lets through just the numbers below KIT_KINDS, and this equality is what keeps the
// unchecked lookup in draw_prefab within the table.
static_assert(KINDS.size() == KIT_KINDS);

} // namespace
} // namespace prefab

// Meant for kit kinds only: unlike draw_prefab it doesn't test the kind first, and leaves the
// range to at().
RGB kit::usual_colour(PropKind kind) { return colour::unpacked(prefab::KINDS.at(static_cast<size_t>(kind)).colour); }

void kit::draw_prefab(RenderContext& context, PropKind kind, Vec3 at, float size, std::optional<RGB> colour,
                      uint32_t seed) {
    // Must come before the lookup, since kinds from `tree` on have no row.
    if (!is_kit_kind(kind)) return;
    const prefab::Kind& row = prefab::KINDS[static_cast<size_t>(kind)];
    // The painter gets the usual colour when none is given, and the flag beside it tells the two
    // cases apart, for painters that choose their own.
    row.paint({context, at, size, colour ? rgb(*colour) : row.colour, colour.has_value(), seed});
    const float shadow = row.shadow(size);
    if (shadow > 0.0F) context.cast_shadow_blob(1, at.x, at.y, context.above_ground(at.z) + shadow, shadow, 0.4F);
}

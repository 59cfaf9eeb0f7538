// What stands in streets and markets, and what lies or grows on the ground.
#include "engine/kit/prefab.h"
#include "engine/kit/prefab_parts.h"
#include "engine/kit/shapes.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <array>
#include <cmath>

using colour::rgb;

namespace prefab {

namespace {

// The scattered pieces of a prefab, each with a key of its own.
struct Piece {
    float key = 0;

    // From 0 to 1, for the things that one piece varies in.
    float vary(int salt) const { return math::hash2(key, static_cast<float>(salt)); }
    // A place on a patch of the given size.
    Vec2 place(float width, float depth) const { return {width * (vary(1) - 0.5F), depth * (vary(2) - 0.5F)}; }
};

template <class Draw>
void scatter(int count, float first_key, float key_step, Draw draw) {
    for (int i = 0; i < count; ++i) draw(Piece{first_key + key_step * static_cast<float>(i)});
}

} // namespace

// --- Street furniture ---

void street_lamp(const Prefab& p) {
    const float top = 2.4F * p.size;
    p.band(p.colour, {}, 0.24F, Taper{0.13F, -0.06F});
    p.box(p.colour, around(0, 0.045F), around(0, 0.045F), {0, top}, 2);
    p.lathe(rgb(255, 220, 150), {0, 0, top}, 0.3F, Taper{0.13F, 0.05F});
    p.band(p.colour, {0, 0, top + 0.3F}, 0.14F, [](float t) { return 0.02F + 0.22F * (1.0F - t); });
}

void sign(const Prefab& p) {
    const float s = p.size;
    p.box(p.dark(), around(0, 0.05F), around(0, 0.05F), {0, 1.5F * s}, 2);
    p.box(p.colour, around(0, 0.5F * s), {0.05F, 0.1F}, {0.9F * s, 1.45F * s}, p.grain());
    const uint32_t ink = cached_shade_ramp(p.dark())[0];
    uint32_t salt = 4;
    for (const float row : {1.02F, 1.16F, 1.3F}) {
        const Steps letters(-0.34F * s, s * (0.1F + 0.24F * kit::hash_noise2(p.seed, salt++)), 0.06F);
        for (float x = letters.start; x < letters.end; x += letters.step) p.point(ink, x, 0.13F, row * s);
    }
}

void well(const Prefab& p) {
    const float s = p.size;
    p.lathe(p.colour, MaterialKind::stone, {}, 0.72F * s, Taper{0.62F * s});
    p.disc(cached_shade_ramp(rgb(56, 86, 106))[1], {0, 0, 0.72F * s + FULL_TO_THE_BRIM}, 0.46F * s);
    for (const float x : {-0.58F, 0.58F}) {
        p.box(rgb(116, 84, 60), around(x * s, 0.06F), around(0, 0.06F), {0, 1.75F * s}, 2);
    }
    p.box(rgb(96, 70, 52), around(0, 0.6F * s), around(0, 0.03F), {1.42F * s, 1.48F * s}, 2);
    const RoofSpec roof = {0.42F * s, RoofShape::gable};
    kit::draw_dome(p.context, MaterialKind::tile, rgb(160, 92, 72), p.at.x - 0.85F * s, p.at.y - 0.56F * s,
                   p.at.x + 0.85F * s, p.at.y + 0.56F * s, p.at.z + 1.72F * s,
                   [&](float u, float v) { return kit::roof_height(roof, u, v); });
}

namespace {

void cart_wheel(const Prefab& p, float y) {
    constexpr float HUB = 0.34F;
    const Ramp ramp = cached_shade_ramp(p.dark());
    for (float angle = 0; angle < 2.0F * math::PI; angle += 0.03F) {
        const float along = std::cos(angle);
        const float up = std::sin(angle);
        p.point(ramp[2], 0.33F * along, y, HUB + 0.33F * up);
        p.point(ramp[1], 0.29F * along, y, HUB + 0.29F * up);
        const float quarters = 4.0F * angle / (2.0F * math::PI);
        if (quarters - std::trunc(quarters) >= 0.05F) continue;
        for (float spoke = 0; spoke < 0.3F; spoke += 0.05F) p.point(ramp[1], spoke * along, y, HUB + spoke * up);
    }
}

} // namespace

void cart(const Prefab& p) {
    const float s = p.size;
    const float end = -0.62F * s;
    p.box(p.colour, around(0, 0.62F * s), around(0, 0.36F * s), {0.42F, 0.68F}, p.grain());
    p.box(p.dark(), {end - 0.75F * s, end}, around(0, 0.05F), {0.42F, 0.5F}, 1);
    for (const float y : {-0.42F, 0.42F}) cart_wheel(p, y * s);
    kit::draw_prefab(p.context, PropKind::sack, p.at + Vec3{0.1F, 0, 0.68F}, 0.7F * s, {}, p.seed + 1);
}

void bollard(const Prefab& p) {
    const float radius = 0.11F * p.size;
    p.lathe(p.colour, {}, 0.62F * p.size, Taper{radius * 1.1F, radius * -0.28F});
}

namespace {

// Striped cloth that slopes down toward the front.
void stall_awning(const Prefab& p, float length, float depth) {
    const float s = p.size;
    const uint32_t stripes[] = {cached_shade_ramp(p.colour)[3], cached_shade_ramp(rgb(240, 232, 214))[3]};
    const Steps xs(-length - 0.14F, length + 0.14F, 0.06F);
    const Steps ys(-depth - 0.14F, depth + 0.14F, 0.06F);
    for (float x = xs.start; x <= xs.end; x += xs.step) {
        const uint32_t stripe = stripes[num::to_i32(std::floor((x + length) * 2.4F)) & 1];
        for (float y = ys.start; y <= ys.end; y += ys.step) {
            p.point(stripe, x, y, 1.95F * s + 0.16F - 0.26F * (y + depth) / (2.0F * depth + 0.28F));
        }
    }
}

} // namespace

void market_stall(const Prefab& p) {
    const float s = p.size;
    const float length = 1.1F * s;
    const float depth = 0.56F * s;
    p.box(rgb(146, 104, 68), around(0, length), around(0, depth), {0, 0.78F * s}, p.grain());
    for (const float x : {-0.92F, 0.92F}) {
        for (const float y : {-0.82F, 0.82F}) {
            p.box(rgb(110, 78, 52), around(x * length, 0.05F), around(y * depth, 0.05F), {0, 1.95F * s}, 1);
        }
    }
    const Span goods = {-0.24F * s, 0.26F * s};
    p.box(rgb(224, 174, 72), {-0.68F * s, -0.12F * s}, goods, {0.78F * s, 1.08F * s}, 2);
    p.box(rgb(108, 162, 86), {0.1F * s, 0.66F * s}, goods, {0.78F * s, 1.06F * s}, 3);
    stall_awning(p, length, depth);
}

void hanging_sign(const Prefab& p) {
    constexpr uint32_t IRON = rgb(68, 66, 74);
    const float s = p.size;
    p.box(IRON, around(0, 0.045F), around(0, 0.045F), {0, 2.25F * s}, 1);
    p.box(IRON, {0, 0.82F * s}, around(0, 0.03F), {2.05F * s, 2.12F * s}, 2);
    p.box(p.colour, {0.16F * s, 0.76F * s}, around(0, 0.04F), {1.48F * s, 1.98F * s}, p.grain());
}

// --- Litter and plants ---

void firewood(const Prefab& p) {
    constexpr Vec2 PILE[] = {{-0.17F, 0.08F},   {0, 0.08F},       {0.17F, 0.08F},
                             {-0.085F, 0.22F}, {0.085F, 0.22F}, {0, 0.36F}};
    const float end = 0.42F * p.size;
    for (const auto& [y, z] : PILE) p.rod(p.colour, BallFinish::Grain, {-end, y, z}, {end, y, z}, 0.08F);
}

void pebbles(const Prefab& p) {
    scatter(6, p.grain(), 1, [&](Piece pebble) {
        const Vec2 at = pebble.place(0.8F * p.size, 0.6F * p.size);
        p.ball(p.colour, BallFinish::Grain, {at.x, at.y, 0.03F}, 0.05F + 0.07F * pebble.vary(3));
    });
}

namespace {

struct Blades {
    int count = 0;
    float reach = 0;
    float height = 0;
    bool arching = false; // else they stand stiffly
};

void tuft(const Prefab& p, const Blades& blades) {
    const Ramp ramp = cached_shade_ramp(p.colour);
    scatter(blades.count, 0.3F * p.grain(), 1, [&](Piece blade) {
        const float angle = 2.4F * blade.key;
        const float reach = blades.reach * p.size * (0.4F + 0.6F * blade.vary(1));
        const float height = blades.height * p.size * (0.6F + 0.4F * blade.vary(2));
        for (int i = 0; i <= 6; ++i) {
            const float t = static_cast<float>(i) / 6.0F;
            const float bend = blades.arching ? t * t : 0.5F * t;
            p.point(shade_of(ramp, 1 + num::to_i32(3.0F * t)), reach * bend * std::cos(angle),
                    reach * bend * std::sin(angle), height * t * (1.0F - 0.35F * bend));
        }
    });
}

} // namespace

void weeds(const Prefab& p) { tuft(p, {9, 0.2F, 0.28F}); }
void fern(const Prefab& p) { tuft(p, {16, 0.42F, 0.42F, true}); }
void reeds(const Prefab& p) { tuft(p, {10, 0.16F, 0.95F}); }

void small_flowers(const Prefab& p) {
    constexpr std::array PETALS = {rgb(232, 120, 138), rgb(244, 206, 96), rgb(238, 234, 228), rgb(158, 124, 210)};
    const auto choice = static_cast<size_t>(num::to_i32(4.0F * p.variety())) % PETALS.size();
    const Ramp petals = cached_shade_ramp(p.recoloured ? p.colour : PETALS[choice]);
    const Ramp stem = cached_shade_ramp(LEAVES);
    scatter(14, 0.7F * p.grain(), 1, [&](Piece flower) {
        const Vec2 at = flower.place(0.8F * p.size, 0.6F * p.size);
        const float height = 0.1F + 0.14F * flower.vary(3);
        p.point(stem[2], at.x, at.y, height / 2.0F);
        p.point(petals[4], at.x, at.y, height);
        p.point(petals[3], at.x + 0.06F, at.y, height);
    });
}

void mushrooms(const Prefab& p) {
    scatter(3, p.grain(), 1, [&](Piece mushroom) {
        const float scale = 0.7F + 0.6F * mushroom.vary(3);
        const Vec2 at = mushroom.place(0.45F, 0.35F);
        const float stem = 0.12F * scale;
        p.lathe(rgb(232, 224, 204), {at.x, at.y, 0}, stem, Taper{0.035F * scale});
        p.band(p.colour, {at.x, at.y, stem}, 0.09F * scale, [&](float t) { return 0.11F * scale * (1.0F - t * t); });
    });
}

void litter(const Prefab& p) {
    constexpr Vec2 SCRAP[] = {{0, 0}, {0.07F, 0}, {0.14F, 0}, {0, 0.07F}, {0.07F, 0.07F}, {0.14F, 0.07F}, {0, 0.14F}};
    const Ramp ramp = cached_shade_ramp(p.colour);
    scatter(4, p.grain(), 1, [&](Piece scrap) {
        const Vec2 corner = scrap.place(1.1F, 0.9F);
        int shade = 3;
        for (const Vec2 spot : SCRAP) {
            p.point(shade_of(ramp, shade), corner.x + spot.x, corner.y + spot.y, 0.02F);
            shade = 7 - shade;
        }
    });
}

void puddle(const Prefab& p) {
    const float half_width = 0.7F * p.size;
    const float half_depth = 0.42F * p.size;
    const float shape = 9.0F * p.variety();
    const Ramp water = cached_shade_ramp(p.colour);
    const Steps xs(-half_width, half_width, 0.06F);
    const Steps ys(-half_depth, half_depth, 0.06F);
    for (float x = xs.start; x <= xs.end; x += xs.step) {
        for (float y = ys.start; y <= ys.end; y += ys.step) {
            const float edge = std::hypot(x / half_width, y / half_depth) +
                               0.4F * (math::value_noise(shape + 3.0F * x, 3.0F * y) - 0.5F);
            if (!(edge < 0.92F)) continue;
            const bool glint = std::sin(x + 2.0F * y) > 0.75F;
            p.point(water[edge > 0.72F ? 2 : glint ? 4 : 3], x, y, 0.015F);
        }
    }
}

void rubble(const Prefab& p) {
    const float s = p.size;
    scatter(6, p.grain(), 2.3F, [&](Piece stone) {
        const Vec2 at = stone.place(1.15F * s, 0.95F * s);
        const float half = s * (0.14F + 0.22F * stone.vary(3));
        const float height = s * (0.12F + 0.24F * stone.vary(4));
        p.box(colour::scaled(p.colour, 0.86F + 0.22F * stone.vary(5)), around(at.x, half), around(at.y, half),
              {0, height}, stone.key);
    });
}

} // namespace prefab

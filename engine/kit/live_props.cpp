#include "engine/kit/live_props.h"

#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float GRAVITY = 9.8F;

// Points of an upright plane through `foot`: across it, and up in world height.
struct UprightPlane {
    RenderContext& context;
    Vec2 foot;
    bool along_x = true;

    void plot(uint32_t pixel, float across, float z) const {
        context.plot_point(pixel, foot.x + (along_x ? across : 0), foot.y + (along_x ? 0 : across), z);
    }
};

uint32_t smoke_colour(float age) {
    const float grey = 226.0F - 46.0F * age;
    return colour::pixel(num::to_u8(grey), num::to_u8(grey), num::to_u8(grey + 6.0F));
}

// Half the width of a hull, as a part of its greatest, at the squared distance `q` from its middle (1 at the ends).
float hull_taper(float q) { return std::sqrt(std::fmax(1.0F - q, 0.0F)); }

void draw_boat_hull(RenderContext& context, Vec2 centre, float time, uint32_t colour, float length) {
    constexpr uint32_t DECK = colour::pixel(85, 62, 48);
    const float wave = 1.3F * centre.x + centre.y;
    const float bob = 0.08F + 0.055F * std::sin(wave + 1.5F * time) + 0.025F * std::sin(wave + 2.7F * time);
    const float roll = 0.09F * std::sin(wave + 1.1F * time);
    const Ramp ramp = cached_shade_ramp(colour);
    const Steps along(-length / 2, length / 2, 0.05F);
    for (float u = along.start; u <= along.end; u += along.step) {
        const float q = (2 * u / length) * (2 * u / length);
        const float half_width = 0.42F * hull_taper(q);
        const float gunwale = 0.24F + 0.18F * q; // rises toward bow and stern
        const float x = centre.x + u;
        for (float v = -half_width; v <= half_width; v += 0.055F) {
            const bool deck = std::fabs(v) <= half_width - 0.07F;
            context.plot_point(deck ? DECK : ramp[v > 0 ? 4 : 3], x, centre.y + v,
                               bob + roll * v + (deck ? 0.12F : gunwale));
        }
        // Of the other side the inner face is seen, above the deck.
        for (float up = 0.04F; up < gunwale; up += 0.05F) {
            context.plot_point(ramp[up > gunwale - 0.07F ? 4 : 2], x, centre.y + half_width,
                               bob + roll * half_width + up);
            context.plot_point(ramp[2], x, centre.y - half_width, bob - roll * half_width + up);
        }
    }
}

// One row across a gondola, `u` from its middle.
struct GondolaRow {
    RenderContext& context;
    const GondolaHull& hull;
    float u = 0;
    float half_width = 0;
    float next_half_width = 0; // of the row ahead
    float sheer = 0;           // height of the rim
    bool bench = false;
    bool bow = false;

    void plot(uint32_t pixel, float v, float z) const {
        const Vec2 at = hull.centre + hull.forward * u + hull.side * v;
        context.plot_point(pixel, at.x, at.y, hull.bob + hull.roll * v + z);
    }

    void draw_deck() const {
        constexpr float WATERLINE = 0.08F;
        const uint32_t inside = bench ? hull.bench_ramp[2] : hull.floor_ramp[2];
        for (float v = -half_width; v <= half_width; v += 0.065F) {
            if (std::fabs(v) <= half_width - 0.08F) {
                plot(inside, v, WATERLINE + (bench ? 0.24F : 0.11F));
                if (bench) plot(inside, v, WATERLINE + 0.175F); // its side
            } else {
                plot(bow ? hull.bench_ramp[4] : hull.hull_ramp[v > 0 ? 4 : 3], v, WATERLINE + sheer);
            }
        }
    }

    // They reach to where those of the next row begin: near bow and stern that is more than a pixel away.
    void draw_walls() const {
        const int steps = std::max(num::to_i32(std::ceil(std::fabs(next_half_width - half_width) / 0.065F)), 1);
        for (int i = 0; i < steps; ++i) {
            const float out = mix(half_width, next_half_width, static_cast<float>(i) / static_cast<float>(steps));
            for (const float v : {-out, out}) {
                for (float up = 0.04F; up < sheer; up += 0.065F) {
                    plot(hull.hull_ramp[up > sheer - 0.08F ? 4 : v > 0 ? 3 : 1], v, 0.06F + up);
                }
            }
        }
    }
};

} // namespace

namespace kit {

void draw_smoke_plume(RenderContext& context, Vec3 base, float wind, float time) {
    constexpr int PUFFS = 14;
    for (int i = 0; i < PUFFS; ++i) {
        const auto puff = static_cast<float>(i);
        const float age = num::fraction(0.32F * time + puff / PUFFS);
        const Vec3 centre = base + Vec3{1.3F * wind * age * age + 0.22F * age * std::sin(1.7F * time + puff),
                                        0.18F * age * std::cos(time + 2 * puff), 3 * age};
        const float radius = 0.08F + 0.26F * age;
        for (const Vec2 offset : {Vec2{0, 0}, {radius, 0}, {-radius, 0}, {0, radius}, {0, -radius}}) {
            const bool thinned = age >= 0.55F && (num::to_i32(10 * offset.x) + i) % 2 != 0;
            if (!thinned) context.plot_point(smoke_colour(age), centre.x + offset.x, centre.y, centre.z + offset.y);
        }
    }
}

void draw_turning_blades(RenderContext& context, const TurningBlades& blades) {
    const UprightPlane plane = {context, {blades.hub.x, blades.hub.y}, blades.along_x};
    const uint32_t spar = blades.spar_colour | colour::OPAQUE, cloth = blades.cloth_colour | colour::OPAQUE;
    const Steps out(0, blades.length, 0.045F);
    for (int i = 0; i < blades.count; ++i) {
        const float angle = blades.angle + 2 * math::PI * static_cast<float>(i) / static_cast<float>(blades.count);
        const float cosine = std::cos(angle), sine = std::sin(angle);
        for (float d = out.start; d <= out.end; d += out.step) {
            plane.plot(spar, cosine * d, blades.hub.z + sine * d);
            if (!(blades.cloth_width > 0.05F && d > 0.22F * blades.length)) continue;
            const uint32_t pixel = num::fraction(3 * d) < 0.18F ? spar : cloth; // the lattice under the cloth
            for (float e = 0.05F; e < blades.cloth_width; e += 0.05F) {
                plane.plot(pixel, cosine * d - sine * e, blades.hub.z + sine * d + cosine * e);
            }
        }
    }
}

void draw_waterwheel(RenderContext& context, bool along_x, uint32_t colour, Vec2 at, float radius, float time) {
    const Ramp ramp = cached_shade_ramp(colour);
    const float axle = 0.86F * radius; // the wheel dips into the water
    draw_turning_blades(context, {.hub = {at.x, at.y, axle}, .along_x = along_x, .count = 8, .length = radius,
                                  .angle = -0.9F * time, .spar_colour = ramp[2], .cloth_colour = ramp[3]});
    const UprightPlane plane = {context, at, along_x};
    for (float angle = 0; angle < 2 * math::PI; angle += 0.025F) {
        const float cosine = std::cos(angle), sine = std::sin(angle);
        for (const float rim : {radius, 0.72F * radius}) plane.plot(ramp[3], cosine * rim, axle + sine * rim);
    }
    for (int i = 0; i < 7; ++i) {
        const auto drop = static_cast<float>(i);
        const float fall = std::fmod(1.4F * time + 0.37F * drop, 1.0F);
        const float z = std::fmax(axle - GRAVITY / 2 * fall * fall, 0.05F);
        plane.plot(colour::pixel(202, 232, 242), 0.85F * radius + (drop - 3) * 0.12F, z);
    }
}

void draw_fountain_spray(RenderContext& context, Vec3 spout, float time) {
    constexpr float UPWARD = 3.2F;
    constexpr float FLIGHT = 0.6530612F; // seconds until a drop is down again
    constexpr float GOLDEN_ANGLE = 2.399F;
    for (int i = 0; i < 34; ++i) {
        const auto drop = static_cast<float>(i);
        const float speed = 0.38F + 0.28F * math::hash2(drop, 2);
        const float angle = GOLDEN_ANGLE * drop;
        const float t = std::fabs(std::fmod(time + 0.083F * drop, FLIGHT));
        context.plot_point(i % 2 == 0 ? colour::pixel(214, 238, 246) : colour::pixel(166, 214, 232),
                           spout.x + t * speed * std::cos(angle), spout.y + t * speed * std::sin(angle),
                           spout.z + UPWARD * t - GRAVITY / 2 * t * t);
    }
}

void draw_hanging_lantern(RenderContext& context, uint32_t colour, Vec3 pivot, float wind, float time) {
    constexpr float CORD = 0.65F;
    constexpr float PERIOD = 1.6181676F; // of a pendulum with this cord
    const float swing = (0.1F + 0.09F * wind) * std::sin(pivot.x + 2 * math::PI * time / PERIOD);
    const Vec3 top = pivot + Vec3{CORD * std::sin(swing), 0, -CORD * std::cos(swing)};
    for (int i = 0; i < 16; ++i) {
        const Vec3 at = mix(pivot, top, static_cast<float>(i) / 15);
        context.plot_point(colour::pixel(70, 58, 50), at.x, at.y, at.z);
    }
    draw_ball_chain(context, colour, BallFinish::Gloss, top - Vec3{0, 0, 0.08F}, top - Vec3{0, 0, 0.28F}, 0.11F, 0.09F);
    context.plot_point(colour::pixel(255, 244, 196), top.x, top.y + 0.13F, top.z - 0.18F);
}

void draw_bobbing_boat(RenderContext& context, uint32_t colour, Vec2 centre, float length, float time) {
    {
        const InkScope ink(context, own_or_tinted_tag(context, colour, 0xC7));
        draw_boat_hull(context, centre, time, colour, length);
    }
    context.cast_shadow_blob(1, centre.x, centre.y, 0.1F, 0.45F, 0.5F);
}

void draw_gondola_hull(RenderContext& context, const GondolaHull& hull) {
    const float half = hull.length / 2;
    const Steps along(-half, half, 0.065F);
    const auto half_width_at = [half](float u) { return 0.48F * hull_taper((u / half) * (u / half)); };
    for (float u = along.start; u <= along.end; u += along.step) {
        const float q = (u / half) * (u / half);
        const GondolaRow row = {.context = context,
                                .hull = hull,
                                .u = u,
                                .half_width = half_width_at(u),
                                .next_half_width = half_width_at(u + along.step),
                                .sheer = 0.28F + 0.22F * q,
                                .bench = std::fabs(u - 0.15F) < 0.08F || std::fabs(u + 0.42F * half) < 0.08F,
                                .bow = u / half > 0.72F};
        row.draw_deck();
        row.draw_walls();
    }
}

} // namespace kit

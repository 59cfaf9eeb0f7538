/*
 * Draws, in each frame, the parts of the scene that move or glow, from the lists of spots held in
 * the cart. draw_scenery runs one pass for each kind of spot; each pass skips what is out of view
 * and puts pixels into frame.core, lights into the frame, or both. The lists are only read:
 * positions are worked out afresh from the frame's time and wind, with the spot's index often
 * shifting the phase so that neighbours don't move in step. Lamps and windows share the places
 * that take_lamp hands out, so lamps go first and windows get what is left.
 */
#include "engine/cart/core/frame.h"

#include "engine/base/table.h"
#include "engine/record/record.h"
#include "engine/render/math.h"

#include <algorithm>
#include <array>

namespace core_cart {
namespace {

using pixel_core::walk_line;

constexpr uint8_t HERE = 112; // the depth of most things that move

// --- Lamps ---

void draw_lantern(CoreFrame& frame, const LightSpot& spot, float swing, float intensity) {
    PixelCore& core = frame.core;
    // The swing is an angle from straight down, so the lantern moves on an arc and its cord keeps
    // its length. With a hang of 34 and a swing of 0.1 it goes 3.4 columns aside and rises by
    // about 0.2 of a row.
    const float x = spot.x + spot.hang * std::sin(swing);
    const float y = spot.y + spot.hang * std::cos(swing);
    const int32_t column = num::round_to_i32(x);
    const int32_t row = num::round_to_i32(y);
    core.draw_line(0x262220, HERE, 0, spot.x, spot.y, x, y - 5, 0.5F, SHINY);
    core.fill_bevel_rect(column - 4, row - 6, 9, 2, 0x2E2A28, BevelProfile::Framed, HERE, 0, SHINY);
    core.fill_bevel_rect(column - 3, row + 5, 7, 2, 0x2E2A28, BevelProfile::Framed, HERE, 0, SHINY);
    core.fill_ellipse(column, row, 4, 5, spot.colour, HERE, 145, 0);
    // The bright middle is one layer nearer than the body, or the body could hide it.
    core.fill_ellipse(column, row, 2, 3, 0xFFF8E0, HERE - 1, 220, 0);
    // Without a lamp's place it still lights itself.
    frame.add_lantern_light(x, y, spot.colour, frame.take_lamp() ? spot.radius : 0, intensity);
}

void draw_standing_lamp(CoreFrame& frame, const LightSpot& spot, float index, float swing, float intensity) {
    PixelCore& core = frame.core;
    const int32_t x = num::round_to_i32(spot.x + 4 * swing);
    const int32_t y = num::round_to_i32(spot.y);
    // Runs from 85 in full light to 220 in full darkness. The middle pixel adds 25, with a cap at
    // 255 so that the cast to 8 bits can't wrap.
    const uint8_t glow = num::to_u8(135 * frame.darkness() + 85);
    core.fill_bevel_rect(x - 2, y - 2, 5, 5, 0x262228, BevelProfile::Framed, HERE, 0, SHINY);
    core.fill_bevel_rect(x - 1, y - 1, 3, 3, spot.colour, BevelProfile::Flat, HERE - 1, glow, 0);
    core.plot(x, y, {.albedo = 0xFFF8DC,
                     .layer = HERE - 2,
                     .emission = static_cast<uint8_t>(std::min(glow + 25, 255))});
    // The test for day comes first, so no lamp's place is taken by day. The light below stays at
    // the spot itself and doesn't sway with the head.
    if (frame.is_day() || !frame.take_lamp()) return;
    frame.add_light({.x = spot.x,
                     .y = spot.y + 4,
                     .radius = spot.radius,
                     .intensity = 0.9F * intensity,
                     .squash = 0.72F,
                     .flicker = 0.07F,
                     .phase = 1.9F * index,
                     .min_layer = 26,
                     .max_layer = 255,
                     .falloff = 1},
                    spot.colour);
}

void draw_lamps(CoreFrame& frame) {
    const float t = frame.time;
    for (size_t i = 0; i < frame.cart.lights.size(); ++i) {
        const LightSpot& spot = frame.cart.lights[i];
        const float column = spot.x - frame.cart.camera_x;
        // The margin is 96 columns on either side of a view 360 wide, more than the radius of 80
        // to 84 that props.cpp gives its lamps, so their light can reach in while the lamp is
        // still outside. Written as a negated test, it also skips a column that is not a number.
        if (!(column > -96 && column < 456)) continue;
        const auto index = static_cast<float>(i);
        const float swing = 0.06F * std::sin(1.45F * t + 1.7F * index) + 0.05F * frame.gust(spot.x);
        // From 0.35 in full light to 1.45 in full darkness, with a flicker of 7 percent either
        // way.
        const float intensity = (1.1F * frame.darkness() + 0.35F) * (1 + 0.07F * std::sin(5 * t + 2.1F * index));
        if (spot.hanging) {
            draw_lantern(frame, spot, swing, intensity);
        } else {
            draw_standing_lamp(frame, spot, index, swing, intensity);
        }
    }
}

void light_windows(CoreFrame& frame) {
    if (frame.is_day()) return;
    for (const WindowGlow& window : frame.cart.window_glows) {
        const float column = window.x - frame.cart.camera_x;
        // This test stands before take_lamp so that windows out of sight use up no places. Once a
        // place is refused the loop ends, and later windows in the list stay unlit.
        if (!(column > -72 && column < 432)) continue;
        if (!frame.take_lamp()) return;
        frame.add_light({.x = window.x,
                         .y = window.y,
                         .radius = 48,
                         .intensity = 0.42F * frame.darkness(),
                         .phase = 0.13F * window.x + 0.07F * window.y,
                         .min_layer = 26,
                         .max_layer = 144,
                         .falloff = 1},
                        window.colour);
    }
}

// --- In the wind ---

void draw_pennants(CoreFrame& frame) {
    for (size_t i = 0; i < frame.cart.pennants.size(); ++i) {
        const Pennant& cloth = frame.cart.pennants[i];
        if (!frame.in_view(cloth.x, -24, 384)) continue;
        const float phase = 4.5F * frame.time + static_cast<float>(i);
        // The cloth flies left only in a gust below zero; in still air it points right.
        const float length = frame.gust(cloth.x) < 0 ? -cloth.length : cloth.length;
        // The first point is tied to the pole. Further out the wave grows, from 1.2 to 2 to 2.4
        // rows, and lags more, so the ripple runs from the pole to the tip.
        const std::array<Vec2, 4> points = {{
            {cloth.x, cloth.y},
            {cloth.x + 0.35F * length, cloth.y + 1.5F + 1.2F * std::sin(phase)},
            {cloth.x + 0.72F * length, cloth.y + 2.5F + 2 * std::sin(phase - 1.1F)},
            {cloth.x + length, cloth.y + 3 + 2.4F * std::sin(phase - 2.1F)},
        }};
        frame.core.stroke_polyline(points, cloth.colour, 3.2F, 1.4F, cloth.shade_colour, HERE);
    }
}

void draw_sail(PixelCore& core, Vec2 from, Vec2 to) {
    // Each step stamps a small cross of five pixels. The four outer ones have normals that lean 40
    // outwards, so the strip takes light as if it were rounded.
    walk_line(from, to, [&](int32_t x, int32_t y) {
        GPixel cloth{.albedo = 0xD8CEB4, .layer = HERE};
        core.plot(x, y, cloth);
        cloth.normal_x = -40;
        core.plot(x - 1, y, cloth);
        cloth.normal_x = 40;
        core.plot(x + 1, y, cloth);
        cloth.normal_x = 0;
        cloth.normal_y = -40;
        core.plot(x, y - 1, cloth);
        cloth.normal_y = 40;
        core.plot(x, y + 1, cloth);
    });
}

void draw_wheels(CoreFrame& frame) {
    PixelCore& core = frame.core;
    for (const CoreWheel& wheel : frame.cart.wheels) {
        if (!frame.in_view(wheel.x, -40, 400)) continue;
        // Time alone times the speed of this moment would throw the sails about, ever more wildly.
        const float turned = wheel.windmill ? 0.6F * frame.wind_run(wheel.x) + 0.7F * frame.time : 1.3F * frame.time;
        const Vec2 hub{wheel.x, wheel.y};
        // Four spokes a quarter turn apart. A windmill's sail runs beside its spoke, 4 pixels off,
        // from 35 percent of the way out to the tip: with radius 20 and the spoke pointing right,
        // it covers columns 7 to 20 from the hub, 4 rows below it.
        for (int k = 0; k < 4; ++k) {
            const float angle = turned + static_cast<float>(k) * (math::PI / 2);
            const Vec2 along{std::cos(angle), std::sin(angle)};
            const Vec2 tip = hub + along * wheel.radius;
            walk_line(hub, tip, [&](int32_t x, int32_t y) { core.plot(x, y, {.albedo = 0x5C3C24, .layer = HERE}); });
            if (!wheel.windmill) continue;
            const Vec2 aside = Vec2{-along.y, along.x} * 4;
            draw_sail(core, mix(hub, tip, 0.35F) + aside, tip + aside);
        }
        core.fill_ellipse(num::to_i32(wheel.x), num::to_i32(wheel.y), 3, 3, 0x3A2A20, HERE - 1, 0, SHINY);
    }
}

// --- Fountains and smoke ---

void draw_fountains(CoreFrame& frame) {
    for (const Vec2 spout : frame.cart.fountain_points) {
        if (!frame.in_view(spout.x, -24, 384)) continue;
        for (int k = 0; k < 6; ++k) {
            // The share of its flight that a drop has done, from 0 up to 1, when it starts again.
            // Six drops 0.17 apart fill the cycle almost evenly.
            const float p = num::after_point(1.6F * frame.time + 0.17F * static_cast<float>(k));
            const float x = k % 2 == 0 ? spout.x + 9 * p : spout.x - 9 * p;
            // A drop rises barely half a row, at p near 0.19, and then falls to 10 rows below the
            // spout. Even drops go right and odd ones left, up to 9 columns.
            const float y = spout.y + 16 * p * p - 6 * p;
            frame.core.plot(
                num::to_i32(x), num::to_i32(y),
                {.albedo = 0xBCE6EA, .layer = HERE - 2, .normal_y = -60, .emission = 45, .material = WATERY});
        }
    }
}

void draw_puff(PixelCore& core, int32_t x, int32_t y, float age, uint32_t colour) {
    GPixel pixel{.albedo = colour, .layer = 130, .material = LEAFY};
    if (age >= 0.72F) return core.plot(x, y, pixel);
    // The puff swells and then thins out: 5 pixels at first, 7 from age 0.35, 13 past 0.5, and a
    // single one from 0.72. Neither half size is ever 0, so the divisions below hold.
    const int32_t half_width = age >= 0.35F ? 2 : 1;
    const int32_t half_height = age > 0.5F ? 2 : 1;
    for (int32_t dy = -half_height; dy <= half_height; ++dy) {
        for (int32_t dx = -half_width; dx <= half_width; ++dx) {
            const float u = static_cast<float>(dx) / static_cast<float>(half_width);
            const float v = static_cast<float>(dy) / static_cast<float>(half_height);
            if (u * u + v * v > 1) continue;
            pixel.normal_x = pixel_core::to_normal(105 * u);
            pixel.normal_y = pixel_core::to_normal(105 * v);
            core.plot(x + dx, y + dy, pixel);
        }
    }
}

void draw_smoke(CoreFrame& frame) {
    struct Shades {
        uint32_t fresh = 0;
        uint32_t old = 0;
    };
    constexpr auto BY_STYLE = table_by_kind<TimeOfDay::day, Shades>({
        {TimeOfDay::night, {0x364A54, 0x223640}},
        {TimeOfDay::sunset, {0x8E6C6A, 0x5C4252}},
        {TimeOfDay::day, {0xC4CCC2, 0x9AA89E}},
    });
    const Shades shades = BY_STYLE[static_cast<size_t>(frame.cart.style)];
    const float t = frame.time;
    for (size_t i = 0; i < frame.cart.smoke_points.size(); ++i) {
        const Vec2 chimney = frame.cart.smoke_points[i];
        if (!frame.in_view(chimney.x, -48, 408)) continue;
        // Even in still air the smoke leans 8 columns to the right by the end of its rise.
        const float drift = 16 * frame.gust(chimney.x) + 8;
        for (int puff = 0; puff < 7; ++puff) {
            const auto k = static_cast<float>(puff);
            // Seven puffs about a seventh of a cycle apart make a steady stream, and a cycle lasts
            // about 3.6 seconds.
            const float p = num::after_point(0.17F * static_cast<float>(i) + 0.28F * t + 0.143F * k);
            const float sway = std::sin(1.1F * k + 1.6F * t + 5.2F * p);
            // The drift grows with the square of p, so smoke leaves the chimney almost upright and
            // bends over later, while the sway widens from 1.2 to 3.6 columns.
            const int32_t x = num::to_i32(chimney.x + drift * (p * p) + (2.4F * p + 1.2F) * sway);
            const int32_t y = num::to_i32(chimney.y - 22 * p);
            draw_puff(frame.core, x, y, p, p < 0.45F ? shades.fresh : shades.old);
        }
    }
}

} // namespace

void draw_scenery(CoreFrame& frame) {
    draw_lamps(frame);
    light_windows(frame);
    draw_pennants(frame);
    draw_wheels(frame);
    draw_fountains(frame);
    draw_smoke(frame);
}

} // namespace core_cart

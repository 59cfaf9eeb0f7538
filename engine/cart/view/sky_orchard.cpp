// What moves on and around the sky orchard: clouds, grass, wheat, water, the bridge and the windmill.
#include "engine/cart/sky_orchard/sky_orchard.h"

#include "engine/base/number.h"
#include "engine/cart/sky_orchard/overlays.h"
#include "engine/cart/view/view.h"
#include "engine/figure/phase.h"
#include "engine/kit/greenery.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"
#include "engine/render/screen_passes.h"

#include <array>
#include <cmath>

namespace sky_orchard {

namespace {

constexpr float DIAGONAL = 0.707F; // the ground's axes lie askew on the screen

// --- Clouds ---

// Clouds drift along lines that run from left to right on the screen.
struct CloudBand {
    float line; // toward the viewer
    float z;
    float period; // between two clouds
    float scale;
    float seed;
    float start;
    float from;
    float to;
};
constexpr std::array<CloudBand, 5> CLOUD_BANDS = {{
    {-28.5F, 3.8F, 34, 1.58F, 1, 4, -36, 36},
    {-15.5F, 1.4F, 38, 1.22F, 2, 17, -38, 38},
    {3.5F, -1.8F, 40, 1.48F, 3, 26, -40, 40},
    {23.2F, -7.4F, 28, 1.36F, 4, 9, -34, 34},
    {28.5F, -10.4F, 36, 1.15F, 5, 21, -30, 30},
}};

void draw_cloud(RenderContext& context, Vec3 centre, float scale, float seed) {
    const auto ball = [&](uint32_t colour, Vec3 at, float radius) {
        context.draw_ball(colour, BallFinish::Solid, at.x, at.y, at.z, radius);
    };
    for (int i = 0; i < 7; ++i) {
        const double key = 127.1 * double{seed + static_cast<float>(i)};
        const float toward_viewer = 0.8F * (kit::scatter(key, 1153.29) - 0.5F);
        const float across = static_cast<float>(i - 3) / 3;
        const float fullness = std::fmax(1 - 0.72F * across * across, 0.32F);
        const float radius = fullness * (0.3F * kit::scatter(key, 2275.41) + 0.78F) * scale;
        const Vec3 at = centre + Vec3{DIAGONAL * (toward_viewer + 3.2F * across),
                                      DIAGONAL * (toward_viewer - 3.2F * across), 0.52F * (fullness - 0.4F)} * scale;
        ball(colour::rgb(212, 202, 236), at - Vec3{0, 0, 0.1F} * scale, 1.02F * radius);
        ball(colour::rgb(236, 230, 248), at + Vec3{0, 0, 0.08F} * scale, 0.9F * radius);
        ball(colour::rgb(254, 251, 255), at + Vec3{-0.06F, -0.06F, 0.22F} * scale, 0.72F * radius);
    }
}

void draw_clouds(RenderContext& context, const CloudBand& band, float time) {
    const float drift = std::fmod(figure::phase_of(0.08F * time) * band.period + band.start, band.period);
    for (int k = 0;; ++k) {
        const float slot = band.from - band.period + static_cast<float>(k) * band.period;
        if (slot > band.to + band.period) return;
        const float along = drift + slot;
        if (along < band.from || along > band.to) continue;
        const float x = DIAGONAL * (band.line + along);
        const float y = DIAGONAL * (band.line - along);
        if (band.z > -4.5F && on_island(x, y, -6)) continue; // only the low ones pass under it
        const float reach = 4 * band.scale;
        if (!box_on_screen(context, {x - reach, x + reach, y - reach, y + reach}, band.z - 1.5F, band.z + 2, 24)) {
            continue;
        }
        draw_cloud(context, {x, y, band.z}, band.scale, 0.37F * static_cast<float>(k % 2) + band.seed);
    }
}

// --- Grass ---

struct Terrace {
    Area area;
    float z;
};
constexpr std::array<Terrace, 4> TERRACES = {{
    {{-15.2F, -8.4F, -13.2F, 0.8F}, 3.375F},
    {{2.4F, 14, -3.8F, 0.9F}, 3.375F},
    {{-0.8F, 13.4F, 4.2F, 9.8F}, 0.175F},
    {{1, 12.2F, 12.8F, 15.2F}, 0.175F},
}};

void draw_blade(RenderContext& context, float x, float y, float z, float wind) {
    const float kind = math::hash2(num::floor(2.5F * x), num::floor(2.5F * y));
    if (!(kind > 0.65F) || stream_depth(x, y) > 0 || lake_depth(x, y) > 0) return;
    const float sway = std::sin(0.34F * x + 0.28F * y - wind);
    const uint32_t pixel = kind > 0.965F  ? colour::pixel(248, 246, 224) // flowers
                           : kind > 0.93F ? colour::pixel(198, 164, 236)
                           : sway > 0.22F ? colour::pixel(202, 228, 92)
                                          : colour::pixel(142, 184, 58);
    const float lean = 0.22F * DIAGONAL * sway;
    context.plot_point(pixel, x + lean, y - lean, z);
    context.plot_point(pixel, x + lean + 0.08F, y - lean - 0.06F, z);
}

void draw_grass(RenderContext& context, const Terrace& terrace, float wind) {
    constexpr float SPACING = 0.56F;
    const auto& [area, z] = terrace;
    if (!box_on_screen(context, area, z - 0.1F, z + 0.1F, 4)) return;
    for (float x = area.x0; x <= area.x1; x += SPACING) {
        for (float y = area.y0; y <= area.y1; y += SPACING) draw_blade(context, x, y, z, wind);
    }
}

void draw_wheat(RenderContext& context, float wind) {
    constexpr float FIELD = 5.31F;
    if (!box_on_screen(context, {3.6F, 11.4F, -17.6F, -12.8F}, FIELD, 6.41F, 10)) return;
    draw_wheat_tufts(context, wheat_tufts(), wind, FIELD);
}

// --- Water ---

void draw_water(RenderContext& context, float wind) {
    draw_water_points(context, water_surface_points(), false, STREAM, 2.48F, wind);
    draw_water_points(context, waterfall_points(), true, LAKE, -0.78F, wind);
}

// Falling water is foam; between two heights it is clear, with bands of foam that run down.
struct Fall {
    float radius; // at its top; it widens by 0.07
    float clear_from;
    float clear_to;
    float bands;
    float foam_above; // of a wave from -1 to 1
    uint32_t clear_colour;
};
constexpr Fall SPRING = {0.16F, -0.35F, 2.32F, 4.2F, 0.48F, colour::rgb(56, 214, 238)};
constexpr Fall CLIFF_FALL = {0.18F, -7.5F, -3.1F, 4.4F, 0.46F, colour::rgb(62, 218, 240)};

void draw_fall(RenderContext& context, const Fall& fall, Vec3 top, Vec3 foot, float wind) {
    for_each_ball(top, foot, fall.radius, fall.radius + 0.07F, [&](Vec3 at, float radius) {
        const bool clear = at.z > fall.clear_from && at.z < fall.clear_to &&
                           std::sin(2 * wind + fall.bands * at.z) <= fall.foam_above;
        context.draw_ball(clear ? fall.clear_colour : colour::rgb(244, 255, 255), BallFinish::Solid, at.x, at.y, at.z,
                          radius);
    });
}

void draw_spring(RenderContext& context, float time, float wind) {
    if (!box_on_screen(context, {-9, -4, -2, 1.8F}, -1, 2.98F, 16)) return;
    for (int j = 0; j < 9; ++j) {
        const float x = -7.45F + 0.28F * static_cast<float>(j);
        draw_fall(context, SPRING, {x, -1.5F, 2.48F}, {x, -0.55F, -0.82F}, wind);
    }
    draw_arc_droplets(context, time, wind);
}

void draw_cliff_waterfall(RenderContext& context, float time, float wind) {
    if (!box_on_screen(context, {-9.2F, -4.8F, 18.5F, 22.5F}, -9, -1.5F, 20)) return;
    for (int j = 0; j < 9; ++j) {
        const float x = -7.8F + 0.24F * static_cast<float>(j);
        const Vec3 edge = {x, 20.85F, -2.75F};
        draw_ball_chain(context, colour::rgb(112, 236, 248), BallFinish::Solid, {x, 18.8F, -1.95F}, edge, 0.16F, 0.19F);
        draw_fall(context, CLIFF_FALL, edge, {x, 21.35F, -8.55F}, wind);
    }
    draw_rising_puffs(context, time, wind);
}

// --- Bridge and windmill ---

// Whoever walks on what was drawn with the tag in force casts a shadow there.
void receive_shadows(RenderContext& context, const SeenBox& box) {
    const auto pixel = [](float at, int end) { return num::clamp(num::to_i32(at), 0, end); };
    const uint32_t tag = context.ink_tag;
    const int left = pixel(box.left, FRAME_WIDTH), right = pixel(box.right + 1, FRAME_WIDTH);
    for (int y = pixel(box.top, FRAME_HEIGHT); y < pixel(box.bottom + 1, FRAME_HEIGHT); ++y) {
        for (int x = left; x < right; ++x) {
            if (context.frame_tags.at(x, y) == tag) context.receiver_mask.at(x, y) = MOVING_RECEIVER;
        }
    }
}

void draw_bridge(RenderContext& context, float wind) {
    constexpr uint32_t PLANKS = colour::rgb(164, 108, 64);
    constexpr Area AREA = {-11.2F, -1, 1, 5.8F};
    if (!box_on_screen(context, AREA, 2.4F, 5.2F, 12)) return;
    const InkScope ink(context, kit::own_or_tinted_tag(context, PLANKS, 0xA9));
    draw_arch_bridge(context, 0.1F * std::sin(wind + 0.4F), 0.04F * std::sin(2 * wind), PLANKS);
    receive_shadows(context, seen_box(context, AREA, 2.4F, 5.2F));
}

void draw_sail(RenderContext& context, Vec3 hub, float angle) {
    const float cos = std::cos(angle);
    const float sin = std::sin(angle);
    const Vec3 outward = {DIAGONAL * cos, -DIAGONAL * cos, sin};
    const Vec3 across = {-DIAGONAL * sin, DIAGONAL * sin, cos};
    draw_shadowed_chain(context, [](float) { return colour::rgb(138, 76, 46); }, hub, hub + outward * 3.45F, 0.11F,
                        0.085F);
    for (int strip = 2; strip <= 8; ++strip) {
        const Vec3 start = hub + outward * (static_cast<float>(strip) / 8 * 3.35F);
        draw_shadowed_chain(context, [](float) { return colour::rgb(238, 126, 72); }, start, start + across * 0.84F,
                            0.16F, 0.16F);
    }
}

void draw_windmill(RenderContext& context, float time) {
    constexpr Vec3 HUB = {2.18266F, -14.517341F, 9.57F};
    if (!box_on_screen(context, {-3.5F, 5, -20.2F, -11.7F}, 6.15F, 13.65F, 16)) return;
    const GroundScope ground(context, ground_height(HUB.x, HUB.y));
    for (int k = 0; k < 4; ++k) draw_sail(context, HUB, 0.55F * time + 0.42F + static_cast<float>(k) * math::PI / 2);
    context.draw_ball(colour::rgb(138, 76, 46), BallFinish::Matte, HUB.x, HUB.y, HUB.z, 0.3F);
}

} // namespace

void draw_set_piece(RenderContext& context, float time) {
    const float wind = 1.4F * time;
    const uint32_t tag = kit::own_tag_or(context, INK_NEVER);
    {
        const InkScope ink(context, tag);
        for (const CloudBand& band : CLOUD_BANDS) draw_clouds(context, band, time);
        for (const Terrace& terrace : TERRACES) draw_grass(context, terrace, wind);
        draw_wheat(context, wind);
        draw_water(context, wind);
        draw_spring(context, time, wind);
        draw_cliff_waterfall(context, time, wind);
    }
    draw_bridge(context, wind); // the only piece with outlines
    const InkScope ink(context, tag);
    draw_windmill(context, time);
}

} // namespace sky_orchard

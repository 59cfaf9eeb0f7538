/*
 * Draws what moves in a scene: redraw_animated brings back the baked world, then adds one kind of
 * particles over it, chosen by the scene's style for the two panoramas and through a table for the
 * others. Nothing is kept between frames: positions, sizes and blinking are worked out anew from
 * the time and the particle's index, so there is nothing to reset or to step forward. The
 * panoramas' particles are flat rectangles in canvas coordinates; the others are points, balls and
 * chains in the scene's space.
 */
#include "engine/render/ball_chain.h"
#include "engine/base/table.h"
#include "engine/render/render_context.h"
#include "engine/theme/pellago/panorama.h"
#include "engine/theme/pellago/scene.h"
#include "engine/ui/draw.h"

#include <array>
#include <cmath>

namespace theme_pellago {

namespace {

// --- On the panoramas ---

void draw_water_glints(Canvas& canvas, float time) {
    for (int i = 1; i <= 35; ++i) {
        // A glint is lit while its sine is above 0.65, about 27% of the cycle; adding i shifts the
        // cycles so that the glints don't blink together.
        if (!(std::sin(2 * time + static_cast<float>(i)) > 0.65F)) continue;
        ui::fill_rect_plain(canvas, 185 + panorama::pick(i, 48), 159 + panorama::pick(i, 38), 2 + panorama::pick(i, 8),
                            1, colour::pixel(255, 225, 177));
    }
}

void draw_drifting_petals(Canvas& canvas, float time) {
    constexpr int FALL = 195; // rows
    for (int i = 1; i <= 35; ++i) {
        // Swings between 1 and 19 columns, so the sway itself never goes below zero.
        const float sway = 10 + 9 * std::sin(1.2F * time + static_cast<float>(i));
        // 13 rows per unit of time, so a pass takes 15. A petal that starts at row 20 has come to
        // 202 at time 14, which wraps to 7 and is drawn at row 51.
        const float fallen = std::fmod(13 * time + static_cast<float>(panorama::pick(i, FALL)), float{FALL});
        ui::fill_rect_plain(canvas, num::to_i32(sway) + panorama::pick(i, 330), num::to_i32(44 + fallen), 2, 2,
                            colour::pixel(255, 204, 202));
    }
}

// --- In the scenes with a ground ---

// How far a cycle of length 1 has come.
float phase(float value) { return value - num::floor(value); }

void draw_ball(RenderContext& context, uint32_t colour, BallFinish finish, Vec3 centre, float radius) {
    context.draw_ball(colour, finish, centre.x, centre.y, centre.z, radius);
}

void draw_rain(RenderContext& context, float time) {
    for (int i = 0; i < 24; ++i) {
        const auto n = static_cast<float>(i);
        // The remainders scatter the drops without random numbers, so each keeps its place from
        // frame to frame: drop 7 gets 21.7, wraps to 0.7 and falls at -9.8.
        const float x = std::fmod(3.1F * n, 21.0F) - 10.5F;
        const float y = std::fmod(2.7F * n, 20.0F) - 10;
        // Falls from 7.5 to 0 and starts again at the top; 0.23 * n spreads the drops over the
        // cycle.
        const float z = 7.5F * (1 - phase(1.45F * time + 0.23F * n));
        const uint32_t neon = i % 3 == 0 ? colour::pixel(255, 68, 158) : colour::pixel(0, 232, 224);
        context.plot_point(neon, x, y, z);
        // A second point, higher and a little to the side, turns the drop into a slanted streak.
        context.plot_point(neon, x - 0.12F, y, z + 0.3F);
    }
}

void draw_embers(RenderContext& context, float time) {
    for (const float later : {0.0F, 0.45F}) {
        for (int i = 0; i < 5; ++i) {
            const auto n = static_cast<float>(i);
            // Five embers 0.2 apart fill the cycle evenly. The second group, 0.45 later, has the
            // same sway for the same n and differs only in height and size.
            const float risen = phase(0.9F * time + 0.2F * n + later);
            const Vec3 centre = {-3.4F + 0.28F * std::sin(4 * time + n), 3.4F + 0.22F * std::cos(3 * time + n),
                                 1.4F + 2.8F * risen};
            const uint32_t glow = i % 2 == 0 ? colour::rgb(255, 222, 88) : colour::rgb(246, 134, 48);
            // Shrinks on the way up, from a radius of 0.176 to 0.08.
            draw_ball(context, glow, BallFinish::Gloss, centre, 0.16F * (1.1F - 0.6F * risen));
        }
    }
}

void draw_petals(RenderContext& context, float time) {
    for (int i = 0; i < 18; ++i) {
        const auto n = static_cast<float>(i);
        const Vec3 centre = {std::fmod(3.1F * n, 18.0F) - 9 + 1.2F * std::sin(1.5F * time + n),
                             std::fmod(2.3F * n, 16.0F) - 8, 5.2F * (1 - phase(0.35F * time + 0.19F * n))};
        draw_ball(context, colour::rgb(252, 196, 218), BallFinish::Solid, centre, 0.17F);
    }
}

void draw_steam(RenderContext& context, float time) {
    for (int i = 0; i < 7; ++i) {
        const auto n = static_cast<float>(i);
        // Seven puffs 0.14 apart fill nearly the whole cycle, so the column has no visible gap;
        // each one drifts and swells as it rises.
        const float risen = phase(0.65F * time + 0.14F * n);
        const Vec3 centre = {5.5F + 0.45F * std::sin(2 * time + n) + 0.8F * risen, -5.5F + 0.5F * risen,
                             6.3F + 3.6F * risen};
        draw_ball(context, colour::rgb(232, 236, 242), BallFinish::Grain, centre, 0.34F + 0.48F * risen);
    }
}

void draw_fireflies(RenderContext& context, float time) {
    for (int i = 0; i < 16; ++i) {
        const auto n = static_cast<float>(i);
        // Different speeds along x and y make the paths wander instead of running in circles.
        const Vec3 centre = {8.5F * std::sin(0.7F * time + 1.7F * n), 8.5F * std::cos(0.5F * time + 2.3F * n),
                             1.4F + 2.2F * std::fabs(std::sin(2.2F * time + n))};
        // Lit for about 56% of the cycle. A firefly that is out is still drawn, smaller and
        // duller, so it doesn't vanish in flight.
        const bool lit = std::sin(3.5F * time + 1.9F * n) > -0.2F;
        draw_ball(context, lit ? colour::rgb(252, 232, 112) : colour::rgb(138, 152, 74), BallFinish::Gloss, centre,
                  lit ? 0.2F : 0.12F);
    }
}

void draw_glints(RenderContext& context, float time) {
    constexpr float Z = -0.22F;
    for (int i = 0; i < 18; ++i) {
        const auto n = static_cast<float>(i);
        if (!(std::sin(4.2F * time + 2.1F * n) > 0.2F)) continue;
        // Drifts along x and wraps from 9.5 back to -9.5; y depends on n alone, so a glint stays
        // in its lane between 2.5 and 10.
        const float x = std::fmod(1.2F * time + 2.9F * n, 19.0F) - 9.5F;
        const float y = 2.5F + 7.5F * (0.5F + 0.5F * std::sin(1.7F * n));
        context.plot_point(colour::pixel(255, 242, 198), x, y, Z);
        context.plot_point(colour::pixel(255, 212, 134), x + 0.14F, y, Z);
    }
}

void draw_radar(RenderContext& context, float time) {
    constexpr uint32_t LIGHT = colour::rgb(255, 214, 72);
    constexpr Vec3 LAMP = {-5, -5, 3.6F};
    const float angle = 2.4F * time;
    // The tip circles 1.4 away from the lamp and 1 above it, once in about 2.6 units of time.
    const Vec3 beam = {1.4F * std::cos(angle), 1.4F * std::sin(angle), 1};
    draw_ball_chain(context, LIGHT, BallFinish::Gloss, LAMP, LAMP + beam, 0.24F, 0.12F);
    draw_ball(context, LIGHT, BallFinish::Gloss, {3.4F + 0.2F * std::sin(0.8F * time), 3.8F, 2}, 0.22F);
}

void draw_snow(RenderContext& context, float time) {
    for (int i = 0; i < 22; ++i) {
        const auto n = static_cast<float>(i);
        const Vec3 centre = {std::fmod(2.7F * n, 20.0F) - 10 + 0.8F * std::sin(1.1F * time + n),
                             std::fmod(3.3F * n, 18.0F) - 9, 5.5F * (1 - phase(0.28F * time + 0.17F * n))};
        draw_ball(context, colour::rgb(255, 255, 255), BallFinish::Solid, centre, 0.15F);
    }
}

// Indexed by the number of the kind, so a new kind needs its own entry here.
constexpr auto PARTICLES = table_by_kind<ThemeParticles::Snow, void (*)(RenderContext&, float)>({
    {ThemeParticles::Rain, draw_rain},
    {ThemeParticles::Embers, draw_embers},
    {ThemeParticles::Petals, draw_petals},
    {ThemeParticles::Steam, draw_steam},
    {ThemeParticles::Fireflies, draw_fireflies},
    {ThemeParticles::Glints, draw_glints},
    {ThemeParticles::Radar, draw_radar},
    {ThemeParticles::Snow, draw_snow},
});

} // namespace

void redraw_animated(RenderContext& context, SceneStyle style, ThemeParticles particles, float time) {
    // Has to come first: the drawers only add to the picture and erase nothing.
    context.show_baked_world();
    switch (style) {
    case SceneStyle::PanoramaA: draw_water_glints(context.frame_colour, time); break;
    case SceneStyle::PanoramaB: draw_drifting_petals(context.frame_colour, time); break;
    // The panoramas ignore `particles`; here it must be one of the kinds in the table.
    default: PARTICLES[static_cast<size_t>(particles)](context, time);
    }
}

} // namespace theme_pellago

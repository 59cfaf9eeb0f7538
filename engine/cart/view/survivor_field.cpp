// What a survivor run scatters over the arena: coins, the supply crate, and the short-lived marks of attacks.
#include "engine/base/number.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/view/ring.h"
#include "engine/cart/view/view.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

#include <cmath>

namespace {

using cart_render::for_each_around;

// How much of an effect is over, from 0 to 1.
float progress(float time_left, float duration) {
    return num::clamp(1 - time_left / std::fmax(duration, 0.01F), 0.0F, 1.0F);
}

bool is_odd_tick(float time) { return num::to_i32(14 * time) % 2 != 0; }

Vec3 on_ground(const CartGame& game, float x, float y) { return {x, y, cart::ground_height(game, {x, y})}; }

void plot(RenderContext& context, uint32_t pixel, Vec3 at) { context.plot_point(pixel, at.x, at.y, at.z); }

// The point at a distance from a middle, and above it.
Vec3 beside(Vec3 middle, Vec2 direction, float distance, float up) {
    return {middle.x + distance * direction.x, middle.y + distance * direction.y, middle.z + up};
}

// --- Things to pick up ---

void draw_coin(const CartGame& game, RenderContext& context, const CoinPickup& coin) {
    if (coin.life < 2.5F && !is_odd_tick(game.clock)) return; // it blinks before it vanishes
    const float half_width = 0.06F + 0.24F * std::fabs(std::cos(coin.at.y + 5.5F * game.clock)); // it turns
    const float bottom = cart::ground_height(game, coin.at) + coin.height + 0.1F * std::sin(coin.at.x + 5 * game.clock);
    context.draw_skinned_box(colour::rgb(252, 214, 62), coin.at.x - half_width, coin.at.y - 0.1F, bottom,
                             coin.at.x + half_width, coin.at.y + 0.1F, bottom + 0.44F);
    const GroundScope ground(context, cart::ground_height(game, coin.at));
    context.cast_shadow_blob(1, coin.at.x, coin.at.y, 0.08F, 0.22F, 0.4F);
}

// Fills up in green while the player opens the crate.
void draw_claim_ring(RenderContext& context, Vec3 middle, RGB colour, float claimed) {
    constexpr int MARKS = 28;
    constexpr uint32_t GREEN = colour::pixel(136, 250, 168);
    const int filled = num::round_to_i32(MARKS * claimed);
    for_each_around(MARKS, 0, [&](int k, Vec2 direction) {
        plot(context, k < filled ? GREEN : colour::pixel(colour), beside(middle, direction, 2.42F, 0.1F));
        if (k < filled) plot(context, GREEN, beside(middle, direction, 2.3F, 0.1F));
    });
}

void draw_crate(const CartGame& game, RenderContext& context) {
    const RogueRun& run = game.survivor_run;
    const RogueBuff* buff = buff_row(run.crate_kind);
    if (buff == nullptr) return;
    const Vec3 ground = on_ground(game, run.crate.x, run.crate.y);
    const auto box = [&](uint32_t paint, float half_width, float half_depth, float from, float to) {
        const float base = ground.z + run.crate_height;
        context.draw_skinned_box(paint, ground.x - half_width, ground.y - half_depth, base + from,
                                 ground.x + half_width, ground.y + half_depth, base + to);
    };
    box(colour::rgb(158, 114, 72), 0.55F, 0.55F, 0, 0.95F);
    box(colour::rgb(buff->colour), 0.58F, 0.14F, 0.04F, 0.98F);
    box(colour::rgb(buff->colour), 0.14F, 0.58F, 0.04F, 0.98F);
    const GroundScope under(context, ground.z);
    context.cast_shadow_blob(1, ground.x, ground.y, 0.15F, 0.72F, 0.4F);
    const bool landed = run.crate_height <= 0.05F;
    if (landed) draw_claim_ring(context, ground, buff->colour, run.crate_progress);
}

// --- Marks of attacks ---

struct SweepColours {
    uint32_t inner;
    uint32_t outer;
    uint32_t edge; // where the blade is now
};
constexpr SweepColours STEEL = {colour::rgb(176, 62, 54), colour::rgb(228, 152, 76), colour::rgb(255, 252, 238)};
constexpr SweepColours FIERY = {colour::rgb(196, 46, 56), colour::rgb(248, 112, 64), colour::rgb(255, 232, 128)};

// The trail of a blade: it grows from one end of the arc to the other, and thicker toward the blade.
void draw_sweep(const CartGame& game, RenderContext& context, const Sweep& sweep) {
    constexpr int STEPS = 14;
    const SweepColours& colours = sweep.full ? FIERY : STEEL;
    const Vec3 middle = on_ground(game, sweep.at.x, sweep.at.y);
    const float grown = STEPS * num::clamp(1.45F * progress(sweep.life, sweep.duration), 0.28F, 1.0F);
    const int segments = num::clamp(num::to_i32(std::ceil(grown)), 3, STEPS);
    const auto direction_at = [&](int step) {
        const float along = 2 * static_cast<float>(step) / STEPS - 1;
        const float angle = sweep.angle + (sweep.back ? -along : along) * sweep.half_arc;
        return Vec2{std::cos(angle), std::sin(angle)};
    };
    for (int j = 0; j < segments; ++j) {
        const Vec2 from = direction_at(j), to = direction_at(j + 1);
        const float start = num::clamp(static_cast<float>(j) / grown, 0.1F, 1.0F);
        const float end = num::clamp(static_cast<float>(j + 1) / grown, 0.15F, 1.0F);
        const float thin = 0.06F + 0.16F * start, thick = 0.06F + 0.16F * end;
        const float outer = (0.94F + 0.08F * end) * sweep.reach, inner = (0.72F + 0.05F * end) * sweep.reach;
        draw_ball_chain(context, end > 0.65F ? colours.edge : colours.outer, BallFinish::Solid,
                        beside(middle, from, outer, 1.05F), beside(middle, to, outer, 1.05F), thin, thick);
        draw_ball_chain(context, colours.inner, BallFinish::Solid, beside(middle, from, inner, 0.96F),
                        beside(middle, to, inner, 0.96F), 0.72F * thin, 0.72F * thick);
    }
}

constexpr uint32_t WHITE_HOT = colour::pixel(255, 252, 232);

void draw_bolt_point(RenderContext& context, uint32_t pixel, Vec3 at) {
    plot(context, WHITE_HOT, at + Vec3{0, 0, 1.18F});
    plot(context, pixel, at + Vec3{0.08F, 0, 1.12F});
    plot(context, pixel, at + Vec3{-0.08F, 0, 1.24F});
    plot(context, pixel, at + Vec3{0, 0.08F, 1.18F});
}

// Lightning from one foe to the next: a jagged line that trembles, and a crown of sparks where it strikes.
void draw_lightning(const CartGame& game, RenderContext& context, const Arc& arc) {
    constexpr int PIECES = 16;
    const Vec3 start = on_ground(game, arc.x0, arc.z0), end = on_ground(game, arc.x1, arc.z1);
    const Vec2 line = {end.x - start.x, end.y - start.y};
    const float line_length = std::fmax(length(line), 0.01F);
    const Vec2 aside = {-line.y / line_length, line.x / line_length};
    const auto node = [&](int k) {
        if (k == 0) return start;
        if (k == PIECES) return end;
        const auto place = static_cast<float>(k);
        return beside(mix(start, end, place / PIECES), aside, 0.42F * std::sin(48 * game.clock + 4.3F * place), 0);
    };
    for (int k = 0; k < PIECES; ++k) {
        const Vec3 from = node(k), to = node(k + 1);
        for (const float along : {0.0F, 0.25F, 0.5F, 0.75F, 1.0F}) {
            draw_bolt_point(context, arc.colour, mix(from, to, along));
        }
    }
    for_each_around(6, 18 * game.clock, [&](int, Vec2 direction) {
        plot(context, WHITE_HOT, beside(end, direction, 0.45F, 1.18F));
        plot(context, arc.colour, beside(end, direction, 0.65F, 1.12F));
    });
}

// Widens, sinks and turns as it runs out.
void draw_blast(const CartGame& game, RenderContext& context, const Ring& ring) {
    const Vec3 middle = on_ground(game, ring.at.x, ring.at.y);
    const float passed = progress(ring.life, ring.duration);
    const float radius = ring.radius * (0.25F + 0.75F * passed);
    for_each_around(28, 1.4F * passed, [&](int, Vec2 direction) {
        plot(context, colour::pixel(ring.colour), beside(middle, direction, radius, 0.42F + 0.4F * (1 - passed)));
        plot(context, colour::pixel(255, 248, 212),
             beside(middle, direction, 0.82F * radius, 0.36F + 0.3F * (1 - passed)));
    });
}

void draw_keg(const CartGame& game, RenderContext& context, const Keg& keg) {
    constexpr uint32_t WOOD = colour::rgb(152, 74, 44), FLASH = colour::rgb(238, 86, 48);
    constexpr uint32_t BAND = colour::rgb(234, 194, 78);
    const Vec3 foot = on_ground(game, keg.at.x, keg.at.y);
    const uint32_t colour = is_odd_tick(keg.fuse) ? WOOD : FLASH;
    for_each_ball(foot + Vec3{0, 0, 0.08F}, foot + Vec3{0, 0, 0.78F}, 0.34F, 0.3F, 0.135F, [&](Vec3 at, float radius) {
        const bool banded = std::fabs(at.z - foot.z - 0.42F) <= 0.08F;
        context.draw_ball(banded ? BAND : colour, BallFinish::Matte, at.x, at.y, at.z, radius);
    });
    context.draw_ball(colour::rgb(255, 224, 92), BallFinish::Solid, foot.x, foot.y, foot.z + 0.88F, 0.14F);
    const GroundScope ground(context, foot.z);
    context.cast_shadow_blob(1, foot.x, foot.y, 0.2F, 0.36F, 0.4F);
}

// --- The player ---

void draw_buff_ring(const CartGame& game, RenderContext& context) {
    const RogueBuff* buff = buff_row(game.survivor_run.buff);
    if (buff == nullptr) return;
    cart_render::plot_ring(context, {game.player.at.x, game.player.at.y, game.player.height + 0.25F},
                           {14, 1.15F, 4.5F * game.clock, colour::pixel(buff->colour)});
}

} // namespace

void roguelike::draw_pickups(const CartGame& game, RenderContext& context) {
    const RogueRun& run = game.survivor_run;
    if (!game.interior_state.inside_room) {
        for (const CoinPickup& coin : run.pickups) draw_coin(game, context, coin);
        draw_crate(game, context);
    }
    for (const Sweep& sweep : run.sweeps) draw_sweep(game, context, sweep);
    for (const Arc& arc : run.arcs) draw_lightning(game, context, arc);
    for (const Ring& ring : run.rings) draw_blast(game, context, ring);
    for (const Keg& keg : run.kegs) draw_keg(game, context, keg);
    draw_buff_ring(game, context);
}

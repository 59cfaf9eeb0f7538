// What circles the player and what flies across the field.
#include "engine/cart/view/frame.h"

#include "engine/base/table.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/stage/stage.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

#include <cmath>

namespace {

// A bolt in flight. Points are named by how far ahead of it they are and by their height above the ground.
struct Flight {
    RenderContext& context;
    float time;
    float life; // seconds left
    Vec2 at;
    // Of length 1, but shorter for a bolt slower than 0.01 and zero for one that stands still.
    Vec2 way;
    // World height of the ground under the bolt. point() and ball() add it to the heights they are
    // given.
    float ground;

    // A negative `ahead` lies behind the bolt, which is how the trails are placed.
    Vec3 point(float ahead, float height) const {
        return {at.x + ahead * way.x, at.y + ahead * way.y, ground + height};
    }
    void ball(uint32_t colour, BallFinish finish, float height, float radius) const {
        context.draw_ball(colour, finish, at.x, at.y, ground + height, radius);
    }
    void spark(uint32_t pixel, Vec3 p) const { context.plot_point(pixel, p.x, p.y, p.z); }
    // Unlike in ball(), the height is passed on without `ground`, because the context measures
    // shadows from the ground set by the GroundScope in draw_bolts.
    void shadow(float height, float radius, float softness) const {
        context.cast_shadow_blob(1, at.x, at.y, height, radius, softness);
    }
    // A shaft, thicker at its tail; its colours change along the way, from 0 at the tail to 1.
    template <class ColourAt>
    void shaft(float tail, float head, float tail_radius, float head_radius, float step, ColourAt colour_at) const {
        // Both ends are at 1.42, so a shaft always lies level, and a trail meant to follow it
        // needs about the same height.
        for_each_ball(point(tail, 1.42F), point(head, 1.42F), tail_radius, head_radius, step,
                      [&](Vec3 p, float radius, float t) {
                          context.draw_ball(colour_at(t), BallFinish::Solid, p.x, p.y, p.z, radius);
                      });
    }
};

void draw_hostile(const Flight& flight) {
    flight.ball(colour::rgb(224, 48, 72), BallFinish::Solid, 1.38F, 0.3F);
    flight.ball(colour::rgb(255, 232, 224), BallFinish::Solid, 1.44F, 0.14F);
    flight.spark(colour::pixel(248, 92, 108), flight.point(-0.42F, 1.38F));
    flight.shadow(0.12F, 0.24F, 0.4F);
}

void draw_plain(const Flight& flight) {
    // The shaft is 1.1 long, so the red part takes up about the last 0.24 and the pale tip about
    // the first 0.31.
    flight.shaft(-0.72F, 0.38F, 0.08F, 0.05F, 0.0225F, [](float t) {
        if (t < 0.22F) return colour::rgb(224, 92, 68);
        return t > 0.72F ? colour::rgb(255, 246, 186) : colour::rgb(218, 212, 198);
    });
    // Both sparks lie behind the tail, which ends at -0.72, and the farther one is darker, so the
    // trail fades.
    flight.spark(colour::pixel(255, 226, 118), flight.point(-1.05F, 1.42F));
    flight.spark(colour::pixel(224, 164, 72), flight.point(-1.38F, 1.42F));
}

void draw_ice(const Flight& flight) {
    flight.ball(colour::rgb(118, 228, 255), BallFinish::Gloss, 1.42F, 0.24F);
    flight.ball(colour::rgb(242, 252, 255), BallFinish::Solid, 1.46F, 0.12F);
    // Three sparks a third of a turn apart whirl around the ball at 16 radians a second.
    for (const float turn : {0.0F, 2.094F, 4.188F}) {
        const float angle = 16 * flight.time + turn;
        // The height follows the angle too, at one and a half times its pace, so each spark weaves
        // between 1.32 and 1.56 instead of running in a flat circle.
        flight.spark(colour::pixel(164, 244, 255),
                     {flight.at.x + 0.34F * std::cos(angle), flight.at.y + 0.34F * std::sin(angle),
                      flight.ground + 1.44F + 0.12F * std::sin(1.5F * angle)});
    }
    flight.spark(colour::pixel(122, 226, 255), flight.point(-0.45F, 1.4F));
    flight.spark(colour::pixel(72, 168, 232), flight.point(-0.85F, 1.38F));
}

// Lobbed, with its fuse burning.
void draw_keg(const Flight& flight) {
    // The arc is read from the life that is left, over 0.95 seconds: 0.95 gives a height of 0.85,
    // 0.475 the peak of 3, and 0 gives 0.85 again. The clamp keeps a keg with a longer life at the
    // start of its arc until then.
    const float height = 0.85F + 2.15F * std::sin(math::PI * num::clamp(1 - flight.life / 0.95F, 0.0F, 1.0F));
    flight.ball(colour::rgb(66, 62, 74), BallFinish::Gloss, height, 0.34F);
    // The glow and both sparks are offset from the same height as the keg and so rise and fall
    // with it; the shadow below stays at 0.1.
    flight.ball(colour::rgb(255, 178, 52), BallFinish::Solid, height + 0.32F, 0.14F);
    flight.spark(colour::pixel(255, 226, 98), flight.point(-0.35F, height + 0.22F));
    flight.spark(colour::pixel(186, 176, 168), flight.point(-0.65F, height + 0.12F));
    flight.shadow(0.1F, 0.36F, 0.45F);
}

void draw_arrow(const Flight& flight) {
    // The shaft is exactly 1 long, so the colour changes at 0.05 behind the bolt's position.
    flight.shaft(-0.65F, 0.35F, 0.11F, 0.04F, 0.018F, [](float t) {
        return t > 0.6F ? colour::rgb(255, 248, 255) : colour::rgb(255, 146, 222);
    });
    flight.spark(colour::pixel(232, 134, 242), flight.point(-0.95F, 1.42F));
}

// Indexed by the bolt's style in draw_bolts, so each style needs a row. Hostile bolts don't come
// here: draw_hostile draws them whatever their style.
constexpr auto BOLTS = table_by_kind<BoltStyle::Arrow, void (*)(const Flight&)>({
    {BoltStyle::Plain, draw_plain}, {BoltStyle::Ice, draw_ice}, {BoltStyle::Keg, draw_keg},
    {BoltStyle::Arrow, draw_arrow},
});

} // namespace

namespace cart_render {

void draw_orbs(const CartGame& game, RenderContext& context) {
    const bool run = game.record.wave_mode == WaveMode::survivor;
    // A survivor run counts its shield cards, the other modes the blades of the wave state. With a
    // count of 0 the loop is skipped, so the division by count inside it never meets a zero.
    const uint32_t count = run ? game.survivor_run.card_stacks[SHIELD] : game.wave_state.orbit_blades;
    // The synergy is asked for only in a survivor run; elsewhere the orbs keep their plain colour,
    // size and reach.
    const bool storm = run && has_synergy(game.survivor_run, Synergy::StormBlades);
    const float reach = storm ? 2.6F : 2.05F;
    // The player's height serves as the ground here, so the shadows at 0.2 keep to the level the
    // player is on.
    const GroundScope ground(context, game.player.height);
    for (uint32_t i = 0; i < count; ++i) {
        // Spreads the orbs evenly whatever their number: with 4 they are a quarter turn apart. The
        // shared orbit_angle turns them all together.
        const float angle = game.wave_state.orbit_angle +
                            math::TURN * static_cast<float>(i) / static_cast<float>(count);
        const float x = game.player.at.x + reach * std::cos(angle);
        const float y = game.player.at.y + reach * std::sin(angle);
        context.draw_ball(storm ? colour::rgb(136, 236, 255) : colour::rgb(255, 224, 96), BallFinish::Gloss, x, y,
                          game.player.height + 1.15F, storm ? 0.32F : 0.28F);
        context.cast_shadow_blob(1, x, y, 0.2F, 0.25F, 0.5F);
    }
}

void draw_bolts(const CartGame& game, RenderContext& context) {
    for (const Bolt& bolt : game.projectiles) {
        const Vec2 velocity = bolt.velocity;
        // The fmax keeps the division from meeting a zero speed. Such a bolt gets a zero
        // direction, so its shaft and trail gather at its own position.
        const Flight flight = {.context = context,
                               .time = game.clock,
                               .life = bolt.life,
                               .at = bolt.at,
                               .way = velocity * (1 / std::fmax(length(velocity), 0.01F)),
                               .ground = cart::ground_height(game, bolt.at)};
        // Set anew for each bolt, as the ground may have another height under the next one.
        const GroundScope ground(context, flight.ground);
        (bolt.hostile ? draw_hostile : BOLTS[static_cast<size_t>(bolt.style)])(flight);
    }
}

} // namespace cart_render

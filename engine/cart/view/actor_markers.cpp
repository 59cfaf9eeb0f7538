// What shows around an actor: how it arrives, its rank, and what has befallen it.
#include "engine/cart/view/actors.h"

#include "engine/cart/stage/stage.h"
#include "engine/cart/view/ring.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

#include <array>
#include <cmath>

namespace {

using cart_render::plot_ring;

// A third of a full turn in radians, so k = 0, 1 and 2 set three shapes evenly around an actor at
// 0, 2.094 and 4.188.
constexpr float THIRD_OF_TURN = 2.094F;
constexpr float ARRIVAL_SECONDS = 0.85F;

// --- Arrival ---

uint32_t arrival_pixel(const ActorView& view) {
    // Both the portal and the landing ring take their colour from here, so a foe is announced in
    // red either way.
    return view.entity.role == EntityRole::foe ? colour::pixel(232, 92, 74) : colour::pixel(244, 212, 96);
}

// Goes from 0 to 1 as the timer runs down: 0.85 s left gives 0, 0.425 s gives 0.5 and no time left
// gives 1. The clamp keeps a longer timer at 0.
float arrival_progress(const Actor& actor) { return num::clamp(1 - actor.appear_timer / ARRIVAL_SECONDS, 0.0F, 1.0F); }

// --- Rank and status ---

// The middle of a ring so far above the ground that the actor stands on.
Vec3 above_ground(const ActorView& view, float height) { return {view.x, view.y, view.actor.height + height}; }

// The two ranks are tested apart, so an actor that is both big and elite gets both rings and both
// balls, although actor_scale lets only the big rank count for its size.
void draw_rank(const ActorView& view) {
    const auto [x, y, s, t] = std::array{view.x, view.y, view.scale, view.time};
    if (view.actor.big) {
        plot_ring(view.context, above_ground(view, 0.12F),
                  {22, 1.15F * s, 2.6F * t, colour::pixel(248, 68, 74), colour::pixel(255, 224, 72)});
        // Measured from view.base, so the ball goes up with a hop or a lift, while the ring is
        // measured from actor.height and stays on the ground.
        view.context.draw_ball(colour::rgb(255, 214, 62), BallFinish::Gloss, x, y, view.base + 2.15F * s + 0.4F, 0.24F);
    }
    if (view.actor.elite) {
        constexpr uint32_t GOLD = colour::pixel(255, 224, 68);
        plot_ring(view.context, above_ground(view, 0.1F), {14, 1.15F * s, 3 * t, GOLD});
        view.context.draw_ball(colour::rgb(255, 218, 62), BallFinish::Gloss, x, y, view.base + 2.25F * s + 0.32F,
                               0.16F);
    }
}

// A pointed row of balls whose colours change along the way, from 0 at its foot to 1.
template <class ColourAt>
void draw_spike(const ActorView& view, Vec3 foot, Vec3 tip, float radius, float tip_radius, float step,
                ColourAt colour_at) {
    for_each_ball(foot, tip, radius, tip_radius, step, [&](Vec3 at, float ball_radius, float t) {
        view.context.draw_ball(colour_at(t), BallFinish::Solid, at.x, at.y, at.z, ball_radius);
    });
}

// The ring turns with time, but the three spikes stand still: their angles come from phase_angle
// alone.
void draw_chill(const ActorView& view) {
    const float s = view.scale;
    plot_ring(view.context, above_ground(view, 0.14F),
              {12, 1.05F * s, 1.6F * view.time, colour::pixel(214, 248, 255), colour::pixel(92, 214, 255)});
    for (int k = 0; k < 3; ++k) {
        const float angle = view.actor.phase_angle + THIRD_OF_TURN * static_cast<float>(k);
        const Vec2 out{std::cos(angle), std::sin(angle)};
        const float reach = 0.72F * s;
        // Each spike leans outwards a little. At scale 1 its foot is 0.72 from the centre and its
        // tip 0.84, and it reaches from 0.05 to 1.35 above the base.
        draw_spike(view, {view.x + reach * out.x, view.y + reach * out.y, view.base + 0.05F},
                   {view.x + (reach + 0.12F) * out.x, view.y + (reach + 0.12F) * out.y, view.base + 1.35F * s}, 0.12F,
                   0.03F, 0.0135F, [](float t) {
                       return t > 0.55F ? colour::rgb(220, 250, 255) : colour::rgb(96, 212, 252);
                   });
    }
}

uint32_t flame_colour(float t) {
    if (t < 0.35F) return colour::rgb(255, 246, 178);
    return t < 0.72F ? colour::rgb(255, 152, 42) : colour::rgb(234, 68, 34);
}

void draw_burn(const ActorView& view) {
    const auto [s, t] = std::array{view.scale, view.time};
    for (int i = 0; i < 3; ++i) {
        const auto k = static_cast<float>(i);
        // The flames circle at 5.2 radians a second, about one turn in 1.2 seconds. The phase
        // angle keeps burning actors out of step with one another.
        const float angle = 5.2F * t + view.actor.phase_angle + THIRD_OF_TURN * k;
        const Vec3 foot{view.x + 0.62F * s * std::cos(angle), view.y + 0.62F * s * std::sin(angle), view.base + 0.18F};
        // The absolute sine keeps each flame between 1.25 and 1.7 times the scale, and 2.1 * k
        // lets the three flicker at different moments.
        const float height = s * (1.25F + 0.45F * std::fabs(std::sin(14 * t + 2.1F * k)));
        const Vec3 tip{foot.x + 0.14F * std::sin(11 * t + k), foot.y, foot.z + height};
        draw_spike(view, foot, tip, 0.18F, 0.04F, 0.018F, flame_colour);
    }
    constexpr uint32_t EMBER = colour::pixel(255, 134, 44);
    // The negative factor runs the ring's angle against the way the flames circle.
    plot_ring(view.context, above_ground(view, 0.12F), {10, s, -4 * t, EMBER});
}

} // namespace

namespace cart_render {

// As u goes from 0 to 1 the ring closes from 1.7 to 0.65 times the scale, while the ball rises by
// 0.75 and shrinks from 0.53 to 0.28 times the scale.
void draw_arrival_portal(const ActorView& view) {
    const float u = arrival_progress(view.actor);
    const float s = view.scale;
    const uint32_t pixel = arrival_pixel(view);
    plot_ring(view.context, {view.x, view.y, view.actor.height + 0.08F},
              {16, 1.7F * s + (0.65F * s - 1.7F * s) * u, 4 * view.time, pixel});
    view.context.draw_ball(colour::rgb(232, 220, 198), BallFinish::Grain, view.x, view.y, view.actor.height + 0.75F * u,
                           s * (0.28F + 0.25F * (1 - u)));
}

void approach_landing(ActorView& view) {
    const Actor& actor = view.actor;
    const float u = arrival_progress(actor);
    // A climber stays at its starting point for the first 40 percent of the time, then covers the
    // whole way in the rest: u = 0.4 gives 0, and u = 0.7 gives 0.5.
    const float way = actor.climbing_in ? num::clamp((u - 0.4F) / 0.6F, 0.0F, 1.0F) : u;
    // The arc adds 0.25 at both ends and 1.7 halfway.
    if (actor.climbing_in) view.base += 0.25F + 1.45F * std::sin(math::PI * way);
    // Only the view is moved, the actor itself keeps its place. Whatever is drawn from this view
    // afterwards follows along.
    view.x = mix(actor.at.x, actor.target.x, way);
    view.y = mix(actor.at.y, actor.target.y, way);

    const uint32_t pixel = arrival_pixel(view);
    // The ring lies at the target, where the ground may be at another height than under the actor.
    const float ground = cart::ground_height(view.game, actor.target);
    plot_ring(view.context, {actor.target.x, actor.target.y, ground + 0.08F}, {8, 0.55F, 4 * view.time, pixel});
}

void draw_actor_markers(const ActorView& view) {
    const Actor& actor = view.actor;
    const auto [s, t] = std::array{view.scale, view.time};
    if (view.entity.role == EntityRole::pickup) {
        const uint32_t light = cached_shade_ramp(view.colour)[4];
        // The radius pulses between 0.77 and 1.13 times the scale.
        const float radius = s * (0.95F + 0.18F * std::sin(3.5F * t + actor.phase_angle));
        plot_ring(view.context, above_ground(view, 0.06F), {10, radius, 1.4F * t, light});
    }
    // Rank marks wait until the arrival is over; chill and burn show during it as well.
    if (!(actor.appear_timer > 0)) draw_rank(view);
    if (actor.slow_timer > 0) draw_chill(view);
    if (actor.burn_time > 0) draw_burn(view);
    if (actor.telegraph_timer > 0 && view.entity.role == EntityRole::foe && !view.game.tactics) {
        constexpr uint32_t WARNING = colour::pixel(255, 112, 74);
        plot_ring(view.context, above_ground(view, 0.12F), {12, 1.25F * s, 8 * t, WARNING});
    }
}

} // namespace cart_render

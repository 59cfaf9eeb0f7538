// The things that live in a cart's world. An actor is drawn from the ground up: its arrival, the rings around it, its
// body by look, its shadow.
#include "engine/cart/view/actors.h"

#include "engine/base/table.h"
#include "engine/cart/stage/stage.h"
#include "engine/kit/creatures.h"
#include "engine/kit/hangings.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// --- Skin ---

struct SkinPlace {
    // A world height, with view.base already in it.
    float height = 0; // of its centre
    float radius = 1;
    float spin = 0;
    SkinWrap wrap = SkinWrap::Sphere;
};

// These places repeat the sizes and heights used by the body functions below, so a body that
// changes there needs the same change here. The mushroom's 1.3 and 0.85, for example, are those of
// its cap.
SkinPlace skin_place(const ActorView& view) {
    const auto [s, b] = std::array{view.scale, view.base};
    const float turning = view.time + view.actor.phase_angle;
    switch (view.entity.look) {
    case EntityLook::orb:
    case EntityLook::heart: return {b + s + 0.3F, s, 0.3F * turning};
    case EntityLook::creature: return {b + 0.9F * s, 1.1F * s, 0, SkinWrap::Flat};
    case EntityLook::blob: return {b + 0.6F * s, 1.1F * s};
    case EntityLook::mushroom: return {b + 1.3F * s, 0.85F * s};
    case EntityLook::figure: {
        // A small figure is placed as if its scale were at least 0.86, so a scale of 0.5 still
        // gives a radius of about 0.53.
        const float size = std::fmax(s, 0.86F);
        return {b + 1.45F * size, 0.62F * size, 0, SkinWrap::Flat};
    }
    case EntityLook::item: {
        // Among the items only a ball has a place of its own; the others leave the switch for the
        // general place at the end.
        if (!view.entity.is(ItemKind::ball)) break;
        const float radius = 0.2F * cart_render::item_size(view);
        // An entity whose role is ball rests on its base, while a ball item in another role is
        // held 0.3 above it.
        const float foot = view.entity.role == EntityRole::ball ? b : b + 0.3F;
        // The division turns radians into turns: 1.8 radians a second is about 0.29 turns a
        // second.
        return {foot + radius, radius, 1.8F * turning / math::TURN};
    }
    default: break;
    }
    return {b + 0.8F * s, s};
}

// Has to run after the view has got its final place and before the body is drawn. An entity
// without a skin binds nothing, and its body is drawn just the same.
void bind_actor_skin(const ActorView& view) {
    auto skin = view.game.record.skin_at(view.entity.skin);
    if (!skin) return;
    const bool figure = view.entity.look == EntityLook::figure;
    // A figure is drawn in several colours, so its shirt gives the key; the other looks give the
    // entity's own colour.
    const uint32_t key = figure ? colour::rgb(view.entity.palette.shirt) : view.colour;
    const SkinPlace place = skin_place(view);
    view.context.bind_skin(std::move(skin), key, {view.x, view.y, place.height}, place.radius, place.spin, place.wrap);
}

// --- Bodies; each lets its shadow fall ---

void draw_ball(const ActorView& view, uint32_t colour, BallFinish finish, Vec3 at, float radius) {
    view.context.draw_ball(colour, finish, at.x, at.y, at.z, radius);
}

// `height` is the world's.
void drop_shadow(const ActorView& view, float height, float radius, float softness) {
    // The shadow call wants a height above the ground, so the world height is converted here. That
    // relies on the GroundScope that draw_actor holds while the body is drawn.
    view.context.cast_shadow_blob(1, view.x, view.y, view.context.above_ground(height), radius, softness);
}

void draw_orb(const ActorView& view) {
    const float s = view.scale;
    // The ball floats clear of its foot: with bob at -1 its lowest point is still 0.15 above the
    // base. The shadow leaves bob out and keeps its height.
    draw_ball(view, view.colour, BallFinish::Gloss, {view.x, view.y, view.base + s + 0.3F + 0.15F * view.bob}, s);
    drop_shadow(view, view.base + 0.1F, 0.8F * s, 0.4F);
}

void draw_heart(const ActorView& view) {
    const float s = view.scale;
    // Must stay the same centre as in draw_orb, which draws the heart's main ball; otherwise the
    // two lobes would drift off it.
    const Vec3 centre{view.x, view.y, view.base + s + 0.3F + 0.15F * view.bob};
    draw_orb(view);
    // The lobes sit half a scale up and to either side along a fixed diagonal of the ground, so
    // the heart doesn't turn with its actor.
    draw_ball(view, view.colour, BallFinish::Gloss, centre + Vec3{-s / 2, s / 2, s / 2}, 0.65F * s);
    draw_ball(view, view.colour, BallFinish::Gloss, centre + Vec3{s / 2, -s / 2, s / 2}, 0.65F * s);
}

void draw_star(const ActorView& view) {
    const float s = view.scale;
    const Vec3 centre{view.x, view.y, view.base + 0.9F + 0.15F * view.bob};
    draw_ball(view, view.colour, BallFinish::Gloss, centre, 0.45F * s);
    for (int k = 0; k < 5; ++k) {
        // Five balls a fifth of a turn apart circle level around the middle one, at 2 radians a
        // second.
        const float angle = 2 * view.time + view.actor.phase_angle + math::TURN * static_cast<float>(k) / 5;
        const Vec3 point = centre + Vec3{0.6F * s * std::cos(angle), 0.6F * s * std::sin(angle), 0};
        draw_ball(view, view.colour, BallFinish::Gloss, point, 0.25F * s);
    }
    drop_shadow(view, view.base + 0.1F, 0.6F * s, 0.5F);
}

// A cut stone that turns: six facets in three shades.
void draw_gem(const ActorView& view) {
    constexpr int ROWS = 14;
    constexpr int AROUND = 18;
    constexpr float WIDEST = 0.62F; // fraction of its height
    const float s = view.scale;
    const Ramp ramp = cached_shade_ramp(view.colour);
    // The directions are the same for every row, so the 18 sines and cosines are worked out once
    // and used for all 14 rows.
    std::array<Vec2, AROUND> ways;
    for (size_t k = 0; k < AROUND; ++k) {
        const float angle = 2 * view.time + view.actor.phase_angle + math::TURN * static_cast<float>(k) / AROUND;
        ways[k] = {std::cos(angle), std::sin(angle)};
    }
    const float centre = view.base + 0.7F + 0.12F * view.bob;
    for (int row = 0; row < ROWS; ++row) {
        const float v = static_cast<float>(row) / (ROWS - 1);
        // The outline starts as a point at the foot, is widest at 0.62 of the height and narrows
        // to a quarter at the flat top: v = 0 gives 0, v = 0.31 gives 0.5 and v = 1 gives 0.25.
        const float width = v < WIDEST ? v / WIDEST : 0.25F + 0.75F * (1 - v) / (1 - WIDEST);
        const float radius = 0.55F * s * width;
        for (size_t k = 0; k < AROUND; ++k) {
            // Three neighbouring columns share a shade: k = 0 to 2 takes ramp[2], 3 to 5 ramp[3],
            // 6 to 8 ramp[4], and 9 begins again at ramp[2]. That makes six facets from 18
            // columns, so AROUND should stay a multiple of 9 for the shades to meet evenly.
            view.context.plot_point(ramp[2 + k / 3 % 3], view.x + radius * ways[k].x, view.y + radius * ways[k].y,
                                    centre - 0.5F * s + 1.1F * s * v);
        }
    }
    drop_shadow(view, view.base + 0.1F, 0.5F * s, 0.5F);
}

void draw_coin(const ActorView& view) {
    const float s = view.scale;
    const float angle = 4 * view.time + view.actor.phase_angle;
    // The box can't be turned, as its sides follow the axes, so the spin is imitated by its
    // changing width. At scale 1 an angle of 0 gives half_x = 0.37 and half_y = 0.04; a quarter
    // turn later they are 0.04 and 0.07, a coin seen on edge.
    const float width = 0.6F * s * std::fabs(std::cos(angle)) + 0.06F;
    const float half_x = std::fabs(std::cos(angle)) * width / 2 + 0.04F;
    const float half_y = std::fabs(std::sin(angle)) * width / 2 + 0.04F;
    const float centre = view.base + 0.75F + 0.1F * view.bob;
    view.context.draw_skinned_box(view.colour, view.x - half_x, view.y - half_y, centre - 0.6F * s, view.x + half_x,
                                  view.y + half_y, centre + 0.6F * s);
    drop_shadow(view, view.base + 0.1F, 0.5F * s, 0.5F);
}

// Tied up with two straps, and with a label on its lid.
void draw_parcel(const ActorView& view) {
    const auto [x, y, s, b] = std::array{view.x, view.y, view.scale, view.base};
    const float half = 0.78F * s;
    const float top = b + 1.5F * s;
    // Takes half widths around the actor's middle, but world heights for bottom and top.
    const auto box = [&](uint32_t colour, float half_x, float half_y, float z0, float z1) {
        view.context.draw_skinned_box(colour, x - half_x, y - half_y, z0, x + half_x, y + half_y, z1);
    };
    // The straps are a darker form of the parcel's own colour. Red keeps the largest share and
    // blue the smallest, so even a grey parcel gets brownish straps: 200 in each channel becomes
    // about 110, 96 and 84.
    const auto share = [](uint8_t channel, float part) { return num::to_u8(static_cast<float>(channel) * part); };
    const RGB c = view.entity.color;
    const uint32_t strap = colour::rgb(share(c.r, 0.55F), share(c.g, 0.48F), share(c.b, 0.42F));
    box(view.colour, half, half, b, top);
    // The straps stand out 0.03 at the sides and 0.04 above the lid, so their faces never share a
    // plane with the parcel's. The label ends higher still, at 0.07, and covers the place where
    // they cross.
    box(strap, half + 0.03F, 0.09F, b + 0.02F, top + 0.04F);
    box(strap, 0.09F, half + 0.03F, b + 0.02F, top + 0.04F);
    box(colour::rgb(248, 240, 214), 0.3276F * s, 0.3276F * s, top + 0.03F, top + 0.07F);
    // Measured from actor.height and not from the base, so a hop or a lift leaves the shadow where
    // it is.
    drop_shadow(view, view.actor.height + 0.75F * s, s, 0.4F);
}

void draw_slime(const ActorView& view) {
    const float radius = 1.1F * view.scale;
    // Swelling and sinking go together: bob = 1 makes the ball 1.15 times as large and divides the
    // height of its centre by the same 1.15. As bob stays within -1 and 1, the divisor never falls
    // below 0.85.
    const float stretch = 1 + 0.15F * view.bob;
    draw_ball(view, view.colour, BallFinish::Gloss, {view.x, view.y, view.base + 0.55F * radius / stretch},
              radius * stretch);
    const Vec2 ahead{std::cos(view.actor.facing), std::sin(view.actor.facing)};
    // The eyes are set to both sides of the facing direction, along its perpendicular (-ahead.y,
    // ahead.x). They use the radius without the stretch, so they hold still while the body pulses.
    for (const float side : {-0.35F * radius, 0.35F * radius}) {
        draw_ball(view, colour::rgb(250, 248, 240), BallFinish::Solid,
                  {view.x + 0.75F * radius * ahead.x - side * ahead.y,
                   view.y + 0.75F * radius * ahead.y + side * ahead.x, view.base + 0.85F * radius},
                  0.16F * radius);
    }
    drop_shadow(view, view.base + 0.2F, 1.1F * view.scale, 0.3F);
}

void draw_spikes(const ActorView& view) {
    const float s = view.scale;
    // Four spikes a quarter turn apart lean together: each foot is 0.45 times the scale from the
    // middle, each tip only 0.135. Time plays no part, so they don't turn.
    for (int k = 0; k < 4; ++k) {
        const float angle = view.actor.phase_angle + static_cast<float>(k) * math::PI / 2;
        const Vec2 out{std::cos(angle), std::sin(angle)};
        draw_ball_chain(view.context, view.colour, BallFinish::Solid,
                        {view.x + 0.45F * s * out.x, view.y + 0.45F * s * out.y, view.base},
                        {view.x + 0.135F * s * out.x, view.y + 0.135F * s * out.y, view.base + 1.8F * s}, 0.3F * s,
                        0.04F);
    }
    drop_shadow(view, view.base + 0.4F, 0.7F * s, 0.4F);
}

void draw_flag(const ActorView& view) {
    const auto [x, y] = std::array{view.x, view.y};
    // The scale only lengthens the pole. Its thickness and the size of the cloth are the same for
    // every flag.
    const float top = view.base + view.scale + 2.6F;
    for_each_ball({x, y, view.base}, {x, y, top}, 0.08F, 0.06F, 0.027F, [&](Vec3 at, float radius) {
        draw_ball(view, colour::rgb(90, 84, 92), BallFinish::Solid, at, radius);
    });
    const ClothRecord cloth = kit::flag_cloth({x + 0.65F, y, top}, 1.3F, 0.8F, view.entity.color);
    kit::draw_hanging_cloth(view.context, cloth, view.time);
    drop_shadow(view, view.base + 1, 0.4F, 0.4F);
}

void draw_mushroom(const ActorView& view) {
    const auto [x, y, s, b] = std::array{view.x, view.y, view.scale, view.base};
    draw_ball_chain(view.context, colour::rgb(236, 226, 206), BallFinish::Solid, {x, y, b}, {x, y, b + 1.2F * s},
                    0.35F * s, 0.3F * s);
    // The stem ends at 1.2 times the scale, inside the cap, so no gap shows between them.
    // skin_place repeats this centre and radius.
    draw_ball(view, view.colour, BallFinish::Gloss, {x, y, b + 1.3F * s}, 0.85F * s);
    drop_shadow(view, b + s, 0.8F * s, 0.4F);
}

void draw_animal(const ActorView& view) {
    // An animal turns by look_angle, where the slime uses facing. It counts as moving only above a
    // walk_blend of 0.15, so the last trace of a walk is shown as standing.
    kit::draw_creature(view.context, static_cast<CreatureKind>(view.entity.variant), view.colour,
                       {.at = {view.x, view.y, view.base},
                        .facing = view.actor.look_angle,
                        .size = 1.5F * view.scale,
                        .phase = view.time + view.actor.phase_angle,
                        .moving = view.actor.walk_blend > 0.15F});
}

void draw_item(const ActorView& view) {
    cart_render::draw_actor_item(view);
    // This height is above the ground already and so doesn't go through drop_shadow. It stays at
    // 0.1 however high the item floats.
    view.context.cast_shadow_blob(1, view.x, view.y, 0.1F, 0.6F * view.scale, 0.5F);
}

// draw_actor picks the body by the look's number and has no fallback, so a new look needs a row
// here, and a case in skin_place if the general place doesn't suit it.
constexpr auto BODIES = table_by_kind<EntityLook::item, void (*)(const ActorView&)>({
    {EntityLook::gem, draw_gem},
    {EntityLook::coin, draw_coin},
    {EntityLook::orb, draw_orb},
    {EntityLook::star, draw_star},
    {EntityLook::box, draw_parcel},
    {EntityLook::blob, draw_slime},
    {EntityLook::spike, draw_spikes},
    {EntityLook::flag, draw_flag},
    {EntityLook::figure, cart_render::draw_actor_figure},
    {EntityLook::mushroom, draw_mushroom},
    {EntityLook::heart, draw_heart},
    {EntityLook::creature, draw_animal},
    {EntityLook::item, draw_item},
});

float actor_scale(const CartGame& game, const CartEntity& entity, const Actor& actor) {
    const bool run_foe = game.record.wave_mode == WaveMode::survivor && entity.role == EntityRole::foe;
    // Big wins over elite; the two are not multiplied. An elite foe of size 1 in a survivor run
    // gets 1.22 * 1.22, about 1.49, and a big one about 2.38.
    const float rank = actor.big ? 1.95F : actor.elite ? 1.22F : 1.0F;
    return entity.size * (run_foe ? 1.22F : 1.0F) * rank;
}

// How far the way it moves lifts it off the ground.
float style_lift(const ActorView& view) {
    switch (view.entity.style) {
    // The absolute sine touches the ground between the leaps and rises to 0.55 at most. A floating
    // actor never comes down: it stays between 0.39 and 0.71.
    case AnimStyle::bounce: return 0.55F * std::fabs(std::sin(5.2F * view.time + view.actor.phase_angle));
    case AnimStyle::floating: return 0.55F + 0.16F * view.bob;
    default: return 0;
    }
}

} // namespace

namespace cart_render {

// First settles where the actor is drawn, then draws the markers, then the body with its skin. The
// markers and the body read the position from the view, so any change to x, y or base belongs
// before draw_actor_markers.
void draw_actor(const CartGame& game, RenderContext& context, const Actor& actor, uint32_t index) {
    const CartEntity& entity = game.record.entities.at(actor.entity);
    ActorView view = {.game = game,
                      .context = context,
                      .actor = actor,
                      .entity = entity,
                      .index = index,
                      .time = game.clock,
                      .colour = colour::rgb(entity.color),
                      .scale = actor_scale(game, entity, actor),
                      .bob = std::sin(3 * game.clock + actor.phase_angle),
                      .x = actor.at.x,
                      .y = actor.at.y,
                      .base = actor.height + actor.hop_height};
    // A ball's own height may be well above the field, so the ground under it is looked up. For
    // the other roles actor.height is taken as the ground; hop_height is left out of it.
    const bool flies = entity.role == EntityRole::ball;
    const GroundScope ground(context, flies ? cart::ground_height(game, actor.at) : actor.height);
    const bool arriving = actor.appear_timer > 0;
    // Without waves, the portal is all that is seen until the timer runs out: no markers, body or
    // shadow.
    if (arriving && game.record.wave_mode == WaveMode::none) return draw_arrival_portal(view);
    if (arriving) approach_landing(view);
    // A pickup hovers 0.06 to 0.26 above its base, and the lift of its style comes on top: one
    // that floats is 0.97 up when bob is 1.
    if (entity.role == EntityRole::pickup) view.base += 0.16F + 0.1F * view.bob;
    view.base += style_lift(view);

    draw_actor_markers(view);
    // Bound only after the markers, so that their balls are drawn without the skin.
    bind_actor_skin(view);
    BODIES[static_cast<size_t>(entity.look)](view);
    // The context is shared by whatever is drawn next, which would otherwise still have this
    // actor's skin bound.
    context.unbind_skin();
}

} // namespace cart_render

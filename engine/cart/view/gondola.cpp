// The canal courier: rowing the gondola or walking ashore, the parcel, and the ring around the next place to go.
#include "engine/base/number.h"
#include "engine/cart/modes/tables.h"
#include "engine/cart/view/poses.h"
#include "engine/cart/view/view.h"
#include "engine/figure/outfit.h"
#include "engine/figure/pose.h"
#include "engine/kit/live_props.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/ink_tag.h"
#include "engine/render/math.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float HULL_LENGTH = 2.35F;

bool is_afloat(const CartGame& game) {
    return !game.courier_state.boat_on_foot && !game.interior_state.inside_room;
}
bool is_rowing(const CartGame& game) { return is_afloat(game) && game.courier_state.boat_speed > 0.35F; }

float figure_scale(const CartGame& game) { return num::clamp(1.15F * game.record.player.scale, 1.04F, 1.32F); }

// --- The window in whatever hides the player ---

struct Window {
    static constexpr int RADIUS = 24;
    int x = 0; // the player's chest on the screen
    int y = 0;
    float depth = 0;

    // Nobody is under the ground, though that before the feet is nearer.
    bool is_hidden(const RenderContext& context, int at_x, int at_y) const {
        if (!inside_frame(at_x, at_y) || !(context.frame_depth.at(at_x, at_y) > depth + 0.35F)) return false;
        return context.frame_depth.at(at_x, at_y) > context.ground_depth.at(at_x, at_y) + 0.25F;
    }

    // Every other pixel in the middle, and fewer and fewer toward the edge.
    bool is_open(int at_x, int at_y) const {
        const int dx = at_x - x, dy = at_y - y;
        const float from_middle = static_cast<float>(dx * dx + dy * dy) / (RADIUS * RADIUS);
        if (from_middle >= 1) return false;
        if (from_middle < 0.55F) return (at_x + at_y) % 2 == 0;
        return math::dither(at_x, at_y) + 0.5F > (from_middle - 0.55F) / 0.45F;
    }
};

// A dim teal veil.
uint32_t veiled(uint32_t pixel) {
    const auto channel = [](uint32_t value, float tint) {
        return uint32_t{num::to_u8(0.375F * static_cast<float>(value) + tint)};
    };
    return colour::pixel(channel(colour::red(pixel), 53.75F), channel(colour::green(pixel), 95),
                         channel(colour::blue(pixel), 113.75F));
}

void open_window_to_player(const CartGame& game, RenderContext& context) {
    constexpr std::array<std::array<int, 2>, 5> PROBES = {{{0, 0}, {0, -8}, {0, 6}, {-8, 0}, {8, 0}}};
    const Projected chest = context.project(game.player.at.x, game.player.at.y, game.player.height + 0.6F);
    // A player far outside the picture needs no window.
    if (!(std::abs(chest.x) < 1000 && std::abs(chest.y) < 1000)) return;
    const Window window = {num::round_to_i32(chest.x), num::round_to_i32(chest.y), chest.depth};
    const bool hidden = std::ranges::any_of(PROBES, [&](const auto& probe) {
        return window.is_hidden(context, window.x + probe[0], window.y + probe[1]);
    });
    if (!hidden) return;

    for (int y = window.y - Window::RADIUS; y <= window.y + Window::RADIUS; ++y) {
        for (int x = window.x - Window::RADIUS; x <= window.x + Window::RADIUS; ++x) {
            if (!window.is_hidden(context, x, y) || !window.is_open(x, y)) continue;
            context.frame_depth.at(x, y) = context.cover_depth.at(x, y) = window.depth - 0.8F;
            context.frame_colour.at(x, y) = veiled(context.frame_colour.at(x, y));
        }
    }
}

// --- The boat ---

void draw_hull(const CartGame& game, RenderContext& context) {
    constexpr uint32_t HULL_INK = 0xC71C1A48;
    const CourierState& boat = game.courier_state;
    const float cos = std::cos(boat.boat_heading), sin = std::sin(boat.boat_heading);
    const InkScope ink(context, kit::own_tag_or(context, HULL_INK));
    kit::draw_gondola_hull(context,
                           {
                               .length = HULL_LENGTH,
                               .centre = boat.boat,
                               .forward = {cos, sin},
                               .side = {-sin, cos},
                               .bob = 0.045F * std::sin(0.5F * boat.boat.y + 0.7F * boat.boat.x + 2.2F * game.clock),
                               .roll = 0.06F * std::sin(boat.boat.x + 1.7F * game.clock),
                               .bench_ramp = cached_shade_ramp(colour::rgb(224, 198, 146)),
                               .hull_ramp = cached_shade_ramp(colour::rgb(142, 76, 52)),
                               .floor_ramp = cached_shade_ramp(colour::rgb(112, 82, 58)),
                           });
}

// Foam that runs off in a V behind the boat.
void draw_wake(const CartGame& game, RenderContext& context) {
    constexpr uint32_t FOAM = colour::pixel(232, 244, 248);
    const CourierState& boat = game.courier_state;
    const float cos = std::cos(boat.boat_heading), sin = std::sin(boat.boat_heading);
    const float waves = 6 * game.clock;
    const float drift = 0.18F * (waves - num::floor(waves));
    for (int k = 1; k <= 5; ++k) {
        const auto place = static_cast<float>(k);
        const float behind = drift + 0.24F * place + 0.52F * HULL_LENGTH;
        const float aside = 0.18F + 0.13F * place;
        for (const float side : {aside, -aside}) {
            const float x = boat.boat.x - behind * cos + side * sin;
            const float y = boat.boat.y - behind * sin - side * cos;
            context.plot_point(FOAM, x, y, 0.04F);
            context.plot_point(FOAM, x - 0.06F * sin, y + 0.06F * cos, 0.04F);
        }
    }
}

// --- The courier ---

FigureJoints draw_courier(const CartGame& game, RenderContext& context, const FigurePose& pose, float x, float y,
                          float facing) {
    const CartPlayer& player = game.record.player;
    return figure::draw_figure(context, pose, figure::colours_of(player.palette), player.outfit, x, y, facing,
                               game.clock);
}

// A box that reaches from `below` to `above` the height of its middle.
void draw_parcel(const CartGame& game, RenderContext& context, Vec3 middle, float below, float above) {
    constexpr float HALF = 0.28F;
    const uint32_t colour = PARCELS[game.courier_state.parcel_kind % PARCELS.size()].colour & 0xFFFFFF;
    context.draw_skinned_box(colour, middle.x - HALF, middle.y - HALF, middle.z - below, middle.x + HALF,
                             middle.y + HALF, middle.z + above);
}

// `stroke` swings from -1 to 1 with the oar.
FigurePose rowing_pose(const CartGame& game, float stroke) {
    using enum FigurePose::Channel;
    FigurePose pose = figure::compute_pose(PoseKind::Sit, 0.55F * game.clock, 0.9F * figure_scale(game));
    auto& v = pose.values;
    v[BASE_Z] = 0.04F * std::sin(2.2F * game.clock) - 0.14F;
    v[TORSO_PITCH] = 0.18F + 0.22F * stroke;
    v[TORSO_YAW] = 0.28F * stroke;
    v[ARM_SWING_R] = 0.85F + 0.45F * stroke;
    v[ARM_SWING_L] = 0.78F + 0.35F * stroke;
    v[ARM_RAISE_R] = 0.32F;
    v[ELBOW_R] = 0.85F - 0.25F * stroke;
    v[ELBOW_L] = 1.05F;
    return pose;
}

// From the near hand past the far one into the water.
void draw_oar(const CartGame& game, RenderContext& context, const FigureJoints& joints, float stroke) {
    const float scale = figure_scale(game);
    const float cos = std::cos(game.courier_state.boat_heading), sin = std::sin(game.courier_state.boat_heading);
    const float back = 0.65F + 0.45F * stroke;
    const Vec3 hand = joints[joint::LEFT_HAND];
    const Vec3 blade = {hand.x + scale * (-1.15F * sin - back * cos), hand.y + scale * (1.15F * cos - back * sin),
                        0.18F * std::fmax(stroke, 0.0F) - 0.18F};
    draw_shadowed_chain(context, [](float) { return colour::rgb(166, 118, 68); }, joints[joint::RIGHT_HAND], blade,
                        0.042F * scale, 0.085F * scale);
}

void draw_rower(const CartGame& game, RenderContext& context) {
    const float heading = game.courier_state.boat_heading;
    const float cos = std::cos(heading), sin = std::sin(heading);
    const float stroke = is_rowing(game) ? std::sin(5.2F * game.clock) : 0.22F * std::sin(1.6F * game.clock);
    const FigureJoints joints = draw_courier(game, context, rowing_pose(game, stroke), game.player.at.x - 0.32F * cos,
                                             game.player.at.y - 0.32F * sin, heading);
    draw_oar(game, context, joints, stroke);
    if (game.courier_state.parcel_kind == NO_PARCEL) return;
    draw_parcel(game, context, {game.player.at.x + 0.44F * cos, game.player.at.y + 0.44F * sin, 0}, 0.06F, 0.46F);
}

FigurePose walking_pose(const CartGame& game, bool carrying) {
    const float scale = figure_scale(game), speed = game.player.walk.blend;
    const float stride = game.player.walk.phase / (2 * math::PI);
    if (carrying) return figure::compute_pose(PoseKind::Carry, speed > 0.12F ? stride : 0, scale);
    if (speed > 0.65F) return figure::compute_pose(PoseKind::Run, stride, scale);
    if (speed > 0.12F) return figure::compute_pose(PoseKind::Walk, stride, scale);
    return cart_render::ready_pose(0.55F * game.clock, scale);
}

void draw_walker(const CartGame& game, RenderContext& context) {
    const bool carrying = game.courier_state.parcel_kind != NO_PARCEL;
    const float facing = game.player.walk.heading;
    const GroundScope ground(context, game.player.height);
    FigurePose pose = walking_pose(game, carrying);
    pose.values[FigurePose::BASE_Z] = game.player.height;
    const FigureJoints joints = draw_courier(game, context, pose, game.player.at.x, game.player.at.y, facing);
    if (!carrying) return;
    const float scale = figure_scale(game);
    const Vec3 before_chest = {0.22F * scale * std::cos(facing), 0.22F * scale * std::sin(facing), 0.08F * scale};
    draw_parcel(game, context, mix(joints[joint::RIGHT_HAND], joints[joint::LEFT_HAND], 0.5F) + before_chest, 0.24F,
                0.26F);
}

// --- Where to go ---

// Around the recipient, or around the depot when there is nothing to deliver.
void draw_target_ring(const CartGame& game, RenderContext& context) {
    const CourierState& courier = game.courier_state;
    Vec2 centre = courier.depot;
    uint32_t pixel = colour::pixel(114, 232, 166);
    if (courier.delivery_target && *courier.delivery_target < game.actors.size()) {
        const Actor& recipient = game.actors[*courier.delivery_target];
        centre = recipient.at;
        pixel = colour::pixel(255, 224, 72);
    }
    const float radius = 1.35F + 0.2F * std::sin(4 * game.clock);
    for (int k = 0; k < 16; ++k) {
        const float angle = 6.283F * static_cast<float>(k) / 16 + 1.6F * game.clock;
        context.plot_point(pixel, centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle), 0.14F);
    }
}

} // namespace

void modes::draw_gondola(const CartGame& game, RenderContext& context) {
    open_window_to_player(game, context);
    // The boat and the canal stay outside.
    if (game.interior_state.inside_room) return draw_walker(game, context);

    draw_hull(game, context);
    if (is_rowing(game)) draw_wake(game, context);
    context.cast_shadow_blob(1, game.courier_state.boat.x, game.courier_state.boat.y, 0.1F, 0.55F, 0.5F);
    if (is_afloat(game)) draw_rower(game, context);
    else draw_walker(game, context);
    draw_target_ring(game, context);
}

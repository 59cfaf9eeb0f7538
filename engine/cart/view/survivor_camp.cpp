// The camp between two runs: a fire, and the heroes around it, each with a lantern that burns once its flame is won.
#include "engine/cart/roguelike/props.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/tables.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/view/ring.h"
#include "engine/cart/view/view.h"
#include "engine/figure/phase.h"
#include "engine/figure/pose.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

#include <array>
#include <cmath>
#include <optional>

namespace {

using cart_render::for_each_around;
using cart_render::plot_ring;

Vec3 on_ground(const CartGame& game, Vec2 at) { return {at.x, at.y, cart::ground_height(game, at)}; }

// --- The fire ---

void draw_fireplace(RenderContext& context, Vec3 fire, float time) {
    plot_ring(context, fire + Vec3{0, 0, 0.06F}, {24, 0.85F, 0.4F * time, colour::pixel(118, 98, 84)});
    for_each_around(10, 0.2F, [&](int, Vec2 direction) {
        context.draw_ball(colour::rgb(118, 108, 102), BallFinish::Grain, fire.x + 0.85F * direction.x,
                          fire.y + 0.85F * direction.y, fire.z + 0.16F, 0.24F);
    });
    draw_ball_chain(context, colour::rgb(84, 54, 38), BallFinish::Grain, fire + Vec3{-0.65F, -0.4F, 0.15F},
                    fire + Vec3{0.65F, 0.4F, 0.28F}, 0.14F, 0.11F);
    draw_ball_chain(context, colour::rgb(74, 48, 34), BallFinish::Grain, fire + Vec3{-0.56F, 0.48F, 0.15F},
                    fire + Vec3{0.56F, -0.48F, 0.28F}, 0.14F, 0.11F);
}

// From its foot (0) to its tip (1).
uint32_t flame_colour(float t) {
    if (t < 0.35F) return colour::rgb(255, 248, 196);
    if (t < 0.7F) return colour::rgb(255, 174, 52);
    return colour::rgb(238, 76, 34);
}

void draw_flames(RenderContext& context, Vec3 fire, float time, float flicker) {
    const float height = 1.68F * flicker;
    const Vec3 top = {0.12F * std::sin(7 * time), 0, 0.2F + height};
    for_each_ball(fire + Vec3{0, 0, 0.2F}, fire + top, 0.44F, 0.09F, [&](Vec3 at, float radius, float t) {
        context.draw_ball(flame_colour(t), BallFinish::Solid, at.x, at.y, at.z, radius);
    });
    draw_ball_chain(context, colour::rgb(252, 146, 44), BallFinish::Solid, fire + Vec3{-0.24F, 0.14F, 0.2F},
                    fire + Vec3{-0.18F + 0.1F * std::cos(9.5F * time), 0.08F, 0.2F + 0.8F * height}, 0.28F, 0.07F);
    draw_ball_chain(context, colour::rgb(255, 214, 78), BallFinish::Solid, fire + Vec3{0.26F, -0.12F, 0.2F},
                    fire + Vec3{0.2F + 0.1F * std::sin(-8.2F * time), -0.1F, 0.2F + 0.74F * height}, 0.26F, 0.07F);
}

void draw_sparks(RenderContext& context, Vec3 fire, float time) {
    for (int k = 0; k < 8; ++k) {
        const auto place = static_cast<float>(k);
        const float risen = figure::phase_of(1.1F * time + 0.37F * place);
        context.plot_point(k % 2 == 0 ? colour::pixel(255, 226, 88) : colour::pixel(255, 136, 48),
                           fire.x + 0.38F * std::sin(6 * risen + 1.9F * place),
                           fire.y + 0.34F * std::cos(5 * risen + 2.7F * place), fire.z + 0.7F + 2.5F * risen);
    }
}

void draw_campfire(RenderContext& context, Vec3 fire, float time) {
    const float flicker = 1 + 0.08F * std::sin(9 * time) + 0.05F * std::cos(15.3F * time);
    draw_fireplace(context, fire, time);
    draw_flames(context, fire, time, flicker);
    draw_sparks(context, fire, time);
    plot_ring(context, fire + Vec3{0, 0, 0.05F}, {20, 0.52F * 4.6F * flicker, 0, colour::pixel(244, 174, 82)});
}

// --- The heroes ---

// Whom the cursor is on, while heroes are chosen.
std::optional<uint32_t> chosen_hero(const RogueRun& run) {
    if (run.camp_screen != 0) return std::nullopt;
    return static_cast<uint32_t>(run.camp_cursor % HEROES.size());
}

struct Camper {
    uint32_t index = 0;
    const RogueHero& hero;
    Vec3 seat; // on the ground
    float facing = 0;
    bool selected = false;
    bool unlocked = false;
};

FigurePose seated_pose(const Camper& camper, float time) {
    using enum FigurePose::Channel;
    const float scale = camper.hero.size * (camper.selected ? 1.06F : 0.96F);
    FigurePose pose =
        figure::compute_pose(PoseKind::Sit, 0.42F * time + 0.27F * static_cast<float>(camper.index), scale);
    auto& v = pose.values;
    v[BASE_Z] = camper.seat.z + 0.04F;
    if (!camper.selected) return pose;
    v[TORSO_PITCH] = 0.04F;
    v[HEAD_PITCH] = -0.1F;
    v[ARM_SWING_R] = 1.65F + 0.14F * std::sin(4.2F * time); // waves
    v[ARM_RAISE_R] = 0.42F;
    v[ELBOW_R] = 0.72F;
    v[FOREARM_IN_R] = 0.1F;
    return pose;
}

// Heroes that nobody has bought yet sit in the dark.
void draw_hero_figure(RenderContext& context, const Camper& camper, float time) {
    constexpr FigurePalette SILHOUETTE = {{56, 56, 72}, {88, 86, 108}, {40, 40, 52}, {38, 36, 48}, {86, 82, 96}};
    const FigurePalette palette = camper.unlocked ? palette_of(camper.hero) : SILHOUETTE;
    Outfit outfit = outfit_of(camper.hero);
    if (!camper.unlocked) outfit.accent = {96, 94, 114};
    const FigurePose pose = seated_pose(camper, time);
    const FigureJoints joints = figure::draw_figure(context, pose, figure::colours_of(palette), outfit, camper.seat.x,
                                                    camper.seat.y, camper.facing, time);
    roguelike::draw_ability_fx(context, camper.hero.ability, false, joints, camper.facing,
                               pose.values[FigurePose::SCALE], time, camper.unlocked ? 1 : 0.45F);
}

void draw_camper(RenderContext& context, const Camper& camper, float time) {
    const Vec3 seat = camper.seat;
    const GroundScope ground(context, seat.z);
    context.draw_skinned_box(colour::rgb(126, 98, 72), seat.x - 0.42F, seat.y - 0.42F, seat.z, seat.x + 0.42F,
                             seat.y + 0.42F, seat.z + 0.38F);
    if (camper.selected) {
        plot_ring(context, seat + Vec3{0, 0, 0.08F},
                  {22, 0.96F + 0.08F * std::sin(4.5F * time), 1.4F * time, colour::pixel(255, 228, 86),
                   colour::pixel(255, 250, 206)});
    }
    draw_hero_figure(context, camper, time);
}

// --- The lanterns ---

void draw_lantern_flame(RenderContext& context, Vec3 foot, uint32_t index, float time) {
    const auto place = static_cast<float>(index);
    const Vec3 top = {0.05F * std::sin(6 * time + place), 0,
                      0.28F + 0.52F + 0.08F * std::sin(8.5F * time + 2.1F * place)};
    for_each_ball(foot + Vec3{0, 0, 0.28F}, foot + top, 0.15F, 0.05F, [&](Vec3 at, float radius, float t) {
        const uint32_t colour = t < 0.45F ? colour::rgb(224, 250, 255) : colour::rgb(64, 198, 255);
        context.draw_ball(colour, BallFinish::Solid, at.x, at.y, at.z, radius);
    });
    plot_ring(context, foot + Vec3{0, 0, 0.07F}, {10, 0.52F, 2.2F * time, colour::pixel(84, 214, 255)});
}

void draw_lantern(RenderContext& context, Vec3 foot, uint32_t index, bool lit, float time) {
    const auto box = [&](uint32_t colour, float half, float from, float to) {
        context.draw_skinned_box(colour, foot.x - half, foot.y - half, foot.z + from, foot.x + half, foot.y + half,
                                 foot.z + to);
    };
    const GroundScope ground(context, foot.z);
    box(colour::rgb(78, 76, 88), 0.2F, 0, 0.24F);
    box(lit ? colour::rgb(72, 168, 224) : colour::rgb(46, 48, 62), 0.16F, 0.24F, 0.72F);
    box(colour::rgb(66, 64, 78), 0.22F, 0.72F, 0.84F);
    context.cast_shadow_blob(1, foot.x, foot.y, 0.12F, 0.28F, 0.4F);
    if (lit) draw_lantern_flame(context, foot, index, time);
}

} // namespace

void roguelike::draw_camp_arrow(const CartGame& game, RenderContext& context) {
    const std::optional<uint32_t> hero = chosen_hero(game.survivor_run);
    if (!hero) return;
    const Vec3 seat = on_ground(game, roguelike::camp_seat(game, *hero));
    const Projected above = context.project(seat.x, seat.y, seat.z + 2.85F * HEROES[*hero].size);
    context.draw_arrow_marker(above.x, above.y, game.clock);
}

void roguelike::draw_camp_scene(const CartGame& game, RenderContext& context) {
    const RogueRun& run = game.survivor_run;
    const Vec2 fire = roguelike::camp_spot(game);
    draw_campfire(context, on_ground(game, fire), game.clock);

    for (uint32_t i = 0; i < HEROES.size(); ++i) {
        const Vec3 seat = on_ground(game, roguelike::camp_seat(game, i));
        const Camper camper = {i, HEROES[i], seat, std::atan2(fire.y - seat.y, fire.x - seat.x),
                               chosen_hero(run) == i, (run.meta.heroes >> i & 1) != 0};
        draw_camper(context, camper, game.clock);
        const Vec3 lantern = on_ground(game, fire + roguelike::toward_hero(i) * 2.08F);
        draw_lantern(context, lantern, i, (run.meta.flames >> i & 1) != 0, game.clock);
    }
}

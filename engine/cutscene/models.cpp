#include "engine/cutscene/models.h"

#include "engine/base/number.h"
#include "engine/figure/outfit.h"
#include "engine/figure/pose.h"
#include "engine/render/ball_chain.h"
#include "engine/render/math.h"

#include <cmath>

namespace cutscene {

namespace {

constexpr float SUNK = -1.4F; // height of the defeated

// Places are given as the unit sees them: ahead of its point, toward the viewer, and up.
struct Unit {
    RenderContext& context;
    const UnitView& view;

    Vec3 at(float ahead, float z, float height) const {
        return {view.x + view.facing * ahead, z, height + (view.defeated ? SUNK : 0)};
    }
    Vec3 from(Vec3 hand, float ahead, float up) const { return hand + Vec3{view.facing * ahead, 0, up}; }

    void ball(uint32_t colour, BallFinish finish, Vec3 centre, float radius) const {
        context.draw_ball(colour, finish, centre.x, centre.y, centre.z, radius);
    }
    void rod(uint32_t colour, Vec3 start, Vec3 end, float start_radius, float end_radius) const {
        draw_ball_chain(context, colour, BallFinish::Solid, start, end, start_radius, end_radius);
    }
    // Standing at `bottom`, with its middle at the unit's point.
    void box(uint32_t colour, float length, float depth, float bottom, float height) const {
        const Vec3 middle = at(0, 0, bottom);
        context.draw_skinned_box(colour, middle.x - length / 2, -depth / 2, middle.z, middle.x + length / 2, depth / 2,
                                 middle.z + height);
    }
};

// --- People ---

struct Person {
    Vec3 feet;
    float scale = 1;
    PoseKind pose = PoseKind::Idle;
    float phase = 0;
    FigurePalette palette;
    Outfit outfit;
};

PoseKind fighting_pose(const UnitView& view) {
    if (view.defeated) return PoseKind::Sit;
    return view.firing ? PoseKind::Charge : PoseKind::Idle;
}

// Gives the hand that holds the weapon.
Vec3 draw_person(const Unit& unit, const Person& person) {
    FigurePose pose = figure::compute_pose(person.pose, person.phase, person.scale);
    pose.values[FigurePose::BASE_Z] = person.feet.z;
    const float facing = unit.view.facing > 0 ? 0 : math::PI;
    const FigureJoints joints = figure::draw_figure(unit.context, pose, figure::colours_of(person.palette),
                                                    person.outfit, person.feet.x, person.feet.y, facing,
                                                    unit.view.time);
    return joints[joint::RIGHT_HAND];
}

void draw_swordsman(const Unit& unit) {
    const Person person = {
        .feet = unit.at(0, 0, 0),
        .scale = 1.5F,
        .pose = fighting_pose(unit.view),
        .phase = unit.view.time,
        .palette = {unit.view.colour, {236, 226, 200}, {58, 54, 72}, {74, 48, 36}, {226, 178, 138}},
        .outfit = {.garment = Garment::armor, .hat = HatKind::helmet, .accent = {188, 196, 210}},
    };
    const Vec3 hand = draw_person(unit, person);
    const float rise = unit.view.firing ? 0.2F : 1.2F;
    unit.rod(colour::rgb(236, 242, 252), hand, unit.from(hand, 2.4F, rise), 0.18F, 0.08F);
}

void draw_lancer(const Unit& unit) {
    const Person person = {
        .feet = unit.at(0, 0, 0),
        .scale = 1.5F,
        .pose = fighting_pose(unit.view),
        .phase = unit.view.time,
        .palette = {{82, 74, 88}, unit.view.colour, {64, 52, 46}, {34, 30, 34}, {188, 132, 96}},
        .outfit = {.garment = Garment::cape, .hat = HatKind::turban, .accent = unit.view.colour},
    };
    const Vec3 hand = draw_person(unit, person);
    unit.rod(colour::rgb(204, 212, 224), hand, unit.from(hand, 2.6F, 0.5F), 0.2F, 0.1F);
}

void draw_rifleman(const Unit& unit, int number, Vec2 place) {
    const auto j = static_cast<float>(number);
    const float bob = 0.14F * std::abs(std::sin(10 * unit.view.time + j));
    // The squad stands the same way on both sides.
    const Vec3 middle = unit.at(0, 0, bob);
    const Person person = {
        .feet = {middle.x + place.x, place.y, middle.z},
        .pose = unit.view.defeated ? PoseKind::Sit : PoseKind::Idle,
        .phase = unit.view.time + 0.2F * j,
        .palette = {unit.view.colour, unit.view.colour, {62, 66, 58}, {52, 40, 34}, {218, 170, 132}},
        .outfit = {.hat = HatKind::helmet, .accent = {78, 86, 74}},
    };
    const Vec3 hand = draw_person(unit, person);
    const Vec3 muzzle = unit.from(hand, 1.25F, 0.15F);
    unit.rod(colour::rgb(58, 60, 68), hand, muzzle, 0.12F, 0.08F);
    const bool flashes = (num::to_i32(24 * unit.view.time) + number) % 2 == 0;
    if (unit.view.firing && flashes) {
        unit.ball(colour::rgb(255, 226, 92), BallFinish::Gloss, unit.from(muzzle, 0.35F, 0), 0.34F);
    }
}

void draw_rifle_squad(const Unit& unit) {
    constexpr Vec2 PLACES[] = {{-1.8F, -1.6F}, {0.9F, -1.4F}, {-2.4F, 0.4F}, {0.2F, 0.8F}, {2.2F, 0.2F}};
    for (int j = 0; j < 5; ++j) {
        const bool stands = !unit.view.defeated || j == 1 || j == 3;
        if (stands) draw_rifleman(unit, j, PLACES[j]);
    }
}

// --- Machines ---

void draw_hoverer(const Unit& unit) {
    const uint32_t body = colour::rgb(unit.view.colour);
    const float bob = 0.35F * std::abs(std::sin(8 * unit.view.time));
    unit.ball(body, BallFinish::Grain, unit.at(0, 0, 1.3F + bob), 1.35F);
    unit.ball(body, BallFinish::Grain, unit.at(1.25F, 0, 1.1F + bob), 0.62F);
    // The eye stands far enough toward the viewer to look out of the body.
    unit.ball(colour::rgb(252, 248, 232), BallFinish::Gloss, unit.at(0.6F, 1.1F, 1.85F + bob), 0.28F);
}

void draw_muzzle_fire(const Unit& tank) {
    tank.ball(colour::rgb(255, 208, 68), BallFinish::Solid, tank.at(4.6F, 0, 2.78F), 0.95F);
    tank.ball(colour::rgb(255, 250, 230), BallFinish::Solid, tank.at(5.2F, 0, 2.78F), 0.55F);
}

void draw_tank(const Unit& unit) {
    const UnitView& view = unit.view;
    UnitView kicked = view;
    if (view.firing && std::sin(16 * view.time) > 0.4F) kicked.x -= 0.45F * view.facing;
    const Unit tank = {unit.context, kicked};

    const auto darker = [](uint8_t channel) { return uint32_t{channel} * 88 / 100; };
    const uint32_t turret = colour::rgb(darker(view.colour.r), darker(view.colour.g), darker(view.colour.b));
    tank.box(colour::rgb(62, 66, 74), 5.2F, 3.2F, 0, 1.05F);
    for (const float x : {-2.1F, -1.05F, 0.0F, 1.05F, 2.1F}) {
        tank.ball(colour::rgb(104, 108, 118), BallFinish::Grain, tank.at(x, 1.55F, 0.48F), 0.42F);
    }
    tank.box(colour::rgb(view.colour), 4.6F, 2.7F, 1.05F, 1);
    tank.box(turret, 2.6F, 2, 2.05F, 1);
    tank.ball(colour::rgb(196, 202, 212), BallFinish::Grain, tank.at(-0.3F, 0, 3.2F), 0.48F);
    tank.rod(colour::rgb(92, 96, 108), tank.at(1.1F, 0, 2.55F), tank.at(4.2F, 0, 2.75F), 0.28F, 0.22F);
    if (view.firing && view.time > 0.4F && view.time < 0.58F) draw_muzzle_fire(tank);
}

constexpr void (*PAINTERS[])(const Unit&) = {draw_swordsman, draw_lancer, draw_hoverer, draw_rifle_squad, draw_tank};

} // namespace

void draw_unit(RenderContext& context, uint8_t kind, const UnitView& view) {
    PAINTERS[kind < std::size(PAINTERS) ? kind : 0]({context, view});
}

} // namespace cutscene

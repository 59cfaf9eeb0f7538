#include "engine/kit/creatures.h"

#include "engine/base/table.h"
#include "engine/kit/creature_parts.h"

#include <cmath>
#include <iterator>

namespace creature {
namespace {

// --- Four legs ---

struct LegBuild {
    float forward = 0; // of the hips, from the middle
    float side = 0;
    float hip_height = 0;
    float hip_radius = 0;
    float foot_height = 0;
    float foot_radius = 0;
    float stride = 0;
    float lift = 0;
};

// Diagonal legs move together.
void draw_trotting_legs(const Creature& c, const LegBuild& build) {
    for (const float end : {1.0F, -1.0F}) {
        for (const float side : {1.0F, -1.0F}) {
            const float swing = end * side * c.gait;
            const float x = end * build.forward, y = side * build.side;
            const float lift = build.lift * std::fmax(0.0F, swing);
            c.limb(c.dark, {{x, y, build.hip_height}, build.hip_radius},
                   {{x + build.stride * swing, y, build.foot_height + lift}, build.foot_radius});
        }
    }
}

// Heights of the parts in which a dog and a boar differ.
struct HoundBuild {
    float rump = 0;
    float chest = 0;
    float girth = 0; // radius at the rump
    float neck = 0;
    float head = 0;
    float snout = 0;
    float ear = 0;
    float ear_tip = 0;
    float eye = 0;
    float tail = 0;
    float tail_tip = 0;
    bool boar = false; // dark snout, tusks
};
constexpr HoundBuild DOG = {0.62F, 0.66F, 0.2F, 0.74F, 0.86F, 0.8F, 0.98F, 1.14F, 0.92F, 0.7F, 0.88F};
constexpr HoundBuild BOAR = {0.56F, 0.62F, 0.33F, 0.7F, 0.62F, 0.52F, 0.74F, 0.88F, 0.68F, 0.64F, 0.82F, true};

void draw_hound_face(const Creature& c, const HoundBuild& build, float bob) {
    for (const float s : SIDES) {
        c.limb(c.dark, {{0.68F, 0.1F * s, build.ear + bob}, 0.05F}, {{0.64F, 0.13F * s, build.ear_tip + bob}, 0.02F});
        // The eyes stand a little above the fur of a creature of any size.
        const Vec3 eye = c.frame({0.84F, 0.1F * s, build.eye + bob});
        c.context.plot_point(EYES | colour::OPAQUE, eye.x, eye.y, eye.z + 0.1F);
        if (!build.boar) continue;
        c.limb(colour::rgb(240, 232, 214), {{0.92F, 0.1F * s, 0.46F}, 0.025F}, {{1.0F, 0.15F * s, 0.58F}, 0.012F});
    }
}

void draw_hound(const Creature& c, const HoundBuild& build) {
    draw_trotting_legs(c, {0.42F, 0.16F, 0.36F, 0.075F, 0.05F, 0.05F, 0.16F, 0.08F});
    const float bob = 0.03F * std::fabs(c.gait);
    c.limb(c.colour, {{-0.46F, 0, build.rump + bob}, build.girth},
           {{0.42F, 0, build.chest + bob}, 1.08F * build.girth});
    c.limb(c.colour, {{0.5F, 0, build.neck + bob}, 0.13F}, {{0.72F, 0, build.head + bob}, 0.14F});
    c.limb(build.boar ? c.dark : c.colour, {{0.72F, 0, build.head + bob}, 0.13F},
           {{0.98F, 0, build.snout + bob}, 0.075F});
    draw_hound_face(c, build, bob);
    const float wag = 0.14F * std::sin(9.0F * c.phase);
    c.limb(c.dark, {{-0.52F, 0, build.tail}, 0.05F}, {{-0.76F, wag, build.tail_tip}, 0.025F});
}

void dog(const Creature& c) { draw_hound(c, DOG); }
void boar(const Creature& c) { draw_hound(c, BOAR); }

// --- Cats ---

void draw_walking_cat(const Creature& c) {
    draw_trotting_legs(c, {0.34F, 0.12F, 0.3F, 0.055F, 0.04F, 0.04F, 0.14F, 0.06F});
    const float bob = 0.025F * std::fabs(c.gait);
    c.limb(c.colour, {{-0.38F, 0, 0.44F + bob}, 0.15F}, {{0.34F, 0, 0.46F + bob}, 0.15F});
    c.ball(c.colour, BallFinish::Grain, {0.56F, 0, 0.62F + bob}, 0.16F);
    for (const float s : SIDES) {
        c.limb(c.dark, {{0.54F, 0.1F * s, 0.72F + bob}, 0.05F}, {{0.54F, 0.115F * s, 0.88F + bob}, 0.02F});
        c.ball(EYES, BallFinish::Solid, {0.7F, 0.065F * s, 0.65F + bob}, 0.03F);
    }
    const float sway = 0.24F * std::sin(3.4F * c.phase);
    c.limb(c.dark, {{-0.42F, 0, 0.48F + bob}, 0.045F}, {{-0.62F, sway, 0.86F}, 0.032F});
}

void draw_seated_cat(const Creature& c) {
    c.limb(c.colour, {{-0.18F, 0, 0.22F}, 0.21F}, {{0.06F, 0, 0.56F}, 0.16F});
    for (const float s : SIDES) c.limb(c.dark, {{0.14F, 0.1F * s, 0.4F}, 0.055F}, {{0.2F, 0.1F * s, 0.06F}, 0.045F});
    const float breath = 0.02F * std::sin(1.8F * c.phase);
    c.ball(c.colour, BallFinish::Grain, {0.16F, 0, 0.78F + breath}, 0.17F);
    for (const float s : SIDES) {
        c.limb(c.dark, {{0.16F, 0.11F * s, 0.88F}, 0.055F}, {{0.16F, 0.1265F * s, 1.06F}, 0.02F});
        c.ball(EYES, BallFinish::Solid, {0.3F, 0.0715F * s, 0.81F}, 0.032F);
    }
    const float sway = std::sin(3.4F * c.phase);
    const Joint bend = {{-0.46F, 0.24F * sway, 0.62F}, 0.038F};
    c.limb(c.dark, {{-0.32F, 0, 0.18F}, 0.05F}, bend);
    c.limb(c.colour, bend, {{-0.36F, 0.312F * sway, 0.88F}, 0.03F});
}

void cat(const Creature& c) {
    (c.moving ? draw_walking_cat : draw_seated_cat)(c);
    c.shadow(c.context.above_ground(c.frame.at.z) + 0.1F, 0.42F);
}

// --- Six legs ---

// Each leg moves against its neighbours, also across the body.
void draw_six_legs(const Creature& c, float spacing, float knee_reach, float foot_reach) {
    for (int i = 0; i < 3; ++i) {
        const float x = static_cast<float>(i - 1) * spacing;
        for (const float s : SIDES) {
            const float swing = 0.08F * c.gait * (i == 1 ? -s : s);
            const Joint knee = {{1.1F * x + swing, knee_reach * s, 0.34F}, 0.035F};
            c.limb(c.dark, {{x, 0.3F * s, 0.26F}, 0.04F}, knee);
            c.limb(c.dark, knee, {{1.3F * x + swing, foot_reach * s, 0.04F}, 0.015F});
        }
    }
}

void crab(const Creature& c) {
    draw_six_legs(c, 0.26F, 0.5F, 0.66F);
    c.limb(c.colour, {{-0.2F, 0, 0.32F}, 0.36F}, {{0.2F, 0, 0.32F}, 0.3312F});
    const float snap = 0.34F + 0.06F * std::fmax(0.0F, std::sin(5.0F * c.phase));
    for (const float s : SIDES) {
        const Vec3 wrist = {0.58F, 0.42F * s, 0.42F};
        c.limb(c.colour, {{0.3F, 0.34F * s, 0.36F}, 0.055F}, {wrist, 0.05F});
        c.limb(c.colour, {wrist, 0.09F}, {{0.76F, s * snap, 0.44F}, 0.03F});
        c.limb(EYES, {{0.36F, 0.11F * s, 0.56F}, 0.02F}, {{0.42F, 0.13F * s, 0.7F}, 0.035F});
    }
}

void beetle(const Creature& c) {
    draw_six_legs(c, 0.3F, 0.42F, 0.58F);
    c.limb(c.colour, {{-0.42F, 0, 0.32F}, 0.28F}, {{0.42F, 0, 0.32F}, 0.2576F});
    c.limb(c.dark, {{0.4F, 0, 0.3F}, 0.15F}, {{0.58F, 0, 0.3F}, 0.12F});
    // The seam between the wing cases.
    for (int k = 0; k < 16; ++k) c.point(c.dark, {-0.4F + 0.05F * static_cast<float>(k), 0, 0.63F});
    for (const float s : SIDES) {
        c.limb(c.dark, {{0.62F, 0.07F * s, 0.34F}, 0.02F}, {{0.86F, 0.17F * s, 0.5F}, 0.012F});
    }
}

constexpr auto PAINTERS = table_by_kind<CreatureKind::ghost, Painter*>({
    {CreatureKind::dog, dog},
    {CreatureKind::cat, cat},
    {CreatureKind::boar, boar},
    {CreatureKind::crab, crab},
    {CreatureKind::beetle, beetle},
    {CreatureKind::bird, bird},
    {CreatureKind::bat, bat},
    {CreatureKind::snake, snake},
    {CreatureKind::ghost, ghost},
});

} // namespace
} // namespace creature

namespace kit {

void draw_creature(RenderContext& context, CreatureKind kind, uint32_t colour, const CreatureStance& stance) {
    const auto painter = static_cast<size_t>(kind);
    if (painter >= std::size(creature::PAINTERS)) return;
    const float gait = stance.moving ? std::sin(11.0F * stance.phase) : 0.0F;
    creature::PAINTERS[painter]({context, ModelFrame(stance.at, stance.facing, stance.size), colour,
                                 colour::scaled(colour, 0.62F), stance.phase, gait, stance.moving});
}

} // namespace kit

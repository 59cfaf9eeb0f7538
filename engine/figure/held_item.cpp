// Weapons are chains of balls between the joints of the figure that holds them; each has an effect at the height of its
// motion.
#include "engine/figure/held_item.h"

#include "engine/figure/phase.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

#include <cmath>

namespace {

constexpr uint32_t GOLD = colour::rgb(234, 192, 74);
constexpr uint32_t STEEL = colour::rgb(212, 222, 236);
constexpr uint32_t DARK_WOOD = colour::rgb(142, 98, 56);
constexpr uint32_t LIGHT_WOOD = colour::rgb(208, 168, 108);

// Radii are those at scale 1.
struct Holder {
    RenderContext& context;
    const FigureJoints& joints;
    Vec3 forward; // in the world, like `right`
    Vec3 right;
    float scale = 1;
    float phase = 0;

    Vec3 forearm() const { return unit(joints[joint::RIGHT_HAND] - joints[joint::RIGHT_ELBOW]); }
    Vec3 from(Vec3 start, float ahead, float to_right, float up) const {
        return start + (forward * ahead + right * to_right + Vec3{0, 0, up}) * scale;
    }
    void solid(uint32_t colour, ChainEnd start, ChainEnd end) const {
        draw_shadowed_chain(context, [=](float) { return colour; }, start.at, end.at, scale * start.radius,
                            scale * end.radius);
    }
    // Without a shadow.
    void light(uint32_t colour, ChainEnd start, ChainEnd end, BallFinish finish = BallFinish::Solid) const {
        draw_ball_chain(context, colour, finish, start.at, end.at, scale * start.radius, scale * end.radius);
    }
};

// --- Sword ---

// From high on the right to low on the left. `feet` lies on the ground.
void draw_slash_arc(const Holder& h, Vec3 feet) {
    constexpr uint32_t ARC = colour::rgb(196, 224, 250), TAIL = colour::rgb(255, 246, 210);
    constexpr int CHAINS = 8, ARC_CHAINS = 5;
    const auto point = [&](int k) {
        const float q = static_cast<float>(k) / CHAINS;
        const float angle = -1.1F + 2.3F * q;
        return h.from(feet, 1.15F * std::cos(angle) + 0.4F, -1.25F * std::sin(angle), 2.15F - 1.15F * q);
    };
    for (int k = 0; k < CHAINS; ++k) h.light(k < ARC_CHAINS ? ARC : TAIL, {point(k), 0.05F}, {point(k + 1), 0.09F});
}

void draw_sword(const Holder& h, Vec3 feet) {
    const Vec3 hand = h.joints[joint::RIGHT_HAND];
    const Vec3 blade = unit(h.forearm() + h.forward * 0.35F + Vec3{0, 0, 0.45F}) * h.scale;
    const Vec3 guard = hand + blade * 0.12F;
    h.solid(GOLD, {hand - blade * 0.18F, 0.055F}, {guard, 0.06F});
    h.solid(GOLD, {h.from(guard, 0, 0.22F, 0), 0.055F}, {h.from(guard, 0, -0.22F, 0), 0.055F});
    h.solid(STEEL, {guard, 0.085F}, {hand + blade * 1.38F, 0.032F});
    if (h.phase >= 0.34F && h.phase <= 0.56F) draw_slash_arc(h, feet);
}

// --- Bow ---

constexpr float RELEASE = 0.6F; // phase at which the arrow leaves

void draw_arrow(const Holder& h) {
    const Vec3 bow = h.joints[joint::LEFT_HAND];
    if (h.phase < RELEASE) {
        const Vec3 neck = h.from(bow, 0.58F, 0, 0.02F);
        h.light(LIGHT_WOOD, {h.joints[joint::RIGHT_HAND], 0.03F}, {neck, 0.03F}, BallFinish::Matte);
        h.light(STEEL, {neck, 0.055F}, {h.from(bow, 0.72F, 0, 0.02F), 0.02F}, BallFinish::Matte);
        return;
    }
    constexpr uint32_t FLYING = colour::rgb(244, 226, 174);
    const float flown = 0.4F + 11.25F * (h.phase - RELEASE);
    const Vec3 neck = h.from(bow, flown + 0.95F, 0, 0);
    h.light(FLYING, {h.from(bow, flown, 0, 0), 0.032F}, {neck, 0.032F});
    h.light(STEEL, {neck, 0.06F}, {h.from(bow, flown + 1.11F, 0, 0), 0.02F});
}

void draw_bow(const Holder& h) {
    constexpr uint32_t STRING = colour::rgb(236, 232, 220);
    const Vec3 bow = h.joints[joint::LEFT_HAND];
    const bool drawn = h.phase >= 0.12F && h.phase < RELEASE;
    const Vec3 nock = drawn ? h.joints[joint::RIGHT_HAND] : h.from(bow, -0.16F, 0, 0);
    Vec3 tips[2];
    for (int limb = 0; limb < 2; ++limb) {
        const float up = limb == 0 ? 1 : -1;
        const Vec3 bend = h.from(bow, 0.1F, 0, up * 0.38F);
        tips[limb] = h.from(bow, -0.16F, 0, up * 0.72F);
        h.solid(DARK_WOOD, {bow, 0.055F}, {bend, 0.048F});
        h.solid(LIGHT_WOOD, {bend, 0.048F}, {tips[limb], 0.036F});
    }
    h.light(STRING, {tips[0], 0.022F}, {nock, 0.022F});
    h.light(STRING, {nock, 0.022F}, {tips[1], 0.022F});
    draw_arrow(h);
}

// --- Shield ---

// A star that turns in front of the shield.
void draw_shield_flash(const Holder& h) {
    constexpr uint32_t FLASH = colour::rgb(255, 232, 118);
    const Vec3 middle = h.from(h.joints[joint::LEFT_HAND], 0.46F, 0, 0.16F);
    for (int spoke = 0; spoke < 5; ++spoke) {
        const float angle = 8 * h.phase + 1.25F * static_cast<float>(spoke);
        const Vec3 ray = {0.42F * std::cos(angle), 0.42F * std::sin(angle), 0.34F * std::sin(1.7F * angle)};
        h.light(FLASH, {middle, 0.045F}, {middle + ray * h.scale, 0.018F});
    }
}

void draw_shield_and_blade(const Holder& h) {
    struct Plank { float to_right, length; };
    constexpr Plank PLANKS[] = {{-0.28F, 0.3F}, {-0.14F, 0.41F}, {0, 0.52F}, {0.14F, 0.41F}, {0.28F, 0.3F}};
    const Vec3 grip = h.joints[joint::LEFT_HAND], hand = h.joints[joint::RIGHT_HAND];
    for (const Plank& plank : PLANKS) {
        h.solid(GOLD, {h.from(grip, 0.24F, plank.to_right, 0.52F), 0.085F},
                {h.from(grip, 0.24F, plank.to_right, 0.04F - plank.length), 0.075F});
    }
    h.solid(STEEL, {hand, 0.065F}, {hand + h.forearm() * (0.95F * h.scale), 0.03F});
    if (std::fabs(h.phase - 0.45F) < 0.08F) draw_shield_flash(h);
}

} // namespace

void figure::draw_held_item(RenderContext& context, PoseKind kind, const FigureJoints& joints, float t, float x,
                            float y, float facing, float scale) {
    const float cos = std::cos(facing), sin = std::sin(facing);
    const Holder holder = {context, joints, {cos, sin, 0}, {-sin, cos, 0}, scale == 0 ? 1 : scale, phase_of(t)};
    if (kind == PoseKind::Slash) {
        draw_sword(holder, {x, y, context.ground_height});
    } else if (kind == PoseKind::DrawBow) {
        draw_bow(holder);
    } else {
        draw_shield_and_blade(holder);
    }
}

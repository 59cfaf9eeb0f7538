// Weapons are chains of balls at the hands of a drawn hero.
#include "engine/cart/roguelike/props.h"

#include "engine/base/vec.h"
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"

#include <cmath>

namespace {

constexpr uint32_t BRIGHT_STEEL = colour::rgb(232, 238, 246);

// Radii are those at scale 1.
struct Holder {
    RenderContext& context;
    const FigureJoints& joints;
    Vec3 aim; // on the ground
    float scale = 1;
    float time = 0;
    float brightness = 1;

    uint32_t lit(uint32_t colour) const { return colour::scaled(colour, brightness); }
    // Ahead along the aim, and up.
    Vec3 from(Vec3 start, float ahead, float up) const { return start + (aim * ahead + Vec3{0, 0, up}) * scale; }
    Vec3 forearm(size_t elbow, size_t hand) const { return unit(joints[hand] - joints[elbow]); }

    void chain(uint32_t colour, ChainEnd start, ChainEnd end) const {
        draw_ball_chain(context, lit(colour), BallFinish::Solid, start.at, end.at, scale * start.radius,
                        scale * end.radius);
    }
    void glow(uint32_t colour, Vec3 at, float radius) const {
        context.draw_ball(lit(colour), BallFinish::Gloss, at.x, at.y, at.z, scale * radius);
    }
};

// A bow, held upright: both limbs bend away from the archer and end behind the grip.
void draw_bow(const Holder& h) {
    constexpr uint32_t WOOD = colour::rgb(166, 112, 62), TIP = colour::rgb(222, 190, 138);
    constexpr uint32_t STRING = colour::rgb(240, 234, 218);
    const Vec3 hand = h.joints[joint::RIGHT_HAND];
    Vec3 tips[2];
    for (int limb = 0; limb < 2; ++limb) {
        const float up = limb == 0 ? 1 : -1;
        const Vec3 bend = h.from(hand, 0.12F, 0.34F * up);
        tips[limb] = h.from(hand, -0.14F, 0.68F * up);
        h.chain(WOOD, {hand, 0.055F}, {bend, 0.048F});
        h.chain(TIP, {bend, 0.048F}, {tips[limb], 0.034F});
    }
    h.chain(STRING, {tips[0], 0.022F}, {tips[1], 0.022F});
    h.glow(colour::rgb(204, 152, 84), h.from(hand, 0.12F, 0.34F), 0.06F);
}

void draw_blade(const Holder& h, size_t elbow, size_t hand_joint) {
    constexpr uint32_t GOLD = colour::rgb(244, 198, 72);
    const Vec3 hand = h.joints[hand_joint];
    const Vec3 along = unit(h.forearm(elbow, hand_joint) + h.aim * 0.3F + Vec3{0, 0, 0.52F}) * h.scale;
    const Vec3 guard = hand + along * 0.14F;
    const Vec3 across = Vec3{-h.aim.y, h.aim.x, 0} * (0.2F * h.scale);
    h.chain(GOLD, {hand - along * 0.22F, 0.06F}, {guard, 0.065F});
    h.chain(GOLD, {guard - across, 0.05F}, {guard + across, 0.05F});
    h.chain(BRIGHT_STEEL, {guard, 0.1F}, {hand + along * 1.3F, 0.04F});
}

void draw_staff(const Holder& h) {
    constexpr uint32_t ORB = colour::rgb(118, 232, 255), SPARK = colour::rgb(255, 232, 96);
    const Vec3 hand = h.joints[joint::LEFT_HAND];
    const Vec3 forearm = h.forearm(joint::LEFT_ELBOW, joint::LEFT_HAND);
    const Vec3 along = unit(h.aim * 0.15F + Vec3{forearm.x, forearm.y, 0} * 0.25F + Vec3{0, 0, 0.94F}) * h.scale;
    const Vec3 top = hand + along * 1.18F;
    h.chain(colour::rgb(126, 86, 174), {hand - along * 0.68F, 0.055F}, {top, 0.065F});
    h.glow(ORB, top + along * 0.1F, 0.16F + 0.015F * std::sin(5 * h.time));
    h.glow(SPARK, top + along * 0.26F, 0.07F);
}

// A mortar on the shoulder, its muzzle up.
void draw_mortar(const Holder& h) {
    constexpr uint32_t BARREL = colour::rgb(126, 82, 48), BAND = colour::rgb(92, 96, 108);
    constexpr float NEAR = 0.19F, FAR = 0.22F;
    const Vec3 middle = h.from(mix(h.joints[joint::LEFT_HAND], h.joints[joint::RIGHT_HAND], 0.5F), 0, 0.06F);
    const Vec3 muzzle = h.from(middle, 0.72F, 0.24F);
    int ball = 0;
    for_each_ball(h.from(middle, -0.44F, -0.1F), muzzle, NEAR * h.scale, FAR * h.scale, [&](Vec3 at, float radius) {
        const uint32_t colour = ball++ % 3 == 0 ? BAND : BARREL;
        h.context.draw_ball(h.lit(colour), BallFinish::Solid, at.x, at.y, at.z, radius);
    });
    h.glow(colour::rgb(255, 166, 52), h.from(muzzle, 0.14F, 0.04F), 0.13F);
    h.context.draw_ball(h.lit(BAND), BallFinish::Solid, muzzle.x, muzzle.y, muzzle.z, FAR * h.scale);
}

} // namespace

void roguelike::draw_ability_fx(RenderContext& context, HeroAbility ability, bool twin, const FigureJoints& joints,
                                float facing, float scale, float time, float brightness) {
    const Holder holder = {context, joints, {std::cos(facing), std::sin(facing), 0}, scale, time, brightness};
    switch (ability) {
    case HeroAbility::Roll: return draw_bow(holder);
    case HeroAbility::Charge:
        draw_blade(holder, joint::LEFT_ELBOW, joint::LEFT_HAND);
        if (twin) draw_blade(holder, joint::RIGHT_ELBOW, joint::RIGHT_HAND);
        return;
    case HeroAbility::Blink: return draw_staff(holder);
    case HeroAbility::KegHop: return draw_mortar(holder);
    }
}

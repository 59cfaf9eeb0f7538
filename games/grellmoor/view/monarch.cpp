#include "engine/base/number.h"
#include "games/grellmoor/view/view.h"

#include <algorithm>

namespace grellmoor::render {

namespace {

using math::PI;

constexpr uint32_t COAT = 0x76543A; // of the mount
constexpr uint32_t COAT_SHADE = 0x4C3424;
constexpr uint32_t HAIR = 0x1A1412;
constexpr uint32_t HAIR_SHADE = 0x2A1C16; // and the hooves
constexpr uint32_t SLEEVE = 0x4A86A2;

// The mount as it moves in its gait. It turns about its hind legs.
struct Seat {
    float facing = 1;
    float tilt = 0; // radians, positive with the nose down
    Vec2 pivot;     // at the belly's height

    float angle() const { return tilt * facing; } // clockwise
    // Pixels ahead of the mount's middle and below its belly.
    Vec2 at(float ahead, float below) const;
};

constexpr float HIND = -7; // the hind legs

Vec2 Seat::at(float ahead, float below) const {
    const Vec2 arm{(ahead - HIND) * facing, below};
    const float sine = std::sin(angle());
    const float cosine = std::cos(angle());
    return pivot + Vec2{arm.x * cosine - arm.y * sine, arm.x * sine + arm.y * cosine};
}

Seat seat_of(const Monarch& monarch, float time) {
    constexpr float BELLY = 187;
    const float turn = math::TURN * monarch.stride_phase;
    float bob = 0; // upward
    float tilt = 0;
    switch (monarch.gait) {
    case MountGait::Walk: bob = std::fabs(std::sin(2 * turn)); break;
    case MountGait::Gallop:
        bob = std::fmax(2.2F * std::sin(turn), -1.0F);
        tilt = 0.07F * std::cos(turn);
        break;
    case MountGait::Stand:
    case MountGait::Eat: bob = 0.6F * std::sin(1.8F * time); break;
    case MountGait::Rear: tilt = -0.5F * std::sin(PI * num::clamp(monarch.rear_time / 0.8F, 0.0F, 1.0F)); break;
    }
    const float facing = monarch.facing < 0 ? -1.0F : 1.0F;
    return {facing, tilt, {std::round(monarch.x) + HIND * facing, BELLY - bob}};
}

// --- The mount ---

struct MountLeg {
    float ahead;
    bool fore;
    bool shaded;       // the pair behind the body
    float walk_beat;   // when it treads, as a part of the stride
    float gallop_beat;
};
constexpr std::array<MountLeg, 4> LEGS = {{
    {HIND, false, false, 0, 0},
    {7, true, false, 0.25F, 0.5F},
    {HIND + 1.5F, false, true, 0.5F, 0.12F},
    {8.5F, true, true, 0.75F, 0.62F},
}};

// Where the hoof wants to be. It treads at its beat, stays down while it moves back, and is lifted ahead.
Vec2 hoof_target(const Monarch& monarch, const Seat& seat, const MountLeg& leg, Vec2 hip) {
    const Vec2 ground{seat.pivot.x + (leg.ahead - HIND) * seat.facing, GROUND_Y - 0.5F};
    const bool gallops = monarch.gait == MountGait::Gallop;
    if (gallops || monarch.gait == MountGait::Walk) {
        const float turn = math::TURN * (monarch.stride_phase - (gallops ? leg.gallop_beat : leg.walk_beat));
        const float reach = gallops ? 6.5F : 3.5F;
        const float raise = gallops ? 4.5F : 2.0F;
        return ground + Vec2{reach * std::cos(turn) * seat.facing, raise * std::fmin(std::sin(turn), 0.0F)};
    }
    if (monarch.gait == MountGait::Rear && leg.fore) {
        const float lifted = std::fmin(-5 * seat.tilt, 1.0F);
        return mix(ground, hip + Vec2{(leg.shaded ? 5.0F : 3.0F) * seat.facing, 5}, lifted);
    }
    return ground;
}

void draw_mount_leg(Scene& scene, const Seat& seat, const MountLeg& leg) {
    const uint32_t colour = leg.shaded ? COAT_SHADE : COAT;
    const uint8_t layer = leg.shaded ? 121 : 116;
    const Vec2 hip = seat.at(leg.ahead, -1.5F);
    const Vec2 target = hoof_target(scene.kingdom.monarch, seat, leg, hip);
    const Limb limb = solve_limb(hip, target, 5.2F, 10.39F, leg.fore ? seat.facing : -seat.facing);
    scene.core.draw_rod(colour, 2, layer, hip.x, hip.y, limb.joint.x, limb.joint.y);
    scene.core.draw_rod(colour, 2, layer, limb.joint.x, limb.joint.y, limb.end.x, limb.end.y);
    const int32_t x = num::round_to_i32(limb.end.x);
    const int32_t y = num::round_to_i32(limb.end.y);
    for (int32_t i = -1; i <= 1; ++i) scene.core.plot(x + i, y, {.albedo = HAIR_SHADE, .layer = layer});
}

struct Neck {
    std::array<Vec2, 3> bones; // ahead, below
    Vec2 head;
};
constexpr Neck NECK = {{{{6, -5}, {9, -9}, {11, -12}}}, {14, -10}};
constexpr Neck EATING_NECK = {{{{7, -4}, {11, -1}, {13, 3}}}, {16, 9}};

void draw_neck(Scene& scene, const Seat& seat, bool eats) {
    const Neck& neck = eats ? EATING_NECK : NECK;
    std::array<Vec2, 3> bones;
    for (size_t i = 0; i < bones.size(); ++i) bones[i] = seat.at(neck.bones[i].x, neck.bones[i].y);
    scene.core.stroke_polyline(bones, COAT, 6, 6, COAT, 117);

    // The mane lies along the neck's upper side.
    const Vec2 way = bones[2] - bones[0];
    const Vec2 aside = Vec2{way.y, -way.x} * (2.5F * seat.facing / length(way));
    std::array<Vec2, 5> mane;
    for (size_t i = 0; i < mane.size(); ++i) {
        const size_t bone = std::min(i / 2, size_t{1});
        const float part = i == 4 ? 1 : 0.5F * static_cast<float>(i % 2);
        mane[i] = mix(bones[bone], bones[bone + 1], part) + aside;
    }
    scene.core.stroke_polyline(mane, HAIR, 2, 2, HAIR_SHADE, 116);

    const Vec2 head = seat.at(neck.head.x, neck.head.y);
    draw_turned(scene, scene.art[eats ? Sprite::MountHeadEating : Sprite::MountHead], head.x, head.y, seat.angle(),
                {.flip = seat.facing < 0, .layer = 115});
}

void draw_mount(Scene& scene, const Seat& seat) {
    const Monarch& monarch = scene.kingdom.monarch;
    for (const MountLeg& leg : LEGS) draw_mount_leg(scene, seat, leg);
    scene.core.stroke_polyline(monarch.tail, HAIR, 2.5F, 2.5F, HAIR_SHADE, 119);
    const Vec2 body = seat.at(0, 0);
    draw_turned(scene, scene.art[Sprite::MountBody], body.x, body.y, seat.angle(),
                {.flip = seat.facing < 0, .layer = 118});
    draw_neck(scene, seat, monarch.gait == MountGait::Eat);
}

// --- The rider ---

void draw_torch(Scene& scene, Vec2 hand, float facing) {
    const Vec2 flame = hand + Vec2{2 * facing, -8};
    draw_stroke(scene, 0x5C3A1E, 112, hand, flame);
    draw_embers(scene, flame.x, flame.y, 0.45F, 111);
    add_light(scene, Lamp::RulerTorch, flame.x, flame.y);
}

void draw_rider(Scene& scene, const Seat& seat) {
    const Kingdom& kingdom = scene.kingdom;
    const bool flip = seat.facing < 0;
    const Vec2 saddle = seat.at(0, -8);
    const Vec2 head = saddle + Vec2{0.5F * seat.facing, -6.5F};
    draw_sprite(scene, scene.art[Sprite::MonarchBody], saddle.x, saddle.y, {.flip = flip, .layer = 114});
    draw_sprite(scene, scene.art[Sprite::MonarchHead], head.x, head.y, {.flip = flip, .layer = 113});
    scene.core.stroke_polyline(kingdom.monarch.cloak, 0xA0322C, 3, 3, 0x6C1E22, 113);
    if (kingdom.monarch.crown) {
        const float glint = std::sin(0.7F * kingdom.time) > 0.97F ? 0.6F : 0;
        draw_sprite(scene, scene.art[Sprite::Crown], head.x, head.y - 4,
                    {.flash = glint, .flip = flip, .layer = 112, .material = METAL});
    }

    const Vec2 shoulder = saddle + Vec2{0, -5};
    const Vec2 elbow = shoulder + Vec2{2 * seat.facing, 2.5F};
    const Vec2 hand = shoulder + Vec2{5 * seat.facing, 2};
    scene.core.draw_rod(SLEEVE, 1, 112, shoulder.x, shoulder.y, elbow.x, elbow.y);
    scene.core.draw_rod(SLEEVE, 1, 112, elbow.x, elbow.y, hand.x, hand.y);
    const bool eats = kingdom.monarch.gait == MountGait::Eat;
    draw_stroke(scene, 0x3A2414, 114, hand, eats ? seat.at(12, 0) : seat.at(14, -12)); // the reins
    if (is_dusky(kingdom.clock)) draw_torch(scene, hand, seat.facing);
}

// Around a mount that has just eaten and doesn't tire.
void draw_vigour(Scene& scene) {
    const Kingdom& kingdom = scene.kingdom;
    if (kingdom.monarch.fed_time <= 0) return;
    const auto moment = static_cast<uint32_t>(num::to_i32(kingdom.time * 3));
    for (uint32_t i = 0; i < 2; ++i) {
        const float aside = 24 * unit_hash(2 * moment + i) - 12;
        scene.core.plot(num::to_i32(kingdom.monarch.x + aside), 195,
                        {.albedo = 0xFFF0A0, .layer = 104, .emission = 200});
    }
}

} // namespace

void draw_monarch(Scene& scene) {
    const Seat seat = seat_of(scene.kingdom.monarch, scene.kingdom.time);
    draw_mount(scene, seat);
    draw_rider(scene, seat);
    draw_vigour(scene);
}

} // namespace grellmoor::render

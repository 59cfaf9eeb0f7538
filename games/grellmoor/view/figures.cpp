#include "engine/base/number.h"
#include "engine/base/table.h"
#include "games/grellmoor/sim/sim.h"
#include "games/grellmoor/view/view.h"

#include <algorithm>

namespace grellmoor::render {

namespace {

using math::PI;

// What is farther than this from the middle of the view is not drawn.
constexpr float FIGURE_RANGE = 220;
constexpr float ITEM_RANGE = 200;

constexpr uint32_t SKIN = 0xB27E5C;
constexpr uint32_t FOOT = 0x1E130C;
constexpr uint32_t WOOD = 0x7E5430;
constexpr uint32_t STEEL = 0x9AA4B0;
constexpr uint32_t BOWSTRING = 0x948670;

constexpr auto LIMB_COLOURS = table_by_kind<SubjectRole::Farmer, uint32_t>({
    {SubjectRole::Vagrant, 0x2A2420}, {SubjectRole::Villager, 0x43301F}, {SubjectRole::Archer, 0x253F22},
    {SubjectRole::Builder, 0x43301F}, {SubjectRole::Farmer, 0x4A4038},
});

// Seeds are so large that a 32-bit sum would lose the time.
float seeded_wave(float angle, uint32_t seed) {
    return num::to_f32(std::sin(double{angle} + double{static_cast<float>(seed)}));
}

void plot_rounded(Scene& scene, Vec2 at, const GPixel& pixel) {
    scene.core.plot(num::round_to_i32(at.x), num::round_to_i32(at.y), pixel);
}

// --- Poses ---

struct Foot {
    float ahead = 0;
    float raise = 0;
};

// Radians: 0 hangs down, a quarter turn points ahead.
struct Arm {
    float angle = 0;
    float bend = 0; // of the elbow
};

struct Pose {
    Foot back_foot;
    Foot front_foot;
    float lean = 0; // ahead
    Arm front_arm;
    Arm back_arm;
    float drop = 0; // of the hip
};

float fast_then_slow(float t) { return 1 - (1 - t) * (1 - t); }

Pose idle_pose(const Subject& subject, float time) {
    const bool leans = seeded_wave(1.6F * time, subject.id) > 0.4F;
    const bool scratches_head = std::fmod(time + 7 * unit_hash(subject.id), 6.0F) < 0.6F;
    const Arm arm = scratches_head ? Arm{1.6F, 2.2F} : Arm{leans ? 0.15F : 0.1F, 0.2F};
    return {{-1, 0}, {1.2F, 0}, leans ? -0.4F : 0, arm, {-0.1F, 0.25F}, 0};
}

struct Gait {
    float stride;
    float raise;
    float lean;
    float swing; // of the arms
    float elbow;
    float bob;
};

Pose moving_pose(const Subject& subject, const Gait& gait) {
    const float sine = std::sin(math::TURN * subject.gait_phase);
    const float cosine = std::cos(math::TURN * subject.gait_phase);
    return {.back_foot = {gait.stride * sine, gait.raise * std::fmax(cosine, 0.0F)},
            .front_foot = {-gait.stride * sine, gait.raise * std::fmax(-cosine, 0.0F)},
            .lean = gait.lean,
            .front_arm = {-gait.swing * sine, gait.elbow},
            .back_arm = {gait.swing * sine, gait.elbow},
            .drop = gait.bob * std::fabs(sine)};
}

Pose walking_pose(const Subject& subject, float) { return moving_pose(subject, {2.6F, 1.6F, 0.4F, 0.6F, 0.3F, 0.8F}); }
Pose running_pose(const Subject& subject, float) { return moving_pose(subject, {4, 3, 1.5F, 1.1F, 1.2F, 1.4F}); }

// The tool goes back over the head, strikes, and comes up a little.
float swing_angle(float part) {
    if (part < 0.55F) return 0.3F - 3.1F * fast_then_slow(part / 0.55F);
    if (part < 0.62F) return -2.8F + 4.1F * (part - 0.55F) / 0.07F;
    return 1.3F - 0.9F * fast_then_slow(std::fmin((part - 0.62F) / 0.38F, 1.0F));
}

Pose working_pose(const Subject& subject, float) {
    const float part = std::fmin(subject.state_time / 0.7F, 1.0F);
    const float angle = swing_angle(part);
    const float lean = part < 0.55F ? -1 : part < 0.7F ? 1.6F : 0.6F;
    const bool strikes = part >= 0.55F && part < 0.72F;
    return {{-2, 0}, {2, 0}, lean, {angle, 0.25F}, {0.8F * angle, 0.5F}, strikes ? 1.0F : 0.0F};
}

bool draws_bow(const Subject& subject) {
    return subject.state == SubjectState::Shoot && subject.state_time <= 0.38F;
}

Pose shooting_pose(const Subject& subject, float) {
    const bool draws = draws_bow(subject);
    const float elbow = draws ? 2.6F * fast_then_slow(subject.state_time / 0.38F) : 0.4F;
    return {{-2, 0}, {2.5F, 0}, draws ? 0.3F : -0.6F, {1.2F, 0}, {1.45F, elbow}, 0};
}

Pose joining_pose(const Subject& subject, float) {
    const float raise = 2 * std::sin(PI * std::fmin(subject.state_time / 0.6F, 1.0F));
    return {{-1, raise}, {1, raise}, 0, {2.9F, 0.2F}, {-2.7F, 0.2F}, 0};
}

Pose equipping_pose(const Subject& subject, float) {
    const float bow = std::sin(PI * subject.state_time / 0.45F);
    return {{-2, 0}, {2, 0}, 2 * bow, {0.9F * bow + 0.2F, 0.2F}, {0.6F * bow, 0.2F}, 3 * bow};
}

// Sits with the legs stretched out.
Pose resting_pose(const Subject&, float) { return {{9, 0}, {9, 1}, 0, {0.7F, 1.4F}, {0.5F, 1.5F}, 5}; }

Pose cowering_pose(const Subject&, float) { return {{0, 0}, {0, 0}, 0, {2.4F, 2}, {2.2F, 2.2F}, 2}; }

constexpr auto POSES = table_by_kind<SubjectState::Cower, Pose (*)(const Subject& subject, float time)>({
    {SubjectState::Stand, idle_pose}, {SubjectState::Stroll, walking_pose}, {SubjectState::Hurry, running_pose},
    {SubjectState::Work, working_pose}, {SubjectState::Shoot, shooting_pose}, {SubjectState::Join, joining_pose},
    {SubjectState::Equip, equipping_pose}, {SubjectState::Rest, resting_pose}, {SubjectState::Cower, cowering_pose},
});

// --- Limbs ---

void draw_leg(Scene& scene, Vec2 hip, Vec2 foot, float facing, uint32_t colour, uint8_t layer) {
    const Limb leg = solve_limb(hip, foot, 3.8F, 7.6F, facing);
    scene.core.draw_rod(colour, 1, layer, hip.x, hip.y, leg.joint.x, leg.joint.y);
    scene.core.draw_rod(colour, 1, layer, leg.joint.x, leg.joint.y, leg.end.x, leg.end.y);
    plot_rounded(scene, leg.end, {.albedo = FOOT, .layer = layer}); // over the rod's last pixel
}

struct Hand {
    Vec2 at;
    Vec2 along; // where the lower arm points
};

Hand draw_arm(Scene& scene, Vec2 shoulder, const Arm& arm, float facing, uint32_t colour, uint8_t layer) {
    constexpr int32_t SEGMENT = 3; // pixels
    Hand hand{shoulder, {}};
    for (const float angle : {arm.angle, arm.angle + arm.bend}) {
        hand.along = {std::sin(angle) * facing, std::cos(angle)};
        const GPixel pixel{.albedo = colour,
                           .layer = layer,
                           .normal_x = num::to<int8_t>(90 * hand.along.x),
                           .normal_y = num::to<int8_t>(90 * hand.along.y - 20)};
        for (int32_t step = 0; step <= SEGMENT; ++step) {
            const Vec2 at = hand.at + hand.along * static_cast<float>(step);
            scene.core.plot(num::to_i32(at.x), num::to_i32(at.y), pixel);
        }
        hand.at = hand.at + hand.along * static_cast<float>(SEGMENT);
    }
    return hand;
}

// --- Tools in hand ---

struct Grip {
    const Subject& subject;
    float facing;
    Hand front;
    Hand back;
    uint8_t layer; // the tool takes this one and the two before it
};

Vec2 quarter_turn(Vec2 direction) { return {-direction.y, direction.x}; }

void draw_bow(Scene& scene, const Grip& grip) {
    const bool shoots = grip.subject.state == SubjectState::Shoot;
    const Vec2 ahead = shoots ? grip.front.along : Vec2{grip.facing, 0};
    const Vec2 limb = quarter_turn(ahead) * 3;
    const Vec2 middle = grip.front.at + ahead;
    const std::array tips = {middle - ahead * 2 + limb, middle - ahead * 2 - limb};
    const bool drawn = draws_bow(grip.subject);
    const auto before = static_cast<uint8_t>(grip.layer - 1);
    for (const Vec2 tip : tips) {
        draw_stroke(scene, WOOD, grip.layer, tip, middle);
        draw_stroke(scene, BOWSTRING, before, tip, drawn ? grip.back.at : mix(tips[0], tips[1], 0.5F));
    }
    if (drawn) draw_stroke(scene, WOOD, static_cast<uint8_t>(grip.layer - 2), grip.back.at, middle + ahead);
}

void draw_hammer(Scene& scene, const Grip& grip) {
    const Vec2 along = grip.front.along;
    const Vec2 head = grip.front.at + along * 3;
    draw_stroke(scene, WOOD, grip.layer, grip.front.at - along, head);
    const Vec2 half = quarter_turn(along);
    draw_stroke(scene, STEEL, static_cast<uint8_t>(grip.layer - 2), head - half, head + half);
}

// Carried upright.
void draw_scythe(Scene& scene, const Grip& grip) {
    const bool mows = grip.subject.state == SubjectState::Work;
    const Vec2 along = mows ? grip.front.along : Vec2{-0.2F * grip.facing, -0.98F};
    const Vec2 top = grip.front.at + along * 5;
    const Vec2 blade = quarter_turn(along) * grip.facing;
    draw_stroke(scene, WOOD, grip.layer, grip.front.at - along * 2, top);
    draw_stroke(scene, STEEL, static_cast<uint8_t>(grip.layer - 2), top, top + blade * 3 - along);
}

// By ToolKind.
constexpr std::array HELD_TOOLS = {draw_bow, draw_hammer, draw_scythe};

// --- Subjects ---

// A new tool makes its owner glow for a moment.
void draw_part(Scene& scene, const CoreSprite& sprite, Vec2 at, const BlitOptions& options, float glow) {
    if (!(glow > 0)) return draw_sprite(scene, sprite, at.x, at.y, options);
    std::array<uint8_t, EMISSIONS.size()> emissions = EMISSIONS;
    for (uint8_t& emission : emissions) emission = std::max(emission, num::to_u8(200 * glow));
    scene.core.blit_sprite(sprite, ART_PALETTE, emissions, at.x, at.y, options);
}

void draw_subject(Scene& scene, const Subject& subject) {
    const auto role = static_cast<size_t>(subject.role);
    const uint32_t limbs = LIMB_COLOURS[role];
    const CoreSprite& body_sprite = scene.art[Sprite::VagrantBody + role];
    const float facing = subject.facing < 0 ? -1.0F : 1.0F;
    const Pose pose = POSES[static_cast<size_t>(subject.state)](subject, scene.kingdom.time);
    // Neighbours stand at different depths, so that none hides half of another.
    const auto layer = [&subject](uint32_t base) { return static_cast<uint8_t>(base - subject.id % 3); };

    const float base_y = GROUND_Y + subject.lift;
    const Vec2 hip{std::round(subject.x), base_y - 7 + pose.drop};
    const Vec2 body{hip.x + 0.5F * pose.lean * facing, hip.y + 1};
    const float body_top = body.y - static_cast<float>(body_sprite.height);
    const Vec2 head{body.x + (0.6F * pose.lean + 0.5F) * facing, body_top + 0.5F};
    const Vec2 shoulder{body.x, body_top + 1.5F};
    const auto foot = [&](const Foot& place) {
        return Vec2{hip.x + place.ahead * facing, base_y - place.raise - 0.5F};
    };

    draw_leg(scene, hip, foot(pose.back_foot), facing, limbs, layer(127));
    draw_leg(scene, hip, foot(pose.front_foot), facing, limbs, layer(126));
    const bool flip = subject.facing < 0;
    draw_part(scene, body_sprite, body, {.flash = subject.flash, .flip = flip, .layer = layer(126)}, subject.glow);
    draw_part(scene, scene.art[Sprite::VagrantHead + role], head, {.flip = flip, .layer = layer(125)}, subject.glow);
    const Hand back = draw_arm(scene, shoulder, pose.back_arm, facing, limbs, layer(128));
    const Hand front = draw_arm(scene, shoulder, pose.front_arm, facing, SKIN, layer(124));
    if (subject.role >= SubjectRole::Archer) HELD_TOOLS[role - 2](scene, {subject, facing, front, back, layer(124)});
}

// --- The Murk ---

const CoreSprite& coin_frame(const Scene& scene, float turn) {
    return scene.art[Sprite::Coin1 + static_cast<size_t>(num::to_i32(num::floor(turn)) & 3)];
}

// A leg to either side, which strides against the other.
void draw_murk_legs(Scene& scene, float x, float apart, float top, float swing) {
    constexpr uint32_t COLOUR = 0x1C1224;
    draw_stroke(scene, COLOUR, 125, {x - apart, top}, {x - apart + swing, GROUND_Y});
    draw_stroke(scene, COLOUR, 125, {x + apart, top}, {x + apart - swing, GROUND_Y});
}

void draw_loot(Scene& scene, const Loot& loot, float x, float y) {
    const BlitOptions options{.layer = 123};
    switch (loot.kind) {
    case Loot::Nothing: return;
    case Loot::Coin: return draw_sprite(scene, coin_frame(scene, scene.kingdom.time * 8), x, y, options);
    case Loot::Tool:
        return draw_sprite(scene, scene.art[Sprite::Bow + static_cast<size_t>(loot.tool)], x, y, options);
    case Loot::Crown: return draw_sprite(scene, scene.art[Sprite::Crown], x, y, options);
    }
}

void draw_one_murk(Scene& scene, const Murk& murk) {
    const bool flees = murk.state == MurkState::Flee;
    BlitOptions options{.flash = murk.flash,
                        .brightness = 1 - 0.3F * std::fmax(murk.burn_time, 0.0F),
                        .flip = (murk.side > 0) != flees,
                        .layer = 124};
    float top = 0;
    if (murk.large) {
        const float wave = std::sin(4 * murk.age);
        const CoreSprite& sprite = scene.art[Sprite::LargeMurk1 + (wave > 0 ? 1 : 0)];
        options.scale_y = 1 - 0.06F * std::fabs(wave);
        draw_sprite(scene, sprite, murk.x, GROUND_Y, options);
        draw_murk_legs(scene, murk.x, 6, GROUND_Y - 4, 2 * wave);
        top = GROUND_Y - static_cast<float>(sprite.height);
    } else {
        const float wave = seeded_wave(7 * murk.age, murk.seed);
        const CoreSprite& sprite = scene.art[Sprite::SmallMurk1 + (wave > 0.3F ? 1 : wave < -0.6F ? 2 : 0)];
        const float hop = 3 * std::fmax(wave, 0.0F);
        options.scale_x = 1 - 0.08F * wave;
        options.scale_y = 1 + 0.12F * wave;
        draw_sprite(scene, sprite, murk.x, GROUND_Y - hop, options);
        draw_murk_legs(scene, murk.x, 3, GROUND_Y - 2 - hop, wave);
        top = GROUND_Y - hop - static_cast<float>(sprite.height) * options.scale_y;
    }
    if (is_dusky(scene.kingdom.clock)) {
        add_light(scene, murk.large ? Lamp::LargeMurk : Lamp::SmallMurk, murk.x, 190);
    }
    draw_loot(scene, murk.loot, murk.x, top - 1);
}

// --- What lies or flies about ---

// Coins have their place in the middle, sprites at the lower edge.
void draw_coin(Scene& scene, const CoreSprite& sprite, Vec2 at, float flash = 0) {
    draw_sprite(scene, sprite, at.x, at.y + 2, {.flash = flash, .layer = 110, .material = METAL});
}

void draw_loose_coin(Scene& scene, const LooseCoin& coin) {
    const bool lies = coin.bounces >= LooseCoin::RESTING;
    draw_coin(scene, lies ? scene.art[Sprite::Coin1] : coin_frame(scene, coin.spin), {coin.x, coin.y});
    const bool glints = lies && std::fmod(coin.age + 0.37F * coin.x, 2.4F) < 0.15F;
    if (!glints) return;
    plot_rounded(scene, {coin.x - 1, coin.y - 1}, {.albedo = 0xFFF2B8, .layer = 109, .emission = 200});
}

// It turns while it falls and ends up flat on the ground.
void draw_dropped_tool(Scene& scene, const ToolDrop& drop) {
    const float angle = PI / 2 + 0.2F * (ToolDrop::FLOOR - drop.y);
    draw_turned(scene, scene.art[Sprite::Bow + static_cast<size_t>(drop.tool)], drop.x, drop.y, angle, {.layer = 112});
}

void draw_arrow(Scene& scene, const Arrow& arrow) {
    const Vec2 tip{arrow.x, arrow.y};
    const Vec2 way{arrow.vx, arrow.vy};
    draw_stroke(scene, 0xA67A48, 106, tip - way * (4.2F / std::fmax(length(way), 0.001F)), tip);
    scene.core.plot(num::to_i32(tip.x), num::to_i32(tip.y), {.albedo = 0xF2EEE4, .layer = 105});
}

void draw_ring(Scene& scene, const CoinRing& ring) {
    if (ring.target) {
        for (uint32_t slot = 0; slot < ring.target->price; ++slot) {
            const Vec2 at = sim::slot_position(*ring.target, slot);
            const bool lit = ring.show_time > 0.05F * static_cast<float>(slot + 1);
            draw_part(scene, scene.art[Sprite::RingSlot], at + Vec2{0, 2},
                      {.brightness = lit ? 1.2F : 0.5F, .layer = 111}, 0.1F); // more would blot the hills behind
        }
        for (const RingCoin& coin : ring.ring_coins) {
            const float flash = coin.landed ? std::fmax(0.6F - 3 * coin.landed_time, 0.0F) : 0;
            const float turn = coin.landed ? 0 : 14 * coin.flight_time;
            draw_coin(scene, coin_frame(scene, turn), sim::coin_position(*ring.target, coin), flash);
        }
    }
    for (const FlyingCoin& coin : ring.flying) {
        const float progress = num::clamp(coin.age / FlyingCoin::FLIGHT, 0.0F, 1.0F);
        const Vec2 at = mix(Vec2{coin.from_x, coin.from_y}, Vec2{ring.fly_x, ring.fly_y}, progress * progress);
        draw_coin(scene, coin_frame(scene, 20 * coin.age), at);
    }
}

// --- Particles ---

// Every other pixel of a disc that grows as the particle fades.
void draw_cloud(Scene& scene, int32_t x, int32_t y, float left, const GPixel& pixel) {
    const float radius = 1 + 2 * (1 - left);
    const int32_t reach = num::to_i32(radius);
    for (int32_t dy = -reach; dy <= reach; ++dy) {
        for (int32_t dx = -reach; dx <= reach; ++dx) {
            if (static_cast<float>(dx * dx + dy * dy) > radius * radius || ((x + dx + y + dy) & 1) != 0) continue;
            scene.core.plot(x + dx, y + dy, pixel);
        }
    }
}

void draw_particle(Scene& scene, const Particle& particle) {
    const float left = std::fmin(particle.life / particle.max_life, 1.0F);
    const int32_t x = num::to_i32(particle.x);
    const int32_t y = num::to_i32(particle.y);
    GPixel pixel{.albedo = ART_PALETTE[particle.colour - 1U], .layer = 104, .normal_y = -40};
    switch (particle.kind) {
    case ParticleKind::Spark:
    case ParticleKind::Ember:
    case ParticleKind::Sparkle:
        pixel.normal_y = 0;
        pixel.emission = num::to_u8(200 * left + 40);
        scene.core.plot(x, y, pixel);
        return;
    case ParticleKind::Leaf:
        pixel.normal_x = 1;
        pixel.normal_y = -60;
        pixel.material = pixel_core::LEAFY;
        scene.core.plot(x, y, pixel);
        if (num::to_i32(particle.life * 8) % 2 == 0) scene.core.plot(x + 1, y, pixel);
        return;
    case ParticleKind::Dust:
    case ParticleKind::Ash:
    case ParticleKind::Puff:
        if (left > 0.15F) draw_cloud(scene, x, y, left, pixel);
        return;
    case ParticleKind::Chip:
    case ParticleKind::Spatter: scene.core.plot(x, y, pixel); return;
    }
}

} // namespace

void draw_subjects(Scene& scene) {
    for (const Subject& subject : scene.kingdom.subjects) {
        if (subject.present && scene.from_centre(subject.x) < FIGURE_RANGE) draw_subject(scene, subject);
    }
}

void draw_murk(Scene& scene) {
    for (const Murk& murk : scene.kingdom.murk) {
        if (murk.present && scene.from_centre(murk.x) < FIGURE_RANGE) draw_one_murk(scene, murk);
    }
}

void draw_items(Scene& scene) {
    const Kingdom& kingdom = scene.kingdom;
    const auto near = [&scene](float x) { return scene.from_centre(x) <= ITEM_RANGE; };
    for (const LooseCoin& coin : kingdom.loose_coins) {
        if (near(coin.x)) draw_loose_coin(scene, coin);
    }
    for (const ToolDrop& drop : kingdom.tool_drops) draw_dropped_tool(scene, drop);
    for (const Arrow& arrow : kingdom.arrows) draw_arrow(scene, arrow);
    draw_ring(scene, kingdom.ring);
    for (const Particle& particle : kingdom.particles) {
        if (near(particle.x)) draw_particle(scene, particle);
    }
}

Limb solve_limb(Vec2 from, Vec2 to, float segment, float reach, float bend) {
    const Vec2 way = to - from;
    const float distance = length(way);
    const Vec2 direction = distance > 0 ? way * (1 / distance) : Vec2{0, 1};
    const float span = num::clamp(distance, 0.1F, reach);
    const float aside = std::sqrt(std::fmax(segment * segment - span * span / 4, 0.0F)) * bend;
    return {from + direction * (span / 2) + Vec2{direction.y, -direction.x} * aside, from + direction * span};
}

} // namespace grellmoor::render

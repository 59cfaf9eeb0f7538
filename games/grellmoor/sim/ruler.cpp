#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/figure/phase.h"
#include "engine/game/buttons.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

namespace grellmoor::sim {

namespace {

constexpr float WALK_SPEED = 32;
constexpr float GALLOP_SPEED = 57.6F;
constexpr float DOUBLE_TAP_TIME = 0.3F;
constexpr float DUST_Y = GROUND_Y - 1;

// What the player wants of the mount in this step.
struct Reins {
    float direction = 0; // -1, 0 or 1
    bool gallop = false;
    bool spurred = false; // anew
    bool slow_down = false;
};

bool double_tap(Kingdom& kingdom, const Buttons& buttons) {
    const int32_t tap = buttons.pressed(&HeldButtons::right) ? 1 : buttons.pressed(&HeldButtons::left) ? -1 : 0;
    if (tap == 0) return false;
    Monarch& monarch = kingdom.monarch;
    // A new reign sets the time back: a tap of the last one then lies ahead, and doesn't count.
    const float since = kingdom.time - monarch.last_tap_time;
    const bool again = tap == monarch.last_tap_dir && since >= 0 && since < DOUBLE_TAP_TIME;
    monarch.last_tap_dir = tap;
    monarch.last_tap_time = kingdom.time;
    return again;
}

Reins read_reins(Kingdom& kingdom, const Buttons& buttons) {
    const bool tapped_twice = double_tap(kingdom, buttons);
    return {
        .direction = static_cast<float>(buttons.held.right - buttons.held.left),
        .gallop = tapped_twice || buttons.held.b,
        .spurred = tapped_twice || buttons.pressed(&HeldButtons::b),
        .slow_down = buttons.released(&HeldButtons::b),
    };
}

void kick_dust(Kingdom& kingdom, uint32_t count, float ahead, float speed, float lift) {
    const Monarch& monarch = kingdom.monarch;
    const Vec2 hoof = {monarch.x + ahead * monarch.facing, DUST_Y};
    burst(kingdom, count, ParticleKind::Dust, EARTH, hoof, speed, lift);
}

// --- Gaits ---

bool can_graze(const Kingdom& kingdom) {
    const float x = kingdom.monarch.x;
    return !tree_within(kingdom, x, 10) && std::fabs(x - KEEP_X) > 40;
}

void snort(Synth& synth) {
    synth.push_noise_burst(NoiseFilter::BandPass, 900, 0.7F, 0.09F, 0.3F);
    synth.push_noise_burst(NoiseFilter::LowPass, 500, 0.7F, 0.06F, 0.2F, 0.12F);
}

bool is_paying(const Kingdom& kingdom) { return kingdom.ring.phase > PayPhase::Pressed; }

void rest(Monarch& monarch, float rate, float dt) { monarch.stamina = std::min(monarch.stamina + rate * dt, 1.0F); }

void halt(Monarch& monarch) {
    monarch.gait = MountGait::Stand;
    monarch.idle_time = 0;
}

// A tired mount rears at a new spur, and otherwise walks on.
void spur(Kingdom& kingdom, const Reins& reins, Synth& synth) {
    Monarch& monarch = kingdom.monarch;
    if (monarch.tired_time > 0) {
        if (!reins.spurred) return;
        monarch.gait = MountGait::Rear;
        monarch.rear_time = 0;
        synth.push_tone(ToneWave::Saw, 620, 900, 0.18F, 0.05F);
        synth.push_tone_at(ToneWave::Saw, 900, 520, 0.35F, 0.05F, 0.16F);
    } else {
        monarch.gait = MountGait::Gallop;
        kick_dust(kingdom, 5, -6, 26, 8);
    }
}

void walk(Kingdom& kingdom, const Reins& reins, Synth& synth, float dt) {
    Monarch& monarch = kingdom.monarch;
    if (monarch.fed_time <= 0) rest(monarch, 0.05F, dt);
    if (reins.direction == 0) {
        halt(monarch);
    } else if (reins.gallop && !is_paying(kingdom)) {
        spur(kingdom, reins, synth);
    }
}

void gallop(Kingdom& kingdom, const Reins& reins, Synth& synth, float dt) {
    Monarch& monarch = kingdom.monarch;
    if (monarch.fed_time <= 0) monarch.stamina -= 0.08F * dt;
    if (reins.direction == 0) {
        halt(monarch);
        kick_dust(kingdom, 6, 6, 30, 4);
    } else if (reins.direction != monarch.facing) {
        monarch.gait = MountGait::Walk;
        monarch.idle_time = 0;
    } else if (reins.slow_down) {
        monarch.gait = MountGait::Walk;
    } else if (monarch.stamina <= 0) {
        if (random_unit(kingdom) < 0.7F) {
            monarch.stamina = 0.3F;
        } else {
            monarch.tired_time = 18;
            monarch.gait = MountGait::Walk;
            snort(synth);
        }
    }
}

void stand(Kingdom& kingdom, const Reins& reins, Synth& synth, float dt) {
    Monarch& monarch = kingdom.monarch;
    rest(monarch, 0.2F, dt);
    monarch.idle_time += dt;
    if (reins.direction != 0) {
        monarch.gait = MountGait::Walk;
        if (reins.gallop && !is_paying(kingdom)) spur(kingdom, reins, synth);
    } else if (monarch.idle_time > 1.7F && !is_dark(kingdom.clock) && monarch.fed_time < 36 && !is_paying(kingdom) &&
               can_graze(kingdom)) {
        monarch.gait = MountGait::Eat;
        monarch.graze_time = 0;
    }
}

void eat(Kingdom& kingdom, const Reins& reins, Synth& synth, float dt) {
    Monarch& monarch = kingdom.monarch;
    rest(monarch, 0.2F, dt);
    if (reins.direction != 0) {
        monarch.gait = MountGait::Walk;
        return;
    }
    monarch.munch_time += dt;
    monarch.graze_time += dt;
    if (monarch.munch_time > 0.4F) {
        monarch.munch_time = 0;
        synth.push_noise_burst(NoiseFilter::BandPass, 1800, 1.4F, 0.025F, 0.05F);
    }
    if (monarch.graze_time <= 3.2F) return;
    monarch.stamina = 1;
    monarch.tired_time = 0;
    monarch.fed_time = 48;
    monarch.idle_time = -6;
    monarch.gait = MountGait::Stand;
    snort(synth);
    const Vec2 mouth = {monarch.x + 14 * monarch.facing, 190};
    burst(kingdom, 10, ParticleKind::Sparkle, GOLD, mouth, 22, 12);
}

void rear(Kingdom& kingdom, const Reins&, Synth&, float dt) {
    Monarch& monarch = kingdom.monarch;
    monarch.rear_time += dt;
    if (monarch.rear_time > 0.8F) halt(monarch);
}

using Gait = void (*)(Kingdom& kingdom, const Reins& reins, Synth& synth, float dt);
constexpr auto GAITS = table_by_kind<MountGait::Rear, Gait>({
    {MountGait::Walk, walk},
    {MountGait::Gallop, gallop},
    {MountGait::Stand, stand},
    {MountGait::Eat, eat},
    {MountGait::Rear, rear},
});

// --- Movement ---

// Hoof beats, by the phase of the stride.
constexpr std::array<float, 4> WALK_BEATS = {0, 0.25F, 0.5F, 0.75F};
constexpr std::array<float, 4> GALLOP_BEATS = {0, 0.12F, 0.5F, 0.62F};

void move(Monarch& monarch, float direction, bool among_trees, float dt) {
    const bool galloping = monarch.gait == MountGait::Gallop;
    const bool rearing = monarch.gait == MountGait::Rear;
    if (direction != 0 && !rearing) monarch.facing = direction;

    float speed = 0;
    if (monarch.gait == MountGait::Walk) speed = WALK_SPEED * direction;
    if (galloping) speed = GALLOP_SPEED * monarch.facing;
    monarch.vx += (speed - monarch.vx) * eased(galloping ? 3.5F : 6.0F, dt);
    if (rearing) monarch.vx *= 1 - eased(6, dt);

    const float pace = among_trees ? 0.8F * monarch.vx : monarch.vx;
    monarch.x = num::clamp(monarch.x + dt * pace, 250.0F, 2950.0F);
}

void beat_hoof(Kingdom& kingdom, bool among_trees, Synth& synth) {
    const bool galloping = kingdom.monarch.gait == MountGait::Gallop;
    const float volume = galloping ? (among_trees ? 0.048F : 0.08F) : (among_trees ? 0.027F : 0.045F);
    synth.push_tone(ToneWave::Sine, galloping ? 180 : 150, 60, 0.035F, volume);
    synth.push_noise_burst(NoiseFilter::BandPass, 1100, 1.5F, 0.7F * volume, 0.03F);
    if (galloping) kick_dust(kingdom, 2, -4, 18, 6);
}

void stride(Kingdom& kingdom, bool among_trees, Synth& synth, float dt) {
    Monarch& monarch = kingdom.monarch;
    const bool galloping = monarch.gait == MountGait::Gallop;
    const float speed = std::fabs(monarch.vx);
    const float before = monarch.stride_phase;
    const float after = figure::phase_of(before + dt * speed / (galloping ? 40.0F : 24.0F));
    monarch.stride_phase = after;
    if (speed <= 4) return;
    for (const float beat : galloping ? GALLOP_BEATS : WALK_BEATS) {
        const bool passed = before <= after ? before < beat && beat <= after : before < beat || beat <= after;
        if (passed) beat_hoof(kingdom, among_trees, synth);
    }
}

void pant(Kingdom& kingdom, Synth& synth, float dt) {
    Monarch& monarch = kingdom.monarch;
    const bool exhausted = monarch.stamina < 0.34F && monarch.gait == MountGait::Gallop;
    if (!exhausted && monarch.tired_time <= 0) return;
    monarch.snort_time += dt;
    if (monarch.snort_time <= 1.5F) return;
    monarch.snort_time = 0;
    burst(kingdom, 4, ParticleKind::Puff, BREATH, {monarch.x + 18 * monarch.facing, 174}, 10, 6);
    snort(synth);
}

// --- Cloak and tail ---

// How a chain hangs from the ruler who stands, and how it flies at a gallop: pixels back and down.
struct Drape {
    Vec2 root;    // y from the top of the screen
    Vec2 hanging; // from one point to the next
    Vec2 flying;
};
constexpr Drape CLOAK = {{1, 174}, {0.6F, 1.4F}, {1.8F, 0.6F}};
constexpr Drape TAIL = {{8, 181}, {0.7F, 1.9F}, {2.2F, 0.9F}};

void trail(std::span<Vec2> chain, const Drape& drape, const Monarch& monarch, float time, float dt) {
    const float haste = std::fabs(monarch.vx) / GALLOP_SPEED;
    const float amplitude = 0.6F + 1.6F * haste;
    const Vec2 link = mix(drape.hanging, drape.flying, std::min(haste, 1.0F));
    const float ease = eased(18, dt);
    for (size_t i = 0; i < chain.size(); ++i) {
        const auto k = static_cast<float>(i);
        const float sway = amplitude * std::sin(7 * time + 0.9F * k);
        const Vec2 offset = drape.root + link * k;
        const Vec2 target = {monarch.x - monarch.facing * (offset.x + sway), offset.y + sway};
        chain[i] = mix(chain[i], target, ease);
    }
}

} // namespace

void update_ruler(Kingdom& kingdom, const Buttons& buttons, Synth& synth, float dt) {
    Monarch& monarch = kingdom.monarch;
    const Reins reins = read_reins(kingdom, buttons);
    num::count_down(monarch.tired_time, dt);
    num::count_down(monarch.hurt_cooldown, dt);
    monarch.fed_time = std::fmax(monarch.fed_time - dt, -1.0F);

    GAITS[static_cast<size_t>(monarch.gait)](kingdom, reins, synth, dt);
    const bool among_trees = tree_within(kingdom, monarch.x, 12);
    move(monarch, reins.direction, among_trees, dt);
    stride(kingdom, among_trees, synth, dt);
    pant(kingdom, synth, dt);

    trail(monarch.cloak, CLOAK, monarch, kingdom.time, dt);
    trail(monarch.tail, TAIL, monarch, kingdom.time, dt);
}

} // namespace grellmoor::sim

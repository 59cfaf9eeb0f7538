#include "engine/base/number.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/nearest.h"
#include "games/grellmoor/sim/sim.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace grellmoor::sim {

namespace {

constexpr float GRAVITY = 260; // of arrows
constexpr float ARROW_FLOOR = 194;
constexpr float JUST_STUCK = 0.02F; // until then an arrow still hits

// --- Animals ---

// Fled out of the ruler's sight, and so far into the forest that hardly an archer gets there.
bool is_lost(const Kingdom& kingdom, const Animal& animal) {
    constexpr float HUNTING_GROUND = 400; // pixels on either side of the keep
    constexpr float SIGHT = 360;
    return animal.present && std::abs(animal.x - KEEP_X) > HUNTING_GROUND &&
           std::abs(animal.x - kingdom.monarch.x) > SIGHT;
}

void populate(Kingdom& kingdom, float dt) {
    kingdom.animal_clock += dt;
    if (is_dark(kingdom.clock) || kingdom.animal_clock <= 9) return;
    kingdom.animal_clock = 0;
    if (std::ranges::count_if(kingdom.animals, &Animal::present) > 6) {
        // Deer stand where they fled to. Without this they would fill the land for good, and nothing be left to hunt.
        const auto lost = std::ranges::find_if(kingdom.animals,
                                               [&](const Animal& animal) { return is_lost(kingdom, animal); });
        if (lost == kingdom.animals.end()) return;
        lost->present = false;
    }
    const bool deer = random_unit(kingdom) < 0.25F;
    spawn_animal(kingdom, deer);
}

// The x of whoever frightens the animal most.
std::optional<float> nearest_threat(const Kingdom& kingdom, const Animal& animal) {
    const float reach = animal.deer ? 70 : 34;
    const auto subject = nearest_within(kingdom.subjects, animal.x, reach, [](const Subject& other) {
        return other.present && other.role != SubjectRole::Vagrant;
    });
    const float ruler_x = kingdom.monarch.x;
    const float ruler_distance = std::abs(ruler_x - animal.x);
    if (!subject) return ruler_distance <= reach ? std::optional(ruler_x) : std::nullopt;
    const float subject_x = kingdom.subjects[*subject].x;
    return ruler_distance <= std::abs(subject_x - animal.x) ? ruler_x : subject_x;
}

// Each hop begins with the leap.
bool is_leaping(const Animal& rabbit) { return rabbit.hop_clock - std::floor(rabbit.hop_clock) < 0.35F; }

float flee(Animal& animal, float dt) {
    if (!animal.deer) animal.hop_clock += 3.2F * dt;
    return animal.deer || is_leaping(animal) ? 70 * animal.facing : 0;
}

float graze(Animal& animal, float dt) {
    const uint32_t place = num::to_u32(animal.x);
    if (animal.deer) {
        // The answer holds for half a second. Asked for it in every step, the deer would flicker.
        const uint32_t moment = num::to_u32(2 * animal.age);
        const bool asks = moment != num::to_u32(2 * (animal.age - dt));
        if (asks && unit_hash(place + moment) < 0.004F) animal.facing = -animal.facing;
        return 0;
    }
    animal.hop_clock += dt;
    const bool moves = (num::to_u32(animal.hop_clock) + place) % 3 == 0;
    return moves && is_leaping(animal) ? 24 * animal.facing : 0;
}

void update_animal(const Kingdom& kingdom, Animal& animal, float dt) {
    animal.age += dt;
    if (const std::optional<float> threat_x = nearest_threat(kingdom, animal)) {
        animal.flee_time = 1.2F;
        animal.facing = direction(*threat_x, animal.x);
    }
    animal.flee_time -= dt;
    animal.vx = animal.flee_time > 0 ? flee(animal, dt) : graze(animal, dt);
    animal.x += animal.vx * dt;
    if (animal.x < 300) animal.facing = 1;
    if (animal.x > 2900) animal.facing = -1;
}

// --- What an arrow hits ---

void rise_puff(Kingdom& kingdom, float x, uint8_t colour, float life) {
    kingdom.particles.push_back({x, 190, 0, -10, life, life, colour, ParticleKind::Puff});
}

void drop_loot(Kingdom& kingdom, const Murk& murk) {
    if (murk.loot.kind == Loot::Coin) drop_coin(kingdom, {murk.x, 182}, {0, -60});
    if (murk.loot.kind == Loot::Tool) {
        kingdom.tool_drops.push_back({.x = murk.x, .y = 182, .vy = -60, .tool = murk.loot.tool});
    }
}

void kill_murk(Kingdom& kingdom, Murk& murk, Synth& synth) {
    murk.present = false;
    ++kingdom.kills;
    synth.push_noise_burst(NoiseFilter::LowPass, 900, 0.9F, 0.12F, 0.22F);
    synth.push_tone(ToneWave::Triangle, 600, 120, 0.18F, 0.06F);
    rise_puff(kingdom, murk.x, SOUL, 0.5F);
    for (int i = 0; i < 10; ++i) {
        const auto count = static_cast<uint32_t>(kingdom.particles.size());
        const float angle = 6.28F * unit_hash(kingdom.rng_state + count);
        kingdom.particles.push_back({murk.x, 188, 40 * std::cos(angle), 30 * std::sin(angle) - 20, 0.6F, 0.6F, BLOOD,
                                     ParticleKind::Spatter});
    }
    drop_loot(kingdom, murk);
}

bool hit_murk(Kingdom& kingdom, const Arrow& arrow, Synth& synth) {
    const auto murk = std::ranges::find_if(kingdom.murk, [&arrow](const Murk& target) {
        const float distance = std::abs(arrow.x - target.x);
        return target.present && (target.large ? distance < 8 && arrow.y > 174 : distance < 5 && arrow.y > 184);
    });
    if (murk == kingdom.murk.end()) return false;
    murk->flash = 1;
    murk->hp -= 1;
    murk->knock_vx = arrow.vx < 0 ? -60.0F : 60.0F;
    synth.push_tone(ToneWave::Sine, 300, 90, 0.08F, 0.1F);
    synth.push_noise_burst(NoiseFilter::BandPass, 900, 0.9F, 0.09F, 0.07F);
    if (murk->hp <= 0) kill_murk(kingdom, *murk, synth);
    return true;
}

bool hit_animal(Kingdom& kingdom, const Arrow& arrow, Synth& synth) {
    const auto animal = std::ranges::find_if(kingdom.animals, [&arrow](const Animal& target) {
        const float distance = std::abs(arrow.x - target.x);
        return target.present && (target.deer ? distance < 8 && arrow.y > 181 : distance < 4 && arrow.y > 189);
    });
    if (animal == kingdom.animals.end()) return false;
    animal->present = false;
    drop_coin(kingdom, {animal->x, 188}, {-10, -90});
    if (animal->deer) drop_coin(kingdom, {animal->x, 188}, {10, -90});
    strike_cry(synth);
    rise_puff(kingdom, animal->x, BREATH, 0.4F);
    return true;
}

void fly(Arrow& arrow, float dt) {
    arrow.vy += GRAVITY * dt;
    arrow.x += arrow.vx * dt;
    arrow.y += arrow.vy * dt;
    if (arrow.y < ARROW_FLOOR) return;
    arrow.y = ARROW_FLOOR;
    arrow.stuck_time = 0.01F;
}

void update_arrow(Kingdom& kingdom, Arrow& arrow, Synth& synth, float dt) {
    if (arrow.stuck_time > 0) {
        arrow.stuck_time += dt;
        if (arrow.stuck_time > 3) arrow.active = false;
    } else {
        fly(arrow, dt);
    }
    if (arrow.stuck_time > JUST_STUCK) return;
    if (hit_murk(kingdom, arrow, synth) || hit_animal(kingdom, arrow, synth)) arrow.active = false;
}

} // namespace

void update_animals(Kingdom& kingdom, float dt) {
    populate(kingdom, dt);
    for (Animal& animal : kingdom.animals) {
        if (animal.present) update_animal(kingdom, animal, dt);
    }
    std::erase_if(kingdom.animals, [](const Animal& animal) { return !animal.present; });
}

void loose_arrow(Kingdom& kingdom, const Subject& archer, float target_x, Synth& synth) {
    const float x = archer.x + 5 * archer.facing;
    const float error = (random_unit(kingdom) - 0.5F) * 8;
    const float distance = target_x - x + error;
    const float time = num::clamp(std::abs(distance) / 150, 0.35F, 1.1F);
    // From the bow at 179 it comes down to 191, chest height of the Murk, just when it is there.
    const float vy = (12 - GRAVITY / 2 * time * time) / time;
    kingdom.arrows.push_back({.x = x, .y = 179, .vx = distance / time, .vy = vy});
    synth.sfx_arrow();
}

void strike_cry(Synth& synth) {
    synth.sfx_hit(false);
    synth.push_tone(ToneWave::Triangle, 700, 300, 0.12F, 0.05F);
}

void update_arrows(Kingdom& kingdom, Synth& synth, float dt) {
    for (Arrow& arrow : kingdom.arrows) {
        if (arrow.active) update_arrow(kingdom, arrow, synth, dt);
    }
    std::erase_if(kingdom.arrows, [](const Arrow& arrow) { return !arrow.active; });
}

} // namespace grellmoor::sim

/*
 * Drives the kingdom's particles and its ambient sound. New particles are appended to
 * kingdom.particles by burst or rise_ember and stay there until update_particles finds their life
 * spent or the list too long. Fires are rolled for with a chance scaled by dt, so their rate does
 * not depend on the step length, while crickets and birds wait for a timer. y grows downwards, so
 * a negative vy rises.
 */
#include "engine/base/table.h"
#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace grellmoor::sim {

namespace {

constexpr float LANDING_Y = GROUND_Y - 1;
// Applied once per update_particles, so the list may be longer between a burst and the next
// update.
constexpr size_t MAX_PARTICLES = 500;

// Seconds.
struct LifeSpan {
    float shortest = 0;
    float range = 0;
};
// burst picks a row by the kind's number; the life given is shortest plus up to range, so Dust
// lasts 0.6 to 1.2.
constexpr auto LIFE_SPANS = table_by_kind<ParticleKind::Puff, LifeSpan>({
    {ParticleKind::Dust, {0.6F, 0.6F}},
    {ParticleKind::Chip, {0.4F, 0.5F}},
    {ParticleKind::Leaf, {1.4F, 1.2F}},
    {ParticleKind::Spark, {0.4F, 0.5F}},
    {ParticleKind::Ember, {0.4F, 0.5F}},
    {ParticleKind::Spatter, {0.4F, 0.5F}},
    {ParticleKind::Ash, {0.6F, 0.6F}},
    {ParticleKind::Sparkle, {0.35F, 0.25F}},
    {ParticleKind::Puff, {0.6F, 0.6F}},
});

void accelerate(Particle& particle, float dt) {
    switch (particle.kind) {
    case ParticleKind::Dust: {
        // Pull and drag balance where 20 * dt equals 2.5 * dt * vy, so dust ends up sinking at
        // about 8 units a second. The factor stays positive only while dt is below 0.4.
        const float drag = 1 - 2.5F * dt;
        particle.vx *= drag;
        particle.vy = drag * (particle.vy + 20 * dt);
        break;
    }
    case ParticleKind::Leaf:
        // Set outright from the remaining life, not added to, so the sideways speed that burst
        // gave a leaf is lost and it sways between -14 and 14.
        particle.vx = 14 * std::sin(4 * particle.life);
        particle.vy = std::min(particle.vy + 30 * dt, 18.0F);
        break;
    case ParticleKind::Ember:
        particle.vx += dt * 10 * std::sin(9 * particle.life);
        particle.vy -= 10 * dt;
        break;
    case ParticleKind::Ash:
    case ParticleKind::Puff:
        particle.vx *= 1 - dt;
        particle.vy -= 6 * dt;
        break;
    case ParticleKind::Sparkle:
        particle.vy += 40 * dt;
        break;
    case ParticleKind::Chip:
    case ParticleKind::Spark:
    case ParticleKind::Spatter:
        particle.vy += 300 * dt;
        break;
    }
}

bool lands(ParticleKind kind) {
    return kind == ParticleKind::Chip || kind == ParticleKind::Leaf || kind == ParticleKind::Spatter;
}

void rise_ember(Kingdom& kingdom, Vec2 position, Vec2 velocity, float life) {
    kingdom.particles.push_back(
        {position.x, position.y, velocity.x, velocity.y, life, life, FIRE, ParticleKind::Ember});
}

void burn_keep_fire(Kingdom& kingdom, Synth& synth, float dt) {
    // At keep level 0 the fire burns by day too; later only in the dark.
    if (kingdom.keep_level > 0 && !is_dark(kingdom.clock)) return;
    // About five embers a second: at dt = 0.02 the chance is 0.1 per step.
    if (random_unit(kingdom) >= 5 * dt) return;
    // Taken one by one into locals because C++ does not fix the order in which function arguments
    // are evaluated.
    const float across = random_unit(kingdom) - 0.5F;
    const float drift = random_unit(kingdom) - 0.5F;
    const float rise = random_unit(kingdom);
    rise_ember(kingdom, {KEEP_X + across * 8, 186}, {drift * 6, -18 - 10 * rise}, 1.4F);

    // Only an ember that has just risen can crackle, about three in ten, and only with the ruler
    // within 200 units.
    if (std::fabs(kingdom.monarch.x - KEEP_X) >= 200 || random_unit(kingdom) >= 0.3F) return;
    const float freq = 2000 + 2000 * random_unit(kingdom);
    synth.push_noise_burst(NoiseFilter::HighPass, freq, 1, 0.025F, 0.02F);
}

void burn_camp_fires(Kingdom& kingdom, float dt) {
    for (const float x : kingdom.camp_x) {
        if (random_unit(kingdom) < 2 * dt) rise_ember(kingdom, {x, 190}, {0, -14}, 1);
    }
}

void call_bird(Kingdom& kingdom, Synth& synth) {
    const float freq = 2400 + 1400 * random_unit(kingdom);
    synth.push_tone(ToneWave::Sine, freq, 1.3F * freq, 0.06F, 0.02F);
    synth.push_tone_at(ToneWave::Sine, 1.2F * freq, 0.9F * freq, 0.07F, 0.018F, 0.09F);
}

void chirp_cricket(Synth& synth) {
    for (const float delay : {0.0F, 0.045F, 0.09F}) {
        synth.push_tone_at(ToneWave::Sine, 4300, 4300, 0.025F, 0.01F, delay);
    }
}

} // namespace

uint32_t next_random(Kingdom& kingdom) {
    // The new state is also the result, so the same starting state gives the same sequence.
    kingdom.rng_state = hash32(kingdom.rng_state + 0x9E3779B9);
    return kingdom.rng_state;
}

void burst(Kingdom& kingdom, uint32_t count, ParticleKind kind, uint8_t colour, Vec2 position, float speed,
           float lift) {
    const LifeSpan span = LIFE_SPANS[static_cast<size_t>(kind)];
    for (uint32_t i = 0; i < count; ++i) {
        const float angle = math::TURN * random_unit(kingdom);
        const float v = speed * (0.4F + 0.6F * random_unit(kingdom));
        const float life = span.shortest + random_unit(kingdom) * span.range;
        // The circle is flattened to 0.6 of its height and then raised by lift. With speed 30 and
        // lift 10, vy lies between -28 and 8.
        kingdom.particles.push_back({position.x, position.y, v * std::cos(angle), 0.6F * v * std::sin(angle) - lift,
                                     life, life, colour, kind});
    }
}

void update_particles(Kingdom& kingdom, float dt) {
    std::vector<Particle>& particles = kingdom.particles;
    for (Particle& particle : particles) {
        accelerate(particle, dt);
        particle.x += particle.vx * dt;
        particle.y += particle.vy * dt;
        particle.life -= dt;
        // Gravity pushes a landed particle below the line again on the next step, so its slide is
        // halved step by step. A leaf gets a new vx each time and keeps swaying.
        if (lands(particle.kind) && particle.y > LANDING_Y) {
            particle.y = LANDING_Y;
            particle.vy = 0;
            particle.vx *= 0.5F;
        }
    }
    std::erase_if(particles, [](const Particle& particle) { return particle.life <= 0; });
    // New particles are appended and erase_if keeps the order, so the front holds the oldest. The
    // size check keeps the end iterator from falling before begin.
    if (particles.size() > MAX_PARTICLES) particles.erase(particles.begin(), particles.end() - MAX_PARTICLES);
}

void update_ambience(Kingdom& kingdom, Synth& synth, float dt) {
    kingdom.keep_clock += dt;
    burn_keep_fire(kingdom, synth, dt);
    burn_camp_fires(kingdom, dt);

    if (kingdom.keep_clock <= 1.3F) return;
    // One roll per 1.3 seconds or so, whether or not anything is heard.
    kingdom.keep_clock = 0;
    const float chance = random_unit(kingdom);
    if (is_dark(kingdom.clock)) {
        if (chance < 0.5F) chirp_cricket(synth);
    } else if (chance < 0.35F) {
        call_bird(kingdom, synth);
    }
}

void dawn_fanfare(Synth& synth) {
    synth.push_tone(ToneWave::Triangle, 196, 196, 0.9F, 0.08F);
    synth.push_tone_at(ToneWave::Triangle, 293.7F, 293.7F, 1.1F, 0.07F, 0.45F);
    synth.push_tone_at(ToneWave::Sine, 392, 392, 1.4F, 0.06F, 0.95F);
}

void dusk_horn(Synth& synth) {
    for (const float delay : {0.0F, 0.7F, 1.4F}) {
        synth.push_tone_at(ToneWave::Sine, 349.2F, 349.2F, 1.2F, 0.07F, delay);
        synth.push_tone_at(ToneWave::Sine, 698.5F, 698.5F, 0.8F, 0.03F, delay);
    }
    // No delay, so this low tone sounds once, together with the first of the three calls.
    synth.push_tone(ToneWave::Sine, 55, 52, 0.8F, 0.06F);
}

} // namespace grellmoor::sim

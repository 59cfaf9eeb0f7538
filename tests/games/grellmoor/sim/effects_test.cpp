#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"

#include <gtest/gtest.h>

using namespace grellmoor;

TEST(GrellmoorEffects, ParticlesFallLandAndFade) {
    Kingdom kingdom;
    sim::burst(kingdom, 20, ParticleKind::Leaf, 37, {100, 190}, 10, -30);
    sim::burst(kingdom, 20, ParticleKind::Dust, 18, {100, 195}, 10, -30);
    bool dust_sank = false;
    for (int i = 0; i < 20; ++i) {
        sim::update_particles(kingdom, 0.05F);
        for (const Particle& particle : kingdom.particles) {
            const bool leaf = particle.kind == ParticleKind::Leaf;
            EXPECT_LE(particle.vy, leaf ? 18 : 40);
            EXPECT_LE(particle.y, leaf ? 195 : 300);
            dust_sank |= !leaf && particle.y > 195;
        }
    }
    EXPECT_TRUE(dust_sank);
    for (int i = 0; i < 40; ++i) sim::update_particles(kingdom, 0.05F);
    EXPECT_TRUE(kingdom.particles.empty());
}

TEST(GrellmoorEffects, KeepsTheNewestParticles) {
    Kingdom kingdom;
    sim::burst(kingdom, 100, ParticleKind::Dust, 1, {}, 0, 0);
    sim::burst(kingdom, 500, ParticleKind::Dust, 2, {}, 0, 0);
    sim::update_particles(kingdom, 0.01F);
    ASSERT_EQ(kingdom.particles.size(), 500U);
    EXPECT_EQ(kingdom.particles.front().colour, 2);
}

TEST(GrellmoorEffects, FiresBurnWhereTheyShould) {
    struct Case {
        float clock;
        uint8_t keep_level;
        bool keep_fire;
    };
    for (const Case& c : {Case{12, 0, true}, Case{12, 1, false}, Case{21, 1, false}, Case{22, 1, true}}) {
        Kingdom kingdom;
        kingdom.clock = c.clock;
        kingdom.keep_level = c.keep_level;
        Synth synth;
        for (int i = 0; i < 300; ++i) sim::update_ambience(kingdom, synth, 0.033F);
        size_t at_keep = 0;
        size_t at_camps = 0;
        for (const Particle& particle : kingdom.particles) {
            (std::fabs(particle.x - KEEP_X) <= 4 ? at_keep : at_camps) += 1;
            EXPECT_LT(particle.vy, 0);
        }
        EXPECT_EQ(at_keep > 20, c.keep_fire) << c.clock;
        EXPECT_GT(at_camps, 20U);
        EXPECT_FALSE(synth.tones.empty()); // birds or crickets
    }
}
